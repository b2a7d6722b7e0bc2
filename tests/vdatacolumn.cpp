#include "vdatacolumn.h"

#include <gtest/gtest.h>
#include <utility>

#include "sqlext.h"

namespace {

TEST(VDataColumn, SharesItsDescription) {
    struct Price : VDataColumnReference {
        Price() {
            fName = "Price";
            fUpdatable = 0;
            fType = SQL_INTEGER;
        }
    };
    VDataColumn column;
    column.Create(new Price, true);
    VDataColumn copy = column;
    column = std::as_const(column);
    column.Clear();
    EXPECT_EQ(copy.GetName(), "Price");
    EXPECT_TRUE(copy.GetReadOnly());
    EXPECT_EQ(copy.GetNativeType(), VDataType::ULONG);
    EXPECT_TRUE(copy.GetCaseSensitive());
    EXPECT_FALSE(copy.SetValue(5));  // it belongs to no source

    EXPECT_EQ(column.GetIndex(), -1);
    EXPECT_EQ(column.GetName(), "");
    EXPECT_EQ(column.GetNullable(), 2);
    EXPECT_FALSE(column.GetReadOnly());
    EXPECT_FALSE(column.GetCaseSensitive());
    EXPECT_EQ(column.GetNativeType(), VDataType::Null);
    EXPECT_TRUE(column.GetValue() == VDataValue());
}

TEST(VDataColumn, HasATypeForItsValues) {
    struct {
        int sqlType, ifSigned, ifUnsigned;
    } cases[] = {
        {SQL_BIT, VDataType::BIT, VDataType::BIT},
        {SQL_TINYINT, VDataType::STINYINT, VDataType::UTINYINT},
        {SQL_SMALLINT, VDataType::SSHORT, VDataType::USHORT},
        {SQL_INTEGER, VDataType::SLONG, VDataType::ULONG},
        {SQL_REAL, VDataType::FLOAT, VDataType::FLOAT},
        {SQL_FLOAT, VDataType::DOUBLE, VDataType::DOUBLE},
        {SQL_DOUBLE, VDataType::DOUBLE, VDataType::DOUBLE},
        {SQL_TIMESTAMP, VDataType::TIMESTAMP, VDataType::TIMESTAMP},
        {SQL_LONGVARBINARY, VDataType::BINARY, VDataType::BINARY},
        {SQL_NUMERIC, VDataType::CHAR, VDataType::CHAR},
        {SQL_BIGINT, VDataType::CHAR, VDataType::CHAR},
        {1234, VDataType::CHAR, VDataType::CHAR},
    };
    for (auto& c : cases) {
        EXPECT_EQ(VDataColumnReference::ColumnTypeToNativeType(c.sqlType, false), c.ifSigned);
        EXPECT_EQ(VDataColumnReference::ColumnTypeToNativeType(c.sqlType, true), c.ifUnsigned);
    }
}

TEST(VDataError, IsTheSameWithItsStateOrMessage) {
    VDataError error(-1, 59, true, "Lost", "08s01", 42);
    EXPECT_EQ(error.GetSQLState(), "08s01");
    EXPECT_EQ(error, VDataError(-1, 0, true, "Gone", "08S01"));
    EXPECT_EQ(error, VDataError(-1, 0, true, "Lost", "HY000"));
    EXPECT_NE(error, VDataError(-1, 0, true, "Gone", "HY000"));
    EXPECT_NE(error, VDataError(1, 59, true, "Lost", "08s01", 42));
    EXPECT_EQ(VDataError(-1, 0, true, "", "0123456789").GetSQLState(), "");

    EXPECT_EQ(VDataError("Lost").GetErrorCode(), VDataError::kMessageOnly);
    EXPECT_EQ(VDataError("").GetErrorCode(), 0);
    EXPECT_EQ(VDataError::GetNullErrorArray()[0].GetErrorMessage(), "");
}

}  // namespace
