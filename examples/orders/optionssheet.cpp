#include "optionssheet.h"

#include "taskids.h"
#include "vcommondialog.h"
#include "vmessagebox.h"
#include "vwindowevent.h"

void OptionsPage::AddControls(unsigned int id, std::initializer_list<VControl*> controls) {
    for (VControl* control : controls) {
        control->SetWindowID(id++);
        AddControl(control);
    }
}

bool OptionsPage::NoteChange(VObject*, VEventData*) {
    GetSheet()->SetChanged(true);
    return false;
}

// --- Orders ---

OrderOptions::OrderOptions(Options& options) : fOptions(options) {
    AddControls(kOrderOptions, {&fFirstShown, &fShowsPaid, &fColor, &fChooseColor});
    fFirstShown.SetFDXDataSource(&fOptions.FirstShown);
    fShowsPaid.SetFDXDataSource(&fOptions.ShowsPaid);
    SetEventHandler(CreateEvent, this, &OrderOptions::Begin);
    fChooseColor.SetEventHandler(ClickEvent, this, &OrderOptions::ChooseColor);
}

bool OrderOptions::Begin(VObject*, VEventData*) {
    for (const char* orders : {"All orders", "Orders to deliver", "Payments to collect"})
        fFirstShown.Add(orders);
    FDXInitializeControls();
    fColor.SetBackColor(fOptions.UnpaidColor);
    fFirstShown.SetEventHandler(SelectEvent, this, &OrderOptions::NoteChange);
    fShowsPaid.SetEventHandler(ClickEvent, this, &OrderOptions::NoteChange);
    return false;
}

bool OrderOptions::ChooseColor(VObject*, VEventData*) {
    VColorDialog dialog;
    dialog.SetColor(fOptions.UnpaidColor);
    if (dialog.Prompt(this, "Color of unpaid orders")) {
        fOptions.UnpaidColor = dialog.GetColor();
        fColor.SetBackColor(fOptions.UnpaidColor);
        NoteChange(nullptr, nullptr);
    }
    return true;
}

// --- Texts ---

TextOptions::TextOptions(Options& options) : fOptions(options) {
    AddControls(kTextOptions, {&fCompany, &fSample, &fChooseFont});
    fCompany.SetFDXDataSource(&fOptions.Company);
    SetEventHandler(CreateEvent, this, &TextOptions::Begin);
    fChooseFont.SetEventHandler(ClickEvent, this, &TextOptions::ChooseFont);
}

bool TextOptions::Begin(VObject*, VEventData*) {
    FDXInitializeControls();
    fSample.SetFont(fOptions.NotesFont);
    fCompany.SetEventHandler(ChangeEvent, this, &TextOptions::NoteChange);
    return false;
}

bool TextOptions::ChooseFont(VObject*, VEventData*) {
    VFontDialog dialog;
    if (dialog.Prompt(this, "Font of the notes", fOptions.NotesFont)) {
        fOptions.NotesFont = dialog.GetFont();
        fSample.SetFont(fOptions.NotesFont);
        NoteChange(nullptr, nullptr);
    }
    return true;
}

// --- The sheet ---

OptionsSheet::OptionsSheet(Options& options)
    : VPropertySheet(false, nullptr, "Options", false, 0, nullptr, 0), fOptions(options),
      fChosen(options) {
    Add({.page = &fOrderPage,
         .templateID = new VResourceID("OrderOptions"),
         .ownsTemplateID = true});
    Add({.page = &fTextPage, .templateID = new VResourceID("TextOptions"), .ownsTemplateID = true});
    SetEventHandler(ApplyNowOrOKEvent, this, &OptionsSheet::Apply);
}

// Pages that were never shown have no window, and nothing to tell.
bool OptionsSheet::Apply(VObject*, VPropertySheetEventData* data) {
    for (OptionsPage* page : std::initializer_list<OptionsPage*>{&fOrderPage, &fTextPage})
        if (page->GetHandle())
            page->FDXUpdateControls();
    if (!fChosen.Write()) {
        VMessageBox::Message(this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Options",
                             "The options can't be stored.");
        data->result = 0;
        return true;
    }
    fOptions = fChosen;
    CallEventHandler(ChangeEvent, this);
    return true;
}
