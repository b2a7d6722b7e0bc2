// Byte buffers: counted bytes that are passed by value. Copies share the bytes until one of them is
// written.
#pragma once

#include <concepts>

#include "vforward.h"
#include "vobject.h"

#pragma GCC visibility push(default)

// The bytes that buffers share.
class VBufferReference : public VReferenceObject {
    VCLASS(VBufferReference, VReferenceObject)
public:
    // A reference to new bytes, or to a given block, which is freed with delete[] if the reference
    // owns it. It belongs to the caller; null when there is no memory.
    static VBufferReference* Allocate(unsigned long size);
    static VBufferReference* Allocate(unsigned long size, unsigned char* data, bool owns);
    ~VBufferReference() override;

    unsigned char* GetData() const { return fData; }
    unsigned long GetSize() const { return fSize; }

    // Changes the size, without touching the bytes; false when there is no room for it.
    bool SetSize(unsigned long size) {
        if (size > fRoom)
            return false;
        fSize = size;
        return true;
    }

private:
    VBufferReference(unsigned long size, unsigned char* data, bool owns);

    unsigned long fSize;
    const unsigned long fRoom;
    unsigned char* const fData;
    const bool fOwns;
};

// A byte of a buffer, as buffer[i] gives it.
class VBufferElement {
public:
    VBufferElement(VBuffer& buffer, unsigned long index) : fBuffer(buffer), fIndex(index) {}
    VBufferElement& operator=(unsigned char byte);
    VBufferElement& operator=(const VBufferElement& other);
    operator unsigned char() const;

private:
    VBuffer& fBuffer;
    const unsigned long fIndex;
};

// What counts bytes: any whole number, but no truth value.
template <class Size>
concept VBufferSize = std::integral<Size> && !std::same_as<Size, bool>;

// A buffer that was never given any bytes is null; one of size 0 is not. Unless told otherwise,
// operations answer false when there is no memory, and the buffer stays as it was. The bytes that
// they add have no particular value.
class VBuffer : public VObject {
    VCLASS(VBuffer, VObject)
public:
    VBuffer() = default;
    explicit VBuffer(unsigned long size, const void* data = nullptr, bool copy = true,
                     bool take = false) {
        Create(size, data, copy, take);
    }
    explicit VBuffer(const VString& text, bool terminate = false) { Create(text, terminate); }
    // The size comes first. Otherwise the block would be taken for a text.
    VBuffer(const void* data, VBufferSize auto size) = delete;
    VBuffer(const VBuffer& other, bool copy = false) : VObject(other) { Create(other, copy); }
    ~VBuffer() override { Clear(); }

    // Makes the buffer null.
    void Clear();
    bool Create();

    // Replaces the bytes by a copy of a block, or adopts the block itself, to be written, too. With
    // `take` the buffer frees the block by delete[]: at once when it was copied, otherwise when
    // nobody uses it any more. Without a block there are new bytes, and size 0 makes the buffer
    // null. When there is no memory the buffer is null.
    bool Create(unsigned long size, const void* data, bool copy = true, bool take = false);

    // Shares the other buffer's bytes, or copies them at once.
    bool Create(const VBuffer& other, bool copy = false);
    VBuffer& operator=(const VBuffer& other);

    // The text in the ANSI code page, with its terminating zero if asked for.
    bool Create(const VString& text, bool terminate = false);
    bool Create(const void* data, VBufferSize auto size) = delete;

    unsigned long GetSize() const { return fReference ? fReference->GetSize() : 0; }
    const unsigned char* GetBuffer() const { return fReference ? fReference->GetData() : nullptr; }
    bool GetNull() const { return !fReference; }

    // 0 beyond the end.
    unsigned char GetByte(unsigned long index) const;

    // Changes a byte; false beyond the end, and for a null buffer, which only gets room for one.
    bool SetByte(unsigned long index, unsigned char byte);

    unsigned char operator[](int index) const { return GetByte(index); }
    VBufferElement operator[](int index) { return {*this, static_cast<unsigned long>(index)}; }

    // False for a null buffer.
    bool Fill(unsigned char byte);

    // Makes room for at least so many bytes, at least one, and returns them for writing.
    unsigned char* Lock(unsigned long size);
    bool Unlock() { return true; }

    bool GrowTo(unsigned long size);

    // Gives the buffer exactly so many bytes, of no particular value. When there is no memory the
    // buffer is null.
    bool ReallocateRef(unsigned long size);

    bool Concat(const VBuffer& other);
    VBuffer& operator+=(const VBuffer& other);
    VBuffer operator+(const VBuffer& other) const;

    // Whether the bytes are the same. A null buffer only equals another one.
    bool operator==(const VBuffer& other) const;

    static const VBuffer& GetNullBuffer();

private:
    bool Take(VBufferReference* reference);

    VBufferReference* fReference = nullptr;
};

#pragma GCC visibility pop
