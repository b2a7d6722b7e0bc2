#include "vguid.h"

#include <gtest/gtest.h>

namespace {

TEST(VGUID, IsEqualWithAllItsBytes) {
    const VGUID id = {0x01020304, 0x0506, 0x0708, {9, 10, 11, 12, 13, 14, 15, 16}};
    const GUID same = {0x01020304, 0x0506, 0x0708, {9, 10, 11, 12, 13, 14, 15, 16}};
    VGUID other = id;
    EXPECT_TRUE(id == same && same == id && id == other && VIsEqualVGUID(id, other));
    other.Data4[7] = 0;
    EXPECT_TRUE(other != same && same != other && id != other && !VIsEqualVGUID(id, other));
}

}  // namespace
