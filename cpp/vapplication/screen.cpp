// The screen, the keys that are held, and sounds.
#include "mmsystem.h"
#include "vapplication/system.h"
#include "vstring.h"
#include "vvalues.h"
#include "winuser.h"

VRect VApplication::GetWorkArea() {
    RECT area = {};
    ::SystemParametersInfo(SPI_GETWORKAREA, 0, &area, 0);
    return area;
}

VRect VApplication::GetScreenSize() {
    return {0, 0, ::GetSystemMetrics(SM_CXSCREEN), ::GetSystemMetrics(SM_CYSCREEN)};
}

bool VApplication::GetMousePresent() {
    return ::GetSystemMetrics(SM_MOUSEPRESENT);
}

int VApplication::GetCaptionSize() {
    return ::GetSystemMetrics(SM_CYCAPTION);
}

int VApplication::GetFrameWidth() {
    return ::GetSystemMetrics(SM_CXFRAME);
}

int VApplication::GetFrameHeight() {
    return ::GetSystemMetrics(SM_CYFRAME);
}

int VApplication::GetDialogFrameWidth() {
    return ::GetSystemMetrics(SM_CXDLGFRAME);
}

int VApplication::GetDialogFrameHeight() {
    return ::GetSystemMetrics(SM_CYDLGFRAME);
}

int VApplication::GetVScrollBarWidth() {
    return ::GetSystemMetrics(SM_CXHSCROLL);
}

int VApplication::GetHScrollBarHeight() {
    return ::GetSystemMetrics(SM_CYVSCROLL);
}

int VApplication::GetMenuCheckMarkWidth() {
    return System::MeasuresCheckMarks() ? ::GetSystemMetrics(SM_CXMENUCHECK)
                                        : LOWORD(::GetMenuCheckMarkDimensions());
}

int VApplication::GetMenuCheckMarkHeight() {
    return System::MeasuresCheckMarks() ? ::GetSystemMetrics(SM_CYMENUCHECK)
                                        : HIWORD(::GetMenuCheckMarkDimensions());
}

unsigned long VApplication::GetKeyboardState() {
    // The system asks for the buttons as they lie on the mouse, and the person may have swapped
    // them.
    const bool isSwapped = ::GetSystemMetrics(SM_SWAPBUTTON);
    const struct {
        int key;
        unsigned long bit;
    } keys[] = {{VK_LBUTTON, isSwapped ? 2ul : 1ul},
                {VK_RBUTTON, isSwapped ? 1ul : 2ul},
                {VK_SHIFT, 4},
                {VK_CONTROL, 8},
                {VK_MBUTTON, 16},
                {VK_MENU, 32}};
    unsigned long state = 0;
    for (const auto& key : keys)
        if (::GetAsyncKeyState(key.key) < 0)
            state |= key.bit;
    return state;
}

bool VApplication::Beep(VBeepSound sound) {
    return ::MessageBeep(static_cast<UINT>(sound));
}

bool VApplication::PlaySound(const VString& name, unsigned long flags, HINSTANCE module) {
    if (!::waveOutGetNumDevs())
        return false;
    if (flags & SND_RESOURCE && !module)
        module = GetExecutableModule().GetHandle();
    return ::PlaySound(name.GetAnsiText(), module, static_cast<DWORD>(flags));
}
