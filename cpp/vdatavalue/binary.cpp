#include "vdatavalue/binary.h"

#include <algorithm>
#include <cstring>

bool VDVBinaryRef::SetSize(int size) {
    bool isThere = true;
    if (fMemory.IsBound())
        fMemory.SetBoundSize(size);
    else
        isThere = fMemory.Allocate(size);
    fLength = GetSize();
    return isThere;
}

bool VDVBinaryRef::SetLength(int length) {
    if (length < 0 || length > GetSize())
        return false;
    fLength = length;
    return true;
}

bool VDVBinaryRef::SetData(void* data, bool copy) {
    const VBuffer old = copy ? VBuffer(GetSize(), GetData()) : VBuffer();
    const unsigned long size = GetSize();
    fMemory.Bind(data);
    if (data)
        fMemory.SetBoundSize(size);
    else
        fMemory.Allocate(old.GetSize());
    if (!data)
        fLength = std::min(fLength, GetSize());
    if (old.GetSize() && GetData())
        std::memcpy(GetData(), old.GetBuffer(), old.GetSize());
    return true;
}

bool VDVBinaryRef::Clear() {
    fLength = 0;
    return true;
}

VDataValueReference* VDVBinaryRef::Clone(const VDataValueReference* source,
                                         VDataValue* value) const {
    return CloneAs<VDVBinaryRef>(*this, source, value);
}

bool VDVBinaryRef::CopyInto(const VDataValueReference& other) {
    VBuffer bytes;
    return &other != this && other.GetBINARY(bytes, nullptr) && SetBINARY(bytes, nullptr);
}

bool VDVBinaryRef::operator==(const VDataValueReference& other) const {
    return other.GetType() == VDataType::BINARY && other.GetLength() == fLength &&
           (fLength == 0 || std::memcmp(GetData(), other.GetData(), fLength) == 0);
}

bool VDVBinaryRef::GetBINARY(VBuffer& result, VDataValue* value) const {
    result.Clear();
    const bool isThere = fLength > 0 && GetData() && result.Create(fLength, GetData());
    return Report(value, isThere ? VDataValue::NoError : VDataValue::NotConverted);
}

bool VDVBinaryRef::SetBINARY(const VBuffer& bytes, VDataValue* value) {
    const int size = bytes.GetSize();
    if (size > GetSize() && (fMemory.IsBound() || !SetSize(size)))
        return Report(value, VDataValue::NotConverted);
    if (size)
        std::memcpy(GetData(), bytes.GetBuffer(), size);
    fLength = size;
    return Report(value, VDataValue::NoError);
}

bool VDVBinaryRef::GetCHAR(VString& result, VDataValue* value) const {
    constexpr const char* kDigits = "0123456789ABCDEF";
    Report(value, VDataValue::NotConverted);
    result.Clear();
    if (fLength == 0)
        return true;
    char* text = result.Lock(fLength * 2 + 1);
    if (!text)
        return false;
    for (const char* byte = fMemory.GetData(); byte < fMemory.GetData() + fLength; byte++) {
        *text++ = kDigits[*byte & 0xF];
        *text++ = kDigits[*byte >> 4 & 0xF];
    }
    *text = 0;
    return result.Unlock();
}

bool VDVBinaryRef::SetCHAR(const VString&, VDataValue* value) {
    return Report(value, VDataValue::NotConverted);
}

#define VDATA_NO_NUMBER(Name, Value)                                                               \
    bool VDVBinaryRef::Get##Name(Value& result, VDataValue* value) const {                         \
        result = 0;                                                                                \
        return Report(value, VDataValue::NotConverted);                                            \
    }                                                                                              \
    bool VDVBinaryRef::Set##Name(Value, VDataValue* value) {                                       \
        return Report(value, VDataValue::NotConverted);                                            \
    }

VDATA_NO_NUMBER(SSHORT, short)
VDATA_NO_NUMBER(USHORT, unsigned short)
VDATA_NO_NUMBER(SLONG, long)
VDATA_NO_NUMBER(ULONG, unsigned long)
VDATA_NO_NUMBER(FLOAT, float)
VDATA_NO_NUMBER(DOUBLE, double)
VDATA_NO_NUMBER(STINYINT, signed char)
VDATA_NO_NUMBER(UTINYINT, unsigned char)
