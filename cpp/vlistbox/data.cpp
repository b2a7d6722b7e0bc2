#include "vlistbox/data.h"

#include "winuser.h"

int VListBox::Rows::Insert(int item) {
    VDataValue text, number;
    fTarget.GetSourceValues(&text, &number);
    return fBox.Add(text.GetCHAR(), item, reinterpret_cast<void*>(number.GetULONG()), false);
}

void VListBox::Rows::Replace(int item) {
    VDataValue text, number;
    fTarget.GetSourceValues(&text, &number);
    fBox.MoveItem(item, item, text.GetCHAR());
    fBox.SetUserData(item, reinterpret_cast<void*>(number.GetULONG()));
}

// A list has rows or choices, but not both.
void VListBox::NoteChoice() {
    if (fLookup)
        fLookup->NoteChoice();
    else if (fRows)
        fRows->NoteChoice(GetSelected());
}

bool VListBox::SetDataBindAsLookup(bool lookup) {
    if (lookup ? fRows != nullptr : fLookup != nullptr)
        return false;
    fIsLookup = lookup;
    return true;
}

bool VListBox::AllocDTColumn() {
    if (!fRows) {
        fRows = std::make_unique<Rows>(*this);
        IndirectUserData(true);
    }
    return true;
}

bool VListBox::AllocLookup() {
    if (!fIsLookup || (!fLookup && HasMultipleSelection()))
        return false;
    if (!fLookup)
        fLookup = std::make_unique<LookupBinding>(*this);
    return true;
}

bool VListBox::GetDataTrackRow() const {
    return fRows && fRows->GetTarget().GetDataTrackRow();
}

bool VListBox::SetDataTrackRow(bool trackRow) {
    return !fIsLookup && !(trackRow && HasMultipleSelection()) && AllocDTColumn() &&
           fRows->GetTarget().SetDataTrackRow(trackRow);
}
