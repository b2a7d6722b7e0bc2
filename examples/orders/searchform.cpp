#include "searchform.h"

#include "commands.h"
#include "vwindowevent.h"

SearchForm::SearchForm(VQuery& orders) : fOrders(orders) {
    unsigned int id = kSearchFields;
    for (VTextBox* box : {&fCustomer, &fFirstDay, &fLastDay, &fLeast, &fMost}) {
        box->SetWindowID(id++);
        AddControl(box);
        box->SetEventHandler(ChangeEvent, this, &SearchForm::Find);
    }
    fResult.SetWindowID(id);
    AddControl(&fResult);
    SetEventHandler(OKEvent, this, &SearchForm::Close);
    SetEventHandler(CancelEvent, this, &SearchForm::Close);
}

bool SearchForm::Find(VObject*, VEventData*) {
    const struct {
        const VTextBox& Box;
        const char* Column;
        VStmtCompare Compare;
    } conditions[] = {{fCustomer, "Customer", VStmtCompare::Like},
                      {fFirstDay, "Day", VStmtCompare::GreaterOrEqual},
                      {fLastDay, "Day", VStmtCompare::LessOrEqual},
                      {fLeast, "Amount", VStmtCompare::GreaterOrEqual},
                      {fMost, "Amount", VStmtCompare::LessOrEqual}};
    fOrders.ResetSearch();
    for (const auto& [box, column, compare] : conditions) {
        const VString text = box.GetText().Strip();
        if (compare == VStmtCompare::Like && !text.GetEmpty())
            fOrders.AddSearchParameter(column, "%" + text + "%", VStmtCondition::And, compare);
        else if (!text.GetEmpty())
            fOrders.AddSearchParameter(column, text, VStmtCondition::And, compare);
    }
    const bool isSearched = fOrders.Search();
    fOrders.DeleteSearchParameters();
    VString result("No orders");
    if (const int count = isSearched ? fOrders.GetRowCount(true) : 0)
        result.Sprintf(count == 1 ? "1 order" : "%d orders", count);
    fResult.SetText(result);
    return false;
}

bool SearchForm::Close(VObject*, VEventData*) {
    Dismiss(0);
    return true;
}
