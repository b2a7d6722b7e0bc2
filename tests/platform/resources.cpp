// The resource compiler. Its object files are read here without being linked.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <string>

#include "winbase.h"
#include "winnls.h"
#include "winuser.h"

using namespace std::string_literals;

namespace {

class ResourceCompiler : public testing::Test {
protected:
    ResourceCompiler() { std::filesystem::current_path(std::getenv("HOME")); }
    ~ResourceCompiler() override { FreeLibrary(module); }

    void Write(const char* file, const std::string& content) {
        std::ofstream(file, std::ios::binary) << content;
    }

    // What the compiler says to a resource text.
    std::string Compile(const std::string& text) {
        Write("test.rc", text);
        int status = std::system(RESOURCE_COMPILER " -o test.o test.rc 2>messages");
        std::ostringstream messages;
        messages << std::ifstream("messages").rdbuf();
        EXPECT_EQ(status == 0, messages.str().empty());
        FreeLibrary(module);
        module = status ? nullptr : LoadLibraryEx("./test.o", nullptr, LOAD_LIBRARY_AS_DATAFILE);
        return messages.str();
    }

    std::string Text(UINT number) {
        char buffer[100];
        LoadString(module, number, buffer, sizeof buffer);
        return buffer;
    }

    std::string Data(const char* name) {
        HRSRC resource = FindResource(module, name, RT_RCDATA);
        auto* bytes = static_cast<const char*>(LockResource(LoadResource(module, resource)));
        return std::string(bytes, SizeofResource(module, resource));
    }

    // A compiled resource as UTF-16 units, which most are made of.
    std::u16string Units(const char* name, const char* type) {
        HRSRC resource = module ? FindResource(module, name, type) : nullptr;
        auto* units = static_cast<const char16_t*>(LockResource(LoadResource(module, resource)));
        return std::u16string(units, SizeofResource(module, resource) / 2);
    }

