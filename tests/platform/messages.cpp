#include <cstring>
#include <gtest/gtest.h>
#include <string>

#include "on-system.h"
#include "winbase.h"
#include "winerror.h"
#include "winnls.h"

namespace {

constexpr DWORD kString = FORMAT_MESSAGE_FROM_STRING;

// The message made of a text and the arguments after it, or the error code.
std::string Message(DWORD flags, const char* text, ...) {
    char buffer[100];
    va_list arguments;
    va_start(arguments, text);
    DWORD length = FormatMessage(flags, text, 0, 0, buffer, sizeof buffer, &arguments);
    va_end(arguments);
    return length ? std::string(buffer, length) : std::to_string(GetLastError());
}

TEST(FormatMessage, PutsArgumentsInTheirPlaces) {
    EXPECT_EQ(Message(kString, "%2 after %1%n%%1: 100%", "one", "two"),
              "two after one\r\n%1: 100%");
    EXPECT_EQ(Message(kString, "%1!05d! %2!#X! %3!ld! %4!c!", -7, 255, 1L << 40, 'x'),
              "-0007 0XFF 1099511627776 x");
    const char endless[] = {'B', 'i'};
    EXPECT_EQ(Message(kString, "<%1!*.*s!> %4 %5!*s!", 4, 2, endless, "Bob", 6, "Bill"),
              "<  Bi> Bob   Bill");
    EXPECT_EQ(Message(kString, "%1!ls! %2", u"wide", nullptr), "wide (null)");
    EXPECT_EQ(Message(kString, "cut%0 here"), "cut");
    EXPECT_EQ(Message(kString | FORMAT_MESSAGE_IGNORE_INSERTS, "%12!d! and %% %1"),
              "%12!d! and % %1");

    uintptr_t words[] = {3, reinterpret_cast<uintptr_t>("apples")};
    char buffer[20];
    EXPECT_EQ(FormatMessage(kString | FORMAT_MESSAGE_ARGUMENT_ARRAY, "%1!u! %2", 0, 0, buffer, 20,
                            reinterpret_cast<va_list*>(words)),
              8);
    EXPECT_STREQ(buffer, "3 apples");
}

TEST(FormatMessage, RefusesWhatItCannotFormat) {
    const std::string invalid = std::to_string(ERROR_INVALID_PARAMETER);
    EXPECT_EQ(Message(kString, "%1!n!", nullptr), invalid);
    EXPECT_EQ(Message(kString, "%1!f!", 0), invalid);
    EXPECT_EQ(Message(kString, "%1!d %s!", 1, 2), invalid);
    EXPECT_EQ(Message(kString, "%1!*s!", 1 << 30, "wide"), invalid);
    EXPECT_EQ(Message(kString, "%1!.99999999d!", 1), invalid);
    char buffer[4];
    EXPECT_EQ(FormatMessage(kString, "%1", 0, 0, buffer, 4, nullptr), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
    EXPECT_EQ(FormatMessage(kString, "abc", 0, 0, buffer, 4, nullptr), 3);
    EXPECT_EQ(FormatMessage(kString, "abcd", 0, 0, buffer, 4, nullptr), 0);
    EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
}

TEST(FormatMessage, BreaksLinesAsAsked) {
    const char* text = "one two\r\nthree%nfour";
    EXPECT_EQ(Message(kString, text), "one two\r\nthree\r\nfour");
    EXPECT_EQ(Message(kString | 0xFF, text), "one two three\r\nfour");
    EXPECT_EQ(Message(kString | 7, text), "one two\r\nthree\r\nfour");
    EXPECT_EQ(Message(kString | 6, text), "one\r\ntwo\r\nthree\r\nfour");
}

TEST(FormatMessage, AsksTheModuleFirst) {
    constexpr DWORD kModule = FORMAT_MESSAGE_FROM_HMODULE | FORMAT_MESSAGE_IGNORE_INSERTS;
    constexpr DWORD kBoth = kModule | FORMAT_MESSAGE_FROM_SYSTEM;
    struct {
        DWORD flags, number, language;
        const char* text;  // null when there is none
    } cases[] = {
        {kModule, 5, 0, "Ein %1\r\n"}, {kModule, 6, 0x0407, "Öl"},
        {kModule, 5, 0x0409, nullptr}, {kModule, 7, 0, nullptr},
        {kBoth, 5, 0, "Ein %1\r\n"},   {kBoth, 5, 0x0409, "Access was denied.\r\n"},
        {kBoth, 6, 0x0411, nullptr},
    };
    for (auto& c : cases) {
        char text[100] = "";
        DWORD length =
            FormatMessage(c.flags, nullptr, c.number, c.language, text, sizeof text, nullptr);
        EXPECT_EQ(length, c.text ? strlen(c.text) : 0) << c.number;
        EXPECT_STREQ(text, c.text ? c.text : "") << c.number;
    }
}

TEST(FormatMessage, KnowsTheTextsOfErrors) {
    char* text = nullptr;
    DWORD length =
        FormatMessage(FORMAT_MESSAGE_ALLOCATE_BUFFER | FORMAT_MESSAGE_FROM_SYSTEM, nullptr,
                      ERROR_FILE_NOT_FOUND, 0x0400, reinterpret_cast<char*>(&text), 0, nullptr);
    ASSERT_TRUE(text);
    EXPECT_EQ(std::string(text, length), "The file was not found.\r\n");
    EXPECT_EQ(LocalFree(text), nullptr);

    char buffer[100];
    EXPECT_EQ(
        FormatMessage(FORMAT_MESSAGE_FROM_SYSTEM, nullptr, 0x12345678, 0, buffer, 100, nullptr), 0);
    EXPECT_EQ(GetLastError(), ERROR_MR_MID_NOT_FOUND);
}

TEST(FormatMessage, TellsErrorsInTheLanguageThatIsAskedFor) {
    ON_SYSTEM({.locale = 0x0407});
    const auto getText = [](DWORD error, DWORD language) {
        char text[100] = "";
        FormatMessage(FORMAT_MESSAGE_FROM_SYSTEM, nullptr, error, language, text, sizeof text,
                      nullptr);
        return std::string(text);
    };
    EXPECT_EQ(getText(ERROR_FILE_NOT_FOUND, 0), "Die Datei wurde nicht gefunden.\r\n");
    EXPECT_EQ(getText(ERROR_FILE_NOT_FOUND, GetSystemDefaultLangID()),
              "Die Datei wurde nicht gefunden.\r\n");
    EXPECT_EQ(getText(ERROR_FILE_NOT_FOUND, 0x0409), "The file was not found.\r\n");
    // Not every error has a text in each language.
    EXPECT_EQ(getText(ERROR_NOT_OWNER, 0), "The caller does not own this lock.\r\n");
}

}  // namespace
