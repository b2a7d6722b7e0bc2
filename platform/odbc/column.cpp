#include "odbc/column.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <sqlite3.h>

#include "kernel/codepage.h"
#include "kernel/text.h"

namespace platform::odbc {
namespace {

// Longer texts and data are long types, which programs read in pieces.
constexpr UDWORD kLongestBound = 8000;
// What long types without a length tell: as much as a program may sensibly make room for.
constexpr UDWORD kLongPrecision = 65535;

// Numbers as text
constexpr UDWORD kLongestInteger = 11;
constexpr UDWORD kLongestReal = 24;

// Programs add to a precision and multiply it, in 32 bits.
constexpr UDWORD kLargestPrecision = 1'000'000'000;

struct Kind {
    std::string_view word;  // that the declared type contains
    SWORD type;
    UDWORD precision;
};

// The first match counts.
constexpr Kind kKinds[] = {
    {"bigint", SQL_BIGINT, 19},
    {"int8", SQL_BIGINT, 19},
    {"smallint", SQL_SMALLINT, 5},
    {"int2", SQL_SMALLINT, 5},
    {"tinyint", SQL_TINYINT, 3},
    {"int", SQL_INTEGER, 10},
    {"varchar", SQL_VARCHAR, 0},
    {"varying", SQL_VARCHAR, 0},
    {"char", SQL_CHAR, 0},
    {"text", SQL_VARCHAR, 0},
    {"varbinary", SQL_VARBINARY, 0},
    {"binary", SQL_BINARY, 0},
    {"blob", SQL_VARBINARY, 0},
    {"image", SQL_VARBINARY, 0},
    {"timestamp", SQL_TIMESTAMP, 19},
    {"datetime", SQL_TIMESTAMP, 19},
    {"date", SQL_DATE, 10},
    {"time", SQL_TIME, 8},
    {"real", SQL_DOUBLE, 15},
    {"floa", SQL_DOUBLE, 15},
    {"doub", SQL_DOUBLE, 15},
    {"dec", SQL_DECIMAL, 15},
    {"num", SQL_NUMERIC, 15},
    {"money", SQL_DECIMAL, 15},
    {"currency", SQL_DECIMAL, 15},
    {"bool", SQL_BIT, 1},
    {"bit", SQL_BIT, 1},
    {"logical", SQL_BIT, 1},
    {"", SQL_VARCHAR, 0},
};

std::string TextOf(const char* utf8) {
    return AnsiFromUtf8(utf8 ? utf8 : "");
}

}  // namespace

void ValueRange::Add(const Value& value) {
    if (value.type == Value::kNull)
        return;
    // The numbers of the types grow with what they hold.
    type = type == Value::kNull ? value.type : std::max(type, value.type);
    size_t size = value.bytes.size();
    if (value.type == Value::kInteger)
        size = value.integer == static_cast<SDWORD>(value.integer) ? kLongestInteger : 20;
    else if (value.type == Value::kReal)
        size = kLongestReal;
    longest = std::max(longest, static_cast<UDWORD>(size));
}

void Column::SetType(std::string_view declared) {
    typeName = declared.substr(0, declared.find('('));
    std::string words = typeName;
    std::transform(words.begin(), words.end(), words.begin(), tolower);
    const Kind* kind = std::find_if(kKinds, std::end(kKinds), [&](const Kind& kind) {
        return words.find(kind.word) != words.npos;
    });
    type = kind->type;
    precision = kind->precision;
    isUnsigned = words.find("unsigned") != words.npos;
    scale = 0;

    if (type != SQL_DECIMAL && type != SQL_NUMERIC && precision)
        return;
    std::string arguments(declared.substr(typeName.size()));
    std::sscanf(arguments.c_str(), "(%u ,%hd", &precision, &scale);
    precision = std::min(precision, kLargestPrecision);
    if (IsText() && CodePage::Ansi().IsJapanese())
        precision *= 2;
    if ((IsText() || IsBinary()) && (!precision || precision > kLongestBound)) {
        type = IsText() ? SQL_LONGVARCHAR : SQL_LONGVARBINARY;
        precision = precision ? precision : kLongPrecision;
    }
}

Column::Column(sqlite3* database, sqlite3_stmt* select, int index) {
    const char* declared = sqlite3_column_decltype(select, index);
    name = TextOf(sqlite3_column_name(select, index));
    if (declared)
        SetType(TextOf(declared));

    const char* tableName = sqlite3_column_table_name(select, index);
    const char* originName = sqlite3_column_origin_name(select, index);
    const char* schema = sqlite3_column_database_name(select, index);
    if (!originName)
        return;
    const char* collation;
    int isNotNull, isKey, isNumbered;
    if (sqlite3_table_column_metadata(database, schema, tableName, originName, nullptr, &collation,
                                      &isNotNull, &isKey, &isNumbered) != SQLITE_OK)
        return;  // a column of a view
    origin = originName;
    table = TextOf(tableName);
    qualifier = sqlite3_stricmp(schema, "main") == 0 ? "" : TextOf(schema);
    nullable = isNotNull ? SQL_NO_NULLS : SQL_NULLABLE;
    isAutoIncrement = isKey && declared && sqlite3_stricmp(declared, "integer") == 0;
    isCaseSensitive = sqlite3_stricmp(collation, "nocase") != 0;
}

bool Column::IsText() const {
    return type == SQL_CHAR || type == SQL_VARCHAR || type == SQL_LONGVARCHAR;
}

bool Column::IsBinary() const {
    return type == SQL_BINARY || type == SQL_VARBINARY || type == SQL_LONGVARBINARY;
}

UDWORD Column::GetLength() const {
    switch (type) {
    case SQL_BIT:
    case SQL_TINYINT: return 1;
    case SQL_SMALLINT: return 2;
    case SQL_INTEGER: return 4;
    case SQL_DOUBLE: return 8;
    case SQL_DATE:
    case SQL_TIME: return 6;
    case SQL_TIMESTAMP: return 16;
    case SQL_BIGINT: return 20;
    case SQL_DECIMAL:
    case SQL_NUMERIC: return precision + 2;
    case SQL_LONGVARCHAR: return precision;
    // Characters are counted, and may have four bytes.
    default: return IsText() && CodePage::Ansi().IsUtf8() ? 4 * precision : precision;
    }
}

UDWORD Column::GetDisplaySize() const {
    switch (type) {
    case SQL_TINYINT:
    case SQL_SMALLINT:
    case SQL_INTEGER:
    case SQL_BIGINT: return precision + 1;
    case SQL_DOUBLE: return kLongestReal;
    case SQL_DECIMAL:
    case SQL_NUMERIC: return precision + 2;
    case SQL_BINARY:
    case SQL_VARBINARY:
    case SQL_LONGVARBINARY: return 2 * precision;
    default: return precision;
    }
}

void Column::SetType(const ValueRange& values) {
    std::string length = "(" + std::to_string(values.longest) + ")";
    switch (values.type) {
    case Value::kInteger: return SetType(values.longest > kLongestInteger ? "bigint" : "integer");
    case Value::kReal: return SetType("double");
    case Value::kText: return SetType("varchar" + length);
    case Value::kBinary: return SetType("varbinary" + length);
    default: return;
    }
}

SDWORD Column::GetNumber(UWORD attribute) const {
    switch (attribute) {
    case SQL_COLUMN_TYPE: return type;
    case SQL_COLUMN_LENGTH: return GetLength();
    case SQL_COLUMN_PRECISION: return precision;
    case SQL_COLUMN_SCALE: return scale;
    case SQL_COLUMN_DISPLAY_SIZE: return GetDisplaySize();
    case SQL_COLUMN_NULLABLE: return nullable;
    case SQL_COLUMN_UNSIGNED: return isUnsigned || IsText() || IsBinary();
    case SQL_COLUMN_UPDATABLE: return isUpdatable ? SQL_ATTR_WRITE : SQL_ATTR_READONLY;
    case SQL_COLUMN_AUTO_INCREMENT: return isAutoIncrement;
    case SQL_COLUMN_CASE_SENSITIVE: return isCaseSensitive;
    case SQL_COLUMN_SEARCHABLE: return 3;  // in every condition
    default: return 0;                     // nothing is money
    }
}

}  // namespace platform::odbc
