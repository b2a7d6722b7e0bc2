#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sqlite3.h>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <vector>

#include "child-test.h"
#include "on-system.h"
#include "winbase.h"
#include "winerror.h"
#include "winreg.h"

namespace {

HKEY Create(HKEY parent, const std::string& path) {
    HKEY key = nullptr;
    EXPECT_EQ(RegCreateKey(parent, path.c_str(), &key), ERROR_SUCCESS);
    return key;
}

LONG Set(HKEY key, const char* name, const std::string& data, DWORD type = REG_BINARY) {
    return RegSetValueEx(key, name, 0, type, data.data(), data.size());
}

// The data of a value, or the error code.
std::string Get(HKEY key, const char* name) {
    char buffer[100];
    DWORD size = sizeof buffer;
    LONG error = RegQueryValueEx(key, name, nullptr, nullptr, buffer, &size);
    return error ? std::to_string(error) : std::string(buffer, size);
}

std::string Subkeys(HKEY key) {
    std::string names;
    char name[261];
    for (DWORD i = 0; RegEnumKey(key, i, name, sizeof name) == ERROR_SUCCESS; ++i)
        names += name + std::string(" ");
    return names;
}

TEST(Registry, KeepsKeysAndValuesUnderNamesOfAnyCase) {
    HKEY key = Create(HKEY_CURRENT_USER, "Software\\Müller\\Orders");
    EXPECT_EQ(Set(key, "Last", std::string("a\0b", 3)), ERROR_SUCCESS);
    EXPECT_EQ(Set(key, nullptr, "unnamed"), ERROR_SUCCESS);
    EXPECT_EQ(Set(key, "Empty", ""), ERROR_SUCCESS);
    RegCloseKey(key);

    ASSERT_EQ(RegOpenKeyEx(HKEY_CURRENT_USER, "SOFTWARE\\mÜller\\orders", 0, KEY_READ, &key),
              ERROR_SUCCESS);
    EXPECT_EQ(Get(key, "LAST"), std::string("a\0b", 3));
    EXPECT_EQ(Get(key, ""), "unnamed");
    EXPECT_EQ(Get(key, "Empty"), "");
    EXPECT_EQ(Set(key, "last", "changed", REG_SZ), ERROR_SUCCESS);
    EXPECT_EQ(Get(key, "Last"), "changed");

    EXPECT_EQ(RegDeleteValue(key, "Last"), ERROR_SUCCESS);
    EXPECT_EQ(RegDeleteValue(key, "Last"), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(Get(key, "Last"), std::to_string(ERROR_FILE_NOT_FOUND));
    EXPECT_EQ(RegCloseKey(key), ERROR_SUCCESS);
    EXPECT_EQ(RegCloseKey(key), ERROR_INVALID_HANDLE);
    EXPECT_EQ(RegOpenKeyEx(HKEY_CURRENT_USER, "Software\\Other", 0, KEY_READ, &key),
              ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(Subkeys(Create(HKEY_CURRENT_USER, "Software")), "Müller ");
}

TEST(Registry, TellsTheSizesThatBuffersNeed) {
    HKEY key = Create(HKEY_CURRENT_USER, "Sizes");
    Create(key, "Subkey");
    Set(key, "First", "12345", REG_SZ);
    Set(key, "A", "1234567", REG_DWORD);

    SetLastError(7);
    char name[6];
    char data[5];
    DWORD nameSize = sizeof name, size = 0, type = 0;
    EXPECT_EQ(RegQueryValueEx(key, "First", nullptr, &type, nullptr, &size), ERROR_SUCCESS);
    EXPECT_EQ(type, REG_SZ);
    EXPECT_EQ(size, 5);
    EXPECT_EQ(RegEnumValue(key, 0, name, &nameSize, nullptr, &type, data, &size), ERROR_SUCCESS);
    EXPECT_STREQ(name, "First");
    EXPECT_EQ(nameSize, 5);
    EXPECT_EQ(RegEnumValue(key, 0, name, &nameSize, nullptr, &type, data, &size), ERROR_MORE_DATA);
    EXPECT_EQ(RegQueryValueEx(key, "A", nullptr, &type, data, &size), ERROR_MORE_DATA);
    EXPECT_EQ(size, 7);
    EXPECT_EQ(RegEnumValue(key, 2, name, &nameSize, nullptr, &type, data, &size),
              ERROR_NO_MORE_ITEMS);
    EXPECT_EQ(RegEnumKey(key, 0, name, sizeof name), ERROR_MORE_DATA);
    EXPECT_EQ(RegEnumKey(key, 1, name, sizeof name), ERROR_NO_MORE_ITEMS);

    DWORD subkeys, longestSubkey, values, longestName, longestData;
    EXPECT_EQ(RegQueryInfoKey(key, nullptr, nullptr, nullptr, &subkeys, &longestSubkey, nullptr,
                              &values, &longestName, &longestData, nullptr, nullptr),
              ERROR_SUCCESS);
    EXPECT_EQ(subkeys, 1);
    EXPECT_EQ(longestSubkey, 6);
    EXPECT_EQ(values, 2);
    EXPECT_EQ(longestName, 5);
    EXPECT_EQ(longestData, 7);
    EXPECT_EQ(GetLastError(), 7);
}

TEST(Registry, ReadsTextsThatAreOlderThanUtf8) {
    HKEY key = Create(HKEY_CURRENT_USER, "Older");
    Set(key, "Name", "M\xFCller", REG_SZ);
    Set(key, "Bytes", "M\xFCller");
    EXPECT_EQ(Get(key, "Name"), "Müller");
    EXPECT_EQ(Get(key, "Bytes"), "M\xFCller");
    DWORD longest = 0;
    RegQueryInfoKey(key, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                    &longest, nullptr, nullptr);
    EXPECT_EQ(longest, 7);
}

TEST(Registry, DeletesOnlyKeysWithoutSubkeys) {
    HKEY parent = Create(HKEY_CLASSES_ROOT, "Parent");
    HKEY child = Create(parent, "Child");
    Set(child, "Value", "data");
    EXPECT_EQ(RegDeleteKey(HKEY_CLASSES_ROOT, "Parent"), ERROR_ACCESS_DENIED);
    EXPECT_EQ(RegDeleteKey(parent, "Child"), ERROR_SUCCESS);
    EXPECT_EQ(RegDeleteKey(parent, "Child"), ERROR_FILE_NOT_FOUND);

    HKEY again = Create(parent, "Child");
    EXPECT_EQ(Get(again, "Value"), std::to_string(ERROR_FILE_NOT_FOUND));
    EXPECT_EQ(Set(child, "Value", "lost"), ERROR_KEY_DELETED);
    EXPECT_EQ(RegCloseKey(child), ERROR_SUCCESS);
}

TEST(Registry, SavesAndRestoresWhatAKeyHolds) {
    HKEY key = Create(HKEY_CURRENT_USER, "Saved");
    Set(Create(key, "A\\B"), "Value", "old");
    const std::string file = std::string(getenv("HOME")) + "/saved";
    ASSERT_EQ(RegSaveKey(key, file.c_str(), nullptr), ERROR_SUCCESS);
    EXPECT_EQ(RegSaveKey(key, file.c_str(), nullptr), ERROR_ALREADY_EXISTS);

    Set(Create(key, "A\\B"), "Value", "new");
    Create(key, "C");
    ASSERT_EQ(RegRestoreKey(key, file.c_str(), 0), ERROR_SUCCESS);
    EXPECT_EQ(Subkeys(key), "A ");
    EXPECT_EQ(Get(Create(key, "A\\B"), "Value"), "old");
    EXPECT_EQ(RegRestoreKey(key, "missing", 0), ERROR_FILE_NOT_FOUND);
}

TEST(Registry, LeavesDamagedFilesAndItselfAlone) {
    HKEY key = Create(HKEY_CURRENT_USER, "Damaged");
    Set(key, "Value", std::string(20'000, 'x'));
    const std::string file = std::string(getenv("HOME")) + "/damaged";
    ASSERT_EQ(RegSaveKey(key, file.c_str(), nullptr), ERROR_SUCCESS);
    Set(key, "Value", "kept");

    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
    EXPECT_EQ(RegRestoreKey(key, file.c_str(), 0), ERROR_REGISTRY_CORRUPT);
    const std::string garbage(5'000, 'x');
    std::ofstream(file) << garbage;
    EXPECT_EQ(RegRestoreKey(key, file.c_str(), 0), ERROR_REGISTRY_CORRUPT);
    EXPECT_EQ(std::filesystem::file_size(file), garbage.size());

    std::filesystem::resize_file(file, 0);
    EXPECT_EQ(RegRestoreKey(key, file.c_str(), 0), ERROR_REGISTRY_CORRUPT);
    EXPECT_EQ(std::filesystem::file_size(file), 0) << "nothing is made of it";
    sqlite3* other;
    sqlite3_open(file.c_str(), &other);
    sqlite3_exec(other, "CREATE TABLE orders (id); PRAGMA user_version = 1", nullptr, nullptr,
                 nullptr);
    sqlite3_close(other);
    const auto size = std::filesystem::file_size(file);
    EXPECT_EQ(RegRestoreKey(key, file.c_str(), 0), ERROR_REGISTRY_CORRUPT);
    EXPECT_EQ(std::filesystem::file_size(file), size);
    EXPECT_EQ(Get(key, "Value"), "kept");
}

// Run by the next test, in several processes at once.
TEST(Registry, DISABLED_WriterInDamage) {
    const std::string name = std::to_string(getpid());
    for (int i = 0; i < 50; ++i)
        ASSERT_EQ(Set(Create(HKEY_CURRENT_USER, "Writers"), name.c_str(), std::to_string(i)), 0);
}

TEST(Registry, BeginsAnewWhenItsFileIsDamaged) {
    const std::filesystem::path folder =
        std::filesystem::path(getenv("HOME")) / "elsewhere/vantrel";
    std::filesystem::create_directories(folder);
    const std::string garbage(5'000, 'x');
    std::ofstream(folder / "registry.db") << garbage;
    std::string command = "export XDG_CONFIG_HOME='" + folder.parent_path().string() + "'; ";
    for (int i = 0; i < 4; ++i)
        command += ChildCommand("WriterInDamage") + " & ";
    EXPECT_EQ(system((command + "wait").c_str()), 0);

    sqlite3* database;
    sqlite3_open((folder / "registry.db").c_str(), &database);
    int count = 0;
    auto countRow = [](void* count, int, char**, char**) { return ++*static_cast<int*>(count), 0; };
    sqlite3_exec(database, "SELECT 1 FROM entries WHERE data = CAST('49' AS BLOB)", countRow,
                 &count, nullptr);
    sqlite3_close(database);
    EXPECT_EQ(count, 4) << "all that they wrote";
    int kept = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder))
        kept += file.path().string().find("damaged-") != std::string::npos &&
                file.file_size() == garbage.size();
    EXPECT_EQ(kept, 1);
}

TEST(Registry, ServesAChildThatGoesOnAfterAFork) {
    HKEY key = Create(HKEY_CURRENT_USER, "Forked");
    auto write = [key](const char* name) {
        for (int i = 0; i < 200; ++i)
            if (Set(key, name, std::to_string(i)) != ERROR_SUCCESS)
                return false;
        return true;
    };
    const pid_t child = fork();
    if (child == 0)
        _exit(write("Child") ? 0 : 1);
    EXPECT_TRUE(write("Parent"));
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(Get(key, "Child") + Get(key, "Parent"), "199199");
}

TEST(Registry, TakesNamesWithABackslashAsTrailByte) {
    ON_SYSTEM({.codePage = 932});
    HKEY key = Create(HKEY_CURRENT_USER, "Japanese");
    Create(key, "\x95\x5C\\\x83\x5C");
    EXPECT_EQ(Subkeys(key), "\x95\x5C ");
}

// Run by the next test in processes that it kills.
TEST(Registry, DISABLED_Writer) {
    const std::string own = "Writers\\" + std::to_string(getpid()) + "\\";
    for (int i = 0;; ++i) {
        HKEY key = Create(HKEY_LOCAL_MACHINE, own + std::to_string(i) + "\\Inner");
        if (Set(key, "Value", "data") != ERROR_SUCCESS)
            abort();
    }
}

TEST(Registry, ServesSeveralProcessesThatAreKilledAtAnyMoment) {
    for (int round = 0; round < 5; ++round) {
        std::vector<pid_t> writers(3);
        for (pid_t& writer : writers) {
            const char* arguments[] = {"writer", "--gtest_also_run_disabled_tests",
                                       "--gtest_filter=Registry.DISABLED_Writer", "--gtest_brief=1",
                                       nullptr};
            ASSERT_EQ(posix_spawn(&writer, "/proc/self/exe", nullptr, nullptr,
                                  const_cast<char**>(arguments), environ),
                      0);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(200 + 37 * round));
        for (pid_t writer : writers) {
            int status;
            kill(writer, SIGKILL);
            waitpid(writer, &status, 0);
            EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);
        }
    }

    // Paths were made whole, and each value was there before the next path was begun.
    HKEY writers = Create(HKEY_LOCAL_MACHINE, "Writers");
    char name[261];
    for (DWORD i = 0; RegEnumKey(writers, i, name, sizeof name) == ERROR_SUCCESS; ++i) {
        HKEY writer = Create(writers, name);
        DWORD count = 0;
        RegQueryInfoKey(writer, nullptr, nullptr, nullptr, &count, nullptr, nullptr, nullptr,
                        nullptr, nullptr, nullptr, nullptr);
        EXPECT_GT(count, 0);
        for (DWORD number = 0; number < count; ++number) {
            HKEY inner = nullptr;
            std::string path = std::to_string(number) + "\\Inner";
            ASSERT_EQ(RegOpenKeyEx(writer, path.c_str(), 0, KEY_READ, &inner), ERROR_SUCCESS);
            EXPECT_TRUE(Get(inner, "Value") == "data" || number == count - 1);
        }
    }
}

}  // namespace
