// How a query reads the values of its current row.

#include <string>

#include "sqlext.h"
#include "vdatavalue/character.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

// Memory that was bound since, or is too small, doesn't have the whole value. In a row with an
// error nobody knows which values are right.
bool VODBCQuery::IsFetched(const VODBCQueryColumnInfo& column) const {
    const bool mayLackFraction = fRows->hasWarnings && column.IsWholeNumber();
    return column.GetBound() && fRetrieveData && column.fetchesBefore < fFetches &&
           fRows->GetStatus() != SQL_ROW_ERROR && !mayLackFraction && !column.IsCut(fRows->index);
}

VDataValue VODBCQuery::GetValue(short column, int type) const {
    Operation operation(this);
    VODBCQueryColumnInfo* info = PrepareForFetch(true) ? FindColumn(column) : nullptr;
    VDataValue value = info ? FindValue(*info) : VDataValue();
    const bool isOwnType = type == VDataType::Default || type == VDataType::Null;
    if (!isOwnType && value.GetType() != VDataType::Null)
        value.SetType(type);
    return value;
}

VDataValue VODBCQuery::FindValue(VODBCQueryColumnInfo& column) const {
    const auto found = fEdit->newValues.find(column.GetIndex());
    if (found == fEdit->newValues.end())
        return fEdit->IsOfNewRow() && column.GetIndex() ? VDataValue() : FindStoredValue(column);
    return found->second ? *found->second
                         : column.GetBoundValue(fEdit->IsOfNewRow() ? fRowsetSize : fRows->index);
}

VDataValue VODBCQuery::FindStoredValue(VODBCQueryColumnInfo& column) const {
    if (!fRows->HasValues())
        return {};
    if (IsFetched(column))
        return column.GetBoundValue(fRows->index);
    if (!column.isRead) {
        column.readValue = ReadValue(column);
        column.readValue.SetColumnType(column.GetType());
        column.isRead = true;
    }
    return column.readValue;
}

VDataValue VODBCQuery::ReadValue(const VODBCQueryColumnInfo& column) const {
    // Where the program has read pieces itself, the driver would go on behind them.
    if (std::exchange(fIsReadRaw, false))
        fPositionedIndex = -1;
    if (!PositionCursor(fRows->index))
        return {};
    // As it will be read from now on, so that it looks the same to targets that come late.
    const bool isText = column.GetBound() && column.GetValueType() == VDataType::CHAR;
    const int type = isText ? VDataType::CHAR : column.GetNativeType();
    if (type == VDataType::CHAR || type == VDataType::BINARY)
        return ReadBytes(column, type);
    VDataValue value;
    int32_t length = 0;
    if (!value.SetType(type))
        return {};
    const auto& read = fDriver->SQLGetData;
    const short result = read(fStatement, UWORD(column.GetIndex()), SWORD(type), value.GetData(),
                              static_cast<SDWORD>(value.GetSize()), &length);
    // A number that the column's type doesn't hold, or a date that is none, is still a text.
    if (result == SQL_ERROR || result == SQL_SUCCESS_WITH_INFO)
        return ReadBytes(column, VDataType::CHAR);
    return CheckRead(result, read.GetNumber()) && length != SQL_NULL_DATA ? value : VDataValue();
}

// A text or bytes of any length, in pieces.
VDataValue VODBCQuery::ReadBytes(const VODBCQueryColumnInfo& column, int type) const {
    // Texts are read as bytes, too: without a terminator in each piece any maximum length will do.
    const bool isTerminated = type == VDataType::CHAR && !column.IsText();
    const auto pieceType = static_cast<SWORD>(isTerminated ? VDataType::CHAR : VDataType::BINARY);
    const auto size = static_cast<SDWORD>(GetPieceSize());

    char piece[kLongestPiece];
    std::string bytes;
    const auto& read = fDriver->SQLGetData;
    for (short result = SQL_SUCCESS_WITH_INFO; result == SQL_SUCCESS_WITH_INFO;) {
        int32_t length = SQL_NULL_DATA;
        result = read(fStatement, UWORD(column.GetIndex()), pieceType, piece, size, &length);
        if (result == SQL_NO_DATA_FOUND)
            break;
        // That a piece isn't all is no news.
        if (result != SQL_SUCCESS_WITH_INFO && !CheckRead(result, read.GetNumber()))
            return {};
        if (length == SQL_NULL_DATA)
            return {};
        const bool isLast = length >= 0 && length <= size;
        const size_t received = isTerminated ? strnlen(piece, size) : isLast ? length : size;
        bytes.append(piece, received);
        if (!received)
            break;
    }
    if (type == VDataType::CHAR) {
        VDVMarkZeros(bytes);
        return VString(bytes.c_str());
    }
    return VBuffer(bytes.size(), bytes.data());
}

bool VODBCQuery::GetRawData(short column, int type, void* buffer, int32_t size,
                            int32_t* length) const {
    Operation operation(this);
    if (!buffer || !PrepareForFetch(false) || !FindColumn(column) || !fRows->IsOnRow() ||
        !PositionCursor(fRows->index))
        return false;
    fIsReadRaw = true;
    int32_t ownLength;
    return Call(fDriver->SQLGetData, fStatement, UWORD(column), SWORD(type), buffer, size,
                length ? length : &ownLength);
}

// Lists and cursors know their rows by it, whether or not the program uses bookmarks.
uint32_t VODBCQuery::GetBookmark() const {
    Operation operation(this);
    const bool isThere = PrepareForFetch(true) && (fOwnsStatement || fUseBookmarks) &&
                         fODBCTransaction->GetSupportsBookmarks();
    return isThere ? static_cast<uint32_t>(FindValue(*fColumnInfo[0]).GetBOOKMARK()) : 0;
}
