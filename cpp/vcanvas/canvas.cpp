#include "vcanvas.h"

#include "vapplication/system.h"
#include "vcanvas/reference.h"
#include "vcolor.h"

VInfoCanvas::VInfoCanvas(const VInfoCanvas& other) : VObject(other) {
    VInfoCanvas::Create(other);
}

VInfoCanvas::VInfoCanvas(HDC dc, bool owns) {
    Take(dc, owns);
}

VInfoCanvas::VInfoCanvas(const char* driver, const char* device, const void* data) {
    VInfoCanvas::Create(driver, device, data);
}

VInfoCanvas::~VInfoCanvas() {
    VInfoCanvas::Clear();
}

void VInfoCanvas::Clear() {
    if (VCanvasReference* previous = std::exchange(fReference, nullptr))
        previous->Unreference();
}

bool VInfoCanvas::Create(const VInfoCanvas& other) {
    if (other.fReference)
        other.fReference->Reference();
    if (VCanvasReference* previous = std::exchange(fReference, other.fReference))
        previous->Unreference();
    return GetHandle();
}

bool VInfoCanvas::Create(HDC dc, bool owns) {
    Clear();
    return Take(dc, owns);
}

bool VInfoCanvas::Create(const char* driver, const char* device, const void* data) {
    Clear();
    return Take(::CreateIC(driver, device, nullptr, static_cast<const DEVMODE*>(data)), true);
}

bool VInfoCanvas::Take(HDC dc, bool owns) {
    fReference = VGDICache::Allocate<VCanvasReference>();
    if (fReference) {
        fReference->dc = dc;
        fReference->owns = owns;
    } else if (owns) {
        ::DeleteDC(dc);
    }
    return GetHandle();
}

HDC VInfoCanvas::GetHandle() const {
    return fReference ? fReference->dc : nullptr;
}

VRect VInfoCanvas::GetSize() const {
    return {0, 0, QueryCapability(HORZRES), QueryCapability(VERTRES)};
}

int VInfoCanvas::QueryCapability(VCanvasCapabilities index) const {
    return GetHandle() ? ::GetDeviceCaps(GetHandle(), index) : 0;
}

bool VInfoCanvas::IsValidHandle(HDC dc, bool nullAllowed) {
    if (!System::DescribesObjects())
        return true;
    return dc ? ::GetCurrentObject(dc, OBJ_PEN) != nullptr : nullAllowed;
}

VCanvas::VCanvas(const VCanvas& other, bool duplicate) : VInfoCanvas() {
    VCanvas::Create(other, duplicate);
}

VCanvas::VCanvas(HDC dc, bool owns) {
    VCanvas::Create(dc, owns);
}

VCanvas::VCanvas(const char* driver, const char* device, const void* data) {
    VCanvas::Create(driver, device, data);
}

bool VCanvas::Create(const VInfoCanvas& other) {
    if (!VInfoCanvas::Create(other))
        return false;
    fReference->StoreDefaults();
    return true;
}

bool VCanvas::Create(HDC dc, bool owns) {
    if (!VInfoCanvas::Create(dc, owns))
        return false;
    fReference->StoreDefaults();
    return true;
}

bool VCanvas::Create(const char* driver, const char* device, const void* data) {
    return VCanvas::Create(::CreateDC(driver, device, nullptr, static_cast<const DEVMODE*>(data)),
                           true);
}

bool VCanvas::Create(const VCanvas& other, bool duplicate) {
    if (&other == this)
        return false;
    return duplicate ? Create(::CreateCompatibleDC(other.GetHandle()), true)
                     : VInfoCanvas::Create(other);
}

bool VCanvas::SetBrush(const VBrush& brush) {
    return fReference && fReference->SetBrush(brush);
}

bool VCanvas::SetPen(const VPen& pen) {
    return fReference && fReference->SetPen(pen);
}

bool VCanvas::SetFont(const VFont& font) {
    return fReference && fReference->SetFont(font);
}

bool VCanvas::SetPalette(const VPalette& palette, bool forceBackground) {
    return fReference && fReference->SetPalette(palette, forceBackground);
}

bool VCanvas::SetBitmap(const VBitmap& bitmap) {
    return fReference && fReference->SetBitmap(bitmap);
}

