// Between the database's values and the buffers of programs.
#pragma once

#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "odbc/column.h"
#include "odbc/diagnostics.h"
#include "odbc/rows.h"

namespace platform::odbc {

// The type of buffer that SQL_C_DEFAULT stands for.
SWORD BufferTypeOf(SWORD sqlType, bool isUnsigned);

// The bytes of a buffer type's element; 0 for text and binary data.
SDWORD SizeOf(SWORD bufferType);

// A value as text or, when the type is SQL_C_BINARY, as binary data. The scratch string is used
// when the value's own bytes won't do.
std::string_view BytesOf(const Value& value, const Column& column, SWORD bufferType,
                         std::string& scratch);

// A place for a value. The length may be null, but then a null value is an error.
struct Target {
    SWORD type;  // never SQL_C_DEFAULT
    void* buffer;
    SDWORD size;
    SDWORD* length;
};
RETCODE Store(const Value& value, const Column& column, const Target& target,
              Diagnostics& diagnostics);

// The same for the values that need no conversion, which are nearly all; false for others. Inline,
// since it makes reading a table noticeably faster.
inline bool StoreAsItIs(const Value& value, const Target& target);

// Stores text or binary data. What doesn't fit is cut, and the length tells how long it was.
RETCODE StoreBytes(std::string_view bytes, const Target& target, Diagnostics& diagnostics);

// Reads a value that is meant for an SQL type. What it returns points into the buffer or into the
// scratch string. Nothing, with a record, when the value doesn't suit the type.
std::optional<Value> Load(SWORD bufferType, SWORD sqlType, const void* buffer, SDWORD length,
                          std::string& scratch, Diagnostics& diagnostics);

// Copies a text with its terminator, and tells whether it is the same in the ANSI code page.
inline bool CopyAscii(std::string_view text, char* buffer) {
    uint64_t bits = 0, block;
    const char* from = text.data();
    const char* end = from + text.size();
    for (; end - from >= 8; from += 8, buffer += 8) {
        std::memcpy(&block, from, 8);
        std::memcpy(buffer, &block, 8);
        bits |= block;
    }
    for (; from < end; ++from, ++buffer) {
        *buffer = *from;
        bits |= static_cast<uint64_t>(*from);
    }
    *buffer = '\0';
    return !(bits & 0x8080808080808080);
}

inline bool StoreAsItIs(const Value& value, const Target& target) {
    if (!target.length)
        return false;
    if (value.type == Value::kText) {
        auto size = static_cast<SDWORD>(value.bytes.size());
        if (target.type != SQL_C_CHAR || size >= target.size ||
            !CopyAscii(value.bytes, static_cast<char*>(target.buffer)))
            return false;
        *target.length = size;
        return true;
    }
    if (value.type == Value::kInteger && target.type == SQL_C_SLONG) {
        auto number = static_cast<SDWORD>(value.integer);
        if (number != value.integer)
            return false;
        std::memcpy(target.buffer, &number, sizeof number);
        *target.length = sizeof number;
        return true;
    }
    if (value.type == Value::kReal && target.type == SQL_C_DOUBLE) {
        std::memcpy(target.buffer, &value.real, sizeof value.real);
        *target.length = sizeof value.real;
        return true;
    }
    return false;
}

}  // namespace platform::odbc
