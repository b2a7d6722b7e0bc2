#include "odbc/bindings.h"

#include <algorithm>

namespace platform::odbc {

const Column& GetBookmarkColumn() {
    static const Column& column = *new Column("Bookmark", "unsigned integer");
    return column;
}

void Bindings::Bind(UWORD column, const Target& first) {
    if (column >= fTargets.size())
        fTargets.resize(column + 1);
    fTargets[column] = first;
    Update();
}

void Bindings::Clear() {
    fTargets.clear();
    Update();
}

const std::vector<BoundColumn>& Bindings::Get(const std::vector<Column>& columns, UDWORD rowSize) {
    if (fIsCurrent)
        return fColumns;
    fColumns.clear();
    for (size_t i = 0; i < std::min(fTargets.size(), columns.size() + 1); ++i) {
        Target first = fTargets[i];
        if (!first.buffer)
            continue;
        const Column& column = i ? columns[i - 1] : GetBookmarkColumn();
        if (first.type == SQL_C_DEFAULT)
            first.type = BufferTypeOf(column.type, column.isUnsigned);
        size_t width = SizeOf(first.type) ? SizeOf(first.type) : first.size;
        fColumns.push_back(
            {i - 1, &column, first, rowSize ? rowSize : width, rowSize ? rowSize : sizeof(SDWORD)});
    }
    fIsCurrent = true;
    return fColumns;
}

}  // namespace platform::odbc
