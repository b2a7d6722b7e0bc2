#include "vdatavalue/character.h"

#include <cstring>
#include <string_view>
#include <utility>

#include "vdatavalue/datetext.h"
#include "vdatavalue/numbertext.h"
#include "vstring/characters.h"

static constexpr char kSubstitute = 0x1A;

bool VDVIsWhole(const VString& text) {
    return VDVFitsCodePage(text) && text.Position(kSubstitute) == VString::kNotFound;
}

void VDVMarkZeros(std::span<char> text) {
    char* const end = text.data() + text.size();
    for (char* next = text.data(); (next = static_cast<char*>(std::memchr(next, 0, end - next)));)
        *next = kSubstitute;
}

bool VDVFitsCodePage(const VString& text) {
    return text.GetType() == VStringType::Ansi ||
           std::u16string_view(VString(text.GetAnsiText()).GetUnicodeText()) ==
               text.GetUnicodeText();
}

int VDVCharRef::GetPromotedType() const {
    int32_t signedNumber;
    uint32_t unsignedNumber;
    double number;
    return VDVReadNumber(GetText(), signedNumber)     ? VDataType::SLONG
           : VDVReadNumber(GetText(), unsignedNumber) ? VDataType::ULONG
           : VDVReadNumber(GetText(), number)         ? VDataType::DOUBLE
                                                      : VDataType::CHAR;
}

// --- Memory ---

int VDVCharRef::GetSize() const {
    return fMemory.GetData() ? fMemory.GetSize() : kInlineSize;
}

bool VDVCharRef::SetSize(int size) {
    if (fMemory.IsBound()) {
        fMemory.SetBoundSize(size);
        return true;
    }
    const bool isThere = fMemory.Allocate(size > kInlineSize ? size : 0);
    *GetText() = 0;
    return isThere;
}

int VDVCharRef::GetLength() const {
    return strnlen(GetText(), GetSize());
}

bool VDVCharRef::SetLength(int length) {
    if (length < 0 || length >= GetSize())
        return false;
    GetText()[length] = 0;
    return true;
}

bool VDVCharRef::SetData(void* data, bool copy) {
    if (data) {
        if (copy && data != GetText()) {
            const int length = GetLength();
            std::memcpy(data, GetText(), length);
            static_cast<char*>(data)[length] = 0;
        }
        const unsigned long size = GetSize();
        fMemory.Bind(data);
        fMemory.SetBoundSize(size);
        return true;
    }
    const VString text = copy ? VString(GetText()) : VString("");
    fMemory.Bind(nullptr);
    return Store(text.GetAnsiText(), text.GetAnsiSize());
}

bool VDVCharRef::Clear() {
    *GetText() = 0;
    return true;
}

VDataValueReference* VDVCharRef::Clone(const VDataValueReference* source, VDataValue* value) const {
    return CloneAs<VDVCharRef>(*this, source, value);
}

bool VDVCharRef::CopyInto(const VDataValueReference& other) {
    VString text;
    return &other != this && other.GetCHAR(text, nullptr) && SetCHAR(text, nullptr);
}

// False when there was no memory for all of it.
bool VDVCharRef::Store(const char* text, unsigned long length) {
    const bool fits = length < (unsigned long)GetSize() || fMemory.IsBound() || SetSize(length + 1);
    const unsigned long room = GetSize();
    if (room == 0)
        return false;
    length = MeasureWholeCharacters(text, length, room - 1);
    std::memcpy(GetText(), text, length);
    GetText()[length] = 0;
    return fits;
}

// --- Text and bytes ---

bool VDVCharRef::GetCHAR(VString& result, VDataValue* value) const {
    // The owner of the memory may have written something else there.
    if (!fOriginal.GetNull() && !std::strcmp(fOriginal.GetAnsiText(), GetText()))
        result = fOriginal;
    else
        result.CreateAnsi(GetText());
    return Report(value, VDataValue::NoError);
}

bool VDVCharRef::SetCHAR(const VString& text, VDataValue* value) {
    // The length counts: a text may have a NUL in it.
    const char* bytes = text.GetAnsiText();
    Store(bytes, std::strlen(bytes));
    fOriginal = VDVFitsCodePage(text) ? VString() : text;
    return Report(value, VDataValue::NoError);
}

