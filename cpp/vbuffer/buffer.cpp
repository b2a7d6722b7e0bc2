#include "vbuffer.h"

#include <algorithm>
#include <cstring>

#include "vstring.h"

VBufferElement& VBufferElement::operator=(unsigned char byte) {
    fBuffer.SetByte(fIndex, byte);
    return *this;
}

VBufferElement& VBufferElement::operator=(const VBufferElement& other) {
    return *this = static_cast<unsigned char>(other);
}

VBufferElement::operator unsigned char() const {
    return fBuffer.GetByte(fIndex);
}

void VBuffer::Clear() {
    Take(nullptr);
}

bool VBuffer::Create() {
    Clear();
    return true;
}

bool VBuffer::Create(unsigned long size, const void* data, bool copy, bool take) {
    auto* bytes = static_cast<unsigned char*>(const_cast<void*>(data));
    if (size == 0 || (!bytes && !copy))
        return Create();
    if (!copy)
        return Take(VBufferReference::Allocate(size, bytes, take));
    if (!ReallocateRef(size))
        return false;
    if (bytes)
        std::memmove(fReference->GetData(), bytes, size);
    if (take)
        delete[] bytes;
    return true;
}

bool VBuffer::Create(const VBuffer& other, bool copy) {
    if (other.GetNull())
        return Create();
    if (copy) {
        VBufferReference* made = VBufferReference::Allocate(other.GetSize());
        if (made)
            std::memcpy(made->GetData(), other.GetBuffer(), other.GetSize());
        return Take(made);
    }
    if (this == &other)
        return false;
    other.fReference->Reference();
    return Take(other.fReference);
}

VBuffer& VBuffer::operator=(const VBuffer& other) {
    Create(other);
    return *this;
}

bool VBuffer::Create(const VString& text, bool terminate) {
    if (!ReallocateRef(text.GetAnsiSize() + terminate))
        return false;
    std::memcpy(fReference->GetData(), text.GetAnsiText(), GetSize());
    return true;
}

unsigned char VBuffer::GetByte(unsigned long index) const {
    return index < GetSize() ? fReference->GetData()[index] : 0;
}

bool VBuffer::SetByte(unsigned long index, unsigned char byte) {
    if (GetNull()) {
        GrowTo(1);
        return false;
    }
    if (index >= GetSize() || !GrowTo(GetSize()))
        return false;
    fReference->GetData()[index] = byte;
    return true;
}

bool VBuffer::Fill(unsigned char byte) {
    if (GetNull() || (GetSize() > 0 && !GrowTo(GetSize())))
        return false;
    std::memset(fReference->GetData(), byte, GetSize());
    return true;
}

unsigned char* VBuffer::Lock(unsigned long size) {
    return GrowTo(size) ? fReference->GetData() : nullptr;
}

bool VBuffer::GrowTo(unsigned long size) {
    size = std::max({size, GetSize(), 1ul});
    if (fReference && !fReference->IsShared() && fReference->SetSize(size))
        return true;
    // A buffer that has grown will often grow again. With room to spare not each piece copies all.
    const unsigned long room = size > GetSize() ? std::max(size, GetSize() / 2 * 3) : size;
    VBufferReference* made = VBufferReference::Allocate(room);
    if (!made)
        return false;
    made->SetSize(size);
    if (fReference)
        std::memcpy(made->GetData(), GetBuffer(), GetSize());
    return Take(made);
}

bool VBuffer::ReallocateRef(unsigned long size) {
    if (fReference && !fReference->IsShared() && fReference->SetSize(size))
        return true;
    return Take(VBufferReference::Allocate(size));
}

bool VBuffer::Concat(const VBuffer& other) {
    if (GetNull())
        return Create(other, true);
    if (other.GetSize() == 0)
        return true;
    VBuffer added = other;  // which may be this buffer
    unsigned long size = GetSize();
    if (!GrowTo(size + added.GetSize()))
        return false;
    std::memcpy(fReference->GetData() + size, added.GetBuffer(), added.GetSize());
    return true;
}

VBuffer& VBuffer::operator+=(const VBuffer& other) {
    Concat(other);
    return *this;
}

VBuffer VBuffer::operator+(const VBuffer& other) const {
    VBuffer sum = *this;
    return sum += other;
}

bool VBuffer::operator==(const VBuffer& other) const {
    if (GetNull() || other.GetNull())
        return GetNull() == other.GetNull();
    return GetSize() == other.GetSize() && !std::memcmp(GetBuffer(), other.GetBuffer(), GetSize());
}

const VBuffer& VBuffer::GetNullBuffer() {
    static const VBuffer& null = *new VBuffer;
    return null;
}

bool VBuffer::Take(VBufferReference* reference) {
    if (fReference)
        fReference->Unreference();
    fReference = reference;
    return reference;
}
