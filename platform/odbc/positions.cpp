#include <algorithm>

#include "odbc/calls.h"
#include "odbc/statement.h"

namespace platform::odbc {

RETCODE Statement::SetPosition(UWORD row, UWORD operation) {
    if (!fCursor)
        return fDiagnostics.Fail("24000", "The statement has no open cursor.");
    if (operation == SQL_ADD)
        return WriteRow(row, SQL_ADD);
    bool isWholeRowset = row == 0 && operation == SQL_REFRESH;
    if ((row == 0 && !isWholeRowset) || row > fCursor->GetRowCount())
        return fDiagnostics.Fail("S1107", "The rowset has no such row.");

    switch (operation) {
    case SQL_POSITION:
        fPieces.End();
        fCurrent = row - 1;
        return SQL_SUCCESS;
    case SQL_REFRESH: return RefreshRows(row);
    case SQL_UPDATE: return WriteRow(row, SQL_UPDATE);
    case SQL_DELETE:
        if (!CanChange(fDiagnostics) || !fTable->Delete(fCursor->GetShown(row - 1), fDiagnostics))
            return SQL_ERROR;
        return NoteChange(row - 1, SQL_ROW_DELETED);
    default: return fDiagnostics.Fail("S1092", "There is no such operation.");
    }
}

bool Statement::CanChange(Diagnostics& diagnostics) {
    if (!fTable || fOptions.concurrency == SQL_CONCUR_READ_ONLY)
        return diagnostics.Fail("S1C00", "The cursor can only be read.");
    return fCursor->LoadValues(diagnostics);
}

// Takes over how a row is after a change of its own.
RETCODE Statement::NoteChange(uint32_t row, UWORD status) {
    fPieces.End();
    if (fStatus)
        fStatus[row] = status;
    if (status == SQL_ROW_DELETED)
        return SQL_SUCCESS;
    if (fTable->ChangedOneRow())
        fCursor->KeepOthers();
    return fCursor->Refresh(row, fDiagnostics) ? SQL_SUCCESS : SQL_SUCCESS_WITH_INFO;
}

RETCODE Statement::RefreshRows(UWORD row) {
    if (!fCursor->LoadValues(fDiagnostics))
        return SQL_ERROR;
    fPieces.End();
    uint32_t first = row ? row - 1 : 0;
    uint32_t end = row ? row : fCursor->GetRowCount();
    RETCODE result = SQL_SUCCESS;
    for (uint32_t i = first; i < end; ++i) {
        if (!fCursor->Refresh(i, fDiagnostics))
            return SQL_ERROR;
        result = std::max(result, ShowRow(i));
    }
    return result;
}

// Updates a row, or adds one, with what the program has in its buffers.
RETCODE Statement::WriteRow(UWORD row, UWORD operation) {
    if (row == 0)
        return fDiagnostics.Fail("S1107", "The row must be one of the buffers'.");
    if (!CanChange(fDiagnostics))
        return SQL_ERROR;

    std::vector<BoundColumn> columns;
    for (const BoundColumn& bound : fBindings.Get(fColumns, fOptions.bindType)) {
        const SDWORD* length = bound.At(row - 1).length;
        if (bound.index == BoundColumn::kBookmark || (length && *length == SQL_IGNORE))
            continue;
        if (!bound.column->isUpdatable)
            return fDiagnostics.Fail("S1C00",
                                     "The column " + bound.column->name + " can't be changed.");
        columns.push_back(bound);
    }

    fInputs = Inputs(columns.size());
    for (const BoundColumn& bound : columns) {
        Target source = bound.At(row - 1);
        if (!fInputs.Add(source.type, bound.column->type, source.buffer,
                         source.length ? *source.length : SQL_NTS, bound.first.buffer,
                         fDiagnostics))
            return SQL_ERROR;
    }
    return Start([this, row, operation, columns]() -> RETCODE {
        std::vector<TableResult::Assignment> values;
        for (size_t i = 0; i < columns.size(); ++i)
            values.emplace_back(columns[i].column, fInputs.GetValues().Get(0, i));
        if (operation == SQL_ADD)
            return fTable->Insert(values, fDiagnostics) ? SQL_SUCCESS : SQL_ERROR;
        if (!fTable->Update(fCursor->GetShown(row - 1), values, fDiagnostics))
            return SQL_ERROR;
        return NoteChange(row - 1, SQL_ROW_UPDATED);
    });
}

bool Statement::ChangeCurrentRow(const SqlText& text, const Rows& parameters,
                                 Diagnostics& diagnostics) {
    if (!fCursor->GetRowCount())
        return diagnostics.Fail("24000", "The cursor is not on a row.");
    if (!CanChange(diagnostics) ||
        !fTable->Change(fCursor->GetShown(fCurrent), text, parameters, diagnostics))
        return false;
    NoteChange(fCurrent, text.deletes ? SQL_ROW_DELETED : SQL_ROW_UPDATED);
    return true;
}

}  // namespace platform::odbc

using namespace platform::odbc;

RETCODE SQLSetPos(HSTMT statement, UWORD row, UWORD operation, UWORD lock) {
    return Call<Statement>(statement, [&](Statement& statement) -> RETCODE {
        if (lock != SQL_LOCK_NO_CHANGE)
            return statement.GetDiagnostics().Fail("S1C00", "Rows can't be locked.");
        return statement.SetPosition(row, operation);
    });
}
