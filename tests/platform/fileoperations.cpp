#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "on-system.h"
#include "shellapi.h"
#include "testing.h"
#include "winbase.h"
#include "winerror.h"

namespace fs = std::filesystem;

namespace {

// A folder of its own for each test, and what a person answers there.
class FileOperations : public testing::Test {
protected:
    void SetUp() override {
        fFolder = fs::path(std::getenv("HOME")) / "files";
        fs::create_directories(fFolder);
        testing_platform::AnswerDialogs([this](const testing_platform::ModalDialog& dialog) {
            fAsked += dialog.text + "\n";
            return fAnswer;
        });
    }
    void TearDown() override {
        testing_platform::AnswerDialogs(nullptr);
        fs::remove_all(fFolder);
    }

    void Write(const std::string& name, const std::string& text) {
        fs::create_directories((fFolder / name).parent_path());
        std::ofstream(fFolder / name) << text;
    }

    // All files with their texts.
    std::string List() {
        std::vector<std::string> files;
        for (const auto& entry : fs::recursive_directory_iterator(fFolder)) {
            const std::string name = entry.path().lexically_relative(fFolder);
            std::ostringstream text;
            if (entry.is_symlink())
                text << "->" << fs::read_symlink(entry.path()).native();
            else if (entry.is_regular_file())
                text << "=" << std::ifstream(entry.path()).rdbuf();
            else
                text << "/";
            files.push_back(name + text.str());
        }
        std::ranges::sort(files);
        std::string all;
        for (const std::string& file : files)
            all += (all.empty() ? "" : " ") + file;
        return all;
    }

    // Names stand in the folder; several are separated by blanks.
    int Do(UINT operation, const std::string& from, const std::string& to = "", WORD flags = 0) {
        const std::string sources = MakeList(from), targets = MakeList(to);
        SHFILEOPSTRUCT wanted = {};
        wanted.wFunc = operation;
        wanted.pFrom = sources.c_str();
        wanted.pTo = to.empty() ? nullptr : targets.c_str();
        wanted.fFlags = flags;
        fAsked.clear();
        const int error = SHFileOperation(&wanted);
        fIsAborted = wanted.fAnyOperationsAborted;
        return error;
    }

