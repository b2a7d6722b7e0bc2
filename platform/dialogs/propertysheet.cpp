// Property sheets and wizards. Their pages are dialogs of their own, which are made when they are
// first shown, and hear of everything that concerns them.
#include "prsht.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "commctrl.h"
#include "kernel/handles.h"
#include "kernel/resources.h"
#include "res/propertysheet.h"
#include "res/texts.h"
#include "user/desktop/monitors.h"
#include "user/dialogs/systemdialog.h"
#include "user/windows/frame.h"

namespace platform {
namespace {

constexpr int kMargin = 8;  // around the pages
constexpr int kGap = 6;     // between buttons
constexpr int kIconSize = 16;

struct Page : Object {
    static constexpr Kind kKind = Kind::SheetPage;

    explicit Page(const PROPSHEETPAGE& description)
        : Object(kKind), info(description),
          pattern(info.dwFlags & PSP_DLGINDIRECT ? ReadTemplate(info.pResource)
                                                 : LoadTemplate(info.hInstance, info.pszTemplate)) {
        if (!pattern)
            return;
        // The size that people see is that of the page, without a frame.
        pattern->style &= ~(WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX |
                            WS_MAXIMIZEBOX | WS_VISIBLE | DS_MODALFRAME | DS_CENTER);
        pattern->style |= WS_CHILD | DS_CONTROL;
        pattern->extendedStyle &= ~(WS_EX_DLGMODALFRAME | WS_EX_WINDOWEDGE);
        title = info.dwFlags & PSP_USETITLE && info.pszTitle ? info.pszTitle : pattern->title;
    }
    ~Page() override { Call(PSPCB_RELEASE); }

    UINT Call(UINT message) {
        const bool isCalled = info.dwFlags & PSP_USECALLBACK && info.pfnCallback;
        return isCalled ? info.pfnCallback(nullptr, message, &info) : 1;
    }

    PROPSHEETPAGE info;
    std::optional<DialogTemplate> pattern;
    std::string title;
    HWND window = nullptr;
    bool isChanged = false;
};

class Sheet final : public SystemDialog {
public:
    explicit Sheet(const PROPSHEETHEADER& header);

    INT_PTR Show();

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Cancel() override { Press(IDCANCEL); }
    void Forget() override { ImageList_Destroy(fIcons); }
    static BOOL TakeKey(HWND window, MSG* message);
    INT_PTR HandleOwn(UINT message, WPARAM wParam, LPARAM lParam);
    INT_PTR HandleTabs(const NMHDR& report);

    // Pages
    int GetCount() const { return static_cast<int>(fPages.size()); }
    bool IsPage(int index) const { return index >= 0 && index < GetCount(); }
    HWND GetPage() const { return IsPage(fCurrent) ? fPages[fCurrent]->window : nullptr; }
    int FindPage(HWND window) const;
    int FindTemplate(LRESULT id) const;
    bool Add(const Ref<Page>& page);
    bool Remove(int index);
    HWND MakePage(Page& page);

    // To and fro
    LRESULT Notify(HWND page, UINT code, LPARAM lParam = 0) const;
    bool Leave() const;
    void Enter(int index, int step);
    void ShowPage(HWND former);
    bool Select(int index, int step = 1);
    void Turn(UINT code, int step);

    // Buttons
    bool IsWizard() const { return fFlags & PSH_WIZARD; }
    bool Press(int id);
    bool Apply(bool isEnd);
    void GiveUp();
    void Finish(INT_PTR result);
    void MarkChanged(HWND page, bool isChanged);
    void ShowButtons(LPARAM which) const;
    HWND GetUsualButton() const;
    void SetTitle(DWORD flags, const char* title) const;

    // Places
    void Arrange();
    SIZE GetPageSize() const;
    void PlacePage(HWND page) const;
    void Place(int id, RECT& left) const;

    const DWORD fFlags;
    const HWND fOwner;
    const std::string fCaption;
    HICON fIcon = nullptr;
    std::vector<Ref<Page>> fPages;
    HIMAGELIST fIcons = nullptr;
    int fStart = 0;

