#include "vguid.h"

#include <gtest/gtest.h>

#include "vstring.h"

namespace {

TEST(VGUID, IsEqualWithAllItsBytes) {
    const VGUID id = {0x01020304, 0x0506, 0x0708, {9, 10, 11, 12, 13, 14, 15, 16}};
    const GUID same = {0x01020304, 0x0506, 0x0708, {9, 10, 11, 12, 13, 14, 15, 16}};
    VGUID other = id;
    EXPECT_TRUE(id == same && same == id && id == other && VIsEqualVGUID(id, other));
    other.Data4[7] = 0;
    EXPECT_TRUE(other != same && same != other && id != other && !VIsEqualVGUID(id, other));
}

TEST(VOleWGUIDManager, ReadsWhatItWrites) {
    VGUID made, read{};
    VString text;
    ASSERT_TRUE(VOleWGUIDManager::GenerateVGUID(made));
    EXPECT_FALSE(VOleWGUIDManager::IsNull(made));
    EXPECT_TRUE(VOleWGUIDManager::VGUIDToVString(made, text));
    EXPECT_EQ(text.GetLength(), 38);
    EXPECT_TRUE(VOleWGUIDManager::VStringToVGUID(text, read) && read == made);
    for (const char* wrong : {"", "{", "{01020304-0506-0708-090A-0B0C0D0E0F1}", "Orders"})
        EXPECT_FALSE(VOleWGUIDManager::VStringToVGUID(wrong, read));
    EXPECT_FALSE(VOleWGUIDManager::ProgIDToVGUID("Nobody.Application", read));
    EXPECT_TRUE(read == made);
    EXPECT_FALSE(VOleWGUIDManager::VGUIDToProgID(made, text));
    EXPECT_EQ(text.GetLength(), 38);
}

}  // namespace
