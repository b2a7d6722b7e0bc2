// Menus as data, and tables of accelerators.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "oleidl.h"
#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

std::string TextOf(HMENU menu, UINT entry, UINT flags = MF_BYPOSITION) {
    std::string text(GetMenuString(menu, entry, nullptr, 0, flags), 0);
    GetMenuString(menu, entry, text.data(), static_cast<int>(text.size() + 1), flags);
    return text;
}

// All entries as "text=command", with '-' for gray ones, '!' for disabled, '*' for checked ones,
// and the entries of submenus in brackets.
std::string Describe(HMENU menu) {
    std::string all;
    for (int i = 0; i < GetMenuItemCount(menu); i++) {
        const UINT state = GetMenuState(menu, i, MF_BYPOSITION);
        all += i ? " " : "";
        if (!GetSubMenu(menu, i) && state & MF_SEPARATOR) {
            all += "|";
            continue;
        }
        all += TextOf(menu, i);
        all += state & MF_GRAYED ? "-" : state & MF_DISABLED ? "!" : "";
        all += state & MF_CHECKED ? "*" : "";
        if (HMENU submenu = GetSubMenu(menu, i))
            all += "[" + Describe(submenu) + "]";
        else
            all += "=" + std::to_string(GetMenuItemID(menu, i));
    }
    return all;
}

MENUITEMINFO InfoOf(HMENU menu, UINT_PTR entry, BOOL byPosition, UINT mask) {
    MENUITEMINFO info{sizeof(MENUITEMINFO), mask};
    EXPECT_TRUE(GetMenuItemInfo(menu, entry, byPosition, &info));
    return info;
}

struct Menus : testing::Test {
    Menus() {
        AppendMenu(file, MF_STRING, 100, "Open");
        AppendMenu(file, MF_SEPARATOR, 0, nullptr);
        AppendMenu(bar, MF_POPUP, reinterpret_cast<UINT_PTR>(file), "File");
        AppendMenu(bar, MF_STRING, 200, "Help");
    }
    ~Menus() override { DestroyMenu(bar); }

    HMENU bar = CreateMenu();
    HMENU file = CreatePopupMenu();
};

TEST(MenuTemplates, OfBothFormatsAreRead) {
    const HMODULE module = GetModuleHandle(nullptr);
    HMENU plain = LoadMenu(module, "Plain");
    EXPECT_EQ(Describe(plain), "&File[&Open...\tCtrl+O=100 | &Recent-[größer.txt*=110] "
                               "E&xit!=101] &Help=200");
    EXPECT_EQ(InfoOf(plain, 0, TRUE, MIIM_ID).wID, 0u);
    EXPECT_TRUE(InfoOf(plain, 1, TRUE, MIIM_TYPE).fType & MFT_RIGHTJUSTIFY);
    EXPECT_TRUE(DestroyMenu(plain));

    HMENU extended = LoadMenu(module, "Extended");
    EXPECT_EQ(Describe(extended), "&File[&Open=100 | E&xit*=101] &Help=200");
    EXPECT_EQ(InfoOf(extended, 0, TRUE, MIIM_ID).wID, 10u);
    EXPECT_EQ(InfoOf(extended, 100, FALSE, MIIM_STATE).fState, MFS_DEFAULT);
    EXPECT_EQ(InfoOf(extended, 101, FALSE, MIIM_TYPE).fType, MFT_RADIOCHECK);
    EXPECT_EQ(GetMenuContextHelpId(extended), 7u);
    EXPECT_EQ(GetMenuContextHelpId(GetSubMenu(extended, 0)), 77u);
    EXPECT_TRUE(DestroyMenu(extended));

    for (const char* damaged : {"Cut", "Empty", "Missing"})
        EXPECT_FALSE(LoadMenu(module, damaged)) << damaged;
}