    fs::path fFolder;
    int fAnswer = IDYES;
    bool fIsAborted = false;
    std::string fAsked;

private:
    std::string MakeList(const std::string& names) {
        std::istringstream words(names);
        std::string list;
        for (std::string word; words >> word;)
            list += std::string(word[0] == '!' ? word.substr(1) : (fFolder / word).native()) + '\0';
        std::ranges::replace(list, '/', '\\');
        return list + '\0';
    }
};

TEST_F(FileOperations, CopyFilesAndFoldersAsTheyAre) {
    Write("a", "1");
    Write("box/b", "2");
    Write("box/in/c", "3");
    fs::create_symlink("b", fFolder / "box/link");
    chmod((fFolder / "a").c_str(), 0750);
    const auto time = fs::file_time_type::clock::now() - std::chrono::hours(48);
    fs::last_write_time(fFolder / "a", time);

    EXPECT_EQ(Do(FO_COPY, "a", "d"), 0);
    EXPECT_EQ(fs::last_write_time(fFolder / "d"), fs::last_write_time(fFolder / "a"));
    EXPECT_EQ(fs::status(fFolder / "d").permissions(), fs::perms(0750));
    EXPECT_EQ(Do(FO_COPY, "a box", "new"), 0);
    EXPECT_EQ(List(), "a=1 box/ box/b=2 box/in/ box/in/c=3 box/link->b d=1 new/ new/a=1 new/box/ "
                      "new/box/b=2 new/box/in/ new/box/in/c=3 new/box/link->b");
    EXPECT_EQ(Do(FO_COPY, "box/link", "a", FOF_NOCONFIRMATION), 0);
    EXPECT_EQ(fs::read_symlink(fFolder / "box/link"), "b");
    EXPECT_FALSE(fs::is_symlink(fFolder / "a"));
    EXPECT_EQ(Do(FO_COPY, "a d", "x y", FOF_MULTIDESTFILES), 0);
    EXPECT_TRUE(fs::exists(fFolder / "y"));
}

TEST_F(FileOperations, AskBeforeTheyReplaceOrDelete) {
    Write("a", "1");
    Write("b", "2");
    fAnswer = IDNO;
    EXPECT_EQ(Do(FO_COPY, "a", "b"), int(ERROR_CANCELLED));
    EXPECT_TRUE(fIsAborted);
    EXPECT_NE(fAsked.find("\\b\" exists already"), fAsked.npos);
    EXPECT_EQ(Do(FO_DELETE, "a"), int(ERROR_CANCELLED));
    EXPECT_EQ(Do(FO_COPY, "a", "new/a"), int(ERROR_CANCELLED));
    EXPECT_EQ(List(), "a=1 b=2");

    EXPECT_EQ(Do(FO_COPY, "a", "b", FOF_RENAMEONCOLLISION), 0);
    EXPECT_EQ(List(), "Copy of b=1 a=1 b=2");
    EXPECT_EQ(Do(FO_COPY, "a", "b", FOF_NOCONFIRMATION), 0);
    EXPECT_EQ(fAsked, "");
    fAnswer = IDYES;
    EXPECT_EQ(Do(FO_DELETE, "a b"), 0);
    EXPECT_FALSE(fIsAborted);
    EXPECT_EQ(List(), "Copy of b=1");
}

TEST_F(FileOperations, MoveIntoFoldersAndMergeThem) {
    Write("box/a", "1");
    Write("box/in/b", "2");
    Write("other/box/a", "old");
    Write("other/box/c", "3");
    EXPECT_EQ(Do(FO_MOVE, "box", "other"), 0);
    EXPECT_EQ(List(),
              "other/ other/box/ other/box/a=1 other/box/c=3 other/box/in/ other/box/in/b=2");
    EXPECT_EQ(std::ranges::count(fAsked, '\n'), 1);
    EXPECT_EQ(Do(FO_MOVE, "other/box/a", "z"), 0);
    EXPECT_EQ(Do(FO_MOVE, "other/box/", "new/"), 0);
    EXPECT_TRUE(fs::exists(fFolder / "new/box/c"));
    EXPECT_TRUE(fs::exists(fFolder / "z"));
}

TEST_F(FileOperations, RenameInTheSameFolder) {
    Write("Box/a.txt", "1");
    Write("Box/b.txt", "2");
    EXPECT_EQ(Do(FO_RENAME, "box/A.TXT", "Box/A.txt"), 0);
    EXPECT_EQ(Do(FO_RENAME, "Box/b.txt", "!c.txt"), 0);
    EXPECT_EQ(List(), "Box/ Box/A.txt=1 Box/c.txt=2");
    EXPECT_EQ(Do(FO_RENAME, "Box/A.txt", "Box/C.TXT"), int(ERROR_ALREADY_EXISTS));
    EXPECT_EQ(List(), "Box/ Box/A.txt=1 Box/c.txt=2");
}

TEST_F(FileOperations, TakeNoHalfOfACharacterForAFolder) {
    ON_SYSTEM({.codePage = 932});
    Write("a", "1");
    EXPECT_EQ(Do(FO_RENAME, "a", "\x95\\"), 0);
    EXPECT_EQ(List(), "\xE8\xA1\xA8=1");
}

TEST_F(FileOperations, MoveToTheTrashWhatCanComeBack) {
    Write("a b", "1");
    fs::rename(fFolder / "a b", fFolder / "a%b");
    EXPECT_EQ(Do(FO_DELETE, "a%b", "", FOF_ALLOWUNDO), 0);
    EXPECT_NE(fAsked.find("to the trash?"), fAsked.npos);
    Write("a%b", "2");
    EXPECT_EQ(Do(FO_DELETE, "a%b", "", FOF_ALLOWUNDO | FOF_NOCONFIRMATION), 0);
    EXPECT_EQ(List(), "");
    const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash";
    EXPECT_TRUE(fs::exists(trash / "files/a%b"));
    EXPECT_TRUE(fs::exists(trash / "files/a%b.2"));
    std::ifstream info(trash / "info/a%b.2.trashinfo");
    std::string head, path;
    std::getline(info, head);
    std::getline(info, path);
    EXPECT_EQ(path, "Path=" + (fFolder / "a%25b").native());

    Write("box/in/c", "3");
    EXPECT_EQ(Do(FO_DELETE, "box/", "", FOF_ALLOWUNDO), 0);
    EXPECT_TRUE(fs::exists(trash / "files/box/in/c"));
}

TEST_F(FileOperations, FailWithoutDamage) {
    Write("a", "1");
    Write("box/b", "2");
    const struct {
        UINT operation;
        const char *from, *to;
        DWORD error;
    } kCases[] = {
        {FO_DELETE, "a none", "", ERROR_FILE_NOT_FOUND},
        {FO_COPY, "none", "b", ERROR_FILE_NOT_FOUND},
        {FO_COPY, "a", "a", ERROR_FILE_EXISTS},
        {FO_COPY, "box", "box/in/box", ERROR_INVALID_PARAMETER},
        {FO_MOVE, "box", "box", ERROR_INVALID_PARAMETER},
        {FO_COPY, "a", "", ERROR_INVALID_PARAMETER},
        {FO_COPY, "", "a", ERROR_INVALID_PARAMETER},
        {FO_MOVE, "box", "a", ERROR_ALREADY_EXISTS},
        {0, "a", "b", ERROR_INVALID_PARAMETER},
    };
    for (const auto& each : kCases) {
        EXPECT_EQ(Do(each.operation, each.from, each.to), int(each.error))
            << each.from << " " << each.to;
        EXPECT_NE(fAsked.find("could not be"), fAsked.npos);
        EXPECT_EQ(List(), "a=1 box/ box/b=2");
    }
    EXPECT_NE(Do(FO_COPY, "none", "b", FOF_NOERRORUI), 0);
    EXPECT_EQ(fAsked, "");
    mkfifo((fFolder / "box/pipe").c_str(), 0600);  // which nobody writes to
    EXPECT_EQ(Do(FO_COPY, "box", "new"), int(ERROR_NOT_SUPPORTED));
    EXPECT_EQ(Do(FO_COPY, "a", "box/pipe"), int(ERROR_ALREADY_EXISTS));
    EXPECT_EQ(Do(FO_MOVE, "a", "box"), 0);
    EXPECT_EQ(Do(FO_MOVE, "box/a", "box/pipe"), int(ERROR_ALREADY_EXISTS));
    EXPECT_TRUE(fs::is_fifo(fFolder / "box/pipe"));
    fs::create_symlink("nowhere", fFolder / "link");
    EXPECT_EQ(Do(FO_COPY, "link", "link"), int(ERROR_FILE_EXISTS));
    EXPECT_TRUE(fs::is_symlink(fFolder / "link"));
}

}  // namespace