bool VDVCharRef::GetBINARY(VBuffer& result, VDataValue* value) const {
    Report(value, VDataValue::NoError);
    return result.Create(GetLength() + 1, GetText());
}

bool VDVCharRef::SetBINARY(const VBuffer& bytes, VDataValue* value) {
    auto* text = reinterpret_cast<const char*>(bytes.GetBuffer());
    Store(text ? text : "", text ? strnlen(text, bytes.GetSize()) : 0);
    return Report(value, VDataValue::NoError);
}

// --- Numbers ---

template <class Number>
bool VDVCharRef::SetNumber(Number number, VDataValue* value) {
    VString text;
    VDVWriteNumber(text, number);
    return SetCHAR(text, value);
}

template <class Result>
bool VDVCharRef::GetInRange(Result& result, VDataValue* value) const {
    int32_t number;
    const bool isRead = VDVReadNumber(GetText(), number) && std::in_range<Result>(number);
    result = static_cast<Result>(number);
    return Report(value, isRead ? VDataValue::NoError : VDataValue::NotConverted);
}

#define VDATA_TEXT_NUMBER(Name, Value)                                                             \
    bool VDVCharRef::Get##Name(Value& result, VDataValue* value) const {                           \
        return GetInRange(result, value);                                                          \
    }                                                                                              \
    bool VDVCharRef::Set##Name(Value number, VDataValue* value) {                                  \
        return SetNumber(number, value);                                                           \
    }

VDATA_TEXT_NUMBER(SSHORT, short)
VDATA_TEXT_NUMBER(USHORT, unsigned short)
VDATA_TEXT_NUMBER(SLONG, long)
VDATA_TEXT_NUMBER(STINYINT, signed char)
VDATA_TEXT_NUMBER(UTINYINT, unsigned char)

bool VDVCharRef::GetULONG(unsigned long& result, VDataValue* value) const {
    uint32_t number;
    const bool isRead = VDVReadNumber(GetText(), number);
    result = number;
    return Report(value, isRead ? VDataValue::NoError : VDataValue::NotConverted);
}

bool VDVCharRef::SetULONG(unsigned long number, VDataValue* value) {
    return SetNumber(number, value);
}

bool VDVCharRef::GetDOUBLE(double& result, VDataValue* value) const {
    const bool isRead = VDVReadNumber(GetText(), result);
    return Report(value, isRead ? VDataValue::NoError : VDataValue::NotConverted);
}

bool VDVCharRef::SetDOUBLE(double number, VDataValue* value) {
    return SetNumber(number, value);
}

bool VDVCharRef::GetFLOAT(float& result, VDataValue* value) const {
    double number;
    const bool isRead = GetDOUBLE(number, value);
    result = static_cast<float>(number);
    return isRead;
}

bool VDVCharRef::SetFLOAT(float number, VDataValue* value) {
    return SetNumber(number, value);
}

// --- Dates and times ---

template <class Time>
bool VDVCharRef::GetAsTime(Time& result, VDataValue* value) const {
    const bool isRead = VDVReadText(GetText(), result);
    return Report(value, isRead ? VDataValue::NoError : VDataValue::NotConverted);
}

template <class Time>
bool VDVCharRef::SetAsText(const Time& time, VDataValue* value) {
    VString text;
    VDVWriteText(text, time);
    return SetCHAR(text, value);
}

bool VDVCharRef::GetDATE(DATE_STRUCT& result, VDataValue* value) const {
    return GetAsTime(result, value);
}

bool VDVCharRef::SetDATE(const DATE_STRUCT& date, VDataValue* value) {
    return SetAsText(date, value);
}

bool VDVCharRef::GetTIME(TIME_STRUCT& result, VDataValue* value) const {
    return GetAsTime(result, value);
}

bool VDVCharRef::SetTIME(const TIME_STRUCT& time, VDataValue* value) {
    return SetAsText(time, value);
}

bool VDVCharRef::GetTIMESTAMP(TIMESTAMP_STRUCT& result, VDataValue* value) const {
    return GetAsTime(result, value);
}

bool VDVCharRef::SetTIMESTAMP(const TIMESTAMP_STRUCT& time, VDataValue* value) {
    return SetAsText(time, value);
}