    HMODULE module = nullptr;
};

TEST_F(ResourceCompiler, SharesConstantsWithCode) {
    Write("numbers.h", "#include <cstdint>\n"
                       "#define FIRST 15\n"
                       "constexpr int kSecond =\n    FIRST + (1 << 1);\n"
                       "inline int Third() { return 'x'; }\n"
                       "enum { kFifth = 19 + (1), kSixth, };\n"
                       "enum class Text : int { kSeventh = kSixth + 1 };\n");
    EXPECT_EQ(Compile(R"(
        #include "numbers.h"
        STRINGTABLE DISCARDABLE
        BEGIN
            FIRST   "Fir"
                    "st"
            kSecond "größer \"als\" ""1""\t"
        END
        #if FIRST > 15
        nonsense
        #endif
        STRINGTABLE { ~-17, "between" }
        STRINGTABLE { kSixth, "six" Text::kSeventh, "seven" }
    )"),
              "");
    EXPECT_EQ(Text(15), "First");
    EXPECT_EQ(Text(16), "between");
    EXPECT_EQ(Text(17), "größer \"als\" \"1\"\t");
    EXPECT_EQ(Text(21), "six");
    EXPECT_EQ(Text(22), "seven");
}

TEST_F(ResourceCompiler, KeepsTheLanguagesApart) {
    EXPECT_EQ(Compile(R"(
        LANGUAGE 17, 1
        STRINGTABLE { 1 "ja" }
        STRINGTABLE LANGUAGE 0, 0 { 1 "neutral" 2 "all" }
        LANGUAGE 7, 1
        STRINGTABLE { 1 "Deutsch" }
        A RCDATA { "D" }
        A RCDATA LANGUAGE 9, 1 { "E" }
        1 MESSAGETABLE { 1 "Ja" }
        1 MESSAGETABLE LANGUAGE 9, 1 { 1 "Yes" }
    )"),
              "");
    const struct {
        LCID locale;
        std::string one, data, message;
    } cases[] = {
        {0x0407, "Deutsch", "D", "Ja"}, {0x0409, "neutral", "E", "Yes"}, {0x0411, "ja", "D", "Ja"}};
    for (auto& c : cases) {
        SetThreadLocale(c.locale);
        EXPECT_EQ(Text(1), c.one);
        EXPECT_EQ(Text(2), "all") << "which this language lacks";
        EXPECT_EQ(Data("A"), c.data);
        char message[10] = "";
        FormatMessage(FORMAT_MESSAGE_FROM_HMODULE, module, 1, 0, message, sizeof message, nullptr);
        EXPECT_EQ(message, c.message);
    }
    SetThreadLocale(LOCALE_SYSTEM_DEFAULT);
}

TEST_F(ResourceCompiler, ReadsTextsOfOtherTimes) {
    Write("western.rc", "#pragma code_page(1252)\nSTRINGTABLE { 1 \"\xF6\" }\n");
    Write("polish.rc", "#pragma code_page(1250)\n1 RCDATA { \"\xB3\", L\"\xB3\" }\n");
    const std::u16string wide = u"\uFEFF#define THREE 3\r\nSTRINGTABLE { THREE \"ß\" }\r\n";
    Write("wide.rc", {reinterpret_cast<const char*>(wide.data()), 2 * wide.size()});
    EXPECT_EQ(Compile("#include \"western.rc\"\n#include \"polish.rc\"\n#include \"wide.rc\"\n"
                      "STRINGTABLE { 2 \"ö\" }\n1 RCDATA {}\n"),
              "test.rc:5: There is a resource #1 of this type already\n");
    EXPECT_EQ(Compile("#include \"western.rc\"\n#include \"polish.rc\"\n#include \"wide.rc\"\n"
                      "STRINGTABLE { 2 \"ö\" }\n2 RCDATA { \"ö\" }\n"),
              "");
    EXPECT_EQ(Text(1) + Text(2) + Text(3), "ööß");
    EXPECT_EQ(Data("#1"), "\xB3\x42\x01");
    EXPECT_EQ(Data("#2"), "ö");
}

TEST_F(ResourceCompiler, WritesTheUsualTemplates) {
    struct {
        const char* text;
        const char* type;
        std::u16string units;
    } cases[] = {
        {R"(A RCDATA { 1, 2L, -1, -1L, "\x41é\0", L"é" })", RT_RCDATA,
         u"\x1\x2\0\xFFFF\xFFFF\xFFFF\xC341\xA9\xE9"s},
        // Numbers are bytes there, whatever letters are around them.
        {R"(A RCDATA { "é\xFF\351é" })", RT_RCDATA, u"\xA9C3\xE9FF\xA9C3"s},
        {R"("A" "Own type" { 7 })", "OWN TYPE", u"\a"s},
        {R"(A MENU {
                POPUP "&File" {
                    MENUITEM "&Open", 1, GRAYED, CHECKED
                    MENUITEM SEPARATOR
                }
                MENUITEM "Help", 2, HELP
            })",
         RT_MENU, u"\0\0\x10&File\0\x9\x1&Open\0\x80\0\0\x4080\x2Help\0"s},
        {R"(A MENUEX 9 {
                POPUP "F", 3, 0, 8, 4 {
                    MENUITEM "No", 1, , 2
                    MENUITEM SEPARATOR
                }
            })",
         RT_MENU,
         u"\x1\x4\x9\0\0\0\x8\0\x3\0\x81"
         u"F\0\0\x4\0\0\0\x2\0\x1\0\0No\0\x800\0\0\0\0\0\x80\0"s},
        {R"(A DIALOG 1, 2, 30, 40
            CAPTION "Hi"
            FONT 8, "Sans"
            {
                LTEXT "#1", -1, 1, 2, 3, 4
                CONTROL "", 9, Edit, 0x80 | NOT 0x10000000, 5, 6, 7, 8
            })",
         RT_DIALOG,
         u"\x40\x80C8\0\0\x2\x1\x2\x1E\x28\0\0Hi\0\x8Sans\0\0\x5002\0\0\x1\x2\x3\x4\xFFFF"
         u"\xFFFF\x82#1\0\0\0\x80\x4000\0\0\x5\x6\x7\x8\x9\xFFFF\x81\0\0"s},
        {R"(A DIALOGEX 1, 2, 30, 40, 5
            STYLE 0x40000000
            CLASS "Own"
            MENU 6
            FONT 8, "S", 700, 1, 0
            {
                ICON 7, 65536, 1, 2
                EDITTEXT 8, 1, 2, 3, 4, NOT 0x800000, 0x20, 9 { 3 }
                COMBOBOX 8, 1, 2, 3, 4, 0x200002
            })",
         RT_DIALOG,
         u"\x1\xFFFF\x5\0\0\0\x40\x4000\x3\x1\x2\x1E\x28\xFFFF\x6Own\0\0\x8\x2BC\x1S\0\0"
         u"\0\0\0\0\x3\x5000\x1\x2\0\0\0\x1\xFFFF\x82\xFFFF\x7\0\0\x9\0\x20\0\0\x5001"
         u"\x1\x2\x3\x4\x8\0\xFFFF\x81\0\x2\x3\0\0\0\0\0\x2\x5021"
         u"\x1\x2\x3\x4\x8\0\xFFFF\x85\0\0"s},
        {R"(A ACCELERATORS {
                "^A", 1
                "b", 2, ASCII, ALT
                0x70, 3, VIRTKEY, SHIFT, CONTROL
                "c", 4, VIRTKEY
            })",
         RT_ACCELERATOR,
         u"\0\x1\x1\0\x10"
         u"b\x2\0\xD\x70\x3\0\x81\x43\x4\0"s},
        {R"(A VERSIONINFO FILEVERSION 26, 1, 2, 3 FILEOS 4 {
                BLOCK "S" { VALUE "N", "V\0" }
                BLOCK "T" { VALUE "T", 0x409, 1252 }
            })",
         RT_VERSION,
         u"\x94\x34\0VS_VERSION_INFO\0\0\x4BD\xFEEF\0\x1\x1\x1A\x3\x2\0\0\0\0"
         u"\0\0\0\0\x4\0\0\0\0\0\0\0\0\0\x1C\0\x1S\0\0\x10\x2\x1N\0\0V\0\x1C\0\x1T\0\0"
         u"\x10\x4\0T\0\0\x409\x4E4"s},
    };
    for (auto& c : cases) {
        EXPECT_EQ(Compile(c.text), "");
        EXPECT_EQ(Units("A", c.type), c.units) << c.text;
    }
}

