// The dialogs for links. They know nothing of a link but its number, and what the document answers.
#include <algorithm>

#include "commctrl.h"
#include "dialogs/objectdialog.h"
#include "kernel/resources.h"
#include "res/objectdialogs.h"
#include "res/texts.h"
#include "user/dialogs/modal.h"
#include "winbase.h"
#include "winctl.h"

namespace platform {
namespace {

// The defaults stand for whatever the container doesn't fill in: such a link counts as unavailable
// and updated on request.
struct Link {
    std::string source, type;
    ULONG fileLength = 0;  // of the part of the source that names a file
    BOOL isAvailable = FALSE;
    BOOL isSelected = FALSE;
    DWORD options = OLEUPDATE_ONCALL;
};

// The container's results aren't checked; null texts become empty ones. The texts it hands out
// belong to the caller, so they are copied and then freed, and CoTaskMemFree accepts null.
Link Describe(IOleUILinkContainer& links, DWORD number) {
    Link link;
    char *source = nullptr, *type = nullptr, *shortType = nullptr;
    links.GetLinkSource(number, &source, &link.fileLength, &type, &shortType, &link.isAvailable,
                        &link.isSelected);
    links.GetLinkUpdateOptions(number, &link.options);
    link.source = source ? source : "";
    link.type = type ? type : "";
    for (char* text : {source, type, shortType})
        CoTaskMemFree(text);
    return link;
}

// Works on the container directly: a button changes the selected links at once, and the list is
// then read anew. Nothing is left to be applied when the dialog ends.
class LinksDialog final : public ObjectDialog {
public:
    explicit LinksDialog(OLEUIEDITLINKS& structure)
        : ObjectDialog(structure), fLinks(*structure.lpOleUILinkContainer) {}

    void Run() {
        CommonDialog::Run("EditLinksDialog", kLinksText);
        if (fToOpen)  // its window can't be used before
            fLinks.OpenLinkSource(fToOpen);
    }

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    std::vector<DWORD> GetSelected() const;
    void AddRow(int row, const Link& link, bool isSelected);
    void ShowLinks(const std::vector<DWORD>& selected);
    void ShowChoice() const;
    void ChangeSource(DWORD link);

