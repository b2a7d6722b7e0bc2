// Fonts from the text that describes them.
#include <algorithm>
#include <cctype>
#include <climits>
#include <cstdlib>
#include <string_view>

#include "mbstring.h"
#include "vfont/reference.h"
#include "vstring/characters.h"

namespace {

bool IsWord(std::string_view text, std::string_view word) {
    return text.size() == word.size() && !::_mbsnbicmp(text.data(), word.data(), word.size());
}

bool IsSeparator(char c) {
    return c == '.' || c == ',';
}

void SkipBlanks(const char*& text) {
    while (std::isspace(static_cast<unsigned char>(*text)))
        text++;
}

// A number without a sign; 0 when there is none.
int TakeNumber(const char*& text) {
    if (!std::isdigit(static_cast<unsigned char>(*text)))
        return 0;
    char* end;
    const long number = std::strtol(text, &end, 10);
    text = end;
    return static_cast<int>(std::min<long>(number, SHRT_MAX));
}

// Up to the next separator, which is stepped over.
std::string_view TakePart(const char*& text) {
    const char* start = text;
    while (*text && !IsSeparator(*text))
        text += SizeOfCharacter(text);
    std::string_view part(start, text - start);
    if (*text)
        text++;
    return part;
}

// Options that make no sense are left out, and so is a height beside a size in points.
void ApplyOption(std::string_view option, LOGFONT& font) {
    const size_t end = std::min(option.find('='), option.size());
    const std::string_view keyword = option.substr(0, end);
    char* valueEnd = nullptr;
    const char* value = option.data() + end + 1;
    const long number = end < option.size() ? std::strtol(value, &valueEnd, 10) : 0;
    const bool hasNumber = valueEnd && valueEnd != value;

    if (IsWord(keyword, "Italic"))
        font.lfItalic = true;
    else if (IsWord(keyword, "Underline"))
        font.lfUnderline = true;
    else if (IsWord(keyword, "StrikeOut"))
        font.lfStrikeOut = true;
    else if (IsWord(keyword, "CharSet") && hasNumber)
        font.lfCharSet = static_cast<BYTE>(number);
    else if (IsWord(keyword, "Weight") && hasNumber)
        font.lfWeight = static_cast<LONG>(number);
    else if (IsWord(keyword, "Height") && hasNumber && !font.lfHeight)
        font.lfHeight = static_cast<LONG>(number);
    for (const VFontWeightName& known : kFontWeights)
        if (IsWord(keyword, known.name))
            font.lfWeight = known.weight;
}

}  // namespace

bool VFont::Create(const VString& name, const VInfoCanvas* device) {
    return name.GetEmpty() ? !Clear() : Create(name.GetAnsiText(), device);
}

bool VFont::Create(const char* name, const VInfoCanvas* device) {
    Clear();
    if (!name)
        return false;
    if (IsWord(name, kInheritedFontName))
        return Create(VFStockFont::Inherited);
    const char* rest = name;
    SkipBlanks(rest);
    const int points = TakeNumber(rest);
    while (IsSeparator(*rest))
        rest++;
    SkipBlanks(rest);
    const std::string_view face = TakePart(rest);
    for (size_t i = 0; !points && i < std::size(kStockFontNames); i++)
        if (IsWord(face, kStockFontNames[i]))
            return Create(static_cast<VFStockFont>(kFirstStockFont + i));

    LOGFONT font{};
    font.lfHeight = VGetFontHeight(points, device);
    VCopyFaceName(face.data(), face.size(), font);
    while (*rest)
        ApplyOption(TakePart(rest), font);
    if (!Take(new VFontReference(font, points, device)))
        return false;
    fReference->SetName(name);
    return true;
}
