// The customers, in a list above the fields of the selected one.
#pragma once

#include "customerfields.h"
#include "document.h"
#include "vlistview.h"

class CustomerDocument : public Document {
    VCLASS(CustomerDocument, Document)
public:
    explicit CustomerDocument(MainForm& frame);

    bool Can(int command) const override;
    void Do(int command) override;
    VString GetPlace() const override;
    Table Read() const override { return ReadTable(fList); }

private:
    void Fill() override;
    void Arrange(const VRect& room) override;
    RecordFields& GetFields() override { return fFields; }

    bool ListResized(VWindow*, VEventData*);
    bool KeyPressed(VObject*, VKeyPressEventData* data);
    bool ShowOrders(VObject*, VEventData*);

    VListView fList;
    CustomerFields fFields{fRecords};
};
