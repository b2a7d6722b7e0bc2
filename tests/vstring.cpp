#include "vstring.h"

#include <atomic>
#include <climits>
#include <gtest/gtest.h>
#include <random>
#include <sstream>
#include <thread>
#include <vector>

#include "on-system.h"
#include "varray.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "vsimplestring.h"
#include "winbase.h"
#include "winerror.h"
#include "winnls.h"

namespace {

// Puts a VString through random edits and does the same to a list of character codes.
class Editor {
public:
    Editor(std::vector<char16_t> alphabet, unsigned int seed)
        : fAlphabet(alphabet), fRandom(seed) {}

    void Run(int edits) {
        for (int i = 0; i < edits && !testing::Test::HasFailure(); ++i) {
            const Codes before = fModel;
            // A text that others share is edited in another way than one's own.
            const VString copy(fText, Random(2));
            const int edit = Random(12);
            Edit(edit);
            SCOPED_TRACE("edit " + std::to_string(i) + " of kind " + std::to_string(edit));
            Check(fText, fModel);
            Check(copy, before);
            if (Random(4) == 0)
                fText = copy, fModel = before;
        }
    }

private:
    using Codes = std::vector<char16_t>;

    static std::string Bytes(const Codes& codes) {
        std::string bytes;
        if (::GetACP() == CP_UTF8) {
            bytes.resize(3 * codes.size());
            bytes.resize(::WideCharToMultiByte(CP_ACP, 0, codes.data(),
                                               static_cast<int>(codes.size()), bytes.data(),
                                               static_cast<int>(bytes.size()), nullptr, nullptr));
            return bytes;
        }
        for (char16_t code : codes) {
            if (code > 0xFF)
                bytes += static_cast<char>(code >> 8);
            bytes += static_cast<char>(code);
        }
        return bytes;
    }

    int Random(int count) { return static_cast<int>(fRandom() % count); }
    char16_t RandomCode() { return fAlphabet[Random(static_cast<int>(fAlphabet.size()))]; }
    Codes RandomCodes(int most) {
        Codes codes(Random(most + 1));
        for (char16_t& code : codes)
            code = RandomCode();
        return codes;
    }

    void Append(const Codes& codes) { fModel.insert(fModel.end(), codes.begin(), codes.end()); }

    void Edit(int kind) {
        const int length = static_cast<int>(fModel.size());
        const int place = Random(length + 2);
        const int end = std::min(place, length);
        switch (kind) {
        case 0: {
            const Codes codes = RandomCodes(40);
            fText += Bytes(codes).c_str();
            return Append(codes);
        }
        case 1: {
            const Codes codes = RandomCodes(5);
            fText += VString(VString(Bytes(codes).c_str()).GetUnicodeText());
            return Append(codes);
        }
        case 2: {
            const char16_t code = RandomCode();
            fText += code;
            return fModel.push_back(code);
        }
        case 3:
            if (length > 200)
                return;
            Random(2) ? fText += fText : fText += fText.GetAnsiText();
            return Append(Codes(fModel));
        case 4: {
            const char16_t code = RandomCode();
            EXPECT_EQ(fText.SetCharacter(place, code), place < length);
            if (place < length)
                fModel[place] = code;
            return;
        }
        case 5:
            EXPECT_EQ(fText.Chop(place), length > 0);
            fModel.erase(fModel.begin(), fModel.begin() + end);
            return;
        case 6:
            EXPECT_EQ(fText.Chop(-place), length > 0 && place <= length);
            if (place <= length)
                fModel.resize(length - place);
            return;
        case 7: EXPECT_TRUE(fText.Truncate(place)); return fModel.resize(end);
        case 8:
            fText = fText.Substring(place, 30) + fText.Left(place);
            std::rotate(fModel.begin(), fModel.begin() + end, fModel.end());
            if (length - end > 30)
                fModel.erase(fModel.begin() + 30, fModel.begin() + (length - end));
            return;
        case 9: {
            fText.Trim();
            while (!fModel.empty() && fModel.back() == ' ')
                fModel.pop_back();
            while (!fModel.empty() && fModel.front() == ' ')
                fModel.erase(fModel.begin());
            return;
        }
        case 10: {
            const Codes codes = RandomCodes(80);
            std::strcpy(fText.Lock(Bytes(codes).size()), Bytes(codes).c_str());
            EXPECT_TRUE(fText.Unlock());
            fModel = codes;
            return;
        }
        case 11: EXPECT_TRUE(fText.SetType(VStringType::Unicode)); return;
        }
    }

