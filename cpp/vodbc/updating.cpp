// How a query writes changed rows to the database.

#include <algorithm>
#include <string_view>

#include "sqlext.h"
#include "vapplication/librarytext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"
#include "vsql.h"

// Whether a text has a time zone behind its time. A conversion would leave it out, and mean another
// moment.
static bool HasTimeZone(std::string_view text) {
    return text.find_first_of("+-", text.find(':')) != text.npos;
}

// As typed by somebody who leaves the century out, and doesn't mean the year 25.
static bool HasShortYear(const VODBCQueryColumnInfo& column, const VDataValue& value) {
    if (column.GetType() != SQL_DATE && column.GetType() != SQL_TIMESTAMP)
        return false;
    const std::string text = value.GetCHAR().GetAnsiText();
    const size_t year = std::min(text.find_first_not_of(" +"), text.size());
    const size_t end = std::min(text.find_first_not_of("0123456789", year), text.size());
    constexpr size_t kShortest = 3;
    return end > year && end - year < kShortest;
}

// What can't be converted stays as it is, and the driver tells what is wrong with it. An empty text
// is what a person leaves of a number or a date that is to go.
static void ConvertFor(const VODBCQueryColumnInfo& column, VDataValue& value) {
    // These are read as texts, but no text has all the digits of a double.
    const int sqlType = column.GetType();
    const bool isNumber = sqlType == SQL_DECIMAL || sqlType == SQL_NUMERIC || sqlType == SQL_BIGINT;
    if (isNumber && value.GetType() == VDataType::CHAR && value.GetCHAR().GetEmpty())
        value.Clear();
    const int type = value.GetType();
    if (type == column.GetNativeType() || type == VDataType::Null ||
        (isNumber && (type == VDataType::DOUBLE || type == VDataType::FLOAT)) ||
        (sqlType == SQL_TIMESTAMP && type == VDataType::CHAR &&
         HasTimeZone(value.GetCHAR().GetAnsiText())) ||
        (type == VDataType::CHAR && HasShortYear(column, value)))
        return;
    if (!column.Convert(value) && value.GetCHAR().GetEmpty())
        value.Clear();
}

VODBCQuery::Changes VODBCQuery::CollectChanges() const {
    const bool isNew = fEdit->IsOfNewRow();
    Changes changes;
    for (const auto& [index, newValue] : fEdit->newValues) {
        VODBCQueryColumnInfo* column = fColumnInfo[index];
        if (!column->GetUpdatable())
            continue;
        VDataValue value = FindValue(*column);
        // What a control gives back as it was shown may have more digits in the database, or
        // characters that the ANSI code page lacks.
        const bool isNull = value.GetType() == VDataType::Null;
        if (!isNew && newValue && (isNull || value.GetType() == VDataType::CHAR)) {
            const VDataValue stored = FindStoredValue(*column);
            if (isNull == (stored.GetType() == VDataType::Null) &&
                value.GetCHAR() == stored.GetCHAR())
                continue;
        }
        ConvertFor(*column, value);
        if (isNew && value.GetType() == VDataType::Null)
            continue;  // the database may know a better value
        changes.push_back({column, value, {}});
    }
    return changes;
}

bool VODBCQuery::WriteChanges() {
    const bool isNew = fEdit->IsOfNewRow();
    Changes changes = CollectChanges();
    if (!isNew && changes.empty())
        return true;
    if (isNew)
        CountFromStart();
    for (const Change& change : changes) {
        if (change.value.GetType() != VDataType::CHAR)
            continue;
        if (HasShortYear(*change.column, change.value))
            return Refuse(GetLibraryText(kNoDateText, change.value.GetCHAR()));
        if (!CanSend(change.value.GetCHAR())) {
            NoteFailure(SQL_ERROR, 0);
            return false;
        }
    }
    // A row that the cursor adds is in the result at once; one that a statement adds may not be.
    const VQueryUpdatePolicy policy = isNew ? VQueryUpdatePolicy::Automatic : fUpdatePolicy;
    const bool byCursor = ChooseUpdatePolicy(policy) == VQueryUpdatePolicy::Cursor;
    if (!(byCursor ? WriteByCursor(changes) : WriteByStatement(changes)))
        return false;
    if (isNew && !IsForwardOnly()) {
        fRows->isOld = true;
        fRows->last = -1;
        fRows->isAfter = fRows->isAfter && !fRows->isBefore;
    }
    return true;
}

