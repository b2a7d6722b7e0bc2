#include "page.h"
#include "vtextbox.h"

class FieldPage : public Page {
    VCLASS(FieldPage, Page)
public:
    FieldPage() : Page("Fields") {
        Place({&fPlain, &fNumber, &fPassword, &fReadOnly, &fDisabled, &fNotes});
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
        return false;
    }

    VTextBox fPlain, fNumber, fPassword, fReadOnly, fDisabled, fNotes;
};

std::unique_ptr<Page> MakeFieldPage() {
    return std::make_unique<FieldPage>();
}
