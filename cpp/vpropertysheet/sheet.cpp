/*
 * Runs a property sheet on top of the system's PropertySheet call and turns its notifications into
 * events. MakeWindow adopts the listed pages, has system pages made for them and opens the sheet;
 * a modal sheet stays inside that call until it is closed. The window becomes known when the first
 * page is initialised, or after the call if that hasn't happened. Notifications reach
 * ProcessNotify with the page in fNotified, and fIndex is compared with fCurrentPage to find the
 * page that speaks for the sheet. Event handlers may delete the sheet, so a Guard is tested before
 * members are used again.
 */
#include <algorithm>
#include <utility>

#include "prsht.h"
#include "vapplication.h"
#include "vcolor.h"
#include "vdebug.h"
#include "vform/center.h"
#include "vicon.h"
#include "vmessage.h"
#include "vpropertysheet/page.h"
#include "vthread.h"
#include "vwindow/dispatch.h"
#include "winuser.h"

// A negative pageCount gives a sheet without pages. Each page learns of the sheet through List, so
// that its destructor can call Forget.
VModelessPropertySheet::VModelessPropertySheet(bool hasHelp, VIcon* icon, const char* caption,
                                               bool hasPropertiesTitle, int startPage,
                                               const VPropertySheetInfo* pages, int pageCount)
    : fCurrentPage(startPage), fStartPage(startPage), fPages(pages, pages + std::max(pageCount, 0)),
      fHasHelp(hasHelp), fHasPropertiesTitle(hasPropertiesTitle), fIcon(icon), fCaption(caption) {
    SetBackColor(VColorValue::DialogBackground);
    SetForeColor(VColorValue::WindowText);
    for (const VPropertySheetInfo& page : fPages)
        List(page);
    // Before the pages, which would take the keys for themselves.
    constexpr unsigned long kEarly = 32;
    VCurrentThread::InstallFilter(this, &VModelessPropertySheet::KeyFilter, nullptr, kEarly);
}

VModelessPropertySheet::~VModelessPropertySheet() {
    VCurrentThread::RemoveFilter(this, &VModelessPropertySheet::KeyFilter);
    RemoveOwnEventHandlers();
    Destroy();
    // The window goes first, while its pages still exist. Each page is then unlisted before it is
    // released; the destructor of an owned page would otherwise call Forget on a sheet whose list
    // is already empty.
    for (VPropertySheetInfo& page : std::exchange(fPages, {})) {
        Unlist(page);
        Release(page);
    }
}

VStyle VModelessPropertySheet::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE;
}

const char* VModelessPropertySheet::InitializeClass() {
    InitializeCommonControls();
    return "VCLASS_PROPERTYSHEET";
}

// The class decides, not a flag: VPropertySheet and what derives from it, such as VWizard, run
// modal.
bool VModelessPropertySheet::IsModal() const {
    return IsDerivedFrom(VPropertySheet::ClassID());
}

// Tab leads through the pages and the sheet's own buttons, and Ctrl+Tab to the next page.
bool VModelessPropertySheet::KeyFilter(VMessageFilterData* message) {
    const bool isKey = message->message >= WM_KEYFIRST && message->message <= WM_KEYLAST;
    // Keys are left alone while a window has the mouse capture, and when they are meant for a
    // window outside this sheet.
    if (!isKey || !GetHandle() || ::GetCapture() || !::IsChild(GetHandle(), message->window))
        return false;
    MSG offered = message->GetMSG();
    // PSM_ISDIALOGMESSAGE handles the key as well as testing it, so true means that it must not be
    // dispatched again.
    return SendMessage(PSM_ISDIALOGMESSAGE, 0, &offered);
}

// --- Its window ---

bool VModelessPropertySheet::CloneWindow(VStyle, VStyle, void*) {
    return false;
}

// Called by PageProcedure for the first page that is initialised, or by MakeWindow when no page
// has done it. CreateEvent handlers run only once the handle is attached.
void VModelessPropertySheet::AttachToSheet(HWND handle) {
    const Guard self(*this);
    if (!AttachToWindow(handle, true, true))
        return;
    VCreateEventData created;
    CallEventHandler(CreateEvent, this, &created);
}

