/*
 * Implements a value as a handle to counted contents: assigning shares them, and the setters
 * separate them first, so that a new number doesn't show in other values. The accessors made by
 * the macro pass a member pointer to Get or Set, which forward to the reference; PrepareToSet
 * copies shared contents or allocates new ones beforehand. A null fReference is the null value.
 * Create exchanges contents and keeps holds and links in step, while fError notes how an access
 * went.
 */
#include "vdatavalue.h"

#include <cmath>

#include "vdatavalue/numbertext.h"
#include "vdatavaluereference.h"

// Unreference needs this value to unlink its node, so the pointer is dropped only afterwards.
bool VDataValue::Clear() {
    if (fReference)
        fReference->Unreference(this);
    fReference = nullptr;
    fError = NoError;
    return true;
}

// Shares the contents of other and copies nothing. A null other makes this value null.
bool VDataValue::Create(const VDataValue& other) {
    return &other == this || Create(other.fReference, true);
}

VDataValue& VDataValue::operator=(const VDataValue& other) {
    Create(other);
    return *this;
}

// With hold the value takes a new hold; without it, it takes over the caller's. A fresh object
// then goes from one hold to two and back to one, so it isn't lost in between.
bool VDataValue::Create(VDataValueReference* reference, bool hold) {
    if (reference != fReference) {
        // The value has a single list node, which must leave the old object before Reference links
        // it to the new one.
        Clear();
        fReference = reference;
        if (reference)
            reference->Reference(this);
    }
    // This applies to the present reference too: the caller's extra hold is dropped.
    if (reference && !hold)
        reference->Unreference();
    fError = NoError;
    return true;
}

const VDataValue& VDataValue::GetNullValue() {
    // Not destroyed, so that destructors of static objects can still use it.
    static const VDataValue& null = *new VDataValue;
    return null;
}

// --- Getting and setting ---

template <class T>
bool VDataValue::Get(T& value, bool (VDataValueReference::*get)(T&, VDataValue*) const) const {
    // The reference notes errors in the value, hence the cast in a const method.
    if (fReference)
        return (fReference->*get)(value, const_cast<VDataValue*>(this));
    fError = IsNull;
    value = T{};
    return false;
}

// The type counts only for a null value. Contents keep theirs, so SetSLONG on a DOUBLE stores a
// DOUBLE.
bool VDataValue::PrepareToSet(int type) {
    if (fReference)
        CopyOnWrite();
    // Tested again, since a Clone that gives null leaves the value null.
    if (!fReference)
        fReference = VDVFactory::Allocate(type, nullptr, this);
    if (!fReference)
        fError = NoMemory;
    return fReference;
}

template <class T>
bool VDataValue::Set(int type, const T& value, bool (VDataValueReference::*set)(T, VDataValue*)) {
    return PrepareToSet(type) && (fReference->*set)(value, this);
}

// For setters that take their argument by reference, such as texts and dates; the type of the
// member pointer picks the overload.
template <class T>
bool VDataValue::Set(int type, const T& value,
                     bool (VDataValueReference::*set)(const T&, VDataValue*)) {
    return PrepareToSet(type) && (fReference->*set)(value, this);
}

#define VDATA_ACCESS(Type, Value, Argument)                                                        \
    bool VDataValue::Get##Type(Value& value) const {                                               \
        return Get(value, &VDataValueReference::Get##Type);                                        \
    }                                                                                              \
    bool VDataValue::Set##Type(Argument value) {                                                   \
        return Set<Value>(VDataType::Type, value, &VDataValueReference::Set##Type);                \
    }

VDATA_ACCESS(CHAR, VString, const VString&)
VDATA_ACCESS(SSHORT, short, short)
VDATA_ACCESS(USHORT, unsigned short, unsigned short)
VDATA_ACCESS(SLONG, long, long)
VDATA_ACCESS(ULONG, unsigned long, unsigned long)
VDATA_ACCESS(FLOAT, float, float)
VDATA_ACCESS(DOUBLE, double, double)
VDATA_ACCESS(BIT, unsigned char, unsigned char)
VDATA_ACCESS(STINYINT, signed char, signed char)
VDATA_ACCESS(UTINYINT, unsigned char, unsigned char)
VDATA_ACCESS(BINARY, VBuffer, const VBuffer&)
VDATA_ACCESS(BOOKMARK, unsigned long, unsigned long)
VDATA_ACCESS(DATE, DATE_STRUCT, const DATE_STRUCT&)
VDATA_ACCESS(TIME, TIME_STRUCT, const TIME_STRUCT&)
VDATA_ACCESS(TIMESTAMP, TIMESTAMP_STRUCT, const TIMESTAMP_STRUCT&)

