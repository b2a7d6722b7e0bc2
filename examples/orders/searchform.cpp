#include "searchform.h"

#include "commands.h"
#include "vwindowevent.h"

SearchForm::SearchForm(RecordList& orders) : fOrders(orders) {
    unsigned int id = kSearchFields;
    for (auto& condition : fConditions) {
        condition.Box.SetWindowID(id++);
        AddControl(&condition.Box);
        condition.Box.SetEventHandler(ChangeEvent, this, &SearchForm::Typed);
    }
    fResult.SetWindowID(id);
    AddControl(&fResult);
    fPause.SetEventHandler(TimerEvent, this, &SearchForm::Find);
    SetEventHandler(OKEvent, this, &SearchForm::Accept);
    SetEventHandler(CancelEvent, this, &SearchForm::GiveUp);
}

// Among a million orders each search takes a moment.
bool SearchForm::Typed(VObject*, VEventData*) {
    constexpr unsigned long kPause = 200;
    fPause.Start(kPause, 1);
    return false;
}

bool SearchForm::Find(VObject*, VEventData*) {
    if (!GetHandle())  // closed in the pause
        return false;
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

bool SearchForm::Accept(VObject*, VEventData*) {
    if (fPause.Stop())
        Find(nullptr, nullptr);
    Dismiss(0);
    return true;
}

bool SearchForm::GiveUp(VObject*, VEventData*) {
    Dismiss(0);
    return true;
}
