// A connection to a database file, as applications have it, beside somebody else who has the file
// open too.
#pragma once

#include "odbc.h"
#include "queries.h"
#include "vtransaction.h"

class VODBCTest : public testing::Test {
protected:
    VODBCTest() {
        EXPECT_TRUE(transaction.Create("ODBC"));
        transaction.SetConnectParams(("DATABASE=" + file).c_str());
        EXPECT_TRUE(transaction.Connect()) << TellErrors(transaction);
    }

    const std::string file = NewFile();
    Outsider outsider{file};
    VTransaction transaction;
};
