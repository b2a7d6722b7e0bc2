#include "vfilepath.h"

#include <gtest/gtest.h>

#include "on-system.h"

namespace {

TEST(VFilePath, KnowsItsParts) {
    struct {
        const char *path, *drive, *directory, *name, *extension;
    } cases[] = {
        {"C:\\dir\\file.txt", "C:", "\\dir\\", "file", ".txt"},
        {"\\\\server\\share\\f", "", "\\\\server\\share\\", "f", ""},
        {"C:", "C:", "", "", ""},
        {"C:f.x", "C:", "", "f", ".x"},
        {"\\", "", "\\", "", ""},
        {"C:\\a.b/c", "C:", "\\a.b/", "c", ""},
        {".profile", "", "", "", ".profile"},
        {"a\\..", "", "a\\", "..", ""},
        {"a.b.", "", "", "a.b.", ""},
        {"a.b.c", "", "", "a.b", ".c"},
        {"", "", "", "", ""},
    };
    for (auto& c : cases) {
        const VFilePath path = c.path;
        EXPECT_EQ(path.GetDrive(), c.drive) << c.path;
        EXPECT_EQ(path.GetDirectory(), c.directory) << c.path;
        EXPECT_EQ(path.GetFileName(), c.name) << c.path;
        EXPECT_EQ(path.GetExtension(), c.extension) << c.path;
        EXPECT_EQ(path.GetFileParts(VFilePath::kAllParts).GetAnsiText(), std::string_view(c.path));
    }
}

TEST(VFilePath, TellsSeparatorsFromSecondBytes) {
    ON_SYSTEM({.codePage = 932});
    VFilePath path = "\x83\\\\..\\\x83\\.x";
    EXPECT_STREQ(path.GetFileName().GetAnsiText(), "\x83\\");
    EXPECT_TRUE(path.CleanDirectory());
    EXPECT_STREQ(path.GetAnsiText(), "\x83\\.x");
}

TEST(VFilePath, ReplacesItsParts) {
    VFilePath path = "\\x\\f.doc";
    path.SetExtension("txt");
    path.SetDrive("D");
    EXPECT_STREQ(path.GetAnsiText(), "D:\\x\\f.txt");
    path.SetDirectory("y/z");
    path.SetFileName("g");
    path.SetExtension("");
    path.SetDrive("");
    EXPECT_STREQ(path.GetAnsiText(), "y/z\\g");
    path.MakePath(nullptr, "a", "b", nullptr, 0);
    EXPECT_STREQ(path.GetAnsiText(), "a\\b");
    path += ".c";
    EXPECT_STREQ(path.GetExtension().GetAnsiText(), ".c");
}

TEST(VFilePath, CleansItsDirectory) {
    struct {
        const char *path, *cleaned;
        bool ok = true;
    } cases[] = {
        {"\\a\\.\\b\\..\\c\\", "\\a\\c\\"},
        {"\\a\\\\b\\f", "\\a\\b\\f"},
        {"..\\..\\x\\", "..\\..\\x\\"},
        {"a\\..\\b\\", "b\\"},
        {"ab\\..\\..\\b\\", "..\\b\\"},
        {".\\a/", "a/"},
        {"\\\\..\\x\\", "\\\\..\\x\\"},
        {"C:\\..\\x\\f", "C:\\..\\x\\f", false},
        {"f", "f"},
    };
    for (auto& c : cases) {
        VFilePath path = c.path;
        EXPECT_EQ(path.CleanDirectory(), c.ok) << c.path;
        EXPECT_STREQ(path.GetAnsiText(), c.cleaned);
    }
}

TEST(VFilePath, IsSeenFromAnotherDirectory) {
    struct {
        const char *path, *base, *absolute, *always;
    } cases[] = {
        {"sub\\f.txt", "C:\\base\\", "C:\\base\\sub\\f.txt", "C:\\base\\sub\\f.txt"},
        {"D:sub\\f", "C:\\base\\", "D:sub\\f", "D:sub\\f"},
        {"\\x\\.\\f", "C:\\base\\", "\\x\\f", "\\x\\.\\f"},
        {"..\\f", "C:\\base\\", "C:\\f", "C:\\f"},
        {"..\\..\\f", "C:\\base\\", "", "C:\\f"},
    };
    for (auto& c : cases) {
        EXPECT_STREQ(VFilePath(c.path).Absolute(c.base).GetAnsiText(), c.absolute) << c.path;
        EXPECT_STREQ(VFilePath(c.path).GetAbsolutePath(c.base).GetAnsiText(), c.always) << c.path;
    }
}

TEST(VFilePath, ComparesWithoutCase) {
    const VFilePath path = "C:\\x\\..\\y\\f", same = "c:\\Y\\F";
    EXPECT_TRUE(path == same);
    EXPECT_TRUE(path != same);
    EXPECT_TRUE(same == VString("C:\\y\\f"));
    EXPECT_TRUE("C:\\y\\f" == same);
    EXPECT_TRUE(same == u"C:\\y\\f");
    EXPECT_TRUE(same != "C:\\y");
}

TEST(VFilePath, FindsFiles) {
    unsigned long attributes = 0;
    EXPECT_TRUE(VFilePath("C:\\usr").Exists(&attributes));
    EXPECT_EQ(attributes, 0x10u);
    EXPECT_FALSE(VFilePath("C:\\missing").Exists(&attributes));
    EXPECT_EQ(attributes, 0xFFFFFFFFu);
    EXPECT_TRUE(VFilePath("D:\\elsewhere\\sh").Search().Exists());
    EXPECT_TRUE(VFilePath("missing").Search().GetEmpty());
}

}  // namespace
