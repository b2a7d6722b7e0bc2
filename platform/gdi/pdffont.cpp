#include <ft2build.h>
#include <set>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_TRUETYPE_TABLES_H

#include "gdi/pdf.h"

namespace platform {
namespace {

// Fonts write their numbers with the highest byte first.
class FontTable : public std::string {
public:
    using std::string::string;
    FontTable(FT_Face face, const char* tag) {
        FT_ULong name = FT_MAKE_TAG(tag[0], tag[1], tag[2], tag[3]);
        FT_ULong length = 0;
        if (FT_Load_Sfnt_Table(face, name, 0, nullptr, &length))
            return;
        resize(length);
        FT_Load_Sfnt_Table(face, name, 0, reinterpret_cast<FT_Byte*>(data()), &length);
    }

    uint32_t Get(size_t at, int bytes) const {
        uint32_t value = 0;
        for (size_t end = at + bytes; at < end; ++at)
            value = value << 8 | (at < size() ? static_cast<uint8_t>((*this)[at]) : 0);
        return value;
    }

    void Add(uint32_t value, int bytes) {
        while (bytes--)
            *this += static_cast<char>(value >> 8 * bytes);
    }

    uint32_t GetSum() const {
        uint32_t sum = 0;
        for (size_t at = 0; at < size(); at += 4)
            sum += Get(at, 4);
        return sum;
    }
};

class Outlines {
public:
    explicit Outlines(FT_Face face)
        : fPlaces(face, "loca"), fOutlines(face, "glyf"),
          fPlaceSize(FontTable(face, "head").Get(50, 2) ? 4 : 2) {}

    size_t GetCount() const { return fPlaces.size() / fPlaceSize - 1; }

    FontTable Get(size_t glyph) const {
        size_t start = PlaceOf(glyph), end = PlaceOf(glyph + 1);
        if (start >= end || end > fOutlines.size())
            return {};
        return {fOutlines.data() + start, end - start};
    }

    // Adds a glyph and those that it is made of.
    void AddWithParts(size_t glyph, std::set<size_t>& glyphs) const {
        if (!glyphs.insert(glyph).second)
            return;
        FontTable outline = Get(glyph);
        if (outline.Get(0, 2) < 0x8000)  // a simple one tells its number of contours
            return;
        enum { kWords = 1, kScale = 8, kMore = 0x20, kTwoScales = 0x40, kMatrix = 0x80 };
        uint32_t flags;
        size_t at = 10;
        do {
            flags = outline.Get(at, 2);
            AddWithParts(outline.Get(at + 2, 2), glyphs);
            at += flags & kWords ? 8 : 6;
            at += flags & kScale ? 2 : flags & kTwoScales ? 4 : flags & kMatrix ? 8 : 0;
        } while (flags & kMore && at < outline.size());
    }

private:
    size_t PlaceOf(size_t glyph) const {
        size_t place = fPlaces.Get(glyph * fPlaceSize, fPlaceSize);
        return fPlaceSize == 2 ? place * 2 : place;
    }

    FontTable fPlaces;
    FontTable fOutlines;
    int fPlaceSize;
};

// A font file made of tables, whose names are in alphabetical order.
FontTable JoinTables(const std::map<std::string, FontTable>& tables) {
    uint32_t count = tables.size();
    int power = 31 - __builtin_clz(count);
    FontTable font;
    font.Add(0x00010000, 4);
    font.Add(count, 2);
    font.Add(16 << power, 2);
    font.Add(power, 2);
    font.Add(16 * count - (16 << power), 2);
    FontTable contents;
    for (auto& [name, table] : tables) {
        font += name;
        font.Add(table.GetSum(), 4);
        font.Add(12 + 16 * count + contents.size(), 4);
        font.Add(table.size(), 4);
        contents += table;
        contents.resize((contents.size() + 3) & ~size_t{3});
    }
    font += contents;
    return font;
}

}  // namespace

const PdfFont::Character& PdfFont::Use(char16_t character) {
    auto [used, isNew] = fCharacters.try_emplace(character);
    if (isNew) {
        std::lock_guard lock(GetFaceMutex());
        FT_Face face = fTypeface.face;
        FT_UInt glyph = FT_Get_Char_Index(face, character);
        FT_Fixed advance = 0;
        FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance);
        used->second = {static_cast<int>(glyph), ToThousandths(static_cast<int>(advance))};
    }
    return used->second;
}

