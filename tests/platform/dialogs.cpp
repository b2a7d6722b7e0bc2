#include <gtest/gtest.h>

#include "commdlg.h"
#include "on-system.h"

namespace {

TEST(FileTitle, IsTheNameWithoutItsFolder) {
    struct {
        const char* path;
        SHORT result;
        const char* title;
    } cases[] = {
        {"C:\\orders\\May.txt", 0, "May.txt"},
        {"a/b", 0, "b"},
        {"C:x", 0, "x"},
        {"C:\\Quarters.txt", 13, ""},
        {"C:\\dir\\", -1, ""},
        {"", -1, ""},
        {"*.txt", -1, ""},
    };
    for (auto& c : cases) {
        char title[12] = "";
        EXPECT_EQ(GetFileTitle(c.path, title, sizeof title), c.result) << c.path;
        EXPECT_STREQ(title, c.title) << c.path;
    }
}

TEST(FileTitle, MayHoldABackslashAsTrailByte) {
    ON_SYSTEM({.codePage = 932});
    char title[12];
    EXPECT_EQ(GetFileTitle("C:\\\x95\x5C.txt", title, sizeof title), 0);
    EXPECT_STREQ(title, "\x95\x5C.txt");
}

}  // namespace
