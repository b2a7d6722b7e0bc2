// What everything looks like: one hand seems to have drawn it.
#include "pictures.h"
#include "testing.h"

using namespace testing_platform;

namespace {

TEST(Look, IsTheSameForThoseWhoPaintThemselves) {
    Drawing drawing(420, 130);
    const RECT all{0, 0, 420, 130};
    FillRect(drawing, &all, GetSysColorBrush(COLOR_BTNFACE));
    int x = 4, y = 4;
    auto place = [&](int width, int height) {
        if (x + width > all.right) {
            x = 4;
            y += 26;
        }
        const RECT area{x, y, x + width, y + height};
        x += width + 6;
        return area;
    };
    const struct {
        UINT type;
        std::vector<UINT> kinds, states;
    } parts[] = {
        {DFC_BUTTON,
         {DFCS_BUTTONPUSH, DFCS_BUTTONCHECK, DFCS_BUTTONRADIO, DFCS_BUTTON3STATE},
         {0, DFCS_CHECKED, DFCS_PUSHED, DFCS_INACTIVE, DFCS_INACTIVE | DFCS_CHECKED}},
        {DFC_CAPTION,
         {DFCS_CAPTIONCLOSE, DFCS_CAPTIONMIN, DFCS_CAPTIONMAX, DFCS_CAPTIONRESTORE,
          DFCS_CAPTIONHELP},
         {0, DFCS_PUSHED, DFCS_INACTIVE}},
        {DFC_SCROLL,
         {DFCS_SCROLLUP, DFCS_SCROLLDOWN, DFCS_SCROLLLEFT, DFCS_SCROLLRIGHT, DFCS_SCROLLCOMBOBOX},
         {0, DFCS_PUSHED, DFCS_INACTIVE}},
        {DFC_SCROLL, {DFCS_SCROLLSIZEGRIP}, {0}},
        {DFC_MENU, {DFCS_MENUARROW, DFCS_MENUCHECK, DFCS_MENUBULLET}, {0, DFCS_INACTIVE}},
    };
    for (auto& [type, kinds, states] : parts)
        for (UINT kind : kinds)
            for (UINT state : states) {
                RECT area = place(16, 20);
                EXPECT_TRUE(DrawFrameControl(drawing, &area, type, kind | state));
            }
    RECT area = place(16, 20);
    EXPECT_FALSE(DrawFrameControl(drawing, &area, DFC_MENU, 0x80));

    for (UINT edge : {EDGE_RAISED, EDGE_SUNKEN, EDGE_ETCHED, EDGE_BUMP, BDR_SUNKENOUTER})
        for (UINT flags : {BF_RECT, BF_RECT | BF_MIDDLE, BF_TOP | BF_LEFT, BF_RECT | BF_MONO}) {
            RECT inside = area = place(20, 20);
            EXPECT_TRUE(DrawEdge(drawing, &inside, edge, flags | BF_ADJUST));
            const int width = edge == BDR_SUNKENOUTER ? 1 : 2;
            EXPECT_EQ(inside.left, area.left + width);
            EXPECT_EQ(inside.right, area.right - (flags & BF_RIGHT ? width : 0));
        }
    EXPECT_TRUE(drawing.IsStoredAs("edges"));
}

// A form with all kinds of parts in all their states.
struct Form {
    Form() {
        WNDCLASS type{};
        type.lpfnWndProc = DefWindowProc;
        type.lpszClassName = "states";
        type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
        RegisterClass(&type);
        const HMENU menu = CreateMenu();
        for (const char* text : {"&File", "&Edit", "&Record"})
            AppendMenu(menu, MF_STRING, 1, text);
        EnableMenuItem(menu, 1, MF_BYPOSITION | MF_GRAYED);
        window = CreateWindowEx(0, "states", "States", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 50, 50,
                                kWidth, kHeight, nullptr, menu, nullptr, nullptr);
    }
    ~Form() {
        DestroyWindow(window);
        Settle();
    }

    HWND Add(const char* type, const char* text, DWORD style, int width, int height = 21) {
        const HWND control = CreateWindowEx(!strcmp(type, "EDIT") ? WS_EX_CLIENTEDGE : 0, type,
                                            text, WS_CHILD | WS_VISIBLE | style, x, y, width,
                                            height, window, nullptr, nullptr, nullptr);
        x += width + 8;
        return control;
    }
    void BeginRow(int distance) {
        x = 16;
        y += distance;
    }

