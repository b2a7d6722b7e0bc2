#include "kernel/codepage.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <iconv.h>
#include <mutex>
#include <string>

#include "kernel/error.h"
#include "kernel/localename.h"
#include "kernel/text.h"
#include "testing.h"
#include "winnls.h"

namespace platform {
namespace {

// The bytes 0x80 to 0x9F of code page 1252; all others are their own UTF-16 units.
constexpr char16_t kSpecial1252[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

// Nearly all text is ASCII: whole blocks of it are copied without a look at the tables.
constexpr int kBlock = 8;

bool IsAsciiBlock(const char* text) {
    uint64_t word;
    memcpy(&word, text, sizeof word);
    return !(word & 0x8080808080808080);
}

bool IsAsciiBlock(const char16_t* text) {
    uint64_t words[2];
    memcpy(words, text, sizeof words);
    return !((words[0] | words[1]) & 0xFF80FF80FF80FF80);
}

bool IsPlain(const char16_t* text, size_t length) {
    const char16_t* const end = text + length;
    while (end - text >= kBlock && IsAsciiBlock(text))
        text += kBlock;
    return std::all_of(text, end, [](char16_t unit) { return unit < 0x80; });
}

template <class From, class To>
To* CopyBlock(const From* __restrict text, To* __restrict out) {
    for (int i = 0; i < kBlock; ++i)
        out[i] = static_cast<To>(text[i]);
    return out + kBlock;
}

class Converter {
public:
    Converter(const char* from, const char* to) : fState(iconv_open(to, from)) {}
    Converter(const Converter&) = delete;
    ~Converter() {
        if (fState != kNone)
            iconv_close(fState);
    }

    // Converts one character; false with errno when it has no counterpart.
    bool Convert(const void* character, size_t size, void* out, size_t capacity) {
        if (fState == kNone)
            return false;
        auto* from = const_cast<char*>(static_cast<const char*>(character));
        auto* to = static_cast<char*>(out);
        // Some converters keep a letter back, in case an accent follows.
        if (iconv(fState, &from, &size, &to, &capacity) == 0 &&
            iconv(fState, nullptr, nullptr, &to, &capacity) == 0)
            return true;
        int error = errno;
        iconv(fState, nullptr, nullptr, nullptr, nullptr);
        errno = error;
        return false;
    }

private:
    static inline const iconv_t kNone = reinterpret_cast<iconv_t>(-1);
    iconv_t fState;
};

}  // namespace

const CodePage& CodePage::Ansi() {
    static const CodePage& ansi = []() -> const CodePage& {
        const UINT chosen = testing_platform::GetSystem().codePage;
        return *Find(chosen ? chosen : kUtf8);
    }();
    return ansi;
}

const CodePage* CodePage::Find(UINT number) {
    constexpr UINT kNumbers[] = {kUtf8, 1252, 1250, 1251, 1253, 1254,
                                 1255,  1256, 1257, 1258, 874,  932};
    static constinit CodePage pages[std::size(kNumbers)];  // zeros take no memory until they change
    static constinit std::once_flag loaded[std::size(kNumbers)];
    const size_t place = std::ranges::find(kNumbers, number) - kNumbers;
    if (place == std::size(kNumbers))
        return nullptr;
    std::call_once(loaded[place], [&] { pages[place].Load(number); });
    return &pages[place];
}

void CodePage::Load(UINT number) {
    fNumber = number;
    if (IsUtf8())
        return;
    const std::string name = "CP" + std::to_string(number);
    if (number == 1252)
        std::copy(std::begin(kSpecial1252), std::end(kSpecial1252), fWide + 0x80);
    else
        ReadTables(name.c_str());
    if (number == 1258)
        ReadAccents(name.c_str());

    // Bytes without a meaning keep their number, so that they survive the way there and back.
    for (int byte = 0; byte < 0x100; ++byte) {
        if (fIsLead[byte])
            continue;
        if (!fWide[byte])
            fWide[byte] = byte;
        fCode[fWide[byte]] = byte;
    }
}

void CodePage::ReadTables(const char* name) {
    Converter toWide(name, "UTF-16LE");
    Converter toAnsi("UTF-16LE", name);
    for (int first = 0x80; first < 0x100; ++first) {
        char text[2] = {static_cast<char>(first)};
        fIsLead[first] =
            !toWide.Convert(text, 1, &fWide[first], sizeof(char16_t)) && errno == EINVAL;
        for (int second = 1; fIsLead[first] && second < 0x100; ++second) {
            int code = first << 8 | second;
            text[1] = static_cast<char>(second);
            // Where several codes mean the same character, the way back takes the usual one.
            char usual[2];
            if (toWide.Convert(text, 2, &fWide[code], sizeof(char16_t)) &&
                toAnsi.Convert(&fWide[code], sizeof(char16_t), usual, 2) &&
                memcmp(text, usual, 2) == 0)
                fCode[fWide[code]] = code;
        }
    }
}

void CodePage::ReadAccents(const char* name) {
    fHasAccents = true;
    Converter toAnsi("UTF-16LE", name);
    for (char16_t letter = 0xC0; letter < 0x1F00; ++letter) {
        uint8_t bytes[2] = {};
        if (!toAnsi.Convert(&letter, sizeof letter, bytes, sizeof bytes) || !bytes[1])
            continue;
        const uint16_t code = bytes[0] << 8 | bytes[1];
        fWide[code] = letter;
        fCode[letter] = code;
    }
}

uint16_t CodePage::NextOfUtf8(const char*& text, const char* end) {
    std::string_view rest(text, end - text);
    const char32_t character = NextCharacter(rest);
    text = rest.data();
    return character > 0xFFFF ? kReplacement : character;
}

// Bytes that are no UTF-8 become lone halves of pairs, so that they survive the way there and back.
constexpr char16_t kOddByte = 0xDC00;

static char16_t* WideFrom(std::string_view& text, char16_t* out, bool* failed) {
    const char first = text[0];
    const size_t size = text.size();
    const char32_t character = NextCharacter(text);
    if (character > 0xFFFF) {
        *out++ = static_cast<char16_t>(0xD7C0 + (character >> 10));
        *out++ = static_cast<char16_t>(0xDC00 | (character & 0x3FF));
    } else if (character == kReplacement && size - text.size() == 1) {
        *out++ = kOddByte | static_cast<uint8_t>(first);
        if (failed)
            *failed = true;
    } else {
        *out++ = static_cast<char16_t>(character);
    }
    return out;
}

static char* Utf8From(std::u16string_view& text, char* out, uint16_t unknown, bool* failed) {
    const char16_t first = text[0];
    char32_t character = NextCharacter(text);
    if (character == kReplacement && first != kReplacement) {
        if (first >> 7 == (kOddByte | 0x80) >> 7) {
            *out++ = static_cast<char>(first);
            return out;
        }
        character = unknown;
        if (failed)
            *failed = true;
    }
    return WriteCharacter(out, character);
}

char16_t* CodePage::ToWide(const char* text, size_t length, char16_t* out, bool* failed) const {
    for (const char* end = text + length; text < end;) {
        if (end - text >= kBlock && IsAsciiBlock(text)) {
            out = CopyBlock(text, out);
            text += kBlock;
            continue;
        }
        if (IsUtf8()) {
            for (const char* stop = std::min(text + kBlock, end); text < stop;) {
                if (static_cast<signed char>(*text) >= 0) {
                    *out++ = *text++;
                    continue;
                }
                std::string_view rest(text, end - text);
                out = WideFrom(rest, out, failed);
                text = rest.data();
            }
            continue;
        }
        for (const char* stop = std::min(text + kBlock, end); text < stop;) {
            uint16_t code = Next(text, end);
            char16_t unit = fWide[code];
            if (!unit && code) {
                unit = kUnknown;
                if (failed)
                    *failed = true;
            }
            *out++ = unit;
        }
    }
    return out;
}

char* CodePage::ToAnsi(const char16_t* text, size_t length, char* out, uint16_t unknown,
                       bool* failed) const {
    for (const char16_t* end = text + length; text < end;) {
        if (end - text >= kBlock && IsAsciiBlock(text)) {
            out = CopyBlock(text, out);
            text += kBlock;
            continue;
        }
        if (IsUtf8()) {
            for (const char16_t* stop = std::min(text + kBlock, end); text < stop;) {
                if (*text < 0x80) {
                    *out++ = static_cast<char>(*text++);
                    continue;
                }
                std::u16string_view rest(text, end - text);
                out = Utf8From(rest, out, unknown, failed);
                text = rest.data();
            }
            continue;
        }
        for (const char16_t* stop = std::min(text + kBlock, end); text < stop; ++text) {
            uint16_t code = fCode[*text];
            if (!code && *text) {
                code = unknown;
                if (failed)
                    *failed = true;
            }
            if (code > 0xFF)
                *out++ = static_cast<char>(code >> 8);
            *out++ = static_cast<char>(code);
        }
    }
    return out;
}

}  // namespace platform

using platform::CodePage;
using platform::Fail;

static const CodePage* FindPage(UINT number) {
    const CodePage* page = number == CP_ACP ? &CodePage::Ansi() : CodePage::Find(number);
    return page ? page : Fail<const CodePage*>(ERROR_INVALID_PARAMETER);
}

template <class Text, class Unit>
static int Give(const Text& text, Unit* buffer, int size) {
    const int count = static_cast<int>(text.size());
    if (size && count > size)
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    if (size)
        text.copy(buffer, count);
    return count;
}

// Lets a conversion write to the caller's buffer when that has room for the longest result, and
// otherwise to a spare one, whose contents are copied if they fit.
template <class Unit, class Convert>
static int ConvertInto(Unit* buffer, int size, size_t longest, Convert convert) {
    std::basic_string<Unit> spare;
    Unit* out = buffer;
    if (longest > static_cast<size_t>(size)) {
        spare.resize(longest);
        out = spare.data();
    }
    int count = static_cast<int>(convert(out) - out);
    if (!size || out == buffer)
        return count;
    if (count > size)
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    std::copy_n(out, count, buffer);
    return count;
}

UINT GetACP() {
    return CodePage::Ansi().GetNumber();
}

BOOL GetCPInfo(UINT codePage, CPINFO* info) {
    const CodePage* page = FindPage(codePage);
    if (!page || !info)
        return Fail(ERROR_INVALID_PARAMETER);
    *info = {};
    info->MaxCharSize = page->GetLongest();
    info->DefaultChar[0] = CodePage::kUnknown;
    BYTE* edge = info->LeadByte;
    for (int byte = 1; byte < 0x100; ++byte)
        if (page->IsLead(byte) != page->IsLead(byte - 1))
            *edge++ = page->IsLead(byte) ? byte : byte - 1;
    return TRUE;
}

BOOL IsDBCSLeadByte(BYTE byte) {
    return CodePage::Ansi().IsLead(byte);
}

int GetCharSize(BYTE first) {
    static const CodePage& ansi = CodePage::Ansi();
    if (first < 0x80)
        return 1;
    if (ansi.IsUtf8())
        return first < 0xC2 || first > 0xF4 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    return ansi.IsLead(first) ? 2 : 1;
}

int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, char16_t* buffer,
                        int size) {
    if (!text || !length || size < 0 || (size && !buffer))
        return Fail(ERROR_INVALID_PARAMETER);
    size_t bytes = length < 0 ? strlen(text) + 1 : length;
    if (codePage == CP_UTF8) {
        const std::string_view given(text, bytes);
        const std::u16string wide = platform::WideFromUtf8(given);
        return (flags & MB_ERR_INVALID_CHARS) && platform::Utf8FromWide(wide) != given
                   ? Fail(ERROR_NO_UNICODE_TRANSLATION)
                   : Give(wide, buffer, size);
    }
    const CodePage* page = FindPage(codePage);
    if (!page)
        return 0;
    bool failed = false;
    int count = ConvertInto(buffer, size, bytes,
                            [&](char16_t* out) { return page->ToWide(text, bytes, out, &failed); });
    return failed && (flags & MB_ERR_INVALID_CHARS) ? Fail(ERROR_NO_UNICODE_TRANSLATION) : count;
}

int WideCharToMultiByte(UINT codePage, DWORD, const char16_t* text, int length, char* buffer,
                        int size, const char* unknown, BOOL* usedUnknown) {
    if (!text || !length || size < 0 || (size && !buffer))
        return Fail(ERROR_INVALID_PARAMETER);
    size_t units = length < 0 ? std::char_traits<char16_t>::length(text) + 1 : length;
    if (codePage == CP_UTF8) {
        if (usedUnknown)
            *usedUnknown = FALSE;
        return Give(platform::Utf8FromWide({text, units}), buffer, size);
    }
    const CodePage* page = FindPage(codePage);
    if (!page)
        return 0;
    uint16_t unknownCode =
        unknown ? page->Next(unknown, unknown + strlen(unknown)) : CodePage::kUnknown;
    bool failed = false;
    size_t longest = page->GetMostBytes() * units;
    if (longest > static_cast<size_t>(size) && platform::IsPlain(text, units))
        longest = units;
    int count = ConvertInto(buffer, size, longest, [&](char* out) {
        return page->ToAnsi(text, units, out, unknownCode, &failed);
    });
    if (usedUnknown)
        *usedUnknown = failed;
    return count;
}
