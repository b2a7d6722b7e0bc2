#include <cmath>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H

#include "gdi/pdf.h"

namespace platform {
namespace {

// These write the parts of a font program in the compact format (CFF).
void Put(std::string& part, size_t value, int bytes) {
    while (bytes--)
        part += static_cast<char>(value >> 8 * bytes);
}

// Numbers come before the operator that they are for.
void PutOperator(std::string& part, int code, std::initializer_list<size_t> numbers) {
    for (size_t number : numbers) {
        Put(part, 29, 1);
        Put(part, number, 4);
    }
    Put(part, code, code > 0xFF ? 2 : 1);
}

std::string MakeList(const std::vector<std::string>& items) {
    std::string list, contents;
    Put(list, items.size(), 2);
    Put(list, 4, 1);  // the bytes of each place
    for (const std::string& item : items) {
        Put(list, contents.size() + 1, 4);
        contents += item;
    }
    Put(list, contents.size() + 1, 4);
    return list + contents;
}

// An outline, as the way from each point to the next in thousandths of the font's size.
class Outline {
public:
    Outline(const Typeface& typeface, const PdfFont::Character& character)
        : fUnitsPerEm(typeface.unitsPerEm) {
        AddNumber(character.advance);
        static constexpr FT_Outline_Funcs kFunctions = {
            [](const FT_Vector* to, void* outline) { return Add(outline, 21, {*to}); },
            [](const FT_Vector* to, void* outline) { return Add(outline, 5, {*to}); },
            [](const FT_Vector* by, const FT_Vector* to, void* outline) {
                const FT_Vector from = static_cast<Outline*>(outline)->fLast;
                return Add(outline, 8, {Between(from, *by), Between(*to, *by), *to});
            },
            [](const FT_Vector* by, const FT_Vector* then, const FT_Vector* to, void* outline) {
                return Add(outline, 8, {*by, *then, *to});
            },
            0,
            0};
        FT_GlyphSlot slot = typeface.face->glyph;
        if (!FT_Load_Glyph(typeface.face, character.source, FT_LOAD_NO_SCALE) &&
            slot->format == FT_GLYPH_FORMAT_OUTLINE)
            FT_Outline_Decompose(&slot->outline, &kFunctions, this);
        Put(fPart, 14, 1);
    }

    const std::string& Get() const { return fPart; }

private:
    // Two thirds of the way to the second point, which makes a cubic curve of a quadratic one.
    static FT_Vector Between(FT_Vector from, FT_Vector to) {
        return {(from.x + 2 * to.x) / 3, (from.y + 2 * to.y) / 3};
    }
    static int Add(void* outline, int code, std::initializer_list<FT_Vector> points) {
        auto& self = *static_cast<Outline*>(outline);
        for (const FT_Vector& point : points) {
            self.AddStep(self.fLast.x, point.x);
            self.AddStep(self.fLast.y, point.y);
            self.fLast = point;
        }
        Put(self.fPart, code, 1);
        return 0;
    }
    void AddStep(long from, long to) { AddNumber(ToThousandths(to) - ToThousandths(from)); }
    void AddNumber(long number) {
        if (std::abs(number) <= 107) {
            Put(fPart, number + 139, 1);
        } else {
            Put(fPart, 28, 1);
            Put(fPart, number, 2);
        }
    }
    long ToThousandths(long units) const { return std::lround(units * 1000.0 / fUnitsPerEm); }

