// Between the database's values and the buffers of programs.
#pragma once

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

// Stores text or binary data. What doesn't fit is cut, and the length tells how long it was.
RETCODE StoreBytes(std::string_view bytes, const Target& target, Diagnostics& diagnostics);

// Reads a value that is meant for an SQL type. What it returns points into the buffer or into the
// scratch string. Nothing, with a record, when the value doesn't suit the type.
std::optional<Value> Load(SWORD bufferType, SWORD sqlType, const void* buffer, SDWORD length,
                          std::string& scratch, Diagnostics& diagnostics);

}  // namespace platform::odbc