    RECT fPlace{};  // of the pages
    int fCurrent = -1;
    bool fIsReady = false;  // for its buttons
    bool fHasEnded = false;
    INT_PTR fSystemEnd = 0;  // which of the two the pages want
};

Sheet::Sheet(const PROPSHEETHEADER& header)
    : fFlags(header.dwFlags), fOwner(header.hwndParent),
      fCaption(header.pszCaption ? header.pszCaption : "") {
    if (fFlags & PSH_USEHICON)
        fIcon = header.hIcon;
    else if (fFlags & PSH_USEICONID)
        fIcon = LoadIcon(header.hInstance, header.pszIcon);
    for (UINT i = 0; i < header.nPages; ++i) {
        const HPROPSHEETPAGE handle = fFlags & PSH_PROPSHEETPAGE
                                          ? CreatePropertySheetPage(header.ppsp + i)
                                          : header.phpage[i];
        if (Ref<Page> page = FromHandle<Page>(reinterpret_cast<HANDLE>(handle))) {
            TakeHandle(reinterpret_cast<HANDLE>(handle));
            fPages.push_back(page);
        }
    }
    fStart = static_cast<int>(header.nStartPage);
    if (fFlags & PSH_USEPSTARTPAGE && header.pStartPage) {
        const auto found = std::ranges::find(fPages, std::string(header.pStartPage),
                                             [](const Ref<Page>& page) { return page->title; });
        fStart = static_cast<int>(found - fPages.begin());
    }
}

INT_PTR Sheet::Show() {
    DialogTemplate pattern = LoadSystemTemplate(IsWizard() ? "Wizard" : "PropertySheet");
    if (fIcon)
        pattern.style &= ~DS_MODALFRAME;  // which has no place for it
    const DialogPlan plan{.pattern = pattern, .owner = fOwner, .takes = TakeKey};
    return fFlags & PSH_MODELESS ? reinterpret_cast<INT_PTR>(Open(plan)) : Run(plan);
}

void Sheet::Begin() {
    SetTitle(fFlags & PSH_PROPTITLE, fCaption.c_str());
    if (fIcon)
        SendMessage(fWindow, WM_SETICON, ICON_SMALL, reinterpret_cast<LPARAM>(fIcon));
    ShowWindow(GetPart(kApplyNow), fFlags & PSH_NOAPPLYNOW ? SW_HIDE : SW_SHOW);
    ShowWindow(GetPart(IDHELP), fFlags & PSH_HASHELP ? SW_SHOW : SW_HIDE);
    std::vector<Ref<Page>> pages;
    pages.swap(fPages);
    for (const Ref<Page>& page : pages)
        Add(page);
    if (IsWizard())
        ShowButtons(PSWIZB_BACK | PSWIZB_NEXT);
    Arrange();
    Enter(IsPage(fStart) ? fStart : 0, 1);
    fIsReady = true;
}

// --- Places ---

SIZE Sheet::GetPageSize() const {
    SIZE size{200, 100};
    for (const Ref<Page>& page : fPages) {
        const SIZE own = GetSizeOf(*page->pattern);
        size = {std::max(size.cx, own.cx), std::max(size.cy, own.cy)};
    }
    return size;
}

// Puts a button at the right end of what is left of its row. Those of a wizard that take turns are
// placed before they are seen.
void Sheet::Place(int id, RECT& left) const {
    const HWND part = GetPart(id);
    const bool takesTurns = id == kWizardNext || id == kWizardFinish;
    if (!takesTurns && !(GetWindowLong(part, GWL_STYLE) & WS_VISIBLE))
        return;
    RECT own;
    GetWindowRect(part, &own);
    const int width = own.right - own.left;
    left.right -= width;
    SetWindowPos(part, nullptr, left.right, left.top, width, left.bottom - left.top, SWP_NOZORDER);
    left.right -= kGap;
}

void Sheet::Arrange() {
    RECT button, work, around;
    GetWindowRect(GetPart(IDCANCEL), &button);
    const int width = button.right - button.left, height = button.bottom - button.top;
    const SIZE page = GetPageSize();
    const int buttons = 4 * width + 3 * kGap;
    fPlace = {0, 0, std::max<int>(page.cx, buttons), page.cy};
    RECT pages = fPlace;
    if (!IsWizard())
        SendMessage(GetPart(kSheetTabs), TCM_ADJUSTRECT, TRUE, reinterpret_cast<LPARAM>(&pages));
    OffsetRect(&fPlace, kMargin - pages.left, kMargin - pages.top);
    OffsetRect(&pages, kMargin - pages.left, kMargin - pages.top);
    MoveWindow(GetPart(kSheetTabs), pages.left, pages.top, pages.right - pages.left,
               pages.bottom - pages.top, true);

    const int right = pages.right + kMargin;
    const int line = pages.bottom + kMargin;
    MoveWindow(GetPart(kWizardLine), 0, line, right, 2, true);
    RECT row{kMargin, line + (IsWizard() ? 2 + kMargin : 0), pages.right, 0};
    row.bottom = row.top + height;
    const RECT whole{0, 0, right, row.bottom + kMargin};
    Place(IDHELP, row);
    if (IsWizard()) {
        Place(IDCANCEL, row);
        RECT same = row;
        Place(kWizardFinish, same);
        Place(kWizardNext, row);
        row.right += kGap;  // "Back" touches it
        Place(kWizardBack, row);
    } else {
        Place(kApplyNow, row);
        Place(IDCANCEL, row);
        Place(IDOK, row);
    }

    // In the middle of its owner, but on the screen.
    RECT frame = whole;
    AddFrame(frame, static_cast<DWORD>(GetWindowLong(fWindow, GWL_STYLE)),
             static_cast<DWORD>(GetWindowLong(fWindow, GWL_EXSTYLE)), false);
    const SIZE size{frame.right - frame.left, frame.bottom - frame.top};
    SystemParametersInfo(SPI_GETWORKAREA, 0, &work, 0);
    around = work;
    if (fOwner && IsWindowVisible(fOwner)) {
        GetWindowRect(fOwner, &around);
        work = GetWorkAreaAt(around);
    }
    const auto place = [](LONG from, LONG to, LONG length, LONG least, LONG most) {
        return std::max(std::min((from + to - length) / 2, most - length), least);
    };
    const LONG x = place(around.left, around.right, size.cx, work.left, work.right);
    const LONG y = place(around.top, around.bottom, size.cy, work.top, work.bottom);
    SetWindowPos(fWindow, nullptr, x, y, size.cx, size.cy,
                 SWP_NOZORDER | SWP_NOACTIVATE | (IsWindowVisible(fWindow) ? SWP_NOMOVE : 0));
    for (const Ref<Page>& each : fPages)
        PlacePage(each->window);
}

void Sheet::PlacePage(HWND page) const {
    if (page)
        SetWindowPos(page, nullptr, fPlace.left, fPlace.top, fPlace.right - fPlace.left,
                     fPlace.bottom - fPlace.top, SWP_NOZORDER | SWP_NOACTIVATE);
}

// --- Pages ---

int Sheet::FindPage(HWND window) const {
    const auto found =
        std::ranges::find(fPages, window, [](const Ref<Page>& page) { return page->window; });
    return window && found != fPages.end() ? static_cast<int>(found - fPages.begin()) : -1;
}

int Sheet::FindTemplate(LRESULT id) const {
    for (int i = 0; i < GetCount(); ++i) {
        const PROPSHEETPAGE& info = fPages[i]->info;
        if (!(info.dwFlags & PSP_DLGINDIRECT) && reinterpret_cast<LRESULT>(info.pszTemplate) == id)
            return i;
    }
    return -1;
}

bool Sheet::Add(const Ref<Page>& page) {
    if (!page || !page->pattern)
        return false;
    fPages.push_back(page);
    TCITEM tab{};
    tab.mask = TCIF_TEXT;
    tab.pszText = page->title.data();
    const PROPSHEETPAGE& info = page->info;
    const HICON icon = info.dwFlags & PSP_USEHICON    ? info.hIcon
                       : info.dwFlags & PSP_USEICONID ? LoadIcon(info.hInstance, info.pszIcon)
                                                      : nullptr;
    if (icon && !fIcons) {
        fIcons = ImageList_Create(kIconSize, kIconSize, ILC_COLOR32 | ILC_MASK, 1, 4);
        SendMessage(GetPart(kSheetTabs), TCM_SETIMAGELIST, 0, reinterpret_cast<LPARAM>(fIcons));
    }
    if (icon) {
        tab.mask |= TCIF_IMAGE;
        tab.iImage = ImageList_ReplaceIcon(fIcons, -1, icon);
    }
    SendMessage(GetPart(kSheetTabs), TCM_INSERTITEM, GetCount() - 1,
                reinterpret_cast<LPARAM>(&tab));
    return true;
}

bool Sheet::Remove(int index) {
    if (!IsPage(index))
        return false;
    const Ref<Page> page = fPages[index];
    fPages.erase(fPages.begin() + index);
    SendMessage(GetPart(kSheetTabs), TCM_DELETEITEM, index, 0);
    const bool isCurrent = index == fCurrent;
    if (index <= fCurrent)
        --fCurrent;
    if (isCurrent && GetCount() && !fHasEnded) {
        fCurrent = -1;
        Enter(std::min(index, GetCount() - 1), 1);
    }
    if (page->window)
        DestroyWindow(page->window);
    return true;
}

HWND Sheet::MakePage(Page& page) {
    if (page.window || !page.Call(PSPCB_CREATE))
        return page.window;
    page.window = MakeDialog({*page.pattern, page.info.hInstance, fWindow, page.info.pfnDlgProc,
                              reinterpret_cast<LPARAM>(&page.info)});
    if (!page.window)
        return nullptr;
    // Before the buttons, since the keys lead from one window to the next.
    SetWindowPos(page.window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    PlacePage(page.window);
    return page.window;
}

// --- To and fro ---

LRESULT Sheet::Notify(HWND page, UINT code, LPARAM lParam) const {
    if (!page)
        return 0;
    const PSHNOTIFY notice{{fWindow, 0, code}, lParam};
    return SendMessage(page, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&notice));
}

bool Sheet::Leave() const {
    return !Notify(GetPage(), PSN_KILLACTIVE) && IsWindow(fWindow);
}

// Shows a page, or another one if it says so: the next, or the one with a certain template.
void Sheet::Enter(int index, int step) {
    const HWND former = GetPage();
    for (int i = 0; i <= GetCount() && IsPage(index); ++i) {
        const Ref<Page> page = fPages[index];
        fCurrent = index;
        const HWND window = MakePage(*page);
        if (!IsWindow(fWindow) || !window)
            return;
        const LRESULT answer = Notify(window, PSN_SETACTIVE);
        if (!IsWindow(fWindow))
            return;
        if (!answer)
            break;
        const int next = answer == -1 ? index + step : FindTemplate(answer);
        if (!IsPage(next))
            break;
        index = next;
    }
    if (GetPage())
        ShowPage(former);
}

// Handlers may remove the page meanwhile, and may have shown others before.
void Sheet::ShowPage(HWND former) {
    const Ref<Page> page = fPages[fCurrent];
    const HWND window = page->window;
    // Tabs keep the focus, so that keys lead on to the next page.
    const HWND focus = GetFocus(), tabs = GetPart(kSheetTabs);
    const bool takesFocus = !IsChild(fWindow, focus) || (window != former && focus != tabs);
    SendMessage(tabs, TCM_SETCURSEL, fCurrent, 0);
    ShowWindow(window, SW_SHOW);
    for (const Ref<Page>& each : std::vector(fPages))
        if (each != page)
            ShowWindow(each->window, SW_HIDE);
    EnableWindow(GetPart(IDHELP), (page->info.dwFlags & PSP_HASHELP) != 0);
    if (IsWizard() && !page->title.empty())
        SetWindowText(fWindow, page->title.c_str());
    // Where there is nothing but text, Enter goes on, and doesn't give up what was typed before.
    const HWND first = GetNextDlgTabItem(window, nullptr, false);
    if ((IsWindowVisible(fWindow) || !fIsReady) && (takesFocus || IsWizard())) {
        SendMessage(fWindow, WM_NEXTDLGCTL,
                    reinterpret_cast<WPARAM>(first ? first : GetUsualButton()), TRUE);
        fHasFocus = true;
    }
}

bool Sheet::Select(int index, int step) {
    if (!IsPage(index) || fHasEnded)
        return false;
    if (index == fCurrent)
        return true;
    if (!Leave())
        return false;
    Enter(index, step);
    return true;
}

// A wizard's page may forbid it, or name the template of the one that follows.
void Sheet::Turn(UINT code, int step) {
    const LRESULT answer = Notify(GetPage(), code);
    if (answer != -1 && IsWindow(fWindow))
        Select(answer ? FindTemplate(answer) : fCurrent + step, step);
}

// --- Buttons ---

bool Sheet::Apply(bool isEnd) {
    if (!Leave())
        return false;
    for (const Ref<Page>& page : std::vector(fPages)) {
        const LRESULT answer = Notify(page->window, PSN_APPLY, isEnd);
        if (!IsWindow(fWindow))
            return true;
        if (answer == PSNRET_NOERROR)
            continue;
        Enter(answer == PSNRET_INVALID ? FindPage(page->window) : fCurrent, 1);
        return false;
    }
    for (const Ref<Page>& page : fPages)
        page->isChanged = false;
    if (!isEnd) {
        Enter(fCurrent, 1);
        if (IsWindow(fWindow))
            MarkChanged(nullptr, false);
    }
    return true;
}

void Sheet::GiveUp() {
    if (Notify(GetPage(), PSN_QUERYCANCEL) || !IsWindow(fWindow))
        return;
    for (const Ref<Page>& page : std::vector(fPages)) {
        Notify(page->window, PSN_RESET);
        if (!IsWindow(fWindow))
            return;
    }
    Finish(0);
}

// Without a loop of its own the window stays until the program destroys it, but nobody sees it. The
// program hears of that by the pages, if there are any.
void Sheet::Finish(INT_PTR result) {
    fHasEnded = true;
    if (!(fFlags & PSH_MODELESS))
        End(fSystemEnd ? fSystemEnd : result);
    else if (fPages.empty())
        DestroyWindow(fWindow);
    else
        ShowWindow(fWindow, SW_HIDE);
}

bool Sheet::Press(int id) {
    const HWND button = GetPart(id);
    if (!fIsReady || fHasEnded || !button || !IsWindowEnabled(button) ||
        !(GetWindowLong(button, GWL_STYLE) & WS_VISIBLE))
        return false;
    switch (id) {
    case IDOK:
        if (Apply(true))
            Finish(1);
        return true;
    case kApplyNow: Apply(false); return true;
    case IDCANCEL: GiveUp(); return true;
    case IDHELP: Notify(GetPage(), PSN_HELP); return true;
    case kWizardBack: Turn(PSN_WIZBACK, -1); return true;
    case kWizardNext: Turn(PSN_WIZNEXT, 1); return true;
    case kWizardFinish:
        if (!Notify(GetPage(), PSN_WIZFINISH) && IsWindow(fWindow))
            Finish(1);
        return true;
    default: return false;
    }
}

void Sheet::MarkChanged(HWND page, bool isChanged) {
    if (const int index = FindPage(page); index >= 0)
        fPages[index]->isChanged = isChanged;
    const HWND button = GetPart(kApplyNow);
    const bool isAny =
        std::ranges::any_of(fPages, [](const Ref<Page>& each) { return each->isChanged; });
    // The focus never stays on what can't be pressed.
    if (!isAny && GetFocus() == button)
        SendMessage(fWindow, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(GetPart(IDOK)), TRUE);
    EnableWindow(button, isAny);
}

void Sheet::ShowButtons(LPARAM which) const {
    const bool isEnd = which & (PSWIZB_FINISH | PSWIZB_DISABLEDFINISH);
    const HWND focus = GetFocus();
    EnableWindow(GetPart(kWizardBack), (which & PSWIZB_BACK) != 0);
    EnableWindow(GetPart(kWizardNext), (which & PSWIZB_NEXT) != 0);
    EnableWindow(GetPart(kWizardFinish), (which & PSWIZB_FINISH) != 0);
    ShowWindow(GetPart(kWizardNext), isEnd ? SW_HIDE : SW_SHOW);
    ShowWindow(GetPart(kWizardFinish), isEnd ? SW_SHOW : SW_HIDE);
    SendMessage(fWindow, DM_SETDEFID, isEnd ? kWizardFinish : kWizardNext, 0);
    const bool isLost = focus && GetParent(focus) == fWindow &&
                        (!IsWindowEnabled(focus) || !IsWindowVisible(focus));
    // While there is no way on, as while a page works, Enter must not give everything up.
    const HWND usual = GetUsualButton();
    if (isLost && IsWindowVisible(fWindow) && usual != GetPart(IDCANCEL))
        SendMessage(fWindow, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(usual), TRUE);
}

// The one that Enter presses, if it can be pressed.
HWND Sheet::GetUsualButton() const {
    const HWND usual = GetPart(LOWORD(SendMessage(fWindow, DM_GETDEFID, 0, 0)));
    return IsWindowEnabled(usual) ? usual : GetPart(IDCANCEL);
}

void Sheet::SetTitle(DWORD flags, const char* title) const {
    SetWindowText(fWindow,
                  (flags & PSH_PROPTITLE ? SystemText(kPropertiesText, {title}) : title).c_str());
}

// --- Messages ---

INT_PTR Sheet::HandleTabs(const NMHDR& report) {
    if (report.code == TCN_SELCHANGING)
        return !Leave();
    if (report.code == TCN_SELCHANGE)
        Enter(static_cast<int>(SendMessage(report.hwndFrom, TCM_GETCURSEL, 0, 0)), 1);
    return 0;
}

INT_PTR Sheet::HandleOwn(UINT message, WPARAM wParam, LPARAM lParam) {
    const auto number = static_cast<int>(wParam);
    const auto find = [&] {
        Ref<Page> page = FromHandle<Page>(reinterpret_cast<HANDLE>(lParam));
        const auto found = std::ranges::find(fPages, page);
        return page && found != fPages.end() ? static_cast<int>(found - fPages.begin()) : number;
    };
    switch (message) {
    case PSM_SETCURSEL: return Select(lParam ? find() : number);
    case PSM_SETCURSELID: return Select(FindTemplate(lParam));
    case PSM_ADDPAGE: {
        const auto handle = reinterpret_cast<HANDLE>(lParam);
        const Ref<Page> page = FromHandle<Page>(handle);
        if (!Add(page))
            return FALSE;
        TakeHandle(handle);
        Arrange();
        if (fCurrent < 0)
            Enter(0, 1);
        return TRUE;
    }
    case PSM_REMOVEPAGE: return Remove(lParam ? find() : number);
    case PSM_CHANGED:
    case PSM_UNCHANGED:
        MarkChanged(reinterpret_cast<HWND>(wParam), message == PSM_CHANGED);
        return TRUE;
    case PSM_RESTARTWINDOWS:
        if (!fSystemEnd)
            fSystemEnd = ID_PSRESTARTWINDOWS;
        return TRUE;
    case PSM_REBOOTSYSTEM: fSystemEnd = ID_PSREBOOTSYSTEM; return TRUE;
    case PSM_CANCELTOCLOSE:
        SetWindowText(GetPart(IDOK), SystemText(kCloseText).c_str());
        EnableWindow(GetPart(IDCANCEL), false);
        return TRUE;
    case PSM_QUERYSIBLINGS:
        for (const Ref<Page>& page : std::vector(fPages))
            if (const LRESULT answer = SendMessage(page->window, message, wParam, lParam))
                return answer;
        return 0;
    case PSM_APPLY: return Apply(false);
    case PSM_SETTITLE: SetTitle(number, reinterpret_cast<const char*>(lParam)); return TRUE;
    case PSM_SETWIZBUTTONS: ShowButtons(lParam); return TRUE;
    case PSM_SETFINISHTEXT:
        if (lParam)
            SetWindowText(GetPart(kWizardFinish), reinterpret_cast<const char*>(lParam));
        ShowButtons(PSWIZB_FINISH);
        ShowWindow(GetPart(kWizardBack), SW_HIDE);
        return TRUE;
    case PSM_PRESSBUTTON: {
        constexpr int kButtons[] = {kWizardBack, kWizardNext, kWizardFinish, IDOK,
                                    kApplyNow,   IDCANCEL,    IDHELP};
        return wParam < std::size(kButtons) && Press(kButtons[wParam]);
    }
    case PSM_GETTABCONTROL: return reinterpret_cast<INT_PTR>(GetPart(kSheetTabs));
    case PSM_GETCURRENTPAGEHWND: return reinterpret_cast<INT_PTR>(fHasEnded ? nullptr : GetPage());
    case PSM_ISDIALOGMESSAGE: return TakeKey(fWindow, reinterpret_cast<MSG*>(lParam));
    default: return 0;
    }
}

// Ctrl with Tab or the page keys turns the pages, wherever the focus is.
BOOL Sheet::TakeKey(HWND window, MSG* message) {
    auto* const sheet = static_cast<Sheet*>(Find(window));
    const bool isTurning =
        message->message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 && sheet &&
        !sheet->IsWizard() && IsChild(window, message->hwnd) &&
        (message->wParam == VK_TAB || message->wParam == VK_PRIOR || message->wParam == VK_NEXT);
    if (!isTurning)
        return IsDialogMessage(window, message);
    const bool isBack =
        message->wParam == VK_PRIOR || (message->wParam == VK_TAB && GetKeyState(VK_SHIFT) < 0);
    const int count = sheet->GetCount();
    if (count)
        sheet->Select((sheet->fCurrent + (isBack ? count - 1 : 1)) % count, isBack ? -1 : 1);
    return TRUE;
}

INT_PTR Sheet::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CTLCOLORSTATIC:  // what surrounds the pages, beneath their tabs
        SetBkColor(reinterpret_cast<HDC>(wParam), GetSysColor(COLOR_WINDOW));
        return reinterpret_cast<INT_PTR>(GetSysColorBrush(COLOR_WINDOW));
    case WM_COMMAND: return Press(LOWORD(wParam));
    case WM_NOTIFY: {
        const auto& report = *reinterpret_cast<const NMHDR*>(lParam);
        if (report.idFrom != kSheetTabs)
            return FALSE;
        SetWindowLong(fWindow, DWL_MSGRESULT, HandleTabs(report));
        return TRUE;
    }
    case WM_DESTROY: fHasEnded = true; return FALSE;
    default:
        if (message < PSM_SETCURSEL || message > PSM_GETCURRENTPAGEHWND)
            return FALSE;
        SetWindowLong(fWindow, DWL_MSGRESULT, HandleOwn(message, wParam, lParam));
        return TRUE;
    }
}

}  // namespace
}  // namespace platform

using namespace platform;

HPROPSHEETPAGE CreatePropertySheetPage(const PROPSHEETPAGE* description) {
    if (!description)
        return nullptr;
    Ref<Page> page = new Page(*description);
    return page->pattern ? reinterpret_cast<HPROPSHEETPAGE>(MakeHandle(page)) : nullptr;
}

BOOL DestroyPropertySheetPage(HPROPSHEETPAGE page) {
    const auto handle = reinterpret_cast<HANDLE>(page);
    return FromHandle<Page>(handle) && TakeHandle(handle);
}

INT_PTR PropertySheet(const PROPSHEETHEADER* header) {
    const auto sheet = std::make_shared<Sheet>(*header);
    return sheet->Show();
}
