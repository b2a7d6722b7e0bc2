#include "customerdocument.h"

#include "commands.h"
#include "mainform.h"
#include "vwindowevent.h"

CustomerList::CustomerList(VQuery& customers)
    : RecordList(customers, "customers",
                 {{"Number", "Number", Kind::Number, 70},
                  {"Name", "Customer", Kind::Text, 0},
                  {"Contact", "Contact", Kind::Text, 130},
                  {"Street", "Street", Kind::Text, 130},
                  {"Town", "Town", Kind::Text, 100},
                  {"Phone", "Phone", Kind::Text, 90}},
                 1) {}

CustomerDocument::CustomerDocument(MainForm& frame) : Document(frame, "Customer") {
    Open("Customers");
    fList.Choose("true");
    fList.SetFocus();
}

void CustomerDocument::Fill() {
    fList.Create(&fForm);
    fFields.SetEventHandler(SelectEvent, this, &CustomerDocument::ShowOrders);
    fFields.Create(&fForm, VResourceID("CustomerFields"));
}

void CustomerDocument::Arrange(const VRect& room) {
    const VSize fields = fFields.GetSizeWithin(VSize(room.width, room.height - room.height / 2));
    const int bottom = room.height - fields.height;
    fList.Move(VRect(0, 0, room.width, bottom));
    fFields.Move(VRect(0, bottom, fields.width, fields.height));
}

bool CustomerDocument::Can(int command) const {
    return command == kShowOrders ? fRecords.GetCurrentRow() > 0 : Document::Can(command);
}

void CustomerDocument::Do(int command) {
    if (command == kShowOrders)
        ShowOrders(nullptr, nullptr);
    else
        Document::Do(command);
}

bool CustomerDocument::ShowOrders(VObject*, VEventData*) {
    if (fFields.Save())
        fFrame.ShowOrders(fRecords["Name"].GetValue().GetCHAR());
    return true;
}
