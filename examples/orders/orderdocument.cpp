#include "orderdocument.h"

#include <algorithm>

#include "commands.h"
#include "mainform.h"
#include "vwindowevent.h"

OrderDocument::OrderDocument(MainForm& frame, const VString& customer) : Document(frame, "Order") {
    Open("Orders");
    ObeyOptions();
    if (customer.GetEmpty())
        fCustomers.Select(frame.GetOptions().FirstShown);
    else
        fCustomers.SelectCustomer(customer);
    fList.SetFocus();
}

void OrderDocument::Fill() {
    fSplitter.SetTrackingMode(VSplitMoveBarOnly);
    fSplitter.SetEventHandler(MoveEvent, this, &OrderDocument::SplitterMoved);
    fSplitter.Create(&fForm, VRect(180, 0, 4, 100));
    fCustomers.SetEventHandler(SelectEvent, this, &OrderDocument::CustomerChosen);
    fCustomers.Create(&fForm);
    fList.Create(&fForm);
    fFields.SetEventHandler(ChangeEvent, this, &OrderDocument::OrderFinished);
    fFields.Create(&fForm, VResourceID("OrderFields"));
    fLines.Create(&fForm, VResourceID("OrderLines"));
}

// The customers are as wide as the person wants, if there is room for them. In a small document the
// fields scroll, so that the articles and some orders are in sight.
void OrderDocument::Arrange(const VRect& room) {
    constexpr int kSplitter = 4, kLeastForLines = 270, kLeastForCustomers = 100;
    const int needed = fFields.GetVirtualClientRectangle().width + kLeastForLines + kSplitter;
    const int free = room.width - needed;
    const int width = fShownWidth = free < kLeastForCustomers ? 0 : std::min(fWidth, free);
    const int left = width + kSplitter;
    const VSize fields = fFields.GetSizeWithin(
        VSize(room.width - left - kLeastForLines, room.height - room.height / 2));
    const int bottom = room.height - fields.height;
    const int rest = room.width - left - fields.width;

    void* moves = BeginDeferMove(5);
    fCustomers.Move(VRect(0, 0, width, room.height), moves);
    fSplitter.Move(VRect(width, 0, kSplitter, room.height), moves);
    fList.Move(VRect(left, 0, room.width - left, bottom), moves);
    fFields.Move(VRect(left, bottom, fields.width, fields.height), moves);
    fLines.Move(VRect(left + fields.width, bottom, std::max(rest, kLeastForLines), fields.height),
                moves);
    EndDeferMove(moves);
}

bool OrderDocument::SplitterMoved(VWindow*, VEventData*) {
    if (fSplitter.GetLeft() == fShownWidth)
        return false;
    fWidth = fSplitter.GetLeft();
    Arrange(fForm.GetClientRectangle());
    return false;
}

void OrderDocument::ObeyOptions() {
    const Options& options = fFrame.GetOptions();
    fList.SetUnpaidColor(options.UnpaidColor);
    fFields.GetNotes().SetFont(options.NotesFont);
    fCustomers.SetShowsPaid(options.ShowsPaid);
    SetText(fCustomers.GetTitle());
}

// An order that is known already keeps its amount rather than losing it.
void OrderDocument::SaveUnfinished() {
    if (fRecords.GetEditMode() == VDSEditMode::Adding)
        fFields.SaveWithoutAmount();
    else
        Save();
}

// --- Commands ---

bool OrderDocument::Can(int command) const {
    switch (command) {
    case kCopy: return fRecords.GetCurrentRow() > 0;
    case kFind:
    case kFindInNotes:
    case kShowAll: return true;
    default: return Document::Can(command);
    }
}

void OrderDocument::Do(int command) {
    switch (command) {
    case kNew: fFields.New(GetCustomer()); break;
    case kCopy:
        fFields.Copy();
        fLines.Read();
        break;
    case kRefresh:
        if (!Save())
            break;
        fCustomers.ReadCustomers();
        fList.Refresh();
        fLines.Read();
        break;
    case kFind: Find(); break;
    case kFindInNotes: fNotesSearch.Open(this); break;
    case kShowAll: fCustomers.Select(Options::kAll); break;
    default: Document::Do(command); break;
    }
}

void OrderDocument::Find() {
    if (!fFields.Save())
        return;
    fCustomers.SelectNone();
    if (!fSearch || !fSearch->GetHandle()) {
        fSearch = std::make_unique<SearchForm>(fList);
        fSearch->SetEventHandler(CancelEvent, this, &OrderDocument::SearchGivenUp);
        fSearch->SetEventHandler(CloseEvent, this, &OrderDocument::SearchGivenUp);
        fSearch->Create(this, VResourceID("Search"));
        fSearch->Center(&fFields);  // where it leaves the list in sight
    }
    fSearch->Activate();
}

bool OrderDocument::SearchGivenUp(VObject*, VEventData*) {
    const VDataValue order = fRecords["Number"].GetValue();
    fCustomers.Select(Options::kAll);
    fList.MoveTo(order);
    return false;
}

// --- What its parts tell ---

// The customer may be a new one.
bool OrderDocument::OrderFinished(VObject*, VEventData*) {
    fCustomers.ReadCustomers();
    return false;
}

bool OrderDocument::CustomerChosen(VObject*, VEventData*) {
    SetText(fCustomers.GetTitle());
    return false;
}
