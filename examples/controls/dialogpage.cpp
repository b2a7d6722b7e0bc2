#include "commdlg.h"
#include "page.h"
#include "vbutton.h"
#include "vcommondialog.h"
#include "vlabel.h"
#include "vpropertysheet.h"

class DialogPage : public Page {
    VCLASS(DialogPage, Page)
public:
    DialogPage() : Page("Dialogs") {
        Place({&fFile, &fColor, &fFont, &fFind, &fOptions, &fText, &fPage, &fPrint});
        fFile.SetEventHandler(ClickEvent, this, &DialogPage::ChooseFile);
        fColor.SetEventHandler(ClickEvent, this, &DialogPage::ChooseColor);
        fFont.SetEventHandler(ClickEvent, this, &DialogPage::ChooseFont);
        fFind.SetEventHandler(ClickEvent, this, &DialogPage::OpenSearch);
        fOptions.SetEventHandler(ClickEvent, this, &DialogPage::ShowOptions);
        fPage.SetEventHandler(ClickEvent, this, &DialogPage::SetUpPage);
        fPrint.SetEventHandler(ClickEvent, this, &DialogPage::PrintText);
        fPrinting.ChangeStyle(PD_USEDEVMODECOPIES | PD_NOSELECTION, true);
        fSearch.SetEventHandler(FindReplaceEvent, this, &DialogPage::TellSearch);
        VArray<VColor> own;  // which the person may change
        own.SetCount(16);
        for (int i = 0; i < own.GetCount(); ++i)
            own[i] = VColorValue::White;
        fColors.SetCustomColorList(own);
        const unsigned int margin = fPages.GetMetricUnits() ? 2000 : 1000;
        fPages.SetPageMargins({margin, margin, margin, margin});
    }

private:
    bool ChooseFile(VWindow*, VEventData*) {
        fFiles.SetOwner(this);
        if (fFiles.PromptForOpen())
            fText.SetText(fFiles.GetFilePath());
        return true;
    }

    bool ChooseColor(VWindow*, VEventData*) {
        if (fColors.Prompt(this, ""))
            fText.SetForeColor(fColors.GetColor());
        return true;
    }

    bool ChooseFont(VWindow*, VEventData*) {
        if (fFonts.Prompt(this, "", fText.GetFont()))
            fText.SetFont(fFonts.GetFont());
        return true;
    }

    bool OpenSearch(VWindow*, VEventData*) { return fSearch.PromptForFind(this, "", "apple"); }

    bool TellSearch(VFindReplaceDialog*, VEventData*) {
        fText.SetText("Searched for " + fSearch.GetFindText());
        return true;
    }

    bool ShowOptions(VWindow*, VEventData*) {
        VPropertySheetItem pages[2];
        VResourceID templates[] = {"DeliveryOptions", "PrintingOptions"};
        VPropertySheetInfo infos[2];
        for (int i = 0; i < 2; ++i) {
            infos[i].page = &pages[i];
            infos[i].templateID = &templates[i];
        }
        VPropertySheet options(false, nullptr, "Options", false, 0, infos, 2);
        fText.SetText(options.Create(this) ? "The options were taken" : "The options stay");
        return true;
    }

    bool SetUpPage(VWindow*, VEventData*) {
        fPages.SetPrinterData(fPrinting.GetPrinterData());
        if (fPages.Prompt(this, ""))
            fPrinting.SetPrinterData(fPages.GetPrinterData());
        return true;
    }

    bool PrintText(VWindow*, VEventData*) {
        constexpr int kInch = 600;
        if (!fPrinting.Prompt(this, ""))
            return true;
        VPrinterCanvas printer = fPrinting.GetPrinterCanvas();
        if (printer.StartDocument("Controls") && printer.StartPage())
            printer.DrawText(VPoint(kInch, kInch), fText.GetText().GetAnsiText());
        fText.SetText(printer.EndDocument() ? "The text is printed" : "The text can't be printed");
        return true;
    }

    VCommandButton fFile, fColor, fFont, fFind, fOptions, fPage, fPrint;
    VLabel fText;
    VFileDialog fFiles;
    VColorDialog fColors;
    VFontDialog fFonts;
    VFindReplaceDialog fSearch;
    VPageSetupDialog fPages;
    VPrintDialog fPrinting;
};

std::unique_ptr<Page> MakeDialogPage() {
    return std::make_unique<DialogPage>();
}
