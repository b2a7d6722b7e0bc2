#include "kernel/text.h"

#include <clocale>
#include <cwctype>

#include <cstring>

#include "kernel/codepage.h"
#include "kernel/localename.h"
#include "winnls.h"

namespace platform {

char32_t NextCharacter(std::string_view& text) {
    static constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    auto first = static_cast<uint8_t>(text[0]);
    size_t length = first < 0x80 ? 1 : first < 0xC0 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    char32_t character = length == 1 ? first : first & 0x7F >> length;
    bool valid = length && length <= text.size();
    for (size_t i = 1; valid && i < length; ++i) {
        valid = (text[i] & 0xC0) == 0x80;
        character = character << 6 | (text[i] & 0x3F);
    }
    valid = valid && character >= kSmallest[length] && character <= 0x10FFFF &&
            (character < 0xD800 || character > 0xDFFF);
    text.remove_prefix(valid ? length : 1);
    return valid ? character : kReplacement;
}

char32_t NextCharacter(std::u16string_view& text) {
    char32_t unit = text[0];
    text.remove_prefix(1);
    if (unit < 0xD800 || unit > 0xDFFF)
        return unit;
    if (unit > 0xDBFF || text.empty() || text[0] < 0xDC00 || text[0] > 0xDFFF)
        return kReplacement;
    char32_t character = 0x10000 + ((unit & 0x3FF) << 10 | (text[0] & 0x3FF));
    text.remove_prefix(1);
    return character;
}

char* WriteCharacter(char* out, char32_t character) {
    if (character < 0x80) {
        *out++ = static_cast<char>(character);
        return out;
    }
    int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    *out++ = static_cast<char>(0xFF80 >> more | character >> 6 * more);
    while (more--)
        *out++ = static_cast<char>(0x80 | (character >> 6 * more & 0x3F));
    return out;
}

namespace {

void Append(std::string& out, char32_t character) {
    char bytes[4];
    out.append(bytes, WriteCharacter(bytes, character));
}

void Append(std::u16string& out, char32_t character) {
    if (character > 0xFFFF) {
        out += static_cast<char16_t>(0xD7C0 + (character >> 10));
        character = 0xDC00 | (character & 0x3FF);
    }
    out += static_cast<char16_t>(character);
}

template <class To, class From>
To Recoded(From text) {
    To out;
    out.reserve(text.size());
    while (!text.empty())
        Append(out, NextCharacter(text));
    return out;
}

}  // namespace

bool IsAscii(std::string_view text) {
    uint64_t bits = 0, block;
    for (; text.size() >= sizeof block; text.remove_prefix(sizeof block)) {
        std::memcpy(&block, text.data(), sizeof block);
        bits |= block;
    }
    for (char c : text)
        bits |= static_cast<uint64_t>(c);
    return !(bits & 0x8080808080808080);
}

std::string CharacterBytes::Add(char byte) {
    if (CodePage::Ansi().IsUtf8() && (byte & 0xC0) != 0x80)
        fBytes.clear();  // what nobody completes is no character
    if (fBytes.empty())
        fSize = GetCharSize(static_cast<uint8_t>(byte));
    fBytes += byte;
    return fBytes.size() < fSize ? std::string() : std::exchange(fBytes, {});
}

std::string Utf8FromAnsi(std::string_view text) {
    return CodePage::Ansi().IsUtf8() || IsAscii(text) ? std::string(text)
                                                      : Utf8FromWide(WideFromAnsi(text));
}

std::string AnsiFromUtf8(std::string_view text) {
    return CodePage::Ansi().IsUtf8() || IsAscii(text) ? std::string(text)
                                                      : AnsiFromWide(WideFromUtf8(text));
}

std::u16string WideFromAnsi(std::string_view text) {
    std::u16string wide(text.size(), 0);
    wide.resize(CodePage::Ansi().ToWide(text.data(), text.size(), wide.data()) - wide.data());
    return wide;
}

std::string AnsiFromWide(std::u16string_view text) {
    const CodePage& ansi = CodePage::Ansi();
    std::string bytes(ansi.GetMostBytes() * text.size(), 0);
    bytes.resize(ansi.ToAnsi(text.data(), text.size(), bytes.data()) - bytes.data());
    return bytes;
}

std::string AnsiFromStored(std::string_view text) {
    const CodePage* page = &CodePage::Ansi();
    std::u16string wide(text.size(), 0);
    bool isOlder = false;
    page->ToWide(text.data(), text.size(), wide.data(), &isOlder);
    if (!page->IsUtf8() || !isOlder)
        return std::string(text);
    page = CodePage::Find(GetPages(GetSystemLocale()).ansi);
    wide.resize(page->ToWide(text.data(), text.size(), wide.data()) - wide.data());
    return AnsiFromWide(wide);
}

std::u16string WideFromUtf8(std::string_view text) {
    return Recoded<std::u16string>(text);
}

std::string Utf8FromWide(std::u16string_view text) {
    return Recoded<std::string>(text);
}

locale_t GetLetters() {
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return locale;
}

// The locale's file is opened at the start: later, all of the process's descriptors may be in use.
[[maybe_unused]] static const locale_t loaded = GetLetters();

char32_t Folded(char32_t letter) {
    return letter == U'ς' ? U'σ' : towlower_l(letter, GetLetters());
}

std::u16string Folded(std::string_view text) {
    std::u16string folded = WideFromAnsi(text);
    for (char16_t& c : folded)
        c = static_cast<char16_t>(Folded(char32_t{c}));
    return folded;
}

std::u16string UpperCase(std::u16string_view text) {
    std::u16string upper(text);
    for (char16_t& c : upper)
        c = static_cast<char16_t>(towupper_l(c, GetLetters()));
    return upper;
}

std::u16string LowerCase(std::u16string_view text) {
    std::u16string lower(text);
    for (char16_t& c : lower)
        c = static_cast<char16_t>(towlower_l(c, GetLetters()));
    return lower;
}

void ChangeCase(char* text, size_t length, bool isCapital) {
    const auto convert = isCapital ? towupper_l : towlower_l;
    const char first = isCapital ? 'a' : 'A';
    for (const char* end = text + length; text < end;) {
        if (static_cast<signed char>(*text) >= 0) {
            *text ^= *text >= first && *text < first + 26 ? 'a' - 'A' : 0;
            ++text;
            continue;
        }
        std::string_view rest(text, end - text);
        const char32_t letter = convert(NextCharacter(rest), GetLetters());
        const size_t size = rest.data() - text;
        char bytes[4];
        if (WriteCharacter(bytes, letter) == bytes + size)
            std::memcpy(text, bytes, size);
        text += size;
    }
}

std::string_view WhatFits(std::string_view text, size_t room) {
    if (text.size() <= room)
        return text;
    const char *end, *next = text.data();
    do {
        end = next;
        CodePage::Ansi().Next(next, text.data() + text.size());
    } while (next <= text.data() + room);
    return text.substr(0, end - text.data());
}

size_t CopyWhatFits(std::string_view text, char* buffer, size_t size) {
    if (!size)
        return 0;
    const size_t length = WhatFits(text, size - 1).copy(buffer, size);
    buffer[length] = '\0';
    return length;
}

}  // namespace platform

using namespace platform;

// A letter whose other form the code page lacks, or has with another size, stays as it is.
static DWORD Convert(char* text, DWORD length, bool isCapital) {
    if (CodePage::Ansi().IsUtf8()) {
        ChangeCase(text, length, isCapital);
        return length;
    }
    const auto convert = isCapital ? towupper_l : towlower_l;
    std::u16string wide = WideFromAnsi({text, length});
    for (char16_t& c : wide)
        if (const auto other = static_cast<char16_t>(convert(c, GetLetters()));
            WideFromAnsi(AnsiFromWide({&other, 1})) == std::u16string(1, other))
            c = other;
    const std::string converted = AnsiFromWide(wide);
    if (converted.size() == length)
        converted.copy(text, length);
    return length;
}

DWORD CharUpperBuff(char* text, DWORD length) {
    return Convert(text, length, true);
}

DWORD CharLowerBuff(char* text, DWORD length) {
    return Convert(text, length, false);
}
