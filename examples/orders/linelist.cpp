#include "linelist.h"

#include "company.h"
#include "winuser.h"

constexpr uint32_t kQuantity = 0, kArticle = 1;

LineList::LineList(VQuery& lines)
    : RecordGrid(lines, {{"Quantity", "Quantity", Kind::Count, 54},
                         {"Article", "Article", Kind::Choice, 0},
                         {"Price", "Price", Kind::Amount, 62}}) {}

void LineList::Bind() {
    RecordGrid::Bind();
    fArticles.SetSQL("select name from articles order by name");
    GetChoices().SetDataLookupColumns("Name");
    GetChoices().SetDataLookupSource(&fArticles);
    GetChoices().DataFetchLookupItems();
}

void LineList::Add(long order) {
    if (!fRecords.Add(false, true))
        return;
    fRecords["OrderNumber"].SetValue(order);
    fRecords["Quantity"].SetValue(1);
    ShowTyped();
    SetSelectedColumnNumber(kArticle);
    GetChoices().SetDroppedDown(true);
}

// A cell isn't edited any more once its new line is stored.
void LineList::GoOn() {
    if (!GetFocus())
        return;
    if (GetSelectedColumnNumber() == kArticle)
        SetSelectedColumnNumber(kQuantity);
    SendMessage(WM_KEYDOWN, VK_F2);
}

// The order's amount is to follow at once.
void LineList::CellStored(uint32_t column) {
    PostUserEvent(this, 0);
    if (column != kArticle)
        return;
    const VDataValue price =
        Ask(*fRecords.GetTransactionObject(), "select price from articles where name = ?",
            {fRecords["Article"].GetValue()});
    if (price.GetType() != VDataType::Null)
        fRecords["Price"].SetValue(price);
}