    void Check(const VString& text, const Codes& model) {
        ASSERT_EQ(text.GetAnsiText(), Bytes(model));
        EXPECT_EQ(text.GetLength(), model.size());
        EXPECT_EQ(text.GetAnsiSize(), Bytes(model).size());
        if (Random(2)) {
            EXPECT_EQ(VString(text.GetUnicodeText()).GetAnsiText(), Bytes(model));
        }
        if (Random(2)) {
            for (int i = Random(3); i <= static_cast<int>(model.size()); i += 1 + Random(3))
                EXPECT_EQ(text[i], i < static_cast<int>(model.size()) ? model[i] : 0);
        }
        const char16_t code = RandomCode();
        auto found = std::find(model.begin(), model.end(), code);
        EXPECT_EQ(text.Position(code),
                  found == model.end() ? VString::kNotFound : found - model.begin());
    }

    const Codes fAlphabet;
    std::minstd_rand fRandom;
    VString fText;
    Codes fModel;
};

TEST(VString, AgreesWithAModelThroughRandomEdits) {
    Editor({'a', 'b', 'Z', ' ', 0xE9, 0x141, 0x6771}, 1).Run(20000);
}

TEST(VString, AgreesWithAModelOnDoubleByteCodePage) {
    ON_SYSTEM({.codePage = 932});
    Editor({'a', 'A', ' ', 0xB1, 0x82A0, 0x8341}, 2).Run(20000);
}

TEST(VString, BearsHalvesOfDoubleByteCharacters) {
    ON_SYSTEM({.codePage = 932});
    VString text("a\x82\xA0", 2);
    EXPECT_EQ(text, "a\x82\xA0");
    text = "a\x82";
    EXPECT_EQ(text.GetLength(), 2);
    EXPECT_EQ(text[1], 0x82);
    EXPECT_EQ(text.Right(1), "\x82");
    text += "\xA0";
    EXPECT_EQ(text.GetLength(), 2);
    EXPECT_EQ(text[1], 0x82A0);
    EXPECT_EQ(text, u"a\u3042");
    EXPECT_EQ(text.Position('\xA0'), VString::kNotFound);
}

// A character counts once, however many bytes it has.
template <class Text>
void CheckLetters() {
    struct {
        const char *letter, *other;  // the same one in the other case
        unsigned long size;
        char16_t code;
    } cases[] = {{"a", "A", 1, u'a'},    {"é", "É", 2, u'é'}, {"ł", "Ł", 2, u'ł'},
                 {"東", "東", 3, u'東'}, {"ḋ", "Ḋ", 3, u'ḋ'}, {"🙂", "🙂", 4, 0xFFFD},
                 {"𐐨", "𐐀", 4, 0xFFFD}};
    for (auto& [letter, other, size, code] : cases) {
        SCOPED_TRACE(letter);
        Text text = "x";
        text += letter;
        text += 'y';
        for (size_t i = 0; i < size; ++i)
            text += letter[i];  // as programs copy texts byte by byte
        ASSERT_EQ(text, (std::string("x") + letter + "y" + letter).c_str());
        EXPECT_EQ(text.GetLength(), 4);
        EXPECT_EQ(text[1], code);
        EXPECT_EQ(text[2], u'y');
        EXPECT_EQ(text[3], code);
        EXPECT_EQ(text[4], 0);
        EXPECT_EQ(text.Position("y"), 2);
        EXPECT_EQ(text.Position(letter, 2), 3);
        EXPECT_EQ(text.Position("z"), Text::kNotFound);
        EXPECT_EQ(text.Left(2), (std::string("x") + letter).c_str());
        EXPECT_EQ(text.Right(2), (std::string("y") + letter).c_str());
        EXPECT_EQ(text.Substring(1, 1), letter);
        EXPECT_EQ(Text(letter, 1), letter);
        EXPECT_LT(Text::Compare("x", text), 0);

        Text upper = text;
        EXPECT_TRUE(upper.ToUppercase());
        EXPECT_EQ(upper, (std::string("X") + other + "Y" + other).c_str());
        EXPECT_EQ(Text::Compare(upper, text, false), 0);
        EXPECT_TRUE(upper.ToLowercase());
        EXPECT_EQ(upper, text);
        EXPECT_TRUE(text.Chop(-1));
        EXPECT_TRUE(text.Chop(1));
        EXPECT_EQ(text, (std::string(letter) + "y").c_str());
        EXPECT_TRUE(text.Truncate(1));
        EXPECT_EQ(text, letter);
    }
}

TEST(VString, CountsLettersOfAnySizeOnce) {
    CheckLetters<VString>();
    CheckLetters<VSimpleString>();

    VString text = "Łódź 🙂";
    EXPECT_EQ(text.GetUnicodeLength(), 7);
    EXPECT_TRUE(text.SetCharacter(0, u'東') && text.SetCharacter(1, 'o') &&
                text.SetCharacter(5, u'!'));
    EXPECT_EQ(text, "東odź !");
    EXPECT_EQ(text.Position("ODŹ", 0, false), 1);
    EXPECT_EQ(VString::Compare("łan", "ŁÓDŹ", false, 1), 0);
    EXPECT_GT(VString::Compare("łodz", "lody", false), 0);
    // So does a text that came as UTF-16.
    const VString party = u"🎉 Örtliche party";
    EXPECT_EQ(party.Left(party.Position("party")), "🎉 Örtliche ");
    EXPECT_EQ(party.Substring(2, 3), "Ört");
    EXPECT_EQ(VString::Compare(party, "🎉 örtliche PARTY", false), 0);
    // Bytes that are no UTF-8 count as well, and survive the way through UTF-16.
    const VString old = "M\xFCller, 20 \xB0, \xC3\xF0\x9F\x99";
    EXPECT_EQ(VString(old.GetUnicodeText()), old);
    EXPECT_EQ(old.GetLength(), old.GetAnsiSize());
    EXPECT_EQ(old.Substring(11, 2), "\xB0,");
    // As long as it grows, a text is counted where it was changed.
    VString grown = "";
    for (int i = 0; i < 500; ++i) {
        grown += "\xF0\x9F\x99\x82"[i % 4];
        EXPECT_EQ(grown.GetLength(), i / 4 + (i % 4 + 1) % 4 + (i % 4 == 3));
    }
}

TEST(VString, IsUsedLikeAnyText) {
    VString name = "Customer";
    const VString copy = name;
    name += '!';
    name = "Dear " + name + u" \u20AC" + '5';
    EXPECT_EQ(name, "Dear Customer! €5");
    EXPECT_EQ(name, u"Dear Customer! \u20AC5");
    EXPECT_EQ(copy, "Customer");
    EXPECT_LT(copy, name);
    EXPECT_GT("D", copy);
    EXPECT_EQ(name[0], 'D');

    std::stringstream stream("averyveryveryveryveryverylongword next cut");
    VString first, second, third = "old";
    char16_t cut[3];
    stream >> first >> second >> cut >> third;
    EXPECT_EQ(first, "averyveryveryveryveryverylongword");
    EXPECT_EQ(second, "next");
    EXPECT_EQ(std::u16string(cut), u"cu");
    EXPECT_EQ(third, "");
    std::ostringstream out;
    out << name.Left(4) << u" \u20AC";
    EXPECT_EQ(out.str(), "Dear €");
}

TEST(VString, TellsNullFromEmpty) {
    VString text;
    EXPECT_TRUE(text.GetNull());
    EXPECT_EQ(text, "");
    EXPECT_EQ(text, VString::GetEmptyString());
    EXPECT_STREQ(text.GetAnsiText(), "");
    EXPECT_EQ(text.GetUnicodeText()[0], 0);

    text = static_cast<const char*>(nullptr);
    EXPECT_TRUE(text.GetNull());
    text = "";
    EXPECT_FALSE(text.GetNull());
    EXPECT_TRUE(text.GetEmpty());
    text = "abc";
    text = static_cast<const char*>(nullptr);
    EXPECT_FALSE(text.GetNull());
    EXPECT_EQ(text, "");
    text.Clear();
    EXPECT_TRUE(text.GetNull());
}

TEST(VString, ReadsNumbers) {
    struct {
        const char* text;
        long value;
        bool ok;
    } cases[] = {
        {"42", 42, true},    {" 42", 42, true},
        {"42 ", 42, false},  {"-7", -7, true},
        {"12ab", 12, false}, {"  ", 0, false},
        {"", 0, false},      {"99999999999999999999", LONG_MAX, false},
    };
    for (auto& c : cases) {
        bool ok = !c.ok;
        EXPECT_EQ(VString(c.text).GetLong(&ok), c.value) << c.text;
        EXPECT_EQ(ok, c.ok) << c.text;
        EXPECT_EQ(VString(c.text).ConvertToLong(), c.value) << c.text;
    }
    bool ok = false;
    EXPECT_EQ(VString("nan").GetDouble(&ok), 0);
    EXPECT_FALSE(ok);
    EXPECT_EQ(VString(u"2.5").GetDouble(&ok), 2.5);
    EXPECT_TRUE(ok);
    EXPECT_EQ(VString("-1").GetULong(), ULONG_MAX);
}

TEST(VString, LosesNothingByReadingAsAnsi) {
    // Half a pair is '?' in ANSI text, but only there.
    VString text = u" \xD83Dmega ";
    EXPECT_EQ(text[1], '?');
    EXPECT_EQ(text.Position("mega"), 2);
    EXPECT_TRUE(text.Trim() && text.Truncate(4) && text.Chop(-1));
    text += u"\xD83D";
    EXPECT_EQ(text, u"\xD83Dme\xD83D");
}

TEST(VString, UsesConstantTextWhereItStands) {
    const char* const kText = "abc";
    VConstantString constant = kText;
    VConstantString other;
    other = constant;
    EXPECT_EQ(other.GetAnsiText(), kText);
    VString copy = constant;
    EXPECT_NE(copy.GetAnsiText(), kText);

    EXPECT_EQ(other, u"abc");
    other += 'd';
    EXPECT_EQ(other, "abcd");
    EXPECT_EQ(constant.GetAnsiText(), kText);
    other = constant;
    EXPECT_EQ(other, "abc");
}

// The strings 16 to 31, of which there are these.
[[gnu::section("vresources"), gnu::used, gnu::aligned(4)]] const unsigned char kStrings[] = {
    // clang-format off
    46, 0, 0, 0, 32, 0, 0, 0,  0xFF, 0xFF, 6, 0,  0xFF, 0xFF, 2, 0,
    0, 0, 0, 0, 0, 0,  9, 4,  0, 0, 0, 0, 0, 0, 0, 0,
    0, 0,  5, 0, 'H', 0, 'e', 0, 'l', 0, 'l', 0, 0xF6, 0,  2, 0, 'Y', 0, 'o', 0,
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    // clang-format on
};
constexpr int kHello = 17, kYou = 18;

TEST(VString, ComesFromStringTables) {
    EXPECT_EQ(VString(VResourceID(kHello)), "Hellö");
    for (const VResourceID& missing : {VResourceID(16), VResourceID(500), VResourceID("Hello")}) {
        VString text = "old";
        EXPECT_TRUE(text.Create(missing));
        EXPECT_TRUE(text.GetEmpty() && !text.GetNull());
    }

    char text[4] = "old";
    EXPECT_FALSE(VString::LoadString(kHello, text, 0));
    EXPECT_TRUE(VString::LoadString(kHello, text, 3));
    EXPECT_STREQ(text, "He");
    EXPECT_FALSE(VString::LoadString(500, text, 4));
    EXPECT_STREQ(text, "");
}

TEST(VString, LoadsResourcesWhenTheyAreNeeded) {
    VResourceString hello(kHello);
    VResourceString you(kYou);
    you = hello;
    VResourceString copy = hello;
    EXPECT_EQ(hello += '!', "Hellö!");
    EXPECT_EQ(you, "Hellö");
    EXPECT_EQ(copy.GetLength(), 5);
    copy = VResourceString(kYou);
    EXPECT_EQ(VString(copy), "Yo");
    copy = "else";
    EXPECT_EQ(copy, "else");
}

TEST(VString, SharesItsTextWithOtherThreads) {
    for (int i = 0; i < 100; ++i) {
        const VString shared = "a text that was never converted before, longer than the short ones";
        std::vector<std::thread> threads;
        for (int j = 0; j < 4; ++j)
            threads.emplace_back([own = shared]() mutable {
                EXPECT_EQ(own.GetUnicodeLength(), 66);
                EXPECT_EQ(own,
                          u"a text that was never converted before, longer than the short ones");
                own += own;
                EXPECT_EQ(own.GetUnicodeLength(), 132);
            });
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(shared.GetLength(), 66);
    }
}

TEST(VString, KeepsReleasedTextsForReuse) {
    const auto count = [] { return VString::_cacheCount ? VString::_cacheCount() : 0; };
    EXPECT_TRUE(VString::SetCacheSize(2));
    {
        VString a = "a", b = "b",
                c = u"a long text, longer than what the reference itself can hold";
    }
    EXPECT_EQ(count(), 2);
    VString reused = "c";
    EXPECT_EQ(count(), 1);
    EXPECT_EQ(reused, u"c");
    VString::FlushCache();
    EXPECT_EQ(count(), 0);
    reused.Clear();
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(VString::SetCacheSize(0));
    EXPECT_EQ(count(), 0);
    VString("d");
}

TEST(VString, MayKeepReleasedTextsFromAnyMomentOn) {
    std::atomic<bool> isOver = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] {
            for (int number = 0; !isOver; ++number) {
                VString text(std::to_string(number).c_str());
                const VString copy = text;
                text += "x";
                EXPECT_EQ(text, (copy + "x").GetAnsiText());
            }
        });
    for (int i = 0; i < 2000; ++i)
        VString::SetCacheSize(i % 2 * 100);
    isOver = true;
    for (std::thread& thread : threads)
        thread.join();
}

