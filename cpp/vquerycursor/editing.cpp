// How cursors over queries edit rows. An edit of the query's own row is one with that of the
// controls beside it (RowTarget). For another row the query goes there and back.

#include <algorithm>

#include "vquerycursor/cursor.h"
#include "vquerycursor/proxy.h"

HRESULT QueryCursor::BeginUpdate(DWORD flags) {
    if (flags != DBUPDATE_EDIT && flags != DBUPDATE_ADD)
        return E_INVALIDARG;
    if (!GetQuery())
        return E_FAIL;
    if (fState->edit.mode != DBEDITMODE_NONE)
        return DB_E_UPDATEINPROGRESS;
    if (GetQuery()->GetReadOnly())
        return E_FAIL;
    const bool isNew = flags == DBUPDATE_ADD;
    fState->edit = {isNew ? DBEDITMODE_ADD : DBEDITMODE_UPDATE, fState->isAsked};
    Notice notice(isNew ? DBEVENT_ROWDATA | DBEVENT_ROWS : DBEVENT_ROWDATA,
                  isNew ? DBREASON_ADDNEW : DBREASON_EDIT);
    const HRESULT result = Announce(notice, [] { return S_OK; });
    if (result != S_OK)
        fState->edit = {};
    return result;
}

HRESULT QueryCursor::GetEditMode(DWORD* mode) {
    return mode ? (*mode = fState->edit.mode, S_OK) : E_INVALIDARG;
}

// --- Values ---

RowState::Change* QueryCursor::FindChange(short column) const {
    const auto found = std::ranges::find(fState->edit.changes, column, &RowState::Change::column);
    return found == fState->edit.changes.end() ? nullptr : &*found;
}

HRESULT QueryCursor::CheckUpdate(const DBCOLUMNID* column) const {
    if (!GetQuery())
        return E_FAIL;
    if (fState->edit.mode == DBEDITMODE_NONE)
        return DB_E_NOUPDATE;
    const short number = column ? GetQueryColumn(*column) : 0;
    return number > 0 && number <= GetQuery()->GetColumnCount() ? S_OK : DB_E_BADCOLUMNID;
}

HRESULT QueryCursor::SetColumn(DBCOLUMNID* column, DBBINDPARAMS* value) {
    if (!value)
        return E_FAIL;
    if (const HRESULT result = CheckUpdate(column); FAILED(result))
        return result;
    Notice notice(DBEVENT_ROWDATA, DBREASON_SETCOLUMN);
    // Sinks can only refuse the update as a whole.
    if (const HRESULT answer = fState->Ask(notice); FAILED(answer))
        return answer;
    const HRESULT result = KeepValue(*column, *value);
    fState->audience.Tell(notice);
    return result;
}

HRESULT QueryCursor::KeepValue(const DBCOLUMNID& column, const DBBINDPARAMS& parameters) {
    VDataValue value;
    HRESULT result = CheckUpdate(&column);  // sinks may have done anything
    if (SUCCEEDED(result))
        result = ClientValue::Read(parameters, value);
    if (FAILED(result))
        return result;
    const short number = GetQueryColumn(column);
    if (GetQuery()->GetColumn(number).GetReadOnly())
        return E_FAIL;
    const VDataValue replaced = IsOwnEdit() ? GetQuery()->GetValue(number) : VDataValue();
    if (IsOwnEdit() && !(EditOwnRow() && fProxy.GetTarget().Type(number, value)))
        return E_FAIL;
    if (RowState::Change* change = FindChange(number))
        change->value = value;
    else
        fState->edit.changes.push_back({number, value, replaced});
    return S_OK;
}

