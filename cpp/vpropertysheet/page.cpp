/*
 * Makes system property pages out of page descriptions and links each page's dialog to its page
 * object. Create hands a Description to the system through lParam; Follow then hears when the page
 * is made and released, and PageProcedure finds the page object there at WM_INITDIALOG. Later
 * notifications run through ProcessMessage, which leaves the page in the sheet's fNotified so that
 * the sheet knows whose notification it is handling.
 */
#include "vpropertysheet/page.h"

#include <algorithm>

#include "vapplication.h"
#include "vicon.h"
#include "vmessage.h"
#include "vwindow/dispatch.h"
#include "winuser.h"

VPropertySheetItem::VPropertySheetItem(VWindow* parent, VModelessPropertySheet* sheet)
    : VModelessDialog(parent), fSheet(sheet) {}

VPropertySheetItem::~VPropertySheetItem() {
    RemoveOwnEventHandlers();
    // Forget takes one entry out of fSheets through Unlist, which is what ends this loop.
    while (!fSheets.empty())
        fSheets.back()->Forget(this);
}

// The sheet may not have needed its window yet.
bool VPropertySheetItem::IsTaken() const {
    // Unlist sets fIndex to -1, so a page that was taken out of its sheet is free again even while
    // fSheet still points there.
    return GetHandle() || (fIndex >= 0 && fSheet && fSheet->GetHandle());
}

HPROPSHEETPAGE VPropertySheetItem::Description::Create(const VPropertySheetInfo& info) {
    if (!info.page || !info.templateID)
        return nullptr;
    const HINSTANCE module = info.templateModule ? *info.templateModule
                                                 : VApplication::GetExecutableModule().GetHandle();
    auto description =
        std::make_unique<Description>(Description{info.page, Template(*info.templateID, module)});
    if (!description->pattern.Exists())
        return nullptr;

    PROPSHEETPAGE page{};
    page.dwSize = sizeof page;
    page.dwFlags = PSP_DLGINDIRECT | PSP_USECALLBACK;
    page.hInstance = module;
    // PSP_DLGINDIRECT makes the system read the template from memory, so pattern has to live as
    // long as the page; as part of the description it does.
    page.pResource = static_cast<const DLGTEMPLATE*>(description->pattern.GetData());
    page.pfnDlgProc = PageProcedure;
    page.pfnCallback = Follow;
    page.lParam = reinterpret_cast<LPARAM>(description.get());
    if (info.hasHelp)
        page.dwFlags |= PSP_HASHELP;
    if (!info.title.GetNull()) {
        page.dwFlags |= PSP_USETITLE;
        page.pszTitle = info.title.GetAnsiText();
    }
    if (info.icon) {
        page.dwFlags |= PSP_USEHICON;
        page.hIcon = info.icon->GetHandle();
    }
    const HPROPSHEETPAGE handle = ::CreatePropertySheetPage(&page);
    // With a handle, Follow deletes the description at PSPCB_RELEASE; without one the unique_ptr
    // still frees it.
    if (handle)
        description.release();
    return handle;
}

bool VPropertySheetItem::Description::Create(const std::vector<VPropertySheetInfo>& infos,
                                             std::vector<HPROPSHEETPAGE>& pages) {
    for (const VPropertySheetInfo& info : infos)
        pages.push_back(Create(info));
    // One failure undoes all: if the second of three pages fails, the first and third are
    // destroyed again, and the handles left in pages must not be used.
    if (std::ranges::find(pages, HPROPSHEETPAGE{}) == pages.end())
        return true;
    for (const HPROPSHEETPAGE page : pages)
        ::DestroyPropertySheetPage(page);
    return false;
}

UINT VPropertySheetItem::Description::Follow(HWND, UINT message, PROPSHEETPAGE* page) {
    auto* description = reinterpret_cast<Description*>(page->lParam);
    if (message == PSPCB_RELEASE)
        delete description;
    else if (message == PSPCB_CREATE && description->page)
        description->creation = std::make_unique<Creation>(*description->page);
    // Zero for PSPCB_CREATE stops a page whose object is gone. After PSPCB_RELEASE the short
    // circuit keeps the deleted description from being read.
    return message != PSPCB_CREATE || description->page;
}

VCallbackProc VPropertySheetItem::GetTargetWindowProc() const {
    return PageProcedure;
}

long VPropertySheetItem::PageProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_INITDIALOG)
        return DialogProcedure(handle, message, wParam, lParam);
    auto* description =
        reinterpret_cast<Description*>(reinterpret_cast<const PROPSHEETPAGE*>(lParam)->lParam);
    description->creation.reset();
    VPropertySheetItem* page = description->page;
    // Sheets that wait for their end become known here.
    if (page && page->fSheet && !page->fSheet->GetHandle())
        page->fSheet->AttachToSheet(::GetParent(handle));
    page = description->page;  // unless a handler has deleted it
    // Converted to the base class first, since reinterpret_cast wouldn't adjust the pointer.
    VModelessDialog* dialog = page;
    return page && DialogProcedure(handle, message, wParam, reinterpret_cast<LPARAM>(dialog));
}

bool VPropertySheetItem::ProcessMessage(const VMessage& message, long& result) {
    if (message.message == PSM_QUERYSIBLINGS) {
        VQuerySiblingEventData data;
        data.first = static_cast<long>(message.wParam);
        data.second = message.lParam;
        data.result = 0;
        if (!FireEvent(this, QuerySiblingEvent, &data))
            return VModelessDialog::ProcessMessage(message, result);
        result = data.result;
        return true;
    }
    if (message.message != WM_NOTIFY || !fSheet)
        return VModelessDialog::ProcessMessage(message, result);
    const VLink<VModelessPropertySheet> sheet = fSheet;
    // Notifications can nest: while a handler of one page runs, another page may be notified, so
    // the former value is put back afterwards. Both are links because handlers may delete the
    // sheet or the page.
    const VLink<VPropertySheetItem> outer = std::exchange(sheet->fNotified, this);
    const bool isProcessed = VModelessDialog::ProcessMessage(message, result);
    if (sheet)
        sheet->fNotified = outer;
    return isProcessed;
}
