// Writing of PDF files: their objects, and the fonts within them.
#pragma once

#include <cstdio>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "gdi/typeface.h"

namespace platform {

// Text as PDF wants it: words and numbers with spaces between them, whatever the locale says.
class PdfText {
public:
    PdfText& operator<<(std::string_view word);
    PdfText& operator<<(int number);
    PdfText& operator<<(double number);  // to a thousandth

    operator std::string_view() const { return fText; }

private:
    std::string fText;
};

// Red, green and blue between 0 and 1.
PdfText PdfColor(uint32_t pixel);

// Four hexadecimal digits.
std::string PdfDigits(int number);

// A text that people read.
std::string PdfString(std::u16string_view text);

// A file of numbered objects, which are written as they come.
class PdfFile {
public:
    // Starts a file, by its name on the host.
    explicit PdfFile(const std::string& path);

    bool HasFailed() const { return fFailed; }

    // The number for an object that is written later.
    int NewObject();

    void Write(int object, std::string_view text);
    // A dictionary, given without its brackets, and data, which is written compressed.
    void WriteStream(int object, std::string_view dictionary, std::string_view data);

    // Ends the file, of which two objects have to be known. False when anything couldn't be
    // written.
    bool Finish(int catalogue, int information);

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    void Begin(int object);
    void Put(std::string_view text);

    std::unique_ptr<std::FILE, Close> fFile;
    std::vector<long> fOffsets;  // of object 1 and those after it
    bool fFailed = false;
};

// The characters of a typeface that a file uses: they are all of it that goes into the file,
// together with what they stand for, so that people can search the text.
class PdfFont {
public:
    struct Character {
        int glyph;        // its number in the file
        int advance;      // in thousandths of the font's size
        unsigned source;  // the glyph's number in the typeface
    };

    explicit PdfFont(const Typeface& typeface) : fTypeface(typeface) {}

    const Character& Use(char32_t character);
    void Write(PdfFile& file, int object) const;

private:
    int ToThousandths(long units) const {
        return static_cast<int>(units * 1000 / fTypeface.unitsPerEm);
    }
    std::vector<std::string> MakeOutlines() const;
    std::string MakeUnicodeMap() const;

    const Typeface& fTypeface;
    std::map<char32_t, Character> fCharacters;
};

}  // namespace platform