VBrush VCanvas::GetBrush() const {
    return fReference ? fReference->GetBrush() : VBrush();
}

VPen VCanvas::GetPen() const {
    return fReference ? fReference->GetPen() : VPen();
}

VFont VCanvas::GetFont() const {
    return fReference ? fReference->GetFont() : VFont();
}

VPalette VCanvas::GetPalette() const {
    return fReference ? fReference->GetPalette() : VPalette();
}

VBitmap VCanvas::GetBitmap() const {
    return fReference ? fReference->GetBitmap() : VBitmap();
}

int VCanvas::Save() {
    return fReference ? fReference->Save() : 0;
}

bool VCanvas::Restore(int level) {
    return fReference && fReference->Restore(level);
}

bool VCanvas::Reset(bool restoreSaved) {
    return fReference && fReference->Reset(restoreSaved);
}

bool VCanvas::SetAutomaticReset(bool automatic) {
    if (fReference)
        fReference->automaticReset = automatic;
    return fReference;
}

bool VCanvas::GetAutomaticReset() const {
    return fReference && fReference->automaticReset;
}

int VCanvas::RealizePalette() {
    return GetHandle() ? static_cast<int>(::RealizePalette(GetHandle())) : -1;
}

bool VCanvas::UpdateColors() {
    return GetHandle() && ::UpdateColors(GetHandle());
}

bool VCanvas::SetBackMode(VCBackgroundMode mode) {
    if (GetHandle())
        ::SetBkMode(GetHandle(), mode);
    return GetHandle();
}

VCBackgroundMode VCanvas::GetBackMode() const {
    return GetHandle() ? ::GetBkMode(GetHandle()) : OPAQUE;
}

// What the system answers for a colour, which may be that there is none.
static VColor MakeColor(COLORREF answer) {
    VColor color;
    color.SetRGB(answer);
    return color;
}

bool VCanvas::SetBackColor(const VColor& color) {
    return GetHandle() && ::SetBkColor(GetHandle(), color.GetRGB()) != CLR_INVALID;
}

VColor VCanvas::GetBackColor() const {
    return MakeColor(GetHandle() ? ::GetBkColor(GetHandle()) : CLR_INVALID);
}

bool VCanvas::SetTextColor(const VColor& color) {
    return GetHandle() && ::SetTextColor(GetHandle(), color.GetRGB()) != CLR_INVALID;
}

VColor VCanvas::GetTextColor() const {
    return MakeColor(GetHandle() ? ::GetTextColor(GetHandle()) : CLR_INVALID);
}

bool VCanvas::SetTextAlignment(unsigned long alignment) {
    return GetHandle() && ::SetTextAlign(GetHandle(), alignment) != GDI_ERROR;
}

unsigned long VCanvas::GetTextAlignment() const {
    return GetHandle() ? ::GetTextAlign(GetHandle()) : GDI_ERROR;
}

bool VCanvas::SetMappingMode(VCMappingMode mode) {
    return GetHandle() && ::SetMapMode(GetHandle(), mode);
}

VCMappingMode VCanvas::GetMappingMode() const {
    return GetHandle() ? ::GetMapMode(GetHandle()) : 0;
}

bool VCanvas::SetForeMixMode(VForeMixMode mode) {
    return ::SetROP2(GetHandle(), mode);
}

VForeMixMode VCanvas::GetForeMixMode() const {
    return ::GetROP2(GetHandle());
}

bool VCanvas::SetArcDirection(VArcDirection direction) {
    return ::SetArcDirection(GetHandle(), direction);
}

VArcDirection VCanvas::GetArcDirection() const {
    return ::GetArcDirection(GetHandle());
}

bool VCanvas::SetPolygonFillMode(VPolygonFillMode mode) {
    return fReference && fReference->SetPolygonFillMode(mode);
}

VPolygonFillMode VCanvas::GetPolygonFillMode() const {
    return fReference ? fReference->GetPolygonFillMode() : -1;
}

bool VCanvas::SetDrawPosition(const VPoint& point) {
    return GetHandle() && ::MoveToEx(GetHandle(), point.x, point.y, nullptr);
}

VPoint VCanvas::GetDrawPosition() const {
    POINT position = {};
    if (GetHandle())
        ::GetCurrentPositionEx(GetHandle(), &position);
    return position;
}
