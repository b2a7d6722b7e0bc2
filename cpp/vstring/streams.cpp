#include <istream>
#include <ostream>
#include <string>

#include "vstring.h"

std::ostream& operator<<(std::ostream& stream, const VString& text) {
    return stream << text.GetAnsiText();
}

std::ostream& operator<<(std::ostream& stream, const char16_t* text) {
    return stream << VString(text);
}

std::istream& operator>>(std::istream& stream, VString& text) {
    std::string word;
    stream >> word;
    text = word.c_str();
    return stream;
}
