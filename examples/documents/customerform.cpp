#include "customerform.h"

#include "commctrl.h"
#include "vapplication.h"
#include "vicon.h"
#include "vwindowevent.h"

CustomerForm::CustomerForm(VMDIParent& frame, const char* town) {
    SetEventHandler(CreateEvent, this, &CustomerForm::Arrange);
    SetEventHandler(DestroyEvent, this, &CustomerForm::Ended);
    Create(&frame, town);
    SetIcon(VIcon(VStockIcon::Application));
}

bool CustomerForm::Arrange(VWindow*, VEventData*) {
    constexpr int kBar = 5;
    const VRect room = GetClientRectangle();
    const int left = room.width / 3, top = room.height * 3 / 5;
    const int right = left + kBar, bottom = top + kBar;
    constexpr VStyle kPlain = WS_CHILD | WS_VISIBLE;
    fCustomers.Create(this, VRect(0, 0, left, room.height), "",
                      kPlain | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS,
                      0);
    fOrders.Create(this, VRect(right, 0, room.width - right, top), "", kPlain | LVS_REPORT, 0);
    fNotes.Create(this, VRect(right, bottom, room.width - right, room.height - bottom),
                  "Deliver before noon, ask for Anna at the back door.",
                  kPlain | ES_MULTILINE | WS_VSCROLL, 0);
    fUprightBar.Create(this, VRect(left, 0, kBar, room.height));
    fLevelBar.Create(this, VRect(right, top, room.width - right, kBar));

    // The list of orders gets what the person makes of the document's size.
    fCustomers.SetResizePercentages(VRect(0, 0, 0, 100));
    fUprightBar.SetResizePercentages(VRect(0, 0, 0, 100));
    fOrders.SetResizePercentages(VRect(0, 0, 100, 100));
    fLevelBar.SetResizePercentages(VRect(0, 100, 100, 0));
    fNotes.SetResizePercentages(VRect(0, 100, 100, 0));

    const VTreeViewItemHandle customers = fCustomers.Add("Customers");
    for (const char* name : {"Baker & Sons", "Harbour Inn", "O'Neill", "Town Library"})
        fCustomers.Add(name, customers);
    fCustomers.Expand(customers);
    fOrders.AddColumn("Order", -1, 60);
    fOrders.AddColumn("Date", -1, 80);
    fOrders.AddColumn("Amount", -1, 70, VLVColumnAlignment::Right);
    const char* const orders[][3] = {{"1041", "03/04/1998", "120.00"},
                                     {"1042", "03/06/1998", "207.07"},
                                     {"1044", "03/10/1998", "381.21"}};
    for (const auto& [number, date, amount] : orders)
        fOrders.Add(number, -1, 0, -1, nullptr, 2, date, amount);
    return false;
}

bool CustomerForm::Ended(VWindow*, VEventData*) {
    VApplication::RegisterDeleteObject(this);
    return false;
}
