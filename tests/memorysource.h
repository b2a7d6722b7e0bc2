// A data source for tests: rows in memory, which behave as those of a query do.
#pragma once

#include <algorithm>
#include <vector>

#include "sqlext.h"
#include "vdatasource.h"
#include "vdatatarget.h"

// Keeps rows in memory and tells its targets about them in the steps of a query. AppendRow fills
// it; Open shows the wanted rows to the targets and then stops before the first, so Move has to
// come before a stored row can be read or edited. Changes go into a copy, fEdited, begun by Edit
// or Add, and reach fRows only through Update. Rows count from 1, with places without a row at
// both ends. Targets are called in the middle of methods and may act on the source, so self is
// tested after such calls.
class MemorySource : public VDataSource {
public:
    struct Row {
        std::vector<VDataValue> values;
        uint32_t bookmark = 0;
    };

    struct ColumnInfo {
        const char* name;
        int sqlType = SQL_VARCHAR;
        bool isReadOnly = false;
    };

    explicit MemorySource(std::initializer_list<ColumnInfo> columns) {
        // Takes index 0, so that columns count from 1. The loop adds an element before it reads
        // the size, so the first column sees size 2 and gets index 1.
        fColumns.emplace_back();
        for (const ColumnInfo& info : columns)
            fColumns.emplace_back().Create(new Column(*this, fColumns.size() - 1, info), true);
    }

    // Tells no target. A row needs one value per column, since GetValue looks up values[column -
    // 1].
    void AppendRow(std::vector<VDataValue> values) {
        fRows.push_back({std::move(values), ++fLastBookmark});
    }
    const std::vector<Row>& GetRows() const { return fRows; }

    bool hasBookmarks = true;
    int requests = 0;  // how often targets were asked for their values

    bool GetAutoEdit() const override { return true; }
    // With three rows, 0 is before the first and 4 past the last. An empty source at row 0 is at
    // BOF but not at EOF.
    bool GetBOF() const override { return fCurrentRow < 1; }
    bool GetEOF() const override { return fCurrentRow > CountRows(); }
    bool GetEmpty() const override { return fRows.empty(); }
    bool GetNull() const override { return !GetRow(); }
    bool GetOpened() const override { return fIsOpen; }
    bool GetReadOnly() const override { return false; }
    int32_t GetRowCount(bool) const override { return CountRows(); }
    VDSEditMode GetEditMode() const override { return fEditMode; }
    short GetColumnCount() const override { return fColumns.size() - 1; }
    const VDataColumn& GetColumn(short index) const override {
        return index > 0 && index <= GetColumnCount() ? fColumns[index]
                                                      : VDataColumn::GetNullColumn();
    }
    const VDataColumn& GetColumn(const VString& name) const override {
        return GetColumn(GetColumnIndex(name));
    }
    VArray<VDataError> GetErrorList() const override { return fErrors; }

    VDataValue GetValue(short column, int type = VDataType::Default) const override {
        // During an edit the copy is read, so targets see values not yet written, even those of a
        // new row that fRows doesn't have.
        const Row* row = IsEditing() ? &fEdited : GetRow();
        if (!row || column < 0 || column > GetColumnCount())
            return {};
        if (column == 0)
            return hasBookmarks ? VDataValue(static_cast<long>(row->bookmark)) : VDataValue();
        VDataValue value = row->values[column - 1];
        if (type != VDataType::Default)
            value.SetType(type);
        return value;
    }

    // Values take the type of their column; those that can't are refused.
    bool SetValue(short column, const VDataValue& value) override {
        Guard self(*this);
        // The column is checked before Edit, so that a refused one starts no edit. Edit calls the
        // targets, which may end the edit or the source, so both are tested afterwards.
        if (column < 1 || column > GetColumnCount() || GetColumn(column).GetReadOnly() || !Edit() ||
            !self || !IsEditing())
            return false;
        // Given the column's type first, so that CopyInto converts to it or fails. A failure
        // leaves fEdited as it was.
        VDataValue converted;
        converted.SetType(GetColumn(column).GetNativeType());
        if (!converted.CopyInto(value)) {
            fErrors = VDataError("This is no value for " + GetColumn(column).GetName() + '.');
            return false;
        }
        fEdited.values[column - 1] = converted;
        return SetRowChanged(true);
    }