    bool IsStoredAs(const char* name) const {
        Settle();
        Drawing drawing(kWidth, kHeight);
        const HDC dc = GetDCEx(window, nullptr, DCX_WINDOW);  // children included
        BitBlt(drawing, 0, 0, kWidth, kHeight, dc, 0, 0, SRCCOPY);
        ReleaseDC(window, dc);
        return drawing.IsStoredAs(name);
    }

    static constexpr int kWidth = 560, kHeight = 300;
    HWND window;
    int x = 16, y = 12;
};

TEST(Look, ShowsTheStatesOfControls) {
    Form form;
    form.Add("BUTTON", "&Plain", 0, 84, 23);
    form.Add("BUTTON", "Default", BS_DEFPUSHBUTTON, 84, 23);
    const HWND pointed = form.Add("BUTTON", "Pointed at", 0, 84, 23);
    SendMessage(form.Add("BUTTON", "Pressed", 0, 84, 23), BM_SETSTATE, true, 0);
    form.Add("BUTTON", "Disabled", WS_DISABLED, 84, 23);
    form.BeginRow(35);
    form.Add("EDIT", "Plain", 0, 84);
    const HWND focused = form.Add("EDIT", "12 Main Street", 0, 120);
    form.Add("EDIT", "Read-only", ES_READONLY, 84);
    form.Add("EDIT", "Disabled", WS_DISABLED, 84);
    form.Add("EDIT", "381.21", ES_RIGHT, 84);
    form.BeginRow(32);
    for (DWORD style : {BS_CHECKBOX, BS_RADIOBUTTON})
        for (DWORD disabled : {DWORD{0}, WS_DISABLED}) {
            form.Add("BUTTON", "Off", style | disabled, 48, 18);
            SendMessage(form.Add("BUTTON", "On", style | disabled, 48, 18), BM_SETCHECK, 1, 0);
        }
    SendMessage(form.Add("BUTTON", "Some", BS_3STATE, 60, 18), BM_SETCHECK, 2, 0);
    form.BeginRow(30);
    form.Add("EDIT", "Deliver before noon, ask for Anna at the back door.\r\n\r\nMore\r\nbelow",
             ES_MULTILINE | WS_VSCROLL, 200, 64);
    form.Add("STATIC", "A &label that is longer than one line", 0, 110, 40);
    const HWND bar = form.Add("SCROLLBAR", "", SBS_HORZ, 180, 16);
    const SCROLLINFO info{sizeof info, SIF_ALL, 0, 99, 40, 20, 0};
    SetScrollInfo(bar, SB_CTL, &info, true);
    form.BeginRow(74);
    form.Add("BUTTON", "At the start", BS_GROUPBOX, 200, 44);
    form.Add("STATIC", "Disabled", WS_DISABLED, 60);
    form.Add("STATIC", "", SS_ETCHEDFRAME, 60);
    form.Add("STATIC", IDI_QUESTION, SS_ICON, 32, 32);

    SetFocus(focused);
    SendMessage(focused, EM_SETSEL, 0, 5);
    RECT place;
    GetWindowRect(pointed, &place);
    MovePointer(place.left + 5, place.top + 5);
    EXPECT_TRUE(form.IsStoredAs("states"));

    // Without the focus; nobody points at anything.
    MovePointer(0, 0);
    const HWND other = CreateWindowEx(0, "states", "", WS_POPUP | WS_VISIBLE, 700, 50, 50, 50,
                                      nullptr, nullptr, nullptr, nullptr);
    EXPECT_TRUE(form.IsStoredAs("states-inactive"));
    DestroyWindow(other);
}

TEST(Look, FieldsHaveOneThinLineWhateverTheirFrame) {
    const HWND form = CreateWindowEx(0, "STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 200, 100,
                                     nullptr, nullptr, nullptr, nullptr);
    const COLORREF white = RGB(255, 255, 255);
    const std::pair<DWORD, DWORD> frames[] = {
        {WS_BORDER, 0}, {WS_BORDER, WS_EX_CLIENTEDGE}, {WS_DLGFRAME, 0}, {WS_THICKFRAME, 0}};
    for (auto [style, extended] : frames) {
        const HWND list = CreateWindowEx(extended, "LISTBOX", "", WS_CHILD | WS_VISIBLE | style, 10,
                                         10, 80, 60, form, nullptr, nullptr, nullptr);
        Settle();
        EXPECT_NE(GetSeenPixel({10, 30}), white) << style;
        for (int x = 11; x < 18; x++)
            EXPECT_EQ(GetSeenPixel({x, 30}), white) << style << " at " << x;
        DestroyWindow(list);
    }
    DestroyWindow(form);
}

}  // namespace
