#pragma once

#include <string>
#include <string_view>

#include "odbc/rows.h"
#include "sqlext.h"

struct sqlite3;
struct sqlite3_stmt;

namespace platform::odbc {

// What the values of a column have in common.
struct ValueRange {
    void Add(const Value& value);

    Value::Type type = Value::kNull;
    UDWORD longest = 1;  // as text, in bytes; 0 when that isn't known
};

// What a result column, or a type that columns are declared with, is for ODBC.
struct Column {
    Column(std::string_view name, std::string_view type) : name(name) { SetType(type); }
    // For a column of a compiled select.
    Column(sqlite3* database, sqlite3_stmt* select, int index);

    // Takes a declared type, such as "varchar(20)" or "unsigned int". Without a length, texts and
    // binary data are long types, since the database sets no limit to them either.
    void SetType(std::string_view declared);
    // For columns without one: takes the type that holds all its values.
    void SetType(const ValueRange& values);
    bool HasType() const { return !typeName.empty(); }

    bool IsText() const;
    bool IsBinary() const;
    UDWORD GetLength() const;
    UDWORD GetDisplaySize() const;
    // What SQLColAttributes answers as a number.
    SDWORD GetNumber(UWORD attribute) const;

    std::string name;  // in the ANSI code page, like all texts here
    std::string typeName;
    std::string table;
    std::string owner;
    std::string qualifier;
    std::string origin;  // its name in the table, in UTF-8; empty when it is computed
    SWORD type = SQL_VARCHAR;
    UDWORD precision = 255;
    SWORD scale = 0;
    SWORD nullable = SQL_NULLABLE;
    bool isUnsigned = false;
    bool isAutoIncrement = false;
    bool isCaseSensitive = true;
    bool isUpdatable = false;
};

}  // namespace platform::odbc
