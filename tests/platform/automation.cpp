#include <gtest/gtest.h>
#include <string>

#include "ole2.h"

namespace {

TEST(AutomationString, KnowsItsLength) {
    BSTR text = SysAllocStringLen(u"a\0b", 3);
    EXPECT_EQ(std::u16string(text, SysStringLen(text)), std::u16string(u"a\0b", 3));
    EXPECT_EQ(text[3], 0);
    uint32_t bytes;
    memcpy(&bytes, reinterpret_cast<char*>(text) - 4, 4);  // where automation peers read it
    EXPECT_EQ(bytes, 6);
    EXPECT_EQ(SysStringByteLen(text), 6);
    SysFreeString(text);

    text = SysAllocString(u"");
    EXPECT_EQ(SysStringLen(text), 0);
    SysFreeString(text);
    EXPECT_EQ(SysAllocString(nullptr), nullptr);
    EXPECT_EQ(SysAllocStringLen(nullptr, 0xFFFFFFFF), nullptr);
    EXPECT_EQ(SysStringLen(nullptr), 0);
    SysFreeString(nullptr);
}

}  // namespace
