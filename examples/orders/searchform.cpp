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
    VString* text = fTexts;
    for (const VTextBox* box : {&fCustomer, &fFirstDay, &fLastDay, &fLeast, &fMost})
        *text++ = box->GetText().Strip();
    Search();
    return false;
}

void SearchForm::Search() {
    constexpr struct {
        const char* Column;
        VStmtCompare Compare;
    } kConditions[] = {{"Customer", VStmtCompare::Like},
                       {"Day", VStmtCompare::GreaterOrEqual},
                       {"Day", VStmtCompare::LessOrEqual},
                       {"Amount", VStmtCompare::GreaterOrEqual},
                       {"Amount", VStmtCompare::LessOrEqual}};
    fOrders.ResetSearch();
    const VString* text = fTexts;
    for (const auto& [column, compare] : kConditions) {
        const VString wanted = *text++;
        if (!wanted.GetEmpty())
            fOrders.AddSearchParameter(column,
                                       compare == VStmtCompare::Like ? "%" + wanted + "%" : wanted,
                                       VStmtCondition::And, compare);
    }
    VString result("No orders");
    if (const int count = fOrders.Search() ? fOrders.GetRowCount(true) : 0)
        result.Sprintf(count == 1 ? "1 order" : "%d orders", count);
    fOrders.DeleteSearchParameters();
    fResult.SetText(result);
}

bool SearchForm::Close(VObject*, VEventData*) {
    Dismiss(0);
    return true;
}
