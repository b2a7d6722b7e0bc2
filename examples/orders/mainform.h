// The main window: customers, orders and the fields of the selected one, with a menu of all that
// can be done with them.
#pragma once

#include <memory>

#include "customertree.h"
#include "orderfields.h"
#include "orderlines.h"
#include "orderlist.h"
#include "searchform.h"
#include "vdatanavigator.h"
#include "vdatatarget.h"
#include "vdocking.h"
#include "vmenu.h"
#include "vtoolbar.h"

class MainForm : public VModelessDialog {
    VCLASS(MainForm, VModelessDialog)
public:
    explicit MainForm(VTransaction& company);

    void AdjustClientRectangle(VRect& area, bool move) override;

private:
    bool New(VObject*, VEventData*);
    bool Copy(VObject*, VEventData*);
    bool Save(VObject*, VEventData*);
    bool Undo(VObject*, VEventData*);
    bool Delete(VObject*, VEventData*);
    bool Find(VObject*, VEventData*);
    bool ShowAll(VObject*, VEventData*);
    bool Refresh(VObject*, VEventData*);
    bool Print(VObject*, VEventData*);
    bool Exit(VObject*, VEventData*);
    bool About(VObject*, VEventData*);

    bool Pressed(VWindow*, VToolbarEventData* data);
    bool FloatingBarClosed(VWindow* bar, VEventData*);
    bool Navigated(VObject*, VDataNavigatorEventData* data);
    bool ListKeyPressed(VObject*, VKeyPressEventData* data);
    bool EditSelected(VObject*, VEventData*);
    bool PointedAt(VWindow*, VMessageEventData* data);
    bool OrderStored(VObject*, VEventData*);
    bool SearchGivenUp(VObject*, VEventData*);
    bool ShowPlace(VObject*, VEventData*);
    bool SplitterMoved(VWindow*, VEventData*);
    bool StateChanged(VObject*, VDataAvailableEventData* data);
    bool Resized(VWindow*, VResizeEventData* data);
    bool Closing(VObject*, VEventData*);
    bool Ended(VWindow*, VEventData*);

    void MakeCommands();
    void MakeToolbar();

    VQuery fOrders;
    VDataTarget fState{this, VDataTargetType::Navigator};
    VToolbar fToolbar;
    VDataNavigator fNavigator;
    VVSplitBar fSplitter;
    CustomerTree fCustomers{fOrders};
    OrderList fList{fOrders};
    OrderFields fFields{fOrders};
    OrderLines fLines{fOrders, fFields};
    std::unique_ptr<SearchForm> fSearch;
    VMenu fMenu;  // the last one, since its end lays out the form once more
};