// --- By the cursor ---

// The driver takes new values from bound memory. Binding other memory for the call leaves alone
// what shows the rows, and where the driver is told to wait for a value it may have any length.
bool VODBCQuery::WriteByCursor(Changes& changes) {
    const bool isNew = fEdit->IsOfNewRow();
    const auto row = static_cast<UWORD>(isNew ? 1 : fRows->index + 1);
    if (!isNew && !PositionCursor(fRows->index))
        return false;
    fDriver->SQLFreeStmt(fStatement, SQL_UNBIND);
    for (Change& change : changes) {
        const bool isNull = change.value.GetType() == VDataType::Null;
        const auto length = static_cast<SDWORD>(change.value.GetLength());
        change.lengths.assign(row, isNull ? SQL_NULL_DATA : SQL_LEN_DATA_AT_EXEC(length));
        fDriver->SQLBindCol(fStatement, UWORD(change.column->GetIndex()),
                            SWORD(isNull ? SQL_C_CHAR : change.value.GetType()), &change,
                            sizeof change, change.lengths.data());
    }
    const auto& set = fDriver->SQLSetPos;
    const short result = set(fStatement, row, isNew ? SQL_ADD : SQL_UPDATE, SQL_LOCK_NO_CHANGE);
    const bool isWritten = result == SQL_NEED_DATA ? SendValues() : Check(result, set.GetNumber());
    if (!isWritten)
        fDriver->SQLCancel(fStatement);
    fDriver->SQLFreeStmt(fStatement, SQL_UNBIND);
    for (const VODBCQueryColumnInfo* column : fColumnInfo)
        if (column->GetBound())
            BindToDriver(*column);
    return isWritten;
}

bool VODBCQuery::SendValues() {
    for (;;) {
        void* awaited = nullptr;
        const short result = fDriver->SQLParamData(fStatement, &awaited);
        if (result != SQL_NEED_DATA)
            return Check(result, fDriver->SQLParamData.GetNumber());
        if (!SendValue(static_cast<Change*>(awaited)->value))
            return false;
    }
}

bool VODBCQuery::SendValue(const VDataValue& value) {
    auto* rest = static_cast<char*>(value.GetData());
    char* const end = rest + value.GetLength();
    do {
        const auto length = static_cast<SDWORD>(std::min<long>(end - rest, GetPieceSize()));
        if (!Call(fDriver->SQLPutData, fStatement, static_cast<void*>(rest), length))
            return false;
        rest += length;
    } while (rest < end);
    return true;
}

// --- By statements ---

bool VODBCQuery::WriteByStatement(const Changes& changes) {
    VString names(""), markers(""), assignments("");
    const char* separator = "";
    for (const Change& change : changes) {
        const VString name = VSQLQuoteName(change.column->GetName());
        names += separator + name;
        markers += VString(separator) + "?";
        assignments += separator + name + "=?";
        separator = ",";
    }
    const VString table = GetTableText();
    if (fEdit->mode == VDSEditMode::Editing)
        return PerformCursorUpdate("update " + table + " set " + assignments, changes);
    return RunStatement("insert into " + table +
                            (changes.empty() ? VString(" default values")
                                             : "( " + names + ") values(" + markers + ")"),
                        changes);
}

// Changes the current row.
bool VODBCQuery::PerformCursorUpdate(const VString& sql, const Changes& changes) {
    return PositionCursor(fRows->index) &&
           RunStatement(sql + " where current of " + VSQLNameText(ReadCursorName()), changes);
}

bool VODBCQuery::RunStatement(const VString& sql, const Changes& values) {
    VODBCQuery statement(nullptr);
    statement.Create(fGivenTransaction);
    statement.SetQueryTimeout(GetQueryTimeout());
    for (size_t i = 0; i < values.size(); ++i)
        statement.SetParameter(static_cast<short>(i + 1), values[i].value,
                               values[i].column->GetType(), VQueryParameterType::Input, 0);
    if (statement.Execute(sql))
        return true;
    fErrors = statement.fErrors;
    long function;
    const long returnCode = fErrors.GetCode(&function);
    NoteFailure(static_cast<short>(returnCode), static_cast<int>(function));
    return false;
}

