// The dialog in which people arrange a toolbar. The toolbar follows at once, and its parent is
// asked about each change.
#include <algorithm>
#include <string>
#include <vector>

#include "kernel/resources.h"
#include "res/texts.h"
#include "res/toolbar.h"
#include "toolbar.h"
#include "user/desktop/monitors.h"
#include "user/dialogs/systemdialog.h"

namespace platform {
namespace {

class ToolbarDialog final : public SystemDialog {
public:
    ToolbarDialog(HWND toolbar, HWND parent) : fToolbar(toolbar), fParent(parent) {}

private:
    struct Known {
        TBBUTTON info;
        std::string text;
    };

    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    void LeaveToolbarInSight() const;
    void ReadKnown();
    void ShowLists(int current);
    void Do(int command);
    void EnableButtons() const;

    LRESULT AskToolbar(UINT message, WPARAM wParam = 0, const void* data = nullptr) const {
        return SendMessage(fToolbar, message, wParam, reinterpret_cast<LPARAM>(data));
    }
    LRESULT AskParent(UINT code, int index) const {
        return AskAboutButton(fToolbar, fParent, code, index);
    }
    LRESULT AskList(int list, UINT message, WPARAM wParam = 0, const void* data = nullptr) const {
        return Ask(list, message, wParam, reinterpret_cast<LPARAM>(data));
    }
    int GetCount() const { return static_cast<int>(AskToolbar(TB_BUTTONCOUNT)); }
    int GetCurrent() const { return static_cast<int>(AskList(kCurrentButtons, LB_GETCURSEL)); }

    bool Insert(int index, const TBBUTTON& button) const;
    bool Remove(int index) const;
    void Move(int from, int to);
    void Add();

