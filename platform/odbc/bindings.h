#pragma once

#include <vector>

#include "odbc/convert.h"

namespace platform::odbc {

// A column whose values the program takes from arrays of its own.
struct BoundColumn {
    // The place for the value of a rowset's row.
    Target At(uint32_t row) const {
        auto* lengths = reinterpret_cast<char*>(first.length);
        return {first.type, static_cast<char*>(first.buffer) + row * stride, first.size,
                lengths ? reinterpret_cast<SDWORD*>(lengths + row * lengthStride) : nullptr};
    }

    size_t index;  // in the result, from 0; that of the bookmark is kBookmark
    const Column* column;
    Target first;
    size_t stride;
    size_t lengthStride;

    static constexpr size_t kBookmark = -1;
};

// What SQLBindCol was told.
class Bindings {
public:
    // The bookmark's column is 0. A null buffer ends the binding.
    void Bind(UWORD column, const Target& first);
    void Clear();

    // Those for the columns of a result, in their order. With a row size, the program keeps the
    // values of a row in a structure of that size.
    const std::vector<BoundColumn>& Get(const std::vector<Column>& columns, UDWORD rowSize);
    // Must follow a change of the columns or the row size.
    void Update() { fIsCurrent = false; }

private:
    std::vector<Target> fTargets;  // by column
    std::vector<BoundColumn> fColumns;
    bool fIsCurrent = false;
};

// Describes column 0 of every result.
const Column& GetBookmarkColumn();

}  // namespace platform::odbc