bool VModelessPropertySheet::MakeWindow(VWindow* parent, unsigned int, const char*, const char*,
                                        const VRect&, VStyle, VStyle, void*) {
    const auto isTaken = [](const VPropertySheetInfo& each) {
        return each.page && each.page->IsTaken();
    };
    // A page can be in one open sheet at a time. This is tested before anything changes, so a
    // refusal leaves the parent, the current page and the pages as they were.
    if (GetHandle() || std::ranges::any_of(fPages, isTaken)) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    SetParent(parent);
    fCurrentPage = fStartPage;
    // Adopting comes before the window is made: PageProcedure needs fSheet to attach the sheet,
    // and ProcessNotify needs fIndex to tell which page is current.
    for (int i = 0; i < GetCount(); ++i)
        Adopt(i);
    std::vector<HPROPSHEETPAGE> pages;
    if (!VPropertySheetItem::Description::Create(fPages, pages)) {
        VError::SetLastError(VError::kWindowNotCreated);
        return false;
    }
    PROPSHEETHEADER header{};
    header.dwSize = sizeof header;
    // PSH_MODELESS makes PropertySheet return the window at once; without it the call runs its own
    // message loop until the sheet closes.
    header.dwFlags = (fHasHelp ? PSH_HASHELP : 0) | (fIcon ? PSH_USEHICON : 0) |
                     (IsModal() ? 0 : PSH_MODELESS) | (fHasPropertiesTitle ? PSH_PROPTITLE : 0) |
                     (IsWizard() ? PSH_WIZARD : 0);
    header.hwndParent = parent ? parent->GetHandle() : nullptr;
    header.hInstance = VApplication::GetExecutableModule().GetHandle();
    header.hIcon = fIcon ? fIcon->GetHandle() : nullptr;
    header.pszCaption = fCaption.GetAnsiText();
    header.nPages = static_cast<UINT>(pages.size());
    header.nStartPage = fCurrentPage;
    header.phpage = pages.data();

    const Guard self(*this);
    const INT_PTR answer = ::PropertySheet(&header);
    // Handlers have run inside the call, so no member may be touched before this test.
    if (!self)
        return false;
    fReturnValue = answer;
    // For a modal sheet, positive means that changes were saved; zero for a cancelled sheet and -1
    // for a failure both give false.
    if (IsModal())
        return answer > 0;
    if (!answer || answer == -1) {
        VError::SetLastError(VError::kWindowNotCreated);
        return false;
    }
    if (!GetHandle())
        AttachToSheet(reinterpret_cast<HWND>(answer));
    return true;
}

bool VModelessPropertySheet::Center() {
    return Center(GetParent());
}

bool VModelessPropertySheet::Center(const VWindow* window) {
    if (GetHandle())
        CenterWindow(*this, window);
    return GetHandle();
}

// --- Pages ---

void VModelessPropertySheet::List(const VPropertySheetInfo& page) {
    if (page.page)
        page.page->fSheets.push_back(this);
}

void VModelessPropertySheet::Unlist(const VPropertySheetInfo& page) {
    if (!page.page)
        return;
    std::vector<VModelessPropertySheet*>& sheets = page.page->fSheets;
    // Relies on an earlier List for the same entry, since the result of find is erased untested.
    // The index is cleared only if the page belongs to this sheet; one adopted by another keeps
    // its place there.
    sheets.erase(std::ranges::find(sheets, this));
    if (page.page->fSheet == this)
        page.page->fIndex = -1;
}

// The sheet that adopts last gets the page, unless the page is already in use in an open one.
void VModelessPropertySheet::Adopt(int index) {
    VPropertySheetItem* page = fPages[index].page;
    if (!page || page->IsTaken())
        return;
    page->fSheet = this;
    page->fIndex = index;
    page->SetParent(this);
    // Only a page that still has the dialog colour is changed; a colour chosen for it stays.
    if (!IsWizard() && page->GetBackColor() == VColorValue::DialogBackground)
        page->SetBackColor(VColorValue::Window);
}

// Callers take the entry out of fPages and unlist its page first, because deleting a page that is
// still listed would lead back here through Forget.
void VModelessPropertySheet::Release(VPropertySheetInfo& page) {
    if (page.ownsIcon)
        delete page.icon;
    if (page.ownsPage)
        delete page.page;
    if (page.ownsTemplateID)
        delete page.templateID;
    if (page.ownsTemplateModule)
        delete page.templateModule;
    page.Init();
}

