#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <utility>

#include "kernel/text.h"
#include "rtf.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr int kHalfPoint = 10;  // in twips

class Writer {
public:
    Writer(const Passage& passage, const RichFormats& formats, const CharacterFormat& standard)
        : fPassage(passage), fFormats(formats), fStandard(standard),
          fFonts(Font{standard.face, standard.charSet, standard.pitchAndFamily}) {}

    std::string Write();

private:
    using Font = std::tuple<std::string, BYTE, BYTE>;  // face, character set, pitch and family

    CharacterFormat GetFormat(int number) const;

    void Add(std::string_view word) { fBody += word; }
    void Add(std::string_view word, int number) {
        fBody += word;
        fBody += std::to_string(number);
    }
    void AddEffect(std::string_view word, DWORD effect, const CharacterFormat& format);
    void AddCharacterFormat(const CharacterFormat& format);
    void AddParagraphFormat(const ParagraphFormat& format);
    static void AddText(std::string& out, std::string_view text, bool isSymbol = false);
    void AddPiece(int start, int end);
    void AddParagraph(int start, int end);

    const Passage& fPassage;
    const RichFormats& fFormats;
    const CharacterFormat& fStandard;
    std::string fBody;
    FormatTable<Font> fFonts;
    FormatTable<std::optional<COLORREF>> fColors;  // the first is that of the reader
    CharacterFormat fLatest;                       // of what was written last
    int fParagraph = -1;
};

CharacterFormat Writer::GetFormat(int number) const {
    CharacterFormat format = fStandard;
    format.mask &= ~CFM_COLOR;
    format.color = 0;
    format.Add(fFormats.characters[number]);
    format.unit = fFormats.characters[number].unit;
    return format;
}

void Writer::AddText(std::string& out, std::string_view text, bool isSymbol) {
    constexpr char kDigits[] = "0123456789abcdef";
    // Other programs don't know this code page, but they do know numbers of characters.
    const bool isUtf8 = GetACP() == CP_UTF8;
    for (size_t i = 0; i < text.size(); i++) {
        char character = text[i];
        const size_t size = isUtf8 ? GetCharSize(character) : 1;
        if (size > 1 && i + size <= text.size()) {
            const std::u16string units = WideFromAnsi(text.substr(i, size));
            i += size - 1;
            BOOL isLost = !isSymbol;
            if (isSymbol)
                WideCharToMultiByte(1252, 0, units.data(), 1, &character, 1, nullptr, &isLost);
            if (isLost) {
                for (char16_t unit : units)
                    out += "\\u" + std::to_string(static_cast<int16_t>(unit)) + '?';
                continue;
            }
        }
        const BYTE byte = static_cast<BYTE>(character);
        if (character == '\t')
            out += "\\tab ";
        else if (character == '\\' || character == '{' || character == '}')
            (out += '\\') += character;
        else if (byte < ' ' || byte >= 0x7F)
            ((out += "\\'") += kDigits[byte >> 4]) += kDigits[byte & 0xF];
        else
            out += character;
    }
}

void Writer::AddEffect(std::string_view word, DWORD effect, const CharacterFormat& format) {
    if (format.effects & effect)
        Add(word);
}

void Writer::AddCharacterFormat(const CharacterFormat& format) {
    Add("\\plain\\f", fFonts.GetNumber(Font{format.face, format.charSet, format.pitchAndFamily}));
    Add("\\fs", std::max<int>(1, (format.height + kHalfPoint / 2) / kHalfPoint));
    AddEffect("\\b", CFE_BOLD, format);
    AddEffect("\\i", CFE_ITALIC, format);
    AddEffect("\\ul", CFE_UNDERLINE, format);
    AddEffect("\\strike", CFE_STRIKEOUT, format);
    AddEffect("\\protect", CFE_PROTECTED, format);
    if (format.offset)
        Add(format.offset > 0 ? "\\up" : "\\dn", std::abs(format.offset) / kHalfPoint);
    if (format.mask & CFM_COLOR && !(format.effects & CFE_AUTOCOLOR))
        Add("\\cf", fColors.GetNumber(format.color));
    Add(" ");
}