// Joins items, with "-" for null ones.
std::string Join(const VArray<VString>& items) {
    std::string joined;
    for (const VString& item : items)
        joined += std::string("[") + (item.GetNull() ? "-" : item.GetAnsiText()) + "]";
    return joined;
}

TEST(VString, ParsesItems) {
    struct {
        const char* text;
        const char* delimiters;
        bool skipEmpty;
        const char* quotes;
        bool stripQuotes;
        const char* items;
    } cases[] = {
        {"a,,b", ",", false, nullptr, true, "[a][-][b]"},
        {"a,,b", ",", true, nullptr, true, "[a][b]"},
        {",a,", ",", false, nullptr, true, "[-][a]"},
        {"'a, b', \"c\"", " \t;,", true, "\"\"''", true, "[a, b][c]"},
        {"'a, b', \"c\"", " \t;,", true, "\"\"''", false, "['a, b'][\"c\"]"},
        {"DSN=x;PWD={a;b};UID=y", ";", true, "{}", false, "[DSN=x][PWD={a;b}][UID=y]"},
        {"ab'c d'ef g", nullptr, true, "''", true, "[abc def][g]"},
        {"ab\\'c d'", nullptr, true, "''", true, "[ab\\'c][d]"},
        {"'' a", nullptr, true, "''", true, "[][a]"},
        {"'a b", nullptr, true, "''", true, "[a b]"},
        {"a b", "", true, nullptr, true, "[a b]"},
        {"", nullptr, false, nullptr, true, ""},
    };
    for (auto& c : cases)
        EXPECT_EQ(Join(VString(c.text).Parse(c.delimiters, c.skipEmpty, c.quotes, c.stripQuotes)),
                  c.items)
            << c.text;

    const VString escaped = "'a\\'b\\n' c";
    EXPECT_EQ(Join(escaped.Parse(nullptr, true, "''", true, 0, VString::kToEnd, true)),
              "[a'b\\n][c]");
    EXPECT_EQ(Join(VString("ab cd ef").Parse(nullptr, true, nullptr, true, 1, 6)), "[b][cd][e]");
    EXPECT_EQ(Join(VString("ab").Parse(nullptr, true, nullptr, true, 2)), "");
}

