#include "recordfields.h"

#include <algorithm>
#include <utility>

#include "company.h"
#include "vapplication.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "winuser.h"

RecordFields::RecordFields(VQuery& records) : fRecords(records) {
    SetOKButton(&fSave);
    SetCancelButton(&fUndo);
    SetEventHandler(CreateEvent, this, &RecordFields::Created);
    SetEventHandler(DataAvailableEvent, this, &RecordFields::StateChanged);
    fSave.SetEventHandler(ClickEvent, this, &RecordFields::SavePressed);
    fUndo.SetEventHandler(ClickEvent, this, &RecordFields::UndoPressed);
    fDelete.SetEventHandler(ClickEvent, this, &RecordFields::DeletePressed);
    fRecords.SetEventHandler(ValidateDataEvent, this, &RecordFields::Validate);
    fRecords.SetEventHandler(DatabaseErrorEvent, this, &RecordFields::TellError);
}

void RecordFields::AddFields(unsigned int id, std::initializer_list<Field> fields) {
    fFirst = &fields.begin()->Control;
    for (const auto& [control, hint] : fields)
        Add(control, id++, hint);
    Add(fSave, id++, "Saves what was changed (Enter)");
    Add(fUndo, id++, "Gives up what was changed (Esc)");
    Add(fDelete, id, "Takes this out of the books");
}

void RecordFields::Add(VControl& control, unsigned int id, const char* hint) {
    control.SetWindowID(id);
    AddControl(&control);
    control.SetToolTipText(hint);
    control.SetEventHandler(GotFocusEvent, this, &RecordFields::ShowHint);
    control.SetEventHandler(LostFocusEvent, this, &RecordFields::FieldLeft);
}

// In a small document the fields scroll.
bool RecordFields::Created(VWindow*, VEventData*) {
    SetVirtualClientRectangle(GetClientRectangle());
    SetAutomaticScrolling(true);
    constexpr int kLast = -1;  // once the form has scrolled to what shows now
    SetEventHandler(ResizeEvent, this, &RecordFields::Resized, nullptr, &kLast);
    Bind();
    fState.SetDataSource(&fRecords);
    return false;
}

// The status bar is the frame's.
static bool ShowInFrame(VWindow* window, const VString& hint) {
    while (window->GetParent())
        window = window->GetParent();
    if (auto* frame = dynamic_cast<VForm*>(window))
        frame->SetHintText(hint);
    return false;
}

VSize RecordFields::GetSizeWithin(const VSize& room) const {
    const VRect all = GetVirtualClientRectangle();
    const int bar = VApplication::GetVScrollBarWidth();
    return {std::min(room.width, all.width + (room.height < all.height ? bar : 0)),
            std::min(room.height, all.height + (room.width < all.width ? bar : 0))};
}

bool RecordFields::Resized(VWindow*, VResizeEventData*) {
    const VRect all = GetVirtualClientRectangle(), place = GetRectangle();
    ::ShowScrollBar(GetHandle(), SB_HORZ, place.width < all.width);
    ::ShowScrollBar(GetHandle(), SB_VERT, place.height < all.height);
    return false;
}

// How far something has to be moved to show.
static int GetDistance(int place, int size, int room) {
    return place < 0 ? -place : std::min(room - place - size, 0);
}

void RecordFields::ScrollTo(const VWindow& field) {
    const VRect place = field.GetRectangle(), room = GetClientRectangle();
    const VPoint distance(GetDistance(place.x, place.width, room.width),
                          GetDistance(place.y, place.height, room.height));
    if (distance == VPoint())
        return;
    Scroll(distance);
    for (const auto& [direction, moved] : {std::pair(VScrollDir::Horizontal, distance.x),
                                           std::pair(VScrollDir::Vertical, distance.y)})
        SetScrollPosition(direction, GetScrollPosition(direction) - moved);
}

bool RecordFields::ShowHint(VWindow* field, VFocusEventData*) {
    ScrollTo(*field);
    return ShowInFrame(this, field->GetToolTipText());
}

bool RecordFields::FieldLeft(VWindow*, VFocusEventData*) {
    CallEventHandler(UpdateEvent, this);
    return ShowInFrame(this, "");
}

// --- What can be done with a record ---

bool RecordFields::Save() {
    const bool isNew = fRecords.GetEditMode() == VDSEditMode::Adding;
    if (fRecords.GetEditMode() == VDSEditMode::None)
        return true;
    if (!fRecords.Update())
        return fRecords.GetEditMode() == VDSEditMode::None;
    if (isNew)
        fRecords.MoveLast();
    return true;
}

void RecordFields::Undo() {
    fRecords.CancelUpdate();
}

void RecordFields::Delete() {
    if (fRecords.GetEditMode() != VDSEditMode::None || fRecords.GetEmpty())
        return;
    const VMessageBoxReturn answer =
        VMessageBox::Messagef(this, VMessageBoxLevel::Question, VMessageBoxButton::OKCancel,
                              "Orders", "Delete %s?", GetDescription().GetAnsiText());
    if (answer == VMessageBoxReturn::OK && fRecords.Delete())
        CallEventHandler(ChangeEvent, this);
}

// --- What the query tells ---

// Without a record there is nowhere to type. What can't be used any more has lost the focus, which
// goes on to the first field or, with none of them left, out of the dialog.
bool RecordFields::StateChanged(VObject*, VDataAvailableEventData*) {
    const bool isEditing = fRecords.GetEditMode() != VDSEditMode::None;
    const bool isThere = isEditing || !fRecords.GetEmpty();
    const bool hadFocus = ::IsChild(GetHandle(), GetFocusWindowHandle());
    for (VControl* control : GetControls())
        control->SetEnabled(control == &fSave || control == &fUndo ? isEditing
                            : control == &fDelete                  ? isThere && !isEditing
                                                                   : isThere);
    if (hadFocus && !GetFocusWindowHandle())
        (isThere ? fFirst : GetParent())->SetFocus();
    if (std::exchange(fWasEditing, isEditing) && !isEditing)
        CallEventHandler(ChangeEvent, this);
    return true;
}

void RecordFields::Tell(const VString& reason) {
    VMessageBox::Message(this, VMessageBoxLevel::Warning, VMessageBoxButton::OK, "Orders",
                         reason.GetAnsiText());
}

bool RecordFields::Validate(VObject*, VValidateDataEventData* data) {
    if (!data->Perform || data->Kind == data->kDelete)
        return false;
    const bool isLeft =
        fRecords.GetEditMode() == VDSEditMode::Adding && data->Kind != data->kInsert && IsBlank();
    if (isLeft)
        data->Perform = false;
    data->Cancel = !isLeft && !Check();
    return true;
}

bool RecordFields::TellError(VObject*, VDatabaseErrorEventData* data) {
    if (data->Warning)
        return false;
    const bool isConflict = fRecords.GetErrorList()[0].GetSQLState() == "01001";
    VMessageBox::Message(
        this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
        isConflict ? "Somebody else has changed this meanwhile.\nUndo shows it as it is now."
                   : GetReason(fRecords).GetAnsiText());
    return true;
}
