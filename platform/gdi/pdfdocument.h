#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "gdi/painter.h"
#include "gdi/pdf.h"

namespace platform {

// A document whose pages share their fonts, pictures and patterns. What stands in the pages' text
// is the names that these functions return.
class PdfDocument {
public:
    // Starts a file, by its name on the host.
    explicit PdfDocument(const std::string& path);

    // Whether anything could not be written so far.
    bool HasFailed() const { return fFile.HasFailed(); }

    struct Font {
        std::string name;
        PdfFont font;
    };
    Font& GetFont(const Typeface& typeface);

    // The colours of a part of a surface; black and white become the two colours.
    std::string AddPicture(const Surface& pixels, const RECT& part, uint32_t black, uint32_t white);

    // An ink with a pattern whose pixels are as large as given, in points.
    std::string AddPattern(const Ink& ink, double pixelSize);

    bool HasPages() const { return !fPages.empty(); }

    // The size is in points.
    void AddPage(double width, double height, std::string_view contents);

    // False when anything could not be written.
    bool Finish(std::u16string_view title);

private:
    PdfFile fFile;
    int fPageTree;
    int fResources;
    std::vector<int> fPages;
    std::vector<int> fPictures;
    std::vector<int> fPatterns;
    std::map<std::string, size_t> fPatternNumbers;  // by what they show
    std::map<const Typeface*, Font> fFonts;
};

}  // namespace platform
