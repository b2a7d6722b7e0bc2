// Text. A VString takes it in the ANSI code page or as UTF-16 and gives it out in either form:
//
//     VString greeting = "Dear customer";
//     greeting += '!';
//     if (greeting != oldGreeting)
//         window->SetText(greeting);
//
// Copies share one text until one of them is changed, so strings are passed around and returned
// freely. A string that was never given a text is null. It reads as an empty one and equals it;
// only GetNull tells them apart.
//
// The ANSI code page is UTF-8. Lengths and positions count characters, sizes count bytes; a
// terminator counts in neither. A single character is given and returned as its code, which is its
// UTF-16 unit. Characters that have none, such as pictures of faces, read as 0xFFFD.
//
// Numbers are no characters: they are put into texts by Sprintf, Concatf and Format, and the
// compiler refuses `text += count`. It also refuses a VString among the arguments of these; they
// take text.GetAnsiText().
//
// When memory runs out, operations answer false or an empty result. A string is used by one thread
// at a time; strings on several threads may share their text.
#pragma once

#include <compare>
#include <cstdarg>
#include <cstring>
#include <iosfwd>
#include <type_traits>
#include <utility>

#include "vforward.h"
#include "vobject.h"
#include "vstringreference.h"

#pragma GCC visibility push(default)

// Whether types are numbers and not characters.
template <class Type>
constexpr bool VIsNumber = std::is_enum_v<Type> ||
                           (std::is_arithmetic_v<Type> && !std::is_same_v<Type, char> &&
                            !std::is_same_v<Type, char16_t> &&
                            !std::is_same_v<Type, unsigned char>);

// Whether arguments can be passed on to printf and its like.
template <class... Types>
constexpr bool VArePlain = (std::is_scalar_v<std::decay_t<Types>> && ...);

class VString : public VObject {
    VCLASS(VString, VObject)
public:
    // As a length: up to the end of the text.
    static constexpr unsigned long kToEnd = -1;
    // The position of what isn't there.
    static constexpr unsigned long kNotFound = -1;
    // The length of a message that could not be formatted.
    static constexpr unsigned long kFailed = -1;

    VString() = default;
    VString(const char* text, unsigned long length = kToEnd) { CreateAnsi(text, length); }
    VString(const char16_t* text, unsigned long length = kToEnd) { CreateUnicode(text, length); }
    // Shares the text, or makes a copy that nobody else holds.
    VString(const VString& other, bool copy = false) : VObject(other) {
        if (other.fReference && !copy)
            (fReference = other.fReference)->Reference();
        else
            Create(other, copy);
    }
    VString(VString&& other) noexcept { *this = std::move(other); }
    // A text from the string table or the message table of a module; of the program by default.
    VString(const VResourceID& id, HINSTANCE module = nullptr) { Create(id, module); }
    VString(const VMessageID& id, HINSTANCE module = nullptr) { Create(id, module); }
    // A number would be taken for that of a resource.
    template <class Number>
    requires std::is_arithmetic_v<Number>
    explicit VString(Number) = delete;
    ~VString() override {
        if (fReference)
            fReference->Unreference();
    }

    // The same for a string that exists. A null pointer empties it; a null string stays null.
    VString& operator=(const VString& other);
    VString& operator=(VString&& other) noexcept;
    VString& operator=(const char* text);
    VString& operator=(const char16_t* text);
    bool Create();
    bool Create(const VString& other, bool copy = false);
    bool CreateAnsi(const char* text, unsigned long length = kToEnd);
    bool CreateUnicode(const char16_t* text, unsigned long length = kToEnd);

    // An entry that the string table lacks gives the empty text, one that the message table lacks
    // gives false. Inserts in a message stay as they are.
    bool Create(const VResourceID& id, HINSTANCE module = nullptr);
    bool Create(const VMessageID& id, HINSTANCE module = nullptr);

    // Without a copy, an ANSI text is only pointed to, and must stay there until the string is
    // changed. A UTF-16 text is always copied.
    bool SetAnsiText(const char* text, bool copy = true);
    bool SetUnicodeText(const char16_t* text, bool copy = true);

    // Makes the string null.
    void Clear();

    // --- Reading ---

    bool GetNull() const;
    bool GetEmpty() const;

    // The text, never a null pointer. It stays there until the string is changed or destroyed.
    const char* GetAnsiText() const;
    const char16_t* GetUnicodeText() const;

