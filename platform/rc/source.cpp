#include "rc/source.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <strings.h>
#include <utility>
#include <vector>

namespace rc {
namespace {

bool IsNameCharacter(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.' || c == '\\' ||
           c & 0x80;
}

// Whether a word stands there, and not a part of a longer one.
bool IsWordAt(const std::string& text, size_t place, size_t length) {
    const size_t end = place + length;
    return (place == 0 || !IsNameCharacter(text[place - 1])) &&
           (end >= text.size() || !IsNameCharacter(text[end]));
}

// What stands between commas, apart from those within parentheses.
std::vector<std::string> Split(const std::string& list) {
    std::vector<std::string> parts(1);
    int depth = 0;
    for (char c : list) {
        depth += c == '(' ? 1 : c == ')' ? -1 : 0;
        if (c == ',' && !depth)
            parts.emplace_back();
        else
            parts.back() += c;
    }
    return parts;
}

std::string FirstWord(const std::string& text) {
    const size_t begin = std::min(text.find_first_not_of(" \n\t"), text.size());
    size_t end = begin;
    while (end < text.size() && IsNameCharacter(text[end]))
        ++end;
    return text.substr(begin, end - begin);
}

bool IsHeader(const std::string& file) {
    std::string extension = std::filesystem::path(file).extension();
    return extension.empty() || extension == ".h" || extension == ".hpp";
}

// A line such as: # 12 "report.rc" 2
bool ReadMarker(std::string_view line, Place& place) {
    size_t quote = line.find('"');
    size_t end = line.rfind('"');
    if (!line.starts_with("# ") || quote == end)
        return false;
    place = {std::string(line.substr(quote + 1, end - quote - 1)), std::atoi(line.data() + 2)};
    return true;
}

int PrecedenceOf(const Token& token) {
    static const std::map<std::string, int> precedences = {
        {"|", 1}, {"^", 2}, {"&", 3}, {"<<", 4}, {">>", 4},
        {"+", 5}, {"-", 5}, {"*", 6}, {"/", 6},  {"%", 6},
    };
    auto found = precedences.find(token.spelling);
    return token.kind == Token::kSymbol && found != precedences.end() ? found->second : 0;
}

void AppendCharacter(std::string& text, unsigned long character) {
    if (character < 0x80) {
        text += static_cast<char>(character);
    } else if (character < 0x800) {
        text += static_cast<char>(0xC0 | character >> 6);
        text += static_cast<char>(0x80 | (character & 0x3F));
    } else {
        text += static_cast<char>(0xE0 | (character >> 12 & 0x0F));
        text += static_cast<char>(0x80 | (character >> 6 & 0x3F));
        text += static_cast<char>(0x80 | (character & 0x3F));
    }
}

}  // namespace

Source::Source(const std::string& preprocessed) {
    std::string headers;
    std::istringstream lines(preprocessed);
    Place place;
    for (std::string line; std::getline(lines, line);) {
        bool isMarker = ReadMarker(line, place);
        if (isMarker && !place.file.starts_with('<'))
            fFiles.insert(place.file);
        (isMarker || !IsHeader(place.file) ? fText : headers) += line + '\n';
    }
    ReadConstants(headers);
    ReadEnumerations(headers);
    Advance();
}

void Source::ReadConstants(const std::string& headers) {
    for (const std::string_view keyword : {"constexpr ", "const "})
        for (size_t place = 0; (place = headers.find(keyword, place)) != headers.npos;) {
            const size_t begin = place;
            place += keyword.size();
            const size_t mark = headers.find_first_of("=;({)", place);
            if (!IsWordAt(headers, begin, keyword.size() - 1) || mark == headers.npos ||
                headers[mark] != '=')
                continue;
            // One declaration can have several.
            for (const std::string& item :
                 Split(headers.substr(place, headers.find(';', mark) - place))) {
                const size_t equals = std::min(item.find('='), item.size());
                const size_t end = item.find_last_not_of(" \n", equals - 1) + 1;
                size_t name = end;
                while (name && IsNameCharacter(item[name - 1]))
                    --name;
                if (equals < item.size())
                    fConstants.emplace(item.substr(name, end - name), item.substr(equals + 1));
            }
        }
}

// Those of an "enum class" are written with its name, as in Command::kOpen.
void Source::ReadEnumerations(const std::string& headers) {
    constexpr std::string_view kKeyword = "enum";
    for (size_t place = 0; (place = headers.find(kKeyword, place)) != headers.npos;) {
        const bool isKeyword = IsWordAt(headers, place, kKeyword.size());
        place += kKeyword.size();
        const size_t begin = headers.find_first_of("{;=(),", place);
        if (!isKeyword || begin == headers.npos || headers[begin] != '{')
            continue;
        std::istringstream heading(headers.substr(place, begin - place));
        std::string scope, name;
        heading >> scope >> name;
        scope = scope == "class" || scope == "struct" ? FirstWord(name) + "::" : "";
        std::string start = "0";
        int steps = 0;
        for (const std::string& item :
             Split(headers.substr(begin + 1, headers.find('}', begin) - begin - 1))) {
            if (const size_t equals = item.find('='); equals != item.npos) {
                start = item.substr(equals + 1);
                steps = 0;
            }
            if (name = FirstWord(item); !name.empty())
                fConstants[scope + name] = '(' + start + ")+" + std::to_string(steps++);
        }
    }
}

Token Source::Take() {
    Token token = std::move(fNext);
    Advance();
    return token;
}

void Source::SkipBlanks() {
    for (; fPosition < fText.size(); ++fPosition) {
        bool isLineStart = fPosition == 0 || fText[fPosition - 1] == '\n';
        if (fText[fPosition] == '\n') {
            ++fPlace.line;
        } else if (fText[fPosition] == '#' && isLineStart) {
            size_t end = fText.find('\n', fPosition);
            const std::string_view line =
                std::string_view(fText).substr(fPosition, end - fPosition);
            if (ReadMarker(line, fPlace))
                --fPlace.line;
            else if (std::optional<unsigned> codePage = ReadCodePage(line))
                fCodePage = *codePage;
            fPosition = end - 1;
        } else if (!std::isspace(static_cast<unsigned char>(fText[fPosition]))) {
            return;
        }
    }
}

void Source::Advance() {
    SkipBlanks();
    fNext = {.place = fPlace};
    if (fPosition == fText.size())
        return;
    size_t begin = fPosition;
    char c = fText[begin];
    if (c == '"' || ((c == 'L' || c == 'l') && fText[begin + 1] == '"')) {
        fNext.kind = Token::kText;
        fNext.isLong = c != '"';
        fPosition += fNext.isLong;
        ReadText();
    } else if (std::isdigit(static_cast<unsigned char>(c))) {
        fNext.kind = Token::kNumber;
        while (IsNameCharacter(fText[fPosition]))
            ++fPosition;
    } else if (IsNameCharacter(c)) {
        fNext.kind = Token::kName;
        while (IsNameCharacter(fText[fPosition]) || fText.compare(fPosition, 2, "::") == 0)
            fPosition += fText[fPosition] == ':' ? 2 : 1;
    } else {
        fNext.kind = Token::kSymbol;
        fPosition += (c == '<' || c == '>') && fText[begin + 1] == c ? 2 : 1;
    }
    fNext.spelling = fText.substr(begin, fPosition - begin);
    if (fNext.kind == Token::kNumber)
        ReadNumber();
}

void Source::ReadNumber() {
    char* end;
    fNext.number = static_cast<uint32_t>(std::strtoul(fNext.spelling.c_str(), &end, 0));
    for (; *end; ++end) {
        if (!std::strchr("uUlL", *end))
            Refuse("a number");
        fNext.isLong |= *end == 'l' || *end == 'L';
    }
}

// One character or an escape such as \n, \0 or \xE9.
void Source::ReadCharacter(std::string& text) {
    char c = fText[fPosition++];
    if (c != '\\') {
        text += c;
        return;
    }
    const char* code = &fText[fPosition];
    bool isHex = *code == 'x';
    size_t digits =
        isHex ? std::strspn(code + 1, "0123456789abcdefABCDEF") : std::strspn(code, "01234567");
    if (digits) {
        digits = std::min<size_t>(digits, !isHex ? 3 : fNext.isLong ? 4 : 2);
        std::string number(code + isHex, digits);
        const unsigned long character = std::strtoul(number.c_str(), nullptr, isHex ? 16 : 8);
        if (character >= 0x80 && !fNext.isLong)
            fNext.bytes.push_back(text.size());
        AppendCharacter(text, character);
        fPosition += digits + isHex;
        return;
    }
    constexpr std::string_view kEscapes = "abfnrtv\\\"";
    constexpr std::string_view kMeanings = "\a\b\f\n\r\t\v\\\"";
    size_t escape = kEscapes.find(*code);
    if (escape == kEscapes.npos) {
        text += c;  // as in "res\logo.bmp"
        return;
    }
    text += kMeanings[escape];
    ++fPosition;
}

// A quote inside the text is written twice or escaped.
void Source::ReadText() {
    ++fPosition;
    while (fText[fPosition] != '"' || fText[fPosition + 1] == '"') {
        if (fText[fPosition] == '\n')
            throw Mistake(fPlace, "This text has no end");
        fPosition += fText[fPosition] == '"';
        ReadCharacter(fNext.text);
    }
    ++fPosition;
}

bool Source::Is(std::string_view word) const {
    if (word == "BEGIN" && fNext.spelling == "{")
        return true;
    if (word == "END" && fNext.spelling == "}")
        return true;
    return (fNext.kind == Token::kName || fNext.kind == Token::kSymbol) &&
           fNext.spelling.size() == word.size() &&
           strncasecmp(fNext.spelling.data(), word.data(), word.size()) == 0;
}

bool Source::TakeIf(std::string_view word) {
    bool is = Is(word);
    if (is)
        Advance();
    return is;
}

void Source::Expect(std::string_view word) {
    if (!TakeIf(word))
        Refuse('"' + std::string(word) + '"');
}

int Source::TakeWord(Words words, const std::string& expected) {
    for (auto& [word, value] : words)
        if (TakeIf(word))
            return value;
    Refuse(expected);
}

uint32_t Source::TakeNumber() {
    fWasLong = false;
    return TakeOperation(1);
}

uint32_t Source::TakeNextNumber() {
    Expect(",");
    return TakeNumber();
}

uint32_t Source::TakeNextNumber(uint32_t standard) {
    return TakeIf(",") && !Is(",") ? TakeNumber() : standard;
}

uint16_t Source::TakeShort() {
    const Place place = fNext.place;
    return Shorten(TakeNumber(), place);
}

uint16_t Source::Shorten(uint32_t number, const Place& place) {
    if (number > 0xFFFF && number < 0xFFFF8000)
        throw Mistake(place, "This number ends at 65535");
    return static_cast<uint16_t>(number);
}

uint16_t Source::TakeNextShort() {
    Expect(",");
    return TakeShort();
}

uint16_t Source::TakeNextShort(uint16_t standard) {
    return TakeIf(",") && !Is(",") ? TakeShort() : standard;
}

uint32_t Source::TakeBits(uint32_t bits) {
    do {
        bool isNot = TakeIf("NOT");
        uint32_t operand = TakeOperation(2);
        bits = isNot ? bits & ~operand : bits | operand;
    } while (TakeIf("|"));
    return bits;
}

std::u16string WideFrom(std::string_view text, const Place& place) {
    const std::optional<std::u16string> wide = WideFromUtf8(text);
    return wide ? *wide : throw Mistake(place, "This text isn't UTF-8");
}

std::u16string Source::TakeText() {
    if (fNext.kind != Token::kText)
        Refuse("a text");
    Token text = Take();
    while (fNext.kind == Token::kText && fNext.isLong == text.isLong)
        text.text += Take().text;
    return WideFrom(text.text, text.place);
}

std::string Source::TakeName() {
    if (fNext.kind == Token::kText)
        return Take().text;
    if (fNext.kind == Token::kName && !fConstants.contains(fNext.spelling))
        return Take().spelling;
    Place place = fNext.place;
    uint32_t number = TakeNumber();
    if (number > 0xFFFF)
        throw Mistake(place, "Numbers of resources end at 65535");
    return '#' + std::to_string(number);
}

std::string Token::GetFileName() const {
    std::string name = spelling;
    std::erase(name, '"');
    for (size_t place; (place = name.find('\\')) != name.npos;)
        name.replace(place, name[place + 1] == '\\' ? 2 : 1, "/");
    return name;
}

void Source::Refuse(const std::string& expected) const {
    std::string found = fNext.kind == Token::kEnd ? "the end" : fNext.spelling;
    throw Mistake(fNext.place, "Expected " + expected + " instead of " + found);
}

uint32_t Source::TakeOperand() {
    if (TakeIf("-"))
        return -TakeOperand();
    if (TakeIf("~"))
        return ~TakeOperand();
    if (TakeIf("(")) {
        uint32_t number = TakeNumber();
        Expect(")");
        return number;
    }
    if (auto constant = fConstants.find(fNext.spelling); constant != fConstants.end()) {
        fText.insert(fPosition, '(' + constant->second + ')');
        Advance();
        return TakeOperand();
    }
    if (fNext.kind == Token::kName)
        throw Mistake(fNext.place, fNext.spelling + " isn't known");
    if (fNext.kind != Token::kNumber)
        Refuse("a number");
    fWasLong |= fNext.isLong;
    return Take().number;
}

uint32_t Source::TakeOperation(int precedence) {
    uint32_t left = TakeOperand();
    while (int next = PrecedenceOf(fNext)) {
        if (next < precedence)
            break;
        char operation = Take().spelling[0];
        uint32_t right = TakeOperation(next + 1);
        switch (operation) {
        case '|': left |= right; break;
        case '^': left ^= right; break;
        case '&': left &= right; break;
        case '<': left = right < 32 ? left << right : 0; break;
        case '>': left = right < 32 ? left >> right : 0; break;
        case '+': left += right; break;
        case '-': left -= right; break;
        case '*': left *= right; break;
        default:
            if (!right)
                throw Mistake(fPlace, "Division by zero");
            left = operation == '/' ? left / right : left % right;
        }
    }
    return left;
}

}  // namespace rc