    IOleUILinkContainer& fLinks;
    // The number of the link in each row, by row. Numbers stay usable when the rows are rebuilt,
    // so selections are passed around as numbers.
    std::vector<DWORD> fRows;
    // 0 means none, since GetNextLink uses 0 for the start and the end of its walk.
    DWORD fToOpen = 0;
};

void LinksDialog::Begin() {
    ObjectDialog::Begin();
    constexpr std::pair<UINT, int> kColumns[] = {
        {kPasteSourceText, 200}, {kTypeColumnText, 100}, {kUpdateLinksText, 78}};
    for (int i = 0; auto [title, width] : kColumns) {
        std::string text = SystemText(title);
        LVCOLUMN column = {.mask = LVCF_TEXT | LVCF_WIDTH, .cx = width, .pszText = text.data()};
        Ask(kLinkList, LVM_INSERTCOLUMN, i++, reinterpret_cast<LPARAM>(&column));
    }
    // The first selection comes from the container; later ones are taken from the list before it
    // is refilled.
    std::vector<DWORD> selected;
    for (DWORD link = fLinks.GetNextLink(0); link; link = fLinks.GetNextLink(link))
        if (Describe(fLinks, link).isSelected)
            selected.push_back(link);
    ShowLinks(selected);
}

std::vector<DWORD> LinksDialog::GetSelected() const {
    std::vector<DWORD> selected;
    for (size_t row = 0; row < fRows.size(); ++row)
        if (Ask(kLinkList, LVM_GETITEMSTATE, row, LVIS_SELECTED))
            selected.push_back(fRows[row]);
    return selected;
}

void LinksDialog::AddRow(int row, const Link& link, bool isSelected) {
    std::string texts[] = {link.source, link.type,
                           SystemText(!link.isAvailable                  ? kUnavailableText
                                      : link.options == OLEUPDATE_ALWAYS ? kAutomaticText
                                                                         : kWhenToldToText)};
    LVITEM item = {.mask = LVIF_TEXT | LVIF_STATE,
                   .iItem = row,
                   .state = isSelected ? LVIS_SELECTED : 0,
                   .stateMask = LVIS_SELECTED};
    // The first round inserts the row with its state and the text of column 0. After it the mask
    // drops the state and the message becomes LVM_SETITEM, which fills columns 1 and 2 of the same
    // row.
    for (UINT message = LVM_INSERTITEM; std::string & text : texts) {
        item.pszText = text.data();
        Ask(kLinkList, message, 0, reinterpret_cast<LPARAM>(&item));
        item.mask = LVIF_TEXT;
        ++item.iSubItem;
        message = LVM_SETITEM;
    }
}

// Links may have changed or gone after an action, so each is asked for again. A number in the
// selection that the container no longer lists matches no row.
void LinksDialog::ShowLinks(const std::vector<DWORD>& selected) {
    // Emptied before the list is, so that GetSelected asks for no rows if a notification comes in
    // between.
    fRows.clear();
    Ask(kLinkList, LVM_DELETEALLITEMS);
    for (DWORD link = fLinks.GetNextLink(0); link; link = fLinks.GetNextLink(link)) {
        fRows.push_back(link);
        AddRow(static_cast<int>(fRows.size()) - 1, Describe(fLinks, link),
               std::ranges::find(selected, link) != selected.end());
    }
    // Needed even if no row is left to report a change, since the buttons must then be disabled.
    ShowChoice();
}

void LinksDialog::ShowChoice() const {
    const std::vector<DWORD> selected = GetSelected();
    for (const int part : {kUpdateAlways, kUpdateOnCall, kUpdateNow, kBreakLink})
        EnableWindow(GetPart(part), !selected.empty());
    for (const int part : {kOpenSource, kChangeSource})
        EnableWindow(GetPart(part), selected.size() == 1);
    // With a mixed selection both become true and neither button is checked: two automatic links
    // and one on request leave the person to decide. The same holds when nothing is selected.
    bool isAlways = false, isOnCall = false;
    for (const DWORD link : selected)
        (Describe(fLinks, link).options == OLEUPDATE_ALWAYS ? isAlways : isOnCall) = true;
    Ask(kUpdateAlways, BM_SETCHECK, isAlways && !isOnCall);
    Ask(kUpdateOnCall, BM_SETCHECK, isOnCall && !isAlways);
}

// An item within the file is looked for in the new one as well.
void LinksDialog::ChangeSource(DWORD link) {
    // The names are bound by position and must follow the order of Link's members.
    const auto [source, type, length, isAvailable, isSelected, options] = Describe(fLinks, link);
    // For "C:\a.xls!Sheet1" with a length of 8, the file is "C:\a.xls" and the item "!Sheet1".
    // Where the length covers the whole source, there is no item.
    const std::string item = length < source.size() ? source.substr(length) : "";
    char file[1024] = "";
    // Copies at most 1023 characters into a zeroed buffer, which keeps the end mark. The present
    // file is thus what the dialog proposes.
    source.copy(file, std::min<size_t>(length, sizeof file - 1));
    OPENFILENAME dialog{};
    dialog.lStructSize = sizeof dialog;
    dialog.hwndOwner = fWindow;
    dialog.lpstrFile = file;
    dialog.nMaxFile = sizeof file;
    const std::string title = SystemText(kChooseSourceText);
    dialog.lpstrTitle = title.c_str();
    dialog.Flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY | OFN_NOCHANGEDIR;
    if (!GetOpenFileName(&dialog))
        return;
    std::string name = file + item;
    // The container needs to know where the file ends: "D:\b.xls!Sheet1" has 15 characters, less 7
    // for the item, which leaves 8.
    const auto newLength = static_cast<ULONG>(name.size() - item.size());
    ULONG understood = 0;
    // The last argument asks the container to check the new source. If it fails, the person is
    // told the whole name, item included.
    if (FAILED(fLinks.SetLinkSource(link, name.data(), newLength, &understood, TRUE)))
        Refuse(kLinkList, SystemText(kNoSourceText, {name}));
}

INT_PTR LinksDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    // Not answered here: the message goes on to the next test, which returns false for it.
    if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(lParam)->code == LVN_ITEMCHANGED)
        ShowChoice();
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED)
        return false;
    // Taken before the actions, because the refill below needs it to select the same links again.
    const std::vector<DWORD> selected = GetSelected();
    for (const DWORD link : selected)
        switch (LOWORD(wParam)) {
        case kUpdateAlways: fLinks.SetLinkUpdateOptions(link, OLEUPDATE_ALWAYS); break;
        case kUpdateOnCall: fLinks.SetLinkUpdateOptions(link, OLEUPDATE_ONCALL); break;
        // TRUE lets the container show its own message about a failure, as the person asked for
        // this update.
        case kUpdateNow: fLinks.UpdateLink(link, TRUE, FALSE); break;
        case kChangeSource: ChangeSource(link); break;
        case kBreakLink: fLinks.CancelLink(link); break;
        case kOpenSource:
            // Only noted here; Run opens the source once the dialog has ended. The early return
            // skips the refill of a list that is about to go.
            fToOpen = link;
            End(true);
            return true;
        default: return false;
        }
    ShowLinks(selected);
    return true;
}

