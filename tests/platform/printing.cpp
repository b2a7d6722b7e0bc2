#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "on-system.h"
#include "pictures.h"

namespace {

// What a program writes to its output.
std::string OutputOf(const std::string& command) {
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    for (int c; (c = fgetc(pipe)) != EOF;)
        output += static_cast<char>(c);
    EXPECT_EQ(pclose(pipe), 0) << command;
    return output;
}

// Paper of 60 x 40 millimetres.
DEVMODE SmallPaper() {
    DEVMODE mode{};
    mode.dmFields = DM_PAPERWIDTH | DM_PAPERLENGTH;
    mode.dmPaperWidth = 600;
    mode.dmPaperLength = 400;
    return mode;
}

class Printing : public testing::Test {
protected:
    ~Printing() override {
        DeleteDC(dc);
        std::remove(kFile);
    }

    int Start(const char* output, const char* name = nullptr) {
        DOCINFO document{sizeof document, name, output, nullptr, 0};
        return StartDoc(dc, &document);
    }

    static constexpr const char* kFile = "printed.pdf";
    const DEVMODE mode = SmallPaper();
    HDC dc = CreateDC("WINSPOOL", "PDF", nullptr, &mode);
};

TEST_F(Printing, TellsAboutThePaper) {
    EXPECT_EQ(GetDeviceCaps(dc, TECHNOLOGY), DT_RASPRINTER);
    EXPECT_EQ(GetDeviceCaps(dc, HORZSIZE), 60);
    EXPECT_EQ(GetDeviceCaps(dc, VERTSIZE), 40);
    EXPECT_EQ(GetDeviceCaps(dc, PHYSICALWIDTH), 60 * GetDeviceCaps(dc, LOGPIXELSX) * 10 / 254);
    HDC usual = CreateDC("WINSPOOL", "PDF", nullptr, nullptr);
    EXPECT_EQ(GetDeviceCaps(usual, VERTSIZE), 279) << "as paper is in America";
    DeleteDC(usual);
    EXPECT_FALSE(CreateDC("WINSPOOL", "Another", nullptr, nullptr));
}

TEST_F(Printing, HasReadableLettersWithoutAChosenFont) {
    for (const int mode : {MM_TEXT, MM_LOMETRIC}) {
        SetMapMode(dc, mode);
        TEXTMETRIC metrics;
        GetTextMetrics(dc, &metrics);
        POINT height[] = {{0, 0}, {0, metrics.tmHeight - metrics.tmInternalLeading}};
        LPtoDP(dc, height, 2);
        EXPECT_NEAR(std::abs(height[1].y - height[0].y) * 72.0 / GetDeviceCaps(dc, LOGPIXELSY), 8,
                    0.5)
            << mode;
    }
    SetMapMode(dc, MM_TEXT);
    ASSERT_GT(Start(kFile), 0);
    EXPECT_GT(StartPage(dc), 0);
    TextOut(dc, 100, 100, "Total", 5);
    EXPECT_GT(EndPage(dc), 0);
    EXPECT_GT(EndDoc(dc), 0);
    const std::string word = OutputOf(std::string("pdftotext -bbox ") + kFile + " - | grep Total");
    const auto read = [&](const char* name) { return std::stod(word.substr(word.find(name) + 6)); };
    EXPECT_GT(read("yMax=") - read("yMin="), 7);
}

// The printed text can be searched and copied, whichever fonts its letters come from.
TEST_F(Printing, HasAllLetters) {
    ASSERT_GT(Start(kFile), 0);
    EXPECT_GT(StartPage(dc), 0);
    const std::string text = "Łukasz Żółć 東京 🙂";
    TextOut(dc, 0, 0, text.c_str(), static_cast<int>(text.size()));
    EXPECT_GT(EndPage(dc), 0);
    EXPECT_GT(EndDoc(dc), 0);
    EXPECT_EQ(OutputOf(std::string("pdftotext ") + kFile + " -"), text + "\n\n\f");
}

// Some fonts have none of the names that programs ask for.
TEST_F(Printing, TakesFontsWithoutNames) {
    std::ostringstream file;
    file << std::ifstream(OutputOf("fc-match -f %{file} 'Liberation Sans'")).rdbuf();
    std::string font = file.str();
    const size_t names = font.find("name");
    ASSERT_LT(names, 500) << "in the list of its tables";
    font[names] = 'N';
    const std::filesystem::path folder = std::string(std::getenv("HOME")) + "/.fonts";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "nameless.ttf") << font;
    ON_SYSTEM({.locale = 0x0409});  // this process has looked for fonts already

