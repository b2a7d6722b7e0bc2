#include "notesbox.h"

#include <string>

#include "richedit.h"
#include "vbuffer.h"
#include "vwindowevent.h"
#include "winuser.h"

NotesBox::NotesBox() {
    SetEventHandler(DataAvailableEvent, this, &NotesBox::ShowNotes);
    SetEventHandler(DataRequestEvent, this, &NotesBox::StoreNotes);
    SetEventHandler(KeyDownEvent, this, &NotesBox::ChangeFormat);
}

// Everything but a row with notes is left to the box.
bool NotesBox::ShowNotes(VObject*, VDataAvailableEventData* data) {
    const VString notes = static_cast<VDataTargetCell*>(data->Target)->GetSourceValue().GetCHAR();
    if (data->Reason != VDataReason::RowAvailable || notes.GetEmpty() || !Load(VBuffer(notes)))
        return false;
    ShowFont();
    return true;
}

bool NotesBox::SetFont(const VFont& font, bool redraw) {
    const bool isSet = VRichTextBox::SetFont(font, redraw);
    ShowFont();
    return isSet;
}

// Bold and other words stay so. Nobody has edited the text, so no event tells of it.
void NotesBox::ShowFont() {
    const LRESULT events = SendMessage(EM_SETEVENTMASK);
    const VRange selection = GetEditSelection();
    SetEditSelection(VRange(0, -1));
    SetCharacterFormat(VCharacterFormat(GetFont()), VCharacterFormatType::Selection,
                       CFM_FACE | CFM_SIZE | CFM_CHARSET);
    SetEditSelection(selection);
    ClearUndoBuffer();
    SendMessage(EM_SETEVENTMASK, 0, events);
}

bool NotesBox::StoreNotes(VObject*, VDataRequestEventData* data) {
    VBuffer notes;
    if (GetTextLength())
        Save(notes);
    const std::string text(reinterpret_cast<const char*>(notes.GetBuffer()), notes.GetSize());
    data->result = static_cast<VDataTargetCell*>(data->Target)->SetSourceValue(text.c_str());
    return true;
}

// Ctrl+B, Ctrl+I and Ctrl+U, as people know them.
bool NotesBox::ChangeFormat(VObject*, VKeyPressEventData* data) {
    constexpr struct {
        unsigned int Key;
        bool VCharacterFormat::*Part;
        unsigned long Mask;
    } keys[] = {{'B', &VCharacterFormat::bold, CFM_BOLD},
                {'I', &VCharacterFormat::italic, CFM_ITALIC},
                {'U', &VCharacterFormat::underline, CFM_UNDERLINE}};
    for (const auto& [key, part, mask] : keys) {
        if (data->key != key || data->shiftFlags != kControlDown || GetReadOnly())
            continue;
        VCharacterFormat format = GetCharacterFormat(VCharacterFormatType::Selection);
        format.*part = !(format.*part);
        return SetCharacterFormat(format, VCharacterFormatType::Selection, mask);
    }
    return false;
}
