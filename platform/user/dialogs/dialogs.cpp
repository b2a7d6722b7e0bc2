#include "dialogs.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "modal.h"
#include "user/desktop/listening.h"
#include "user/desktop/monitors.h"
#include "user/input/focus.h"
#include "user/menus/menus.h"
#include "user/messages/modalloop.h"
#include "user/messages/sending.h"
#include "user/painting/look.h"
#include "user/windows/creating.h"
#include "user/windows/frame.h"
#include "user/windows/toplevel.h"

namespace platform {
namespace {

constexpr char kDialogClass[] = "#32770";

struct Dialog : WindowPart {
    ~Dialog() override {
        if (ownsFont)
            DeleteObject(font);
    }

    HFONT font = nullptr;
    bool ownsFont = false;
    SIZE units{};
    int defaultId = 0;
    HWND focus = nullptr;       // to come back to
    HWND marked = nullptr;      // the button that shows that Enter presses it
    HWND markedPage = nullptr;  // where the focus was then: the dialog, or one within it
    INT_PTR result = 0;
    std::atomic<bool> hasEnded = false;  // by any thread, which has set the result before
};

Dialog* FindDialog(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window ? static_cast<Dialog*>(window->dialog.get()) : nullptr;
}

// The mean width of the letters, and the height.
SIZE UnitsOf(HFONT font) {
    constexpr char kLetters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    constexpr int kCount = sizeof kLetters - 1;
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, font);
    SIZE size{};
    GetTextExtentPoint32(dc, kLetters, kCount, &size);
    TEXTMETRIC metrics{};
    GetTextMetrics(dc, &metrics);
    DeleteDC(dc);
    return {(size.cx / (kCount / 2) + 1) / 2, metrics.tmHeight};
}

HFONT MakeFont(const DialogTemplate::Font& font) {
    constexpr int kPixelsPerInch = 96, kPointsPerInch = 72;
    LOGFONT description{};
    description.lfHeight = -MulDiv(font.points, kPixelsPerInch, kPointsPerInch);
    description.lfWeight = font.weight;
    description.lfItalic = font.italic;
    description.lfCharSet = font.charSet;
    CopyWhatFits(font.face, description.lfFaceName, LF_FACESIZE);
    return CreateFontIndirect(&description);
}

RECT ToPixels(const TemplateArea& area, SIZE units) {
    const LONG x = MulDiv(area.x, units.cx, 4), y = MulDiv(area.y, units.cy, 8);
    return {x, y, x + MulDiv(area.width, units.cx, 4), y + MulDiv(area.height, units.cy, 8)};
}

// Where the dialog's frame goes: its place counts from the owner's contents, and all of it is on
// the screen.
RECT PlaceFrame(const DialogTemplate& pattern, DWORD style, DWORD extended, SIZE units,
                HWND owner) {
    RECT frame = ToPixels(pattern.area, units);
    AddFrame(frame, style, extended, !pattern.menu.IsEmpty());
    if (style & WS_CHILD)
        return frame;
    RECT screen, around;
    SystemParametersInfo(SPI_GETWORKAREA, 0, &screen, 0);
    around = screen;
    POINT corner{};
    if (owner && !(pattern.style & DS_ABSALIGN)) {
        ClientToScreen(owner, &corner);
        GetWindowRect(owner, &around);
        screen = GetWorkAreaAt(around);
    }
    if (pattern.style & DS_CENTER) {
        IntersectRect(&around, &around, &screen);
        OffsetRect(&frame, (around.left + around.right - frame.left - frame.right) / 2,
                   (around.top + around.bottom - frame.top - frame.bottom) / 2);
    } else {
        // The frame's corner is at the place, not the contents'.
        const RECT place = ToPixels(pattern.area, units);
        OffsetRect(&frame, corner.x + place.left - frame.left, corner.y + place.top - frame.top);
    }
    return MovedInto(frame, screen);
}

bool MakeControls(HWND window, const DialogPlan& plan, Dialog& dialog) {
    for (const ControlTemplate& control : plan.pattern.controls) {
        const RECT place = ToPixels(control.area, dialog.units);
        // Creation data begin with their size, as far as they have any.
        void* data =
            control.data.empty() ? nullptr : const_cast<unsigned char*>(control.data.data()) - 2;
        const HWND made =
            CreateWindowEx(control.extendedStyle | WS_EX_NOPARENTNOTIFY, control.type.Get(),
                           control.title.Get(), control.style | WS_CHILD, place.left, place.top,
                           place.right - place.left, place.bottom - place.top, window,
                           reinterpret_cast<HMENU>(UINT_PTR{control.id}), plan.module, data);
        if (!made && !(plan.pattern.style & DS_NOFAILCREATE))
            return false;
        if (!IsWindow(window))
            return false;
        SetWindowContextHelpId(made, control.helpId);
        SendMessage(made, WM_SETFONT, reinterpret_cast<WPARAM>(dialog.font), false);
        if (!dialog.defaultId && SendMessage(made, WM_GETDLGCODE, 0, 0) & DLGC_DEFPUSHBUTTON)
            dialog.defaultId = static_cast<int>(control.id);
    }
    return true;
}

// Moves the focus as the keyboard does: a text is selected, so that typing replaces it.
void FocusControl(HWND control) {
    if (!control)
        return;
    if (SendMessage(control, WM_GETDLGCODE, 0, 0) & DLGC_HASSETSEL)
        SendMessage(control, EM_SETSEL, 0, -1);
    SetFocus(control);
}

void RestoreFocus(HWND handle, Dialog& dialog) {
    const bool canReturn = dialog.focus && IsWindow(dialog.focus) &&
                           IsWindowVisible(dialog.focus) && IsWindowEnabled(dialog.focus);
    if (canReturn)
        SetFocus(dialog.focus);
    else if (const HWND first = GetNextDlgTabItem(handle, nullptr, false))
        FocusControl(first);
    else if (GetFocus() != handle)
        SetFocus(handle);
}

void KeepFocus(HWND handle, Dialog& dialog) {
    const HWND focus = GetFocus();
    if (focus && IsChild(handle, focus))
        dialog.focus = focus;
}

// What answers by their own result, not by the dialog's word.
bool AnswersDirectly(UINT message) {
    return message == WM_INITDIALOG ||
           (message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC);
}

LRESULT HandleByDefault(HWND handle, Dialog& dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_ERASEBKGND: {
        const LRESULT brush =
            SendMessage(handle, WM_CTLCOLORDLG, wParam, reinterpret_cast<LPARAM>(handle));
        RECT area;
        GetClientRect(handle, &area);
        FillRect(reinterpret_cast<HDC>(wParam), &area,
                 brush ? reinterpret_cast<HBRUSH>(brush) : GetSysColorBrush(COLOR_BTNFACE));
        return TRUE;
    }
    case WM_CLOSE: {
        const HWND button = GetDlgItem(handle, IDCANCEL);
        if (button && !IsWindowEnabled(button))
            return MessageBeep(0), 0;
        PostMessage(handle, WM_COMMAND, IDCANCEL, reinterpret_cast<LPARAM>(button));
        return 0;
    }
    case WM_SHOWWINDOW:
        if (!wParam)
            KeepFocus(handle, dialog);
        break;
    case WM_ACTIVATE:
        if (LOWORD(wParam) == WA_INACTIVE)
            KeepFocus(handle, dialog);
        else if (!CurrentQueue().GetInput()->abandoned)
            RestoreFocus(handle, dialog);
        return 0;
    case WM_SETFOCUS: return RestoreFocus(handle, dialog), 0;
    case WM_NEXTDLGCTL:
        FocusControl(LOWORD(lParam) ? reinterpret_cast<HWND>(wParam)
                                    : GetNextDlgTabItem(handle, GetFocus(), wParam != 0));
        MarkDefaultButton(handle);
        return 0;
    case DM_GETDEFID: return dialog.defaultId ? MAKELONG(dialog.defaultId, DC_HASDEFID) : 0;
    case DM_SETDEFID:
        if (!dialog.marked)
            dialog.marked = GetDlgItem(handle, dialog.defaultId);
        dialog.defaultId = static_cast<int>(wParam);
        MarkDefaultButton(handle);
        return TRUE;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(dialog.font);
    case WM_SETFONT: return 0;
    default: break;
    }
    return DefWindowProc(handle, message, wParam, lParam);
}

