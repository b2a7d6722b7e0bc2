#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "child-test.h"
#include "winbase.h"
#include "winerror.h"

static bool isOnOtherMachine = false;

// In place of the system's. Disks of other machines know no flags.
int renameat2(int fromFolder, const char* from, int toFolder, const char* to,
              unsigned flags) noexcept {
    if (isOnOtherMachine && flags)
        return errno = EINVAL, -1;
    return syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags);
}

namespace {

constexpr char kAccessList[] = "system.posix_acl_access";

// Each test has a new folder as its current one, with a few files.
class FilesTest : public testing::Test {
protected:
    FilesTest() {
        char name[] = "/tmp/files-XXXXXX";
        folder = mkdtemp(name);
        std::filesystem::current_path(folder);
        std::filesystem::create_directory("Data");
        for (const char* file : {"Data/Übersicht.txt", "Data/Łódź", "both", "BOTH"})
            std::ofstream(file) << file;
    }
    ~FilesTest() override {
        std::filesystem::current_path("/");
        std::filesystem::remove_all(folder);
    }

    // The folder as callers of the platform write it.
    std::string Outward(std::string path) {
        path = folder + "/" + path;
        for (char& c : path)
            c = c == '/' ? '\\' : c;
        return "C:" + path;
    }

    std::string folder;
};

TEST_F(FilesTest, LeadToTheFileSystem) {
    struct {
        std::string path, host;
    } cases[] = {
        {Outward("both"), folder + "/both"},
        {"c:" + folder + "/BOTH", folder + "/BOTH"},
        {"data\\ÜBERSICHT.TXT", "Data/Übersicht.txt"},
        {"Data\\łÓdź", "Data/Łódź"},
        {"DATA\\New.txt", "Data/New.txt"},
        {"missing\\..\\DATA", "Data"},
        {"C:both", "both"},
        {"C:", "."},
        {"C:\\", "/"},
        {"", ""},
        {"D:\\both", ""},
        {"\\\\server\\share", ""},
    };
    for (auto& c : cases)
        EXPECT_EQ(GetHostPath(c.path.c_str()), c.host) << c.path;
}

TEST_F(FilesTest, TellWhatTheyAre) {
    std::filesystem::permissions("both", std::filesystem::perms::owner_read);
    EXPECT_EQ(GetFileAttributes("data"), FILE_ATTRIBUTE_DIRECTORY);
    EXPECT_EQ(GetFileAttributes("both"), FILE_ATTRIBUTE_READONLY);
    EXPECT_EQ(GetFileAttributes("BOTH"), FILE_ATTRIBUTE_NORMAL);
    EXPECT_EQ(GetFileAttributes("neither"), INVALID_FILE_ATTRIBUTES);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(FilesTest, AreReplacedAsAWhole) {
    namespace fs = std::filesystem;
    auto read = [](const char* path) {
        std::string text;
        std::getline(std::ifstream(path), text, '\0');
        return text;
    };
    constexpr auto kRights = fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read;
    fs::permissions("both", kRights);
    fs::create_symlink("both", "link");
    std::ifstream reader("both");  // of another program, which goes on reading the old one
    EXPECT_TRUE(SaveFile("link", "new", 3));
    EXPECT_TRUE(fs::is_symlink("link"));
    EXPECT_EQ(read("both"), "new");
    EXPECT_EQ(fs::status("both").permissions(), kRights);
    EXPECT_EQ(reader.get(), 'b');

    fs::create_symlink("Data/fresh", "ahead");
    EXPECT_TRUE(SaveFile("ahead", "", 0));
    EXPECT_EQ(fs::file_size("Data/fresh"), 0u);
    EXPECT_FALSE(SaveFile("C:\\dev\\full", "new", 3));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    EXPECT_FALSE(SaveFile("missing\\new", "new", 3));
    EXPECT_FALSE(SaveFile("Data", "new", 3));
    EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 5);  // nothing is left behind
}

TEST(FullDisk, DISABLED_KeepsTheOldFile) {
    const std::string large(1 << 20, 'n');
    EXPECT_FALSE(SaveFile("old", large.data(), large.size()));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    EXPECT_EQ(std::filesystem::file_size("old"), 4u);
}

TEST_F(FilesTest, StayWhenTheDiskIsFull) {
    const std::string disks[] = {
        // Without room for a new file.
        "mount -t tmpfs -o nr_inodes=2 none Data && cd Data && echo old >old",
        // In a folder that takes no new files, this one can only be written in place.
        "mount -t tmpfs -o size=64k none Data && cd Data && mkdir disk folder && "
        "echo old >disk/old && touch folder/old && mount --bind folder folder && "
        "mount -o remount,bind,ro folder && mount --bind disk/old folder/old && cd folder"};
    for (const std::string& disk : disks) {
        const auto run = [&](const std::string& command) {
            return std::system(("unshare -rm sh -c '" + disk + " && " + command + "'").c_str());
        };
        if (run("true") != 0)
            GTEST_SKIP() << "Nothing can be mounted here.";
        EXPECT_EQ(run(ChildCommand("KeepsTheOldFile")), 0) << disk;
    }
}

struct AccessEntry {
    uint16_t kind;  // 1 the owner, 2 a user, 4 the group, 16 the most that these get, 32 all others
    uint16_t rights;
    uint32_t number;
};

std::string MakeAccessList(std::initializer_list<AccessEntry> entries) {
    std::string list("\2\0\0\0", 4);
    for (const AccessEntry& entry : entries)
        list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
    return list;
}

std::string GetAccessList(const char* file) {
    std::string list(100, 0);
    list.resize(std::max<ssize_t>(getxattr(file, kAccessList, list.data(), list.size()), 0));
    return list;
}

TEST_F(FilesTest, LetThoseInWhomTheirAccessListNames) {
    // The group isn't let in, but its bits in the mode are what the other user may do.
    const std::string list =
        MakeAccessList({{1, 6, ~0u}, {2, 6, 1234}, {4, 0, ~0u}, {16, 6, ~0u}, {32, 0, ~0u}});
    if (setxattr("both", kAccessList, list.data(), list.size(), 0) != 0)
        GTEST_SKIP() << "This disk has no access lists.";
    EXPECT_TRUE(SaveFile("both", "new", 3));
    EXPECT_TRUE(CopyFile("both", "copy", TRUE));
    EXPECT_EQ(GetAccessList("both"), list);
    EXPECT_EQ(GetAccessList("copy"), list);

    // Whoever saves another person's file becomes its owner, and the former one is still let in.
    if (geteuid() != 0)
        GTEST_SKIP() << "Only root can be several people.";
    const std::string passedOn = MakeAccessList(
        {{1, 6, ~0u}, {2, 6, 0}, {2, 6, 1234}, {4, 0, ~0u}, {16, 6, ~0u}, {32, 0, ~0u}});
    std::filesystem::permissions(".", std::filesystem::perms::all);
    for (const uid_t user : {1234, 5678}) {
        ASSERT_EQ(seteuid(user), 0);
        EXPECT_TRUE(SaveFile("both", "newer", 5));
        ASSERT_EQ(seteuid(0), 0);
        EXPECT_EQ(GetAccessList("both"), passedOn) << user;
    }
}

TEST_F(FilesTest, KeepWhatIsWritten) {
    HANDLE file = CreateFile("new", GENERIC_READ | GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS,
                             FILE_ATTRIBUTE_NORMAL, nullptr);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    DWORD count = 0;
    EXPECT_TRUE(WriteFile(file, "0123456789", 10, &count, nullptr));
    EXPECT_EQ(count, 10u);
    EXPECT_EQ(SetFilePointer(file, -4, nullptr, FILE_END), 6u);

    char buffer[8] = {};
    EXPECT_TRUE(ReadFile(file, buffer, sizeof buffer, &count, nullptr));
    EXPECT_EQ(count, 4u);
    EXPECT_STREQ(buffer, "6789");

    EXPECT_EQ(SetFilePointer(file, -1, nullptr, FILE_BEGIN), INVALID_SET_FILE_POINTER);
    EXPECT_EQ(SetFilePointer(file, 0, nullptr, FILE_CURRENT), 10u);
    LONG high = 3;
    EXPECT_EQ(SetFilePointer(file, -1, &high, FILE_BEGIN), 0xFFFFFFFF);
    EXPECT_EQ(high, 3);
    EXPECT_TRUE(CloseHandle(file));
    EXPECT_FALSE(ReadFile(file, buffer, 1, &count, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

TEST_F(FilesTest, AreOpenedOnlyWhenTheyExist) {
    auto open = [](const char* path, DWORD access) {
        return CreateFile(path, access, FILE_SHARE_READ, nullptr, OPEN_EXISTING,
                          FILE_ATTRIBUTE_NORMAL, nullptr);
    };
    EXPECT_EQ(open("missing", GENERIC_READ), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(open("Data", GENERIC_READ), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);

    HANDLE file = open("both", GENERIC_READ);
    DWORD count;
    EXPECT_FALSE(WriteFile(file, "x", 1, &count, nullptr));
    CloseHandle(file);
}

TEST_F(FilesTest, AreSearchedInFolders) {
    char buffer[MAX_PATH];
    char* name = nullptr;
    auto search = [&](const char* folders, const char* file, const char* extension = nullptr) {
        return SearchPath(folders, file, extension, sizeof buffer, buffer, &name)
                   ? std::string(buffer)
                   : "";
    };
    std::string text = Outward("Data\\Übersicht.txt");
    EXPECT_EQ(search((Outward("missing") + ";" + Outward("data")).c_str(), "Übersicht", ".txt"),
              text);
    EXPECT_STREQ(name, "Übersicht.txt");
    EXPECT_EQ(search("/usr:Data:/bin", "ÜBERSICHT.txt"), text);
    EXPECT_EQ(search("/usr", text.c_str()), text);
    EXPECT_EQ(search(nullptr, "both"), Outward("both"));
    EXPECT_NE(search(nullptr, "test-platform-files"), "");
    EXPECT_NE(search(nullptr, "sh"), "");
    EXPECT_EQ(search(nullptr, "Data"), "");
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    std::string both = Outward("both");
    buffer[0] = '#';
    EXPECT_EQ(SearchPath(nullptr, "both", nullptr, both.size(), buffer, &name), both.size() + 1);
    EXPECT_EQ(buffer[0], '#');
}

TEST_F(FilesTest, AreCopiedMovedAndDeleted) {
    EXPECT_TRUE(CopyFile("both", "copy", TRUE));
    EXPECT_FALSE(CopyFile("BOTH", "copy", TRUE));
    EXPECT_TRUE(CopyFile("BOTH", "copy", FALSE));
    EXPECT_FALSE(MoveFile("copy", "both"));
    EXPECT_TRUE(MoveFile("copy", "Data\\moved"));
    EXPECT_FALSE(std::filesystem::exists("copy"));
    EXPECT_TRUE(SetFileAttributes("Data\\moved", FILE_ATTRIBUTE_READONLY));
    EXPECT_EQ(GetFileAttributes("Data\\moved"), FILE_ATTRIBUTE_READONLY);
    EXPECT_TRUE(SetFileAttributes("Data\\moved", FILE_ATTRIBUTE_NORMAL));
    EXPECT_EQ(GetFileAttributes("Data\\moved"), FILE_ATTRIBUTE_NORMAL);
    EXPECT_TRUE(DeleteFile("Data\\moved"));
    EXPECT_FALSE(DeleteFile("Data\\moved"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    char current[MAX_PATH];
    EXPECT_EQ(GetCurrentDirectory(sizeof current, current), folder.size() + 2);
    EXPECT_EQ(current, Outward("").substr(0, folder.size() + 2));
}

TEST_F(FilesTest, AreMovedOnDisksOfOtherMachines) {
    isOnOtherMachine = true;
    EXPECT_FALSE(MoveFile("Data", "both"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);
    EXPECT_TRUE(MoveFile("both", "Data\\moved"));
    isOnOtherMachine = false;
    EXPECT_TRUE(std::filesystem::exists("Data/moved"));
}

}  // namespace
