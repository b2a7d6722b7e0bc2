#include "odbc/inputs.h"

#include <cstring>

#include "odbc/convert.h"

namespace platform::odbc {

bool Inputs::Add(SWORD type, SWORD sqlType, const void* buffer, SDWORD length, void* token,
                 Diagnostics& diagnostics) {
    size_t index = fCount++;
    if (length == SQL_DATA_AT_EXEC || length <= SQL_LEN_DATA_AT_EXEC(0)) {
        if (type == SQL_C_DEFAULT)
            type = BufferTypeOf(sqlType, false);
        fAwaited.push_back({index, type, sqlType, token, {}});
        return true;
    }
    std::string scratch;
    std::optional<Value> value = Load(type, sqlType, buffer, length, scratch, diagnostics);
    if (value)
        fValues.Set(0, index, *value);
    return value.has_value();
}

RETCODE Inputs::Next(void** token, Diagnostics& diagnostics) {
    if (fIsSending) {
        const Awaited& sent = fAwaited.front();
        auto length = sent.isNull ? SQL_NULL_DATA : static_cast<SDWORD>(sent.bytes.size());
        if (SDWORD size = SizeOf(sent.type); size && !sent.isNull && size != length)
            return diagnostics.Fail("22003", "A value was sent with the wrong length.");
        std::string scratch;
        std::optional<Value> value =
            Load(sent.type, sent.sqlType, sent.bytes.data(), length, scratch, diagnostics);
        if (!value)
            return SQL_ERROR;
        fValues.Set(0, sent.index, *value);
        fAwaited.erase(fAwaited.begin());
    }
    fIsSending = !fAwaited.empty();
    if (!fIsSending)
        return SQL_SUCCESS;
    if (token)
        *token = fAwaited.front().token;
    return SQL_NEED_DATA;
}

RETCODE Inputs::Put(const void* piece, SDWORD length, Diagnostics& diagnostics) {
    if (!fIsSending)
        return diagnostics.Fail("S1010", "No value is awaited.");
    Awaited& value = fAwaited.front();
    if (length == SQL_NULL_DATA) {
        value.isNull = true;
        return SQL_SUCCESS;
    }
    if (length == SQL_NTS)
        length = static_cast<SDWORD>(std::strlen(static_cast<const char*>(piece)));
    if (SDWORD size = SizeOf(value.type))
        length = size;
    if (length < 0 || (length && !piece))
        return diagnostics.Fail("S1090", "The length of the piece is not valid.");
    value.bytes.append(static_cast<const char*>(piece), length);
    return SQL_SUCCESS;
}

}  // namespace platform::odbc
