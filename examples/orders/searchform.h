// Finds orders while one types what they are to have. It closes by OKEvent and by CancelEvent, when
// all orders may be shown again.
#pragma once

#include "localforms.h"
#include "vdialog.h"
#include "vlabel.h"
#include "vquery.h"
#include "vtextbox.h"

class SearchForm : public VModelessDialog {
    VCLASS(SearchForm, VModelessDialog)
public:
    explicit SearchForm(VQuery& orders);

    // Finds the same again, also after it was closed.
    void Search();

private:
    bool Find(VObject*, VEventData*);
    bool Finish(VObject*, VEventData*);

    VQuery& fOrders;
    struct {
        const char* Column;
        VStmtCompare Compare;
        VString (*Read)(const VString& typed);
        VTextBox Box{};
        VString Text{};  // that was typed
    } fConditions[5] = {{"Customer", VStmtCompare::Like, [](const VString& name) { return name; }},
                        {"Day", VStmtCompare::GreaterOrEqual, ReadDay},
                        {"Day", VStmtCompare::LessOrEqual, ReadDay},
                        {"Amount", VStmtCompare::GreaterOrEqual, ReadAmount},
                        {"Amount", VStmtCompare::LessOrEqual, ReadAmount}};
    VLabel fResult;
};