void Writer::AddParagraphFormat(const ParagraphFormat& format) {
    Add("\\pard");
    if (format.hasBullet) {
        const int symbol = fFonts.GetNumber(Font{"Symbol", SYMBOL_CHARSET, 0});
        Add("{\\pntext\\f", symbol);
        Add("\\'b7\\tab}{\\*\\pn\\pnlvlblt\\pnf", symbol);
        Add("\\pnindent0{\\pntxtb\\'b7}}");
    }
    if (format.startIndent + format.offset)
        Add("\\li", format.startIndent + format.offset);
    if (format.offset)
        Add("\\fi", -format.offset);
    if (format.rightIndent)
        Add("\\ri", format.rightIndent);
    Add(format.alignment == PFA_RIGHT ? "\\qr" : format.alignment == PFA_CENTER ? "\\qc" : "\\ql");
    for (LONG tab : format.tabs)
        Add("\\tx", tab);
    Add(" ");
}

// Text of one format within a paragraph.
void Writer::AddPiece(int start, int end) {
    CharacterFormat format = GetFormat(fPassage.characters.At(start));
    const char16_t unit = std::exchange(format.unit, 0);
    if (format != fLatest)
        AddCharacterFormat(fLatest = format);
    if (!unit)
        return AddText(fBody, std::string_view(fPassage.text).substr(start, end - start),
                       format.charSet == SYMBOL_CHARSET || format.charSet == OEM_CHARSET);
    for (int i = start; i < end; i++) {
        Add("\\u", static_cast<int16_t>(unit));
        Add("?");
    }
}

void Writer::AddParagraph(int start, int end) {
    const int number = fPassage.paragraphs.At(start);
    const ParagraphFormat& format = fFormats.paragraphs[number];
    if (std::exchange(fParagraph, number) != number || format.hasBullet)
        AddParagraphFormat(format);
    if (start == end)
        AddPiece(start, end);
    for (int place = start; place < end;) {
        const int next = std::min(end, fPassage.characters.GetEnd(place));
        AddPiece(place, next);
        place = next;
    }
    Add("\\par\r\n");
}

std::string Writer::Write() {
    const int length = fPassage.GetLength();
    for (int start = 0; start <= length;) {
        const int end =
            static_cast<int>(std::min<size_t>(fPassage.text.find_first_of("\r\n", start), length));
        AddParagraph(start, end);
        start = end + (fPassage.text.compare(end, 2, "\r\n") ? 1 : 2);
    }

    const UINT page = GetACP() == CP_UTF8 ? 1252 : GetACP();
    std::string file = "{\\rtf1\\ansi\\ansicpg" + std::to_string(page) + "\\deff0{\\fonttbl";
    for (int i = 0; i < fFonts.GetCount(); i++) {
        const auto& [face, charSet, pitchAndFamily] = fFonts[i];
        constexpr const char* kFamilies[] = {"fnil",    "froman",  "fswiss",
                                             "fmodern", "fscript", "fdecor"};
        file += "{\\f" + std::to_string(i) + "\\" + kFamilies[std::min(pitchAndFamily >> 4, 5)] +
                "\\fprq" + std::to_string(pitchAndFamily & 3) + "\\fcharset" +
                std::to_string(charSet) + " ";
        AddText(file, face);
        file += ";}";
    }
    file += "}\r\n{\\colortbl ;";
    for (int i = 1; i < fColors.GetCount(); i++) {
        const COLORREF color = *fColors[i];
        file += "\\red" + std::to_string(color & 0xFF) + "\\green" +
                std::to_string(color >> 8 & 0xFF) + "\\blue" + std::to_string(color >> 16 & 0xFF) +
                ";";
    }
    return file + "}\r\n" + fBody + "}\r\n";
}

}  // namespace

std::string WriteRtf(const Passage& passage, const RichFormats& formats,
                     const CharacterFormat& standard) {
    return Writer(passage, formats, standard).Write();
}

}  // namespace platform
