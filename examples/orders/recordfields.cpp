#include "recordfields.h"

#include <utility>

#include "company.h"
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

bool RecordFields::Created(VWindow*, VEventData*) {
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

bool RecordFields::ShowHint(VWindow* field, VFocusEventData*) {
    ScrollTo(*field);
    return ShowInFrame(this, field->GetToolTipText());
}

bool RecordFields::FieldLeft(VWindow*, VFocusEventData*) {
    CallEventHandler(UpdateEvent, this);
    return ShowInFrame(this, "");
}

// As by Tab, so that what is typed then replaces its text.
void RecordFields::Enter(HWND field) {
    ::SendMessage(GetHandle(), WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(field), true);
}

void RecordFields::FocusFirst() {
    Enter(fFirst->GetHandle());
}

// --- What can be done with a record ---

bool RecordFields::Save() {
    return Store(fRecords);
}

// A new record begins with values that nobody has typed.
bool RecordFields::HasChanges() {
    if (!fRecords.GetRowChanged())
        return false;
    fRecords.DataRequest(VDataAction::None, VDataReason::None, false);
    return fRecords.GetEditMode() != VDSEditMode::Adding || !IsBlank();
}

// A new record can't be brought back.
void RecordFields::Undo() {
    if (fRecords.GetEditMode() == VDSEditMode::Adding && HasChanges() &&
        VMessageBox::Message(this, VMessageBoxLevel::Question, VMessageBoxButton::OKCancel,
                             "Orders", "Give up what was typed?") != VMessageBoxReturn::OK)
        return;
    fRecords.CancelUpdate();
    if (const HWND field = GetFocusWindowHandle(); ::IsChild(GetHandle(), field))
        Enter(field);  // or else 5 would make 51240.00 of 1240.00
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

// What was typed into its field is no such value, as February 30 is no day.
bool RecordFields::Correct(const VString& column) {
    Tell("There is no such " + column + ".");
    for (const auto& [name, control] : fBound)
        if (VString::Compare(name, column, false) == 0)
            control->SetFocus();
    return true;
}

bool RecordFields::TellError(VObject* source, VDatabaseErrorEventData* data) {
    if (data->Warning)
        return false;
    auto& records = static_cast<VQuery&>(*source);
    if (const short column = records.GetRefusedColumn(); column >= 0)
        return Correct(records[column].GetName());
    const bool isConflict = records.GetErrorList()[0].GetSQLState() == "01001";
    VMessageBox::Message(
        this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
        isConflict ? "Somebody else has changed this meanwhile.\nUndo shows it as it is now."
                   : GetReason(records).GetAnsiText());
    return true;
}
