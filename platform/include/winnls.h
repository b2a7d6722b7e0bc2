// Code pages and locales.
#pragma once

#include "windef.h"

constexpr UINT CP_ACP = 0;  // that of all ANSI text
constexpr UINT CP_UTF8 = 65001;

constexpr DWORD MB_PRECOMPOSED = 1;
constexpr DWORD MB_ERR_INVALID_CHARS = 8;

struct CPINFO {
    UINT MaxCharSize;     // the most bytes that a character has
    BYTE DefaultChar[2];  // stands for what the code page cannot express
    BYTE LeadByte[12];    // first and last byte of each range, ended by two zeros
};

// The person's locale has both of the first numbers besides its own, such as 0x0409 for English in
// the United States; the third one is that of all locales without one.
constexpr LCID LOCALE_USER_DEFAULT = 0x0400;
constexpr LCID LOCALE_SYSTEM_DEFAULT = 0x0800;
constexpr LCID LOCALE_CUSTOM_UNSPECIFIED = 0x1000;

// Languages, and what tells apart those of several countries.
constexpr WORD LANG_NEUTRAL = 0x00;
constexpr WORD LANG_ARABIC = 0x01;
constexpr WORD LANG_BULGARIAN = 0x02;
constexpr WORD LANG_CATALAN = 0x03;
constexpr WORD LANG_CHINESE = 0x04;
constexpr WORD LANG_CZECH = 0x05;
constexpr WORD LANG_DANISH = 0x06;
constexpr WORD LANG_GERMAN = 0x07;
constexpr WORD LANG_GREEK = 0x08;
constexpr WORD LANG_ENGLISH = 0x09;
constexpr WORD LANG_SPANISH = 0x0A;
constexpr WORD LANG_FINNISH = 0x0B;
constexpr WORD LANG_FRENCH = 0x0C;
constexpr WORD LANG_HEBREW = 0x0D;
constexpr WORD LANG_HUNGARIAN = 0x0E;
constexpr WORD LANG_ICELANDIC = 0x0F;
constexpr WORD LANG_ITALIAN = 0x10;
constexpr WORD LANG_JAPANESE = 0x11;
constexpr WORD LANG_KOREAN = 0x12;
constexpr WORD LANG_DUTCH = 0x13;
constexpr WORD LANG_NORWEGIAN = 0x14;
constexpr WORD LANG_POLISH = 0x15;
constexpr WORD LANG_PORTUGUESE = 0x16;
constexpr WORD LANG_ROMANIAN = 0x18;
constexpr WORD LANG_RUSSIAN = 0x19;
constexpr WORD LANG_CROATIAN = 0x1A;
constexpr WORD LANG_SLOVAK = 0x1B;
constexpr WORD LANG_ALBANIAN = 0x1C;
constexpr WORD LANG_SWEDISH = 0x1D;
constexpr WORD LANG_THAI = 0x1E;
constexpr WORD LANG_TURKISH = 0x1F;
constexpr WORD LANG_UKRAINIAN = 0x22;
constexpr WORD LANG_BELARUSIAN = 0x23;
constexpr WORD LANG_SLOVENIAN = 0x24;
constexpr WORD LANG_ESTONIAN = 0x25;
constexpr WORD LANG_LATVIAN = 0x26;
constexpr WORD LANG_LITHUANIAN = 0x27;
constexpr WORD SUBLANG_NEUTRAL = 0;
constexpr WORD SUBLANG_DEFAULT = 1;
constexpr WORD SUBLANG_SYS_DEFAULT = 2;
constexpr WORD SUBLANG_ENGLISH_US = 1;
constexpr WORD SUBLANG_ENGLISH_UK = 2;
constexpr WORD SUBLANG_GERMAN_SWISS = 2;
constexpr WORD SUBLANG_PORTUGUESE_BRAZILIAN = 1;
constexpr WORD SUBLANG_PORTUGUESE = 2;
constexpr WORD SORT_DEFAULT = 0;

