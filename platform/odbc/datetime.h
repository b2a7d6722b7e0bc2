#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "sqlext.h"

namespace platform::odbc {

// Dates and times stand in the database as text: "yyyy-mm-dd", "hh:mm:ss", or both with a blank or
// a "T" between, and a fraction of a second.
struct DateTime {
    static std::optional<DateTime> Parse(std::string_view text);

    bool IsValid() const;
    // As the database keeps a value of the type; a date alone is its midnight.
    std::string Format(SWORD sqlType) const;

    TIMESTAMP_STRUCT fields = {};
    bool hasDate = false;
    bool hasTime = false;
};

}  // namespace platform::odbc
