#include "gdi/typeface.h"

#include <algorithm>
#include <cstring>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <map>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_MODULE_H
#include FT_TRUETYPE_TABLES_H

#include "kernel/codepage.h"
#include "kernel/text.h"

namespace platform {
namespace {

constexpr const char* kSans = "Liberation Sans";
constexpr const char* kNarrow = "Liberation Sans Narrow";
constexpr const char* kSerif = "Liberation Serif";
constexpr const char* kFixed = "Liberation Mono";
constexpr const char* kJapanese = "VL PGothic";
constexpr const char* kJapaneseFixed = "VL Gothic";

// What programs ask for by name, and the installed font of the same widths or purpose.
constexpr struct {
    const char* name;
    const char* family;
} kStandIns[] = {
    {"MS Sans Serif", kSans},    {"MS Shell Dlg", kSans}, {"Helv", kSans},
    {"System", kSans},           {"Arial", kSans},        {"Arial Narrow", kNarrow},
    {"Times New Roman", kSerif}, {"MS Serif", kSerif},    {"Tms Rmn", kSerif},
    {"Courier New", kFixed},     {"Courier", kFixed},     {"Fixedsys", kFixed},
    {"Terminal", kFixed},
};

const FcChar8* ForFontconfig(const char* text) {
    return reinterpret_cast<const FcChar8*>(text);
}

bool SameName(const FcChar8* a, const char* b) {
    return FcStrCmpIgnoreCase(a, ForFontconfig(b)) == 0;
}

const char* FindStandIn(const char* name) {
    for (auto& standIn : kStandIns)
        if (SameName(ForFontconfig(name), standIn.name))
            return standIn.family;
    return nullptr;
}

bool WantsJapanese(const LOGFONT& description) {
    return description.lfCharSet == SHIFTJIS_CHARSET ||
           (description.lfCharSet == DEFAULT_CHARSET && CodePage::Ansi().IsJapanese());
}

const char* FamilyFor(const LOGFONT& description) {
    int style = description.lfPitchAndFamily & 0xF0;
    bool fixed = (description.lfPitchAndFamily & 3) == FIXED_PITCH || style == FF_MODERN;
    if (WantsJapanese(description))
        return fixed ? kJapaneseFixed : kJapanese;
    if (fixed)
        return kFixed;
    return style == FF_ROMAN ? kSerif : kSans;
}

bool HasSerifs(const TT_OS2& os2) {
    return os2.panose[1] >= 2 && os2.panose[1] <= 10;
}

int AverageWidth(FT_Face face) {
    int sum = 0;
    for (char c = 'a'; c <= 'z'; ++c) {
        FT_Fixed advance = 0;
        FT_Get_Advance(face, FT_Get_Char_Index(face, c), FT_LOAD_NO_SCALE, &advance);
        sum += static_cast<int>(advance);
    }
    return std::max(sum / 26, 1);
}

void ReadMeasures(Typeface& typeface) {
    FT_Face face = typeface.face;
    typeface.unitsPerEm = face->units_per_EM;
    typeface.ascent = face->ascender;
    typeface.descent = -face->descender;
    // Some fonts count accents as outside of the line, where they would be cut off.
    if (auto* os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2))) {
        typeface.ascent = std::max<int>(typeface.ascent, os2->usWinAscent);
        typeface.descent = std::max<int>(typeface.descent, os2->usWinDescent);
    }
    typeface.lineGap = std::max(0, face->height - typeface.ascent - typeface.descent);
    typeface.averageWidth = AverageWidth(face);
    typeface.maximumWidth = face->max_advance_width;
    typeface.underline = face->underline_position + face->underline_thickness / 2;
    typeface.underlineThickness = face->underline_thickness;
}

class InstalledFonts {
public:
    InstalledFonts() : fConfig(FcInitLoadConfig()) {
        // Fonts of this old format have newer twins, whose lines are of other heights.
        static constexpr char kRefused[] =
            "<fontconfig><selectfont><rejectfont><pattern><patelt name='fontformat'>"
            "<string>Type 1</string></patelt></pattern></rejectfont></selectfont></fontconfig>";
        FcConfigParseAndLoadFromMemory(fConfig, ForFontconfig(kRefused), FcTrue);
        FcConfigBuildFonts(fConfig);
        FT_Init_FreeType(&fLibrary);
        // The classic interpreter puts stems on whole pixels, which keeps 8 points crisp.
        FT_UInt classic = 35;
        FT_Property_Set(fLibrary, "truetype", "interpreter-version", &classic);
    }