void RegisterDialogClass() {
    static const ATOM registered = [] {
        WNDCLASS type{};
        type.style = CS_GLOBALCLASS | CS_DBLCLKS | CS_SAVEBITS;
        type.lpfnWndProc = DefDlgProc;
        type.hCursor = LoadCursor(nullptr, IDC_ARROW);
        type.lpszClassName = kDialogClass;
        return RegisterClass(&type);
    }();
    (void)registered;
}

// Disables windows while a modal dialog is up. Those that were disabled before stay so, and where
// several threads have dialogs for a window, it waits for the last one.
class Hold {
public:
    ~Hold() { End(); }

    void Add(HWND handle) {
        if (const Ref<Window> window = FindWindowOf(handle))
            fWindows.push_back(window);
    }

    // Only when all are known, since handlers may make more.
    void Begin() const {
        if (const HWND capture = GetCapture())
            SendMessage(capture, WM_CANCELMODE, 0, 0);
        for (const Ref<Window>& window : fWindows) {
            if (!(window->style & WS_DISABLED))
                window->isToEnable = true;
            CountDialogs(*window)++;
            EnableWindow(window->handle, false);
        }
    }

    void End() {
        for (const Ref<Window>& window : std::exchange(fWindows, {})) {
            CountDialogs(*window)--;
            if (!window->ownDialogs && !window->otherDialogs && window->isToEnable.exchange(false))
                EnableWindow(window->handle, true);
        }
    }

private:
    static std::atomic<int>& CountDialogs(Window& window) {
        return window.IsOwn() ? window.ownDialogs : window.otherDialogs;
    }