TEST(VString, ParsesDoubleByteCharactersWhole) {
    ON_SYSTEM({.codePage = 932});
    // The trail byte of the first character is a backslash, that of the second one the delimiter.
    EXPECT_EQ(Join(VString("\x83\x5C'a |b'|\x83\x7C").Parse("|", true, "''")), "[\x83\x5C"
                                                                               "a |b][\x83\x7C]");
}

TEST(VString, FormatsLikePrintf) {
    VString text;
    EXPECT_EQ(text.Sprintf("%s has %ld of %5.1f%%", "She", 7000000000, 2.25), 28);
    EXPECT_EQ(text, "She has 7000000000 of   2.2%");
    EXPECT_EQ(text.Sprintf("<%s>", text.GetAnsiText()), 30);
    EXPECT_EQ(text.Sprintf("%*d", 10000, 1), 10000);
    EXPECT_TRUE(text.Concatf("%d", 5));
    EXPECT_EQ(text.Right(3), " 15");
    EXPECT_EQ(text.Sprintf(static_cast<const char*>(nullptr)), 0);
    EXPECT_TRUE(text.GetNull());

    text.Sprintf("%3s|%-3s|%.1s|%*.*s|%05d|%.1f", "é", "日", "öl", 4, 2, "größer", -42, 2.5);
    EXPECT_EQ(text, "  é|日  |ö|  gr|-0042|2.5") << "characters, not bytes";

    text.Sprintf(u"%-4s|%4s|%.2s|%hs|%c|%05d|%-*ld|%.1f|%x%%", u"\u03A9", u"b", u"cde", "f",
                 u'\u03A9', -42, 3, 7L, 2.5, 255);
    EXPECT_EQ(text, u"\u03A9   |   b|cd|f|\u03A9|-0042|7  |2.5|ff%");
    EXPECT_TRUE(text.Concatf(u"%s", u"\u03A9"));
    EXPECT_EQ(text.GetUnicodeText()[text.GetUnicodeLength() - 1], u'\u03A9');
    EXPECT_EQ(text.Sprintf(u"%d %k", 1, 2), 0);
}

