// Reports a year's sales from a database: on the console, as a picture, on paper and as a metafile.
// The files lie beside the program. A name that it is started with becomes the company's, for the
// next times, too.
#include <cstdio>

#include "company.h"
#include "page.h"
#include "vapplication.h"
#include "vbitmap.h"
#include "vbrush.h"
#include "vfilepath.h"
#include "vmetafile.h"
#include "vregistry.h"
#include "vthread.h"
#include "winbase.h"
#include "wingdi.h"
#include "winreg.h"

namespace {

VFilePath GetFile(const char* name) {
    return VApplication::GetProgramPath() + name;
}

VString GetCompany(const VString& changed) {
    VRegistryKey settings;
    settings.Create(HKEY_CURRENT_USER, "Software\\Vantrel\\Report");
    if (!changed.GetEmpty())
        settings.SetStringValue("Company", changed);
    const VString company = settings.GetStringValue("Company");
    return company.GetEmpty() ? "Harbour Garden Supplies" : company;
}

void Print(const Sales& sales) {
    std::printf("%-30s%8s%14s\n", "Customer", "Orders", "Amount");
    for (const Customer& customer : sales.Customers)
        std::printf("%-30s%8d%14.2f\n", customer.Name.GetAnsiText(), customer.Orders,
                    customer.Amount);
    std::printf("%-30s%8d%14.2f\n\n", "Total", sales.Orders, sales.Amount);
}

// White, in the screen's format. Sizes are in points.
VBitmap MakeSheet(VCanvas& canvas, int width, int height) {
    const Page page(canvas, 0);
    const VRect area(0, 0, page.GetPixels(width), page.GetPixels(height));
    const VBitmap sheet(area.width, area.height, 1, 32);
    canvas.SetBitmap(sheet);
    canvas.FillRectangle(area, &VBrush::GetWhiteBrush());
    return sheet;
}

// The files that are made of the sales, each on a thread of its own. The results are exit codes.
class Output : public VObject {
    VCLASS(Output, VObject)
public:
    Output(const Sales& sales, const VString& company) : fSales(sales), fCompany(company) {}

    unsigned long SavePicture(void*) {
        VCanvas canvas(VCanvas(), true);
        const VBitmap picture =
            MakeSheet(canvas, Page::kWidth + 2 * kMargin, Page::kHeight + 2 * kMargin);
        Page(canvas, kMargin).Draw(fSales, fCompany);
        return !picture.Save(GetFile("sales.bmp"), 24);
    }

    unsigned long SaveDocument(void*) {
        constexpr int kPaperMargin = 57;
        VPrinterCanvas printer("WINSPOOL", "PDF", nullptr);
        const VFilePath file = GetFile("sales.pdf");
        if (!printer.StartDocument("Sales", file.GetAnsiText()))
            return 1;
        const int height = printer.GetSize().height * 72 / printer.QueryCapability(LOGPIXELSY);
        Page page(printer, kPaperMargin, height - 2 * kPaperMargin);
        size_t drawn = 0;
        do {
            if (!printer.StartPage())
                return 1;
            drawn = page.DrawPart(fSales, fCompany, drawn);
            if (!printer.EndPage())
                return 1;
        } while (drawn < fSales.Customers.size());
        return !printer.EndDocument();
    }

    // Also plays the metafile back, at half its size.
    unsigned long SaveMetafile(void*) {
        constexpr int kWidth = Page::kWidth, kHeight = Page::kHeight;
        const VRect frame(0, 0, kWidth * 2540 / 72, kHeight * 2540 / 72);
        VMetafile metafile;
        VCanvas* recording =
            metafile.Create(GetFile("sales.vmf").GetAnsiText(), "Sales", "Report", nullptr, &frame);
        if (!recording)
            return 1;
        Page(*recording, 0).Draw(fSales, fCompany);
        if (!metafile.Close(true))
            return 1;
        VCanvas canvas(VCanvas(), true);
        const VBitmap preview = MakeSheet(canvas, kWidth / 2, kHeight / 2);
        return !metafile.Play(canvas, VRect(0, 0, preview.GetWidth(), preview.GetHeight())) ||
               !preview.Save(GetFile("preview.bmp"), 24);
    }

private:
    static constexpr int kMargin = 24;

    const Sales& fSales;
    const VString fCompany;
};

}  // namespace

int main() {
    VTransaction company;
    VString reason;
    if (!OpenCompany(company, GetFile("company.db"), reason)) {
        std::fprintf(stderr, "%s\n", reason.GetAnsiText());
        return 1;
    }
    const Sales sales = ReadSales(company);
    Print(sales);

    const VArray<VString> names = VApplication::GetCommandLine().Parse(" ", true, "\"\"");
    Output output(sales, GetCompany(names.GetCount() ? names[0] : VString()));
    struct {
        const char* Name;
        VThread Thread;
    } files[] = {
        {"sales.bmp", VCurrentThread::Create(&output, &Output::SavePicture)},
        {"sales.pdf", VCurrentThread::Create(&output, &Output::SaveDocument)},
        {"sales.vmf", VCurrentThread::Create(&output, &Output::SaveMetafile)},
    };
    int result = 0;
    for (auto& [name, thread] : files) {
        if (thread.Wait() && thread.GetExitCode() == 0)
            continue;
        std::fprintf(stderr, "Could not save %s\n", name);
        result = 1;
    }
    if (!result)
        std::printf("sales.bmp, sales.pdf, sales.vmf and, drawn from that, preview.bmp are in %s\n",
                    ::GetHostPath(GetFile("").GetAnsiText()));
    return result;
}
