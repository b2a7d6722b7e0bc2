#include "vcontrol/databinding.h"

#include "vwindow/dispatch.h"
#include "winuser.h"

DataBinding::DataBinding(VControl& control)
    : fControl(control), fHasWindow(control.GetHandle() != nullptr) {
    control.fDataBinding = this;
    constexpr int kLast = -1;
    control.SetEventHandler(DataOpenEvent, this, &DataBinding::HandleOpen, nullptr, &kLast);
    control.SetEventHandler(DataAvailableEvent, this, &DataBinding::HandleAvailable, nullptr,
                            &kLast);
    control.SetEventHandler(DataRequestEvent, this, &DataBinding::HandleRequest, nullptr, &kLast);
    control.SetEventHandler(DataCloseEvent, this, &DataBinding::HandleClose, nullptr, &kLast);
}

DataBinding::~DataBinding() {
    if (fControl.fDataBinding == this)
        fControl.fDataBinding = nullptr;
}

void DataBinding::NoteWindow(VControl& control) {
    DataBinding* binding = control.GetHandle() ? control.fDataBinding : nullptr;
    if (!binding || std::exchange(binding->fHasWindow, true))
        return;
    binding->GetTarget().SetDataVisible(true);
    binding->ShowSource();
}

void DataBinding::NoteEnd(VControl& control) {
    if (DataBinding* binding = control.fDataBinding) {
        binding->fHasWindow = false;
        binding->GetTarget().SetDataVisible(false);
        binding->GetTarget().GiveEdit();
    }
}

VDataSource* VControl::GetDataSource() const {
    return fDataBinding ? fDataBinding->GetDataSource() : nullptr;
}

bool VControl::SetDataSource(VDataSource* source) {
    return MakeBinding() && fDataBinding->SetDataSource(source);
}

VString VControl::GetDataColumns() const {
    return fDataBinding ? fDataBinding->GetDataColumns() : VString::GetNullString();
}

bool VControl::SetDataColumns(const VString& columns) {
    return MakeBinding() && fDataBinding->SetDataColumns(columns);
}

bool DataBinding::SetDataSource(VDataSource* source) {
    GetTarget().SetDataVisible(fHasWindow);
    return GetTarget().SetDataSource(source);
}

bool DataBinding::SetDataColumns(const VString& columns) {
    const VEventGenerator::Guard lives(fControl);
    const bool isSet = GetTarget().SetDataColumns(columns);
    if (lives && fHasWindow)
        ShowSource();
    return isSet;
}

// A target that is attached while the source is open is told what the others know already.
void DataBinding::ShowSource() {
    VDataSource* source = GetDataSource();
    if (source && source->GetOpened())
        SetDataSource(source);
}

SourceRow DataBinding::GetSourceRow() {
    const VDataSource* source = GetDataSource();
    return source ? SourceRow{source->GetCurrentRow(), source->GetBookmark()} : SourceRow();
}

bool DataBinding::IsFollowedBy(HWND field) {
    for (HWND window = field; window; window = GetParentOfChild(window)) {
        VWindow* object = VWindow::FindWindow(window);
        const bool isControl = object && object->IsDerivedFrom(VControl::ClassID());
        DataBinding* binding = isControl ? static_cast<VControl*>(object)->fDataBinding : nullptr;
        if (binding && binding->GetDataSource())
            return binding->GetDataSource() == GetDataSource() && binding->TracksRow();
    }
    return false;
}

void DataBinding::StopPainting() {
    if (!fControl.GetPainting())
        return;
    fIsPaintingStopped = true;
    fControl.SetPainting(false, true, false);
}

void DataBinding::PaintAgain(bool atOnce) {
    if (std::exchange(fIsPaintingStopped, false))
        fControl.SetPainting(true, true, atOnce);
}

// Typing goes on at the same place also where a handler of the program shows the row.
class ValueBinding::Cell : public VDataTargetCell {
public:
    Cell(VControl& control, ValueBinding& binding) : VDataTargetCell(&control), fBinding(binding) {}

    bool DataAvailable(VDataAvailableEventData* data) override {
        const VEventGenerator::Guard lives(fBinding.fControl);
        fBinding.NotePlace();
        const bool isShown = VDataTargetCell::DataAvailable(data);
        if (lives)
            fBinding.GoOn();
        return isShown;
    }
    bool DataClose(VDataCloseEventData* data) override {
        const VEventGenerator::Guard lives(fBinding.fControl);
        fBinding.NotePlace();
        const bool isClosed = VDataTargetCell::DataClose(data);
        if (lives)
            fBinding.NoteShown();
        return isClosed;
    }

private:
    ValueBinding& fBinding;
};

ValueBinding::ValueBinding(VControl& control)
    : ValueBinding(control, std::make_unique<Cell>(control, *this)) {}

