// A string for automation, which passes text as system strings: UTF-16 with its length before it,
// made by ::SysAllocString and its kin. A VAXString takes and gives such a handle and is otherwise
// a VString. Each of the two forms is made from the other when it's first needed.
#pragma once

#include "vstring.h"

#pragma GCC visibility push(default)

class VAXString : public VString {
    VCLASS(VAXString, VString)
public:
    // The bits of the flags below.
    static constexpr unsigned long kCopy = 1;
    static constexpr unsigned long kOwns = 2;

    VAXString() { Create(); }
    VAXString(const VString& text) { Create(text); }
    VAXString(const VAXString& other) : VString() { Create(other); }
    VAXString(const char* text, unsigned long length = kToEnd) { CreateAnsi(text, length); }
    VAXString(char16_t* handle, bool copy, bool owns) { Create(handle, copy, owns); }
    VAXString(char16_t* handle, unsigned long flags) { Create(handle, flags); }
    VAXString(const VResourceID& id, HINSTANCE module = nullptr) { Create(id, module); }
    VAXString(const VMessageID& id, HINSTANCE module = nullptr) { Create(id, module); }
    ~VAXString() override { DropHandle(); }

    using VString::operator=;
    VAXString& operator=(const VAXString& other) {
        Create(other);
        return *this;
    }

    using VString::Create;
    bool Create();
    bool Create(const VAXString& other) { return Create(other.GetHandle(), true, true); }
    bool Create(const char* text, unsigned long length = kToEnd) {
        return CreateAnsi(text, length);
    }

    // Takes a handle, or a copy of it. The string frees what it owns as soon as its text changes;
    // a copy is always its own.
    bool Create(char16_t* handle, bool copy, bool owns);
    bool Create(char16_t* handle, unsigned long flags) {
        return Create(handle, flags & kCopy, flags & kOwns);
    }
    bool SetHandle(char16_t* handle, bool copy = true, bool owns = true) {
        return Create(handle, copy, owns);
    }

    // The handle, which stays the string's own and there until the text changes, or a copy for the
    // caller. Null without memory, and for a string that was never given a text or read.
    char16_t* GetHandle(bool copy = false) const;

    // The handle for the caller, who frees it.
    char16_t* RelinquishHandle();

    // These two take null.
    static char16_t* Copy(char16_t* handle);
    static void Free(char16_t* handle);

    template <class Text>
    VAXString operator+(const Text& text) const {
        VAXString sum = *this;
        sum += text;
        return sum;
    }
    // Friends, so that they aren't looked at for a VString, which could be converted.
    friend VAXString operator+(const char* left, const VAXString& right) {
        return VAXString(left) + right;
    }
    friend VAXString operator+(const char16_t* left, const VAXString& right) {
        return VAXString(VString(left)) + right;
    }

    VAXString Left(unsigned long count) const { return VString::Left(count); }
    VAXString Right(unsigned long count) const { return VString::Right(count); }
    VAXString Substring(unsigned long start, unsigned long count = kToEnd) const {
        return VString::Substring(start, count);
    }
    VAXString Strip(bool leading = true, bool trailing = true) const {
        return VString::Strip(leading, trailing);
    }

    bool SetDirty(bool dirty) override;
    bool PrepareForRead() const override;

private:
    void DropHandle();

    mutable char16_t* fHandle = nullptr;
    mutable bool fOwns = true;
};

#pragma GCC visibility pop
