#include "vquerycursor/layout.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>
#include <utility>

// --- Columns ---

bool IsSameColumn(const DBCOLUMNID& a, const DBCOLUMNID& b) {
    return a.guid == b.guid && a.dwKind == DBCOLKIND_GUID_NUMBER && b.dwKind == a.dwKind &&
           a.lNumber == b.lNumber;
}

bool IsBookmarkColumn(const DBCOLUMNID& column) {
    return column.guid == DBGUID_BOOKMARK && column.dwKind == DBCOLKIND_GUID_NUMBER &&
           (column.lNumber == 0 || column.lNumber == 2);
}

short GetQueryColumn(const DBCOLUMNID& column) {
    const bool isColumn = column.guid == kQueryColumns && column.dwKind == DBCOLKIND_GUID_NUMBER &&
                          column.lNumber > 0 && column.lNumber <= std::numeric_limits<short>::max();
    return isColumn ? static_cast<short>(column.lNumber) : 0;
}

// --- Layouts ---

static constexpr uint64_t kMost = std::numeric_limits<ULONG>::max();

static ClientValue GetForm(const DBCOLUMNBINDING& binding) {
    return {binding.dwDataType, binding.dwBinding, binding.cbMaxLen};
}

// Where the row ends that has the values of a binding.
static uint64_t GetEnd(const DBCOLUMNBINDING& binding) {
    uint64_t end = 0;
    if (binding.obData != DB_NOVALUE)
        end = binding.obData + GetForm(binding).GetSize();
    for (const ULONG offset : {binding.obVarDataLen, binding.obInfo})
        if (offset != DB_NOVALUE)
            end = std::max(end, offset + uint64_t{sizeof(DWORD)});
    return end;
}

HRESULT RowLayout::SetBindings(ULONG count, const DBCOLUMNBINDING* bindings, ULONG rowLength,
                               DWORD flags, const FindLongest& findLongest) {
    if ((count && !bindings) || flags > 1)
        return E_INVALIDARG;
    const bool isAdding = flags == 1;
    if (!count) {
        if (!isAdding)
            *this = {};
        return S_OK;
    }
    std::vector<DBCOLUMNBINDING> all;
    if (isAdding)
        all = fBindings;
    for (const DBCOLUMNBINDING& binding : std::span(bindings, count)) {
        if (!GetForm(binding).IsAllowed())
            return DB_E_BADBINDING;
        if (!findLongest(binding.columnID))
            return DB_E_NOCOLUMN;
        const auto former = std::ranges::find_if(all, [&](const DBCOLUMNBINDING& other) {
            return isAdding && IsSameColumn(other.columnID, binding.columnID);
        });
        if (former == all.end())
            all.push_back(binding);
        else
            *former = binding;
    }

    uint64_t needed = 0, space = 0;
    for (const DBCOLUMNBINDING& binding : all) {
        if (binding.obData != DB_NOVALUE && !GetForm(binding).IsStored())
            continue;
        needed = std::max(needed, GetEnd(binding));
        if (binding.obData != DB_NOVALUE)
            space += GetForm(binding).GetSpace(findLongest(binding.columnID).value_or(0));
    }
    if (needed > kMost)
        return DB_E_BADBINDING;
    constexpr ULONG kEmptyRow = 128;
    if (!needed)
        needed = kEmptyRow;
    if (rowLength && rowLength < needed)
        return DB_E_ROWTOOSHORT;
    fBindings = std::move(all);
    fRowLength = rowLength ? rowLength : static_cast<ULONG>(needed);
    fSpace = space;
    return S_OK;
}

HRESULT RowLayout::GetBindings(ULONG* count, DBCOLUMNBINDING** bindings, ULONG* rowLength) const {
    if (count)
        *count = static_cast<ULONG>(fBindings.size());
    if (rowLength)
        *rowLength = fRowLength;
    if (!bindings)
        return S_OK;
    *bindings = nullptr;
    if (fBindings.empty())
        return S_OK;
    *bindings =
        static_cast<DBCOLUMNBINDING*>(::CoTaskMemAlloc(fBindings.size() * sizeof(DBCOLUMNBINDING)));
    if (!*bindings)
        return E_OUTOFMEMORY;
    std::ranges::copy(fBindings, *bindings);
    return S_OK;
}

// --- Rows ---

HRESULT RowWriter::Check(const DBFETCHROWS& fetch) {
    constexpr DWORD kKnown = 3;  // the upper one changes nothing here
    const bool hasPlace = fetch.dwFlags & DBFETCH_ALLOCATES || fetch.pData;
    return fetch.dwFlags & ~kKnown || !hasPlace ? DB_E_BADFETCH : S_OK;
}

RowWriter::RowWriter(const RowLayout& layout, DBFETCHROWS& fetch)
    : fLayout(layout), fFetch(fetch) {}

// Null also where nothing is needed.
static void* AllocateCleared(uint64_t size) {
    void* const memory = size && size <= kMost ? ::CoTaskMemAlloc(size) : nullptr;
    if (memory)
        std::memset(memory, 0, size);
    return memory;
}

HRESULT RowWriter::Begin() {
    fFetch.cRowsReturned = 0;
    if (const HRESULT result = Check(fFetch); FAILED(result))
        return result;
    fSpace.size = fFetch.pVarData ? fFetch.cbVarData : 0;
    if (fFetch.dwFlags & DBFETCH_ALLOCATES) {
        const uint64_t size = uint64_t{fLayout.fRowLength} * fFetch.cRowsRequested;
        fSpace.size = fLayout.fSpace <= kMost ? fLayout.fSpace * fFetch.cRowsRequested : kMost + 1;
        fFetch.pData = AllocateCleared(size);
        fFetch.pVarData = AllocateCleared(fSpace.size);
        if ((size && !fFetch.pData) || (fSpace.size && !fFetch.pVarData)) {
            ::CoTaskMemFree(std::exchange(fFetch.pData, nullptr));
            ::CoTaskMemFree(std::exchange(fFetch.pVarData, nullptr));
            return E_OUTOFMEMORY;
        }
    }
    fRow = static_cast<BYTE*>(fFetch.pData);
    fSpace.start = static_cast<BYTE*>(fFetch.pVarData);
    return S_OK;
}

void RowWriter::Add(const GetValue& getValue) {
    for (const DBCOLUMNBINDING& binding : fLayout.fBindings) {
        const std::optional<VDataValue> value = getValue(binding.columnID);
        ULONG length = 0;
        if (!value || (binding.obData != DB_NOVALUE &&
                       !GetForm(binding).Store(*value, fRow + binding.obData, fSpace, length)))
            continue;
        if (binding.obVarDataLen != DB_NOVALUE)
            std::memcpy(fRow + binding.obVarDataLen, &length, sizeof length);
        if (binding.obInfo != DB_NOVALUE)
            std::memcpy(fRow + binding.obInfo, &DBINFO_NONE, sizeof DBINFO_NONE);
    }
    fRow += fLayout.fRowLength;
    ++fFetch.cRowsReturned;
}