// Glyphs keep their numbers; the outlines of those that aren't used are left out.
std::string PdfFont::MakeSubset() const {
    std::lock_guard lock(GetFaceMutex());
    Outlines outlines(fTypeface.face);
    std::set<size_t> glyphs;
    outlines.AddWithParts(0, glyphs);
    for (auto& [character, use] : fCharacters)
        outlines.AddWithParts(use.glyph, glyphs);

    std::map<std::string, FontTable> tables;
    for (const char* name : {"cvt ", "fpgm", "head", "hhea", "hmtx", "maxp", "prep"})
        if (FontTable table(fTypeface.face, name); !table.empty())
            tables[name] = std::move(table);
    tables["head"].replace(50, 2, {0, 1});  // places have four bytes
    FontTable& places = tables["loca"];
    FontTable& kept = tables["glyf"];
    for (size_t glyph = 0; glyph < outlines.GetCount(); ++glyph) {
        places.Add(kept.size(), 4);
        if (glyphs.contains(glyph))
            kept += outlines.Get(glyph);
        kept.resize((kept.size() + 3) & ~size_t{3});
    }
    places.Add(kept.size(), 4);
    return JoinTables(tables);
}

std::string PdfFont::MakeUnicodeMap() const {
    std::string map = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
                      "/CMapName /Characters def\n/CMapType 2 def\n"
                      "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    for (auto& [character, use] : fCharacters)
        map += "1 beginbfchar\n<" + PdfDigits(use.glyph) + "> <" + PdfDigits(character) +
               ">\nendbfchar\n";
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

void PdfFont::Write(PdfFile& file, int object) const {
    int descendant = file.NewObject();
    int descriptor = file.NewObject();
    int program = file.NewObject();
    int unicode = file.NewObject();
    std::string name = "/AAAAAA+" + std::string(FT_Get_Postscript_Name(fTypeface.face));

    file.Write(object, PdfText() << "<< /Type /Font /Subtype /Type0 /Encoding /Identity-H /BaseFont"
                                 << name << "/DescendantFonts [" << descendant << "0 R ] /ToUnicode"
                                 << unicode << "0 R >>");
    PdfText widths;
    for (auto& [character, use] : fCharacters)
        widths << use.glyph << "[" << use.advance << "]";
    file.Write(
        descendant,
        PdfText() << "<< /Type /Font /Subtype /CIDFontType2 /BaseFont" << name
                  << "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>"
                  << "/CIDToGIDMap /Identity /FontDescriptor" << descriptor << "0 R /W [" << widths
                  << "] >>");
    FT_BBox box = fTypeface.face->bbox;
    file.Write(descriptor,
               PdfText() << "<< /Type /FontDescriptor /Flags 4 /ItalicAngle 0 /StemV 80 /FontName"
                         << name << "/FontBBox [" << ToThousandths(box.xMin)
                         << ToThousandths(box.yMin) << ToThousandths(box.xMax)
                         << ToThousandths(box.yMax) << "] /Ascent"
                         << ToThousandths(fTypeface.ascent) << "/Descent"
                         << -ToThousandths(fTypeface.descent) << "/CapHeight"
                         << ToThousandths(fTypeface.ascent) << "/FontFile2" << program << "0 R >>");
    std::string subset = MakeSubset();
    file.WriteStream(program, PdfText() << "/Length1" << static_cast<int>(subset.size()), subset);
    file.WriteStream(unicode, "", MakeUnicodeMap());
}

}  // namespace platform
