/*
 * Checks a string that is a single pointer to a counted buffer with a header. Copies share the
 * buffer until one of them is changed, which the tests see by comparing headers. Null and empty
 * text compare as equal but can still be told apart, so many checks ask for GetNull as well.
 */
#include "vsimplestring.h"

#include <gtest/gtest.h>

#include "on-system.h"
#include "varray.h"

namespace {

TEST(VSimpleString, SharesItsTextUntilOneIsChanged) {
    static_assert(sizeof(VSimpleString) == sizeof(void*));
    VSimpleString text = "abc";
    VSimpleString copy = text;
    EXPECT_EQ(text.GetHeader(), copy.GetHeader());
    copy += text;
    // The source lies in the string's own buffer, which may move as it grows. From abcabc, offset
    // 4 is bc, which gives abcabcbc.
    copy += copy.GetAnsiText() + 4;
    copy += '!';
    EXPECT_EQ(copy, "abcabcbc!");
    EXPECT_EQ(text, "abc");
    copy = text;
    EXPECT_TRUE(copy.ToUppercase());
    EXPECT_EQ(copy, "ABC");
    EXPECT_EQ(text, "abc");

    EXPECT_TRUE(text.GrowTo(100));
    const VStringHeader* header = text.GetHeader();
    // There is room for 100 already, so neither the new text nor the appending may replace the
    // buffer.
    text.CreateAnsi("x");
    text += "yz";
    EXPECT_EQ(text.GetHeader(), header);
    EXPECT_EQ(text, "xyz");
}

TEST(VSimpleString, TakesPieces) {
    const VSimpleString text = "abcd";
    EXPECT_EQ(text.Left(2), "ab");
    EXPECT_FALSE(text.Left(0).GetNull());
    EXPECT_EQ(text.Right(2), "cd");
    EXPECT_EQ(text.Right(9).GetHeader(), text.GetHeader());
    EXPECT_EQ(text.Substring(1, 99), "bcd");
    // Starting at the end gives null, whereas Left(0) above gives an empty text that is not null.
    EXPECT_TRUE(text.Substring(4).GetNull());
    EXPECT_EQ(VSimpleString("  a b  ").Strip(), "a b");
    EXPECT_EQ(VSimpleString("   ").Strip(), "");
    // The ends are not stripped here, but the run of three spaces shrinks to one.
    EXPECT_EQ(VSimpleString("   ").Strip(false, true), " ");

    VSimpleString chopped("abcd", 4);
    EXPECT_TRUE(chopped.Chop(1));
    EXPECT_TRUE(chopped.Chop(-1));
    // Two characters are left, so -3 is refused and changes nothing, while 3 further down is
    // accepted and empties the text.
    EXPECT_FALSE(chopped.Chop(-3));
    EXPECT_EQ(chopped, "bc");
    EXPECT_TRUE(chopped.Chop(3));
    EXPECT_FALSE(chopped.GetNull());
    EXPECT_EQ(text, "abcd");
}

TEST(VSimpleString, ComparesAndSearches) {
    EXPECT_EQ(VSimpleString::Compare(VSimpleString(), VSimpleString("")), 0);
    EXPECT_LT(VSimpleString(), VSimpleString("a"));
    EXPECT_EQ(VSimpleString::Compare("aBc", "AbD", false, 2), 0);
    const VSimpleString text = "aBc";
    EXPECT_EQ(text.Position('b'), VSimpleString::kNotFound);
    // Here true ignores case, while in Compare above it is false that does so.
    EXPECT_EQ(text.Position('b', 0, true), 1);
    EXPECT_EQ(text.Position("c", 2), 2);
    EXPECT_EQ(text.Position("", 3), VSimpleString::kNotFound);
}

TEST(VSimpleString, CountsDoubleByteCharactersOnce) {
    ON_SYSTEM({.codePage = 932});
    // The literal is split because b is a hex digit and would otherwise be read as part of the
    // escape. In code page 932 the two bytes are one character, so there are 3 characters in 4
    // bytes.
    VSimpleString text = "a\x82\xA0"
                         "b";
    EXPECT_EQ(text.GetLength(), 3);
    EXPECT_EQ(text.GetSize(), 4);
    EXPECT_EQ(text[1], 0x82A0);
    EXPECT_EQ(text.Position(0x82A0), 1);
    EXPECT_EQ(text.Right(2), "\x82\xA0"
                             "b");
    EXPECT_EQ(VSimpleString("a\x82\xA0"
                            "b",
                            2),
              "a\x82\xA0");
}

TEST(VSimpleString, IsMadeFromNumbersAndItems) {
    VSimpleString text;
    EXPECT_EQ(text.Sprintf("%s %d", "No", 5), 4);
    EXPECT_TRUE(text.Concatf(".%d", 7));
    EXPECT_EQ(text, "No 5.7");
    EXPECT_EQ(VSimpleString(" 42").GetLong(), 42);
    EXPECT_EQ(text.Format("%1%2!d!", "a", 1), 2);
    EXPECT_EQ(text, "a1");
    EXPECT_EQ(text.Format(0x7FFFFFFFul, 0ul), 0);
    EXPECT_FALSE(text.GetNull());
    // Quotes keep a b together, the two commas enclose a null item, and the empty quotes at the
    // end add no fourth item.
    const VArray<VSimpleString> items = VSimpleString("'a b',,c ''").Parse(", ", false, "''");
    ASSERT_EQ(items.GetCount(), 3);
    EXPECT_EQ(items[0], "a b");
    EXPECT_TRUE(items[1].GetNull());
    EXPECT_EQ(items[2], "c");
}

TEST(VSimpleString, HoldsNoUnicodeText) {
    VSimpleString text = "abc";
    EXPECT_FALSE(text.Concat(u"d"));
    EXPECT_EQ(text, "abc");
    // A refused Concat leaves the old text alone, but a refused SetUnicodeText clears it to null.
    EXPECT_FALSE(text.SetUnicodeText(u"d"));
    EXPECT_TRUE(text.GetNull());
}

}  // namespace