HRESULT QueryCursor::GetColumn(DBCOLUMNID* column, DBBINDPARAMS* value, DWORD* state) {
    if (state)
        *state = 2;
    HRESULT result = CheckUpdate(column);
    if (FAILED(result))
        return result;
    const short number = GetQueryColumn(*column);
    const RowState::Change* const change = FindChange(number);
    const bool isMissing = !change && fState->edit.mode == DBEDITMODE_ADD;
    if (value) {
        result = ClientValue::Write(change && !IsOwnEdit() ? change->value
                                    : isMissing            ? VDataValue()
                                                           : ReadColumn(number),
                                    *value);
        if (isMissing && SUCCEEDED(result))
            value->dwInfo = DBINFO_NEWROW;
    }
    if (state)
        *state = change != nullptr;
    return result;
}

VDataValue QueryCursor::ReadColumn(short column) {
    if (fState->isQuerys)
        return GetQuery()->GetValue(column);
    const Visit visit(*this);
    return visit && GoTo(fState->place) == S_OK ? GetQuery()->GetValue(column) : VDataValue();
}

// --- Writing ---

HRESULT QueryCursor::Update(DBCOLUMNID* bookmarkType, ULONG* bookmarkSize, void** bookmark) {
    if (bookmarkSize)
        *bookmarkSize = 0;
    if (bookmark)
        *bookmark = nullptr;
    if (!GetQuery())
        return E_FAIL;
    if (fState->edit.mode == DBEDITMODE_NONE)
        return DB_E_NOUPDATE;
    if (bookmarkType && !IsBookmarkColumn(*bookmarkType))
        return DB_E_BADCOLUMNID;
    if (IsOwnEdit() && fState->isAsked)
        return S_OK;  // the query will write the row in a moment, before it leaves it
    // Other controls on the row hand over what was typed, as when the query saves it.
    VValidateDataEventData save;
    save.Kind = save.kUpdate;
    const bool isOwn = IsOwnEdit();
    if (!(isOwn ? fProxy.BeginChange(save) : fProxy.SaveEdit()))
        return DB_E_UPDATEFAILED;

    const bool isNew = fState->edit.mode == DBEDITMODE_ADD;
    const bool givesBookmark = bookmarkSize && bookmark;
    const int32_t rowsBefore = isNew && givesBookmark ? GetQuery()->GetRowCount(true) : 0;
    Notice notice(isNew ? DBEVENT_ROWDATA | DBEVENT_OTHERDATA | DBEVENT_ROWS : DBEVENT_ROWDATA,
                  isNew ? DBREASON_INSERTED : DBREASON_MODIFIED,
                  isNew ? VARIANT{} : Notice::Bytes(GetCurrentBookmark()));
    const HRESULT result = Announce(notice, [&] {
        const bool isWritten = isNew         ? AddRow()
                               : IsOwnEdit() ? EditOwnRow() && GetQuery()->Update(true, true)
                                             : WriteOtherRow();
        // What was refused stays, to be corrected or cancelled.
        if (isWritten)
            fState->edit = {};
        return isWritten ? S_OK : DB_E_UPDATEFAILED;
    });
    if (isOwn)
        fProxy.EndChange(save, result == S_OK);
    if (result != S_OK || !givesBookmark || !GetQuery())
        return result;
    Bookmark row = GetCurrentBookmark();
    if (isNew) {
        const Visit visit(*this);
        if (!visit || GetQuery()->GetRowCount(true) <= rowsBefore)
            return S_OK;  // the result doesn't have it
        GoTo({Bookmark::AfterLast}, -1);
        row = fProxy.ToBookmark(fProxy.GetPlace());
    }
    *bookmark = ::CoTaskMemAlloc(Bookmark::kLongest);
    *bookmarkSize = *bookmark ? row.CopyTo(*bookmark) : 0;
    return S_OK;
}

HRESULT QueryCursor::SaveHandedOver() {
    if (fState->isQuerys || fState->edit.mode != DBEDITMODE_UPDATE || !fState->edit.isWhenAsked ||
        fState->edit.changes.empty())
        return S_OK;
    const HRESULT result = Update(nullptr, nullptr, nullptr);
    return result == S_OK || FAILED(result) ? result : DB_E_UPDATEFAILED;
}

// Which may be a new one that the person is adding.
bool QueryCursor::EditOwnRow() {
    if (GetQuery()->GetEditMode() != VDSEditMode::None)
        return true;
    return fState->edit.hasBegunQuerys = GetQuery()->Edit();
}

