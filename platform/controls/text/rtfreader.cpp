#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <utility>

#include "kernel/text.h"
#include "rtf.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr int kHalfPoint = 10;  // in twips

struct CharSetPage {
    BYTE charSet;
    UINT page;
};
constexpr CharSetPage kPages[] = {
    {EASTEUROPE_CHARSET, 1250}, {RUSSIAN_CHARSET, 1251}, {GREEK_CHARSET, 1253},
    {TURKISH_CHARSET, 1254},    {HEBREW_CHARSET, 1255},  {ARABIC_CHARSET, 1256},
    {BALTIC_CHARSET, 1257},     {THAI_CHARSET, 874},     {SHIFTJIS_CHARSET, 932},
};

bool IsLeadOf932(BYTE byte) {
    return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
}

void SetCharSet(CharacterFormat& format, BYTE charSet) {
    format.charSet = charSet;
    format.mask |= CFM_CHARSET;
}

class Reader {
public:
    Reader(std::string_view file, RichFormats& formats) : fFile(file), fFormats(formats) {}

    std::optional<Passage> Read();

private:
    enum class Place { Text, Nowhere, Fonts, Colors, ListText, List };

    struct State {
        Place place = Place::Text;
        CharacterFormat character;  // its font is told by the number
        int font = 0;
        ParagraphFormat paragraph;
        int indent = 0, firstIndent = 0;  // of all lines, and of the first beside them
        int fallbacks = 1;                // characters behind one in Unicode that stand for it
    };

    struct Font {
        std::string face;
        BYTE charSet = DEFAULT_CHARSET, pitchAndFamily = 0;
    };

    struct Word {
        std::string_view name;
        bool hasNumber = false;
        int number = 0;
        bool IsOn() const { return !hasNumber || number; }
    };

    // --- Reading ---
    void Open();
    bool Close();  // false at the end of the document
    void ReadControl();
    Word ReadWord();
    void ReadHex();
    void Obey(const Word& word);
    bool Enter(const Word& word);
    bool SetCharacter(const Word& word);
    bool SetParagraph(const Word& word);
    bool DescribeFont(const Word& word);
    void ResetCharacter();

    // --- Text ---
    void TakeByte(char byte);
    void TakeLetter(char byte);
    void TakeUnit(char16_t unit);
    void Put(std::string_view bytes, std::optional<BYTE> charSet = {}, char16_t unit = 0);
    void EndLine();
    void EndListText();
    int GetParagraphNumber();

    const std::string_view fFile;
    size_t fPlace = 0;
    RichFormats& fFormats;
    Passage fPassage;

    State fState;
    std::vector<State> fOuter;
    size_t fTooDeep = 0;  // groups whose formats aren't told from those around them any more

    UINT fPage = 1252;
    std::unordered_map<int, Font> fFonts;
    int fFont = 0, fStandardFont = 0;
    std::vector<std::optional<COLORREF>> fColors;
    std::optional<COLORREF> fColor;

    int fNumber = -1;  // of the character format, as long as it stays
    int fFallbacks = 0;
    char fLead = 0;
    char16_t fHalf = 0;
    bool fHasCell = false;  // a cell of a table has ended, and others may follow
    bool fHasBullet = false;
    std::string fListText;
    int fParagraphStart = 0;
    bool fEndsParagraph = false;
};

// --- Reading ---

std::optional<Passage> Reader::Read() {
    constexpr std::string_view kBegin = "{\\rtf";
    const size_t begin = fFile.find_first_not_of(" \r\n\t");
    if (begin == std::string_view::npos || !fFile.substr(begin).starts_with(kBegin))
        return {};
    fPlace = begin;
    ResetCharacter();
    // The last paragraph has the format that holds when the outermost group ends.
    for (bool isOpen = true; isOpen && fPlace < fFile.size();) {
        const char byte = fFile[fPlace++];
        switch (byte) {
        case '{': Open(); break;
        case '}': isOpen = Close(); break;
        case '\\': ReadControl(); break;
        case '\r':
        case '\n':
        case 0: break;
        default: TakeByte(byte);
        }
    }
    // The end of the last paragraph is no further line.
    if (fEndsParagraph)
        fPassage.text.resize(fPassage.text.size() - 2);
    else
        fPassage.paragraphs.Add(fParagraphStart, GetParagraphNumber());
    return std::move(fPassage);
}

