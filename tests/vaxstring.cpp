#include "vaxstring.h"

#include <gtest/gtest.h>
#include <utility>

#include "ole2.h"

namespace {

TEST(VAXString, MakesEachFormFromTheOther) {
    VAXString text = "abc";
    char16_t* handle = text.GetHandle();
    EXPECT_EQ(std::u16string(handle, SysStringLen(handle)), u"abc");
    EXPECT_EQ(text[1], 'b');
    EXPECT_EQ(text.GetHandle(), handle);
    text += 'd';
    EXPECT_EQ(SysStringLen(text.GetHandle()), 4);

    text.SetHandle(SysAllocString(u"\u03A9"), false, true);
    EXPECT_EQ(text, u"\u03A9");
    EXPECT_EQ(text + "x", u"\u03A9x");
    EXPECT_EQ(u"x" + text.Left(1), u"x\u03A9");
    text = std::as_const(text);
    EXPECT_EQ(text, u"\u03A9");
}

TEST(VAXString, HasNoHandleBeforeItWasReadOrWritten) {
    VAXString text;
    EXPECT_EQ(text.GetHandle(), nullptr);
    EXPECT_EQ(text, "");
    EXPECT_NE(text.GetHandle(), nullptr);
}

TEST(VAXString, LeavesHandlesToTheirOwners) {
    char16_t* mine = SysAllocString(u"mine");
    char16_t* copy;
    char16_t* relinquished;
    {
        VAXString text(mine, false, false);
        copy = text.GetHandle(true);
        relinquished = text.RelinquishHandle();
        EXPECT_NE(relinquished, mine);

        text = "abc";
        EXPECT_TRUE(text.SetHandle(text.GetHandle(), false, true));
        EXPECT_EQ(text, "abc");
        SysFreeString(text.RelinquishHandle());
        EXPECT_EQ(text, "abc");
        VAXString other = text;
        other.SetHandle(mine, false, false);
        other += "!";
    }
    for (char16_t* handle : {mine, copy, relinquished}) {
        EXPECT_EQ(std::u16string(handle), u"mine");
        SysFreeString(handle);
    }
}

}  // namespace