VPropertySheetItem* VModelessPropertySheet::Add(const VPropertySheetInfo& page) {
    if (GetHandle() && page.page && page.page->IsTaken())
        return nullptr;
    fPages.push_back(page);
    List(page);
    Adopt(GetCount() - 1);
    // Without a window it is enough to list the page, as MakeWindow makes the system page later.
    if (!GetHandle())
        return page.page;
    const HPROPSHEETPAGE handle = VPropertySheetItem::Description::Create(page);
    if (handle) {
        SendMessage(PSM_ADDPAGE, 0, handle);
        return page.page;
    }
    // Takes back List and Adopt. Nothing is released, so the caller still owns what the entry
    // refers to.
    Unlist(page);
    fPages.pop_back();
    return nullptr;
}

bool VModelessPropertySheet::Delete(int index) {
    if (index < 0 || index >= GetCount())
        return false;
    // First, so that handlers hear of the others by their new places.
    VPropertySheetInfo removed = fPages[index];
    fPages.erase(fPages.begin() + index);
    for (int i = index; i < GetCount(); ++i)
        if (fPages[i].page && fPages[i].page->fSheet == this)
            fPages[i].page->fIndex = i;
    Unlist(removed);
    // With three pages and the last one current, deleting index 0 moves fCurrentPage from 2 to 1,
    // in step with the new fIndex of that page. If the current page itself goes, the number stays
    // until PSN_SETACTIVE brings another.
    if (fCurrentPage > index)
        --fCurrentPage;
    SendMessage(PSM_REMOVEPAGE, index);
    // What the entry owns is deleted only after the system was told to remove the page.
    Release(removed);
    return true;
}

// A page that ends before the sheet takes its tab along.
void VModelessPropertySheet::Forget(VPropertySheetItem* page) {
    const auto found = std::ranges::find(fPages, page, &VPropertySheetInfo::page);
    // Unlist still needs the pointer. Clearing it afterwards keeps Delete from unlisting the page
    // again and Release from deleting a page that is already being destroyed.
    Unlist(*found);
    found->page = nullptr;
    Delete(static_cast<int>(found - fPages.begin()));
}

bool VModelessPropertySheet::DeleteAll() {
    const Guard self(*this);
    // From the end, so that no remaining page changes its index. A handler may delete the sheet
    // between two rounds.
    while (self && GetCount())
        Delete(GetCount() - 1);
    return true;
}

bool VModelessPropertySheet::SetSelected(int index) {
    return SendMessage(PSM_SETCURSEL, index);
}

// The system asks the pages in turn until one returns other than zero; they answer in
// VPropertySheetItem::ProcessMessage.
int VModelessPropertySheet::QuerySiblings(long first, long second) {
    return static_cast<int>(SendMessage(PSM_QUERYSIBLINGS, first, second));
}

// --- Buttons ---

bool VModelessPropertySheet::PressButton(VPropertySheetButton button) {
    constexpr long kButtons[] = {PSBTN_OK, PSBTN_CANCEL, PSBTN_APPLYNOW, PSBTN_HELP};
    const auto index = static_cast<unsigned>(button);
    // The table follows the order of VPropertySheetButton. As unsigned, a negative value is out of
    // range too.
    if (index >= std::size(kButtons) || !GetHandle())
        return false;
    const Guard self(*this);
    const bool isPressed = SendMessage(PSM_PRESSBUTTON, kButtons[index]);
    return isPressed || !self || !GetHandle();  // a window that has gone can't answer
}

bool VModelessPropertySheet::SetChanged(bool changed) {
    SendMessage(changed ? PSM_CHANGED : PSM_UNCHANGED, SendMessage(PSM_GETCURRENTPAGEHWND));
    return true;
}

bool VModelessPropertySheet::ChangeCancelToClose() {
    SendMessage(PSM_CANCELTOCLOSE);
    return true;
}

bool VModelessPropertySheet::RebootSystem() {
    // The system accepts this request only during PSN_APPLY and PSN_KILLACTIVE, which is when
    // fIsApplying is set.
    return fIsApplying && SendMessage(PSM_REBOOTSYSTEM);
}

