#include "odbc/file/query.h"

namespace platform::odbc {

void Query::Bind(int parameter, const Value& value) {
    switch (value.type) {
    case Value::kInteger: sqlite3_bind_int64(Get(), parameter, value.integer); return;
    case Value::kReal: sqlite3_bind_double(Get(), parameter, value.real); return;
    case Value::kText:
        sqlite3_bind_text64(Get(), parameter, value.bytes.data(), value.bytes.size(), SQLITE_STATIC,
                            SQLITE_UTF8);
        return;
    case Value::kBinary:
        // Without an address the value would be null.
        sqlite3_bind_blob64(Get(), parameter, value.bytes.empty() ? "" : value.bytes.data(),
                            value.bytes.size(), SQLITE_STATIC);
        return;
    default: sqlite3_bind_null(Get(), parameter); return;
    }
}

void Query::Bind(const Rows& values) {
    for (size_t i = 0; i < values.GetColumns(); ++i)
        Bind(static_cast<int>(i + 1), values.Get(0, i));
}

std::vector<std::string> ReadNames(const Query& query) {
    std::vector<std::string> names;
    for (Run run(query); run.Next();)
        names.emplace_back(reinterpret_cast<const char*>(sqlite3_column_text(query.Get(), 0)));
    return names;
}

}  // namespace platform::odbc