ValueBinding::ValueBinding(VControl& control, std::unique_ptr<VDataTargetCell> cell)
    : DataBinding(control), TypingPlace(control), fCell(std::move(cell)) {}

void ValueBinding::NoteEdit(bool isChanged) {
    if (fIsLoading)
        return;
    const VEventGenerator::Guard lives(fControl);
    fCell->SetDataChanged(isChanged);
    if (lives)
        fCell->SetDataTouched(true);
}

bool ValueBinding::ShowAgain() {
    const VDataSource* source = fCell->GetDataSource();
    if (!source || !source->GetOpened() || source->GetNull() || fCell->GetDataChanged())
        return false;
    const VEventGenerator::Guard lives(fControl);
    const VDataValue value = fCell->GetSourceValue();
    NotePlace();
    ShowRow(&value);
    if (lives)
        GoOn();
    return true;
}

bool ValueBinding::IsReadOnly() const {
    const VDataSource* source = fCell->GetDataSource();
    return fCell->GetReadOnly() && !(source && source->GetAlwaysReadWriteTargets());
}

void ValueBinding::Lock(bool& lock) {
    if (!GetWritable())
        return;
    lock = true;
    SetWritable(false);
}

void ValueBinding::Unlock(bool& lock) {
    if (std::exchange(lock, false))
        SetWritable(true);
}

// What the former source didn't let the person change is open again, unless the new one locks it.
bool ValueBinding::SetDataSource(VDataSource* source) {
    const VEventGenerator::Guard lives(fControl);
    Unlock(fIsLocked);
    if (lives)
        Unlock(fIsRowLocked);
    return lives && DataBinding::SetDataSource(source);
}

bool ValueBinding::ShowRow(const VDataValue* value) {
    // A handler of ChangeEvent may have the row shown again, and hear of a change by that.
    if (fShowing && (value && *fShowing ? *value == **fShowing : value == *fShowing))
        return true;
    const VEventGenerator::Guard lives(fControl);
    bool isWhole;
    {
        const Loading loading(this);
        const auto outer = std::exchange(fShowing, value);
        isWhole = Show(value);
        if (lives)
            fShowing = outer;
    }
    if (!lives)
        return true;
    fCell->SetDataChanged(false);
    fCell->SetDataTouched(false);
    if (isWhole)
        Unlock(fIsRowLocked);
    else if (!fIsRowLocked)
        Lock(fIsRowLocked);
    return true;
}

// What a handler of ChangeEvent finds isn't the person's yet.
void ValueBinding::NotePlace() {
    if (!fIsLoading)
        TypingPlace::NotePlace();
}

bool ValueBinding::Open(VDataOpenEventData& data) {
    const VEventGenerator::Guard lives(fControl);
    Prepare();
    if (lives)
        Unlock(fIsLocked);  // for the former column
    const short column = lives ? fCell->GetIndex() : -1;
    if (column < 0)
        return false;
    data.Source->BindTarget(fCell.get(), column, GetValueType());
    ShowRow(nullptr);
    // The text of a column of bytes stands for them, and would take their place.
    const bool isText = lives && GetValueType() == VDataType::CHAR &&
                        data.Source->GetColumn(column).GetNativeType() == VDataType::BINARY;
    if (lives && (isText || fCell->GetReadOnly()))
        Lock(fIsLocked);
    if (lives && !isText && data.Source->GetAlwaysReadWriteTargets())
        SetWritable(true);
    return true;
}

bool ValueBinding::ShowData(VDataAvailableEventData& data) {
    switch (data.Reason) {
    case VDataReason::RowAvailable: {
        const VDataSource* source = fCell->GetDataSource();
        const bool isSameEdit = data.Action == VDataAction::Moved && source &&
                                source->GetEditMode() != VDSEditMode::None;
        if (isSameEdit && IsRefused()) {
            fCell->KeepEdit();
            return true;
        }
        const VDataValue value = fCell->GetSourceValue();
        return ShowRow(&value);
    }
    case VDataReason::NoRow: return ShowRow(nullptr);
    case VDataReason::TargetsEnabled: Enable(); return true;
    case VDataReason::TargetsDisabled: fControl.SetEnabled(false); return true;
    case VDataReason::TargetsWritable: SetWritable(true); return true;
    case VDataReason::TargetsFollowSource:
        if (fCell->GetReadOnly())
            SetWritable(false);
        return true;
    default: return false;
    }
}

bool ValueBinding::Request(VDataRequestEventData& data) {
    const VEventGenerator::Guard lives(fControl);
    if (!Write() && lives && !fCell->GetReadOnly())
        data.result = 0;
    return true;
}

bool ValueBinding::Close(VDataCloseEventData&) {
    const VEventGenerator::Guard lives(fControl);
    ShowRow(nullptr);
    if (lives)
        Unlock(fIsLocked);
    return true;
}