void Reader::Open() {
    constexpr size_t kDeepest = 1000;
    fFallbacks = 0;
    fLead = 0;
    if (fOuter.size() < kDeepest)
        fOuter.push_back(fState);
    else
        ++fTooDeep;
}

bool Reader::Close() {
    fFallbacks = 0;
    fLead = 0;
    if (fTooDeep) {
        --fTooDeep;
        return true;
    }
    if (fOuter.size() <= 1)
        return false;
    const Place place = fState.place;
    fState = std::move(fOuter.back());
    fOuter.pop_back();
    fNumber = -1;
    if (place == Place::ListText && fState.place == Place::Text)
        EndListText();
    return true;
}

Reader::Word Reader::ReadWord() {
    constexpr int kGreatest = 1'000'000;
    auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    auto at = [&](size_t place) { return place < fFile.size() ? fFile[place] : '\0'; };
    const size_t start = fPlace;
    while (isLetter(at(fPlace)))
        ++fPlace;
    Word word{fFile.substr(start, fPlace - start)};
    const bool isNegative = at(fPlace) == '-' && isDigit(at(fPlace + 1));
    fPlace += isNegative;
    for (; isDigit(at(fPlace)); ++fPlace) {
        word.hasNumber = true;
        word.number = std::min(word.number * 10 + at(fPlace) - '0', kGreatest);
    }
    if (isNegative)
        word.number = -word.number;
    if (at(fPlace) == ' ')
        ++fPlace;
    return word;
}

void Reader::ReadHex() {
    int byte = 0;
    const std::string_view digits = fFile.substr(fPlace, 2);
    const auto end = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16).ptr;
    fPlace = end - fFile.data();
    if (byte)
        TakeByte(static_cast<char>(byte));
}

void Reader::ReadControl() {
    if (fPlace >= fFile.size())
        return;
    const char first = fFile[fPlace];
    if ((first >= 'a' && first <= 'z') || (first >= 'A' && first <= 'Z'))
        return Obey(ReadWord());
    ++fPlace;
    switch (first) {
    case '\'': return ReadHex();
    case '\\':
    case '{':
    case '}': return TakeByte(first);
    case '~': return TakeUnit(0xA0);
    case '_': return TakeByte('-');
    case '\t': return TakeByte(first);
    case '\r':
    case '\n': return EndLine();
    case '*': {
        // What follows may be left out by readers that don't know it.
        const Word word =
            fPlace < fFile.size() && fFile[fPlace] == '\\' ? (++fPlace, ReadWord()) : Word{};
        fState.place = word.name == "pn" ? Place::List : Place::Nowhere;
        return;
    }
    default: return;
    }
}

void Reader::Obey(const Word& word) {
    if (word.name == "bin") {
        fPlace += std::min<size_t>(std::max(word.number, 0), fFile.size() - fPlace);
        return;
    }
    if (word.name == "u") {
        fFallbacks = 0;
        TakeUnit(static_cast<char16_t>(word.number));
        fFallbacks = fState.fallbacks;
        return;
    }
    if (fState.place == Place::Nowhere || Enter(word))
        return;
    if (fState.place == Place::Fonts || fState.place == Place::Colors) {
        DescribeFont(word);
        return;
    }
    fLead = 0;
    constexpr struct {
        std::string_view name;
        char16_t unit;
    } kCharacters[] = {
        {"tab", '\t'},      {"emdash", 0x2014}, {"endash", 0x2013},    {"bullet", 0x2022},
        {"lquote", 0x2018}, {"rquote", 0x2019}, {"ldblquote", 0x201C}, {"rdblquote", 0x201D},
        {"emspace", ' '},   {"enspace", ' '},   {"qmspace", ' '},
    };
    for (auto& character : kCharacters)
        if (character.name == word.name)
            return TakeUnit(character.unit);
    if (!SetCharacter(word))
        SetParagraph(word);
}