    unsigned long GetLength() const { return GetAnsiLength(); }
    unsigned long GetAnsiLength() const { return GetLength(VStringType::Ansi); }
    unsigned long GetUnicodeLength() const { return GetLength(VStringType::Unicode); }
    unsigned long GetAnsiSize() const;
    unsigned long GetUnicodeSize() const;

    // The code of a character; 0 beyond the end.
    char16_t GetCharacter(unsigned long index) const;
    char16_t operator[](unsigned long index) const { return GetCharacter(index); }

    // New strings from parts of this one, as far as it has them. Substring is null when it starts
    // at the end or beyond it.
    VString Left(unsigned long count) const;
    VString Right(unsigned long count) const;
    VString Substring(unsigned long start, unsigned long count = kToEnd) const;
    // Without the blanks at the start or the end, or both; tabs and line ends stay.
    VString Strip(bool leading = true, bool trailing = true) const;

    // --- Comparing and searching ---

    // Negative, 0 or positive. At most so many characters are compared; 0 compares whole texts.
    static int Compare(const VString& a, const VString& b, bool caseSensitive = true,
                       unsigned long maxLength = 0);
    static int Compare(const VString& a, const char* b);
    static int Compare(const VString& a, const char16_t* b);
    static int Compare(const char* a, const VString& b) { return -Compare(b, a); }
    static int Compare(const char16_t* a, const VString& b) { return -Compare(b, a); }
    int CompareToSelf(const VString& other) const { return Compare(*this, other); }

    // Where something occurs first, at or after a position; kNotFound when it doesn't.
    unsigned long Position(char16_t code, unsigned long start = 0, bool caseSensitive = true) const;
    unsigned long Position(const char* text, unsigned long start = 0,
                           bool caseSensitive = true) const;
    unsigned long Position(const VString& text, unsigned long start = 0,
                           bool caseSensitive = true) const;
    unsigned long SearchFor(const char* pattern, unsigned long patternSize = kToEnd,
                            unsigned long start = 0, bool caseSensitive = true) const;

    // --- Changing ---

    // Append a text or a character; a null text and the code 0 append nothing. Most texts are put
    // together from small pieces, so what there is room for is appended without a call.
    bool Concat(const VString& text) {
        const VStringBuffer* added = text.fReference ? text.fReference->GetAnsiOnly() : nullptr;
        return (added && added->GetSize() && AppendInPlace(added->GetData(), added->GetSize())) ||
               ConcatString(text);
    }
    bool Concat(const char* text) {
        return (text && AppendInPlace(text, std::strlen(text))) || ConcatAnsi(text);
    }
    bool Concat(const char16_t* text);
    bool Concat(char16_t code) {
        return (code && code < 0x80 && AppendInPlace(static_cast<char>(code))) || ConcatCode(code);
    }
    // A byte of a text, which may be a part of a character.
    bool Concat(char byte) { return (byte && AppendInPlace(byte)) || ConcatByte(byte); }
    template <class Number>
    requires VIsNumber<Number>
    bool Concat(Number) = delete;
    template <class Text>
    requires(!VIsNumber<Text>) VString& operator+=(const Text& text) {
        Concat(text);
        return *this;
    }

    // Replaces a character; false when there is none at the index. The code 0 ends the text there.
    bool SetCharacter(unsigned long index, char16_t code);

    // Keeps the first characters.
    bool Truncate(unsigned long count);
    // Removes characters from the start, or from the end when the number is negative. False, and
    // nothing is removed, when the text is empty or has fewer to remove from its end. When nothing
    // is left, a text of the string's own is empty then and a shared one null.
    bool Chop(long count);
    // Removes blanks as Strip does.
    bool Trim(bool leading = true, bool trailing = true);

    // Letters whose other case has another size in UTF-8 stay as they are.
    bool ToLowercase();
    bool ToUppercase();

    // --- Numbers and lists ---

    // The number that the text starts with, after any blanks. The flag tells whether that was all
    // and the number is in range; without it, the nearest one in range is returned.
    long GetLong(bool* ok = nullptr) const;
    unsigned long GetULong(bool* ok = nullptr) const;
    double GetDouble(bool* ok = nullptr) const;
    int ConvertToInteger() const;
    long ConvertToLong() const;

