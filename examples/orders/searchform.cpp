#include "searchform.h"

#include "commands.h"
#include "vwindowevent.h"

SearchForm::SearchForm(RecordList& orders) : fOrders(orders) {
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
    VString all("true");
    std::vector<VDataValue> values;
    for (const auto& [condition, read, box] : fConditions)
        if (const VString value = read(box.GetText().Strip()); !value.GetEmpty()) {
            all += VString(" and ") + condition;
            values.push_back(value);
        }
    VString result("No orders");
    if (const int count = fOrders.Choose(all, values))
        result.Sprintf(count == 1 ? "1 order" : "%d orders", count);
    fResult.SetText(result);
    return false;
}

bool SearchForm::Finish(VObject*, VEventData*) {
    Dismiss(0);
    return true;
}