    // The typeface of a family that comes closest; null when the family isn't installed, unless any
    // will do.
    const Typeface* Find(const char* family, int weight, bool italic, bool any) {
        FcPattern* wanted = Describe(family, weight, italic);
        FcResult result;
        FcPattern* found = FcFontMatch(fConfig, wanted, &result);
        const Typeface* typeface =
            found && (any || IsOfFamily(found, family)) ? Open(found) : nullptr;
        if (found)
            FcPatternDestroy(found);
        FcPatternDestroy(wanted);
        return typeface;
    }

    // The one that has a character and is most like another one.
    const Typeface& FindFor(const Typeface& wanted, char32_t character) {
        if (!wanted.face || FT_Get_Char_Index(wanted.face, character))
            return wanted;
        const auto [found, isNew] = fOthers.try_emplace({&wanted, character}, &wanted);
        if (!isNew)
            return *found->second;
        // Where many fonts are installed, a search takes milliseconds. Neighbours go together.
        auto near = fOthers.lower_bound({&wanted, character & ~0xFF});
        if (near == found)
            ++near;
        if (near != fOthers.end() && near->first.first == &wanted &&
            near->first.second >> 8 == character >> 8 &&
            FT_Get_Char_Index(near->second->face, character))
            return *(found->second = near->second);
        FcPattern* pattern = Describe(Utf8FromAnsi(wanted.family).c_str(),
                                      wanted.bold ? FW_BOLD : FW_NORMAL, wanted.italic);
        FcCharSet* characters = FcCharSetCreate();
        FcCharSetAddChar(characters, character);
        FcPatternAddCharSet(pattern, FC_CHARSET, characters);
        FcPatternAddBool(pattern, FC_COLOR, FcFalse);  // those have pictures, not outlines
        FcConfigSubstitute(fConfig, pattern, FcMatchPattern);
        FcDefaultSubstitute(pattern);
        FcResult result;
        FcPattern* match = FcFontMatch(fConfig, pattern, &result);
        const Typeface* other = match ? Open(match) : nullptr;
        if (other && FT_Get_Char_Index(other->face, character))
            found->second = other;
        if (match)
            FcPatternDestroy(match);
        FcCharSetDestroy(characters);
        FcPatternDestroy(pattern);
        return *found->second;
    }

    std::vector<FontFamily> List() const {
        FcPattern* all = FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, nullptr);
        FcObjectSet* properties = FcObjectSetBuild(FC_FAMILY, FC_SPACING, nullptr);
        FcFontSet* found = FcFontList(fConfig, all, properties);
        std::map<std::string, FontFamily> families;
        for (int i = 0; found && i < found->nfont; ++i) {
            FcChar8* name;
            int spacing = FC_PROPORTIONAL;
            if (FcPatternGetString(found->fonts[i], FC_FAMILY, 0, &name) != FcResultMatch)
                continue;
            FcPatternGetInteger(found->fonts[i], FC_SPACING, 0, &spacing);
            const std::string inUtf8 = reinterpret_cast<char*>(name);
            const std::string text = AnsiFromUtf8(inUtf8);
            if (text.size() < LF_FACESIZE && Utf8FromAnsi(text) == inUtf8)
                families[text] = {text, spacing == FC_MONO};
        }
        if (found)
            FcFontSetDestroy(found);
        FcObjectSetDestroy(properties);
        FcPatternDestroy(all);
        std::vector<FontFamily> list;
        for (auto& [name, family] : families)
            list.push_back(std::move(family));
        return list;
    }

