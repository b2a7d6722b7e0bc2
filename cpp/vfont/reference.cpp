#include "vfont/reference.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "vsemaphore.h"
#include "vstring/characters.h"
#include "winbase.h"
#include "winuser.h"

namespace {

// Held while anything is made from a description.
VInlineCriticalSection& GetLock() {
    static auto& lock = *new VInlineCriticalSection;
    return lock;
}

int GetPixelsPerInch(const VInfoCanvas* device) {
    if (device && device->GetHandle())
        return device->QueryCapability(LOGPIXELSY);
    const HDC screen = ::GetDC(nullptr);
    const int pixels = ::GetDeviceCaps(screen, LOGPIXELSY);
    ::ReleaseDC(nullptr, screen);
    return pixels;
}

SIZE Measure(HDC dc, HFONT font) {
    constexpr char kLetters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    const HGDIOBJ before = ::SelectObject(dc, font);
    TEXTMETRIC metrics{};
    ::GetTextMetrics(dc, &metrics);
    SIZE letters{};
    ::GetTextExtentPoint32(dc, kLetters, sizeof kLetters - 1, &letters);
    ::SelectObject(dc, before);
    return {std::max((letters.cx / 26 + 1) / 2, 1), std::max(metrics.tmHeight, 1)};
}

}  // namespace

VFontReference::VFontReference(const LOGFONT& font, int pointSize, const VInfoCanvas* device)
    : fFont(font), fPointSize(pointSize) {
    if (device && device->GetHandle())
        fDevice.Create(::CreateCompatibleDC(device->GetHandle()), true);
}

HFONT VFontReference::GetHandle() {
    VSemaphoreLock lock(GetLock());
    if (!fHandle.Get())
        fHandle = VGDIHandle(::CreateFontIndirect(&fFont), true);
    return static_cast<HFONT>(fHandle.Get());
}

SIZE VFontReference::GetSize() {
    VSemaphoreLock lock(GetLock());
    if (fSize.cx)
        return fSize;
    const HFONT font = GetHandle();
    if (!font)
        return {};
    const VInfoCanvas device =
        fDevice.GetHandle() ? fDevice : VInfoCanvas(::CreateCompatibleDC(nullptr), true);
    return fSize = Measure(device.GetHandle(), font);
}

VString VFontReference::GetName() {
    VSemaphoreLock lock(GetLock());
    if (!fName.GetEmpty())
        return fName;
    if (fPointSize)
        fName.Concatf("%d.", fPointSize);
    fName += fFont.lfFaceName;
    if (!fPointSize && fFont.lfHeight)
        fName.Concatf(".Height=%d", fFont.lfHeight);
    if (fFont.lfWidth > 0)
        fName.Concatf(".Width =%d", fFont.lfWidth);
    if (fFont.lfWeight != FW_NORMAL) {
        auto named = std::ranges::find(kFontWeights, fFont.lfWeight, &VFontWeightName::weight);
        if (named != std::end(kFontWeights))
            fName.Concatf(".%s", named->name);
        else
            fName.Concatf(".Weight=%d", fFont.lfWeight);
    }
    if (fFont.lfItalic)
        fName += ".Italic";
    if (fFont.lfUnderline)
        fName += ".Underline";
    if (fFont.lfStrikeOut)
        fName += ".Strikeout";
    if (fFont.lfCharSet)
        fName.Concatf(".CharSet=%d", fFont.lfCharSet);
    return fName;
}

int VFontReference::GetPointSize() const {
    return ::MulDiv(std::abs(fFont.lfHeight), 72, GetPixelsPerInch(&fDevice));
}

void VFontReference::SetPointSize(int points) {
    fPointSize = points;
    Change(&LOGFONT::lfHeight, VGetFontHeight(points, &fDevice));
}

void VFontReference::SetFaceName(const VString& face) {
    VCopyFaceName(face.GetAnsiText(), face.GetAnsiSize(), fFont);
    Forget();
}

int VGetFontHeight(int points, const VInfoCanvas* device) {
    return points ? -::MulDiv(points, GetPixelsPerInch(device), 72) : 0;
}

void VCopyFaceName(const char* face, unsigned long size, LOGFONT& font) {
    std::memset(font.lfFaceName, 0, LF_FACESIZE);
    std::memcpy(font.lfFaceName, face, MeasureWholeCharacters(face, size, LF_FACESIZE - 1));
}