    const int fUnitsPerEm;
    std::string fPart;
    FT_Vector fLast{};
};

// Six letters tell it from other parts of the font. Some fonts have no name of this kind, or one
// that would end too early.
std::string MakeName(FT_Face face, const std::vector<std::string>& outlines) {
    size_t sum = 0;
    for (const std::string& outline : outlines)
        sum = sum * 31 + std::hash<std::string>()(outline);
    std::string name;
    for (; name.size() < 6; sum /= 26)
        name += static_cast<char>('A' + sum % 26);
    name += '+';
    const char* given = FT_Get_Postscript_Name(face);
    for (char c : std::string_view(given ? given : "Font"))
        if (std::isalnum(static_cast<unsigned char>(c)) || c == '-')
            name += c;
    return name;
}

// Made of outlines, so that fonts of all formats can be printed.
std::string MakeProgram(const std::string& name, const std::vector<std::string>& outlines) {
    std::string numbers(1, 0);
    for (size_t glyph = 1; glyph < outlines.size(); ++glyph)
        Put(numbers, glyph, 2);
    std::string fonts("\3\0\1\0\0\0", 6);  // all glyphs are of the first one
    Put(fonts, outlines.size(), 2);

    // The first part tells where the others are; its size doesn't depend on that.
    std::string start, others;
    for (int pass = 0; pass < 2; ++pass) {
        others.clear();
        auto add = [&](const std::string& part) {
            const size_t place = start.size() + others.size();
            others += part;
            return place;
        };
        std::string top, font, widths;
        PutOperator(top, 0xC1E, {391, 392, 0});  // the first two texts below
        PutOperator(top, 0xC22, {outlines.size()});
        PutOperator(top, 15, {add(numbers)});
        PutOperator(top, 0xC25, {add(fonts)});
        PutOperator(top, 17, {add(MakeList(outlines))});
        PutOperator(widths, 20, {0});
        PutOperator(font, 18, {widths.size(), add(widths)});
        PutOperator(top, 0xC24, {add(MakeList({font}))});
        start = std::string("\1\0\4\4", 4) + MakeList({name}) + MakeList({top}) +
                MakeList({"Adobe", "Identity"}) + std::string(2, 0);
    }
    return start + others;
}

}  // namespace

const PdfFont::Character& PdfFont::Use(char32_t character) {
    auto [used, isNew] = fCharacters.try_emplace(character);
    if (isNew) {
        std::lock_guard lock(GetFaceMutex());
        FT_Face face = fTypeface.face;
        FT_UInt glyph = FT_Get_Char_Index(face, character);
        FT_Fixed advance = 0;
        FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance);
        used->second = {static_cast<int>(fCharacters.size()), ToThousandths(advance), glyph};
    }
    return used->second;
}

std::vector<std::string> PdfFont::MakeOutlines() const {
    std::vector<std::string> outlines(fCharacters.size() + 1);
    std::lock_guard lock(GetFaceMutex());
    outlines[0] = Outline(fTypeface, {}).Get();
    for (auto& [character, use] : fCharacters)
        outlines[use.glyph] = Outline(fTypeface, use).Get();
    return outlines;
}

std::string PdfFont::MakeUnicodeMap() const {
    std::string map = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
                      "/CMapName /Characters def\n/CMapType 2 def\n"
                      "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    for (auto& [character, use] : fCharacters)
        map += "1 beginbfchar\n<" + PdfDigits(use.glyph) + "> <" +
               (character > 0xFFFF ? PdfDigits(0xD7C0 + (character >> 10)) +
                                         PdfDigits(0xDC00 | (character & 0x3FF))
                                   : PdfDigits(character)) +
               ">\nendbfchar\n";
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

void PdfFont::Write(PdfFile& file, int object) const {
    int descendant = file.NewObject();
    int descriptor = file.NewObject();
    int program = file.NewObject();
    int unicode = file.NewObject();
    const std::vector<std::string> outlines = MakeOutlines();
    const std::string name = MakeName(fTypeface.face, outlines);

    file.Write(object, PdfText() << "<< /Type /Font /Subtype /Type0 /Encoding /Identity-H /BaseFont"
                                 << "/" + name << "/DescendantFonts [" << descendant
                                 << "0 R ] /ToUnicode" << unicode << "0 R >>");
    PdfText widths;
    for (auto& [character, use] : fCharacters)
        widths << use.glyph << "[" << use.advance << "]";
    file.Write(
        descendant,
        PdfText() << "<< /Type /Font /Subtype /CIDFontType0 /BaseFont"
                  << "/" + name
                  << "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>"
                  << "/FontDescriptor" << descriptor << "0 R /W [" << widths << "] >>");
    FT_BBox box = fTypeface.face->bbox;
    file.Write(descriptor,
               PdfText() << "<< /Type /FontDescriptor /Flags 4 /ItalicAngle 0 /StemV 80 /FontName"
                         << "/" + name << "/FontBBox [" << ToThousandths(box.xMin)
                         << ToThousandths(box.yMin) << ToThousandths(box.xMax)
                         << ToThousandths(box.yMax) << "] /Ascent"
                         << ToThousandths(fTypeface.ascent) << "/Descent"
                         << -ToThousandths(fTypeface.descent) << "/CapHeight"
                         << ToThousandths(fTypeface.ascent) << "/FontFile3" << program << "0 R >>");
    file.WriteStream(program, "/Subtype /CIDFontType0C", MakeProgram(name, outlines));
    file.WriteStream(unicode, "", MakeUnicodeMap());
}

}  // namespace platform