bool VDataValue::GetValue(long& value) const {
    // GetSLONG covers 32 bits. Past that, texts are parsed again and other types go through
    // double: a ULONG of 4294967295 fails the first way and arrives whole by the second.
    if (GetSLONG(value))
        return true;
    bool isRead;
    if (GetType() == VDataType::CHAR) {
        isRead = VDVReadNumber(GetCHAR().GetAnsiText(), value);
    } else {
        double number;
        if (!GetDOUBLE(number))
            return false;
        // Keeps the cast defined: 2^63 is one past the highest long, and NaN fails the comparison.
        isRead = std::abs(number) < 0x1p63;
        value = isRead ? static_cast<long>(number) : 0;
    }
    // Replaces the error that the failed GetSLONG left.
    fError = isRead ? NoError : NotConverted;
    return isRead;
}

// What GetULONG can't give goes through the long version, so that way ends at 9223372036854775807.
// After a failure, value holds what GetULONG left.
bool VDataValue::GetValue(unsigned long& value) const {
    if (GetULONG(value))
        return true;
    long number;
    const bool isRead = GetValue(number) && number >= 0;
    if (isRead)
        value = number;
    return isRead;
}

// A null value becomes an SLONG if the number fits 32 bits and a CHAR if not, as for 5000000000.
// Existing contents keep their type, even when it is too narrow.
bool VDataValue::SetValue(long value) {
    const bool isShort = fReference || std::in_range<int32_t>(value);
    return (isShort || SetType(VDataType::CHAR)) && SetSLONG(value);
}

bool VDataValue::SetValue(unsigned long value) {
    const bool isShort = fReference || std::in_range<uint32_t>(value);
    return (isShort || SetType(VDataType::CHAR)) && SetULONG(value);
}

// --- Type and contents ---

int VDataValue::GetType() const {
    return fReference ? fReference->GetType() : VDataType::Null;
}

// Null drops the contents. Existing ones are exchanged by the reference, which calls back to
// Create; a null value has nothing to convert and gets new ones.
bool VDataValue::SetType(int type) {
    if (type == VDataType::Null)
        return Clear();
    if (fReference)
        return fReference->SetType(type, this);
    fReference = VDVFactory::Allocate(type, nullptr, this);
    return fReference;
}

// The memory may be shared with other values, as nothing is copied here.
void* VDataValue::GetData() const {
    return fReference ? fReference->GetData() : nullptr;
}

unsigned long VDataValue::GetLength() const {
    return fReference ? fReference->GetLength() : 0;
}

bool VDataValue::SetLength(unsigned long length) {
    return fReference && fReference->SetLength(length);
}

unsigned long VDataValue::GetSize() const {
    return fReference ? fReference->GetSize() : 0;
}

bool VDataValue::SetSize(unsigned long size) {
    return fReference && fReference->SetSize(size);
}

// Writes into the present contents and keeps their type, in contrast to Create. Values that share
// them see the change. Both sides need contents, or nothing happens and the answer is false.
bool VDataValue::CopyInto(const VDataValue& other) {
    return fReference && other.fReference && fReference->CopyInto(*other.fReference);
}

// With a count of 1 nobody else sees the contents, so no copy is needed. DetachReferences forces
// one regardless.
void VDataValue::CopyOnWrite(bool force) {
    if (!fReference || (!force && fReference->GetReferenceCount() <= 1))
        return;
    // Create drops the hold on the old contents and takes over the clone's first one.
    Create(fReference->Clone(nullptr, nullptr), false);
}

int VDataValue::GetColumnType() const {
    return fReference ? fReference->GetColumnType() : 0;
}

bool VDataValue::SetColumnType(int type) {
    if (fReference)
        fReference->SetColumnType(type);
    return fReference;
}

// --- Comparing ---

// Being friends, these aren't exported with their class.

[[gnu::visibility("default")]] bool operator==(const VDataValue& a, const VDataValue& b) {
    // Covers two nulls and shared contents, which are equal without being read, even if their type
    // can't be compared.
    if (a.fReference == b.fReference)
        return true;
    return a.fReference && b.fReference && *a.fReference == *b.fReference;
}

// Null sorts lowest: null < 5 is true, 5 < null is false, and two nulls are not less.
[[gnu::visibility("default")]] bool operator<(const VDataValue& a, const VDataValue& b) {
    if (a.fReference == b.fReference || !b.fReference)
        return false;
    return !a.fReference || *a.fReference < *b.fReference;
}

[[gnu::visibility("default")]] bool operator>(const VDataValue& a, const VDataValue& b) {
    // Shared contents and a null left side can't be greater; a null right side is below whatever
    // the left one holds.
    if (a.fReference == b.fReference || !a.fReference)
        return false;
    return !b.fReference || *a.fReference > *b.fReference;
}
