// The way of the keyboard through a dialog.
#include <algorithm>

#include "dialogs.h"
#include "kernel/text.h"
#include "user/input/input.h"
#include "user/messages/sending.h"

namespace platform {
namespace {

bool CanTakeFocus(HWND control) {
    const auto style = static_cast<DWORD>(GetWindowLong(control, GWL_STYLE));
    return style & WS_VISIBLE && !(style & WS_DISABLED);
}

// All controls in their order. Those that stand in pages of the dialog count as its own, and a page
// that can't be used as one control, from which Tab leads on.
void AddControls(HWND parent, std::vector<HWND>& controls) {
    for (HWND control = GetWindow(parent, GW_CHILD); control;
         control = GetWindow(control, GW_HWNDNEXT)) {
        const bool isPage = GetWindowLong(control, GWL_EXSTYLE) & WS_EX_CONTROLPARENT;
        if (isPage && CanTakeFocus(control))
            AddControls(control, controls);
        else
            controls.push_back(control);
    }
}

std::vector<HWND> GetControls(HWND dialog) {
    std::vector<HWND> controls;
    AddControls(dialog, controls);
    return controls;
}

// A control may consist of windows of its own, such as the text of a combo box.
int FindIndex(const std::vector<HWND>& controls, HWND window) {
    auto found = std::ranges::find_if(controls, [&](HWND control) {
        return control == window || (window && IsChild(control, window));
    });
    return found == controls.end() ? -1 : static_cast<int>(found - controls.begin());
}

LRESULT AskForKeys(HWND control, const MSG* message = nullptr) {
    return SendMessage(control, WM_GETDLGCODE, message ? message->wParam : 0,
                       reinterpret_cast<LPARAM>(message));
}

bool IsOption(HWND control) {
    return AskForKeys(control) & DLGC_RADIOBUTTON;
}

// Begins with a control that says so and ends before the next one.
struct Group {
    bool Has(int index) const { return index >= first && index < end; }

