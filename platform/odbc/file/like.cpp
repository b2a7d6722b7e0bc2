#include "odbc/file/like.h"

#include <cstring>
#include <initializer_list>

#include "kernel/text.h"

namespace platform::odbc {
namespace {

using Letter = int32_t;

Letter SmallAscii(char byte) {
    return byte >= 'A' && byte <= 'Z' ? byte + ('a' - 'A') : byte;
}

// A character without its case, which is stepped over; 0 at the end.
Letter Next(const char*& text) {
    if (static_cast<signed char>(*text) >= 0)
        return *text ? SmallAscii(*text++) : 0;
    constexpr size_t kLongest = 4;
    std::string_view rest(text, strnlen(text, kLongest));
    const char32_t letter = NextCharacter(rest);
    text = rest.data();
    return static_cast<Letter>(Folded(letter));
}

// What stands in patterns instead of letters.
enum : Letter { kAnyText = -1, kAnyLetter = -2, kNothing = -3 };

Letter NextOfPattern(const char*& pattern, Letter escape) {
    const Letter letter = Next(pattern);
    if (letter && letter == escape) {
        const Letter escaped = Next(pattern);
        return escaped ? escaped : kNothing;
    }
    return letter == '%' ? kAnyText : letter == '_' ? kAnyLetter : letter;
}

// Passes quickly what can't be the wanted letter.
const char* FindPossible(const char* text, Letter wanted) {
    while (wanted > 0 && *text > 0 && SmallAscii(*text) != wanted)
        ++text;
    return text;
}

bool IsLike(const char* text, const char* pattern, Letter escape) {
    // Behind the latest %, and the place in the text where that was looked for.
    const char *rest = nullptr, *start = nullptr;
    for (;;) {
        const char *next = pattern, *behind = text;
        const Letter wanted = NextOfPattern(next, escape);
        if (wanted == kAnyText) {
            if (!*next)
                return true;
            rest = pattern = next;
            start = text;
            continue;
        }
        const Letter letter = Next(behind);
        if (!letter && !wanted)
            return true;
        if (letter && (wanted == letter || wanted == kAnyLetter)) {
            pattern = next;
            text = behind;
            continue;
        }
        if (!rest || !*start)
            return false;
        Next(start);
        pattern = next = rest;
        text = start = FindPossible(start, NextOfPattern(next, escape));
    }
}

// like(pattern, text) or like(pattern, text, escape)
void Like(sqlite3_context* context, int count, sqlite3_value** arguments) {
    const auto textOf = [&](int index) {
        return reinterpret_cast<const char*>(sqlite3_value_text(arguments[index]));
    };
    const char *pattern = textOf(0), *text = textOf(1), *escape = count > 2 ? textOf(2) : "";
    if (!pattern || !text || !escape)
        return;
    const Letter character = Next(escape);
    if (*escape || (count > 2 && !character))
        return sqlite3_result_error(context, "ESCAPE expression must be a single character", -1);
    sqlite3_result_int(context, IsLike(text, pattern, character));
}

}  // namespace

void ReplaceLike(sqlite3* database) {
    for (const int arguments : {2, 3})
        sqlite3_create_function(database, "like", arguments,
                                SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS, nullptr,
                                Like, nullptr, nullptr);
}

}  // namespace platform::odbc
