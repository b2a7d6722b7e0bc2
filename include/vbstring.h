// Text as calls of objects pass and return it: one system string, which is UTF-16 with its length
// before it. A VBString without one is empty; a string of length 0 is something else.
//
//     VBString name;
//     if (customer.PropertyGet(kName, VT_BSTR, &name))
//         SetTitle(VString(name));
#pragma once

#include <concepts>

#include "vforward.h"

#pragma GCC visibility push(default)

class VBString {
public:
    VBString() = default;

    // Null gives an empty one, as does text that the code page doesn't allow.
    VBString(const char* text);
    VBString(const VString& text);
    VBString(const VBuffer& bytes);

    // A copy of a system string, with all characters that it counts.
    VBString(char16_t* source);
    VBString(const VBString& other) : VBString(other.fHandle) {}

    // So many characters of the text; without one they are the caller's to fill in.
    VBString(unsigned long length, const char16_t* text);
    virtual ~VBString() { Clear(); }

    VBString& operator=(const VBString& other);

    // These take the string over, which is freed with the object.
    VBString& operator=(char16_t* handle) {
        SetHandle(handle);
        return *this;
    }
    bool SetHandle(char16_t* handle);

    // The string itself, which stays the object's.
    char16_t* GetHandle() const { return fHandle; }

    // A copy for the caller, who frees it; null when empty.
    char16_t* CopyHandle() const;
    template <std::same_as<char16_t*> Handle>
    operator Handle() const {
        return CopyHandle();
    }
    static void FreeString(char16_t* string);

    void Clear();

    unsigned int GetLength() const;
    unsigned int GetByteLength() const;

    VBString operator+(const VBString& other) const;

    // The text up to its first null character, and all of it as bytes of the code page.
    operator VString() const;
    operator VBuffer() const;

private:
    char16_t* fHandle = nullptr;
};

#pragma GCC visibility pop