TEST(VString, FormatsMessages) {
    VString text;
    EXPECT_EQ(text.Format("%2 has %1!05d!", 42, "She"), 13);
    EXPECT_EQ(text, "She has 00042");
    EXPECT_EQ(text.Format("%1, %2 and %99!*d!", "a"), 15);
    EXPECT_EQ(text, "a, (null) and 0") << "where arguments are missing";
    text.Format("%1 items, %2 and %3!*s!.%%%0 end", 5, "a", 4, -7L);
    EXPECT_EQ(text, "5 items, a and   -7.%");
    text.Format("%1!3s!|%1!-3.1s!|", "öé");
    EXPECT_EQ(text, " öé|ö  |");
    EXPECT_EQ(text.FormatEx(FORMAT_MESSAGE_FROM_SYSTEM, "a%nb\r\nc", 255), 6);
    EXPECT_EQ(text, "a\r\nb c");

    // Entries of the system's table, which the program's own lacks.
    EXPECT_NE(text.Format(ERROR_ACCESS_DENIED, 0), VString::kFailed);
    EXPECT_EQ(text.Right(2), "\r\n");
    const VModule program;
    EXPECT_EQ(text.Format(&program, ERROR_ACCESS_DENIED, 0), VString::kFailed);
    EXPECT_TRUE(text.GetNull());
    EXPECT_FALSE(text.Create(VMessageID(ERROR_ACCESS_DENIED, 0)));

    text.Sprintf("%1999d", 1);
    EXPECT_EQ(text.Format(text.GetAnsiText()), 1999);
    text += '!';
    EXPECT_EQ(text.Format(text.GetAnsiText()), VString::kFailed);
    EXPECT_TRUE(text.GetNull());
}

// Neither would say what was meant, and the second one would crash.
template <class Text, class Argument>
concept Takes = requires(Text text, Argument argument) {
    text += argument;
};
template <class Text, class Argument>
concept Formats = requires(Text text, Argument argument) {
    text.Format("%1", argument);
    text.Sprintf("%s", argument);
};
static_assert(Takes<VString, char> && Takes<VString, char16_t> && Takes<VString, VString>);
static_assert(!Takes<VString, int> && !Takes<VString, unsigned long> && !Takes<VString, double>);
static_assert(!Takes<VSimpleString, int> && Takes<VSimpleString, char>);
static_assert(Formats<VString, const char*> && Formats<VString, int> && !Formats<VString, VString>);

}  // namespace
