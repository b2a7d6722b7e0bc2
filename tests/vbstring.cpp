#include "vbstring.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <string>

#include "ole2.h"
#include "vbuffer.h"
#include "vstring.h"

namespace {

std::u16string TextOf(const VBString& string) {
    return {string.GetHandle() ? string.GetHandle() : u"(none)", string.GetLength()};
}

TEST(VBString, TakesAndGivesText) {
    const VBString name = "Müller €";
    EXPECT_EQ(name.GetLength(), 8);
    EXPECT_EQ(name.GetByteLength(), 16);
    EXPECT_EQ(TextOf(name).back(), u'€');
    EXPECT_EQ(VString(name), "Müller €");
    EXPECT_EQ(VBuffer(name), VBuffer(VString("Müller €")));
    EXPECT_EQ(VString(VBString(VString(u"Ω"))), u"Ω");
}

TEST(VBString, TellsNoTextFromAnEmptyOne) {
    const VBString none, empty = "";
    EXPECT_EQ(none.GetHandle(), nullptr);
    EXPECT_EQ(none.CopyHandle(), nullptr);
    EXPECT_NE(empty.GetHandle(), nullptr);
    EXPECT_EQ(VBString(static_cast<const char*>(nullptr)).GetHandle(), nullptr);
    EXPECT_EQ(VBString(static_cast<char16_t*>(nullptr)).GetHandle(), nullptr);
    EXPECT_EQ(VBString(VBuffer()).GetHandle(), nullptr);
    for (const VBString& text : {none, empty}) {
        EXPECT_EQ(text.GetLength(), 0);
        EXPECT_EQ(text.GetByteLength(), 0);
        EXPECT_EQ(VString(text), "");
        EXPECT_EQ(VBuffer(text).GetSize(), 0);
        EXPECT_EQ(TextOf(text + VBString("a")), u"a");
        EXPECT_EQ(TextOf(text + text), u"");
    }
    EXPECT_NE((none + none).GetHandle(), nullptr);
}

TEST(VBString, KeepsNullCharacters) {
    const std::u16string text{u"a\0b", 3};
    VBString string(text.size(), text.data());
    EXPECT_EQ(TextOf(VBString(string)), text);
    EXPECT_EQ(TextOf(VBString(string.GetHandle())), text);
    EXPECT_EQ(TextOf(string + string), text + text);
    EXPECT_EQ(TextOf(VBString(VBuffer(3, "a\0b"))), text);
    EXPECT_EQ(VBuffer(string), VBuffer(3, "a\0b"));
    EXPECT_EQ(VString(string), "a");
}

TEST(VBString, OwnsWhatItIsGivenAndGivesCopies) {
    VBString string = "one";
    string.SetHandle(SysAllocString(u"two"));
    string.SetHandle(string.GetHandle());
    const VBString& same = string;
    string = same;
    char16_t* copy = string;
    string = SysAllocString(u"three");
    EXPECT_EQ(TextOf(string), u"three");
    string = VBString("four");
    EXPECT_EQ(TextOf(string), u"four");
    string.Clear();
    EXPECT_EQ(string.GetHandle(), nullptr);
    EXPECT_EQ(std::u16string(copy), u"two");
    VBString::FreeString(copy);
}

TEST(VBString, LeavesRoomForTheCallersCharacters) {
    VBString string(3, nullptr);
    std::copy_n(u"abc", 3, string.GetHandle());
    EXPECT_EQ(TextOf(string), u"abc");
    EXPECT_EQ(VBString(1ul << 32, nullptr).GetHandle(), nullptr);
}

}  // namespace