    bool Open(bool = true, bool sameColumns = false) override {
        if (fIsOpen)
            return false;
        Guard self(*this);
        fIsOpen = true;
        fCurrentRow = 0;
        DataOpen(sameColumns);
        if (self)
            LoadManyRows();
        return true;
    }

    bool Close(bool = true, bool sameColumns = false) override {
        if (!fIsOpen)
            return false;
        // Set before the targets hear of it, so that GetRow has no row for them. GoToRow then
        // drops an edit without writing it.
        fIsOpen = false;
        GoToRow(0);
        return DataClose(sameColumns);
    }

    // Writes what was changed before it leaves the row.
    bool Move(int32_t offset, bool notify, VDSMoveType type, bool) override {
        Guard self(*this);
        if (!fIsOpen || (GetRowChanged() && !Update(true, notify)) || !self)
            return false;
        // Worked out after Update, which may have inserted a row and moved fCurrentRow. With three
        // rows, Absolute 9 ends at 4 and Relative -5 at 0, both without a row.
        GoToRow(std::clamp(FindRow(offset, type), 0, CountRows() + 1));
        const bool isRow = GetRow();
        if (notify)
            DataAvailable(fCurrentRow, VDataAction::Moved,
                          isRow ? VDataReason::None : VDataReason::NoRow, false);
        return isRow;
    }

    bool Edit() override {
        if (IsEditing())
            return true;
        if (!GetRow())
            return false;
        fEdited = *GetRow();
        fEditMode = VDSEditMode::Editing;
        DataAvailable(0, VDataAction::None, VDataReason::EditModeChanged, false);
        return true;
    }

    bool Add(bool = false, bool = false, bool = false) override {
        if (!fIsOpen || IsEditing())
            return false;
        // The bookmark is used up even if the new row is canceled, so a later row doesn't get it
        // again.
        fEdited = {std::vector<VDataValue>(GetColumnCount()), ++fLastBookmark};
        fEditMode = VDSEditMode::Adding;
        DataAvailable(fCurrentRow, VDataAction::Adding, VDataReason::RowAvailable, false);
        return true;
    }

    bool Update(bool = true, bool notify = true) override {
        Guard self(*this);
        // Lets targets hand in what they still hold before the row is written.
        if (GetRowChanged())
            DataRequest(VDataAction::None, VDataReason::None, false);
        if (!self || !IsEditing())
            return false;
        VDataAction action =
            fEditMode == VDSEditMode::Adding ? VDataAction::Inserted : VDataAction::Updated;
        // A new row goes behind the current one and becomes current: at row 1 of 3 it is inserted
        // at index 1 and is row 2. At row 0 it becomes the first.
        if (fEditMode == VDSEditMode::Adding)
            fRows.insert(fRows.begin() + fCurrentRow++, fEdited);
        else
            fRows[fCurrentRow - 1] = fEdited;
        // Ended before targets are told, so that they read the stored row and a Move of theirs
        // doesn't write it again.
        fEditMode = VDSEditMode::None;
        SetRowChanged(false);
        if (notify)
            DataAvailable(fCurrentRow, action, VDataReason::RowAvailable, true);
        if (notify && self)
            DataAvailable(fCurrentRow, VDataAction::Moved, VDataReason::RowAvailable, false);
        return true;
    }

    bool CancelUpdate(bool notify = true) override {
        if (!IsEditing())
            return false;
        fEditMode = VDSEditMode::None;
        SetRowChanged(false);
        if (notify)
            DataAvailable(fCurrentRow, VDataAction::Canceled,
                          GetRow() ? VDataReason::RowAvailable : VDataReason::NoRow, false);
        return true;
    }