TEST_F(ResourceCompiler, TakesPicturesApart) {
    // Two pictures of 40 bytes and a few more, listed with their sizes and places.
    auto file = [](char kind) {
        const std::string header = "\x28\0\0\0\x2\0\0\0\x4\0\0\0\x1\0\x4\0"s + std::string(24, 0);
        return "\0\0"s + kind + "\0\x2\0"s + "\x2\x2\0\0\x5\0\x6\0\x29\0\0\0\x26\0\0\0"s +
               "\x2\x2\0\0\x7\0\x8\0\x2A\0\0\0\x4F\0\0\0"s + header + "A" + header + "BC";
    };
    Write("A.ico", file(1));
    Write("A.cur", file(2));
    EXPECT_EQ(Compile("A ICON A.ico\nA CURSOR \"A.cur\"\nB BITMAP \"A.ico\"\n"),
              "test.rc:3: This is no bitmap\n");
    EXPECT_EQ(Compile("A ICON A.ico\nA CURSOR \"A.cur\"\n"), "");
    EXPECT_EQ(Units("A", RT_GROUP_ICON), u"\0\x1\x2\x202\0\x1\x4\x29\0\x1"
                                         u"\x202\0\x1\x4\x2A\0\x2"s);
    EXPECT_EQ(Units("A", RT_GROUP_CURSOR), u"\0\x2\x2\x2\x4\x1\x4\x2D\0\x3"
                                           u"\x2\x4\x1\x4\x2E\0\x4"s);
    EXPECT_EQ(Units("#2", RT_ICON).back(), u'B' | 'C' << 8);
    EXPECT_EQ(Units("#4", RT_CURSOR).substr(0, 3), u"\x7\x8\x28");
}

