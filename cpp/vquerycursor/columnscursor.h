// Cursors over the columns of another cursor: a row for each, which can only be read.
#pragma once

#include <memory>

#include "vquerycursor/cursor.h"

class ColumnsCursor : public Cursor {
public:
    // Before the first row.
    explicit ColumnsCursor(Cursor& source);

    int32_t GetRowCount() const { return static_cast<int32_t>(fRows.size()); }

    Audience& GetAudience() override { return fAudience; }
    std::vector<Column> ListColumns() const override;

    HRESULT GetNextRows(LARGE_INTEGER skip, DBFETCHROWS* fetch) override;
    HRESULT Requery() override { return S_OK; }

    HRESULT Move(ULONG bookmarkSize, void* bookmark, LARGE_INTEGER offset,
                 DBFETCHROWS* fetch) override;
    HRESULT GetBookmark(DBCOLUMNID* type, ULONG capacity, ULONG* size, void* bookmark) override;
    HRESULT Clone(DWORD flags, REFIID iid, IUnknown** clone) override;

    HRESULT Scroll(ULONG numerator, ULONG denominator, DBFETCHROWS* fetch) override;
    HRESULT GetApproximatePosition(ULONG bookmarkSize, void* bookmark, ULONG* numerator,
                                   ULONG* denominator) override;
    HRESULT GetApproximateCount(LARGE_INTEGER* count, DWORD* fullyPopulated) override;

    HRESULT FindByValues(ULONG bookmarkSize, void* bookmark, DWORD findFlags, ULONG valueCount,
                         DBCOLUMNID* columns, VARIANT* values, DWORD* seekFlags,
                         DBFETCHROWS* fetch) override;

    HRESULT BeginUpdate(DWORD flags) override;
    HRESULT SetColumn(DBCOLUMNID*, DBBINDPARAMS*) override { return DB_E_NOUPDATE; }
    HRESULT GetColumn(DBCOLUMNID*, DBBINDPARAMS*, DWORD*) override { return DB_E_NOUPDATE; }
    HRESULT GetEditMode(DWORD* mode) override;
    HRESULT Update(DBCOLUMNID*, ULONG*, void**) override { return DB_E_NOUPDATE; }
    HRESULT Cancel() override { return DB_E_NOUPDATE; }
    HRESULT Delete() override { return E_FAIL; }

private:
    std::optional<uint64_t> FindLongest(const DBCOLUMNID& column) const override;
    // Goes to a row, kept between 0 and the row behind the last one, and fetches from there on.
    HRESULT GoTo(int64_t row, DBFETCHROWS* fetch);

    static constexpr ULONG kLongestName = 256;

    const platform::Held<Cursor> fSource;
    const std::vector<Column> fRows;
    std::shared_ptr<int32_t> fRow = std::make_shared<int32_t>(0);  // clones may share it
    Audience fAudience;
};
