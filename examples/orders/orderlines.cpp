#include "orderlines.h"

#include <utility>

#include "commands.h"
#include "company.h"
#include "orderfields.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "winuser.h"

OrderLines::OrderLines(VQuery& orders, OrderFields& fields)
    : fOrders(orders), fFields(fields), fLines(orders.GetTransactionObject()),
      fPictures(orders.GetTransactionObject()) {
    unsigned int id = kOrderLines;
    for (VControl* control : std::initializer_list<VControl*>{&fList, &fPicture, &fAdd, &fRemove}) {
        control->SetWindowID(id++);
        control->SetResizePercentages(VRect(100, 0, 0, 0));
        AddControl(control);
    }
    fList.SetResizePercentages(VRect(0, 0, 100, 100));
    SetEventHandler(CreateEvent, this, &OrderLines::Bind);
    SetEventHandler(UserEvent, this, &OrderLines::AmountGivenUp);
    SetEventHandler(DestroyEvent, this, &OrderLines::Ended);
    SetEventHandler(DataAvailableEvent, this, &OrderLines::StateChanged);
    fLines.SetEventHandler(ValidateDataEvent, this, &OrderLines::LineLeft);
    fLines.SetEventHandler(DatabaseErrorEvent, this, &OrderLines::LineRefused);
    fList.SetEventHandler(SelectEvent, this, &OrderLines::LineChosen);
    fList.SetEventHandler(KeyDownEvent, this, &OrderLines::KeyPressed);
    fList.SetEventHandler(UserEvent, this, &OrderLines::LineTyped);
    fAdd.SetEventHandler(ClickEvent, this, &OrderLines::Add);
    fRemove.SetEventHandler(ClickEvent, this, &OrderLines::Remove);
}

bool OrderLines::Bind(VWindow*, VEventData*) {
    fLines.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    fLines.SetSQL("select * from lines where ordernumber = ? order by number");
    fPictures.SetSQL("select picture from articles where name = ?");
    fList.Bind();
    fPicture.SetDataColumns("Picture");
    fPicture.SetDataSource(&fPictures);
    fOrder.SetDataSource(&fOrders);
    fLine.SetDataSource(&fLines);
    fOrders.SetEventHandler(ValidateDataEvent, this, &OrderLines::OrderLeft);
    Read();
    return false;
}

bool OrderLines::StateChanged(VObject*, VDataAvailableEventData* data) {
    if (data->Source == &fOrders)
        OrderChanged(data->Reason != VDataReason::EditModeChanged);
    else
        LineChanged();
    return true;
}

// --- What is shown ---

// Giving up the changes of an order shows it again, and gives up those of its lines, too. What is
// stored of them still counts.
void OrderLines::OrderChanged(bool isShown) {
    const bool isEditing = fOrders.GetEditMode() != VDSEditMode::None;
    if (fIsEditing && !isEditing)
        fLines.CancelUpdate();
    if (!isEditing && std::exchange(fIsSummed, false) && isShown)
        PostUserEvent(this, fUnsummed = fNumber);  // the query is still at it
    const bool isNew = fOrders.GetEditMode() == VDSEditMode::Adding;
    const bool isThere = !isNew && !fOrders.GetEmpty();
    fAdd.SetEnabled(isNew || isThere);
    const long number = isThere ? fOrders["Number"].GetValue().GetSLONG() : 0;
    if (std::exchange(fNumber, number) == number)
        return;
    fList.SetLiveEditMode(false);  // it would go on in another line
    ReadAndSelect(1);
}

void OrderLines::Read() {
    ReadAndSelect(fLines.GetCurrentRow());
}

void OrderLines::ReadAndSelect(int32_t line) {
    fLines.SetParameter(1, fNumber);
    if (fLines.Open() && !fLines.Move(line, true, VDSMoveType::Absolute, true))
        fLines.MoveFirst();
    LineChosen(nullptr, nullptr);
}

bool OrderLines::LineChosen(VObject*, VEventData*) {
    const VString article = fLines["Article"].GetValue().GetCHAR();
    const bool canRemove = !fLines.GetEmpty() || fIsEditing;
    if (!canRemove && fRemove.GetFocus())
        fList.SetFocus();
    fRemove.SetEnabled(canRemove);
    if (article == fPictured)
        return false;
    fPictured = article;
    fPictures.SetParameter(1, article);
    if (fPictures.Open())
        fPictures.MoveFirst();
    return false;
}

// --- What is stored ---

void OrderLines::LineChanged() {
    const bool isEditing = fLines.GetEditMode() != VDSEditMode::None;
    if (std::exchange(fIsEditing, isEditing) == isEditing)
        return;
    if (isEditing)
        HoldOrder();
    else if (std::exchange(fIsStored, false))
        SumUp();
    else if (!fIsLeaving && !fOrders.GetRowTargetChanged())
        fOrders.CancelUpdate();  // only the line was being edited
    LineChosen(nullptr, nullptr);
}