// Parts of the file that hold no text of the document, and things that stand in one place.
bool Reader::Enter(const Word& word) {
    constexpr std::string_view kOthers[] = {
        "stylesheet", "info",    "pict",    "header",  "headerl",   "headerr", "headerf",
        "footer",     "footerl", "footerr", "footerf", "filetbl",   "xe",      "tc",
        "fldinst",    "pntxtb",  "pntxta",  "objdata", "nonshppict"};
    if (word.name == "fonttbl")
        fState.place = Place::Fonts;
    else if (word.name == "colortbl")
        fState.place = Place::Colors;
    else if (word.name == "pntext" || word.name == "listtext")
        fState.place = fState.place == Place::Text ? Place::ListText : fState.place;
    else if (std::ranges::find(kOthers, word.name) != std::end(kOthers))
        fState.place = Place::Nowhere;
    else if (word.name == "ansicpg")
        fPage = word.number;
    else if (word.name == "deff") {
        fStandardFont = word.number;
        ResetCharacter();
    } else if (word.name == "uc")
        fState.fallbacks = std::clamp(word.number, 0, 100);
    else if (word.name == "pnlvlblt" && fState.place == Place::List && !fOuter.empty())
        fOuter.back().paragraph.hasBullet = true;
    else
        return false;
    return true;
}

bool Reader::DescribeFont(const Word& word) {
    constexpr struct {
        std::string_view name;
        BYTE family;
    } kFamilies[] = {{"froman", FF_ROMAN},
                     {"fswiss", FF_SWISS},
                     {"fmodern", FF_MODERN},
                     {"fscript", FF_SCRIPT},
                     {"fdecor", FF_DECORATIVE}};
    for (auto& family : kFamilies)
        if (family.name == word.name)
            fFonts[fFont].pitchAndFamily |= family.family;
    const BYTE byte = static_cast<BYTE>(std::clamp(word.number, 0, 255));
    if (word.name == "f")
        fFonts[fFont = word.number] = {};
    else if (word.name == "fcharset")
        fFonts[fFont].charSet = byte;
    else if (word.name == "fprq")
        fFonts[fFont].pitchAndFamily |= byte & 3;
    else if (word.name == "red")
        fColor = (fColor.value_or(0) & 0xFFFF00) | byte;
    else if (word.name == "green")
        fColor = (fColor.value_or(0) & 0xFF00FF) | byte << 8;
    else if (word.name == "blue")
        fColor = (fColor.value_or(0) & 0x00FFFF) | byte << 16;
    return true;
}

// --- Formats ---

void Reader::ResetCharacter() {
    constexpr int kUsualHeight = 24 * kHalfPoint;
    fState.font = fStandardFont;
    fState.character = {};
    fState.character.mask = CFM_BOLD | CFM_ITALIC | CFM_UNDERLINE | CFM_STRIKEOUT | CFM_PROTECTED |
                            CFM_SIZE | CFM_OFFSET | CFM_FACE | CFM_CHARSET;
    fState.character.height = kUsualHeight;
    fNumber = -1;
}

bool Reader::SetCharacter(const Word& word) {
    constexpr struct {
        std::string_view name;
        DWORD effect;
    } kEffects[] = {
        {"b", CFE_BOLD},           {"i", CFE_ITALIC},          {"ul", CFE_UNDERLINE},
        {"uld", CFE_UNDERLINE},    {"uldb", CFE_UNDERLINE},    {"uldash", CFE_UNDERLINE},
        {"ulw", CFE_UNDERLINE},    {"ulth", CFE_UNDERLINE},    {"ulwave", CFE_UNDERLINE},
        {"strike", CFE_STRIKEOUT}, {"striked", CFE_STRIKEOUT}, {"protect", CFE_PROTECTED}};
    CharacterFormat& format = fState.character;
    const int number = word.number;
    const auto found = std::ranges::find_if(kEffects, [&](auto& e) { return e.name == word.name; });
    if (found != std::end(kEffects))
        format.effects =
            word.IsOn() ? format.effects | found->effect : format.effects & ~found->effect;
    else if (word.name == "ulnone")
        format.effects &= ~CFE_UNDERLINE;
    else if (word.name == "plain")
        ResetCharacter();
    else if (word.name == "f")
        fState.font = number;
    else if (word.name == "fs")
        format.height = std::clamp(number, 2, 3276) * kHalfPoint;
    else if (word.name == "up" || word.name == "dn")
        format.offset = (word.hasNumber ? std::clamp(number, 0, 3276) : 6) *
                        (word.name == "up" ? kHalfPoint : -kHalfPoint);
    else if (word.name == "super" || word.name == "sub")
        format.offset = !word.IsOn()           ? 0
                        : word.name == "super" ? format.height / 3 / kHalfPoint * kHalfPoint
                                               : -format.height / 6 / kHalfPoint * kHalfPoint;
    else if (word.name == "nosupersub")
        format.offset = 0;
    else if (word.name == "cf") {
        const bool isKnown = number >= 0 && number < static_cast<int>(fColors.size());
        const std::optional<COLORREF> color = isKnown ? fColors[number] : std::nullopt;
        format.color = color.value_or(0);
        format.mask = color ? format.mask | CFM_COLOR : format.mask & ~CFM_COLOR;
    } else
        return false;
    fNumber = -1;
    return true;
}