TEST_F(Menus, FindEntriesByPlaceCommandOrSubmenu) {
    EXPECT_EQ(TextOf(bar, 100, MF_BYCOMMAND), "Open");
    EXPECT_EQ(TextOf(bar, 1, MF_BYPOSITION), "Help");

    // The handle of a submenu stands for its entry, which can be numbered as well.
    const auto handle = reinterpret_cast<UINT_PTR>(file);
    EXPECT_EQ(InfoOf(bar, handle, FALSE, MIIM_SUBMENU).hSubMenu, file);
    MENUITEMINFO info{sizeof(MENUITEMINFO), MIIM_ID};
    info.wID = 200;
    EXPECT_TRUE(SetMenuItemInfo(bar, handle, FALSE, &info));
    EXPECT_EQ(TextOf(bar, 200, MF_BYCOMMAND), "Help");
    info.wID = 300;
    EXPECT_TRUE(SetMenuItemInfo(bar, handle, FALSE, &info));
    EXPECT_EQ(TextOf(bar, 300, MF_BYCOMMAND), "File");

    // Separators have no command, also when somebody asks for 0.
    EXPECT_EQ(GetMenuState(file, 0, MF_BYCOMMAND), static_cast<UINT>(-1));
    for (UINT flags : {MF_BYCOMMAND, MF_BYPOSITION}) {
        EXPECT_EQ(EnableMenuItem(bar, 99, flags), -1);
        EXPECT_EQ(CheckMenuItem(bar, 99, flags), static_cast<DWORD>(-1));
        EXPECT_FALSE(RemoveMenu(bar, 99, flags));
        EXPECT_EQ(GetMenuString(bar, 99, nullptr, 0, flags), 0);
    }
    EXPECT_EQ(GetMenuItemCount(nullptr), -1);
}

TEST_F(Menus, TakeEntriesAtAnyPlace) {
    InsertMenu(bar, 100, MF_BYCOMMAND, 99, "New");  // where that command is
    InsertMenu(bar, 1, MF_BYPOSITION, 150, "Edit");
    InsertMenu(bar, 50, MF_BYPOSITION, 201, "Far");
    InsertMenu(bar, static_cast<UINT>(-1), MF_BYPOSITION, 202, "Last");
    EXPECT_EQ(Describe(bar), "File[New=99 Open=100 |] Edit=150 Help=200 Far=201 Last=202");
}

TEST_F(Menus, OwnTheirSubmenusUntilTheseAreTakenOff) {
    EXPECT_TRUE(RemoveMenu(bar, 0, MF_BYPOSITION));
    EXPECT_EQ(Describe(file), "Open=100 |");
    AppendMenu(bar, MF_POPUP, reinterpret_cast<UINT_PTR>(file), "File");
    EXPECT_TRUE(ModifyMenu(bar, 1, MF_BYPOSITION, 300, "No more"));
    EXPECT_EQ(GetMenuItemCount(file), -1);

    HMENU first = CreatePopupMenu(), second = CreatePopupMenu();
    AppendMenu(bar, MF_POPUP, reinterpret_cast<UINT_PTR>(first), "First");
    AppendMenu(first, MF_POPUP, reinterpret_cast<UINT_PTR>(second), "Second");
    EXPECT_TRUE(DeleteMenu(bar, 2, MF_BYPOSITION));
    EXPECT_EQ(GetMenuItemCount(first) + GetMenuItemCount(second), -2);
    EXPECT_FALSE(DestroyMenu(first));
}

TEST_F(Menus, DontContainThemselves) {
    HMENU inner = CreatePopupMenu();
    AppendMenu(file, MF_POPUP, reinterpret_cast<UINT_PTR>(inner), "Inner");
    for (HMENU menu : {inner, file, bar})
        EXPECT_FALSE(AppendMenu(inner, MF_POPUP, reinterpret_cast<UINT_PTR>(menu), "Circle"));
    EXPECT_FALSE(
        ModifyMenu(file, 0, MF_BYPOSITION | MF_POPUP, reinterpret_cast<UINT_PTR>(bar), "Circle"));
    MENUITEMINFO info{sizeof(MENUITEMINFO), MIIM_SUBMENU};
    info.hSubMenu = bar;
    EXPECT_FALSE(SetMenuItemInfo(bar, 100, FALSE, &info));
    EXPECT_EQ(Describe(bar), "File[Open=100 | Inner[]] Help=200");
}

TEST_F(Menus, KeepTheStatesOfEntries) {
    struct {
        UINT flags;
        int before;
    } constexpr kSteps[] = {
        {MF_DISABLED, 0}, {MF_GRAYED, MF_DISABLED}, {MF_ENABLED, MF_GRAYED | MF_DISABLED}};
    for (auto& [flags, before] : kSteps) {
        EXPECT_EQ(EnableMenuItem(bar, 100, flags), before);
        EXPECT_EQ(GetMenuState(bar, 100, MF_BYCOMMAND) & MF_GRAYED, flags & MF_GRAYED);
        EXPECT_EQ(!(GetMenuState(bar, 100, MF_BYCOMMAND) & MF_DISABLED), flags == MF_ENABLED);
    }
    EXPECT_EQ(CheckMenuItem(bar, 100, MF_CHECKED), 0u);
    EXPECT_EQ(CheckMenuItem(bar, 100, MF_CHECKED), MF_CHECKED);

    // Another text takes nothing else away, when the state goes with it.
    HBITMAP mark = CreateBitmap(13, 13, 1, 1, nullptr);
    SetMenuItemBitmaps(bar, 100, MF_BYCOMMAND, nullptr, mark);
    EXPECT_TRUE(ModifyMenu(bar, 100, GetMenuState(bar, 100, MF_BYCOMMAND), 100, "Open it"));
    EXPECT_EQ(Describe(bar), "File[Open it*=100 |] Help=200");
    EXPECT_EQ(InfoOf(bar, 100, FALSE, MIIM_CHECKMARKS).hbmpChecked, mark);
    DeleteObject(mark);

    // The state of an entry with a submenu tells how many entries that has.
    EXPECT_EQ(GetMenuState(bar, 0, MF_BYPOSITION), MF_POPUP | 2u << 8);
}

