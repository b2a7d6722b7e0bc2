#include "page.h"
#include "vhotkey.h"
#include "vmaskedtextbox.h"
#include "vtextbox.h"
#include "vupdown.h"
#include "winuser.h"

class FieldPage : public Page {
    VCLASS(FieldPage, Page)
public:
    FieldPage() : Page("Fields") {
        Place({&fPlain, &fNumber, &fPassword, &fReadOnly, &fDisabled, &fNotes, &fKey, &fPhone,
               &fDay});
        SetEventHandler(CreateEvent, this, &FieldPage::ShowStates);
    }

private:
    bool ShowStates(VWindow*, VEventData*) {
        fPlain.SetText("12 Main Street");
        fNumber.SetText("381.21");
        fPassword.SetText("secret");
        fReadOnly.SetText("Read-only");
        fDisabled.SetText("Disabled");
        fNotes.SetText("Deliver before noon, ask for Anna at the back door.\r\n\r\n"
                       "The gate is closed on Mondays.");
        fKey.SetHotKey({2, VK_F5});
        fPhone.SetInputMask("(###) ###-####");
        fPhone.SetText("5551234567");
        fDay.SetInputMask("##/##/####");
        fDay.SetOutputFormat("D:www d mmm yyyy");
        fDay.SetText("03071999");
        fCopies.Create(this, VRect(96, 256, 60, 21));
        fCopies.GetBuddy()->ChangeStyle(WS_TABSTOP, true);
        fCopies.GetBuddy()->SetZOrder(fNotes.GetZOrder() + 2);  // behind its label, as keys find it
        fCopies.SetRange(VRange(1, 99));
        fCopies.SetValue(2);
        return false;
    }

    VTextBox fPlain, fNumber, fPassword, fReadOnly, fDisabled, fNotes;
    VHotKey fKey;
    VMaskedTextBox fPhone, fDay;
    VUpDown fCopies{true};
};

std::unique_ptr<Page> MakeFieldPage() {
    return std::make_unique<FieldPage>();
}
