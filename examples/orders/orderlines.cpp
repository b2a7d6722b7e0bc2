#include "orderlines.h"

#include "commands.h"
#include "commctrl.h"
#include "orderfields.h"
#include "stretch.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "winuser.h"

OrderLines::OrderLines(VQuery& orders, OrderFields& fields)
    : fOrders(orders), fFields(fields), fLines(orders.GetTransactionObject()),
      fArticles(orders.GetTransactionObject()), fPictures(orders.GetTransactionObject()) {
    unsigned int id = kOrderLines;
    for (VControl* control :
         std::initializer_list<VControl*>{&fList, &fPicture, &fArticle, &fAdd, &fRemove}) {
        control->SetWindowID(id++);
        AddControl(control);
    }
    fList.SetResizePercentages(VRect(0, 0, 100, 100));
    fArticle.SetResizePercentages(VRect(0, 0, 100, 0));
    SetEventHandler(CreateEvent, this, &OrderLines::Bind);
    SetEventHandler(DataAvailableEvent, this, &OrderLines::OrderChanged);
    fList.SetEventHandler(ResizeEvent, this, &OrderLines::Resized);
    fList.SetEventHandler(ChangeEvent, this, &OrderLines::LineChosen);
    fList.SetEventHandler(EndLabelEditEvent, this, &OrderLines::QuantityTyped);
    fList.SetEventHandler(KeyDownEvent, this, &OrderLines::KeyPressed);
    fAdd.SetEventHandler(ClickEvent, this, &OrderLines::Add);
    fRemove.SetEventHandler(ClickEvent, this, &OrderLines::Remove);
}

bool OrderLines::Bind(VWindow*, VEventData*) {
    fLines.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    fLines.SetSQL("select * from lines where ordernumber = ? order by number");
    fPictures.SetSQL("select picture from articles where name = ?");
    fArticles.SetSQL("select name from articles order by name");

    fList.AddColumn("Quantity", -1, 60);
    fList.AddColumn("Article", -1, 110);
    fList.AddColumn("Price", -1, 60, VLVColumnAlignment::Right);
    fList.SetSpecialStyle(LVS_EX_FULLROWSELECT);
    fList.SetDataAutoHeaders(false);
    fList.SetDataColumns("Quantity Article Price");
    fList.SetDataTrackRow(true);
    fList.SetDataSource(&fLines);
    fPicture.SetDataColumns("Picture");
    fPicture.SetDataSource(&fPictures);
    fArticle.SetDataLookupColumns("Name");
    fArticle.SetDataLookupSource(&fArticles);
    fArticle.DataFetchLookupItems();
    fArticle.SetSelected(0);
    fOrder.SetDataSource(&fOrders);
    return false;
}

// --- What is shown ---

bool OrderLines::OrderChanged(VObject*, VDataAvailableEventData*) {
    const bool isThere = fOrders.GetEditMode() != VDSEditMode::Adding && !fOrders.GetEmpty();
    const long number = isThere ? fOrders["Number"].GetValue().GetSLONG() : 0;
    if (number != fNumber) {
        fNumber = number;
        Read();
    }
    return true;
}

void OrderLines::Read() {
    fLines.SetParameter(1, fNumber);
    if (fLines.Open())
        fLines.MoveFirst();
    ShowPicture();
}

bool OrderLines::Resized(VWindow*, VEventData*) {
    constexpr int kArticle = 1;
    StretchColumn(fList, kArticle);
    return false;
}

bool OrderLines::LineChosen(VObject*, VEventData*) {
    ShowPicture();
    return false;
}

void OrderLines::ShowPicture() {
    const VString article = fLines["Article"].GetValue().GetCHAR();
    fRemove.SetEnabled(!article.GetEmpty());
    if (article == fPictured)
        return;
    fPictured = article;
    fPictures.SetParameter(1, article);
    if (fPictures.Open())
        fPictures.MoveFirst();
}

// --- What the person changes ---

bool OrderLines::Add(VObject*, VEventData*) {
    if (!fFields.Save() || !fNumber)
        return true;
    VQuery price(fOrders.GetTransactionObject());
    price.SetSQL("select price from articles where name = ?");
    price.SetParameter(1, fArticle.GetText());
    if (price.Open() && price.MoveFirst() && fLines.Add(false, true)) {
        fLines["OrderNumber"].SetValue(fNumber);
        fLines["Quantity"].SetValue(1);
        fLines["Article"].SetValue(fArticle.GetText());
        fLines["Price"].SetValue(price[1].GetValue());
        fLines.Update();
        fLines.MoveLast();
        SumUp();
    }
    return true;
}

bool OrderLines::Remove(VObject*, VEventData*) {
    if (fLines.Delete())
        SumUp();
    return true;
}

bool OrderLines::KeyPressed(VObject*, VKeyPressEventData* data) {
    if (data->key == VK_F2)
        fList.EditLabel(fList.Retrieve(-1, LVNI_SELECTED));
    return data->key == VK_F2 || (data->key == VK_DELETE && Remove(nullptr, nullptr));
}

// Stored at once, since the person may be leaving the order.
bool OrderLines::QuantityTyped(VObject*, VListViewItemEventData* data) {
    if (!data->text)
        return true;
    const VString text(data->text);
    bool isNumber;
    const long quantity = text.Strip().GetLong(&isNumber);
    if (!isNumber || quantity < 1) {
        VMessageBox::Message(this, VMessageBoxLevel::Warning, VMessageBoxButton::OK, "Orders",
                             ("\"" + text + "\" is no quantity.").GetAnsiText());
        return true;
    }
    fLines["Quantity"].SetValue(quantity);
    if (fLines.Update())
        SumUp();
    return true;
}

void OrderLines::SumUp() {
    VQuery sum(fOrders.GetTransactionObject());
    sum.SetSQL("select sum(quantity * price) from lines where ordernumber = ?");
    sum.SetParameter(1, fNumber);
    if (fFields.Save() && sum.Open() && sum.MoveFirst() && fOrders.Edit()) {
        fOrders["Amount"].SetValue(sum[1].GetValue().GetDOUBLE());
        fFields.Save();
    }
    ShowPicture();
}