private:
    static FcPattern* Describe(const char* family, int weight, bool italic) {
        return FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family, FC_WEIGHT, FcTypeDouble,
                              FcWeightFromOpenTypeDouble(weight), FC_SLANT, FcTypeInteger,
                              italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN, FC_WIDTH, FcTypeInteger,
                              FC_WIDTH_NORMAL, FC_SCALABLE, FcTypeBool, FcTrue, FC_VARIABLE,
                              FcTypeBool, FcFalse, nullptr);
    }

    static bool IsOfFamily(FcPattern* font, const char* family) {
        FcChar8* name;
        for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch; ++i)
            if (SameName(name, family))
                return true;
        return false;
    }

    const Typeface* Open(FcPattern* font) {
        FcChar8* name;
        int index = 0;
        if (FcPatternGetString(font, FC_FILE, 0, &name) != FcResultMatch)
            return nullptr;
        FcPatternGetInteger(font, FC_INDEX, 0, &index);
        std::string file = reinterpret_cast<char*>(name);

        Typeface& typeface = fTypefaces[{file, index}];
        if (typeface.face)
            return &typeface;
        FT_Face face;
        if (FT_New_Face(fLibrary, file.c_str(), index, &face))
            return nullptr;
        if (!FT_IS_SCALABLE(face)) {
            FT_Done_Face(face);
            return nullptr;
        }
        typeface.face = face;
        FcPatternGetString(font, FC_FAMILY, 0, &name);  // a file's own may be missing
        typeface.family = AnsiFromUtf8(reinterpret_cast<char*>(name));
        // The face itself doesn't know which one of a variable font's styles it has.
        int weight = FC_WEIGHT_NORMAL, slant = FC_SLANT_ROMAN;
        FcPatternGetInteger(font, FC_WEIGHT, 0, &weight);
        FcPatternGetInteger(font, FC_SLANT, 0, &slant);
        typeface.bold = weight >= FC_WEIGHT_DEMIBOLD;
        typeface.italic = slant != FC_SLANT_ROMAN;
        typeface.fixedPitch = FT_IS_FIXED_WIDTH(face);
        typeface.style = typeface.fixedPitch ? FF_MODERN : FF_SWISS;
        ReadMeasures(typeface);
        if (auto* os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2))) {
            if (!typeface.fixedPitch && HasSerifs(*os2))
                typeface.style = FF_ROMAN;
            typeface.strikeOut = os2->yStrikeoutPosition;
            typeface.strikeOutThickness = os2->yStrikeoutSize;
        }
        // Some fonts carry a few instructions that just switch fitting off.
        auto* profile = static_cast<TT_MaxProfile*>(FT_Get_Sfnt_Table(face, FT_SFNT_MAXP));
        typeface.fitted = profile && profile->maxSizeOfInstructions > 100;
        return &typeface;
    }

    FcConfig* fConfig;
    FT_Library fLibrary;
    std::map<std::pair<std::string, int>, Typeface> fTypefaces;
    std::map<std::pair<const Typeface*, char32_t>, const Typeface*> fOthers;  // by what they lack
};

InstalledFonts& GetInstalledFonts() {
    static InstalledFonts& fonts = *new InstalledFonts;
    return fonts;
}

}  // namespace

std::vector<FontFamily> ListFontFamilies() {
    std::lock_guard lock(GetFaceMutex());
    return GetInstalledFonts().List();
}

const Typeface& FindTypefaceFor(const Typeface& wanted, char32_t character) {
    return GetInstalledFonts().FindFor(wanted, character);
}

std::mutex& GetFaceMutex() {
    static std::mutex& mutex = *new std::mutex;
    return mutex;
}

FontMatch MatchFont(const LOGFONT& description) {
    std::string name =
        Utf8FromAnsi({description.lfFaceName, strnlen(description.lfFaceName, LF_FACESIZE)});
    int weight = description.lfWeight > 0 ? description.lfWeight : FW_NORMAL;
    bool italic = description.lfItalic;

    std::lock_guard lock(GetFaceMutex());
    InstalledFonts& fonts = GetInstalledFonts();
    const Typeface* found = nullptr;
    const char* standIn = FindStandIn(name.c_str());
    if (!standIn && !name.empty())
        found = fonts.Find(name.c_str(), weight, italic, false);
    else if (standIn && !WantsJapanese(description))
        found = fonts.Find(standIn, weight, italic, false);
    if (!found)
        found = fonts.Find(FamilyFor(description), weight, italic, true);
    static const Typeface none;
    if (!found)
        found = &none;
    return {found, weight >= FW_SEMIBOLD && !found->bold, italic && !found->italic};
}

}  // namespace platform
