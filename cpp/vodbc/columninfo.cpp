#include "vodbc/columninfo.h"

#include <algorithm>
#include <new>
#include <utility>

#include "sqlext.h"
#include "vdatavalue/character.h"

// --- Description ---

VODBCQueryColumnInfo::VODBCQueryColumnInfo(VDataSource* source) {
    fDataSource = source;
    fIndex = 0;
    fName = fLabel = "Bookmark";
    fType = SQL_INTEGER;
    fPrecision = fDisplaySize = 10;
    fLength = sizeof(UDWORD);
    fNullable = fUpdatable = 0;
    fCaseSensitive = false;
    fTable = fOwner = fQualifier = "";
}

VODBCQueryColumnInfo::VODBCQueryColumnInfo(VDataSource* source, const VODBCDriver& driver,
                                           void* statement, short index) {
    auto text = [&](UWORD attribute) -> VString {
        char value[257] = "";
        driver.SQLColAttributes(statement, index, attribute, value, sizeof value, nullptr, nullptr);
        return value;
    };
    auto number = [&](UWORD attribute) {
        SDWORD value = 0;
        driver.SQLColAttributes(statement, index, attribute, nullptr, 0, nullptr, &value);
        return value;
    };
    // Some drivers write the separator even where there is nothing to separate.
    auto name = [&](UWORD attribute) {
        VString name = text(attribute);
        while (name[0] == '.')
            name.Chop(1);
        return name;
    };
    unsigned char itsName[257] = "";
    SWORD type = 0;
    UDWORD precision = 0;
    driver.SQLDescribeCol(statement, index, itsName, sizeof itsName, nullptr, &type, &precision,
                          &fScale, &fNullable);
    fDataSource = source;
    fIndex = index;
    fName = reinterpret_cast<const char*>(itsName);
    fLabel = text(SQL_COLUMN_LABEL);
    fType = type;
    fPrecision = precision;
    fUpdatable = static_cast<short>(number(SQL_COLUMN_UPDATABLE));
    fIsNumbering = number(SQL_COLUMN_AUTO_INCREMENT);
    fCaseSensitive = number(SQL_COLUMN_CASE_SENSITIVE);
    fLength = number(SQL_COLUMN_LENGTH);
    fUnsigned = number(SQL_COLUMN_UNSIGNED);
    fDisplaySize = number(SQL_COLUMN_DISPLAY_SIZE);
    fTable = name(SQL_COLUMN_TABLE_NAME);
    fOwner = name(SQL_COLUMN_OWNER_NAME);
    fQualifier = text(SQL_COLUMN_QUALIFIER_NAME);
}

void VODBCQueryColumnInfo::Forget() {
    LeaveRow();
    Unbind();
    fDataSource = nullptr;
}

// --- Bound memory ---

namespace {

// Programs may still use the numbers of ODBC 1.
int ModernTypeOf(int valueType) {
    switch (valueType) {
    case SQL_C_LONG: return VDataType::SLONG;
    case SQL_C_SHORT: return VDataType::SSHORT;
    case SQL_C_TINYINT: return VDataType::STINYINT;
    default: return valueType;
    }
}

template <class T>
T* MakeMemory(std::unique_ptr<T[]>& own, size_t count) {
    own.reset(count <= INT32_MAX ? new (std::nothrow) T[count]() : nullptr);
    return own.get();
}

}  // namespace

// Values read texts with a leading zero as octal numbers, but people don't write these.
bool VODBCQueryColumnInfo::Convert(VDataValue& value) const {
    const int type = GetType();
    const bool isWhole = type == SQL_INTEGER || type == SQL_SMALLINT || type == SQL_TINYINT;
    VDataValue converted;
    converted.SetType(GetNativeType());
    const bool isTyped = isWhole && value.GetType() == VDataType::CHAR &&
                         converted.SetCHAR(value.GetCHAR()) &&
                         converted.GetErrorCode() == VDataValue::NoError;
    const bool isConverted = isTyped || converted.CopyInto(value);
    if (isConverted)
        value = converted;
    return isConverted;
}

bool VODBCQueryColumnInfo::IsText() const {
    return fType == SQL_CHAR || fType == SQL_VARCHAR || fType == SQL_LONGVARCHAR;
}

bool VODBCQueryColumnInfo::IsLong() const {
    return fType == SQL_LONGVARCHAR || fType == SQL_LONGVARBINARY;
}

