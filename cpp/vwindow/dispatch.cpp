// Every message of a window becomes an event, or goes on to the system.
#include "vwindow/dispatch.h"

#include "commctrl.h"
#include "vinputcontext/methods.h"
#include "vwindow/details.h"
#include "vwindowevent.h"
#include "winuser.h"

unsigned int GetPrivateMessage() {
    static const UINT message = ::RegisterWindowMessage("VClassPrivateMessage");
    return message;
}

VString GetFindDialogProperty(long structure) {
    VString name;
    name.Sprintf("HWNDFOR%08lx", structure);
    return name;
}

// Whether a message was handed on to the dialog for finding that it tells of.
static bool SendToFindDialog(HWND owner, const VMessage& message) {
    const VString property = GetFindDialogProperty(message.lParam);
    const auto dialog = static_cast<HWND>(::GetProp(owner, property.GetAnsiText()));
    if (!message.lParam || dialog == owner || !::IsWindow(dialog))
        return false;
    ::SendMessage(dialog, message.message, message.wParam, message.lParam);
    return true;
}

// The list whose items are dragged, by its report to its parent.
static VWindow* FindDragList(const VMessage& message) {
    const auto* report = reinterpret_cast<const DRAGLISTINFO*>(message.lParam);
    return report ? VGetWindow(report->hWnd) : nullptr;
}

bool VWindow::ProcessMessage(const VMessage& message, long& result) {
    static const UINT findReplace = ::RegisterWindowMessage("commdlg_FindReplace");
    static const UINT dragList = ::RegisterWindowMessage("commctrl_DragListMsg");

    result = 0;
    if (InputMethods::Get()) [[unlikely]]
        KeepInputMode(message);

    switch (message.message) {
    case WM_CREATE: return LocalProcessCreate(message, result);
    case WM_DESTROY: return LocalProcessDestroy(message, result);
    case WM_MOVE: return LocalProcessMove(message, result);
    case WM_SIZE: return LocalProcessSize(message, result);
    case WM_ACTIVATE: return LocalProcessActivate(message, result);
    case WM_SETFOCUS:
    case WM_KILLFOCUS: return LocalProcessFocus(message, result);
    case WM_PAINT: return LocalProcessPaint(message, result);
    case WM_QUERYENDSESSION: return LocalProcessQueryEndSession(message, result);
    case WM_ERASEBKGND: return LocalProcessEraseBackground(message, result);
    case WM_SYSCOLORCHANGE: return LocalProcessSysColorChange(message, result);
    case WM_ENDSESSION: return LocalProcessEndSession(message, result);
    case WM_SHOWWINDOW: return LocalProcessShowWindow(message, result);
    case WM_CTLCOLOR:
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC: return LocalProcessCtlColor(message, result);
    case WM_SETTINGCHANGE: return LocalProcessSettingChange(message, result);
    case WM_SETCURSOR: return LocalProcessSetCursor(message, result);
    case WM_DRAWITEM: return LocalProcessDrawItem(message, result);
    case WM_MEASUREITEM: return LocalProcessMeasureItem(message, result);
    case WM_DELETEITEM: return LocalProcessDeleteItem(message, result);
    case WM_COMPAREITEM: return LocalProcessCompareItem(message, result);
    case WM_WINDOWPOSCHANGING: return LocalProcessWindowPosChanging(message, result);
    case WM_WINDOWPOSCHANGED: return LocalProcessWindowPosChanged(message, result);
    case WM_POWER:
    case WM_POWERBROADCAST: return LocalProcessPower(message, result);
    case WM_NOTIFY: return LocalProcessNotify(message, result);
    case WM_INPUTLANGCHANGEREQUEST: return LocalProcessInputLangChangeRequest(message, result);
    case WM_INPUTLANGCHANGE: return LocalProcessInputLangChange(message, result);
    case WM_HELP: return LocalProcessHelp(message, result);
    case WM_USERCHANGED: return LocalProcessUserChanged(message, result);
    case WM_CONTEXTMENU: return LocalProcessContextMenu(message, result);
    case WM_DISPLAYCHANGE: return LocalProcessDisplayChange(message, result);
    case WM_NCHITTEST: return LocalProcessNCHitTest(message, result);
    case WM_NCPAINT: return LocalProcessNCPaint(message, result);
    case WM_GETDLGCODE: return LocalProcessGetDialogCode(message, result);
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
    case WM_NCRBUTTONDOWN:
    case WM_NCRBUTTONUP: return LocalProcessNCButton(message, result);
    case WM_KEYDOWN: return LocalProcessKeyDown(message, result);
    case WM_KEYUP: return LocalProcessKeyUp(message, result);
    case WM_CHAR: return LocalProcessChar(message, result);
    case WM_SYSKEYDOWN: return LocalProcessSysKeyDown(message, result);
    case WM_SYSDEADCHAR: return LocalProcessSysDeadChar(message, result);
    case WM_COMMAND: return LocalProcessCommand(message, result);
    case WM_SYSCOMMAND: return LocalProcessSysCommand(message, result);
    case WM_HSCROLL:
    case WM_VSCROLL: return LocalProcessScroll(message, result);
    case WM_INITMENUPOPUP: return LocalProcessInitMenuPopup(message, result);
    case WM_MENUSELECT: return LocalProcessMenuSelect(message, result);
    case WM_ENTERIDLE: return LocalProcessEnterIdle(message, result);
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDOWN:
    case WM_MBUTTONUP:
    case WM_MBUTTONDBLCLK: return LocalProcessButton(message, result);
    case WM_CAPTURECHANGED: return LocalProcessCaptureChanged(message, result);
    case WM_DEVICECHANGE: return LocalProcessDeviceChange(message, result);
    case WM_DROPFILES: return LocalProcessDropFiles(message, result);
    case WM_QUERYNEWPALETTE: return LocalProcessQueryNewPalette(message, result);
    case WM_PALETTECHANGED: return LocalProcessPaletteChanged(message, result);
    case WM_PRINT:
    case WM_PRINTCLIENT: return LocalProcessPrint(message, result);
    }

    if (message.message == GetPrivateMessage()) {
        VMessageEventData data(message);
        if (CallEventHandler(PrivateMessageEvent, this, &data))
            result = data.result;
        return true;
    }
    if (message.message == findReplace && SendToFindDialog(fHandle, message))
        return true;
    if (message.message == dragList)
        if (VWindow* list = FindDragList(message); list && list != this)
            return list->ProcessMessage(message, result);
    return DefaultProcess(message, result);
}

bool VWindow::DefaultProcess(const VMessage& message, long& result) {
    return VWindow::CallNextWindowProcedure(message, result);
}

bool VWindow::CallNextWindowProcedure(const VMessage& message, long& result) {
    result = fReplacedProcedure
                 ? ::CallWindowProc(fReplacedProcedure, fHandle, message.message, message.wParam,
                                    message.lParam)
                 : ::DefWindowProc(fHandle, message.message, message.wParam, message.lParam);
    return true;
}
