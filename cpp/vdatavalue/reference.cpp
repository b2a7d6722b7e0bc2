/*
 * Defines what the contents of a VDataValue do by default: link their holders, change type,
 * compare and refuse conversions. Linked values hang in fHolds by their own nodes, so
 * DetachReferences can reach those that share the object and give them copies. Comparing promotes
 * both types, picks a common one and reads both sides by the getter for it. Classes such as
 * VDVNumberRef override the getters and setters that they support.
 */
#include "vdatavaluereference.h"

// A value is linked once, however many holds it takes.
long VDataValueReference::Reference(VDataValue* value) {
    // A null value makes a hold that is in no list.
    if (value && !IsLinked(*value))
        VLListSuffix(&fHolds, &value->fHold);
    return Reference();
}

// Unlinks first, as the object may be gone after the plain Unreference(). The link goes at the
// first call, however many holds the value took.
long VDataValueReference::Unreference(VDataValue* value) {
    if (value && IsLinked(*value))
        VLListDelete(&fHolds, &value->fHold);
    return Unreference();
}

// The first node has no prev, hence the test of head. A prev says only that the node is in some
// list, so a value must leave one object before it links to another; VDataValue::Create clears
// first and so keeps to this.
bool VDataValueReference::IsLinked(const VDataValue& value) const {
    return fHolds.head == &value.fHold || value.fHold.prev;
}

// Replaces the object of one value only; others that share it keep the old type.
bool VDataValueReference::SetType(int type, VDataValue* value) {
    Report(value, VDataValue::NoError);
    if (type == GetType())
        return true;
    // Without a value there is nobody to hand a new object to.
    if (!value)
        return false;
    VDataValueReference* changed = VDVFactory::Allocate(type, this);
    if (!changed)
        return Report(value, VDataValue::NotConverted);
    // Create drops the value's hold on this object, which may end it, so no member may be used
    // afterwards. The false hands over the new object's first hold.
    return value->Create(changed, false);
}

bool VDataValueReference::SetSize(int) {
    return false;
}

// Refuses to bind memory; VDVNumberRef overrides this.
bool VDataValueReference::SetData(void*, bool) {
    return false;
}

// Gives the linked values copies of their own, except keep; a null keep detaches all of them.
bool VDataValueReference::DetachReferences(VDataValue* keep) {
    for (vllist_node* node = fHolds.head; node;) {
        VDataValue* value = static_cast<VDataValue::Hold*>(node)->value;
        // Taken before the copy, since CopyOnWrite unlinks this node.
        node = node->next;
        // Forced, because with a count of 1 CopyOnWrite would otherwise leave the value here.
        if (value != keep)
            value->CopyOnWrite(true);
    }
    return true;
}

// --- Comparing ---

int VDataValueReference::GetPromotedType() const {
    // SLONG holds the smaller whole types and DOUBLE holds FLOAT without loss, so only the wide
    // types are left to compare.
    switch (GetType()) {
    case VDataType::SSHORT:
    case VDataType::USHORT:
    case VDataType::STINYINT:
    case VDataType::UTINYINT:
    case VDataType::BIT: return VDataType::SLONG;
    case VDataType::FLOAT: return VDataType::DOUBLE;
    default: return GetType();
    }
}