    ASSERT_GT(Start(kFile), 0);
    EXPECT_GT(StartPage(dc), 0);
    HFONT nameless = CreateFont(-100, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "nameless");
    SelectObject(dc, nameless);
    char face[LF_FACESIZE];
    EXPECT_GT(GetTextFace(dc, sizeof face, face), 0);
    EXPECT_STREQ(face, "nameless");
    TextOut(dc, 0, 0, "Invoice", 7);
    EXPECT_GT(EndPage(dc), 0);
    EXPECT_GT(EndDoc(dc), 0);
    DeleteObject(nameless);
    EXPECT_EQ(OutputOf(std::string("pdftotext ") + kFile + " -"), "Invoice\n\n\f");
}

TEST_F(Printing, ShowsTextShapesAndPictures) {
    const int inch = GetDeviceCaps(dc, LOGPIXELSX);
    ASSERT_GT(Start(kFile), 0);
    // What was selected before the page can be brought back on it.
    HFONT font = CreateFont(-inch / 6, 0, 0, 0, FW_BOLD, 0, 1, 0, 0, 0, 0, 0, 0, "Arial");
    SelectObject(dc, font);
    const int saved = SaveDC(dc);
    EXPECT_GT(StartPage(dc), 0);
    EXPECT_EQ(GetCurrentObject(dc, OBJ_FONT), GetStockObject(SYSTEM_FONT));
    EXPECT_TRUE(RestoreDC(dc, saved));
    TextOut(dc, inch / 5, inch / 8, "Invoice 5", 9);
    // Fonts of all formats can be printed.
    HFONT other = CreateFont(-inch / 6, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Cantarell");
    SelectObject(dc, other);
    TextOut(dc, inch * 5 / 4, inch * 4 / 3, "paid", 4);

    SelectObject(dc, GetStockObject(GRAY_BRUSH));
    Rectangle(dc, inch / 5, inch / 2, inch, inch * 5 / 4);
    HPEN pen = CreatePen(PS_SOLID, inch / 20, RGB(200, 0, 0));
    SelectObject(dc, pen);
    Pie(dc, inch * 5 / 4, inch / 2, inch * 2, inch * 5 / 4, inch * 2, inch / 2, inch * 5 / 4, 0);
    Drawing picture(4, 4);
    SetPixelV(picture, 0, 3, RGB(0, 0, 255));
    StretchBlt(dc, inch * 7 / 4, inch / 8, inch / 4, inch / 4, picture, 0, 0, 4, 4, SRCCOPY);
    PatBlt(dc, inch / 2, inch / 4, inch, inch / 2, DSTINVERT);
    EXPECT_GT(EndPage(dc), 0);
    EXPECT_GT(EndDoc(dc), 0);
    for (HGDIOBJ object : {HGDIOBJ(font), HGDIOBJ(other), HGDIOBJ(pen)})
        DeleteObject(object);

    EXPECT_EQ(OutputOf(std::string("pdftotext ") + kFile + " -"), "Invoice 5\n\npaid\n\n\f");
    std::istringstream page(OutputOf(std::string("pdftoppm -r 96 ") + kFile));
    std::string format;
    int width, height, most;
    page >> format >> width >> height >> most;
    page.get();
    Drawing rendered(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int red = page.get(), green = page.get(), blue = page.get();
            SetPixelV(rendered, x, y, RGB(red, green, blue));
        }
    EXPECT_TRUE(rendered.IsStoredAs("printed"));
}

TEST_F(Printing, GoesIntoAFolderWithoutAName) {
    const std::filesystem::path folder = std::filesystem::path(getenv("HOME")) / "PDF";
    for (const char* expected : {"Orders_March.pdf", "Orders_March 2.pdf"}) {
        EXPECT_GT(Start(nullptr, "Orders/March"), 0);
        EXPECT_GT(StartPage(dc), 0);
        EXPECT_GT(EndDoc(dc), 0) << "ends the page, too";
        EXPECT_TRUE(exists(folder / expected));
    }
}

TEST_F(Printing, ReplacesAFileOnlyByAWholeDocument) {
    const std::filesystem::path archived = "archived.pdf";
    std::ofstream(archived) << "the last one";
    create_symlink(archived, kFile);
    auto read = [] {
        std::string text;
        std::getline(std::ifstream(kFile), text);
        return text;
    };
    EXPECT_GT(Start(kFile), 0);
    EXPECT_LE(EndDoc(dc), 0) << "without a page";
    EXPECT_EQ(read(), "the last one");
    for (auto end : {AbortDoc, EndDoc}) {
        EXPECT_GT(Start(kFile), 0);
        EXPECT_GT(StartPage(dc), 0);
        EXPECT_GT(EndPage(dc), 0);
        EXPECT_EQ(read(), "the last one");
        EXPECT_GT(end(dc), 0);
    }
    EXPECT_TRUE(read().starts_with("%PDF"));
    EXPECT_TRUE(std::filesystem::is_symlink(kFile)) << "the file that it leads to is replaced";
    remove(archived);
    for (auto& entry : std::filesystem::directory_iterator("."))
        EXPECT_FALSE(entry.path().filename().string().starts_with("archived.pdf")) << entry;
}

TEST_F(Printing, SendsPagesToThePrintersOfTheSystem) {
    namespace fs = std::filesystem;
    const fs::path home = getenv("HOME"), programs = home / "bin";
    fs::create_directories(programs);
    std::ofstream(programs / "lpstat")
        << "#!/bin/sh\n[ \"$LC_ALL $*\" = 'C -p -d' ] || exit 1\n"
           "echo 'printer Office is idle.  enabled since today'\n"
           "echo '\tprinter is ready'\necho 'printer Broken disabled since today'\n";
    std::ofstream(programs / "lp")
        << "#!/bin/sh\nfor word in \"$@\"; do printf '%s\\n' \"$word\"; done > "
           "$HOME/words\ncp \"$word\" $HOME/sent\n[ $2 = Office ]\n";
    for (const char* name : {"lp", "lpstat"})
        fs::permissions(programs / name, fs::perms::owner_all);
    const std::string path = getenv("PATH");
    setenv("PATH", (programs.native() + ":" + path).c_str(), true);

    DEVMODE copies = mode;
    copies.dmFields |= DM_COPIES | DM_COLLATE | DM_PAPERSIZE;
    copies.dmPaperSize = DMPAPER_A5;
    copies.dmCopies = 3;
    copies.dmCollate = 1;
    EXPECT_FALSE(CreateDC("WINSPOOL", "Home", nullptr, &copies));
    for (const char* printer : {"Office", "Broken"}) {
        DeleteDC(dc);
        dc = CreateDC("WINSPOOL", printer, nullptr, &copies);
        EXPECT_GT(Start(nullptr, "-x; $(touch a)"), 0);
        EXPECT_GT(StartPage(dc), 0);
        EXPECT_EQ(EndDoc(dc) > 0, printer == std::string("Office"));
        std::ostringstream words;
        words << std::ifstream(home / "words").rdbuf();
        const std::string expected =
            std::string("-d\n") + printer +
            "\n-t\n-x; $(touch a)\n-n\n3\n-o\ncollate=true\n-o\nmedia=A5\n";
        ASSERT_EQ(words.str().substr(0, expected.size()), expected);
        const std::string file = words.str().substr(expected.size());
        EXPECT_FALSE(fs::exists(file.substr(0, file.size() - 1))) << "it isn't needed any more";
        std::string start;
        std::getline(std::ifstream(home / "sent"), start);
        EXPECT_TRUE(start.starts_with("%PDF"));
    }
    setenv("PATH", path.c_str(), true);
}

TEST_F(Printing, FailsOutOfOrder) {
    EXPECT_LE(StartPage(dc), 0);
    EXPECT_LE(EndPage(dc), 0);
    EXPECT_LE(EndDoc(dc), 0);
    EXPECT_LE(Start("missing/printed.pdf"), 0);
    EXPECT_LE(Start("D:\\printed.pdf"), 0);
    EXPECT_GT(Start(kFile), 0);
    EXPECT_GT(StartPage(dc), 0);
    EXPECT_GT(AbortDoc(dc), 0);
    EXPECT_FALSE(std::filesystem::exists(kFile));
    EXPECT_GT(Start(kFile), 0) << "a new one may follow";
    EXPECT_LE(EndDoc(dc), 0) << "without a page";
    EXPECT_FALSE(std::filesystem::exists(kFile));
}

}  // namespace
