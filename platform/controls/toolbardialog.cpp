// The dialog in which a person chooses the buttons of a toolbar. The program tells which ones there
// are, and may refuse whatever the person wants to do.
#include <algorithm>

#include "controls/toolbar.h"
#include "controls/toolbarids.h"
#include "kernel/resources.h"

namespace platform {
namespace {

// Lets a person move buttons between a list of those available and a list of those on the toolbar.
// Run shows the dialog, and Begin asks the program for its buttons and fills the lists. Each
// command then goes through Do, which changes the toolbar at once, tells the program and calls
// Show to build both lists anew. UpdateActions asks the program what it allows and enables the
// buttons accordingly. The positions in the lists are used directly as indices into fAvailable and
// the toolbar, so they have to stay in step.
class ToolbarDialog {
public:
    explicit ToolbarDialog(Toolbar& toolbar) : fToolbar(toolbar) {}
    void Run();

private:
    struct Choice {
        TBBUTTON button;
        std::string text;
    };

    static INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
    void Begin(HWND dialog);
    void Do(int command);
    void Draw(const DRAWITEMSTRUCT& item) const;

    void AskForButtons();
    void Show(int selected);
    void UpdateActions() const;
    int GetSelected(int list) const {
        return static_cast<int>(SendDlgItemMessage(fDialog, list, LB_GETCURSEL, 0, 0));
    }
    // Where a new button goes: behind the selected one.
    int GetTarget() const {
        const int selected = GetSelected(kChosen);
        return selected < 0 ? fToolbar.GetCount() : selected + 1;
    }
    const std::string& GetText(const TBBUTTON& button) const;

