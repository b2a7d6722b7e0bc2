// Resource text, taken apart. The C++ preprocessor has gone over it, so that includes, macros and
// conditions are its business. Headers are there for their constants, be they macros, enumerations
// or written as "constexpr int kName = 1;"; the rest of them is skipped.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "rc/encoding.h"

namespace rc {

struct Place {
    std::string file;
    int line = 1;
};

// Ends the compilation; says where the mistake is.
class Mistake : public std::runtime_error {
public:
    Mistake(const Place& place, const std::string& text)
        : runtime_error(place.file + ':' + std::to_string(place.line) + ": " + text) {}
};

// Refuses what isn't UTF-8.
std::u16string WideFrom(std::string_view text, const Place& place);

struct Token {
    enum Kind { kEnd, kName, kNumber, kText, kSymbol };

    Kind kind = kEnd;
    Place place;
    std::string spelling;
    std::string text;           // of a kText
    std::vector<size_t> bytes;  // where that has characters that were written as numbers of bytes
    uint32_t number = 0;        // of a kNumber
    bool isLong = false;        // a number marked L, or a text

    // The name of a file, relative to the one that has it, with or without quotes.
    bool IsFileName() const { return kind == kText || kind == kName; }
    std::string GetFileName() const;
};

class Source {
public:
    explicit Source(const std::string& preprocessed);

    const Token& Peek() const { return fNext; }
    Token Take();

    // Keywords and symbols, in any letter case; BEGIN and END are also { and }.
    bool Is(std::string_view word) const;
    bool TakeIf(std::string_view word);
    void Expect(std::string_view word);

    // Takes one of the words and returns its value.
    using Words = std::span<const std::pair<const char*, int>>;
    int TakeWord(Words words, const std::string& expected);

    // An expression.
    uint32_t TakeNumber();
    // Whether there was a number marked L in the last one.
    bool WasLong() const { return fWasLong; }

    // The number after a comma. With a standard value it may be left out.
    uint32_t TakeNextNumber();
    uint32_t TakeNextNumber(uint32_t standard);

    // The same where 16 bits are kept. Negative numbers are welcome, too, since -1 stands for
    // "none".
    uint16_t TakeShort();
    static uint16_t Shorten(uint32_t number, const Place& place);
    uint16_t TakeNextShort();
    uint16_t TakeNextShort(uint16_t standard);

    // Bits joined by |, added to those that are set already; NOT takes them away.
    uint32_t TakeBits(uint32_t bits);

    // Texts in a row are one, as in C++.
    std::u16string TakeText();

    // What a resource, its type or a window class is called: a name, or a number as "#123".
    std::string TakeName();

    [[noreturn]] void Refuse(const std::string& expected) const;

    // All files that the text comes from.
    const std::set<std::string>& GetFiles() const { return fFiles; }

    // Of the resources that follow, as LANGUAGE says; 0 for any.
    uint16_t language = 0;

    // Of texts that resources keep as bytes, as #pragma code_page says.
    unsigned GetCodePage() const { return fCodePage; }

private:
    void ReadConstants(const std::string& headers);
    void ReadEnumerations(const std::string& headers);
    void SkipBlanks();
    void Advance();
    void ReadNumber();
    void ReadText();
    void ReadCharacter(std::string& text);
    uint32_t TakeOperand();
    uint32_t TakeOperation(int precedence);

    std::string fText;
    size_t fPosition = 0;
    Place fPlace;
    Token fNext;
    bool fWasLong = false;
    std::map<std::string, std::string> fConstants;  // their expressions by name
    std::set<std::string> fFiles;
    unsigned fCodePage = kUtf8;
};

}  // namespace rc
