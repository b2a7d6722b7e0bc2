// The text that strings share. Programs meet it only through VString.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstring>
#include <memory>

#include "vobject.h"

#pragma GCC visibility push(default)

// The form of a text: bytes in the ANSI code page, or UTF-16 units.
enum class VStringType : BYTE { Ansi, Unicode };

// A text in one form, ended by a NUL. Short texts live in the buffer itself. Sizes are in bytes,
// without the terminator.
class VStringBuffer {
public:
    VStringBuffer() { SetSize(0); }
    VStringBuffer(const VStringBuffer&) = delete;
    VStringBuffer& operator=(const VStringBuffer&) = delete;
    ~VStringBuffer() { Release(); }

    char* GetData() { return fData; }
    const char* GetData() const { return fData; }
    unsigned long GetSize() const { return fSize; }
    unsigned long GetRoom() const { return fRoom; }

    // Makes room for a text of that size and keeps the one that is there; false without memory.
    bool Reserve(unsigned long size);

    // These take the text itself, too, or a part of it. Without memory they are false and change
    // nothing.
    bool Assign(const void* text, unsigned long size) {
        if (size > fRoom && !Reserve(size))
            return false;
        std::memmove(fData, text, size);
        SetSize(size);
        return true;
    }
    bool Append(const void* text, unsigned long size) {
        if (size > fRoom - fSize) [[unlikely]]
            return GrowAndAppend(static_cast<const char*>(text), size);
        char* end = fData + fSize;
        SetSize(fSize + size);
        std::memcpy(end, text, size);
        return true;
    }

    // Appends a character if there is room.
    bool Append(char character) {
        if (fSize == fRoom) [[unlikely]]
            return false;
        char* end = fData + fSize;
        SetSize(fSize + 1);
        *end = character;
        return true;
    }

    // Puts another text in the place of a part of this one.
    bool Replace(unsigned long start, unsigned long size, const char* text, unsigned long textSize);

    // Ends the text there; there must be room.
    void SetSize(unsigned long size) {
        char* end = fData + size;
        fSize = size;
        end[0] = end[1] = 0;
    }

    // Empties the text and gives back the memory of a long one.
    void Release() {
        if (fData != fShort)
            FreeData();
        SetSize(0);
    }

private:
    static constexpr unsigned long kShortText = 64;
    static constexpr unsigned long kTerminator = sizeof(char16_t);

    bool GrowAndAppend(const char* text, unsigned long size);
    void FreeData();

    unsigned long fSize;
    unsigned long fRoom = kShortText;
    char* fData = fShort;
    alignas(char16_t) char fShort[kShortText + kTerminator];
};

// Holds a text in the form that it was written in, and in the other one as soon as somebody asks
// for that, on whatever thread. Only a sole holder may change it.
class VStringReference final : public VReferenceObject {
    VCLASS(VStringReference, VReferenceObject)
public:
    // A text for its first holder; null without memory.
    static VStringReference* Allocate(VStringType type, const void* text, unsigned long size);

    // The form that the text is written in.
    VStringType GetType() const { return TypeIn(fState); }

    // The text in one form; null without memory.
    const VStringBuffer* GetText(VStringType type) const {
        const int state = fState;
        return type == TypeIn(state) || state & kConverted ? &BufferOf(type, state) : Convert(type);
    }

    // The number of its characters.
    unsigned long GetLength(VStringType type) const;

    // Whether an ANSI form of that size is known to have one byte for each character.
    bool IsAscii(unsigned long size) const {
        return fCounted.load(std::memory_order_relaxed) == (uint64_t{size} << 32 | size);
    }

    // Goes on in that form; false without memory.
    bool SetType(VStringType type);

    // Replaces the text by one in that form.
    bool Assign(VStringType type, const void* text, unsigned long size) {
        if (type != GetType())
            return AssignOther(type, text, size);
        if (!BufferOf(type).Assign(text, size))
            return false;
        Know(fState & kForms);
        return true;
    }

    // Null for a text in UTF-16.
    const VStringBuffer* GetAnsiOnly() const {
        const int state = fState;
        return state & kUnicode ? nullptr : &BufferOf(VStringType::Ansi, state);
    }

    // Appends a text of a certain size, or a character, to one that is nothing but ANSI. False when
    // there is more to do.
    template <class... Text>
    bool AppendAnsi(Text... text) {
        return !IsShared() && !fState.load(std::memory_order_relaxed) && fText.Append(text...);
    }

    // The text for changes. What is known of it otherwise is forgotten.
    VStringBuffer& Change() {
        Know(fState & kForms);
        return BufferOf(GetType());
    }

    void ReinitSelf() override;

protected:
    void DeleteSelf() override;

private:
    // What is known of the text, as bits, so that the common case is a 0: ANSI and no more.
    enum : int {
        kUnicode = 1,
        kUnicodeInText = 2,  // rather than in fOther
        kForms = kUnicode | kUnicodeInText,
        kConverting = 4,
        kConverted = 8,
    };

    void Know(int state) {
        fState.store(state, std::memory_order_relaxed);
        fCounted.store(0, std::memory_order_relaxed);
    }
    static VStringType TypeIn(int state) {
        return state & kUnicode ? VStringType::Unicode : VStringType::Ansi;
    }
    VStringBuffer& BufferOf(VStringType type, int state) const {
        const bool isInText = !(state & kUnicodeInText) == (type == VStringType::Ansi);
        return isInText ? fText : *fOther;
    }
    VStringBuffer& BufferOf(VStringType type) const { return BufferOf(type, fState); }
    bool AssignOther(VStringType type, const void* text, unsigned long size);
    const VStringBuffer* Convert(VStringType type) const;
    bool FillOther() const;

    mutable std::atomic<int> fState = 0;
    // The characters of the ANSI form, and above them the number of bytes that they have. What is
    // appended leaves these as they are, and is counted when somebody asks again.
    mutable std::atomic<uint64_t> fCounted = 0;
    mutable VStringBuffer fText;
    // The other form. Most texts never need one, and there are many of them.
    mutable std::unique_ptr<VStringBuffer> fOther;
};

#pragma GCC visibility pop