    int first = 0, end = 0;
};

Group FindGroup(const std::vector<HWND>& controls, int member) {
    auto begins = [&](int index) { return GetWindowLong(controls[index], GWL_STYLE) & WS_GROUP; };
    Group group{member, member + 1};
    while (group.first > 0 && !begins(group.first))
        --group.first;
    while (group.end < static_cast<int>(controls.size()) && !begins(group.end))
        ++group.end;
    return group;
}

// Where Tab comes into a group of options: at the one that is chosen, or else at the first.
int FindEntry(const std::vector<HWND>& controls, const Group& group) {
    int entry = -1;
    for (int i = group.end; i-- > group.first;)
        if (CanTakeFocus(controls[i]) && IsOption(controls[i])) {
            if (SendMessage(controls[i], BM_GETCHECK, 0, 0))
                return i;
            entry = i;
        }
    return entry;
}

// Where the person is, also when that control was disabled or hidden.
HWND GetPlace() {
    const HWND abandoned = CurrentQueue().GetInput()->abandoned;
    return abandoned ? abandoned : GetFocus();
}

void MoveFocus(HWND dialog, HWND control) {
    SendMessage(dialog, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(control), 1);
}

// Moves the focus from where the person is, if there is another control.
void LeadOn(HWND dialog, bool isBack) {
    const HWND next = GetNextDlgTabItem(dialog, GetPlace(), isBack);
    if (next != CurrentQueue().GetInput()->abandoned)
        MoveFocus(dialog, next);
}

// The arrows and letters choose among options. Tab only comes by.
void ChooseOption(HWND control) {
    if (GetFocus() == control && IsOption(control) && !SendMessage(control, BM_GETCHECK, 0, 0))
        SendMessage(control, BM_CLICK, 0, 0);
}

void SendCommand(HWND dialog, int id, HWND button) {
    if (button && !IsWindowEnabled(button))
        MessageBeep(0);
    else
        SendMessage(dialog, WM_COMMAND, id, reinterpret_cast<LPARAM>(button));
}

// A button with the focus comes before the default one. It may stand in a page of the dialog.
void PressReturn(HWND dialog) {
    const HWND focus = GetFocus();
    if (focus && IsChild(dialog, focus) &&
        AskForKeys(focus) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON))
        return SendCommand(GetParent(focus), GetDlgCtrlID(focus), focus);
    dialog = FindDefaultDialog(dialog);
    const auto id = static_cast<DWORD>(SendMessage(dialog, DM_GETDEFID, 0, 0));
    const int pressed = HIWORD(id) == DC_HASDEFID ? LOWORD(id) : IDOK;
    SendCommand(dialog, pressed, GetDlgItem(dialog, pressed));
}

char16_t LetterOf(HWND control) {
    char text[256];
    GetWindowText(control, text, sizeof text);
    const std::u16string label = Folded(text);
    for (size_t i = 0; i + 1 < label.size(); i++)
        if (label[i] == u'&') {
            if (label[i + 1] != u'&')
                return label[i + 1];
            i++;
        }
    return 0;
}

// A label's letter leads to the control after it, a button's presses it. A letter that several have
// only moves from one to the next.
bool PressLetter(HWND dialog, char16_t letter) {
    const std::vector<HWND> controls = GetControls(dialog);
    const int count = static_cast<int>(controls.size());
    const int start = FindIndex(controls, GetPlace());
    std::vector<HWND> found;
    for (int i = 1; i <= count; i++) {
        const HWND control = controls[(start + i) % count];
        const LRESULT keys = AskForKeys(control);
        const bool hasLabel =
            keys & (DLGC_STATIC | DLGC_BUTTON) &&
            !(GetWindowLong(control, GWL_STYLE) & SS_NOPREFIX && keys & DLGC_STATIC);
        if (CanTakeFocus(control) && hasLabel && LetterOf(control) == letter)
            found.push_back(control);
    }
    if (found.empty()) {
        const char16_t latin = GetLatinLetter(letter);
        return latin && PressLetter(dialog, latin);
    }
    const HWND control = found.front();
    const LRESULT keys = AskForKeys(control);
    if (keys & DLGC_STATIC) {
        MoveFocus(dialog, GetNextDlgTabItem(dialog, control, false));
        return true;
    }
    MoveFocus(dialog, control);
    if (keys & DLGC_RADIOBUTTON)
        ChooseOption(control);
    else if (found.size() == 1 && GetFocus() == control)  // it may have been taken back
        SendMessage(control, BM_CLICK, 0, 0);
    return true;
}

// Characters come in several messages, a byte in each.
bool TakeByte(HWND dialog, WPARAM byte) {
    thread_local CharacterBytes bytes;
    const std::u16string letter = Folded(bytes.Add(static_cast<char>(byte)));
    return !letter.empty() && PressLetter(dialog, letter.front());
}

bool PressKey(HWND dialog, const MSG& message) {
    const LRESULT wanted = AskForKeys(message.hwnd, &message);
    if (wanted & DLGC_WANTMESSAGE)
        return false;
    const bool isBack = GetKeyState(VK_SHIFT) < 0;
    switch (message.wParam) {
    case VK_TAB:
        if (wanted & DLGC_WANTTAB || GetKeyState(VK_CONTROL) < 0)
            return false;
        LeadOn(dialog, isBack);
        // Whoever has lost the focus may have disabled or hidden the next one.
        if (CurrentQueue().GetInput()->abandoned)
            LeadOn(dialog, isBack);
        return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN: {
        if (wanted & DLGC_WANTARROWS)
            return false;
        const bool isPrevious = message.wParam == VK_LEFT || message.wParam == VK_UP;
        const HWND next = GetNextDlgGroupItem(dialog, GetFocus(), isPrevious);
        if (next && next != GetFocus()) {
            MoveFocus(dialog, next);
            ChooseOption(next);
        }
        return true;
    }
    case VK_ESCAPE:
    case VK_CANCEL: return SendCommand(dialog, IDCANCEL, GetDlgItem(dialog, IDCANCEL)), true;
    case VK_RETURN: return PressReturn(dialog), true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

using namespace platform;

// Without a control the search begins before the first one, or behind the last.
HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous) {
    const std::vector<HWND> controls = GetControls(dialog);
    const int count = static_cast<int>(controls.size());
    int start = control ? FindIndex(controls, control) : -1;
    const Group left =
        start >= 0 && IsOption(controls[start]) ? FindGroup(controls, start) : Group{};
    if (start < 0 && previous)
        start = count;
    for (int i = 1; i <= count; i++) {
        const int index = ((previous ? start - i : start + i) % count + count) % count;
        if (!CanTakeFocus(controls[index]))
            continue;
        if (IsOption(controls[index])
                ? !left.Has(index) && index == FindEntry(controls, FindGroup(controls, index))
                : GetWindowLong(controls[index], GWL_STYLE) & WS_TABSTOP)
            return controls[index];
    }
    return control;
}

HWND GetNextDlgGroupItem(HWND dialog, HWND control, BOOL previous) {
    const std::vector<HWND> controls = GetControls(dialog);
    if (controls.empty())
        return control;
    const int start = std::max(FindIndex(controls, control), 0);
    const Group group = FindGroup(controls, start);
    const int length = group.end - group.first;
    for (int i = 1; i <= length; i++) {
        const int place = start - group.first + (previous ? -i : i);
        const HWND found = controls[group.first + (place % length + length) % length];
        if (CanTakeFocus(found) && !(AskForKeys(found) & DLGC_STATIC))
            return found;
    }
    return control;
}

BOOL IsDialogMessage(HWND dialog, MSG* message) {
    if (!IsWindow(dialog) || (message->hwnd != dialog && !IsChild(dialog, message->hwnd)))
        return FALSE;
    bool isTaken = false;
    // Keys without Alt come so while nothing has the focus.
    const bool isKey = message->message == WM_SYSKEYDOWN && GetKeyState(VK_MENU) >= 0;
    switch (isKey ? WM_KEYDOWN : message->message) {
    case WM_KEYDOWN: isTaken = PressKey(dialog, *message); break;
    case WM_CHAR:
        isTaken = !(AskForKeys(message->hwnd, message) & (DLGC_WANTCHARS | DLGC_WANTMESSAGE)) &&
                  message->wParam > ' ' && TakeByte(dialog, message->wParam);
        break;
    case WM_SYSCHAR:
        // Who types without Alt means a text, though nothing has the focus to take it.
        isTaken =
            GetKeyState(VK_MENU) < 0 && message->wParam > ' ' && TakeByte(dialog, message->wParam);
        break;
    default: break;
    }
    if (!isTaken) {
        TranslateMessage(message);
        DispatchMessage(message);
    }
    if (IsWindow(dialog))
        MarkDefaultButton(dialog);
    return TRUE;
}