    std::vector<Ref<Window>> fWindows;
};

}  // namespace

std::optional<DialogTemplate> ReadTemplate(const DLGTEMPLATE* pattern) {
    // Nobody tells how long it is: it ends where its last control does.
    constexpr size_t kLongest = 1 << 20;
    return ReadDialogTemplate({reinterpret_cast<const unsigned char*>(pattern), kLongest});
}

std::optional<DialogTemplate> LoadTemplate(HINSTANCE module, const char* name) {
    const Bytes data = FindResourceBytes(module, name, RT_DIALOG);
    return data.empty() ? std::nullopt : ReadDialogTemplate(data);
}

SIZE GetSizeOf(const DialogTemplate& pattern) {
    const HFONT font = pattern.font ? MakeFont(*pattern.font) : look::GetFont();
    const RECT area = ToPixels(pattern.area, UnitsOf(font));
    if (pattern.font)
        DeleteObject(font);
    return {area.right - area.left, area.bottom - area.top};
}

HWND FindDefaultDialog(HWND dialog) {
    const HWND focus = GetFocus();
    // Windows within that aren't children by their style have no parent here.
    for (HWND each = focus && IsChild(dialog, focus) ? GetParent(focus) : dialog;
         each && each != dialog; each = GetParent(each))
        if (const Dialog* page = FindDialog(each); page && page->defaultId)
            return each;
    return dialog;
}