TEST_F(Menus, CutTextsToTheirBuffers) {
    char buffer[4] = "xyz";
    EXPECT_EQ(GetMenuString(bar, 100, buffer, sizeof(buffer), MF_BYCOMMAND), 3);
    EXPECT_STREQ(buffer, "Ope");
    MENUITEMINFO info = InfoOf(bar, 100, FALSE, MIIM_TYPE);
    EXPECT_EQ(info.cch, 4u);
    info.dwTypeData = buffer;
    info.cch = 3;
    EXPECT_TRUE(GetMenuItemInfo(bar, 100, FALSE, &info));
    EXPECT_STREQ(buffer, "Op");
    EXPECT_EQ(info.cch, 2u);
}

TEST(AcceleratorTables, AreCopied) {
    HACCEL table = LoadAccelerators(GetModuleHandle(nullptr), "Keys");
    ASSERT_EQ(CopyAcceleratorTable(table, nullptr, 0), 4);
    std::vector<ACCEL> keys(4);
    EXPECT_EQ(CopyAcceleratorTable(table, keys.data(), 2), 2);
    EXPECT_EQ(CopyAcceleratorTable(table, keys.data(), 9), 4);
    constexpr ACCEL kKeys[] = {{FVIRTKEY | FCONTROL, 'O', 100},
                               {0, 'C' - '@', 101},
                               {0, u'Ł', 102},
                               {FVIRTKEY | FALT | FSHIFT, VK_F4, 0xF060}};
    for (int i = 0; i < 4; i++) {
        EXPECT_EQ(keys[i].fVirt, kKeys[i].fVirt);
        EXPECT_EQ(keys[i].key, kKeys[i].key);
        EXPECT_EQ(keys[i].cmd, kKeys[i].cmd);
    }
    EXPECT_TRUE(DestroyAcceleratorTable(table));
    EXPECT_EQ(CopyAcceleratorTable(table, nullptr, 0), 0);
    EXPECT_FALSE(CreateAcceleratorTable(kKeys, 0));
}

// Commands that a form and the object in it have been sent, as "message:wParam".
std::string commands;

LRESULT Collect(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const bool opensMenu = message == WM_SYSCOMMAND && wParam == SC_KEYMENU;
    if ((message != WM_COMMAND && message != WM_SYSCOMMAND) || opensMenu)
        return DefWindowProc(window, message, wParam, lParam);
    commands += std::string(GetParent(window) ? "object's " : "") +
                (message == WM_COMMAND ? "command " : "system ") + std::to_string(LOWORD(wParam)) +
                ":" + std::to_string(HIWORD(wParam)) + " ";
    return 0;
}

HWND MakeCollector(DWORD style, HWND parent, HMENU menu) {
    WNDCLASS type{};
    type.lpfnWndProc = Collect;
    type.lpszClassName = "collector";
    RegisterClass(&type);
    return CreateWindowEx(0, "collector", "", style | WS_VISIBLE, 0, 0, 200, 100, parent, menu,
                          nullptr, nullptr);
}

// What a person's keys have led to in a form with shortcuts.
std::string Press(HWND form, HACCEL table, const std::vector<int>& keys) {
    PressKeys(keys);
    MSG message;
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
        if (TranslateAccelerator(form, table, &message))
            continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    return std::exchange(commands, "");
}

