#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "on-system.h"
#include "winbase.h"
#include "winerror.h"
#include "winnls.h"

namespace {

constexpr LCID kEnglish = 0x0409;
constexpr LCID kGerman = 0x0407;
constexpr LCID kJapanese = 0x0411;

// What a call gives with a buffer of the size that it asks for; the error code when it fails.
std::string Text(const auto& call) {
    std::string buffer(call(nullptr, 0), 0);
    if (buffer.empty())
        return std::to_string(GetLastError());
    EXPECT_EQ(call(buffer.data(), buffer.size() - 1), 0);
    EXPECT_EQ(call(buffer.data(), buffer.size()), buffer.size());
    return buffer.c_str();
}

std::string Info(LCID locale, LCTYPE type) {
    return Text([&](char* buffer, int size) { return GetLocaleInfo(locale, type, buffer, size); });
}

std::string Date(LCID locale, DWORD flags, const SYSTEMTIME& date, const char* format = nullptr) {
    return Text([&](char* buffer, int size) {
        return GetDateFormat(locale, flags, &date, format, buffer, size);
    });
}

std::string Time(LCID locale, DWORD flags, const SYSTEMTIME& time, const char* format = nullptr) {
    return Text([&](char* buffer, int size) {
        return GetTimeFormat(locale, flags, &time, format, buffer, size);
    });
}

TEST(Locale, TellsWhatIsUsualThere) {
    EXPECT_EQ(Info(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL), ".");
    EXPECT_EQ(Info(kGerman, LOCALE_SDECIMAL), ",");
    EXPECT_EQ(Info(kGerman | 1 << 16, LOCALE_SMONTHNAME1 + 2), "März");
    EXPECT_EQ(Info(kEnglish, LOCALE_SABBREVDAYNAME1 + 6), "Sun");
    EXPECT_EQ(Info(kEnglish, 0xFFFF), std::to_string(ERROR_INVALID_FLAGS));
    EXPECT_EQ(Info(0x1234, LOCALE_SDECIMAL), std::to_string(ERROR_INVALID_PARAMETER));
    EXPECT_EQ(Info(0x0415, LOCALE_SCURRENCY | LOCALE_NOUSEROVERRIDE), "zł");
    EXPECT_EQ(Info(0x0807, LOCALE_ICURRENCY) + Info(0x0807, LOCALE_INEGCURR), "22");
    EXPECT_EQ(Info(0x0439, LOCALE_SGROUPING), "3;2;0");
    EXPECT_FALSE(SetThreadLocale(0x1234));
    EXPECT_TRUE(SetThreadLocale(kGerman));
}

TEST(Locale, KeepsWhatTheUserChanged) {
    EXPECT_TRUE(SetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL, "·"));
    EXPECT_EQ(Info(kEnglish, LOCALE_SDECIMAL), "·");
    EXPECT_EQ(Info(kEnglish, LOCALE_SDECIMAL | LOCALE_NOUSEROVERRIDE), ".");
    EXPECT_EQ(Info(kGerman, LOCALE_SDECIMAL), ",");
    EXPECT_FALSE(SetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SMONTHNAME1, "Jänner"));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_FLAGS);
}

TEST(Locale, FormatsDates) {
    const SYSTEMTIME date = {.wYear = 1998, .wMonth = 3, .wDay = 7};
    EXPECT_EQ(Date(kEnglish, 0, date), "3/7/1998");
    EXPECT_EQ(Date(kEnglish, DATE_LONGDATE, date), "Saturday, March 7, 1998");
    EXPECT_EQ(Date(kGerman, DATE_LONGDATE, date), "Samstag, 7. März 1998");
    EXPECT_EQ(Date(kEnglish, 0, date, "ddd 'day''s' d MMM y gg"), "Sat day's 7 Mar 98 AD");
    EXPECT_EQ(Date(kEnglish, DATE_SHORTDATE, date, "d"), std::to_string(ERROR_INVALID_FLAGS));
    const SYSTEMTIME never = {.wYear = 1998, .wMonth = 2, .wDay = 29};
    EXPECT_EQ(Date(kEnglish, 0, never), std::to_string(ERROR_INVALID_PARAMETER));
}

TEST(Locale, FormatsTimes) {
    const SYSTEMTIME midnight = {.wHour = 0, .wMinute = 5, .wSecond = 9};
    const SYSTEMTIME evening = {.wHour = 20, .wMinute = 15, .wSecond = 0};
    EXPECT_EQ(Time(kEnglish, 0, midnight), "12:05:09 AM");
    EXPECT_EQ(Time(kEnglish, TIME_NOSECONDS, evening), "8:15 PM");
    EXPECT_EQ(Time(kEnglish, TIME_NOMINUTESORSECONDS, evening), "8 PM");
    EXPECT_EQ(Time(kEnglish, TIME_FORCE24HOURFORMAT | TIME_NOTIMEMARKER, evening), "20:15:00");
    EXPECT_EQ(Time(kGerman, 0, midnight), "00:05:09");
    EXPECT_EQ(Time(0x0C0C, 0, midnight), "00:05:09");
    EXPECT_EQ(Time(kEnglish, 0, evening, "HHmm t"), "2015 P");
}

