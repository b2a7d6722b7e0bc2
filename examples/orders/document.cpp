#include "document.h"

#include "commands.h"
#include "mainform.h"
#include "recordfields.h"
#include "recordlist.h"
#include "shop.h"
#include "vicon.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "winuser.h"

Document::Document(MainForm& frame, const char* kind)
    : fFrame(frame), fRecords(&frame.GetCompany()), fKind(kind) {
    fRecords.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    SetEventHandler(CreateEvent, this, &Document::Created);
    SetEventHandler(ActivateEvent, this, &Document::Activated);
    SetEventHandler(DeactivateEvent, this, &Document::Activated);
    SetEventHandler(DataAvailableEvent, this, &Document::StateChanged);
    SetEventHandler(UserEvent, this, &Document::EditEnded);
    SetEventHandler(QueryCloseEvent, this, &Document::Closing);
    SetEventHandler(DestroyEvent, this, &Document::Ended);
    fForm.SetEventHandler(ResizeEvent, this, &Document::Resized);
    fForm.SetEventHandler(OKEvent, this, &Document::FocusFields);
    fForm.SetEventHandler(CancelEvent, this, &Document::UndoPressed);
}

// The first document fills the frame, and further ones do what the active one does.
void Document::Open(const char* title) {
    const VStyle style = GetDefaultStyle() | (fFrame.GetActiveChild() ? 0 : WS_MAXIMIZE);
    Create(&fFrame, VRect(CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT), title, style,
           GetDefaultExtendedStyle());
    SetIcon(VIcon(VResourceID("Program")));
}

bool Document::Created(VWindow*, VEventData*) {
    fForm.Create(this, GetClientRectangle(), "", WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT);
    Fill();
    GetFields().SetEventHandler(UpdateEvent, this, &Document::FieldLeft);
    GetFields().SetEventHandler(ChangeEvent, this, &Document::RecordFinished);
    GetList().SetEventHandler(KeyDownEvent, this, &Document::KeyPressed);
    GetList().SetPopup(fFrame.GetRecordMenu());
    SetClientWindow(&fForm);
    fState.SetDataSource(&fRecords);
    return false;
}

bool Document::Resized(VWindow*, VResizeEventData* data) {
    Arrange(VRect(0, 0, data->newRectangle.width, data->newRectangle.height));
    GetList().ShowSelected();
    return false;
}

// --- Commands ---

bool Document::Can(int command) const {
    const bool isEditing = fRecords.GetEditMode() != VDSEditMode::None;
    switch (command) {
    case kNew:
    case kRefresh:
    case kFirst:
    case kPrevious:
    case kNext:
    case kLast: return true;
    case kSave:
    case kUndo: return isEditing;
    case kDelete: return !isEditing && fRecords.GetCurrentRow() > 0;
    default: return false;
    }
}

// A new record shows at the end of the list, while the query still stands where it did before.
void Document::Do(int command) {
    const bool isStep = command == kPrevious || command == kNext;
    if (isStep && fRecords.GetEditMode() == VDSEditMode::Adding && !fRecords.MoveLast())
        return;
    switch (command) {
    case kNew: GetFields().New(); break;
    case kSave: GetFields().Save(); break;
    case kUndo: GetFields().Undo(); break;
    case kDelete: GetFields().Delete(); break;
    case kRefresh: GetList().Refresh(); break;
    case kFirst: fRecords.MoveFirst(); break;
    case kPrevious: fRecords.MovePrevious(); break;
    case kNext: fRecords.MoveNext(); break;
    case kLast: fRecords.MoveLast(); break;
    default: break;
    }
}

bool Document::StateChanged(VObject*, VDataAvailableEventData*) {
    fFrame.ShowState();
    return true;
}

bool Document::Activated(VWindow*, VEventData*) {
    fFrame.ShowState();
    return false;
}

bool Document::HasChanges() {
    return GetFields().HasChanges();
}

bool Document::Save() {
    return GetFields().Save();
}

Table Document::Read() {
    Table list = GetList().Read();
    list.Title = GetText();
    return list;
}

VString Document::GetPlace() {
    VString place;
    const int count = fRecords.GetRowCount(true);
    if (fRecords.GetEditMode() == VDSEditMode::Adding)
        place.Sprintf("%s %d of %d", fKind, count + 1, count + 1);
    else
        place.Sprintf("%s %d of %d", fKind, fRecords.GetCurrentRow(), count);
    return place;
}

// What the person is at isn't disturbed.
void Document::OthersChanged() {
    fIsOutdated = fRecords.GetEditMode() != VDSEditMode::None;
    if (!fIsOutdated)
        Do(kRefresh);
}

bool Document::EditEnded(VObject*, VEventData*) {
    if (fIsOutdated)
        OthersChanged();
    return true;
}

bool Document::RecordFinished(VObject*, VEventData*) {
    PostUserEvent(this, 0);  // the query is still at it
    fFrame.TellOthers(this);
    Shop::TellNewOrders();
    return false;
}

bool Document::KeyPressed(VObject*, VKeyPressEventData* data) {
    const bool isControl = data->shiftFlags & kControlDown;
    const int command = data->key == VK_INSERT              ? kNew
                        : data->key == VK_DELETE            ? kDelete
                        : data->key == VK_HOME && isControl ? kFirst
                        : data->key == VK_END && isControl  ? kLast
                                                            : 0;
    if (!Can(command))
        return false;
    Do(command);
    return true;
}

bool Document::FieldLeft(VObject*, VEventData*) {
    GetList().ShowTyped();
    return true;
}

// Enter leads to the fields from wherever it has no other meaning.
bool Document::FocusFields(VObject*, VEventData*) {
    GetFields().FocusFirst();
    return true;
}

bool Document::UndoPressed(VObject*, VEventData*) {
    GetFields().Undo();
    return true;
}

// --- Its end ---

// What isn't to be saved is only given up when the window ends, since another document may keep the
// frame open.
bool Document::Closing(VObject*, VEventData*) {
    if (!HasChanges())
        return false;
    const VMessageBoxReturn answer =
        VMessageBox::Messagef(this, VMessageBoxLevel::Question, VMessageBoxButton::YesNoCancel,
                              "Orders", "Save the changes in \"%s\"?", GetText().GetAnsiText());
    return answer == VMessageBoxReturn::Cancel || (answer == VMessageBoxReturn::Yes && !Save());
}

bool Document::Ended(VWindow*, VEventData*) {
    fRecords.CancelUpdate();
    PostUserEvent(&fFrame, 0);
    return false;
}
