#include "odbc/pieces.h"

#include <algorithm>

#include "odbc/convert.h"

namespace platform::odbc {

void Pieces::Begin(UWORD column, SWORD type, const Value& value, const Column& description) {
    fColumn = column;
    fType = type;
    fValue = value;
    fDescription = &description;
    fIsRead = false;
    if (SizeOf(type) == 0)
        fRest = BytesOf(value, description, type, fConverted);
}

RETCODE Pieces::Next(void* buffer, SDWORD size, SDWORD* length, Diagnostics& diagnostics) {
    if (fIsRead)
        return SQL_NO_DATA_FOUND;
    bool isFixed = SizeOf(fType);
    if (isFixed || fValue.type == Value::kNull) {
        RETCODE result = Store(fValue, *fDescription, {fType, buffer, size, length}, diagnostics);
        fIsRead = result != SQL_ERROR && (isFixed || size > 0);
        return result;
    }
    Target target{fType, buffer, std::max(size, 0), length};
    RETCODE result = StoreBytes(fRest, target, diagnostics);
    // Text isn't complete without its terminator, but no binary data is complete without a buffer.
    fIsRead = result == SQL_SUCCESS && (size > 0 || fType == SQL_C_BINARY);
    fRest.remove_prefix(std::min<size_t>(fRest.size(), std::max(size - (fType == SQL_C_CHAR), 0)));
    return result;
}

}  // namespace platform::odbc
