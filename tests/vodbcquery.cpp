#include <random>

#include "vodbc.h"

namespace {

std::string TextOf(const VDataValue& value) {
    return value.GetType() == VDataType::Null ? "null" : value.GetCHAR().GetAnsiText();
}

// --- Moving ---

// A query with a rowset of some size, whose rows are known by their first column.
class VODBCMoveTest : public VODBCTest, public testing::WithParamInterface<int> {
protected:
    VODBCMoveTest() {
        outsider.Run("create table t (id integer primary key, name varchar(20));"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 25)"
                     "insert into t select i * 3, 'row ' || i from n");
        for (int i = 1; i <= 25; ++i)
            rows.push_back(i * 3);
        transaction.SetAutoCommit(false);  // which is faster
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        query.SetRowsetSize(GetParam());
        query.SetSQL("select * from t");
        EXPECT_TRUE(query.Open());
    }

    VQuery query{&transaction};
    std::vector<int> rows;
};

TEST_P(VODBCMoveTest, MovesReachTheSameRowsWithAddsAndDeletesBetween) {
    // Where the query has to stand: on a row, before the first or after the last one, or where a
    // deleted one was, which is before the row at that place.
    int place = -1;
    bool isOnGap = false;
    std::mt19937 random(GetParam());
    auto pick = [&](int least, int most) {
        return std::uniform_int_distribution<int>(least, most)(random);
    };
    int nextId = 1000;
    for (int step = 0; step < 3000; ++step) {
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

INSTANTIATE_TEST_SUITE_P(RowsetSizes, VODBCMoveTest, testing::Values(1, 7, 10));

// --- Changing rows ---

class VODBCEditTest : public VODBCTest {
protected:
    VODBCEditTest() {
        outsider.Run("create table customer (id integer primary key, name varchar(10) not null, "
                     "\"born on\" date, memo text, picture blob);"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 9)"
                     "insert into customer select i, 'name ' || i, '1990-01-0' || i, null, null "
                     "from n");
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        query.SetRowsetSize(7);
    }

    void OpenAtFifth() {
        query.SetSQL("select * from customer");
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        EXPECT_TRUE(query.Move(5, true, VDSMoveType::Absolute, true));
        EXPECT_TRUE(query.MoveFirst());
        EXPECT_TRUE(query.Move(4, true, VDSMoveType::Relative, true));
        EXPECT_EQ(query.GetCurrentOffset(), 4);
    }
    // What the table has in other rows than these.
    std::string Others() {
        return outsider.Run("select group_concat(id || name || \"born on\") from customer "
                            "where id not in (5, 100)");
    }

    VQuery query{&transaction};
};

struct Policy {
    VQueryUpdatePolicy policy;
    bool refreshes;
};

class VODBCPolicyTest : public VODBCEditTest, public testing::WithParamInterface<Policy> {};

TEST_P(VODBCPolicyTest, WritesExactlyTheCurrentRow) {
    ASSERT_TRUE(query.SetUpdatePolicy(GetParam().policy));
    query.SetAutoRefresh(GetParam().refreshes);
    OpenAtFifth();
    const std::string others = Others();
    EXPECT_TRUE(query.SetValue(2, "O'Hara?"));
    EXPECT_TRUE(query.SetValue(3, VDataValue()));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select name, \"born on\" from customer where id = 5"), "O'Hara?|null");
    EXPECT_EQ(TextOf(query.GetValue(2)), "O'Hara?");
    EXPECT_EQ(query.GetCurrentRow(), 5);
    EXPECT_EQ(Others(), others);

    EXPECT_TRUE(query.Add());
    EXPECT_TRUE(query.SetValue(1, 100));
    EXPECT_TRUE(query.SetValue(2, "new"));
    EXPECT_TRUE(query.SetValue(3, "2001-02-03"));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select * from customer where id = 100"),
              "100|new|2001-02-03|null|null");
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 5);
    EXPECT_EQ(Others(), others);

    EXPECT_TRUE(query.Delete()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select group_concat(id) from customer"), "1,2,3,4,6,7,8,9,100");
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 6);
    EXPECT_EQ(query.GetCurrentRow(), 5);
    EXPECT_EQ(Others(), others);
}