    static const char* GetDefaultDelimiterList() { return " \t\r\n"; }
    static const char* GetDefaultQuoteList() { return "\"\"''"; }

    // The items between delimiters. Quotes are given in pairs, an opening and a closing character
    // each; a null pointer stands for the usual delimiters, but for no quotes. The usual quotes
    // include apostrophes, so lists with names such as O'Neill need others.
    //
    // skipEmpty: leave out empty items instead of returning null strings for them.
    // stripQuotes: take the items out of their quotes.
    // start, last: the first and the last character to look at.
    // escapes: within quotes, a backslash makes a quote or backslash after it part of the item.
    VArray<VString> Parse(const char* delimiters = GetDefaultDelimiterList(), bool skipEmpty = true,
                          const char* quotes = GetDefaultQuoteList(), bool stripQuotes = true,
                          unsigned long start = 0, unsigned long last = kToEnd,
                          bool escapes = false) const;

    // --- Formatting ---

    // As printf does, but %10s and %.2s count characters. The first two replace the text and return
    // its new length, 0 when the format is wrong; the others append. In a UTF-16 format, %s and %c
    // take UTF-16 as well, %hs and %hc ANSI text.
    [[gnu::format(printf, 2, 3)]] unsigned long Sprintf(const char* format, ...);
    unsigned long Sprintf(const char16_t* format, ...);
    [[gnu::format(printf, 2, 3)]] bool Concatf(const char* format, ...);
    bool Concatf(const char16_t* format, ...);
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) unsigned long Sprintf(const char* format,
                                                             const Arguments&...) = delete;
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) bool Concatf(const char* format,
                                                    const Arguments&...) = delete;

    // Replace the text by a message, whose inserts %1, %2 and so on take the arguments: by a given
    // one, by an entry of the program's or the system's message table, or of a module's. They
    // return the new length, or kFailed, and then the string is null; so it ends for messages of
    // 2000 characters. Where the first one lacks an argument, "(null)" or 0 shows. Numbers can do
    // without a format of their own, but only there.
    //
    //     text.Format("%1 has %2!d! items", name.GetAnsiText(), count);
    template <class Text, class... Arguments>
    requires(std::is_convertible_v<Text, const char*> && !std::is_null_pointer_v<Text> &&
             VArePlain<Arguments...>) unsigned long Format(Text format, Arguments... arguments) {
        // As many as a message can name, and two for the width and precision of the last.
        const uintptr_t words[99 + 2] = {WordOf(arguments)...};
        const bool areNumbers[99 + 2] = {std::is_arithmetic_v<Arguments>...};
        return FormatWords(format, words, areNumbers);
    }
    unsigned long Format(unsigned long messageID, unsigned long languageID, ...);
    unsigned long Format(const VModule* module, unsigned long messageID, unsigned long languageID,
                         ...);

    // The same with flags as ::FormatMessage takes them, and a width to break lines at: 0 for the
    // breaks of the message, 255 for none.
    unsigned long FormatEx(unsigned long flags, const char* format, unsigned int width, ...);
    unsigned long FormatEx(unsigned long flags, const VModule* module, unsigned long messageID,
                           unsigned long languageID, unsigned int width, ...);
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) unsigned long Format(unsigned long messageID,
                                                            const Arguments&...) = delete;
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) unsigned long Format(const VModule* module,
                                                            const Arguments&...) = delete;
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) unsigned long FormatEx(unsigned long flags,
                                                              const Arguments&...) = delete;
    unsigned long FormatV(unsigned long flags, const char* format, unsigned char width,
                          va_list* arguments);
    unsigned long FormatV(unsigned long flags, const VModule* module, unsigned long messageID,
                          unsigned long languageID, unsigned char width, va_list* arguments);

    // Copies a text of a string table, as far as it fits, into a buffer of that size. False, with
    // the buffer emptied, when there is none.
    static bool LoadString(const VResourceID& id, char* buffer, unsigned long size,
                           HINSTANCE module = nullptr);

    // --- Storage ---

    // The form that the text is held in; a change of form makes the other one on demand.
    VStringType GetType() const {
        return Load() && fReference ? fReference->GetType() : VStringType::Ansi;
    }
    bool SetType(VStringType type) const { return GetType() == type || Own(type); }

    // The text for writing, with room for so many bytes (at least 32) and a terminator. Unlock
    // takes what was written up to its NUL; before that, nothing else may be done to the string.
    char* Lock(unsigned long size, VStringType type = VStringType::Ansi);
    bool Unlock();

    // Makes room for a text of that many bytes, which the string can then grow to in place.
    bool GrowTo(unsigned long size);

    // Replaces the text by an empty one of that form, with room for so many bytes.
    bool ReallocateRef(VStringType type, unsigned long size);

    // The application may have released texts kept for reuse, up to that many; none are at first.
    static bool SetCacheSize(unsigned long size);
    static unsigned long GetCacheSize() { return StringCacheSize; }
    static void FlushCache();

    // --- The system, and texts that are always there ---

    // Whether the ANSI code page has characters of several bytes, as UTF-8 does.
    static bool OSIsMultiByte() { return _osIsMultiByte; }
    static bool OSIsUnicode() { return _osIsUnicode; }

    static const VString& GetNullString() { return _NullString; }
    static const VString& GetEmptyString() { return _EmptyString; }
    static const char* GetEmptyCString() { return _EmptyCString; }
    static const char* GetEmptyAnsiCString() { return _EmptyAnsiCString; }
    static const char16_t* GetEmptyUnicodeCString() { return _EmptyUnicodeCString; }

    static unsigned long StringLength(const char* text);
    static unsigned long StringLength(const char16_t* text);
    static unsigned long StringSize(const char* text);
    static unsigned long StringSize(const char16_t* text);

    // --- For derived classes ---

    // Called with true after every change of the text, so that a class can drop or renew what it
    // made from it. The base class must hear of it, too.
    virtual bool SetDirty(bool dirty) {
        fDirty = dirty;
        return true;
    }

    // Called before a change, unless the text is the string's own already: makes it so, in that
    // form. False without memory.
    virtual bool CopyOnWrite(VStringType type);

    // Called before the text of a string that went through LoadLater is used, to give it one.
    virtual bool PrepareForRead() const;

    // --- Shared data, all there before the first static object of a program ---

    static bool _osIsMultiByte;
    static bool _osIsUnicode;
    static VString _NullString;
    static VString _EmptyString;
    static const char* const _EmptyCString;
    static const char* const _EmptyAnsiCString;
    static const char16_t* const _EmptyUnicodeCString;

    // Stands for a text that is loaded when it's needed.
    static const char* const _NotYetLoaded;

    // How released texts are kept; null pointers while none are.
    static unsigned long StringCacheSize;
    static bool (*_cacheAdd)(VStringReference*);
    static VStringReference* (*_cacheRemove)();
    static unsigned long (*_cacheCount)();

