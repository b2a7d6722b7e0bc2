#include "vbuffer.h"

#include <cstring>
#include <gtest/gtest.h>
#include <string>

#include "vstring.h"

namespace {

VBuffer Bytes(const char* text) {
    return VBuffer(std::strlen(text), text);
}

std::string TextOf(const VBuffer& buffer) {
    return std::string(reinterpret_cast<const char*>(buffer.GetBuffer()), buffer.GetSize());
}

TEST(VBuffer, CopiesSharedBytesBeforeAChange) {
    const VBuffer a = Bytes("abc");
    VBuffer b = a;
    EXPECT_EQ(a.GetBuffer(), b.GetBuffer());

    EXPECT_TRUE(b.SetByte(0, 'x'));
    EXPECT_EQ(TextOf(b), "xbc");
    b = a;
    EXPECT_TRUE(b.Fill('z'));
    EXPECT_EQ(TextOf(b), "zzz");
    b = a;
    b.Lock(1)[2] = 'd';
    EXPECT_EQ(TextOf(b), "abd");
    b = a;
    EXPECT_TRUE(b.ReallocateRef(1));
    EXPECT_EQ(TextOf(a), "abc");
}

TEST(VBuffer, GrowsByPieces) {
    std::string text;
    VBuffer buffer;
    int moves = 0;
    for (int i = 0; i < 2000; ++i) {
        const unsigned char* before = buffer.GetBuffer();
        const VBuffer copy = i % 500 ? VBuffer() : buffer;
        buffer += Bytes(std::to_string(i).c_str());
        moves += buffer.GetBuffer() != before;
        EXPECT_EQ(TextOf(copy), i % 500 ? "" : text);
        text += std::to_string(i);
    }
    EXPECT_EQ(TextOf(buffer), text);
    EXPECT_LT(moves, 40);
}

TEST(VBuffer, GivesItsBytesByIndex) {
    VBuffer buffer = Bytes("abc");
    buffer[1] = buffer[2];
    EXPECT_EQ(TextOf(buffer), "acc");
    EXPECT_EQ(buffer[3], 0);
    buffer[3] = 'd';
    buffer[-1] = 'd';
    EXPECT_EQ(TextOf(buffer), "acc");
}

TEST(VBuffer, TellsNullFromEmpty) {
    VBuffer null, empty;
    EXPECT_TRUE(empty.ReallocateRef(0));
    EXPECT_FALSE(empty.GetNull());
    EXPECT_TRUE(null != empty);
    EXPECT_TRUE(null == VBuffer::GetNullBuffer());
    EXPECT_TRUE(empty.Fill(1));
    EXPECT_TRUE(empty.Concat(empty));
    EXPECT_EQ(empty.GetSize(), 0);

    EXPECT_FALSE(null.Fill(1));
    EXPECT_FALSE(null.SetByte(0, 5));
    EXPECT_EQ(null.GetSize(), 1);
    EXPECT_NE(VBuffer().Lock(0), nullptr);
}

TEST(VBuffer, TakesTheBytesOfAText) {
    EXPECT_EQ(TextOf(VBuffer(VString(u"caf\u00E9"))), "café");
    EXPECT_EQ(VBuffer(VString("abc"), true).GetSize(), 4);
    VBuffer empty{VString()};
    EXPECT_FALSE(empty.GetNull());
    EXPECT_EQ(empty.GetSize(), 0);
}

TEST(VBuffer, AppendsEvenToItself) {
    VBuffer buffer;
    buffer += Bytes("ab");
    buffer += buffer;
    EXPECT_EQ(TextOf(buffer + Bytes("c")), "ababc");
    EXPECT_EQ(TextOf(buffer), "abab");
}

TEST(VBuffer, AdoptsOrCopiesBlocks) {
    unsigned char lent[] = "lent";
    {
        VBuffer buffer(4, lent, false, false);
        EXPECT_EQ(buffer.GetBuffer(), lent);
        VBuffer owner(3, new unsigned char[3], false, true);
        VBuffer copied(3, new unsigned char[3], true, true);
        owner = buffer;
        EXPECT_TRUE(owner.Create(owner, true));
        EXPECT_NE(owner.GetBuffer(), lent);
    }

    VBuffer buffer = Bytes("abcdef");
    EXPECT_TRUE(buffer.Create(3, buffer.Lock(0) + 2));
    EXPECT_EQ(TextOf(buffer), "cde");
    EXPECT_FALSE(buffer.GrowTo(1ul << 60));
    EXPECT_EQ(TextOf(buffer), "cde");
    EXPECT_FALSE(buffer.Create(1ul << 60, nullptr));
    EXPECT_TRUE(buffer.GetNull());
}

}  // namespace
