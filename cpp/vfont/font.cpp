#include <cmath>
#include <iterator>
#include <mutex>

#include "vapplication/system.h"
#include "vfont/reference.h"
#include "winnls.h"
#include "winuser.h"

namespace {

VFontReference* MakeStockReference(int index) {
    if (index == DEFAULT_GUI_FONT && !System::HasFontForAll())
        index = DEVICE_DEFAULT_FONT;
    const auto handle = static_cast<HFONT>(::GetStockObject(index));
    LOGFONT font;
    if (index == DEFAULT_PALETTE || !::GetObject(handle, sizeof font, &font))
        return nullptr;
    auto* made = new VFontReference(font, handle, false);
    made->Reference();
    return made;
}

// The fonts that are always there, each described when it is first wanted; null for what is no
// font.
VFontReference* GetStockReference(VFStockFont stock) {
    struct Entry {
        std::once_flag once;
        VFontReference* reference = nullptr;
    };
    static constinit Entry entries[std::size(kStockFontNames)];
    const size_t place = static_cast<int>(stock) - kFirstStockFont;
    if (place >= std::size(entries))
        return nullptr;
    Entry& entry = entries[place];
    std::call_once(entry.once, [&] {
        entry.reference = MakeStockReference(kFirstStockFont + static_cast<int>(place));
    });
    return entry.reference;
}

long Round(double value) {
    return static_cast<long>(std::floor(value + 0.5));
}

}  // namespace

bool VFont::Take(VFontReference* reference, VFStockFont stock) {
    if (reference)
        reference->Reference();
    if (fReference)
        fReference->Unreference();
    fReference = reference;
    fStock = stock;
    return reference;
}

bool VFont::Create(VFStockFont stock) {
    Take(GetStockReference(stock), stock);
    return true;
}

bool VFont::Create(const VFont& other) {
    Take(other.fReference, other.fStock);
    return true;
}

bool VFont::Create(HFONT handle, bool owns) {
    if (!handle)
        return Clear();
    LOGFONT font;
    if (!::GetObject(handle, sizeof font, &font))
        return Take(nullptr);
    return Take(new VFontReference(font, handle, owns));
}

bool VFont::Create(const LOGFONT* description, int pointSize, const VInfoCanvas* device) {
    return Take(description ? new VFontReference(*description, pointSize, device) : nullptr);
}

bool VFont::Create(const VString& face, int pointSize, const VInfoCanvas* device, int height,
                   int width, int escapement, int orientation, VFBoldType weight, bool italic,
                   bool underline, bool strikeOut, VFCharSetType charSet,
                   VFOutPrecType outPrecision, VFClipPrecType clipPrecision, VFQualityType quality,
                   VFPitchType pitch, VFFamilyType family) {
    LOGFONT font{};
    font.lfHeight = pointSize ? VGetFontHeight(pointSize, device) : height;
    font.lfWidth = width;
    font.lfEscapement = escapement;
    font.lfOrientation = orientation;
    font.lfWeight = weight;
    font.lfItalic = italic;
    font.lfUnderline = underline;
    font.lfStrikeOut = strikeOut;
    font.lfCharSet = static_cast<BYTE>(charSet);
    font.lfOutPrecision = static_cast<BYTE>(outPrecision);
    font.lfClipPrecision = static_cast<BYTE>(clipPrecision);
    font.lfQuality = static_cast<BYTE>(quality);
    font.lfPitchAndFamily = static_cast<BYTE>(pitch | family);
    VCopyFaceName(face.GetAnsiText(), face.GetAnsiSize(), font);
    return Create(&font, 0, device);
}

bool VFont::Clear() {
    Take(nullptr);
    return true;
}

HFONT VFont::GetHandle(bool systemForNone) const {
    if (fReference)
        return fReference->GetHandle();
    return systemForNone ? static_cast<HFONT>(::GetStockObject(SYSTEM_FONT)) : nullptr;
}

VString VFont::GetName(bool) const {
    if (fStock == VFStockFont::Inherited)
        return kInheritedFontName;
    const size_t stock = static_cast<int>(fStock) - kFirstStockFont;
    if (stock < std::size(kStockFontNames))
        return kStockFontNames[stock];
    return fReference ? fReference->GetName() : VString();
}

int VFont::GetWidth() const {
    return fReference ? fReference->GetSize().cx : 0;
}

int VFont::GetHeight() const {
    return fReference ? fReference->GetSize().cy : 0;
}

long VFont::HorizDUToPixel(long units) const {
    return Round(units * GetWidth() * 0.25);
}

long VFont::VertDUToPixel(long units) const {
    return Round(units * GetHeight() * 0.125);
}

long VFont::PixelToHorizDU(long pixels) const {
    const int width = GetWidth();
    return width ? Round(pixels * 4.0 / width) : 0;
}

long VFont::PixelToVertDU(long pixels) const {
    const int height = GetHeight();
    return height ? Round(pixels * 8.0 / height) : 0;
}

bool VFont::operator==(const VFont& other) const {
    if (!fReference && !other.fReference)
        return fStock == other.fStock;
    return GetHandle() == other.GetHandle();
}

bool VFont::IsValidHandle(HFONT handle, bool nullAllowed) {
    return VGDIHandle::IsSelectable(handle, nullAllowed);
}

const VFont& VFont::GetNullFont() {
    static const VFont& font = *new VFont;
    return font;
}

const VFont& VFont::GetInheritedFont() {
    static const VFont& font = *new VFont(VFStockFont::Inherited);
    return font;
}

const VFont& VFont::GetSystemFont() {
    static const VFont& font = *new VFont(VFStockFont::System);
    return font;
}

const VFont& VFont::GetDefaultGUIFont() {
    static const VFont& font = *new VFont(VFStockFont::DefaultGUI);
    return font;
}

const VFont& VFont::GetStandardGUIFont() {
    // "MS P Gothic" in letters of full width
    constexpr const char* kJapanese =
        "9.\x82\x6C\x82\x72\x20\x82\x6F\x83\x53\x83\x56\x83\x62\x83\x4E.CharSet=128";
    static const VFont& font = *new VFont(::GetACP() == 932 ? kJapanese : "8.MS Sans Serif");
    return font;
}