// So that the line is stored before the query goes to another order.
void OrderLines::HoldOrder() {
    if (fOrders.GetRowChanged() || !fOrders.Edit())
        return;
    fOrders.SetRowChanged(true);
    fOrders.SetRowTargetChanged(false);  // until somebody types into the order itself
}

bool OrderLines::HasArticle() const {
    return !fLines["Article"].GetValue().GetCHAR().GetEmpty();
}

bool OrderLines::HasQuantity() const {
    return fLines["Quantity"].GetValue().GetSLONG() >= 1;
}

// An article brings its price when the cell in which it was chosen is left.
bool OrderLines::OrderLeft(VObject*, VValidateDataEventData* data) {
    const bool wasLeaving = std::exchange(fIsLeaving, true);
    if (fIsEditing)
        fList.EndEdit();
    data->Cancel = !Store(fLines);
    fIsLeaving = wasLeaving;
    return data->Cancel;
}

// What is missing is asked for when the line is left.
bool OrderLines::LineTyped(VObject*, VEventData*) {
    const bool isNew = fLines.GetEditMode() == VDSEditMode::Adding;
    if (!HasArticle() || !HasQuantity() || !Store(fLines))
        return true;
    LineChosen(nullptr, nullptr);
    if (isNew)
        fList.GoOn();
    return true;
}

// A new line is given up as long as it has no article.
bool OrderLines::LineLeft(VObject*, VValidateDataEventData* data) {
    if (!data->Perform || data->Kind == data->kDelete)
        return false;
    data->Perform = HasArticle();
    data->Cancel = data->Perform && !HasQuantity();
    if (data->Cancel)
        VMessageBox::Message(this, VMessageBoxLevel::Warning, VMessageBoxButton::OK, "Orders",
                             "How many are wanted?");
    fIsStored = data->Perform && !data->Cancel;
    return true;
}

bool OrderLines::LineRefused(VObject*, VDatabaseErrorEventData* data) {
    fIsStored &= data->Warning;
    return fFields.TellError(&fLines, data);
}

// Others may have changed the articles, too. On a full disk the person gives it up once more.
bool OrderLines::AmountGivenUp(VObject*, VUserEventData* data) {
    fUnsummed = 0;
    if (static_cast<long>(data->value) != fNumber)
        return true;
    Read();
    SumUp();
    fIsSummed = false;
    return true;
}

// The order was given up by closing its window, where nothing can be shown any more.
bool OrderLines::Ended(VWindow*, VEventData*) {
    if (!fUnsummed)
        return false;
    VQuery amount(fOrders.GetTransactionObject());
    amount.SetParameter(1, fUnsummed);
    amount.Execute("update orders set amount = (select coalesce(sum(quantity * price), 0) "
                   "from lines where ordernumber = orders.number) where number = ?");
    return false;
}

// The amount is to be seen also when the order can't be saved yet.
void OrderLines::SumUp() {
    const VDataValue sum = Ask(
        *fOrders.GetTransactionObject(),
        "select coalesce(sum(quantity * price), 0) from lines where ordernumber = ?", {fNumber});
    if (sum.GetType() != VDataType::Null && fOrders.Edit()) {
        VString amount;
        amount.Sprintf("%.2f", sum.GetDOUBLE());
        fOrders.DataRequest(VDataAction::None, VDataReason::None, false);
        fIsSummed = fOrders["Amount"].SetValue(amount);
        if (fOrders.GetRefusedColumn() < 0)  // otherwise what was typed there is to be corrected
            fOrders.DataAvailable(fOrders.GetCurrentRow(), VDataAction::Updated,
                                  VDataReason::RowAvailable, false);
    }
    if (!fIsLeaving)
        fFields.Save();
    LineChosen(nullptr, nullptr);
}

// --- What the person does ---

bool OrderLines::Add(VObject*, VEventData*) {
    if (fFields.SaveWithoutAmount() && fNumber)
        fList.Add(fNumber);
    return true;
}

bool OrderLines::Remove(VObject*, VEventData*) {
    const bool isNew = fLines.GetEditMode() == VDSEditMode::Adding;
    fLines.CancelUpdate();
    if (!isNew && fLines.Delete())
        SumUp();
    return true;
}

bool OrderLines::KeyPressed(VObject*, VKeyPressEventData* data) {
    return (data->key == VK_INSERT && Add(nullptr, nullptr)) ||
           (data->key == VK_DELETE && Remove(nullptr, nullptr));
}