protected:
    // Drops the text and leaves it to PrepareForRead to bring one.
    void LoadLater();
    bool IsLoaded() const { return fText != _NotYetLoaded; }

    // What SetDirty was told last.
    bool GetDirty() const { return fDirty; }

private:
    bool fDirty = true;  // these two fill a gap that VObject leaves
    bool fLocked = false;

protected:
    mutable VStringReference* fReference = nullptr;  // the text, owned or shared
    mutable const char* fText = nullptr;  // without a reference, a text that is only pointed to

private:
    static constexpr unsigned long kLeastRoom = 32;

    // Where the text stands in one form, and its size in bytes.
    struct Text {
        VStringType type = VStringType::Ansi;
        const char* data = _EmptyAnsiCString;
        unsigned long size = 0;
    };

    bool Load() const { return IsLoaded() || PrepareForRead(); }
    Text GetText() const { return GetText(GetType()); }
    Text GetText(VStringType type) const {
        const VStringBuffer* text = fReference ? fReference->GetText(type) : nullptr;
        return text ? Text{type, text->GetData(), text->GetSize()} : GetUnownedText(type);
    }
    Text GetUnownedText(VStringType type) const;
    char16_t ReadOn(const Text& text, unsigned long index) const;
    unsigned long GetLength(VStringType type) const {
        return fReference ? fReference->GetLength(type) : GetUnownedLength(type);
    }
    unsigned long GetUnownedLength(VStringType type) const;
    static unsigned long Skip(const Text& text, unsigned long start, unsigned long count);
    VString Piece(const Text& text, unsigned long start, unsigned long end) const;

    bool Own(VStringType type) const;
    bool Store(VStringType type, const void* text, unsigned long size);
    bool Share(VStringReference* reference);
    void Take(VStringReference* reference);

    // Takes what VStringReference::AppendAnsi takes.
    template <class... Text>
    bool AppendInPlace(Text... text) {
        if (!fReference || !fReference->AppendAnsi(text...)) [[unlikely]]
            return false;
        Changed();
        return true;
    }
    bool ConcatString(const VString& text);
    bool ConcatAnsi(const char* text);
    bool ConcatByte(char byte);
    bool ConcatCode(char16_t code);
    bool MapCase(char* (*map)(char*));

    template <class Argument>
    static uintptr_t WordOf(Argument argument) {
        static_assert(!std::is_floating_point_v<Argument>, "Messages know no fractions");
        if constexpr (std::is_pointer_v<Argument>)
            return reinterpret_cast<uintptr_t>(argument);
        else if constexpr (std::is_null_pointer_v<Argument>)
            return 0;
        else
            return static_cast<uintptr_t>(argument);
    }
    unsigned long FormatWords(const char* format, const uintptr_t* words, const bool* areNumbers);
    unsigned long TakeMessage(unsigned long flags, const void* source, unsigned long messageID,
                              unsigned long languageID, va_list* arguments);

    void Changed() {
        fLastIndex = 0;
        SetDirty(true);
    }

    // The character that was read last. Reading on from it saves counting all of them each time.
    mutable unsigned long fLastIndex = 0;
    mutable unsigned long fLastOffset = 0;
};

