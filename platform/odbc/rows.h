#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

struct sqlite3_stmt;

namespace platform::odbc {

// A value as the database has it.
struct Value {
    enum Type : uint8_t { kMissing, kInteger, kReal, kText, kBinary, kNull };  // SQLite's numbers

    static Value Null() { return {}; }
    static Value Integer(int64_t number) { return {.type = kInteger, .integer = number}; }
    static Value Real(double number) { return {.type = kReal, .real = number}; }
    static Value Text(std::string_view text) { return {.type = kText, .bytes = text}; }
    static Value Binary(std::string_view bytes) { return {.type = kBinary, .bytes = bytes}; }

    bool operator==(const Value& other) const;

    Type type = kNull;
    union {
        int64_t integer = 0;
        double real;
    };
    std::string_view bytes;  // text in UTF-8, or binary data
};

// Rows, packed into two blocks of memory.
class Rows {
public:
    explicit Rows(size_t columns = 0) : fColumns(columns) {}

    size_t GetColumns() const { return fColumns; }
    uint32_t GetCount() const { return fCount; }
    size_t GetSize() const { return fCount * fColumns * sizeof(Cell) + fBytes.size(); }
    void Clear();

    // Appends the row on which a statement stands.
    void Add(sqlite3_stmt* statement);
    // Appends a row, whose columns must then be filled.
    void AddRow() { AddCells(); }
    // Appends a row of others, or one that stands for a row that no longer exists.
    void Add(const Rows& rows, uint32_t row);
    void AddMissing();
    void RemoveLast() { --fCount; }
    bool IsMissing(uint32_t row) const { return GetCell(row, 0).type == Value::kMissing; }

    void Set(uint32_t row, size_t column, const Value& value);
    // Replaces a row by the first one of others.
    void Replace(uint32_t row, const Rows& rows);
    // What it returns is valid until the rows change.
    Value Get(uint32_t row, size_t column) const {
        const Cell& cell = GetCell(row, column);
        Value value{.type = cell.type, .integer = cell.integer};
        if (cell.type == Value::kText || cell.type == Value::kBinary)
            value.bytes = {fBytes.data() + cell.offset, cell.length};
        return value;
    }

    // Writes all rows at a file's position, or takes back what was written there.
    bool Save(std::FILE* file) const;
    bool Load(std::FILE* file);

private:
    struct Cell {
        union {
            int64_t integer;
            double real;
            uint64_t offset;
        };
        uint32_t length;
        Value::Type type;
    };

    const Cell& GetCell(uint32_t row, size_t column) const {
        return fCells[row * fColumns + column];
    }
    Cell* AddCells();

    size_t fColumns;
    uint32_t fCount = 0;
    std::vector<Cell> fCells;  // more than are in use
    std::string fBytes;
    size_t fUnused = 0;  // bytes of rows that were replaced
};

}  // namespace platform::odbc