bool Reader::SetParagraph(const Word& word) {
    ParagraphFormat& format = fState.paragraph;
    constexpr std::string_view kEnds[] = {"par", "line", "sect", "page", "row", "nestrow"};
    if (std::ranges::find(kEnds, word.name) != std::end(kEnds))
        EndLine();
    else if (word.name == "cell" || word.name == "nestcell") {
        if (fHasCell)
            Put("\t");
        fHasCell = true;
    } else if (word.name == "pard") {
        format = {};
        fState.indent = fState.firstIndent = 0;
    } else if (word.name == "ql" || word.name == "qj")
        format.alignment = PFA_LEFT;
    else if (word.name == "qr")
        format.alignment = PFA_RIGHT;
    else if (word.name == "qc")
        format.alignment = PFA_CENTER;
    else if (word.name == "li")
        fState.indent = word.number;
    else if (word.name == "fi")
        fState.firstIndent = word.number;
    else if (word.name == "ri")
        format.rightIndent = word.number;
    else if (word.name == "tx" && format.tabs.size() < std::size(PARAFORMAT().rgxTabs))
        format.tabs.push_back(word.number);
    else
        return false;
    return true;
}

// --- Text ---

void Reader::TakeByte(char byte) {
    if (fFallbacks > 0) {
        --fFallbacks;
        return;
    }
    switch (fState.place) {
    case Place::Fonts: return byte == ';' ? void() : TakeLetter(byte);
    case Place::Colors:
        if (byte == ';')
            fColors.push_back(std::exchange(fColor, {}));
        return;
    case Place::Text:
    case Place::ListText: return TakeLetter(byte);
    default: return;
    }
}

// Symbols are kept as the western letters of the same codes.
static std::string TextOfSymbol(std::string byte) {
    char16_t unit;
    if (GetACP() != CP_UTF8 || MultiByteToWideChar(1252, 0, byte.data(), 1, &unit, 1) != 1)
        return byte;
    return AnsiFromWide({&unit, 1});
}

// Letters are bytes in the code page of their font.
void Reader::TakeLetter(char byte) {
    if (byte == '\r' || byte == '\n')
        return EndLine();
    if (static_cast<BYTE>(byte) < ' ' && byte != '\t')
        return;
    if (!fLead && static_cast<BYTE>(byte) < 0x80)
        return Put({&byte, 1});
    const auto font = fFonts.find(fState.place == Place::Fonts ? fFont : fState.font);
    const BYTE charSet = font == fFonts.end() ? DEFAULT_CHARSET : font->second.charSet;
    const UINT own = GetCodePageOf(charSet);
    const UINT page = own ? own : fPage;
    const bool isSymbol = charSet == SYMBOL_CHARSET || charSet == OEM_CHARSET;
    const bool isPair = page == 932;
    if (isPair && !fLead && IsLeadOf932(static_cast<BYTE>(byte))) {
        fLead = byte;
        return;
    }
    const std::string letter =
        fLead ? std::string{std::exchange(fLead, 0), byte} : std::string{byte};
    if (isSymbol)
        return Put(TextOfSymbol(letter));
    if (page == GetACP() || (own && !isPair && GetACP() != CP_UTF8))
        return Put(letter);
    char16_t unit = 0;
    const int size = static_cast<int>(letter.size());
    for (const UINT known : {page, UINT{1252}})
        if (MultiByteToWideChar(known, 0, letter.data(), size, &unit, 1) == 1)
            return TakeUnit(unit);
    Put(letter.substr(0, 1));
}