    bool Delete(bool = true, bool notify = true) override {
        if (!GetRow() || IsEditing())
            return false;
        Guard self(*this);
        // fCurrentRow stays, so the next row takes the place. After the last of three is deleted,
        // 3 is past the end and the targets are told NoRow.
        fRows.erase(fRows.begin() + fCurrentRow - 1);
        if (notify)
            DataAvailable(fCurrentRow, VDataAction::Deleted, VDataReason::RowAvailable, true);
        if (notify && self)
            DataAvailable(fCurrentRow, VDataAction::Moved,
                          GetRow() ? VDataReason::RowAvailable : VDataReason::NoRow, false);
        return true;
    }

    bool DataRequest(VDataAction action, VDataReason reason, bool touchedOnly) override {
        ++requests;
        return VDataSource::DataRequest(action, reason, touchedOnly);
    }

    // A target that is attached later is told what the others were told before.
    bool AddTarget(VDataTarget* target) override {
        if (!VDataSource::AddTarget(target))
            return false;
        if (!fIsOpen)
            return true;
        VDataOpenEventData opened;
        opened.Source = this;
        opened.Target = target;
        Guard self(*this);
        target->DataOpen(&opened);
        // DataOpen may have destroyed the source or detached the target, which then must not be
        // called again.
        if (!self || !FindTarget(target))
            return true;
        VDataAvailableEventData available;
        available.Source = this;
        available.Target = target;
        available.Row = fCurrentRow;
        available.Reason = GetRow() ? VDataReason::RowAvailable : VDataReason::NoRow;
        return target->DataAvailable(&available);
    }

private:
    struct Column : VDataColumnReference {
        Column(VDataSource& source, short index, const ColumnInfo& info) {
            fDataSource = &source;
            fIndex = index;
            fName = info.name;
            fType = info.sqlType;
            fUnsigned = false;
            fUpdatable = !info.isReadOnly;
        }
    };

    int32_t CountRows() const { return fRows.size(); }
    bool IsEditing() const { return fEditMode != VDSEditMode::None; }

    // Points into fRows, so the result holds only until a row is added or removed.
    const Row* GetRow() const {
        return fIsOpen && !GetBOF() && !GetEOF() ? &fRows[fCurrentRow - 1] : nullptr;
    }

    // Drops an edit without writing it or telling anyone, which is why Move calls Update first.
    void GoToRow(int32_t row) {
        fEditMode = VDSEditMode::None;
        SetRowChanged(false);
        fCurrentRow = row;
    }

    int32_t FindRow(int32_t offset, VDSMoveType type) const {
        switch (type) {
        case VDSMoveType::Next: return fCurrentRow + 1;
        case VDSMoveType::First: return 1;
        case VDSMoveType::Last: return CountRows();
        case VDSMoveType::Previous: return fCurrentRow - 1;
        case VDSMoveType::Absolute: return offset;
        case VDSMoveType::Relative: return fCurrentRow + offset;
        case VDSMoveType::Bookmark: break;
        }
        auto isMarked = [=](const Row& row) { return row.bookmark == uint32_t(offset); };
        // An unknown bookmark gives the row after the last, so that Move ends there and returns
        // false.
        return std::find_if(fRows.begin(), fRows.end(), isMarked) - fRows.begin() + 1;
    }

    void LoadManyRows() {
        Guard self(*this);
        int32_t top, bottom;
        DataAvailable(0, VDataAction::Loaded, VDataReason::LoadBegins, true);
        if (!self || !GetTargetRowExtents(top, bottom))
            return;
        // A bottom of 0 means up to the last row.
        bottom = bottom ? std::min(bottom, CountRows()) : CountRows();
        // Each row is made the current one, so that targets can read it by GetValue. self is
        // tested before GoToRow touches a member.
        for (int32_t row = top; row <= bottom && self; ++row) {
            GoToRow(row);
            DataAvailable(row, VDataAction::Loaded, VDataReason::RowAvailable, true);
        }
        if (!self)
            return;
        GoToRow(0);
        DataAvailable(0, VDataAction::Loaded, VDataReason::LoadEnds, true);
    }

    std::vector<VDataColumn> fColumns;
    std::vector<Row> fRows;
    uint32_t fLastBookmark = 0;
    bool fIsOpen = false;
    VDSEditMode fEditMode = VDSEditMode::None;
    Row fEdited;
    VArray<VDataError> fErrors;
};