// Shown only where it takes long enough to be read.
class UpdateDialog final : public CommonDialog {
public:
    UpdateDialog(HWND owner, const char* title, int count)
        : CommonDialog({.owner = owner}), fTitle(title), fCount(count) {}
    ~UpdateDialog() override { Close(); }

    bool IsStopped() const { return fIsStopped; }

    // Called after each updated link. It opens the dialog once half a second has passed since the
    // start, so three links of 100 ms each never show it.
    void Step() {
        constexpr DWORD kPatience = 500;
        ++fDone;
        // The unsigned difference stays right when the tick count wraps: from 0xFFFFFF00 to
        // 0x00000100 it is 512, which is over the limit. A dialog that was stopped isn't opened
        // again.
        if (!fWindow && !fIsStopped && GetTickCount() - fStart > kPatience) {
            Open("UpdateLinksDialog", kUpdatingLinksText);
            // EnableWindow tells whether the window was disabled before. An owner that the program
            // had already disabled is therefore not enabled by Close.
            fWasEnabled = !EnableWindow(fProgram.owner, FALSE);
        }
        if (fWindow)
            Ask(kUpdateProgress, PBM_SETPOS, fDone);
        // The updates run on this thread without a modal loop, so waiting messages are handled
        // between them; otherwise the dialog would neither paint nor react. A message may end the
        // dialog, hence the test of fWindow in every round.
        for (MSG message; fWindow && PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);)
            if (!IsDialogMessage(fWindow, &message)) {
                TranslateMessage(&message);
                DispatchMessage(&message);
            }
    }

private:
    void Begin() override {
        if (fTitle)
            SetWindowText(fWindow, fTitle);
        // Both ends of the range share one value of 16 bits each, so the count must not exceed
        // 65535.
        Ask(kUpdateProgress, PBM_SETRANGE, 0, MAKELONG(0, fCount));
    }
    INT_PTR Handle(UINT, WPARAM, LPARAM) override { return false; }
    // A null window ends the loop in Step and keeps Close from ending the dialog twice. The other
    // flag stops the walk over the links and keeps Step from opening the dialog anew.
    void Forget() override {
        fWindow = nullptr;
        fIsStopped = true;
    }

    // The owner first, so that the person goes on working with that.
    void Close() {
        if (fWasEnabled)
            EnableWindow(fProgram.owner, TRUE);
        if (fWindow)
            End(true);
    }

    const char* const fTitle;
    const int fCount;
    // The patience in Step is counted from construction, not from the first link.
    const DWORD fStart = GetTickCount();
    int fDone = 0;
    bool fWasEnabled = false;
    bool fIsStopped = false;
};

class BrokenLinksDialog final : public ObjectDialog {
public:
    explicit BrokenLinksDialog(const OLEUIDIALOG& structure) : ObjectDialog(structure) {}

    int Run() {
        CommonDialog::Run("BrokenLinksDialog", kLinksText);
        return fAnswer;
    }

private:
    // Whichever command comes ends the dialog, and its id becomes the answer.
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM) override {
        if (message != WM_COMMAND)
            return false;
        fAnswer = LOWORD(wParam);
        End(true);
        return true;
    }

    // Stays the answer if the dialog can't be shown or ends without a command.
    int fAnswer = IDCANCEL;
};

}  // namespace
}  // namespace platform

using namespace platform;

// The changes have reached the container by the time the dialog ends, so there is no cancelled
// outcome to report.
UINT OleUIEditLinks(OLEUIEDITLINKS* links) {
    LinksDialog(*links).Run();
    return OLEUI_OK;
}

BOOL OleUIUpdateLinks(IOleUILinkContainer* links, HWND owner, const char* caption, int count) {
    UpdateDialog progress(owner, caption, count);
    BOOL areUpdated = TRUE;
    for (DWORD link = links->GetNextLink(0); link && !progress.IsStopped();
         link = links->GetNextLink(link)) {
        DWORD options = 0;
        // Links updated on request are passed over, as are those whose options can't be read;
        // neither counts as a failure.
        if (FAILED(links->GetLinkUpdateOptions(link, &options)) || options != OLEUPDATE_ALWAYS)
            continue;
        // One failure makes the result FALSE for good, but the links after it are still tried. The
        // container is asked to stay quiet about errors here.
        areUpdated &= SUCCEEDED(links->UpdateLink(link, FALSE, FALSE));
        progress.Step();
    }
    return areUpdated;
}

int OleUIPromptUser(int, HWND owner, const char* caption) {
    // Without someone to answer, the question counts as cancelled instead of blocking the program.
    if (!CanAnswerDialogs())
        return IDCANCEL;
    // The temporary structure lives until the end of this statement, so the dialog has to run
    // within it.
    return BrokenLinksDialog(OLEUIDIALOG{.hWndOwner = owner, .lpszCaption = caption}).Run();
}
