/*
 * Checks an identifier that holds either a 16-bit number or its own copy of a name.
 */
#include "vresourceid.h"

#include <gtest/gtest.h>

namespace {

TEST(VResourceID, HoldsANumberOrACopyOfAName) {
    VResourceID id(70000);
    // Only the low 16 bits remain: 70000 - 65536 = 4464.
    EXPECT_EQ(id.GetNumber(), 4464u);
    EXPECT_EQ(id.GetName(), reinterpret_cast<const char*>(4464));
    EXPECT_TRUE(id.Create(nullptr));
    EXPECT_EQ(id.GetNumber(), 4464u);

    char name[] = "Logo";
    EXPECT_TRUE(id.Create(name));
    VResourceID copy(id);
    name[0] = '-';
    EXPECT_STREQ(id.GetName(), "Logo");
    EXPECT_EQ(id.GetNumber(), 0u);
    EXPECT_NE(copy.GetName(), id.GetName());

    // The source lies inside the name being replaced, so it must be copied before that is
    // released.
    EXPECT_TRUE(id.Create(id.GetName() + 1));
    EXPECT_STREQ(id.GetName(), "ogo");
    EXPECT_FALSE(id.Create(nullptr));
    EXPECT_EQ(id.GetName(), nullptr);
    EXPECT_STREQ(copy.GetName(), "Logo");
}

}  // namespace