// --- Deleting ---

bool VODBCQuery::Delete(bool events, bool notify) {
    Operation operation(this);
    const bool isEditing = fEdit->IsOn();
    Announcement change(*this, VValidateDataEventData::kDelete, fCurrentRow);
    // What only the controls of others knew of goes with the row. Until then the query stays there:
    // where somebody has deleted the row, the next one would go.
    if (change && !isEditing && fEdit->IsOn()) {
        LeaveRow();
        NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    }
    return change && change.SetDone(DoDelete(operation, events, notify));
}

bool VODBCQuery::DoDelete(Operation& operation, bool events, bool notify) {
    if (!PrepareForFetch(false) || !fPutAside.empty())
        return false;
    if (fEdit->IsOn())
        return Refuse(GetLibraryText(kRowIsEditedText));
    if (fConcurrencyLevel == VQueryConcurrencyLevel::ReadOnly)
        return RefuseChange();
    CountFromStart();
    fWrittenRow = 0;
    const SourceRow row{fCurrentRow, GetBookmark()};
    const VDataColumn column = fColumns[0];  // has no source any more once the result is closed
    VValidateDataEventData data;
    data.Kind = data.kDelete;
    const bool isTaken = events && CallEvent(ValidateDataEvent, &data);
    if (!fRows->IsOnRow())
        return false;
    const VQueryUpdatePolicy policy = ChooseUpdatePolicy(fUpdatePolicy);
    if (policy == VQueryUpdatePolicy::Application) {
        const bool isDone = isTaken && data.Handled;
        if (isDone && (fAutoRefresh || notify))  // only the database knows what became of the row
            ShowAgain(true);
        return isDone;
    }
    if (isTaken && (data.Cancel || !data.Perform))
        return false;
    if (fRows->isRowDeleted || fRows->GetStatus() == SQL_ROW_DELETED) {
        if (notify)
            ShowAgain(true);  // lists may still have it
        return true;
    }

    // While a person was asked, the query may have been refreshed or opened again, and stand on
    // another row.
    CountFromStart();
    if (!column.GetDataSource() || !(row == SourceRow{fCurrentRow, GetBookmark()}))
        return Refuse(GetLibraryText(kRowGoneText));
    const bool isDeleted =
        policy == VQueryUpdatePolicy::Cursor
            ? Call(fDriver->SQLSetPos, fStatement, static_cast<UWORD>(fRows->index + 1), SQL_DELETE,
                   SQL_LOCK_NO_CHANGE)
            : PerformCursorUpdate("delete from " + GetTableText(), {});
    if (!isDeleted)
        return false;
    LeaveRow();
    fRows->GetStatus() = SQL_ROW_DELETED;
    if (fDriverPacksRows && !IsForwardOnly()) {
        fRows->isRowDeleted = fRows->isOld = true;
        if (fRows->last > 0)
            --fRows->last;
    }
    operation.Unlock();

    TellCursors(data.kDelete, fRows->isRowDeleted ? row.bookmark : 0);
    if (notify)
        NotifyTargets(fCurrentRow, VDataAction::Deleted, VDataReason::RowAvailable, true);
    fListedRows -= fRows->isRowDeleted && fListedRows > 0;
    if (notify && fRows->isRowDeleted && !fAutoRefresh) {
        if (HasWindows() || fListedRows < 0)
            LoadColumnTargets();
        else
            NotifyTargets(0, VDataAction::Deleted, VDataReason::RowsRenumbered, true);
    }
    if (fAutoRefresh)
        return ShowAgain(true), true;
    const auto goTo = [this](int32_t row, VDSMoveType type) {
        Operation move(this);
        return DoMove(move, &VODBCQuery::MoveBy, row, true, type, false);
    };
    const size_t failures = fFailures.size();
    if (notify && !goTo(fCurrentRow, VDSMoveType::Absolute))
        goTo(0, VDSMoveType::Last);
    ForgetMissingRows(failures);
    if (notify && events)
        CallEvent(MoveCursorEvent);  // details of the row that is gone would stay otherwise
    return true;
}
