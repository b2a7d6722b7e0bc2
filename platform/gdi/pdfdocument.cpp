#include "gdi/pdfdocument.h"

namespace platform {
namespace {

// Red, green and blue of each pixel.
std::string ColorsOf(const Surface& pixels, const RECT& part, uint32_t black, uint32_t white) {
    std::string colors;
    colors.reserve(size_t(part.right - part.left) * (part.bottom - part.top) * 3);
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x) {
            uint32_t color = pixels.GetRow(y)[x] & kColorMask;
            if (pixels.IsMonochrome())
                color = color ? white : black;
            colors += {static_cast<char>(color >> 16), static_cast<char>(color >> 8),
                       static_cast<char>(color)};
        }
    return colors;
}

// One bit for each pixel, clear where the pattern is black.
std::string MaskOf(const Surface& pattern) {
    std::string mask;
    for (int y = 0; y < pattern.GetHeight(); ++y)
        for (int x = 0; x < pattern.GetWidth(); ++x) {
            if (x % 8 == 0)
                mask += '\0';
            if (pattern.GetRow(y)[x] & kColorMask)
                mask.back() |= 0x80 >> x % 8;
        }
    return mask;
}

// "[ 4 0 R 7 0 R ]"
PdfText ListOf(const std::vector<int>& objects) {
    PdfText list;
    list << "[";
    for (int object : objects)
        list << object << "0 R";
    list << "]";
    return list;
}

// "<< /I0 4 0 R /I1 7 0 R >>"
PdfText DictionaryOf(std::string_view prefix, const std::vector<int>& objects) {
    PdfText dictionary;
    dictionary << "<<";
    for (size_t i = 0; i < objects.size(); ++i)
        dictionary << std::string(prefix) + std::to_string(i) << objects[i] << "0 R";
    dictionary << ">>";
    return dictionary;
}

}  // namespace

PdfDocument::PdfDocument(const std::string& path)
    : fFile(path), fPageTree(fFile.NewObject()), fResources(fFile.NewObject()) {}

PdfDocument::Font& PdfDocument::GetFont(const Typeface& typeface) {
    std::string name = "/F" + std::to_string(fFonts.size());
    return fFonts.try_emplace(&typeface, Font{name, PdfFont(typeface)}).first->second;
}

std::string PdfDocument::AddPicture(const Surface& pixels, const RECT& part, uint32_t black,
                                    uint32_t white) {
    fPictures.push_back(fFile.NewObject());
    fFile.WriteStream(fPictures.back(),
                      PdfText() << "/Type /XObject /Subtype /Image /ColorSpace /DeviceRGB"
                                << "/BitsPerComponent 8 /Width" << part.right - part.left
                                << "/Height" << part.bottom - part.top,
                      ColorsOf(pixels, part, black, white));
    return "/I" + std::to_string(fPictures.size() - 1);
}

std::string PdfDocument::AddPattern(const Ink& ink, double pixelSize) {
    const Surface& pixels = *ink.pattern;
    const int width = pixels.GetWidth(), height = pixels.GetHeight();
    PdfText text;
    text << width << "0 0" << height << "0 0 cm";
    if (ink.transparent)
        text << PdfColor(ink.color) << "rg BI /IM true";
    else
        text << "BI /CS /RGB /BPC 8";
    text << "/W" << width << "/H" << height << "ID ";
    std::string contents(text);
    contents += ink.transparent ? MaskOf(pixels)
                                : ColorsOf(pixels, pixels.GetBounds(), ink.color, ink.background);
    contents += "\nEI";

    auto [known, isNew] = fPatternNumbers.try_emplace(contents, fPatterns.size());
    if (isNew) {
        fPatterns.push_back(fFile.NewObject());
        fFile.WriteStream(fPatterns.back(),
                          PdfText() << "/Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1"
                                    << "/Resources << >> /BBox [ 0 0" << width << height
                                    << "] /XStep" << width << "/YStep" << height << "/Matrix ["
                                    << pixelSize << "0 0" << pixelSize << "0 0 ]",
                          contents);
    }
    return "/P" + std::to_string(known->second);
}

void PdfDocument::AddPage(double width, double height, std::string_view contents) {
    const int page = fFile.NewObject(), text = fFile.NewObject();
    fPages.push_back(page);
    fFile.Write(page, PdfText() << "<< /Type /Page /Parent" << fPageTree << "0 R /MediaBox [ 0 0"
                                << width << height << "] /Resources" << fResources
                                << "0 R /Contents" << text << "0 R >>");
    fFile.WriteStream(text, "", contents);
}

bool PdfDocument::Finish(std::u16string_view title) {
    PdfText fonts;
    for (auto& [typeface, font] : fFonts) {
        const int object = fFile.NewObject();
        font.font.Write(fFile, object);
        fonts << font.name << object << "0 R";
    }
    fFile.Write(fResources, PdfText() << "<< /Font <<" << fonts << ">> /XObject"
                                      << DictionaryOf("/I", fPictures) << "/Pattern"
                                      << DictionaryOf("/P", fPatterns) << ">>");
    fFile.Write(fPageTree, PdfText() << "<< /Type /Pages /Count" << static_cast<int>(fPages.size())
                                     << "/Kids" << ListOf(fPages) << ">>");
    const int catalogue = fFile.NewObject(), information = fFile.NewObject();
    fFile.Write(catalogue, PdfText() << "<< /Type /Catalog /Pages" << fPageTree << "0 R >>");
    fFile.Write(information, PdfText() << "<< /Title" << PdfString(title) << ">>");
    return fFile.Finish(catalogue, information);
}

}  // namespace platform