TEST_F(Menus, AreInvokedByAccelerators) {
    const HWND form = MakeCollector(WS_OVERLAPPEDWINDOW, nullptr, bar);
    SetFocus(form);
    const ACCEL keys[] = {{FVIRTKEY | FCONTROL, 'O', 100},
                          {FVIRTKEY, VK_F5, 555},
                          {0, '?', 200},
                          {0, u'Ł', 300},
                          {FVIRTKEY | FALT, VK_F4, SC_CLOSE}};
    HACCEL table = CreateAcceleratorTable(keys, 5);
    const auto press = [&](const std::vector<int>& pressed) { return Press(form, table, pressed); };
    EXPECT_EQ(press({VK_CONTROL, 'O'}), "command 100:1 ");
    EXPECT_EQ(press({'O'}), "");
    EXPECT_EQ(press({VK_CONTROL, VK_SHIFT, 'O'}), "");
    EXPECT_EQ(press({VK_SHIFT, VK_OEM_2}), "command 200:1 ");
    Type(u"łŁŃ");
    EXPECT_EQ(press({}), "command 300:1 ");
    EXPECT_EQ(press({VK_MENU, VK_F4}), "system " + std::to_string(SC_CLOSE) + ":0 ");

    EnableMenuItem(bar, 100, MF_GRAYED);
    EXPECT_EQ(press({VK_CONTROL, 'O'}), "");
    EXPECT_EQ(press({VK_F5}), "command 555:1 ");  // no menu has it
    DestroyAcceleratorTable(table);
    DestroyWindow(form);
    EXPECT_EQ(GetMenuItemCount(bar), -1);
}

TEST_F(Menus, LetThePersonGoOnTyping) {
    const HWND form = MakeCollector(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, bar);
    const HWND field = CreateWindowEx(0, "EDIT", "", WS_CHILD | WS_VISIBLE, 0, 0, 100, 20, form,
                                      nullptr, nullptr, nullptr);
    SetFocus(field);
    const std::vector<std::vector<int>> ways[] = {
        {{VK_MENU, 'Q'}}, {{VK_MENU}, {VK_MENU}}, {{VK_F10}, {VK_F10}}, {{VK_MENU}, {VK_ESCAPE}}};
    for (const auto& keys : ways) {
        for (const std::vector<int>& held : keys)
            PressKeys(held);
        Type("a");
        PressKeys({VK_ESCAPE});  // ends what should have ended before
        PressKeys({VK_ESCAPE});
        Settle();
    }
    char text[10];
    GetWindowText(field, text, sizeof text);
    EXPECT_STREQ(text, "aaaa");
    SetFocus(nullptr);
    commands.clear();
    PressKeys({'H'});
    Settle();
    EXPECT_EQ(commands, "");
    DestroyWindow(form);
}

TEST_F(Menus, AreSharedWithAnObject) {
    const HWND form = MakeCollector(WS_OVERLAPPEDWINDOW, nullptr, bar);
    const HWND object = MakeCollector(WS_CHILD, form, nullptr);
    SetFocus(form);
    const ACCEL keys[] = {{FVIRTKEY | FCONTROL, 'O', 100}};
    const HACCEL table = CreateAcceleratorTable(keys, 1);

    // The object's menu comes first, with the same number as the form's.
    const HMENU note = CreatePopupMenu(), shared = CreateMenu();
    AppendMenu(note, 0, 100, "Upper");
    AppendMenu(shared, MF_POPUP, reinterpret_cast<UINT_PTR>(note), "Note");
    AppendMenu(shared, MF_POPUP, reinterpret_cast<UINT_PTR>(file), "File");
    OLEMENUGROUPWIDTHS widths = {{0, 1, 1, 0, 0, 0}};
    const HOLEMENU descriptor = OleCreateMenuDescriptor(shared, &widths);
    SetMenu(form, shared);
    ASSERT_EQ(OleSetMenuDescriptor(descriptor, form, object, nullptr, nullptr), S_OK);
    const auto press = [&](const std::vector<int>& pressed) { return Press(form, table, pressed); };
    const auto choose = [&](int menu, int entry) {
        commands.clear();
        PressKeys({VK_MENU, menu});
        return press({entry});
    };
    EXPECT_EQ(choose('N', 'U'), "object's command 100:0 ");
    EXPECT_EQ(choose('F', 'O'), "command 100:0 ");
    EnableMenuItem(note, 100, MF_GRAYED);
    EXPECT_EQ(press({VK_CONTROL, 'O'}), "command 100:1 ");
    EnableMenuItem(note, 100, MF_ENABLED);
    EnableMenuItem(file, 100, MF_GRAYED);
    EXPECT_EQ(press({VK_CONTROL, 'O'}), "");

    // An object that ends without a word leaves the menu to the form.
    DestroyWindow(object);
    EXPECT_EQ(choose('N', 'U'), "command 100:0 ");
    EXPECT_EQ(OleSetMenuDescriptor(nullptr, form, nullptr, nullptr, nullptr), S_OK);
    EXPECT_EQ(OleDestroyMenuDescriptor(descriptor), S_OK);
    SetMenu(form, bar);
    RemoveMenu(shared, 1, MF_BYPOSITION);
    DestroyMenu(shared);
    DestroyAcceleratorTable(table);
    DestroyWindow(form);
}

}  // namespace