bool VModelessPropertySheet::RestartWindows() {
    return fIsApplying && SendMessage(PSM_RESTARTWINDOWS);
}

bool VModelessPropertySheet::SetText(const VString& text) {
    // Kept as well as sent, so that a window made later gets the same caption.
    fCaption = text;
    SendMessage(PSM_SETTITLE, fHasPropertiesTitle ? PSH_PROPTITLE : 0, text.GetAnsiText());
    return true;
}

// --- What it hears of ---

bool VModelessPropertySheet::Fire(VEventID event, int page, long& result) {
    // result goes both ways: it gives handlers the starting answer, which stands if none of them
    // changes it.
    VPropertySheetEventData data;
    data.index = page;
    data.result = result;
    const bool isTaken = FireEvent(this, event, &data);
    result = data.result;
    return isTaken;
}

// All pages that have been shown are told, but it is one event, of the page that is shown now.
bool VModelessPropertySheet::ProcessApply(const VPropertySheetItem* page, bool isEnd,
                                          long& result) {
    result = PSNRET_NOERROR;
    // With pages 0 and 2 shown and 2 current, both get PSN_APPLY, but page 0 just agrees and page
    // 2 fires the event.
    if (!page || page->fIndex != fCurrentPage)
        return true;
    const Guard self(*this);
    long wanted = 1;
    fIsApplying = true;
    Fire(ApplyNowOrOKEvent, fCurrentPage, wanted);
    if (!self)
        return true;
    fIsApplying = false;
    // PSNRET_INVALID keeps the sheet open. Otherwise OK closes it; a modal sheet is closed by the
    // system, while a modeless one has to be destroyed by its owner.
    if (!wanted)
        result = PSNRET_INVALID;
    else if (isEnd && !IsModal())
        Destroy();
    return true;
}

// F1 is the help button: the event that other windows have of it tells of no page.
bool VModelessPropertySheet::ProcessMessage(const VMessage& message, long& result) {
    if (message.message != WM_HELP)
        return VControl::ProcessMessage(message, result);
    result = PressButton(VPropertySheetButton::Help);
    return true;
}

bool VModelessPropertySheet::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam,
                                           long& result) {
    const VLink<VPropertySheetItem> page = fNotified;
    const bool isCurrent = page && page->fIndex == fCurrentPage;
    const Guard self(*this);
    long answer = 1;
    switch (code) {
    case PSN_SETACTIVE: {
        const int index = page ? page->fIndex : fCurrentPage;
        // Before the event, so that a wizard has set its buttons by the time handlers run.
        PageEntered(index);
        answer = 0;
        const bool isTaken = self && Fire(PageSelectEvent, index, answer);
        if (!self)
            return true;
        // Zero accepts the page. With another answer the system goes elsewhere, and fCurrentPage
        // waits for the next PSN_SETACTIVE.
        if (!answer && page && page->fIndex >= 0)  // and not removed by a handler
            fCurrentPage = page->fIndex;
        result = answer;
        return isTaken || VControl::ProcessNotify(id, code, lParam, result);
    }
    case PSN_KILLACTIVE: {
        fIsApplying = true;
        const bool isTaken = Fire(PageUnselectEvent, fCurrentPage, answer);
        if (!self)
            return true;
        fIsApplying = false;
        // Other than zero holds the page. The starting answer of 1 counts only if the event was
        // taken; with no handler the page may be left.
        result = isTaken ? answer : 0;
        return true;
    }
    case PSN_APPLY:
        return ProcessApply(page, reinterpret_cast<const PSHNOTIFY*>(lParam)->lParam, result);
    case PSN_RESET:
        // Each page that was shown gets PSN_RESET, but cancelling is one event, fired for the
        // current page.
        if (!isCurrent)
            return true;
        Fire(CancelEvent, fCurrentPage, answer);
        if (self && !IsModal())
            Destroy();
        return true;
    case PSN_HELP: Fire(HelpEvent, fCurrentPage, answer); return true;
    case PSN_QUERYCANCEL:
        Fire(QueryCancelEvent, fCurrentPage, answer);
        // The system's sense is the reverse of the event's: an answer of 1 gives 0, which lets the
        // sheet be cancelled, and 0 gives 1, which keeps it open.
        result = !answer;
        return true;
    default: return VControl::ProcessNotify(id, code, lParam, result);
    }
}