TEST(Locale, CountsJapaneseYearsByEra) {
    ON_SYSTEM({.codePage = 932, .locale = kJapanese});
    const DWORD byEra = DATE_USE_ALT_CALENDAR;
    EXPECT_EQ(Date(LOCALE_SYSTEM_DEFAULT, byEra, {.wYear = 1998, .wMonth = 3, .wDay = 7}, "gg yy"),
              "\x95\xBD\x90\xAC 10");
    EXPECT_EQ(Date(kJapanese, byEra, {.wYear = 1989, .wMonth = 1, .wDay = 7}, "gg yy"),
              "\x8F\xBA\x98\x61 64");
    // The names of the units end in bytes that are letters.
    EXPECT_EQ(Date(kJapanese, DATE_LONGDATE, {.wYear = 1998, .wMonth = 3, .wDay = 7}),
              "1998\x94\x4E"
              "3\x8C\x8E"
              "7\x93\xFA\x93\x79\x97\x6A\x93\xFA");
}

// Months are inflected where they stand with a day.
TEST(Locale, WritesAsThePersonDoes) {
    ON_SYSTEM({.locale = 0x0419});
    const SYSTEMTIME date = {.wYear = 1998, .wMonth = 3, .wDay = 7};
    EXPECT_EQ(Info(LOCALE_USER_DEFAULT, LOCALE_SMONTHNAME1 + 2), "март");
    EXPECT_EQ(Date(LOCALE_USER_DEFAULT, 0, date, "d MMMM"), "7 марта");
    EXPECT_EQ(Date(LOCALE_USER_DEFAULT, 0, date), "07.03.1998");
    EXPECT_EQ(Info(LOCALE_USER_DEFAULT, LOCALE_STHOUSAND), "\u00A0");
}

// The environment is read once, so each case is a process of its own.
TEST(Locale, IsThatOfTheEnvironment) {
    if (const char* expected = getenv("EXPECTED_LOCALE")) {
        char found[100], text[100] = "";
        const SYSTEMTIME date = {.wYear = 1998, .wMonth = 3, .wDay = 7};
        FormatMessage(FORMAT_MESSAGE_FROM_SYSTEM, nullptr, ERROR_FILE_NOT_FOUND, 0, text,
                      sizeof text, nullptr);
        snprintf(found, sizeof found, "%04X %s %s, %.3s", GetSystemDefaultLCID(),
                 Info(LOCALE_USER_DEFAULT, LOCALE_SDATE).c_str(),
                 Date(LOCALE_USER_DEFAULT, 0, date, "d MMMM").c_str(), text);
        EXPECT_STREQ(found, expected);
        return;
    }
    const struct {
        const char* environment;
        const char* expected;
    } cases[] = {
        {"LC_ALL=C LANG=pl_PL.UTF-8", "0409 / 7 March, The"},
        {"LANG=pl_PL.UTF-8", "0415 . 7 marca, Nie"},
        {"LANG=en_US.UTF-8 LC_NUMERIC=de_DE.UTF-8", "0407 / 7 March, The"},
        {"LANG=en_US.UTF-8 LC_TIME=de_DE.UTF-8", "0409 . 7 März, The"},
        {"LANG=el_GR LC_NUMERIC=C LC_CTYPE=C.UTF-8", "0409 / 7 Μαρτίου, The"},
        {"LANG=el_GR LC_NUMERIC=C", "0408 / 7 Μαρτίου, The"},
        {"LANG=de_DE@euro LC_ALL=", "0407 . 7 März, Die"},
        {"LANG=sr_RS@latin", "241A . 7 mart, The"},
        {"LANG=en_DK.UTF-8", "0009 / 7 March, The"},
        {"LANG=el_GR LANGUAGE=de_AT:de:en", "0408 / 7 Μαρτίου, Die"},
    };
    for (auto& c : cases) {
        const std::string command =
            "env -u LC_ALL " + std::string(c.environment) + " EXPECTED_LOCALE='" + c.expected +
            "' '" + std::filesystem::read_symlink("/proc/self/exe").string() +
            "' --gtest_brief=1 --gtest_filter=Locale.IsThatOfTheEnvironment";
        EXPECT_EQ(system(command.c_str()), 0) << c.environment;
    }
}

}  // namespace