// Has a button of a dialog show that Enter presses it, or none.
static void Mark(HWND handle, HWND focus) {
    Dialog* dialog = FindDialog(handle);
    if (!dialog)
        return;
    auto isPush = [](HWND control) {
        return control && SendMessage(control, WM_GETDLGCODE, 0, 0) &
                              (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON);
    };
    const HWND wanted = focus && IsChild(handle, focus) && isPush(focus)
                            ? focus
                            : GetDlgItem(handle, dialog->defaultId);
    auto mark = [&](HWND button, UINT style) {
        if (isPush(button) && (GetWindowLong(button, GWL_STYLE) & BS_TYPEMASK) != style)
            SendMessage(button, BM_SETSTYLE, (GetWindowLong(button, GWL_STYLE) & 0xFFF0) | style,
                        true);
    };
    const HWND before = dialog->marked ? dialog->marked : GetDlgItem(handle, dialog->defaultId);
    if (before == wanted)
        return;
    dialog->marked = wanted;
    mark(before, BS_PUSHBUTTON);
    mark(wanted, BS_DEFPUSHBUTTON);
}

// The page that the focus has left shows its own default button again.
void MarkDefaultButton(HWND handle) {
    const HWND page = FindDefaultDialog(handle);
    HWND former = nullptr;
    if (Dialog* dialog = FindDialog(handle))
        former = std::exchange(dialog->markedPage, page);
    if (former && former != page)
        Mark(former, nullptr);
    Mark(page, GetFocus());
}

HWND MakeDialog(const DialogPlan& plan) {
    RegisterDialogClass();
    const DialogTemplate& pattern = plan.pattern;
    auto dialog = std::make_unique<Dialog>();
    Dialog& state = *dialog;
    state.ownsFont = pattern.font.has_value();
    state.font = state.ownsFont ? MakeFont(*pattern.font) : look::GetFont();
    state.units = plan.units ? *plan.units : UnitsOf(state.font);

    DWORD style = pattern.style & ~WS_VISIBLE, extended = pattern.extendedStyle;
    if (pattern.style & DS_MODALFRAME)
        extended |= WS_EX_DLGMODALFRAME;
    // Another program may be in front when the person ends the session.
    if (pattern.style & DS_SYSMODAL || IsAskedToEnd())
        extended |= WS_EX_TOPMOST;
    extended |= WS_EX_CONTROLPARENT;
    HMENU menu = pattern.menu.IsEmpty() ? nullptr : LoadMenu(plan.module, pattern.menu.Get());
    const RECT frame = PlaceFrame(pattern, style, extended, state.units, plan.owner);
    const char* type = pattern.type.IsEmpty() ? kDialogClass : pattern.type.Get();
    Ref<Window> window =
        CreateWindowFrom({{nullptr, plan.module, menu, plan.owner, frame.bottom - frame.top,
                           frame.right - frame.left, frame.top, frame.left,
                           static_cast<LONG>(style), pattern.title.c_str(), type, extended},
                          std::move(dialog),
                          {{DWL_DLGPROC, reinterpret_cast<LONG_PTR>(plan.procedure)}}});
    if (!window)
        return nullptr;
    const HWND handle = window->handle;
    window->helpId = pattern.helpId;
    if (pattern.font)
        SendMessage(handle, WM_SETFONT, reinterpret_cast<WPARAM>(state.font), false);
    if (!MakeControls(handle, plan, state)) {
        DestroyWindow(handle);
        return nullptr;
    }

    const HWND first = GetNextDlgTabItem(handle, nullptr, false);
    const bool setsFocus =
        SendMessage(handle, WM_INITDIALOG, reinterpret_cast<WPARAM>(first), plan.value);
    if (!IsWindow(handle))
        return nullptr;
    const HWND wanted = std::exchange(window->wantedFocus, nullptr);
    if (setsFocus && !(style & WS_CHILD)) {
        // Handlers may have changed which control comes first.
        state.focus = GetNextDlgTabItem(handle, nullptr, false);
        if (SendMessage(state.focus, WM_GETDLGCODE, 0, 0) & DLGC_HASSETSEL)
            SendMessage(state.focus, EM_SETSEL, 0, -1);
        if (pattern.style & WS_VISIBLE && GetActiveWindow() == handle)
            SetFocus(state.focus);
    } else if (!setsFocus) {
        state.focus = IsChild(handle, GetFocus()) ? GetFocus() : wanted;
    }
    if (pattern.style & WS_VISIBLE && !state.hasEnded)
        ShowWindow(handle, SW_SHOW);
    MarkDefaultButton(handle);
    return IsWindow(handle) ? handle : nullptr;
}

