// What tests of queries have in common, whatever their database is.
#pragma once

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <string>
#include <vector>

#include "vquery.h"

inline std::string TextOf(const VDataValue& value) {
    return value.GetType() == VDataType::Null ? "null" : value.GetCHAR().GetAnsiText();
}

// What a query or a transaction has to say, a line for each error.
template <class Source>
std::string TellErrors(const Source& source) {
    std::string errors;
    for (const VDataError& error : source.GetErrorList())
        errors += std::string(error.GetSQLState().GetAnsiText()) + " " +
                  error.GetErrorMessage().GetAnsiText() + "\n";
    return errors;
}

// Moves at random, with adds and deletes between. The rows are those of the query, known by their
// first column.
inline void MoveAddAndDelete(VQuery& query, std::vector<int>& rows, int seed, int steps) {
    // Where the query has to stand: on a row, before the first or after the last one, or where a
    // deleted one was, which is before the row at that place.
    int place = -1;
    bool isOnGap = false;
    std::mt19937 random(seed);
    auto pick = [&](int least, int most) {
        return std::uniform_int_distribution<int>(least, most)(random);
    };
    int nextId = 1000;
    for (int step = 0; step < steps; ++step) {
        SCOPED_TRACE(step);
        const int count = static_cast<int>(rows.size());
        const bool isOnRow = place >= 0 && place < count && !isOnGap;
        if (pick(0, 9) > 1 || !isOnRow) {
            auto type = static_cast<VDSMoveType>(pick(1, 6));
            const int offset = pick(-30, 30);
            const int distance = type == VDSMoveType::Next       ? 1
                                 : type == VDSMoveType::Previous ? -1
                                                                 : offset;
            switch (type) {
            case VDSMoveType::First: place = 0; break;
            case VDSMoveType::Last: place = count - 1; break;
            case VDSMoveType::Absolute: place = offset < 0 ? count + offset : offset - 1; break;
            default: place += distance - (isOnGap && distance > 0); break;
            }
            isOnGap = false;
            place = std::clamp(place, -1, count);
            const bool isFound = place >= 0 && place < count;
            ASSERT_EQ(query.Move(offset, pick(0, 1), type, pick(0, 1)), isFound)
                << int(type) << " " << offset << " " << TellErrors(query);
            ASSERT_EQ(TextOf(query.GetValue(1)), isFound ? std::to_string(rows[place]) : "null")
                << int(type) << " " << offset;
            if (isFound) {
                const int row = query.GetCurrentRow();
                ASSERT_EQ(row > 0 ? row - 1 : row + int(rows.size()), place)
                    << int(type) << " " << offset;
            }
            ASSERT_EQ(query.GetBOF(), place < 0);
            ASSERT_EQ(query.GetEOF(), place == count);
        } else if (count > 20) {
            query.SetAutoRefresh(pick(0, 1));
            ASSERT_TRUE(query.Delete(true, false)) << TellErrors(query);
            rows.erase(rows.begin() + place);
            isOnGap = !query.GetAutoRefresh();
            place = std::min(place, static_cast<int>(rows.size()) - !isOnGap);
        } else {
            query.SetAutoRefresh(pick(0, 1));
            ASSERT_TRUE(query.Add());
            ASSERT_TRUE(query.SetValue(1, nextId));
            ASSERT_TRUE(query.Update()) << TellErrors(query);
            rows.push_back(nextId++);
        }
    }
}
