#include "kernel/codepage.h"
#include "kernel/error.h"
#include "monitors.h"
#include "multimon.h"
#include "screen/screen.h"
#include "user/dialogs/modal.h"
#include "winuser.h"

using namespace platform;

int GetSystemMetrics(int index) {
    constexpr int kFrame = 4, kCaption = 26, kButton = 26, kSmallButton = 20;
    const auto sizeOf = [](const RECT& area) {
        return SIZE{area.right - area.left, area.bottom - area.top};
    };
    const auto screen = [&] { return sizeOf(Screen::Get().GetMonitors().front().bounds); };
    const auto workArea = [&] { return sizeOf(Screen::Get().GetMonitors().front().workArea); };
    const auto all = [&] { return sizeOf(GetDesktopBounds()); };
    switch (index) {
    case SM_CXSCREEN: return screen().cx;
    case SM_CYSCREEN: return screen().cy;
    case SM_CXVSCROLL:
    case SM_CYHSCROLL:
    case SM_CYVSCROLL:
    case SM_CXHSCROLL:
    case SM_CYVTHUMB:
    case SM_CXHTHUMB: return 16;
    case SM_CYCAPTION: return kCaption;
    case SM_CXSMSIZE:
    case SM_CYSMSIZE:
    case SM_CXMENUSIZE:
    case SM_CYMENUSIZE:
    case SM_CYSMCAPTION: return kSmallButton;
    case SM_CXBORDER:
    case SM_CYBORDER: return 1;
    case SM_CXDLGFRAME:
    case SM_CYDLGFRAME: return 3;
    case SM_CXFRAME:
    case SM_CYFRAME: return kFrame;
    case SM_CXEDGE:
    case SM_CYEDGE: return 2;
    case SM_CXICON:
    case SM_CYICON:
    case SM_CXCURSOR:
    case SM_CYCURSOR: return 32;
    case SM_CXSMICON:
    case SM_CYSMICON: return 16;
    case SM_CYMENU: return 20;
    case SM_CXMENUCHECK:
    case SM_CYMENUCHECK: return 13;
    case SM_CXSIZE:
    case SM_CYSIZE: return kButton;
    // Room for the icon and three buttons.
    case SM_CXMIN:
    case SM_CXMINTRACK: return 2 * kFrame + 4 * kButton;
    case SM_CYMIN:
    case SM_CYMINTRACK: return 2 * kFrame + kCaption;
    case SM_XVIRTUALSCREEN: return GetDesktopBounds().left;
    case SM_YVIRTUALSCREEN: return GetDesktopBounds().top;
    case SM_CXVIRTUALSCREEN: return all().cx;
    case SM_CYVIRTUALSCREEN: return all().cy;
    case SM_CXMAXTRACK: return all().cx + 2 * kFrame;
    case SM_CYMAXTRACK: return all().cy + 2 * kFrame;
    case SM_CXFULLSCREEN:
    case SM_CXMAXIMIZED: return workArea().cx;
    case SM_CYFULLSCREEN: return workArea().cy - kCaption;
    case SM_CYMAXIMIZED: return workArea().cy;
    case SM_CXMINIMIZED: return 160;
    case SM_CYMINIMIZED: return 2 * kFrame + kCaption;
    case SM_CXDOUBLECLK:
    case SM_CYDOUBLECLK:
    case SM_CXDRAG:
    case SM_CYDRAG: return 4;
    case SM_MOUSEPRESENT:
    case SM_MOUSEWHEELPRESENT: return CanAnswer();
    case SM_CMOUSEBUTTONS: return 3;
    case SM_DBCSENABLED: return CodePage::Ansi().GetLongest() > 1;
    // The screen swaps buttons before the layer hears of them.
    default: return 0;
    }
}

BOOL SystemParametersInfo(UINT action, UINT, void* data, UINT) {
    if (action != SPI_GETWORKAREA)
        return Fail(ERROR_NOT_SUPPORTED);
    *static_cast<RECT*>(data) = Screen::Get().GetMonitors().front().workArea;
    return TRUE;
}

UINT GetDoubleClickTime() {
    return 500;
}