inline VString operator+(VString left, const VString& right) {
    return std::move(left += right);
}
inline VString operator+(VString left, const char* right) {
    return std::move(left += right);
}
inline VString operator+(VString left, const char16_t* right) {
    return std::move(left += right);
}
inline VString operator+(VString left, char16_t code) {
    return std::move(left += code);
}
inline VString operator+(VString left, char byte) {
    return std::move(left += byte);
}

// As VString::Compare orders them, case-sensitively.
inline bool operator==(const VString& a, const VString& b) {
    return VString::Compare(a, b) == 0;
}
inline bool operator==(const VString& a, const char* b) {
    return VString::Compare(a, b) == 0;
}
inline bool operator==(const VString& a, const char16_t* b) {
    return VString::Compare(a, b) == 0;
}
inline std::weak_ordering operator<=>(const VString& a, const VString& b) {
    return VString::Compare(a, b) <=> 0;
}
inline std::weak_ordering operator<=>(const VString& a, const char* b) {
    return VString::Compare(a, b) <=> 0;
}
inline std::weak_ordering operator<=>(const VString& a, const char16_t* b) {
    return VString::Compare(a, b) <=> 0;
}

// In a vector of pointers to strings, equal texts are the same element.
inline bool VIsSameElement(const VString& a, const VString& b) {
    return a == b;
}

// Text goes to and comes from streams in the ANSI code page. What is read is the next word.
std::ostream& operator<<(std::ostream& stream, const VString& text);
std::ostream& operator<<(std::ostream& stream, const char16_t* text);
std::istream& operator>>(std::istream& stream, VString& text);

// Takes as much of the word as there is room for.
template <unsigned long size>
std::istream& operator>>(std::istream& stream, char16_t (&text)[size]) {
    VString word;
    stream >> word;
    word.Truncate(size - 1);
    std::memcpy(text, word.GetUnicodeText(), word.GetUnicodeSize() + sizeof(char16_t));
    return stream;
}

// A constant text, such as a literal, that is used where it stands and must outlive the string.
class VConstantString : public VString {
    VCLASS(VConstantString, VString)
public:
    VConstantString() = default;
    VConstantString(const char* text) { SetAnsiText(text, false); }
    VConstantString(const VConstantString& other) : VString() { *this = other; }

    VConstantString& operator=(const VConstantString& other);
    using VString::operator=;
};

// A text of a string table, loaded when it's needed. A copy of one that wasn't loaded yet will load
// its own.
class VResourceString : public VString {
    VCLASS(VResourceString, VString)
public:
    explicit VResourceString(const VResourceID& id, HINSTANCE module = nullptr);
    VResourceString(const VResourceString& other) : VString() { *this = other; }

    VResourceString& operator=(const VResourceString& other);
    using VString::operator=;

    bool PrepareForRead() const override;

private:
    unsigned long fNumber = 0;
    HINSTANCE fModule = nullptr;
};

#pragma GCC visibility pop
