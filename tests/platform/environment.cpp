// What a process finds around it: variables, its command line, and settings in INI files.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "on-system.h"
#include "winbase.h"
#include "winerror.h"

namespace {

std::string Variable(const char* name) {
    char value[100];
    const DWORD length = GetEnvironmentVariable(name, value, sizeof value);
    return std::string(value, length);
}

TEST(Environment, HasVariables) {
    EXPECT_TRUE(SetEnvironmentVariable("Café", "grüß"));
    EXPECT_STREQ(getenv("Café"), "grüß");
    EXPECT_EQ(Variable("cafÉ"), "grüß");
    EXPECT_EQ(GetEnvironmentVariable("CAFÉ", nullptr, 0), 7u);
    EXPECT_TRUE(SetEnvironmentVariable("CAFÉ", nullptr));
    EXPECT_EQ(getenv("Café"), nullptr);
    EXPECT_EQ(GetEnvironmentVariable("Café", nullptr, 0), 0u);
    EXPECT_EQ(GetLastError(), ERROR_ENVVAR_NOT_FOUND);
}

TEST(Environment, KnowsTheCommandLine) {
    char program[MAX_PATH];
    GetModuleFileName(nullptr, program, sizeof program);
    EXPECT_EQ(std::string(GetCommandLine()).substr(0, std::string(program).size()), program);
}

TEST(Environment, HasNamesForThePersonAndTheMachine) {
    char name[300];
    for (auto* ask : {GetUserName, GetComputerName}) {
        DWORD size = 0;
        EXPECT_FALSE(ask(name, &size));
        EXPECT_GT(size, 1u);
        EXPECT_TRUE(ask(name, &size));
        EXPECT_EQ(std::string(name).size() + 1, size);
    }
}

// --- INI files ---

std::string Read(const char* section, const char* key, const char* file) {
    char value[100];
    const DWORD length = GetPrivateProfileString(section, key, "none", value, sizeof value, file);
    return std::string(value, length);
}

TEST(IniFiles, KeepWhatTheyDontKnow) {
    const std::string file = getenv("HOME") + std::string("/orders.ini");
    std::ofstream(file)
        << "; Orders\r\n[Window]\r\nLeft = 10 \r\nTitle=\" All \"\r\n\r\n[Files]\r\na=b=c";
    EXPECT_EQ(Read("window", "LEFT", file.c_str()), "10");
    EXPECT_EQ(Read("Window", "Title", file.c_str()), " All ");
    EXPECT_EQ(Read("Files", "a", file.c_str()), "b=c");
    EXPECT_EQ(Read("Files", "Left", file.c_str()), "none");

    EXPECT_TRUE(WritePrivateProfileString("Window", "Left", "20", file.c_str()));
    EXPECT_TRUE(WritePrivateProfileString("Window", "Top", "5", file.c_str()));
    EXPECT_TRUE(WritePrivateProfileString("New", "x", "y", file.c_str()));
    EXPECT_TRUE(WritePrivateProfileString("Files", nullptr, nullptr, file.c_str()));
    EXPECT_TRUE(WritePrivateProfileString("Window", "Title", nullptr, file.c_str()));
    EXPECT_TRUE(WritePrivateProfileString(nullptr, nullptr, nullptr, file.c_str()));
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    EXPECT_EQ(text.str(), "; Orders\r\n[Window]\r\nLeft=20\r\nTop=5\r\n\r\n[New]\r\nx=y\r\n");

    std::ofstream(file) << "\xEF\xBB\xBF[Window]\r\nLeft=10\r\n[Printer]";
    EXPECT_EQ(Read("Window", "Left", file.c_str()), "10");
    EXPECT_TRUE(WritePrivateProfileString("Printer", "Name", "PDF", file.c_str()));
    EXPECT_EQ(Read("Printer", "Name", file.c_str()), "PDF");
    std::filesystem::remove(file);
}

// They were in the code page of the person's language, and other programs may still read them so.
TEST(IniFiles, MayBeOlderThanUtf8) {
    ON_SYSTEM({.locale = 0x0415});
    const std::string file = getenv("HOME") + std::string("/older.ini");
    std::ofstream(file) << "[Miasta]\r\n\xA3\xF3"
                           "d\x9F=\xBF\xF3\xB3ty\r\n";
    EXPECT_EQ(Read("miasta", "łódź", file.c_str()), "żółty");
    EXPECT_TRUE(WritePrivateProfileString("Miasta", "Żary", "zielony", file.c_str()));
    EXPECT_EQ(Read("Miasta", "ŻARY", file.c_str()), "zielony");
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    EXPECT_EQ(text.str(), "[Miasta]\r\n\xA3\xF3"
                          "d\x9F=\xBF\xF3\xB3ty\r\nŻary=zielony\r\n");
    std::filesystem::remove(file);
}

TEST(IniFiles, AreTheUsersOwnWithoutAFolder) {
    EXPECT_TRUE(WriteProfileString("intl", "sShort", "d.M.yy"));
    EXPECT_EQ(Read("intl", "sShort", "WIN.INI"), "d.M.yy");
    char cut[4];
    EXPECT_EQ(GetProfileString("intl", "sShort", "", cut, sizeof cut), 3u);
    EXPECT_STREQ(cut, "d.M");
}

}  // namespace
