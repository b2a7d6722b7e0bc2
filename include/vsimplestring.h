// A string as small as a pointer, for large arrays of strings. It holds ANSI text only, and what it
// shares with its copies is not safe on several threads. Where nothing else is said, its functions
// do what those of VString do.
#pragma once

#include "vstring.h"

#pragma GCC visibility push(default)

// Stands before the text. Sizes are in bytes.
struct VStringHeader {
    uint32_t length;  // in characters
    uint32_t size;
    uint32_t capacity;    // with room for the terminator
    uint32_t references;  // the strings that hold the text

    char* GetText() { return reinterpret_cast<char*>(this + 1); }
};

class VSimpleString {
public:
    static constexpr unsigned long kToEnd = VString::kToEnd;
    static constexpr unsigned long kNotFound = VString::kNotFound;

    VSimpleString() = default;
    VSimpleString(const char* text, unsigned long length = kToEnd) { CreateAnsi(text, length); }
    VSimpleString(const VString& text) { Create(text); }
    VSimpleString(const VSimpleString& other, bool copy = false) { Create(other, copy); }
    VSimpleString(VSimpleString&& other) noexcept : fText(std::exchange(other.fText, nullptr)) {}
    ~VSimpleString() { Clear(); }

    VSimpleString& operator=(VSimpleString other) noexcept {
        std::swap(fText, other.fText);
        return *this;
    }
    bool Create(const VSimpleString& other, bool copy = false);
    // The text is always copied.
    bool Create(const VString& text, bool copy = true);
    bool Create(const VResourceID& id, HINSTANCE module = nullptr) {
        return Create(VString(id, module));
    }
    bool Create(const VMessageID& id, HINSTANCE module = nullptr) {
        const VString text(id, module);
        return Create(text) && !text.GetNull();
    }
    bool CreateAnsi(const char* text, unsigned long length = kToEnd);
    bool SetAnsiText(const char* text, bool copy = true);
    void Clear();

    // --- Reading ---

    bool GetNull() const { return !fText; }
    bool GetEmpty() const { return !fText || !*fText; }
    const char* GetAnsiText() const { return fText ? fText : ""; }
    unsigned long GetLength() const { return fText ? GetHeader()->length : 0; }
    unsigned long GetSize() const { return fText ? GetHeader()->size : 0; }
    char16_t GetCharacter(unsigned long index) const;
    char16_t operator[](unsigned long index) const { return GetCharacter(index); }

    VSimpleString Left(unsigned long count) const;
    VSimpleString Right(unsigned long count) const;
    VSimpleString Substring(unsigned long start, unsigned long count = kToEnd) const;
    // Of nothing but blanks, one stays unless they are stripped from the start as well.
    VSimpleString Strip(bool leading = true, bool trailing = true) const;

    long GetLong(bool* ok = nullptr) const;
    unsigned long GetULong(bool* ok = nullptr) const;
    double GetDouble(bool* ok = nullptr) const;
    int ConvertToInteger() const;
    long ConvertToLong() const;

    // Quotes at the end of the text with nothing in them are no item.
    VArray<VSimpleString> Parse(const char* delimiters = VString::GetDefaultDelimiterList(),
                                bool skipEmpty = true,
                                const char* quotes = VString::GetDefaultQuoteList(),
                                bool stripQuotes = true, unsigned long start = 0,
                                unsigned long last = kToEnd, bool escapes = false) const;

    // --- Comparing and searching ---

    static int Compare(const VSimpleString& a, const VSimpleString& b, bool caseSensitive = true,
                       unsigned long maxLength = 0);
    static int Compare(const VSimpleString& a, const char* b);

    // Mind the last flag: VString's means the opposite.
    unsigned long Position(char16_t code, unsigned long start = 0, bool ignoreCase = false) const;
    unsigned long Position(const char* text, unsigned long start = 0,
                           bool ignoreCase = false) const;
    unsigned long Position(const VSimpleString& text, unsigned long start = 0,
                           bool ignoreCase = false) const;
    unsigned long SearchFor(const char* pattern, unsigned long patternSize = kToEnd,
                            unsigned long start = 0, bool ignoreCase = false) const;

    // --- Changing ---

    bool Concat(const VSimpleString& text);
    bool Concat(const char* text);
    bool Concat(char16_t code);
    // A byte of a text, which may be a part of a character.
    bool Concat(char byte) {
        const char text[] = {byte, 0};
        return Concat(text);
    }
    template <class Number>
    requires VIsNumber<Number>
    bool Concat(Number) = delete;
    template <class Text>
    requires(!VIsNumber<Text>) VSimpleString& operator+=(const Text& text) {
        Concat(text);
        return *this;
    }
    bool Truncate(unsigned long count);
    bool Chop(long count);
    bool ToLowercase();
    bool ToUppercase();

    // --- Formatting ---

    [[gnu::format(printf, 2, 3)]] unsigned long Sprintf(const char* format, ...);
    [[gnu::format(printf, 2, 3)]] bool Concatf(const char* format, ...);

    // These take what VString's take. A message that cannot be formatted gives an empty text and 0.
    template <class... Arguments>
    unsigned long Format(Arguments... arguments) {
        VString text;
        text.Format(arguments...);
        return Create(text) ? GetLength() : 0;
    }
    template <class... Arguments>
    unsigned long FormatEx(Arguments... arguments) {
        VString text;
        text.FormatEx(arguments...);
        return Create(text) ? GetLength() : 0;
    }
    template <class... Arguments>
    unsigned long FormatV(Arguments... arguments) {
        VString text;
        text.FormatV(arguments...);
        return Create(text) ? GetLength() : 0;
    }

    // --- Storage ---

    char* Lock(unsigned long size, VStringType type = VStringType::Ansi);
    bool Unlock();
    bool CopyOnWrite();

    // Makes room for so many bytes of text of the string's own; null without memory.
    VStringHeader* GrowTo(unsigned long size);

    // Not for a null string.
    VStringHeader* GetHeader() const { return reinterpret_cast<VStringHeader*>(fText) - 1; }

    // --- UTF-16: none is held. Setting it clears the string and appending it changes nothing; both
    //     are false when a text is lost by that. ---

    const char16_t* GetUnicodeText() const { return u""; }
    bool CreateUnicode(const char16_t* text, unsigned long length = kToEnd);
    bool SetUnicodeText(const char16_t* text, bool copy = true);
    bool Concat(const char16_t* text) { return !text || !*text; }
    bool Concatf(const char16_t* format, ...) { return Concat(format); }
    unsigned long Sprintf(const char16_t* format, ...);
    static int Compare(const VSimpleString& a, const char16_t* b);

private:
    bool IsShared() const { return fText && GetHeader()->references > 1; }
    bool Store(const char* text, unsigned long size);
    bool Append(const char* text, unsigned long size, unsigned long room = 0);
    VSimpleString Piece(unsigned long start, unsigned long end) const;
    void SetSize(unsigned long size);

    char* fText = nullptr;  // behind its header
};

inline bool operator==(const VSimpleString& a, const VSimpleString& b) {
    return VSimpleString::Compare(a, b) == 0;
}
inline bool operator==(const VSimpleString& a, const char* b) {
    return VSimpleString::Compare(a, b) == 0;
}
inline std::weak_ordering operator<=>(const VSimpleString& a, const VSimpleString& b) {
    return VSimpleString::Compare(a, b) <=> 0;
}
inline std::weak_ordering operator<=>(const VSimpleString& a, const char* b) {
    return VSimpleString::Compare(a, b) <=> 0;
}

#pragma GCC visibility pop