    Toolbar& fToolbar;
    HWND fDialog = nullptr;
    std::vector<Choice> fKnown;      // the separator first, which there is no end of
    std::vector<Choice> fAvailable;  // the same without those on the toolbar
};

bool IsGap(const TBBUTTON& button) {
    return button.fsStyle & TBSTYLE_SEP;
}

void ToolbarDialog::Run() {
    fToolbar.Tell(TBN_BEGINADJUST, Toolbar::kNone);
    const Resource* pattern =
        GetSystemResources().Find(ResourceName(RT_DIALOG), ResourceName("ToolbarButtons"));
    // The program has just been told and may have destroyed the toolbar. The dialog is modal, so
    // the pointer to this object stays valid for as long as Handle can use it.
    if (IsWindow(fToolbar.window))
        DialogBoxIndirectParam(nullptr, reinterpret_cast<const DLGTEMPLATE*>(pattern->data.data()),
                               fToolbar.window, Handle, reinterpret_cast<LPARAM>(this));
    fToolbar.dialog = nullptr;
    fToolbar.Tell(TBN_ENDADJUST, Toolbar::kNone);
}

// --- What there is to choose from ---

void ToolbarDialog::AskForButtons() {
    constexpr int kLongest = 256;
    TBBUTTON gap{};
    gap.fsStyle = TBSTYLE_SEP;
    gap.fsState = TBSTATE_ENABLED;
    fKnown = {{gap, "Separator"}};
    for (int i = 0;; i++) {
        char text[kLongest] = "";
        NMTOOLBAR record{};
        record.pszText = text;
        record.cchText = kLongest;
        if (!fToolbar.Tell(TBN_GETBUTTONINFO, i, record))
            return;
        // Separators from the program are left out, since the first entry stands for all of them.
        // The text is read through pszText, as the program may have pointed it at a buffer of its
        // own.
        if (!IsGap(record.tbButton))
            fKnown.push_back({record.tbButton, record.pszText});
    }
}

// Any separator matches the first entry, whatever its command. The empty text is static so that
// the reference outlives the call.
const std::string& ToolbarDialog::GetText(const TBBUTTON& button) const {
    static const std::string none;
    const auto found = std::ranges::find_if(fKnown, [&](const Choice& choice) {
        return IsGap(button) ? IsGap(choice.button) : choice.button.idCommand == button.idCommand;
    });
    return found == fKnown.end() ? none : found->text;
}

void ToolbarDialog::Show(int selected) {
    auto send = [&](int list, UINT message, WPARAM wParam, const char* text = nullptr) {
        SendDlgItemMessage(fDialog, list, message, wParam, reinterpret_cast<LPARAM>(text));
    };
    // Read before the lists are emptied, which would lose the selection. Without one, the first
    // entry is taken.
    const int before = std::max(GetSelected(kAvailable), 0);
    fAvailable.clear();
    for (int list : {kAvailable, kChosen})
        send(list, LB_RESETCONTENT, 0);
    for (const Choice& choice : fKnown) {
        if (!IsGap(choice.button) && fToolbar.Find(choice.button.idCommand) != Toolbar::kNone)
            continue;
        fAvailable.push_back(choice);
        send(kAvailable, LB_ADDSTRING, 0, choice.text.c_str());
    }
    for (int i = 0; i < fToolbar.GetCount(); i++)
        send(kChosen, LB_ADDSTRING, 0, GetText(fToolbar.Get(i)).c_str());
    // The separator is always available, so the size is at least 1 and the subtraction can't wrap
    // round. If entry 4 was selected and only 4 are left, 3 is selected.
    send(kAvailable, LB_SETCURSEL, std::min<size_t>(before, fAvailable.size() - 1));
    // After the last button is removed, the one before it gets selected; with an empty toolbar
    // this is -1, which selects nothing.
    send(kChosen, LB_SETCURSEL, std::min(selected, fToolbar.GetCount() - 1));
    // Setting a selection by message brings no LBN_SELCHANGE, so this has to be called here.
    UpdateActions();
}

void ToolbarDialog::UpdateActions() const {
    const int chosen = GetSelected(kChosen);
    const bool mayLeave = chosen >= 0 && fToolbar.Tell(TBN_QUERYDELETE, chosen);
    auto enable = [&](int button, bool on) { EnableWindow(GetDlgItem(fDialog, button), on); };
    enable(kAdd, GetSelected(kAvailable) >= 0 && fToolbar.Tell(TBN_QUERYINSERT, GetTarget()));
    enable(kRemove, mayLeave);
    enable(kMoveUp, mayLeave && chosen > 0 && fToolbar.Tell(TBN_QUERYINSERT, chosen - 1));
    // The position is counted with the button still in its place: moving 3 behind 4 asks about 5,
    // which is 3 + 2.
    enable(kMoveDown, mayLeave && chosen + 1 < fToolbar.GetCount() &&
                          fToolbar.Tell(TBN_QUERYINSERT, chosen + 2));
    // A button that was just disabled can't keep the focus, or the keyboard would have no effect.
    if (!IsWindowEnabled(GetFocus()))
        SetFocus(GetDlgItem(fDialog, kChosen));
}

// --- What the person does ---

void ToolbarDialog::Do(int command) {
    const int selected = GetSelected(kChosen);
    // The position to select afterwards. After a removal it is unchanged and so means the button
    // that moved up into the gap.
    int now = selected;
    switch (command) {
    case kAdd: {
        TBBUTTON button = fAvailable[GetSelected(kAvailable)].button;
        // The program may describe a button as hidden, but one that is added should be seen.
        button.fsState &= ~TBSTATE_HIDDEN;
        now = GetTarget();
        fToolbar.Insert(now, button);
        break;
    }
    case kRemove: fToolbar.Delete(selected); break;
    case kMoveUp:
    case kMoveDown:
        now += command == kMoveUp ? -1 : 1;
        fToolbar.Move(selected, now);
        break;
    case kReset:
        // The program restores its buttons first. Then the choices are asked for again, and both
        // lists are built from the result.
        fToolbar.Tell(TBN_RESET, Toolbar::kNone);
        AskForButtons();
        return Show(0);
    default: return;
    }
    fToolbar.Tell(TBN_TOOLBARCHANGE, now);
    Show(now);
}

void ToolbarDialog::Draw(const DRAWITEMSTRUCT& item) const {
    constexpr int kMargin = 4;
    const bool isChosen = item.CtlID == kChosen;
    const auto index = static_cast<int>(item.itemID);
    look::Fill(item.hDC, item.rcItem, GetSysColor(COLOR_WINDOW));
    // An empty list can ask for item -1 to be drawn. As an unsigned number that is beyond any
    // size, so only the background is painted.
    if (isChosen ? !fToolbar.Has(index) : item.itemID >= fAvailable.size())
        return;
    const TBBUTTON& button = isChosen ? fToolbar.Get(index) : fAvailable[index].button;
    const SIZE size = fToolbar.GetImageSize();
    RECT text = item.rcItem;
    if (!IsGap(button))
        fToolbar.DrawPicture(item.hDC, button, text.left + kMargin,
                             (text.top + text.bottom - size.cy) / 2, false);
    // The picture's column is left free for separators too, so that all texts line up. With
    // pictures 16 wide the selection starts 24 from the left and the text 28.
    text.left += size.cx + 2 * kMargin;
    const bool hasFocus = GetFocus() == item.hwndItem;
    const bool isSelected = item.itemState & ODS_SELECTED;
    if (isSelected)
        look::Fill(item.hDC, text, hasFocus ? GetSysColor(COLOR_HIGHLIGHT) : look::kQuiet);
    SetTextColor(item.hDC,
                 GetSysColor(isSelected && hasFocus ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    text.left += kMargin;
    look::DrawLabel(item.hDC, GetText(button).c_str(), text,
                    DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX, 0);
}

void ToolbarDialog::Begin(HWND dialog) {
    constexpr int kRow = 18, kRoom = 4;
    // Has to be set before Show, which reaches the lists through fDialog.
    fDialog = fToolbar.dialog = dialog;
    for (int list : {kAvailable, kChosen})
        SendDlgItemMessage(dialog, list, LB_SETITEMHEIGHT, 0,
                           std::max<LPARAM>(kRow, fToolbar.GetImageSize().cy + kRoom));
    AskForButtons();
    Show(0);
}

INT_PTR ToolbarDialog::Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG)
        SetWindowLong(dialog, DWL_USER, lParam);
    // Some messages come before WM_INITDIALOG has stored the pointer, and those are left to the
    // default handling.
    auto* self = reinterpret_cast<ToolbarDialog*>(GetWindowLong(dialog, DWL_USER));
    if (!self)
        return FALSE;
    switch (message) {
    case WM_INITDIALOG: self->Begin(dialog); break;
    case WM_DRAWITEM: self->Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); break;
    case WM_COMMAND: {
        const int control = LOWORD(wParam), code = HIWORD(wParam);
        const bool isList = control == kAvailable || control == kChosen;
        if (control == IDCANCEL)
            EndDialog(dialog, 0);
        else if (!isList)
            self->Do(control);
        else if (code == LBN_SELCHANGE)
            self->UpdateActions();
        else if (const int action = control == kChosen ? kRemove : kAdd;
                 code == LBN_DBLCLK && IsWindowEnabled(GetDlgItem(dialog, action)))
            self->Do(action);
        break;
    }
    default: return FALSE;
    }
    return TRUE;
}

}  // namespace

void CustomizeToolbar(Toolbar& toolbar) {
    // Begin sets the dialog and Run clears it, so a request while it is open does nothing.
    if (!toolbar.dialog)
        ToolbarDialog(toolbar).Run();
}

}  // namespace platform
