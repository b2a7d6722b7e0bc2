#include "vcheckbox.h"

#include <vector>

#include "vbitmap.h"
#include "vcontrol/databinding.h"
#include "vstring.h"
#include "winuser.h"

// All option buttons of a group, also those that can't be used now.
static std::vector<VOptionButton*> FindGroup(const VWindow& member) {
    auto begins = [](HWND control) { return ::GetWindowLong(control, GWL_STYLE) & WS_GROUP; };
    HWND first = member.GetHandle();
    while (first && !begins(first) && ::GetWindow(first, GW_HWNDPREV))
        first = ::GetWindow(first, GW_HWNDPREV);
    std::vector<VOptionButton*> group;
    for (HWND each = first; each && (each == first || !begins(each));
         each = ::GetWindow(each, GW_HWNDNEXT))
        if (VWindow* object = VGetWindow(each);
            object && object->IsDerivedFrom(VOptionButton::ClassID()))
            group.push_back(static_cast<VOptionButton*>(object));
    return group;
}

static void UncheckOthers(const VWindow& option) {
    for (const VOptionButton* other : FindGroup(option))
        if (other != &option)
            other->SendMessage(BM_SETCHECK, BST_UNCHECKED);
}

static bool HasThirdState(const VWindow& button) {
    const VStyle type = button.GetStyle() & BS_TYPEMASK;
    return type == BS_3STATE || type == BS_AUTO3STATE;
}

// --- Data ---

class VStateButton::Binding : public ValueBinding {
public:
    explicit Binding(VStateButton& button)
        : ValueBinding(button, std::make_unique<VDataTargetBoolCell>(&button)), fButton(button) {}

    VDataTargetBoolCell& GetCell() { return static_cast<VDataTargetBoolCell&>(GetTarget()); }

    void NoteState() {
        // The value may have been that of another option meanwhile.
        const bool isChosenAgain = fButton.IsExclusive() && fButton.GetChecked() &&
                                   GetDataSource() && GetDataSource()->GetRowChanged();
        NoteEdit(fButton.GetState() != fShown || isChosenAgain);
    }

private:
    bool Show(const VDataValue* value) override {
        fShown = !value                                                       ? BST_UNCHECKED
                 : GetCell().GetDataChecked()                                 ? BST_CHECKED
                 : HasThirdState(fButton) && GetCell().GetDataIndeterminate() ? BST_INDETERMINATE
                                                                              : BST_UNCHECKED;
        if (fShown && fButton.IsExclusive())
            UncheckOthers(fButton);
        fButton.SendMessage(BM_SETCHECK, fShown);
        return true;
    }

    // Of a group that shares a column, only the checked one knows its value.
    bool Write() override {
        if (fButton.GetState() == BST_INDETERMINATE && GetCell().GetNullable())
            return GetCell().SetSourceValue(VDataValue());
        const bool isChecked = fButton.GetChecked();
        return (fButton.IsExclusive() && !isChecked) || GetCell().SetDataChecked(isChecked);
    }

    VStateButton& fButton;
    unsigned long fShown = BST_UNCHECKED;  // of the row
};

VStateButton::VStateButton() = default;
VStateButton::~VStateButton() {
    EndEdit();
}

bool VStateButton::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}

VDataTargetBoolCell* VStateButton::GetCell() const {
    return fBinding ? &fBinding->GetCell() : nullptr;
}

VString VStateButton::GetDataValueChecked() const {
    return fBinding ? GetCell()->GetDataValueChecked() : "1";
}

bool VStateButton::SetDataValueChecked(const VString& text) {
    return AllocDTCell() && GetCell()->SetDataValueChecked(text);
}

// --- The state ---

// Handlers of the click find the value marked as changed.
bool VStateButton::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam,
                                  long& result) {
    const Guard self(*this);
    if (code == BN_CLICKED && fBinding)
        fBinding->NoteState();
    return !self || VButton::ProcessCommand(id, code, lParam, result);
}

