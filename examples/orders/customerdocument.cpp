#include "customerdocument.h"

#include "commands.h"
#include "commctrl.h"
#include "mainform.h"
#include "stretch.h"
#include "vwindowevent.h"
#include "winuser.h"

CustomerDocument::CustomerDocument(MainForm& frame)
    : Document(frame, "select * from customers order by name") {
    Open("Customers");
    if (fRecords.Open())
        fRecords.MoveFirst();
    fList.SetFocus();
}

void CustomerDocument::Fill() {
    const VStyle style =
        fList.GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | LVS_NOSORTHEADER;
    fList.SetEventHandler(ResizeEvent, this, &CustomerDocument::ListResized);
    fList.SetEventHandler(KeyDownEvent, this, &CustomerDocument::KeyPressed);
    fList.SetEventHandler(DoubleClickEvent, this, &CustomerDocument::ShowOrders);
    fList.Create(&fForm, VRect(), "", style, fList.GetDefaultExtendedStyle());
    fList.SetPopup(fFrame.GetRecordMenu());
    for (const auto& [title, width] :
         {std::pair("Customer", 200), std::pair("Contact", 130), std::pair("Street", 130),
          std::pair("Town", 100), std::pair("Phone", 90)})
        fList.AddColumn(title, -1, width);
    fList.SetSpecialStyle(LVS_EX_FULLROWSELECT | LVS_EX_GRIDLINES);
    fList.SetDataAutoHeaders(false);
    fList.SetDataColumns("Name Contact Street Town Phone");
    fList.SetDataTrackRow(true);
    fList.SetDataSource(&fRecords);
    fFields.Create(&fForm, VResourceID("CustomerFields"));
}

void CustomerDocument::Arrange(const VRect& room) {
    const VRect fields = fFields.GetRectangle();
    const int bottom = std::max(room.height - fields.height, room.height / 2);
    fList.Move(VRect(0, 0, room.width, bottom));
    fFields.Move(VRect(0, bottom, room.width, fields.height));
}

bool CustomerDocument::ListResized(VWindow*, VEventData*) {
    constexpr int kCustomer = 0;
    StretchColumn(fList, kCustomer);
    fList.EnsureIsVisible(fList.Retrieve(-1, LVNI_SELECTED));
    return false;
}

VString CustomerDocument::GetPlace() const {
    VString place("No customers");
    if (fList.GetCount())
        place.Sprintf("Customer %d of %d", fList.Retrieve(-1, LVNI_SELECTED) + 1, fList.GetCount());
    return place;
}

bool CustomerDocument::Can(int command) const {
    switch (command) {
    case kShowOrders: return fRecords.GetCurrentRow() > 0;
    default: return Document::Can(command);
    }
}

void CustomerDocument::Do(int command) {
    switch (command) {
    case kShowOrders: ShowOrders(nullptr, nullptr); break;
    case kRefresh: fRecords.Refresh(); break;
    case kFirst: fRecords.MoveFirst(); break;
    case kPrevious: fRecords.MovePrevious(); break;
    case kNext: fRecords.MoveNext(); break;
    case kLast: fRecords.MoveLast(); break;
    default: Document::Do(command); break;
    }
}

bool CustomerDocument::ShowOrders(VObject*, VEventData*) {
    if (fFields.Save())
        fFrame.ShowOrders(fRecords["Name"].GetValue().GetCHAR());
    return true;
}

bool CustomerDocument::KeyPressed(VObject*, VKeyPressEventData* data) {
    if (data->key != VK_DELETE)
        return false;
    fFields.Delete();
    return true;
}
