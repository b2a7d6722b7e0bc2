#include "page.h"
#include "vcheckbox.h"
#include "vpicturebutton.h"

class ButtonPage : public Page {
    VCLASS(ButtonPage, Page)
public:
    ButtonPage() : Page("Buttons") {
        Place({&fPlain, &fDefault, &fPressed, &fDisabled, &fLines, &fPicture, &fIcon, &fGrayIcon,
               &fDown, &fOff, &fOn, &fSome, &fGrayOff, &fGrayOn, &fCash, &fInvoice, &fDebit,
               &fGrayOption});
        SetEventHandler(CreateEvent, this, &ButtonPage::ShowStates);
    }

private:
    bool ShowStates(VWindow*, VEventData*) {
        fPlain.SetToolTipText("What a button does, in a few words");
        fPressed.SetPressed(true);
        fPicture.SetBitmap(VBitmap(VStockBitmap::Check));
        for (VPictureButton* button : {&fIcon, &fGrayIcon})
            button->SetIcon(VIcon(VStockIcon::Asterisk));
        for (VCheckBox* box : {&fDown, &fOn, &fGrayOn})
            box->SetChecked(true);
        fSome.SetState(2);
        fInvoice.SetChecked(true);
        fGrayOption.SetChecked(true);
        return false;
    }

    VCommandButton fPlain, fDefault, fPressed, fDisabled, fLines;
    VPictureButton fPicture, fIcon, fGrayIcon;
    VCheckBox fDown, fOff, fOn, fSome, fGrayOff, fGrayOn;
    VOptionButton fCash, fInvoice, fDebit, fGrayOption;
};

std::unique_ptr<Page> MakeButtonPage() {
    return std::make_unique<ButtonPage>();
}
