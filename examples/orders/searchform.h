// Finds orders while one types what they are to have, in the pauses. It closes by OKEvent and by
// CancelEvent, when all orders may be shown again.
#pragma once

#include "localforms.h"
#include "recordlist.h"
#include "vdialog.h"
#include "vlabel.h"
#include "vtextbox.h"
#include "vtimer.h"

class SearchForm : public VModelessDialog {
    VCLASS(SearchForm, VModelessDialog)
public:
    explicit SearchForm(RecordList& orders);

private:
    bool Typed(VObject*, VEventData*);
    bool Find(VObject*, VEventData*);
    bool Accept(VObject*, VEventData*);
    bool GiveUp(VObject*, VEventData*);

    RecordList& fOrders;
    struct {
        const char* Text;
        VString (*Read)(const VString& typed);
        VTextBox Box{};
    } fConditions[5] = {{"customer like '%' || ? || '%'", [](const VString& name) { return name; }},
                        {"day >= ?", ReadDay},
                        {"day <= ?", ReadDay},
                        {"amount >= ?", ReadAmount},
                        {"amount <= ?", ReadAmount}};
    VLabel fResult;
    VTimer fPause;
};
