#include <gtest/gtest.h>
#include <string>
#include <string_view>

#include "windows.h"

namespace {

TEST(GlobalMemory, MovesWithoutLosingHandleOrContents) {
    HGLOBAL memory = GlobalAlloc(GHND | GMEM_SHARE, 5);
    char* text = static_cast<char*>(GlobalLock(memory));
    EXPECT_EQ(std::string_view(text, 5), std::string_view("\0\0\0\0\0", 5));
    memcpy(text, "hello", 5);
    EXPECT_EQ(GlobalFlags(memory), 1);
    EXPECT_FALSE(GlobalReAlloc(memory, 100'000, 0));  // while it is locked
    EXPECT_FALSE(GlobalUnlock(memory));
    EXPECT_EQ(GlobalFlags(memory), 0);

    EXPECT_EQ(GlobalReAlloc(memory, 100'000, GMEM_ZEROINIT), memory);
    EXPECT_EQ(GlobalSize(memory), 100'000);
    text = static_cast<char*>(GlobalLock(memory));
    EXPECT_EQ(std::string_view(text, 7), std::string_view("hello\0\0", 7));
    EXPECT_EQ(text[99'999], 0);
    GlobalUnlock(memory);

    EXPECT_EQ(GlobalFree(memory), nullptr);
    EXPECT_EQ(GlobalFree(memory), memory);
    EXPECT_EQ(GlobalFlags(memory), GMEM_INVALID_HANDLE);
    EXPECT_EQ(GlobalLock(memory), nullptr);
}

TEST(GlobalMemory, IsItsOwnHandleWhenFixed) {
    HGLOBAL memory = GlobalAlloc(GMEM_FIXED, 3);
    memcpy(memory, "abc", 3);
    EXPECT_EQ(GlobalLock(memory), memory);
    EXPECT_TRUE(GlobalUnlock(memory));
    EXPECT_EQ(GlobalReAlloc(memory, 2, 0), memory);
    EXPECT_EQ(GlobalSize(memory), 2);
    EXPECT_FALSE(GlobalReAlloc(memory, 50'000, 0));
    memory = GlobalReAlloc(memory, 50'000, GMEM_MOVEABLE);
    EXPECT_EQ(std::string_view(static_cast<char*>(memory), 2), "ab");
    EXPECT_EQ(GlobalFree(memory), nullptr);

    memory = GlobalAlloc(0, 0);
    EXPECT_EQ(GlobalSize(memory), 0);
    EXPECT_EQ(GlobalFree(memory), nullptr);
}

TEST(Memory, IsProbedWithoutFaulting) {
    static const char constant[] = "text";
    std::string text(10'000'000, 'x');
    EXPECT_FALSE(IsBadReadPtr(constant, 4));
    EXPECT_TRUE(IsBadWritePtr(const_cast<char*>(constant), 4));
    EXPECT_FALSE(IsBadWritePtr(text.data(), text.size()));
    EXPECT_TRUE(IsBadReadPtr(nullptr, 1));
    EXPECT_TRUE(IsBadReadPtr(constant, ~SIZE_T{0}));
    EXPECT_TRUE(IsBadReadPtr(reinterpret_cast<void*>(0xDEADBEEF00), 8));
}

}  // namespace
