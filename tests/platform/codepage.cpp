#include <gtest/gtest.h>
#include <string>

#include "mbstring.h"
#include "on-system.h"
#include "winbase.h"
#include "winerror.h"
#include "winnls.h"

namespace {

std::u16string Wide(const std::string& text) {
    char16_t buffer[200];
    return {buffer, size_t(MultiByteToWideChar(CP_ACP, 0, text.data(), text.size(), buffer, 200))};
}

std::string Ansi(const std::u16string& text) {
    char buffer[200];
    return {buffer, size_t(WideCharToMultiByte(CP_ACP, 0, text.data(), text.size(), buffer, 200,
                                               nullptr, nullptr))};
}

TEST(CodePage, HasAllLetters) {
    struct {
        const char* ansi;
        const char16_t* wide;
    } cases[] = {
        {"plain text, longer than a block", u"plain text, longer than a block"},
        {"Größe und Maß: 5 €", u"Größe und Maß: 5 €"},
        {"Łódź 東京 🙂", u"Łódź 東京 🙂"},
        {"M\xFCller", u"M\xDCFCller"},  // which isn't UTF-8, but comes back
    };
    for (auto& c : cases) {
        EXPECT_EQ(Wide(c.ansi), c.wide);
        EXPECT_EQ(Ansi(c.wide), c.ansi);
    }
    EXPECT_FALSE(IsDBCSLeadByte(0x82));
}

TEST(CodePage, ConvertsJapaneseText) {
    ON_SYSTEM({.codePage = 932});
    struct {
        const char* ansi;
        const char16_t* wide;
    } cases[] = {
        {"a\x82\xA0\xB1\\", u"aあｱ\\"},  // a half-width letter has one byte
        {"all of this is plain \x95\x5C",
         u"all of this is plain 表"},  // ends in a backslash's byte
        {"\x81\xE0", u"≒"},            // has two codes
    };
    for (auto& c : cases) {
        EXPECT_EQ(Wide(c.ansi), c.wide);
        EXPECT_EQ(Ansi(c.wide), c.ansi);
    }
    EXPECT_EQ(Wide("\x87\x90"), u"≒");
    EXPECT_EQ(Wide("a\x82"), u"a?");
    EXPECT_EQ(Wide(std::string("\x82\0b", 3)), std::u16string(u"?\0b", 3));
    EXPECT_EQ(Ansi(u"é"), "?");

    CPINFO info;
    ASSERT_TRUE(GetCPInfo(CP_ACP, &info));
    EXPECT_EQ(info.MaxCharSize, 2);
    EXPECT_STREQ(reinterpret_cast<char*>(info.LeadByte), "\x81\x9F\xE0\xFC");
    EXPECT_EQ(GetACP(), 932);
}

TEST(CodePage, ConvertsThePagesOfOtherTimes) {
    struct {
        UINT codePage;
        const char* ansi;
        const char16_t* wide;
    } cases[] = {
        {1250, "\xA3\xF3\x64\x9F", u"Łódź"},
        {1251, "\xCC\xEE\xF1\xEA\xE2\xE0", u"Москва"},
        {1253, "\xC1\xE8\xDE\xED\xE1", u"Αθήνα"},
        {1254, "\xDD\x7A\x6D\x69\x72", u"İzmir"},
        {1258, "Vi\xEA\xF2t \xD0\xE2\xECt", u"Việt Đất"},
        {874, "\xE4\xB7\xC2", u"ไทย"},
        {932, "\x93\xFA\x96\x7B", u"日本"},
        {1252, "Caf\xE9", u"Café"},
    };
    for (auto& c : cases) {
        char16_t wide[20] = {};
        EXPECT_GT(MultiByteToWideChar(c.codePage, MB_ERR_INVALID_CHARS, c.ansi, -1, wide, 20), 0);
        EXPECT_EQ(std::u16string(wide), c.wide);
        char ansi[20] = {};
        EXPECT_GT(WideCharToMultiByte(c.codePage, 0, c.wide, -1, ansi, 20, nullptr, nullptr), 0);
        EXPECT_STREQ(ansi, c.ansi);
    }
}

TEST(CodePage, ConvertsUtf8) {
    char16_t wide[8];
    EXPECT_EQ(MultiByteToWideChar(CP_UTF8, 0, "Müller", -1, nullptr, 0), 7);
    ASSERT_EQ(MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, "Müller", -1, wide, 8), 7);
    EXPECT_EQ(std::u16string(wide), u"Müller");
    EXPECT_EQ(MultiByteToWideChar(CP_UTF8, 0, "Müller", -1, wide, 6), 0);
    EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
    EXPECT_EQ(MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, "M\xFC", -1, wide, 8), 0);
    EXPECT_EQ(GetLastError(), ERROR_NO_UNICODE_TRANSLATION);
    char bytes[9];
    EXPECT_EQ(WideCharToMultiByte(CP_UTF8, 0, u"Łódź €", 6, bytes, 9, nullptr, nullptr), 0);
    EXPECT_EQ(WideCharToMultiByte(CP_UTF8, 0, u"Łódź", -1, bytes, 9, nullptr, nullptr), 8);
    EXPECT_STREQ(bytes, "Łódź");
}

