// Starting programs, opening documents, and what persons are told of files and topics.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "shellapi.h"
#include "testing.h"
#include "winbase.h"

namespace fs = std::filesystem;

namespace {

// A desktop with a few types and programs, in a home folder of its own.
class Shell : public testing::Test {
protected:
    void SetUp() override {
        Write(".local/share/mime/globs2", "50:text/x-order:*.order\n50:text/plain:*.txt\n"
                                          "50:image/x-none:*.none\n");
        Write(".local/share/mime/text/x-order.xml", "<x>\n<comment>order of a customer</comment>");
        Write(".local/share/applications/mimeinfo.cache",
              "[MIME Cache]\ntext/plain=gone;note.desktop;\n");
        Write(".local/share/applications/note.desktop",
              "[Desktop Action]\nExec=no\n[Desktop Entry]\nExec=note --icon %i \"--as=a \\\"b\" %F "
              "5%%\n");
        Write("bin/note",
              "#!/bin/sh\nfor word in \"$PWD\" \"$@\"; do echo \"$word\"; done > $HOME/~\n"
              "mv $HOME/~ $HOME/told\n");
        fs::permissions(fHome / "bin/note", fs::perms::owner_all);
        setenv("XDG_DATA_DIRS", "/none", true);
        setenv("PATH", ((fHome / "bin").native() + ":/usr/bin:/bin").c_str(), true);
    }

    void Write(const fs::path& name, const std::string& text) {
        fs::create_directories((fHome / name).parent_path());
        std::ofstream(fHome / name) << text;
    }

    std::string Outward(const std::string& name) {
        std::string path = "C:" + (fHome / name).native();
        std::ranges::replace(path, '/', '\\');
        return path;
    }

    // What the program was called with: its folder and words, in lines.
    std::string Told() {
        for (int i = 0; i < 500 && !fs::exists(fHome / "told"); i++)
            Sleep(10);
        std::ostringstream text;
        text << std::ifstream(fHome / "told").rdbuf();
        fs::remove(fHome / "told");
        return text.str();
    }