void Reader::TakeUnit(char16_t unit) {
    if (fFallbacks > 0) {
        --fFallbacks;
        return;
    }
    if (!unit || fState.place == Place::Colors || fState.place == Place::List ||
        fState.place == Place::Nowhere)
        return;
    fLead = 0;
    if (unit < 0x80)
        return TakeLetter(static_cast<char>(unit));
    // Symbols have a range of their own.
    if (unit >= 0xF020 && unit <= 0xF0FF)
        return Put(TextOfSymbol({static_cast<char>(unit)}), SYMBOL_CHARSET);
    // Characters beyond 16 bits come in two halves.
    if (unit >> 10 == 0xD800 >> 10 && GetACP() == CP_UTF8) {
        fHalf = unit;
        return;
    }
    std::u16string character(1, unit);
    const char16_t half = std::exchange(fHalf, 0);
    const bool isSecond = unit >> 10 == 0xDC00 >> 10;
    if (half && isSecond)
        character.insert(0, 1, half);
    char bytes[4];
    BOOL isLost = isSecond && !half;
    const int length = isLost ? 0
                              : WideCharToMultiByte(CP_ACP, 0, character.data(),
                                                    static_cast<int>(character.size()), bytes,
                                                    sizeof bytes, nullptr, &isLost);
    if (length > 0 && !isLost)
        return Put({bytes, static_cast<size_t>(length)}, ANSI_CHARSET);
    if (const std::optional<ForeignCharacter> foreign = FindForeign(unit))
        return Put({&foreign->byte, 1}, foreign->charSet);
    Put("?", ANSI_CHARSET, unit);
}

void Reader::Put(std::string_view bytes, std::optional<BYTE> charSet, char16_t unit) {
    if (fState.place == Place::ListText) {
        fListText += bytes;
        return;
    }
    if (fState.place == Place::Fonts) {
        std::string& face = fFonts[fFont].face;
        face += face.size() + bytes.size() < LF_FACESIZE ? bytes : "";
        return;
    }
    if (std::exchange(fHasCell, false))
        Put("\t");
    if (fNumber < 0 || charSet || unit) {
        CharacterFormat format = fState.character;
        if (const auto font = fFonts.find(fState.font); font != fFonts.end()) {
            format.face = font->second.face;
            format.charSet = font->second.charSet;
            format.pitchAndFamily = font->second.pitchAndFamily;
        } else {
            format.mask &= ~(CFM_FACE | CFM_CHARSET);
        }
        if (charSet && (GetCodePageOf(format.charSet) || *charSet != ANSI_CHARSET))
            SetCharSet(format, *charSet);
        format.unit = unit;
        fNumber = fFormats.characters.GetNumber(format);
    }
    fPassage.characters.Add(fPassage.GetLength(), fNumber);
    fPassage.text += bytes;
    fEndsParagraph = false;
    if (charSet || unit)
        fNumber = -1;
}

int Reader::GetParagraphNumber() {
    ParagraphFormat format = fState.paragraph;
    PARAFORMAT indents{};
    indents.dwMask = PFM_STARTINDENT | PFM_RIGHTINDENT | PFM_OFFSET;
    indents.dxStartIndent = fState.indent + fState.firstIndent;
    indents.dxRightIndent = format.rightIndent;
    indents.dxOffset = -fState.firstIndent;
    format.Add(indents);
    format.hasBullet |= std::exchange(fHasBullet, false);
    return fFormats.paragraphs.GetNumber(format);
}

void Reader::EndLine() {
    if (fState.place != Place::Text)
        return;
    fHasCell = false;
    Put("\r\n");
    fPassage.paragraphs.Add(fParagraphStart, GetParagraphNumber());
    fParagraphStart = fPassage.GetLength();
    fEndsParagraph = true;
}

// The mark before an item of a list, for those who don't count themselves: a bullet is known here,
// and a number is text.
void Reader::EndListText() {
    std::string text = std::exchange(fListText, {});
    const size_t end = text.find_last_not_of(" \t");
    const std::string mark = text.substr(0, end == std::string::npos ? 0 : end + 1);
    const bool isNumber =
        static_cast<int>(mark.size()) > GetCharSize(mark[0]) || (mark[0] >= '0' && mark[0] <= '9');
    if (!mark.empty() && isNumber)
        Put(text);
    else if (!mark.empty())
        fHasBullet = true;
}

}  // namespace

UINT GetCodePageOf(BYTE charSet) {
    for (auto& known : kPages)
        if (known.charSet == charSet)
            return known.page;
    return 0;
}

std::optional<ForeignCharacter> FindForeign(char16_t unit) {
    for (auto& known : kPages) {
        char byte = 0;
        BOOL isLost = false;
        if (known.page != 932 &&
            WideCharToMultiByte(known.page, 0, &unit, 1, &byte, 1, nullptr, &isLost) == 1 &&
            !isLost)
            return ForeignCharacter{known.charSet, byte};
    }
    return {};
}

std::optional<Passage> ReadRtf(std::string_view file, RichFormats& formats) {
    return Reader(file, formats).Read();
}

}  // namespace platform