TEST_F(ResourceCompiler, ShortensTheHeadersOfBitmaps) {
    auto image = [](char size, char compression, int more) {
        return ""s + size + "\0\0\0\1\0\0\0\1\0\0\0\1\0\x20\0"s + compression +
               std::string(23, '\0') + std::string(more, 'M') + "rows";
    };
    const struct {
        std::string file, resource;
    } cases[] = {
        {image(40, 0, 0), image(40, 0, 0)},   {image(40, 3, 12), image(40, 3, 12)},
        {image(108, 0, 68), image(40, 0, 0)}, {image(124, 3, 84), image(40, 3, 12)},
        {image(124, 0, 0), image(124, 0, 0)},
    };
    for (auto& c : cases) {
        Write("A.bmp", "BM" + std::string(12, '\0') + c.file);
        EXPECT_EQ(Compile("A BITMAP \"A.bmp\"\n"), "");
        const std::u16string units = Units("A", RT_BITMAP);
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(units.data()), 2 * units.size()),
                  c.resource);
    }
}

TEST_F(ResourceCompiler, SaysWhereAMistakeIs) {
    Write("own.dlg", "\n5 DIALOG 1, 2, 3\n{\n}\n");
    struct {
        const char* text;
        const char* message;
    } cases[] = {
        {"\n1 ICON \"missing.ico\"\n", "test.rc:2: There is no file missing.ico\n"},
        {"#include \"own.dlg\"\n", "own.dlg:3: Expected \",\" instead of {\n"},
        {"1 RCDATA { 1\n\n", "test.rc:2: Expected a number instead of the end\n"},
        {"1 RCDATA { \"one\n }", "test.rc:1: This text has no end\n"},
        {"1 RCDATA { 1 / 0 }", "test.rc:1: Division by zero\n"},
        {"1 RCDATA { UNKNOWN }", "test.rc:1: UNKNOWN isn't known\n"},
        {"1 RCDATA { \"\xFF\" }", "test.rc:1: This text isn't UTF-8\n"},
        {"1 RCDATA {}\n1 RCDATA {}", "test.rc:2: There is a resource #1 of this type already\n"},
        {"STRINGTABLE { 1 \"a\"\n1 \"b\" }", "test.rc:2: There is a string 1 already\n"},
        {"STRINGTABLE { 65536 \"a\" }", "test.rc:1: Numbers and lengths of strings end at 65535\n"},
        {"70000 RCDATA {}", "test.rc:1: Numbers of resources end at 65535\n"},
        {"1 RCDATA {} # 2", "test.rc:1: Expected a number instead of #\n"},
        {"1 DIALOGX 1, 2, 3, 4 {}",
         "test.rc:1: There is no type DIALOGX, nor a file with data of that type\n"},
        {"STRINGTABEL { 1 \"a\" }", "test.rc:1: Expected a type of resource instead of {\n"},
        {"1 MENU { MENUITEM \"a\", 65536 }", "test.rc:1: This number ends at 65535\n"},
        {"1 DIALOG 1, 2, 3, 4 { EDITTEXT 65536, 1, 2, 3, 4 }",
         "test.rc:1: This number ends at 65535\n"},
        {"1 ACCELERATORS { \"a\", 65536 }", "test.rc:1: This number ends at 65535\n"},
        {"1 ACCELERATORS { 0x70, 1 }",
         "test.rc:1: This number needs VIRTKEY for a key, or ASCII for a character\n"},
        {"1 ACCELERATORS { \"c\", 1, CONTROL }", "test.rc:1: SHIFT and CONTROL need VIRTKEY\n"},
        {"1 ACCELERATORS { \"^1\", 1 }",
         "test.rc:1: A key is one character, or a letter with ^ before it for Ctrl\n"},
        {"1 ACCELERATORS { \"+\", 1, VIRTKEY }",
         "test.rc:1: With VIRTKEY, a key is a letter, a digit or a number like 0x70\n"},
        {"1 MENU {}", "test.rc:1: Expected \"MENUITEM\" instead of }\n"},
    };
    for (auto& c : cases)
        EXPECT_EQ(Compile(c.text), c.message);
    EXPECT_NE(Compile("#include \"missing.h\"\n").find("missing.h: No such file"),
              std::string::npos);
}

}  // namespace
