#include "page.h"
#include "vbutton.h"
#include "vcommondialog.h"
#include "vlabel.h"
#include "vpropertysheet.h"

class DialogPage : public Page {
    VCLASS(DialogPage, Page)
public:
    DialogPage() : Page("Dialogs") {
        Place({&fFile, &fColor, &fFont, &fFind, &fOptions, &fText});
        fFile.SetEventHandler(ClickEvent, this, &DialogPage::ChooseFile);
        fColor.SetEventHandler(ClickEvent, this, &DialogPage::ChooseColor);
        fFont.SetEventHandler(ClickEvent, this, &DialogPage::ChooseFont);
        fFind.SetEventHandler(ClickEvent, this, &DialogPage::OpenSearch);
        fOptions.SetEventHandler(ClickEvent, this, &DialogPage::ShowOptions);
        fSearch.SetEventHandler(FindReplaceEvent, this, &DialogPage::TellSearch);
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

    VCommandButton fFile, fColor, fFont, fFind, fOptions;
    VLabel fText;
    VFileDialog fFiles;
    VColorDialog fColors;
    VFontDialog fFonts;
    VFindReplaceDialog fSearch;
};

std::unique_ptr<Page> MakeDialogPage() {
    return std::make_unique<DialogPage>();
}