// What a modal dialog has to stay above besides its owner, since people can click it: the active
// window where there is no owner, or another dialog of the owner that waits for this one.
static HWND FindInterrupted(const Window* owner, bool holdsThread) {
    const HWND active = GetActiveWindow();
    if (!owner)
        return holdsThread ? active : nullptr;
    if (IsWindowEnabled(active))
        return nullptr;
    for (HWND each = GetWindow(active, GW_OWNER); each; each = GetWindow(each, GW_OWNER))
        if (each == owner->handle)
            return active;
    return nullptr;
}

// For the keys in another dialog, which may be a page of a form. One that can't be used goes on
// marking the button that has the focus when the person comes back.
static bool TakeForOther(HWND dialog, MSG& message) {
    const Ref<Window> window = message.hwnd ? FindWindowOf(message.hwnd) : nullptr;
    HWND other = nullptr;
    for (const Window* each = window.Get(); each && !each->IsDesktop(); each = each->parent) {
        if (each->style & WS_DISABLED)
            return false;
        if (each->dialog)
            other = each->handle;
    }
    return other && other != dialog && IsDialogMessage(other, &message);
}

INT_PTR RunDialog(const DialogPlan& plan) {
    const Ref<Window> owner = plan.owner ? FindWindowOf(plan.owner) : nullptr;
    const Ref<Window> root = owner ? GetRoot(*owner) : nullptr;
    DialogPlan own = plan;
    own.owner = root ? root->handle : nullptr;
    DialogTemplate pattern = plan.pattern;
    const bool isVisible = pattern.style & WS_VISIBLE;
    pattern.style &= ~(WS_VISIBLE | WS_CHILD);
    const DialogPlan modal{pattern, own.module, own.owner, own.procedure, own.value, own.units};

    const HWND interrupted = FindInterrupted(root.Get(), plan.holdsThread);
    // Before the dialog's handlers run, which may show others and fetch messages.
    Hold hold;
    if (root)
        hold.Add(root->handle);
    else if (plan.holdsThread)
        EnumThreadWindows(
            GetCurrentThreadId(),
            [](HWND each, LPARAM value) { return reinterpret_cast<Hold*>(value)->Add(each), TRUE; },
            reinterpret_cast<LPARAM>(&hold));
    hold.Begin();
    const HWND handle = MakeDialog(modal);
    Ref<Window> window = handle ? FindWindowOf(handle) : nullptr;
    if (!window)
        return -1;
    if (window->top)
        window->top->SetInterrupted(interrupted);
    auto& state = static_cast<Dialog&>(*window->dialog);
    if (!state.hasEnded && (isVisible || !(plan.pattern.style & WS_CHILD)))
        ShowWindow(handle, SW_SHOW);
    if (!state.hasEnded) {
        UpdateWindow(handle);
        char caption[256];
        GetWindowText(handle, caption, sizeof caption);
        const std::optional<int> answer = AnswerOfTest({handle, caption, "", 0});
        if (answer && *answer)
            PostMessage(handle, WM_COMMAND, *answer,
                        reinterpret_cast<LPARAM>(GetDlgItem(handle, *answer)));
    }

    ModalLoop loop;
    loop.goesOn = [&] { return !state.hasEnded && IsWindow(handle); };
    const auto takes = plan.takes ? plan.takes : &IsDialogMessage;
    // Others may be in use, too, which the program's own loop doesn't see to meanwhile.
    loop.takes = [&](MSG& message) {
        return takes(handle, &message) || TakeForOther(handle, message);
    };
    if (root && !(pattern.style & DS_NOIDLEMSG))
        loop.idle = root->handle;
    loop.shown = handle;
    loop.Run();
    // The owner has to be able to take over before the dialog goes.
    hold.End();
    if (IsWindow(handle))
        DestroyWindow(handle);
    return state.result;
}

}  // namespace platform