INSTANTIATE_TEST_SUITE_P(Policies, VODBCPolicyTest,
                         testing::Values(Policy{VQueryUpdatePolicy::Automatic, true},
                                         Policy{VQueryUpdatePolicy::Cursor, false},
                                         Policy{VQueryUpdatePolicy::Statement, true},
                                         Policy{VQueryUpdatePolicy::Statement, false}));

TEST_F(VODBCEditTest, LeavesNoTraceOfACancelledEdit) {
    for (bool refreshes : {true, false}) {
        query.SetAutoRefresh(refreshes);
        OpenAtFifth();
        EXPECT_TRUE(query.SetValue(2, "typed"));
        EXPECT_EQ(TextOf(query.GetValue(2)), "typed");
        EXPECT_TRUE(query.CancelUpdate());
        EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
        EXPECT_EQ(query.GetEditMode(), VDSEditMode::None);
        EXPECT_TRUE(query.Add(true));
        EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
        EXPECT_TRUE(query.SetValue(2, "typed"));
        EXPECT_TRUE(query.CancelUpdate());
        EXPECT_TRUE(query.MoveNext());
        EXPECT_TRUE(query.MovePrevious());
        EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
        EXPECT_TRUE(query.SetValue(2, "sixth"));
        EXPECT_TRUE(query.MoveNext());
        EXPECT_EQ(outsider.Run("select group_concat(id) from customer where name = 'sixth'"), "5");
        outsider.Run("update customer set name = 'name 5' where id = 5");
    }
}

TEST_F(VODBCEditTest, KeepsWhatTheDatabaseRefusesAndTellsWhy) {
    for (auto policy : {VQueryUpdatePolicy::Cursor, VQueryUpdatePolicy::Statement}) {
        query.SetUpdatePolicy(policy);
        OpenAtFifth();
        EXPECT_TRUE(query.SetValue(1, 6));
        EXPECT_TRUE(query.SetValue(2, "typed"));
        EXPECT_FALSE(query.Update());
        EXPECT_EQ(TellErrors(query),
                  "23000 [Vantrel][ODBC] UNIQUE constraint failed: customer.id\n");
        EXPECT_FALSE(query.MoveNext());
        EXPECT_EQ(query.GetEditMode(), VDSEditMode::Editing);
        EXPECT_EQ(TextOf(query.GetValue(2)), "typed");
        EXPECT_TRUE(query.SetValue(1, "many"));
        EXPECT_FALSE(query.Update());
        EXPECT_EQ(TellErrors(query), "22005 [Vantrel][ODBC] \"many\" is not a number.\n");
        EXPECT_TRUE(query.SetValue(1, 5));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select name from customer where id = 5"), "typed");
    }
}

TEST_F(VODBCEditTest, BringsLongValuesWholeAtEveryMaximumLength) {
    std::string text, bytes;
    for (int i = 0; i < 100'000; ++i) {
        text += static_cast<char>('a' + i * 7 % 26);
        bytes += static_cast<char>(i * 7);
    }
    const VBuffer picture(bytes.size(), bytes.data());
    for (uint32_t length : {0, 1, 40, 30'000, 32'765}) {
        EXPECT_TRUE(query.SetMaxLength(length));
        OpenAtFifth();
        EXPECT_TRUE(query.SetValue(4, text.c_str()));
        EXPECT_TRUE(query.SetValue(5, picture));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select memo from customer where id = 5"), text) << length;
        EXPECT_EQ(query.GetValue(4).GetCHAR(), text.c_str()) << length;
        EXPECT_EQ(query.GetValue(5).GetBINARY(), picture) << length;
        outsider.Run("update customer set memo = null, picture = null");
    }
}

}  // namespace