// The size of an element; 0 when the column can't be bound.
int32_t VODBCQueryColumnInfo::ChooseSize(int32_t wanted, const Limits& limits) const {
    if (fValueType != VDataType::CHAR && fValueType != VDataType::BINARY)
        return fBoundReference->GetSize();
    if (wanted)
        return wanted;
    if (IsLong())
        return limits.size ? std::min(limits.size, limits.longSize) : limits.longSize;
    // Some databases take longer texts than they were told, and what is cut must be read again.
    constexpr uint32_t kLeast = 64;
    const int32_t size = fValueType != VDataType::CHAR ? fLength
                         : IsText()                    ? std::max(fDisplaySize, fLength) + 1
                                                       : fDisplaySize + 1;
    return std::max<int32_t>(size, limits.size ? std::min(limits.size, kLeast) : kLeast);
}

bool VODBCQueryColumnInfo::Bind(int valueType, int32_t rows, int32_t size, void* buffer,
                                int32_t* lengths, const Limits& limits) {
    Unbind();
    const bool isDefault = valueType == VDataType::Default || valueType == VDataType::Null;
    fValueType = !isDefault    ? ModernTypeOf(valueType)
                 : fIndex == 0 ? VDataType::BOOKMARK
                               : GetNativeType();
    if (fIndex == 0 && fValueType != VDataType::BOOKMARK)
        return false;
    fBoundReference = VDVFactory::Allocate(fValueType);
    if (!fBoundReference)
        return false;
    fBoundReference->SetColumnType(fType);
    fBoundValue.Create(fBoundReference, false);

    fSize = ChooseSize(size, limits);
    const size_t elements = size_t(rows) + 1;
    fBuffer = buffer ? static_cast<char*>(buffer) : MakeMemory(fOwnBuffer, elements * fSize);
    fLengths = lengths ? lengths : MakeMemory(fOwnLengths, elements);
    fBound = fSize > 0 && (!limits.size || uint32_t(fSize) <= limits.size) && fBuffer && fLengths;
    if (!fBound)
        Unbind();
    return fBound;
}

void VODBCQueryColumnInfo::Unbind() {
    ReleaseBoundValue();
    fBoundValue.Clear();
    fBoundReference = nullptr;
    fBuffer = nullptr;
    fLengths = nullptr;
    fOwnBuffer.reset();
    fOwnLengths.reset();
    fBound = isBoundToRead = false;
}

bool VODBCQueryColumnInfo::IsCut(int32_t row) const {
    const int32_t length = fLengths[row];
    return fValueType == VDataType::CHAR
               ? length >= fSize || length == SQL_NO_TOTAL
               : fValueType == VDataType::BINARY && (length > fSize || length == SQL_NO_TOTAL);
}

void VODBCQueryColumnInfo::PointTo(int32_t row) {
    ReleaseBoundValue();
    fBoundRow = row;
    fBoundReference->SetData(fBuffer + size_t(row) * fSize, false);
    const int32_t length = fLengths[row];
    if (fValueType == VDataType::CHAR && fOwnBuffer && length > 0 && length < fSize)
        VDVMarkZeros({fBuffer + size_t(row) * fSize, size_t(length)});
    const bool isShorter = fValueType == VDataType::BINARY && length >= 0 && length < fSize;
    fBoundReference->SetSize(isShorter ? length : fSize);
}

VDataValue VODBCQueryColumnInfo::GetBoundValue(int32_t row) {
    if (fLengths[row] == SQL_NULL_DATA)
        return {};
    if (fBoundRow != row)
        PointTo(row);
    return fBoundValue;
}

void VODBCQueryColumnInfo::SetBoundValue(int32_t row, const VDataValue& value) {
    fLengths[row] = fSize;
    PointTo(row);
    const bool isSet = fBoundValue.CopyInto(value);
    fLengths[row] = isSet ? static_cast<int32_t>(fBoundValue.GetLength()) : SQL_NULL_DATA;
}

void VODBCQueryColumnInfo::ReleaseBoundValue() {
    if (fBoundRow >= 0)
        fBoundReference->DetachReferences(&fBoundValue);
    fBoundRow = -1;
}

void VODBCQueryColumnInfo::LeaveRow() {
    ReleaseBoundValue();
    if (std::exchange(isRead, false))
        readValue.Clear();
}