TEST(CodePage, TellsWhatABufferNeeds) {
    ON_SYSTEM({.codePage = 932});
    char bytes[4];
    EXPECT_EQ(WideCharToMultiByte(932, 0, u"xあ", -1, nullptr, 0, nullptr, nullptr), 4);
    EXPECT_EQ(WideCharToMultiByte(932, 0, u"xあ", -1, bytes, 4, nullptr, nullptr), 4);
    EXPECT_STREQ(bytes, "x\x82\xA0");
    EXPECT_EQ(WideCharToMultiByte(932, 0, u"xあ", -1, bytes, 3, nullptr, nullptr), 0);
    EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);

    char16_t units[2];
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, "\x82\xA0", -1, units, 2), 2);
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, "\x82\xA0", -1, units, 1), 0);
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, MB_ERR_INVALID_CHARS, "\x82", -1, units, 2), 0);
    EXPECT_EQ(GetLastError(), ERROR_NO_UNICODE_TRANSLATION);
    EXPECT_EQ(MultiByteToWideChar(1200, 0, "a", -1, units, 2), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
}

TEST(CodePage, KnowsTheCasesOfWideLetters) {
    ON_SYSTEM({.codePage = 932});
    // Latin, wide Latin, Greek, Cyrillic on both sides of its gap; the last has a trail byte 'A'.
    char text[] = "Ab\x82\x60\x82\x9A\x83\x9F\x84\x4F\x84\x7E\x81\x41";
    EXPECT_STREQ(_mbslwr(text), "ab\x82\x81\x82\x9A\x83\xBF\x84\x80\x84\x7E\x81\x41");
    EXPECT_STREQ(_mbsupr(text), "AB\x82\x60\x82\x79\x83\x9F\x84\x4F\x84\x4E\x81\x41");
}

TEST(CodePage, ComparesCharacterByCharacter) {
    ON_SYSTEM({.codePage = 932});
    EXPECT_LT(_mbsncmp("\xB1", "\x82\xA0", 9), 0);  // one byte comes before two
    EXPECT_LT(_mbsncmp("ab", "abc", 9), 0);
    EXPECT_EQ(_mbsncmp("\x82\xA0x", "\x82\xA0y", 1), 0);
    EXPECT_GT(_mbsncmp("a", "B", 1), 0);
    EXPECT_LT(_mbsnicmp("a\x82\x60", "A\x82\x82", 2), 0);
    EXPECT_EQ(_mbsnicmp("a\x82\x60", "A\x82\x81", SIZE_MAX), 0);
    EXPECT_EQ(_mbsnbicmp("a\x82\x60x", "A\x82\x81y", 3), 0);
    EXPECT_NE(_mbsnbicmp("a\x82\x60x", "A\x82\x81y", 4), 0);
}

}  // namespace