// What a locale can tell.
using LCTYPE = DWORD;
constexpr LCTYPE LOCALE_ILANGUAGE = 0x01;
constexpr LCTYPE LOCALE_SLANGUAGE = 0x02;
constexpr LCTYPE LOCALE_SABBREVLANGNAME = 0x03;  // three letters of ISO 639
constexpr LCTYPE LOCALE_SNATIVELANGNAME = 0x04;
constexpr LCTYPE LOCALE_SCOUNTRY = 0x06;
constexpr LCTYPE LOCALE_SABBREVCTRYNAME = 0x07;
constexpr LCTYPE LOCALE_SNATIVECTRYNAME = 0x08;
constexpr LCTYPE LOCALE_SLIST = 0x0C;
constexpr LCTYPE LOCALE_IMEASURE = 0x0D;  // 0 metric, 1 inches
constexpr LCTYPE LOCALE_SDECIMAL = 0x0E;
constexpr LCTYPE LOCALE_STHOUSAND = 0x0F;
constexpr LCTYPE LOCALE_SGROUPING = 0x10;
constexpr LCTYPE LOCALE_IDIGITS = 0x11;
constexpr LCTYPE LOCALE_ILZERO = 0x12;
constexpr LCTYPE LOCALE_SCURRENCY = 0x14;
constexpr LCTYPE LOCALE_SINTLSYMBOL = 0x15;
constexpr LCTYPE LOCALE_SMONDECIMALSEP = 0x16;
constexpr LCTYPE LOCALE_SMONTHOUSANDSEP = 0x17;
constexpr LCTYPE LOCALE_SMONGROUPING = 0x18;
constexpr LCTYPE LOCALE_ICURRDIGITS = 0x19;
constexpr LCTYPE LOCALE_ICURRENCY = 0x1B;
constexpr LCTYPE LOCALE_INEGCURR = 0x1C;
constexpr LCTYPE LOCALE_SDATE = 0x1D;
constexpr LCTYPE LOCALE_STIME = 0x1E;
constexpr LCTYPE LOCALE_SSHORTDATE = 0x1F;
constexpr LCTYPE LOCALE_SLONGDATE = 0x20;
constexpr LCTYPE LOCALE_IDATE = 0x21;  // short dates begin with: 0 the month, 1 the day, 2 the year
constexpr LCTYPE LOCALE_ITIME = 0x23;  // 0 with AM and PM, 1 with 24 hours
constexpr LCTYPE LOCALE_S1159 = 0x28;
constexpr LCTYPE LOCALE_S2359 = 0x29;
constexpr LCTYPE LOCALE_SDAYNAME1 = 0x2A;          // Monday, up to Sunday, 0x30
constexpr LCTYPE LOCALE_SABBREVDAYNAME1 = 0x31;    // up to 0x37
constexpr LCTYPE LOCALE_SMONTHNAME1 = 0x38;        // January, up to December, 0x43
constexpr LCTYPE LOCALE_SABBREVMONTHNAME1 = 0x44;  // up to 0x4F
constexpr LCTYPE LOCALE_SPOSITIVESIGN = 0x50;
constexpr LCTYPE LOCALE_SNEGATIVESIGN = 0x51;
constexpr LCTYPE LOCALE_SENGLANGUAGE = 0x1001;
constexpr LCTYPE LOCALE_SENGCOUNTRY = 0x1002;
constexpr LCTYPE LOCALE_STIMEFORMAT = 0x1003;
constexpr LCTYPE LOCALE_IDEFAULTANSICODEPAGE = 0x1004;
constexpr LCTYPE LOCALE_IPAPERSIZE = 0x100A;          // DMPAPER_LETTER or DMPAPER_A4
constexpr LCTYPE LOCALE_IFIRSTDAYOFWEEK = 0x100C;     // 0 Monday to 6 Sunday
constexpr LCTYPE LOCALE_NOUSEROVERRIDE = 0x80000000;  // added: what the user changed doesn't count

constexpr DWORD DATE_SHORTDATE = 1;
constexpr DWORD DATE_LONGDATE = 2;
constexpr DWORD DATE_USE_ALT_CALENDAR = 4;  // years as Japan, Taiwan and Thailand count them

constexpr DWORD TIME_NOMINUTESORSECONDS = 1;
constexpr DWORD TIME_NOSECONDS = 2;
constexpr DWORD TIME_NOTIMEMARKER = 4;
constexpr DWORD TIME_FORCE24HOURFORMAT = 8;

#pragma GCC visibility push(default)
extern "C" {

// --- Code pages ---

// The number of the ANSI code page, which is that of UTF-8: bytes that are none survive the way to
// UTF-16 and back. The functions below know 874, 932 and 1250 to 1258 as well.
UINT GetACP();
BOOL GetCPInfo(UINT codePage, CPINFO* info);

// Whether the byte begins a character of two bytes on a code page that has no longer ones.
BOOL IsDBCSLeadByte(BYTE byte);

// The number of bytes of an ANSI character that begins so: 1 to 4.
int GetCharSize(BYTE first);

// Make all letters capital or small. The result is the length, which stays.
DWORD CharUpperBuff(char* text, DWORD length);
DWORD CharLowerBuff(char* text, DWORD length);

// Both return the number of units or bytes written, also from and to UTF-8. A length of -1 takes
// the text with its terminator; a size of 0 asks for the size needed. 0 when the buffer is too
// small, and when the text isn't valid in the code page and MB_ERR_INVALID_CHARS is set. What the
// other side cannot express becomes '?' or the caller's own character.
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, char16_t* buffer,
                        int size);
int WideCharToMultiByte(UINT codePage, DWORD flags, const char16_t* text, int length, char* buffer,
                        int size, const char* unknown, BOOL* usedUnknown);

// --- Locales ---

// The person's locale: the one of LC_ALL, LC_NUMERIC or LANG, and American English without them.
LCID GetSystemDefaultLCID();
LCID GetUserDefaultLCID();
LANGID GetSystemDefaultLangID();

// The calling thread has the system's locale until it gets another one here.
BOOL SetThreadLocale(LCID locale);

// The functions below return the size of their text with its terminator, also when they are asked
// for it with a size of 0; 0 on failure.

int GetLocaleInfo(LCID locale, LCTYPE type, char* buffer, int size);

// Changes what the user's default locale tells, for all programs of the user from now on. Names of
// days, languages and the like cannot be changed.
BOOL SetLocaleInfo(LCID locale, LCTYPE type, const char* text);

// A null time is now, and a null format the locale's own, which the flags choose. Formats are
// written with d, M, y, g (era) and h, H, m, s, t (AM or PM); text in quotes stands for itself.
int GetDateFormat(LCID locale, DWORD flags, const SYSTEMTIME* date, const char* format,
                  char* buffer, int size);
int GetTimeFormat(LCID locale, DWORD flags, const SYSTEMTIME* time, const char* format,
                  char* buffer, int size);
}
#pragma GCC visibility pop