    const HWND fToolbar, fParent;
    std::vector<Known> fKnown;
};

// People want to see what they do: the dialog goes below the toolbar, or else above it.
void ToolbarDialog::LeaveToolbarInSight() const {
    constexpr int kGap = 12;
    RECT toolbar, dialog;
    GetWindowRect(fToolbar, &toolbar);
    GetWindowRect(fWindow, &dialog);
    const RECT screen = GetWorkAreaAt(toolbar);
    const int height = dialog.bottom - dialog.top;
    const int below = toolbar.bottom + kGap, above = toolbar.top - kGap - height;
    if (below + height <= screen.bottom || above >= screen.top)
        SetWindowPos(fWindow, nullptr, dialog.left, below + height <= screen.bottom ? below : above,
                     0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ToolbarDialog::ReadKnown() {
    fKnown.clear();
    // A parent that never says that there are no more has that many.
    constexpr int kMost = 1000;
    for (int i = 0; i < kMost; i++) {
        char text[128] = "";
        NMTOOLBAR record{};
        const int id = GetDlgCtrlID(fToolbar);
        record.hdr = {fToolbar, static_cast<UINT_PTR>(id), TBN_GETBUTTONINFO};
        record.iItem = i;
        record.pszText = text;
        record.cchText = sizeof text;
        if (!SendMessage(fParent, WM_NOTIFY, id, reinterpret_cast<LPARAM>(&record)))
            return;
        fKnown.push_back({record.tbButton, text});
    }
}

void ToolbarDialog::ShowLists(int current) {
    AskList(kAvailableButtons, LB_RESETCONTENT);
    AskList(kCurrentButtons, LB_RESETCONTENT);
    const std::string separator = SystemText(kSeparatorText);
    // What is on the toolbar isn't offered once more, but separators always are.
    AskList(kAvailableButtons, LB_ADDSTRING, 0, separator.c_str());
    for (size_t i = 0; i < fKnown.size(); i++) {
        const auto& [info, text] = fKnown[i];
        if (info.fsStyle & TBSTYLE_SEP || AskToolbar(TB_COMMANDTOINDEX, info.idCommand) >= 0)
            continue;
        const LRESULT item = AskList(kAvailableButtons, LB_ADDSTRING, 0, text.c_str());
        AskList(kAvailableButtons, LB_SETITEMDATA, item, reinterpret_cast<void*>(i + 1));
    }
    for (int i = 0; i < GetCount(); i++) {
        TBBUTTON button{};
        AskToolbar(TB_GETBUTTON, i, &button);
        auto known = std::ranges::find(fKnown, button.idCommand,
                                       [](const Known& each) { return each.info.idCommand; });
        AskList(kCurrentButtons, LB_ADDSTRING, 0,
                button.fsStyle & TBSTYLE_SEP ? separator.c_str()
                : known != fKnown.end()      ? known->text.c_str()
                                             : "");
    }
    AskList(kCurrentButtons, LB_SETCURSEL, std::min(current, GetCount() - 1));
    EnableButtons();
}

void ToolbarDialog::EnableButtons() const {
    const int current = GetCurrent(), count = GetCount();
    const std::pair<int, bool> buttons[] = {
        {kAddButton, AskList(kAvailableButtons, LB_GETCURSEL) >= 0},
        {kRemoveButton, current >= 0},
        {kMoveButtonUp, current > 0},
        {kMoveButtonDown, current >= 0 && current < count - 1}};
    for (auto [button, isUsable] : buttons) {
        const HWND window = GetPart(button);
        // Nobody can press on with the keys on what is disabled.
        if (!isUsable && GetFocus() == window)
            SetFocus(GetPart(kCurrentButtons));
        EnableWindow(window, isUsable);
    }
}

bool ToolbarDialog::Insert(int index, const TBBUTTON& button) const {
    return AskParent(TBN_QUERYINSERT, index) && AskToolbar(TB_INSERTBUTTON, index, &button);
}

bool ToolbarDialog::Remove(int index) const {
    return AskParent(TBN_QUERYDELETE, index) && AskToolbar(TB_DELETEBUTTON, index);
}

void ToolbarDialog::Add() {
    const LRESULT chosen = AskList(kAvailableButtons, LB_GETCURSEL);
    if (chosen < 0)
        return;
    const auto known = static_cast<size_t>(AskList(kAvailableButtons, LB_GETITEMDATA, chosen));
    TBBUTTON button{};
    button.fsStyle = TBSTYLE_SEP;
    if (known && known <= fKnown.size())
        button = fKnown[known - 1].info;
    const int place = GetCurrent() < 0 ? GetCount() : GetCurrent();
    if (!Insert(place, button))
        return;
    AskParent(TBN_TOOLBARCHANGE, place);
    ShowLists(place + 1);
    AskList(kAvailableButtons, LB_SETCURSEL,
            std::min(chosen, AskList(kAvailableButtons, LB_GETCOUNT) - 1));
    EnableButtons();
}

void ToolbarDialog::Move(int from, int to) {
    TBBUTTON button{};
    if (to < 0 || to >= GetCount() || !AskToolbar(TB_GETBUTTON, from, &button) ||
        !AskParent(TBN_QUERYINSERT, to) || !Remove(from))
        return;
    AskToolbar(TB_INSERTBUTTON, to, &button);
    AskParent(TBN_TOOLBARCHANGE, to);
    ShowLists(to);
}

void ToolbarDialog::Do(int command) {
    const int current = GetCurrent();
    switch (command) {
    case kAddButton: return Add();
    case kRemoveButton:
        if (current < 0 || !Remove(current))
            return;
        AskParent(TBN_TOOLBARCHANGE, current);
        return ShowLists(current);
    case kMoveButtonUp: return Move(current, current - 1);
    case kMoveButtonDown: return Move(current, current + 1);
    case kResetToolbar:
        AskParent(TBN_RESET, -1);
        ReadKnown();
        return ShowLists(0);
    case IDOK: return End(0);
    default: return;
    }
}

void ToolbarDialog::Begin() {
    LeaveToolbarInSight();
    ReadKnown();
    ShowLists(0);
}

INT_PTR ToolbarDialog::Handle(UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND)
        return FALSE;
    // A handler may have taken the toolbar away.
    if (!IsWindow(fToolbar)) {
        End(0);
        return TRUE;
    }
    const int id = LOWORD(wParam), code = HIWORD(wParam);
    const bool isList = id == kAvailableButtons || id == kCurrentButtons;
    if (isList && code == LBN_SELCHANGE)
        EnableButtons();
    else if (isList && code == LBN_DBLCLK)
        Do(id == kAvailableButtons ? kAddButton : kRemoveButton);
    else if (!isList)
        Do(id);
    return TRUE;
}

}  // namespace

void CustomizeToolbar(HWND toolbar, HWND parent) {
    AskAboutButton(toolbar, parent, TBN_BEGINADJUST, -1);
    if (!IsWindow(toolbar))
        return;
    ToolbarDialog(toolbar, parent)
        .Run({LoadSystemTemplate("CustomizeToolbar", kCustomizeToolbarText), nullptr, toolbar});
    AskAboutButton(toolbar, parent, TBN_ENDADJUST, -1);
}

}  // namespace platform