unsigned long VStateButton::GetState(bool full) const {
    const unsigned long state = SendMessage(BM_GETSTATE);
    return full ? state : state & (BST_CHECKED | BST_INDETERMINATE);
}

bool VStateButton::SetState(unsigned long state) {
    SendMessage(BM_SETCHECK, state);
    if (fBinding)
        fBinding->NoteState();
    return true;
}

bool VStateButton::GetChecked() const {
    return SendMessage(BM_GETCHECK) == BST_CHECKED;
}

unsigned long VStateButton::Toggle() {
    const unsigned long next = (GetState() + 1) % (HasThirdState(*this) ? 3 : 2);
    SetState(next);
    return next;
}

// The system's picture of them has 4 columns and 3 rows.
bool VStateButton::AutoSize() {
    constexpr int kGap = 7;
    const VBitmap boxes(VStockBitmap::CheckBoxes);
    return FitText(static_cast<float>(boxes.GetWidth() / 4 + kGap),
                   static_cast<int>(boxes.GetHeight() / 3));
}

// --- Check boxes ---

VStyle VCheckBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_TABSTOP | BS_AUTOCHECKBOX;
}

bool VCheckBox::SetChecked(bool checked) {
    const Guard self(*this);
    SetState(checked);
    return self && GetState() == checked;
}

VString VCheckBox::GetDataValueUnchecked() const {
    return GetCell() ? GetCell()->GetDataValueUnchecked() : "0";
}

bool VCheckBox::SetDataValueUnchecked(const VString& text) {
    return AllocDTCell() && GetCell()->SetDataValueUnchecked(text);
}

bool VCheckBox::SetFDXDataSource(unsigned long* state) {
    fState = state;
    return true;
}

bool VCheckBox::SetFDXDataSource(bool* checked) {
    fChecked = checked;
    return true;
}

bool VCheckBox::FDXIn() {
    return (!fState || SetState(*fState)) && (!fChecked || SetChecked(*fChecked));
}

bool VCheckBox::FDXOut() {
    if ((fState && *fState != GetState()) || (fChecked && *fChecked != GetChecked()))
        SetFDXModified(true);
    if (fState)
        *fState = GetState();
    if (fChecked)
        *fChecked = GetChecked();
    return true;
}

// --- Option buttons ---

VStyle VOptionButton::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | BS_AUTORADIOBUTTON;
}

bool VOptionButton::SetChecked(bool checked, bool uncheckOthers) {
    if (checked && uncheckOthers)
        UncheckOthers(*this);
    const Guard self(*this);
    SetState(checked);
    return self && GetChecked() == checked;
}

bool VOptionButton::CheckGroup(unsigned int firstID, unsigned int lastID) {
    return GetParent() &&
           ::CheckRadioButton(GetParent()->GetHandle(), static_cast<int>(firstID),
                              static_cast<int>(lastID), static_cast<int>(GetWindowID())) &&
           SetState(BST_CHECKED);
}

VOptionButton* VOptionButton::WhichChecked() {
    for (VOptionButton* option : FindGroup(*this))
        if (option->GetChecked())
            return option;
    return nullptr;
}

int VOptionButton::WhichCheckedID() {
    const VOptionButton* checked = WhichChecked();
    return checked ? static_cast<int>(checked->GetWindowID()) : 0;
}

bool VOptionButton::SetFDXDataSource(unsigned long* variable, unsigned long value) {
    fVariable = variable;
    fValue = value;
    return true;
}

bool VOptionButton::FDXIn() {
    return !fVariable || SetChecked(*fVariable == fValue);
}

bool VOptionButton::FDXOut() {
    if (!fVariable)
        return true;
    if ((*fVariable == fValue) != GetChecked())
        SetFDXModified(true);
    if (GetChecked())
        *fVariable = fValue;
    return true;
}