// Handlers may end the edit meanwhile.
bool QueryCursor::SetValues() {
    return std::ranges::all_of(
        std::vector(fState->edit.changes), [this](const RowState::Change& change) {
            return GetQuery() && fProxy.GetTarget().Type(change.column, change.value);
        });
}

bool QueryCursor::AddRow() {
    const bool isAdded = GetQuery()->Add(false, false, false) && SetValues() && GetQuery() &&
                         GetQuery()->Update(true, true);
    if (!isAdded && GetQuery())
        GetQuery()->CancelUpdate(true);
    return isAdded;
}

// Nobody sees the query there but lists, which have the row, too.
bool QueryCursor::WriteOtherRow() {
    const bool refreshes = GetQuery()->GetAutoRefresh();
    GetQuery()->SetAutoRefresh(false);
    void* home = nullptr;
    GetQuery()->SaveState(home);
    const bool isWritten = GoTo(fState->place) == S_OK && GetQuery() && GetQuery()->Edit() &&
                           SetValues() && GetQuery() && GetQuery()->Update(true, false);
    VQuery* const query = GetQuery();
    if (!query)
        return false;
    if (isWritten)
        query->DataAvailable(query->GetCurrentRow(), VDataAction::Updated,
                             VDataReason::RowAvailable, true);
    else
        query->CancelUpdate(false);
    if (GetQuery())
        query->RestoreState(home, true);
    if (GetQuery())
        query->SetAutoRefresh(refreshes);
    if (GetQuery() && !refreshes)
        query->RefreshTargets(false);
    return isWritten;
}

HRESULT QueryCursor::Cancel() {
    if (fState->edit.mode == DBEDITMODE_NONE)
        return DB_E_NOUPDATE;
    Notice notice(DBEVENT_ROWDATA, DBREASON_CANCELUPDATE);
    return Announce(notice, [this] {
        if (IsOwnEdit() && fState->edit.hasBegunQuerys && !fProxy.HasTypedTargets())
            GetQuery()->CancelUpdate(true);
        else if (IsOwnEdit())
            for (const RowState::Change& change : std::vector(fState->edit.changes))
                if (GetQuery())
                    GetQuery()->SetValue(change.column, change.replaced);
        fState->edit = {};
        return S_OK;
    });
}

// --- Deleting ---

// What was typed is saved first, and clients that hear of it may go to other rows.
HRESULT QueryCursor::Delete() {
    if (!GetQuery() || GetQuery()->GetReadOnly())
        return E_FAIL;
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    const bool isNew = fState->isQuerys && GetQuery()->GetEditMode() == VDSEditMode::Adding;
    const platform::Held<QueryCursor> row = isNew ? this : CopyPlace();
    if (!fProxy.SaveEdit())
        return DB_E_UPDATEFAILED;
    Notice notice(DBEVENT_ROW | DBEVENT_ROWDATA | DBEVENT_ROWS, DBREASON_DELETED,
                  Notice::Bytes(row->GetCurrentBookmark()));
    return Announce(notice, [&] {
        const bool isDeleted = isNew ? GetQuery()->Delete(true, true) : row->DeleteRow();
        return isDeleted ? S_OK : E_FAIL;
    });
}

bool QueryCursor::DeleteRow() {
    RowPlace home = fProxy.GetPlace();
    if (GoTo(fState->place) != S_OK) {
        GoTo(home);
        return false;
    }
    const RowPlace place = fProxy.GetPlace();
    const bool isDeleted = GetQuery() && GetQuery()->Delete(true, true);
    if (!isDeleted) {
        GoTo(home);  // where the controls still are, whatever handlers refuse
        if (GetQuery() && !(fProxy.GetPlace() == home))
            GetQuery()->RefreshTargets(false);  // others have deleted that row
        return false;
    }
    if (home == place)
        return true;
    home.NoteDeletion(place);
    MoveQuery(home);
    return true;
}
