#include "odbc/rows.h"

#include <algorithm>
#include <sqlite3.h>
#include <utility>

namespace platform::odbc {

static_assert(Value::kInteger == SQLITE_INTEGER && Value::kReal == SQLITE_FLOAT);
static_assert(Value::kText == SQLITE_TEXT && Value::kBinary == SQLITE_BLOB);
static_assert(Value::kNull == SQLITE_NULL);

bool Value::operator==(const Value& other) const {
    if (type != other.type)
        return false;
    switch (type) {
    case kInteger: return integer == other.integer;
    case kReal: return real == other.real;
    case kText:
    case kBinary: return bytes == other.bytes;
    default: return true;
    }
}

void Rows::Clear() {
    // What a few huge values took is given back.
    constexpr size_t kKept = 1 << 20;
    fCount = 0;
    fUnused = 0;
    fBytes.clear();
    if (fBytes.capacity() > kKept)
        fBytes.shrink_to_fit();
}

Rows::Cell* Rows::AddCells() {
    size_t first = fCount++ * fColumns;
    if (first + fColumns > fCells.size())
        fCells.resize(std::max(2 * first, fColumns));
    return fCells.data() + first;
}

void Rows::Add(sqlite3_stmt* statement) {
    Cell* cell = AddCells();
    for (size_t column = 0; column < fColumns; ++column, ++cell) {
        sqlite3_value* value = sqlite3_column_value(statement, static_cast<int>(column));
        cell->type = static_cast<Value::Type>(sqlite3_value_type(value));
        switch (cell->type) {
        case Value::kInteger: cell->integer = sqlite3_value_int64(value); break;
        case Value::kReal: cell->real = sqlite3_value_double(value); break;
        case Value::kText:
        case Value::kBinary: {
            const void* bytes =
                cell->type == Value::kText ? sqlite3_value_text(value) : sqlite3_value_blob(value);
            cell->length = sqlite3_value_bytes(value);
            cell->offset = fBytes.size();
            if (cell->length)
                fBytes.append(static_cast<const char*>(bytes), cell->length);
            break;
        }
        default: break;
        }
    }
}

void Rows::Add(const Rows& rows, uint32_t row) {
    AddCells();
    for (size_t column = 0; column < fColumns; ++column)
        Set(fCount - 1, column, rows.Get(row, column));
}

void Rows::AddMissing() {
    std::fill_n(AddCells(), fColumns, Cell{{0}, 0, Value::kMissing});
}

void Rows::Set(uint32_t row, size_t column, const Value& value) {
    Cell& cell = fCells[row * fColumns + column];
    cell = {{value.integer}, static_cast<uint32_t>(value.bytes.size()), value.type};
    if (value.type == Value::kText || value.type == Value::kBinary) {
        cell.offset = fBytes.size();
        fBytes.append(value.bytes);
    }
}

void Rows::Replace(uint32_t row, const Rows& rows) {
    for (size_t column = 0; column < fColumns; ++column) {
        fUnused += Get(row, column).bytes.size();
        Set(row, column, rows.Get(0, column));
    }
    if (fUnused <= fBytes.size() / 2)
        return;
    Rows used(fColumns);
    for (uint32_t i = 0; i < fCount; ++i)
        used.Add(*this, i);
    *this = std::move(used);
}

bool Rows::Save(std::FILE* file) const {
    size_t cells = fCount * fColumns, bytes = fBytes.size();
    return std::fwrite(&fCount, sizeof fCount, 1, file) == 1 &&
           std::fwrite(&bytes, sizeof bytes, 1, file) == 1 &&
           std::fwrite(fCells.data(), sizeof(Cell), cells, file) == cells &&
           std::fwrite(fBytes.data(), 1, bytes, file) == bytes;
}

bool Rows::Load(std::FILE* file) {
    size_t bytes;
    if (std::fread(&fCount, sizeof fCount, 1, file) != 1 ||
        std::fread(&bytes, sizeof bytes, 1, file) != 1)
        return false;
    size_t cells = fCount * fColumns;
    fCells.resize(std::max(cells, fCells.size()));
    fBytes.resize(bytes);
    return std::fread(fCells.data(), sizeof(Cell), cells, file) == cells &&
           std::fread(fBytes.data(), 1, bytes, file) == bytes;
}

}  // namespace platform::odbc
