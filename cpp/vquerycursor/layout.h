// The rows that a cursor's client fetches: which columns they have, and where each value goes in
// the client's memory.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "databind.h"
#include "vdatavalue.h"
#include "vquerycursor/clientvalue.h"

// --- Columns ---

constexpr GUID kQueryColumns{
    0x88C8D399, 0x863C, 0x101B, {0xAC, 0x3B, 0, 0xAA, 0, 0x44, 0x77, 0x3D}};

// Whether both name the same column by its number.
bool IsSameColumn(const DBCOLUMNID& a, const DBCOLUMNID& b);
bool IsBookmarkColumn(const DBCOLUMNID& column);
// The number of a query's column; 0 for other ones, and for a number that no query has.
short GetQueryColumn(const DBCOLUMNID& column);

// --- Layouts ---

class RowLayout {
public:
    // Asks a cursor for a column: how many bytes its longest text or value needs, with the end, and
    // none when there is no such column.
    using FindLongest = std::function<std::optional<uint64_t>(const DBCOLUMNID&)>;

    // As ICursor has them.
    HRESULT SetBindings(ULONG count, const DBCOLUMNBINDING* bindings, ULONG rowLength, DWORD flags,
                        const FindLongest& findLongest);
    HRESULT GetBindings(ULONG* count, DBCOLUMNBINDING** bindings, ULONG* rowLength) const;

private:
    friend class RowWriter;

    std::vector<DBCOLUMNBINDING> fBindings;
    ULONG fRowLength = 0;
    uint64_t fSpace = 0;  // for what the values of a row point to
};

// Fills the client's memory with rows.
class RowWriter {
public:
    // The value of a column in the row that is to be added; none to leave its place as it is.
    using GetValue = std::function<std::optional<VDataValue>(const DBCOLUMNID&)>;

    // Whether the client has said in a right way what it wants.
    static HRESULT Check(const DBFETCHROWS& fetch);

    // The layout counts as it is now.
    RowWriter(const RowLayout& layout, DBFETCHROWS& fetch);
    // Checks, and allocates the memory if the client wants that.
    HRESULT Begin();

    bool IsFull() const { return fFetch.cRowsReturned >= fFetch.cRowsRequested; }
    void Add(const GetValue& getValue);

private:
    const RowLayout fLayout;
    DBFETCHROWS& fFetch;
    BYTE* fRow = nullptr;
    ClientValue::Space fSpace{};
};