using namespace platform;

LRESULT DefDlgProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    auto* dialog = static_cast<Dialog*>(window->dialog.get());
    if (!dialog)
        return DefWindowProc(handle, message, wParam, lParam);
    SetWindowLong(handle, DWL_MSGRESULT, 0);
    auto procedure = reinterpret_cast<DLGPROC>(GetWindowLong(handle, DWL_DLGPROC));
    const INT_PTR answer = procedure ? procedure(handle, message, wParam, lParam) : FALSE;
    if (AnswersDirectly(message) && answer)
        return answer;
    if (answer)
        return GetWindowLong(handle, DWL_MSGRESULT);
    if (message == WM_INITDIALOG)
        return FALSE;
    return IsWindow(handle) ? HandleByDefault(handle, *dialog, message, wParam, lParam) : 0;
}

HWND CreateDialogIndirectParam(HINSTANCE module, const DLGTEMPLATE* memory, HWND owner,
                               DLGPROC procedure, LPARAM value) {
    const auto pattern = ReadTemplate(memory);
    return pattern ? MakeDialog({*pattern, module, owner, procedure, value, {}}) : nullptr;
}

HWND CreateDialogParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure,
                       LPARAM value) {
    const auto pattern = LoadTemplate(module, name);
    return pattern ? MakeDialog({*pattern, module, owner, procedure, value, {}}) : nullptr;
}

INT_PTR DialogBoxIndirectParam(HINSTANCE module, const DLGTEMPLATE* memory, HWND owner,
                               DLGPROC procedure, LPARAM value) {
    const auto pattern = ReadTemplate(memory);
    return pattern ? RunDialog({*pattern, module, owner, procedure, value, {}}) : -1;
}

INT_PTR DialogBoxParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure,
                       LPARAM value) {
    const auto pattern = LoadTemplate(module, name);
    return pattern ? RunDialog({*pattern, module, owner, procedure, value, {}}) : -1;
}

// Only marks the end: the loop destroys the dialog.
BOOL EndDialog(HWND handle, INT_PTR result) {
    const Ref<Window> window = FindWindowOf(handle);
    Dialog* dialog = window ? static_cast<Dialog*>(window->dialog.get()) : nullptr;
    if (!dialog)
        return FALSE;
    dialog->result = result;
    dialog->hasEnded = true;
    PostMessage(handle, WM_NULL, 0, 0);
    return TRUE;
}

LONG GetDialogBaseUnits() {
    static const SIZE units = UnitsOf(look::GetFont());
    return MAKELONG(units.cx, units.cy);
}

BOOL SetDlgItemText(HWND dialog, int id, const char* text) {
    return SetWindowText(GetDlgItem(dialog, id), text);
}

LRESULT SendDlgItemMessage(HWND dialog, int id, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND control = GetDlgItem(dialog, id);
    return control ? SendMessage(control, message, wParam, lParam) : 0;
}

BOOL CheckDlgButton(HWND dialog, int id, UINT state) {
    const HWND control = GetDlgItem(dialog, id);
    if (control)
        SendMessage(control, BM_SETCHECK, state, 0);
    return control != nullptr;
}

UINT IsDlgButtonChecked(HWND dialog, int id) {
    return static_cast<UINT>(SendDlgItemMessage(dialog, id, BM_GETCHECK, 0, 0));
}

BOOL CheckRadioButton(HWND dialog, int first, int last, int checked) {
    for (int id = first; id <= last; id++)
        CheckDlgButton(dialog, id, id == checked ? BST_CHECKED : BST_UNCHECKED);
    return TRUE;
}
