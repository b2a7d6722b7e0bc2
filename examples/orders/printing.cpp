#include "printing.h"

#include <algorithm>

#include "commdlg.h"
#include "listpage.h"
#include "options.h"
#include "page.h"
#include "progress.h"
#include "vbuffer.h"
#include "vmessagebox.h"
#include "vmetafile.h"
#include "vmodule.h"
#include "vregistry.h"
#include "vthread.h"
#include "winbase.h"
#include "winerror.h"
#include "wingdi.h"
#include "winreg.h"

Printing::Printing() {
    const unsigned int margin = GetInch() * 3 / 4;
    fSetup.SetPageMargins(VPageMargins(margin, margin, margin, margin));
    fDialog.ChangeStyle(PD_NOSELECTION | PD_USEDEVMODECOPIES | PD_COLLATE, true);
    ReadChoice();
}

void Printing::SetUpPages(VWindow* owner) {
    if (fSetup.Prompt(owner, ""))
        WriteChoice();
}

// --- What was chosen, in the registry ---

static constexpr char kPrinter[] = "Printer", kPaper[] = "Paper";

// Other countries have other units.
static const char* GetMarginsName(const VPageSetupDialog& setup) {
    return setup.GetMetricUnits() ? "Margins in millimeters" : "Margins in inches";
}

static VGlobalMemory* ReadBlock(const VRegistryKey& key, const char* name) {
    const VBuffer bytes = key.GetValue(name, REG_BINARY);
    VGlobalMemory* block = VGlobalMemory::Allocate(bytes.GetSize(), GHND);
    if (block && block->Lock()) {
        std::copy_n(bytes.GetBuffer(), bytes.GetSize(), static_cast<BYTE*>(block->GetData()));
        block->Unlock();
    }
    return block;
}

static void WriteBlock(VRegistryKey& key, const char* name, VGlobalMemory* block) {
    if (!block || !block->Lock())
        return;
    key.SetValue(name, REG_BINARY, VBuffer(block->GetSize(), block->GetData()));
    block->Unlock();
}

void Printing::ReadChoice() {
    VRegistryKey key;
    if (!key.Open(HKEY_CURRENT_USER, kSettings, KEY_READ))
        return;
    const VBuffer margins = key.GetValue(GetMarginsName(fSetup), REG_BINARY);
    if (margins.GetSize() == sizeof(VPageMargins))
        fSetup.SetPageMargins(*reinterpret_cast<const VPageMargins*>(margins.GetBuffer()));
    if (key.HasValue(kPrinter))
        fSetup.SetPrinterData(VPrinterData(ReadBlock(key, kPaper), ReadBlock(key, kPrinter)));
}

void Printing::WriteChoice() const {
    VRegistryKey key;
    if (!key.Create(HKEY_CURRENT_USER, kSettings))
        return;
    const VPageMargins margins = fSetup.GetPageMargins();
    key.SetValue(GetMarginsName(fSetup), REG_BINARY, VBuffer(sizeof margins, &margins));
    const VPrinterData printer = fSetup.GetPrinterData();
    WriteBlock(key, kPaper, printer.GetRawDeviceData());
    WriteBlock(key, kPrinter, printer.GetRawDeviceName());
}

// --- Pages ---

// What lies within the margins, in points.
VRect Printing::GetArea(const VInfoCanvas& printer) const {
    const VPageMargins margins = fSetup.GetPageMargins();
    const VRect paper = printer.GetSize();
    const int resolution = printer.QueryCapability(LOGPIXELSY);
    const auto points = [this](unsigned int margin) {
        return static_cast<int>(margin * 72 / GetInch());
    };
    return VRect(points(margins.left), points(margins.top),
                 paper.width * 72 / resolution - points(margins.left + margins.right),
                 paper.height * 72 / resolution - points(margins.top + margins.bottom));
}

static int CountPages(const Table& orders, const VRect& area) {
    const int rows = ListPage::GetRowCount(area);
    return 1 + (orders.RowCount + rows - 1) / rows;
}

bool Printing::AskForPages(VWindow* owner, const Table& orders) {
    VPrinterCanvas paper(fSetup.GetPrinterData());
    if (!paper.GetHandle())  // none was chosen, or it is gone
        paper.Create("WINSPOOL", "PDF", nullptr);
    const auto expected = static_cast<unsigned short>(CountPages(orders, GetArea(paper)));
    fDialog.SetPrinterData(fSetup.GetPrinterData());
    fDialog.ChangeStyle(PD_PAGENUMS, false);
    fDialog.SetFirstPage(1);
    fDialog.SetLastPage(expected);
    fDialog.SetFromPage(1);
    fDialog.SetToPage(expected);
    if (!fDialog.Prompt(owner, ""))
        return false;
    fSetup.SetPrinterData(fDialog.GetPrinterData());
    WriteChoice();
    return true;
}

void Printing::Print(VWindow* owner, const Table& orders, const Sales& sales,
                     const VString& company) {
    if (!AskForPages(owner, orders))
        return;
    const int count = CountPages(orders, GetArea(fDialog.GetPrinterCanvas()));
    const bool isPart = fDialog.GetStyle() & PD_PAGENUMS;
    const int from = isPart ? fDialog.GetFromPage() : 1, to = isPart ? fDialog.GetToPage() : count;
    if (!PrintPages(owner, orders, sales, company, from, to, count)) {
        const unsigned long error = VCurrentThread::GetErrorCode();
        fDialog.GetPrinterCanvas().AbortDocument();
        if (error != ERROR_CANCELLED)
            VMessageBox::Messagef(owner, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
                                  "The pages can't be printed.\n%s",
                                  VCurrentThread::GetErrorMessage(error).GetAnsiText());
    } else if (fDialog.GetPrinterData().GetDeviceName() == "PDF") {
        VMessageBox::Info(owner, "Orders", "The pages are in the folder PDF of your home folder.");
    }
}

// The report as large as the paper allows.
static bool DrawSales(VCanvas& printer, const VRect& area, const Sales& sales,
                      const VString& company) {
    constexpr int kWidth = Page::kWidth, kInch = 2540;
    const double scale = std::min(1.0 * area.width / kWidth, 1.0 * area.height / Page::kHeight);
    const int height = static_cast<int>(area.height / scale);
    const VRect frame(0, 0, kWidth * kInch / 72, height * kInch / 72);
    VMetafile report;
    VCanvas* recording = report.Create(nullptr, "Sales", "Orders", &printer, &frame);
    if (!recording)
        return false;
    Page(*recording, 0, height).Draw(sales, company);
    const Page page(printer, 0);
    return report.Close(true) &&
           report.Play(printer,
                       VRect(page.GetPixels(area.x), page.GetPixels(area.y),
                             page.GetPixels(kWidth * scale), page.GetPixels(height * scale)));
}

bool Printing::PrintPages(VWindow* owner, const Table& orders, const Sales& sales,
                          const VString& company, int from, int to, int count) {
    VPrinterCanvas printer = fDialog.GetPrinterCanvas();
    const VRect area = GetArea(printer);
    Progress pages(to - from + 1, [&](int index) {
        const int number = from + index;
        VString place;
        place.Sprintf("Page %d of %d", number, count);
        bool isPrinted = printer.StartPage();
        if (number == 1)
            isPrinted &= DrawSales(printer, area, sales, company);
        else
            ListPage(printer, area)
                .Draw(orders, (number - 2) * ListPage::GetRowCount(area), company, place);
        return printer.EndPage() && isPrinted;
    });
    return printer.StartDocument("Orders") && pages.Run(owner, "Print") && printer.EndDocument();
}
