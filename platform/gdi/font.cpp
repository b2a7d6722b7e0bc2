#include "gdi/font.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

#include "gdi/recent.h"
#include "kernel/text.h"

using namespace platform;

namespace platform {
namespace {

// For descriptions that leave the height open.
constexpr int kUsualPoints = 10;

}  // namespace

Ref<Font> Font::Get(LOGFONT description) {
    // What follows the name's terminator makes no difference.
    size_t length = strnlen(description.lfFaceName, LF_FACESIZE - 1);
    memset(description.lfFaceName + length, 0, LF_FACESIZE - length);

    static auto& fonts = *new RecentObjects<Font, LOGFONT>;
    return fonts.Get(description);
}

StrikeDescription Font::At(double scaleX, double scaleY, int pixelsPerInch) const {
    const Typeface& typeface = GetTypeface();
    // Stock fonts are made for the screen. Those who print with them want to read it, too.
    constexpr double kScreenPixelsPerInch = 96;
    const double least = isPermanent && pixelsPerInch > kScreenPixelsPerInch
                             ? pixelsPerInch / kScreenPixelsPerInch
                             : 0;
    const double scaled = fDescription.lfHeight * std::max(std::abs(scaleY), least);
    const int height =
        static_cast<int>(std::lround(std::clamp<double>(scaled, -kLargestEm, kLargestEm)));
    int em = height < 0 ? -height : EmFromLineHeight(typeface, height);
    if (!fDescription.lfHeight)
        em = pixelsPerInch * kUsualPoints / 72;
    const double width = std::min<double>(std::abs(fDescription.lfWidth * scaleX), kLargestEm);

    StrikeDescription strike;
    strike.typeface = &typeface;
    strike.height = std::max(em, 1);
    strike.width = width ? std::max(1, EmFromAverageWidth(typeface, width)) : strike.height;
    strike.angle = (fDescription.lfEscapement % 3600 + 3600) % 3600;
    strike.embolden = fMatch.embolden;
    strike.slant = fMatch.slant;
    return strike;
}

}  // namespace platform

HFONT CreateFontIndirect(const LOGFONT* description) {
    if (!description)
        return Fail<HFONT>(ERROR_INVALID_PARAMETER);
    return static_cast<HFONT>(MakeHandle(Font::Get(*description)));
}

HFONT CreateFont(int height, int width, int escapement, int orientation, int weight, DWORD italic,
                 DWORD underline, DWORD strikeOut, DWORD charSet, DWORD outPrecision,
                 DWORD clipPrecision, DWORD quality, DWORD pitchAndFamily, const char* face) {
    LOGFONT description{};
    description.lfHeight = height;
    description.lfWidth = width;
    description.lfEscapement = escapement;
    description.lfOrientation = orientation;
    description.lfWeight = weight;
    description.lfItalic = static_cast<BYTE>(italic);
    description.lfUnderline = static_cast<BYTE>(underline);
    description.lfStrikeOut = static_cast<BYTE>(strikeOut);
    description.lfCharSet = static_cast<BYTE>(charSet);
    description.lfOutPrecision = static_cast<BYTE>(outPrecision);
    description.lfClipPrecision = static_cast<BYTE>(clipPrecision);
    description.lfQuality = static_cast<BYTE>(quality);
    description.lfPitchAndFamily = static_cast<BYTE>(pitchAndFamily);
    if (face)
        CopyWhatFits(face, description.lfFaceName, LF_FACESIZE);
    return CreateFontIndirect(&description);
}
