#include "odbc/rows.h"

#include <cstring>
#include <sqlite3.h>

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
    fCells.clear();
    fBytes.clear();
    if (fBytes.capacity() > kKept)
        fBytes.shrink_to_fit();
}

void Rows::Add(sqlite3_stmt* statement) {
    size_t first = fCells.size();
    fCells.resize(first + fColumns);
    Cell* cell = &fCells[first];
    for (size_t column = 0; column < fColumns; ++column, ++cell) {
        // One call for the column and cheap ones for the value, since this is what reading a table
        // spends its time with.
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

Rows::Cell Rows::Pack(const Value& value) {
    Cell cell{{value.integer}, static_cast<uint32_t>(value.bytes.size()), value.type};
    if (value.type == Value::kText || value.type == Value::kBinary) {
        cell.offset = fBytes.size();
        fBytes.append(value.bytes);
    }
    return cell;
}

void Rows::Add(const Value& value) {
    fCells.push_back(Pack(value));
}

void Rows::AddRow(const Rows& rows, uint32_t row) {
    for (size_t column = 0; column < fColumns; ++column)
        Add(rows.Get(row, column));
}

void Rows::AddMissingRow() {
    fCells.resize(fCells.size() + fColumns, Cell{{0}, 0, Value::kMissing});
}

Value Rows::Get(uint32_t row, size_t column) const {
    const Cell& cell = fCells[row * fColumns + column];
    Value value{.type = cell.type, .integer = cell.integer};
    if (cell.type == Value::kText || cell.type == Value::kBinary)
        value.bytes = {fBytes.data() + cell.offset, cell.length};
    return value;
}

bool Rows::Save(std::FILE* file) const {
    size_t sizes[] = {fCells.size(), fBytes.size()};
    return std::fwrite(sizes, sizeof sizes, 1, file) == 1 &&
           std::fwrite(fCells.data(), sizeof(Cell), sizes[0], file) == sizes[0] &&
           std::fwrite(fBytes.data(), 1, sizes[1], file) == sizes[1];
}

bool Rows::Load(std::FILE* file) {
    size_t sizes[2];
    if (std::fread(sizes, sizeof sizes, 1, file) != 1)
        return false;
    fCells.resize(sizes[0]);
    fBytes.resize(sizes[1]);
    return std::fread(fCells.data(), sizeof(Cell), sizes[0], file) == sizes[0] &&
           std::fread(fBytes.data(), 1, sizes[1], file) == sizes[1];
}

}  // namespace platform::odbc
