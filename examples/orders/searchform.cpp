#include "searchform.h"

#include "commands.h"
#include "vwindowevent.h"

SearchForm::SearchForm(VQuery& orders) : fOrders(orders) {
    unsigned int id = kSearchFields;
    for (auto& condition : fConditions) {
        condition.Box.SetWindowID(id++);
        AddControl(&condition.Box);
        condition.Box.SetEventHandler(ChangeEvent, this, &SearchForm::Find);
    }
    fResult.SetWindowID(id);
    AddControl(&fResult);
    SetEventHandler(OKEvent, this, &SearchForm::Finish);
    SetEventHandler(CancelEvent, this, &SearchForm::Finish);
}

bool SearchForm::Find(VObject*, VEventData*) {
    for (auto& condition : fConditions)
        condition.Text = condition.Read(condition.Box.GetText().Strip());
    Search();
    return false;
}

void SearchForm::Search() {
    fOrders.ResetSearch();
    for (const auto& [column, compare, read, box, text] : fConditions)
        if (!text.GetEmpty())
            fOrders.AddSearchParameter(column,
                                       compare == VStmtCompare::Like ? "%" + text + "%" : text,
                                       VStmtCondition::And, compare);
    VString result("No orders");
    if (const int count = fOrders.Search() ? fOrders.GetRowCount(true) : 0)
        result.Sprintf(count == 1 ? "1 order" : "%d orders", count);
    fOrders.DeleteSearchParameters();
    fResult.SetText(result);
}

bool SearchForm::Finish(VObject*, VEventData*) {
    Dismiss(0);
    return true;
}
