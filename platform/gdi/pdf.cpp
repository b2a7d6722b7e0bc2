#include "gdi/pdf.h"

#include <charconv>
#include <zlib.h>

namespace platform {

PdfText& PdfText::operator<<(std::string_view word) {
    if (!fText.empty())
        fText += ' ';
    fText += word;
    return *this;
}

PdfText& PdfText::operator<<(int number) {
    return *this << std::to_string(number);
}

PdfText& PdfText::operator<<(double number) {
    char digits[64];
    char* end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, 3).ptr;
    return *this << std::string_view(digits, end);
}

PdfText PdfColor(uint32_t pixel) {
    PdfText color;
    color << (pixel >> 16 & 0xFF) / 255.0 << (pixel >> 8 & 0xFF) / 255.0 << (pixel & 0xFF) / 255.0;
    return color;
}

std::string PdfDigits(int number) {
    char digits[8];
    return {digits, static_cast<size_t>(std::snprintf(digits, sizeof digits, "%04X", number))};
}

std::string PdfString(std::u16string_view text) {
    std::string string = "<FEFF";
    for (char16_t unit : text)
        string += PdfDigits(unit);
    return string + ">";
}

PdfFile::PdfFile(const std::string& path) : fFile(std::fopen(path.c_str(), "wb")) {
    // The second line tells programs that the file isn't text.
    Put("%PDF-1.5\n%\xE2\xE3\xCF\xD3\n");
}

int PdfFile::NewObject() {
    fOffsets.push_back(0);
    return static_cast<int>(fOffsets.size());
}

void PdfFile::Put(std::string_view text) {
    if (!fFile || std::fwrite(text.data(), 1, text.size(), fFile.get()) != text.size())
        fFailed = true;
}

void PdfFile::Begin(int object) {
    fOffsets[object - 1] = fFile ? std::ftell(fFile.get()) : 0;
    Put(PdfText() << object << 0 << "obj\n");
}

void PdfFile::Write(int object, std::string_view text) {
    Begin(object);
    Put(text);
    Put("\nendobj\n");
}

void PdfFile::WriteStream(int object, std::string_view dictionary, std::string_view data) {
    uLongf size = compressBound(data.size());
    std::string compressed(size, 0);
    compress(reinterpret_cast<Bytef*>(compressed.data()), &size,
             reinterpret_cast<const Bytef*>(data.data()), data.size());
    compressed.resize(size);

    Begin(object);
    Put(PdfText() << "<<" << dictionary << "/Filter /FlateDecode /Length" << static_cast<int>(size)
                  << ">>\nstream\n");
    Put(compressed);
    Put("\nendstream\nendobj\n");
}

bool PdfFile::Finish(int catalogue, int information) {
    long start = fFile ? std::ftell(fFile.get()) : 0;
    int count = static_cast<int>(fOffsets.size()) + 1;
    Put(PdfText() << "xref\n0" << count << "\n0000000000 65535 f \n");
    for (long offset : fOffsets) {
        char entry[32];
        Put({entry,
             static_cast<size_t>(std::snprintf(entry, sizeof entry, "%010ld 00000 n \n", offset))});
    }
    Put(PdfText() << "trailer\n<< /Size" << count << "/Root" << catalogue << "0 R /Info"
                  << information << "0 R >>\nstartxref\n"
                  << std::to_string(start) << "\n%%EOF\n");
    return fFile && !std::fclose(fFile.release()) && !fFailed;
}

}  // namespace platform
