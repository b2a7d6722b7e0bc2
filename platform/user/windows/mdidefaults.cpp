// What frames, and the documents in them, do with messages that they don't handle themselves.
#include "frame.h"
#include "mdi.h"
#include "user/messages/sending.h"

using namespace platform;

namespace {

// Empty when the parent isn't a client window, so callers have to test the result before they use
// it.
HeldClient FindClientAround(HWND document) {
    return FindDocumentClient(GetParent(document));
}

// Restoring comes first, so that the document is no longer an icon when the client activates it.
void OpenDocument(const HeldClient& client, HWND document) {
    if (IsIconic(document))
        ShowWindow(document, SW_RESTORE);
    client->Activate(document);
}

}  // namespace

// The client may be null: the frame exists before it.
LRESULT DefFrameProc(HWND frame, HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    // Held until the procedure returns, because the messages sent below run handlers that may
    // destroy the client window.
    const HeldClient client = FindDocumentClient(handle);
    if (!client)
        return DefWindowProc(frame, message, wParam, lParam);
    const HWND active = client->GetActive();
    switch (message) {
    case WM_COMMAND:
        // A non-zero lParam means that a control sent the command, and its number could equal a
        // document's by chance. Only menu and accelerator commands are looked up in the list.
        if (const HWND document = lParam ? nullptr : client->FindDocument(LOWORD(wParam))) {
            OpenDocument(client, document);
            return 0;
        }
        break;
    case WM_SIZE:
        // A minimised frame reports a size of 0 by 0, which would squeeze the client to nothing.
        if (wParam != SIZE_MINIMIZED)
            MoveWindow(handle, 0, 0, LOWORD(lParam), HIWORD(lParam), true);
        break;
    case WM_SETFOCUS: SetFocus(handle); return 0;
    case WM_NCACTIVATE:
        // Documents are child windows, so the system doesn't activate their title bars along with
        // the frame's. Passing wParam on makes both look alike.
        if (active)
            SendMessage(active, WM_NCACTIVATE, wParam, 0);
        break;
    case WM_SETTEXT:
        // The client gets the bare title, as the frame may show a document's with it. Returning
        // here keeps the default from setting the text directly.
        client->SetTitle(lParam ? reinterpret_cast<const char*>(lParam) : "");
        return TRUE;
    case WM_SYSCOMMAND:
        // Alt and "-" open the menu of the document, as Alt and the space bar do with the frame's.
        if ((wParam & 0xFFF0) == SC_KEYMENU && lParam == '-' && active)
            return SendMessage(active, WM_SYSCOMMAND, SC_KEYMENU, ' ');
        break;
    default: break;
    }
    return DefWindowProc(frame, message, wParam, lParam);
}

LRESULT DefMDIChildProc(HWND document, UINT message, WPARAM wParam, LPARAM lParam) {
    const HeldClient client = FindClientAround(document);
    const HWND parent = GetParent(document);
    if (!client)
        return DefWindowProc(document, message, wParam, lParam);
    switch (message) {
    case WM_CLOSE:
        // The default would destroy the window at once; this way the client does it.
        SendMessage(parent, WM_MDIDESTROY, reinterpret_cast<WPARAM>(document), 0);
        return 0;
    case WM_SETFOCUS: client->Activate(document); break;
    case WM_SYSCOMMAND:
        if ((wParam & 0xFFF0) == SC_NEXTWINDOW || (wParam & 0xFFF0) == SC_PREVWINDOW) {
            SendMessage(parent, WM_MDINEXT, reinterpret_cast<WPARAM>(document),
                        (wParam & 0xFFF0) == SC_PREVWINDOW);
            return 0;
        }
        break;
    case WM_SETTEXT: {
        // The default stores the new text first, so that the frame is told when the title can
        // already be read.
        const LRESULT result = DefWindowProc(document, message, wParam, lParam);
        client->TellFrame();
        return result;
    }
    case WM_GETMINMAXINFO: {
        RECT area{};
        GetClientRect(parent, &area);
        auto& limits = *reinterpret_cast<MINMAXINFO*>(lParam);
        // A maximised document fills the client area: in one of 800 by 600 it goes to 0, 0 with
        // that size. The tracking limits stay as they came.
        limits.ptMaxPosition = {};
        limits.ptMaxSize = {area.right, area.bottom};
        return 0;
    }
    case WM_MOVE:
    case WM_SIZE: client->ShowScrollBars(); break;
    default: break;
    }
    return DefWindowProc(document, message, wParam, lParam);
}

HWND CreateMDIWindow(const char* type, const char* title, DWORD style, int x, int y, int width,
                     int height, HWND client, HINSTANCE module, LPARAM value) {
    return CreateWindowEx(WS_EX_MDICHILD, type, title, style, x, y, width, height, client, nullptr,
                          module, reinterpret_cast<void*>(value));
}

BOOL TranslateMDISysAccel(HWND handle, MSG* message) {
    const HeldClient client = FindDocumentClient(handle);
    const HWND active = client ? client->GetActive() : nullptr;
    const bool isKey = message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN;
    // GetKeyState is negative while a key is down, so this asks for Ctrl without Alt.
    if (!active || !isKey || GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) < 0)
        return FALSE;
    WPARAM command;
    switch (message->wParam) {
    case VK_F4: command = SC_CLOSE; break;
    case VK_F6:
    case VK_TAB: command = GetKeyState(VK_SHIFT) < 0 ? SC_PREVWINDOW : SC_NEXTWINDOW; break;
    default: return FALSE;
    }
    // The document's own procedure sees the command first; DefMDIChildProc then turns
    // SC_NEXTWINDOW and SC_PREVWINDOW into WM_MDINEXT. TRUE tells the message loop that the key is
    // used up.
    SendMessage(active, WM_SYSCOMMAND, command, static_cast<LPARAM>(message->wParam));
    return TRUE;
}
