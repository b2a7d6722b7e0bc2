// Shows the options, and lets the person change them. ChangeEvent tells that others were applied.
#pragma once

#include "options.h"
#include "vbutton.h"
#include "vcheckbox.h"
#include "vcolor.h"
#include "vcombobox.h"
#include "vlabel.h"
#include "vpropertysheet.h"
#include "vtextbox.h"

// A page, whose controls show the options while it is open.
class OptionsPage : public VPropertySheetItem {
    VCLASS(OptionsPage, VPropertySheetItem)
protected:
    // They have the IDs from that one on.
    void AddControls(unsigned int id, std::initializer_list<VControl*> controls);

    // Tells the sheet that there is something to apply.
    bool NoteChange(VObject*, VEventData*);
};

class OrderOptions : public OptionsPage {
    VCLASS(OrderOptions, OptionsPage)
public:
    explicit OrderOptions(Options& options);

private:
    bool Begin(VObject*, VEventData*);
    bool ChooseColor(VObject*, VEventData*);

    Options& fOptions;
    VComboBox fFirstShown;
    VCheckBox fShowsPaid;
    VLabel fColor;
    VCommandButton fChooseColor;
};

class TextOptions : public OptionsPage {
    VCLASS(TextOptions, OptionsPage)
public:
    explicit TextOptions(Options& options);

private:
    bool Begin(VObject*, VEventData*);
    bool ChooseFont(VObject*, VEventData*);

    Options& fOptions;
    VTextBox fCompany;
    VLabel fSample;
    VCommandButton fChooseFont;
};

class OptionsSheet : public VPropertySheet {
    VCLASS(OptionsSheet, VPropertySheet)
public:
    // The options get what is applied, and so does the registry.
    explicit OptionsSheet(Options& options);

private:
    bool Apply(VObject*, VPropertySheetEventData* data);

    Options& fOptions;
    Options fChosen;
    OrderOptions fOrderPage{fChosen};
    TextOptions fTextPage{fChosen};
};
