// Numbers at the start of a text, for all kinds of strings.
#pragma once

#include <cerrno>
#include <cmath>
#include <cstdlib>

// Reads one after any blanks, as strtol or one of its kin does. The flag tells whether the text was
// that number and no more.
template <class Number>
Number ReadNumber(const char* text, Number (*read)(const char*, char**), bool* ok) {
    while (*text == ' ')
        ++text;
    errno = 0;
    char* end;
    const Number number = read(text, &end);
    if (ok)
        *ok = end != text && !*end && !errno;
    return number;
}

inline long ReadLong(const char* text, char** end) {
    return std::strtol(text, end, 10);
}

// Words such as "nan" are no numbers.
inline double ReadDouble(const char* text, char** end) {
    const double number = std::strtod(text, end);
    if (std::isfinite(number) || errno)
        return number;
    *end = const_cast<char*>(text);
    return 0;
}

inline unsigned long ReadULong(const char* text, char** end) {
    return std::strtoul(text, end, 10);
}