namespace {

// Knows promoted types only: an SSHORT would be no number here.
bool IsNumber(int type) {
    return type == VDataType::SLONG || type == VDataType::ULONG || type == VDataType::DOUBLE;
}

int CommonType(int a, int b) {
    if (a == b)
        return a;
    // SLONG with ULONG ends up here too. A double holds 32-bit numbers exactly, so -1 stays below
    // 4294967295.
    if (IsNumber(a) && IsNumber(b))
        return VDataType::DOUBLE;
    // A number and a text are compared as texts, so an SLONG of 5 counts as "5" but a DOUBLE of 5
    // as "5.000000".
    const bool hasText = a == VDataType::CHAR || b == VDataType::CHAR;
    return hasText && (IsNumber(a) || IsNumber(b)) ? VDataType::CHAR : VDataType::Null;
}

// The getters' answers are ignored: a side that can't be read counts as what its getter left, such
// as 0. The null pointers keep the errors of the values out of it.
template <class T, class Compare>
bool CompareAs(bool (VDataValueReference::*get)(T&, VDataValue*) const,
               const VDataValueReference& a, const VDataValueReference& b, Compare compare) {
    T left{}, right{};
    (a.*get)(left, nullptr);
    (b.*get)(right, nullptr);
    return compare(left, right);
}

// Reads both as their common type; false when they have none.
template <class Compare>
bool CompareValues(const VDataValueReference& a, const VDataValueReference& b, Compare compare) {
    switch (CommonType(a.GetPromotedType(), b.GetPromotedType())) {
    case VDataType::SLONG: return CompareAs(&VDataValueReference::GetSLONG, a, b, compare);
    case VDataType::ULONG: return CompareAs(&VDataValueReference::GetULONG, a, b, compare);
    case VDataType::DOUBLE: return CompareAs(&VDataValueReference::GetDOUBLE, a, b, compare);
    case VDataType::CHAR: return CompareAs(&VDataValueReference::GetCHAR, a, b, compare);
    // Two equal types without a branch, such as two DATEs, get here as well.
    default: return false;
    }
}

}  // namespace

bool VDataValueReference::operator==(const VDataValueReference& other) const {
    return CompareValues(*this, other, [](auto& a, auto& b) { return a == b; });
}

bool VDataValueReference::operator<(const VDataValueReference& other) const {
    return CompareValues(*this, other, [](auto& a, auto& b) { return a < b; });
}

// Compared on its own, not as the opposite of another operator: without a common type, or with
// NaN, this is false just like == and <.
bool VDataValueReference::operator<=(const VDataValueReference& other) const {
    return CompareValues(*this, other, [](auto& a, auto& b) { return a <= b; });
}

// --- Conversions that a class doesn't define ---

template <class T>
static bool GetNothing(T& result) {
    // Callers that ignore the answer still get a defined result.
    result = T{};
    return false;
}

// The error reported is NoError, so only the false answer shows that the conversion is missing. A
// setter leaves the contents as they are.
#define VDATA_NO_ACCESS(Type, Value, Argument)                                                     \
    bool VDataValueReference::Get##Type(Value& result, VDataValue* value) const {                  \
        Report(value, VDataValue::NoError);                                                        \
        return GetNothing(result);                                                                 \
    }                                                                                              \
    bool VDataValueReference::Set##Type(Argument, VDataValue* value) {                             \
        Report(value, VDataValue::NoError);                                                        \
        return false;                                                                              \
    }

VDATA_NO_ACCESS(DATE, DATE_STRUCT, const DATE_STRUCT&)
VDATA_NO_ACCESS(TIME, TIME_STRUCT, const TIME_STRUCT&)
VDATA_NO_ACCESS(TIMESTAMP, TIMESTAMP_STRUCT, const TIMESTAMP_STRUCT&)
VDATA_NO_ACCESS(CHAR, VString, const VString&)
VDATA_NO_ACCESS(SSHORT, short, short)
VDATA_NO_ACCESS(USHORT, unsigned short, unsigned short)
VDATA_NO_ACCESS(SLONG, long, long)
VDATA_NO_ACCESS(ULONG, unsigned long, unsigned long)
VDATA_NO_ACCESS(FLOAT, float, float)
VDATA_NO_ACCESS(DOUBLE, double, double)
VDATA_NO_ACCESS(STINYINT, signed char, signed char)
VDATA_NO_ACCESS(UTINYINT, unsigned char, unsigned char)
VDATA_NO_ACCESS(BINARY, VBuffer, const VBuffer&)

// Two types that are others by another name.

bool VDataValueReference::GetBIT(unsigned char& result, VDataValue* value) const {
    // This calls the virtual getter, so a class that defines UTINYINT has BIT as well.
    return GetUTINYINT(result, value);
}

bool VDataValueReference::SetBIT(unsigned char number, VDataValue* value) {
    return SetUTINYINT(number, value);
}

bool VDataValueReference::GetBOOKMARK(unsigned long& result, VDataValue* value) const {
    // Follows GetULONG, and with it the 32-bit limit in VDVNumberRef.
    return GetULONG(result, value);
}

bool VDataValueReference::SetBOOKMARK(unsigned long number, VDataValue* value) {
    return SetULONG(number, value);
}
