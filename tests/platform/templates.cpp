// Templates of dialogs as the layer reads them.
#include "user/dialogs/templates.h"

#include <cctype>
#include <gtest/gtest.h>
#include <set>

#include "on-system.h"
#include "windows.h"

using namespace platform;

namespace {

Bytes Find(const char* name) {
    HRSRC resource = FindResource(nullptr, name, RT_DIALOG);
    auto* bytes = static_cast<const unsigned char*>(LockResource(LoadResource(nullptr, resource)));
    return {bytes, SizeofResource(nullptr, resource)};
}

std::string Describe(const TemplateName& name) {
    return name.number ? "#" + std::to_string(name.number) : name.text;
}

std::string Describe(const TemplateArea& area) {
    return std::to_string(area.x) + "," + std::to_string(area.y) + "," +
           std::to_string(area.width) + "," + std::to_string(area.height);
}

std::string Describe(const ControlTemplate& control) {
    return Describe(control.type) + " " + std::to_string(control.id) + " '" +
           Describe(control.title) + "' " + Describe(control.area);
}

TEST(DialogTemplates, OfThePlainFormatAreRead) {
    const auto dialog = ReadDialogTemplate(Find("Plain"));
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->style, 0x80C80000 | DS_SETFONT);
    EXPECT_EQ(dialog->extendedStyle, 1u);
    EXPECT_EQ(Describe(dialog->area), "10,20,200,100");
    EXPECT_EQ(Describe(dialog->menu), "#12");
    EXPECT_EQ(Describe(dialog->type), "Order");
    EXPECT_EQ(dialog->title, "Größe");
    ASSERT_TRUE(dialog->font);
    EXPECT_EQ(dialog->font->points, 9);
    EXPECT_EQ(dialog->font->weight, FW_NORMAL);
    EXPECT_EQ(dialog->font->face, "Sans");

    constexpr const char* kControls[] = {
        "STATIC 100 '&Name:' 5,6,50,8", "EDIT 101 '' -5,6,80,12",
        "STATIC 102 '#32514' 1,2,0,0",  "Grid0123456789ABCDEF 103 '' 0,0,9,9",
        "BUTTON 1 'OK' 140,80,50,14",
    };
    ASSERT_EQ(dialog->controls.size(), std::size(kControls));
    for (size_t i = 0; i < std::size(kControls); i++)
        EXPECT_EQ(Describe(dialog->controls[i]), kControls[i]);
    EXPECT_EQ(dialog->controls[3].style, 0x50010000u);
    EXPECT_EQ(dialog->controls[3].extendedStyle, 0x200u);
}

TEST(DialogTemplates, OfTheExtendedFormatAreRead) {
    const auto dialog = ReadDialogTemplate(Find("Extended"));
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->helpId, 500u);
    EXPECT_EQ(dialog->style, 0x80C80000 | DS_SETFONT);
    EXPECT_EQ(dialog->extendedStyle, 1u);
    EXPECT_EQ(Describe(dialog->area), "10,20,200,100");
    EXPECT_TRUE(dialog->menu.IsEmpty() && dialog->type.IsEmpty());
    ASSERT_TRUE(dialog->font);
    EXPECT_EQ(dialog->font->weight, 700);
    EXPECT_TRUE(dialog->font->italic);
    EXPECT_EQ(dialog->font->charSet, 238);

    ASSERT_EQ(dialog->controls.size(), 3u);
    EXPECT_EQ(Describe(dialog->controls[0]), "STATIC 100 '&Name:' 5,6,50,8");
    EXPECT_EQ(dialog->controls[0].helpId, 501u);
    const ControlTemplate& grid = dialog->controls[1];
    EXPECT_EQ(Describe(grid), "Grid 70000 '' 0,0,9,9");
    EXPECT_EQ(grid.helpId, 502u);
    EXPECT_EQ(grid.style, 0x50010000u);
    EXPECT_EQ(grid.extendedStyle, 0x200u);
    EXPECT_EQ(std::string(grid.data.begin(), grid.data.end()), "abc");
    EXPECT_EQ(Describe(dialog->controls[2]), "BUTTON 1 'OK' 140,80,50,14");
}

TEST(DialogTemplates, MayHaveNothingButASize) {
    const auto dialog = ReadDialogTemplate(Find("Bare"));
    ASSERT_TRUE(dialog);
    EXPECT_FALSE(dialog->font);
    EXPECT_TRUE(dialog->title.empty() && dialog->controls.empty());
    EXPECT_FALSE(dialog->type.Get());
}

// Each beginning lies in memory of its own, so that reading beyond it is noticed.
TEST(DialogTemplates, ThatAreCutAreRefused) {
    for (const char* name : {"Plain", "Extended", "Bare"}) {
        const Bytes whole = Find(name);
        for (size_t size = 0; size < whole.size(); size++) {
            const std::vector<unsigned char> part(whole.begin(), whole.begin() + size);
            SetLastError(0);
            ASSERT_FALSE(ReadDialogTemplate(part)) << name << " of " << size << " bytes";
            ASSERT_EQ(GetLastError(), DWORD{ERROR_INVALID_DATA});
        }
    }
}

// --- The system's own dialogs in each language ---

SIZE Measure(const std::string& text, int width) {
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    RECT area{0, 0, width, 0};
    DrawText(dc, text.c_str(), -1, &area, DT_CALCRECT | DT_WORDBREAK);
    DeleteDC(dc);
    return {area.right, area.bottom};
}

// What a control has beside its text, in pixels.
int GetMargin(const ControlTemplate& control) {
    if (control.type.text != "BUTTON")
        return 0;
    switch (control.style & BS_TYPEMASK) {
    case BS_PUSHBUTTON:
    case BS_DEFPUSHBUTTON: return 8;
    default: return 18;
    }
}

class SystemDialogs : public testing::TestWithParam<LCID> {};

TEST_P(SystemDialogs, HaveRoomForTheirTextsAndALetterForEach) {
    ON_SYSTEM({.locale = GetParam()});
    const LONG units = GetDialogBaseUnits();
    for (const char* name :
         {"CustomizeToolbar",   "PropertySheet",       "Wizard",          "FileDialog",
          "ColorDialog",        "FindDialog",          "ReplaceDialog",   "BusyDialog",
          "FontDialog",         "PrintDialog",         "PageSetupDialog", "InsertObjectDialog",
          "PasteSpecialDialog", "ConvertObjectDialog", "EditLinksDialog", "UpdateLinksDialog",
          "BrokenLinksDialog",  "FileProgress",        "OpenDatabase",    "LogIn"}) {
        std::set<std::string> letters;
        for (const ControlTemplate& control : LoadSystemTemplate(name).controls) {
            const std::string& text = control.title.text;
            if (text.empty())
                continue;
            const int width = MulDiv(control.area.width, LOWORD(units), 4);
            const SIZE size = Measure(text, width - GetMargin(control));
            EXPECT_LE(size.cx + GetMargin(control), width) << name << ": " << text;
            EXPECT_LE(size.cy, MulDiv(control.area.height, HIWORD(units), 8))
                << name << ": " << text;
            const size_t mark = text.find('&');
            if (mark == text.npos)
                continue;
            std::string letter = text.substr(mark + 1, text[mark + 1] & 0x80 ? 2 : 1);
            CharLowerBuff(letter.data(), static_cast<DWORD>(letter.size()));
            EXPECT_TRUE(letters.insert(letter).second) << name << ": " << text;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Languages, SystemDialogs,
                         testing::Values(0x0409, 0x0407, 0x040C, 0x0C0A, 0x0410, 0x0413, 0x0416,
                                         0x0415));

}  // namespace