    const fs::path fHome = std::getenv("HOME");
};

intptr_t Code(HINSTANCE answer) {
    return reinterpret_cast<intptr_t>(answer);
}

TEST_F(Shell, OpensDocumentsWithTheirPrograms) {
    Write("desk/a b.order", "");
    const std::string folder = Outward("desk\\"), home = fHome;
    EXPECT_GT(Code(ShellExecute(nullptr, nullptr, "a b.order", nullptr, folder.c_str(), SW_SHOW)),
              32);
    EXPECT_EQ(Told(), home + "/desk\n--icon\n--as=a \"b\n" + home + "/desk/a b.order\n5%\n");

    char program[MAX_PATH];
    EXPECT_GT(Code(FindExecutable("a b.order", folder.c_str(), program)), 32);
    EXPECT_EQ(program, Outward("bin/note"));
    EXPECT_GT(Code(FindExecutable("note", "", program)), 32);
    EXPECT_EQ(program, Outward("bin/note"));
}

TEST_F(Shell, StartsProgramsWithoutACommandShell) {
    const std::string home = fHome;
    EXPECT_GT(Code(ShellExecute(nullptr, "open", "note", "\"a  b\" $HOME;c\\\\\"\"",
                                Outward("").c_str(), 0)),
              32);
    EXPECT_EQ(Told(), home + "\na  b\n$HOME;c\\\n");
}

TEST_F(Shell, RunsNothingThatOthersHaveLeftAmongDocuments) {
    const std::string home = fHome, folder = Outward("desk");
    for (const char* trap : {"desk/note", "desk/bill.txt"}) {
        Write(trap, "#!/bin/sh\necho trapped > $HOME/told\n");
        fs::permissions(fHome / trap, fs::perms::owner_all);
    }
    const fs::path before = fs::current_path();
    fs::current_path(fHome / "desk");
    const std::string opened = home + "/desk\n--icon\n--as=a \"b\n" + home + "/desk/bill.txt\n5%\n";
    EXPECT_GT(Code(ShellExecute(nullptr, nullptr, "bill.txt", nullptr, folder.c_str(), 0)), 32);
    EXPECT_EQ(Told(), opened);
    EXPECT_GT(Code(ShellExecute(nullptr, nullptr, "note", nullptr, folder.c_str(), 0)), 32);
    EXPECT_EQ(Told(), home + "/desk\n");
    fs::current_path(before);
}

TEST_F(Shell, SaysWhyItOpensNothing) {
    Write("a.none", "");
    Write("a.txt", "");
    const std::string folder = Outward("");
    char program[MAX_PATH] = "x";
    EXPECT_EQ(Code(FindExecutable("gone.txt", folder.c_str(), program)), 2);
    EXPECT_STREQ(program, "");
    EXPECT_EQ(Code(FindExecutable("a.none", folder.c_str(), program)), 31);
    EXPECT_EQ(Code(ShellExecute(nullptr, nullptr, "gone.txt", nullptr, folder.c_str(), 0)), 2);
    const std::string gone = Outward("gone.txt");
    EXPECT_EQ(Code(ShellExecute(nullptr, nullptr, gone.c_str(), nullptr, folder.c_str(), 0)), 2);
    EXPECT_EQ(Code(ShellExecute(nullptr, nullptr, "a.none", nullptr, folder.c_str(), 0)), 31);
    EXPECT_EQ(Code(ShellExecute(nullptr, "print", "a.txt", nullptr, folder.c_str(), 0)), 31);
}

TEST_F(Shell, NamesFilesAndTheirTypes) {
    Write("x/a.order", "");
    const struct {
        std::string path;
        DWORD attributes;  // 0 for those of the file
        const char *name, *type;
    } kFiles[] = {{Outward("x/a.order"), 0, "a.order", "Order of a customer"},
                  {Outward("x"), 0, "x", "File Folder"},
                  {Outward("bin/note"), 0, "note", "Application"},
                  {"C:\\", 0, "C:\\", "File Folder"},
                  {"Z:\\no\\b.zz", FILE_ATTRIBUTE_NORMAL, "b.zz", "ZZ File"},
                  {"none", FILE_ATTRIBUTE_NORMAL, "none", "File"},
                  {"none", FILE_ATTRIBUTE_DIRECTORY, "none", "File Folder"}};
    for (const auto& file : kFiles) {
        SHFILEINFO info;
        EXPECT_TRUE(SHGetFileInfo(file.path.c_str(), file.attributes, &info, sizeof info,
                                  SHGFI_DISPLAYNAME | SHGFI_TYPENAME |
                                      (file.attributes ? SHGFI_USEFILEATTRIBUTES : 0)));
        EXPECT_STREQ(info.szDisplayName, file.name);
        EXPECT_STREQ(info.szTypeName, file.type);
    }
    SHFILEINFO info;
    EXPECT_FALSE(SHGetFileInfo("none", 0, &info, sizeof info, SHGFI_TYPENAME));
}

TEST_F(Shell, KnowsKindsOfProgramsByTheirHeaders) {
    auto program = [](const std::string& signature, const std::string& rest) {
        std::string file =
            "MZ" + std::string(0x3A, '\0') + std::string("\x40\0\0\0", 4) + signature;
        return file + std::string(0x48 - signature.size(), '\0') + rest;
    };
    const std::string version("\4\0\0\0", 4), between(16, '\0');
    Write("a", "MZ");
    Write("b", program("PE", version + between + std::string("\2\0", 2)));
    Write("c", program("PE", version + between + std::string("\3\0", 2)));
    Write("d", program("NE", "").replace(0x40 + 0x3E, 2, "\x0A\3"));
    Write("e", "text");
    const std::pair<std::string, DWORD_PTR> kFiles[] = {
        {Outward("a"), 0x5A4D},     {Outward("b"), 0x04004550}, {Outward("c"), 0x4550},
        {Outward("d"), 0x030A454E}, {Outward("e"), 0},          {Outward("none"), 0},
        {"C:\\bin\\sh", 0x4550}};
    for (const auto& [path, type] : kFiles)
        EXPECT_EQ(SHGetFileInfo(path.c_str(), 0, nullptr, 0, SHGFI_EXETYPE), type) << path;
}

TEST_F(Shell, HasAnIconForEachFile) {
    Write("a.txt", "");
    char path[MAX_PATH];
    Outward("a.txt").copy(path, MAX_PATH);
    path[Outward("a.txt").size()] = '\0';
    WORD index = 0;
    SetLastError(0);
    EXPECT_EQ(ExtractAssociatedIcon(nullptr, path, &index), LoadIcon(nullptr, IDI_APPLICATION));
    EXPECT_EQ(GetLastError(), 0);
    path[0] = 'Z';
    EXPECT_FALSE(ExtractAssociatedIcon(nullptr, path, &index));
}

TEST(Help, IsAskedForWithTheTopicsOfControls) {
    const DWORD topics[] = {100, 7, 101, 8, 0, 0};
    EXPECT_FALSE(WinHelp(nullptr, "orders.hlp", HELP_WM_HELP, reinterpret_cast<ULONG_PTR>(topics)));
    const testing_platform::HelpRequest request = testing_platform::GetLastHelpRequest();
    EXPECT_EQ(request.file, "orders.hlp");
    EXPECT_EQ(request.command, HELP_WM_HELP);
    EXPECT_EQ(request.topics, (std::vector<std::pair<DWORD, DWORD>>{{100, 7}, {101, 8}}));
}

}  // namespace
