// A text with formats, which its column keeps as RTF.
#pragma once

#include "vdatatarget.h"
#include "vrichtextbox.h"

class NotesBox : public VRichTextBox {
    VCLASS(NotesBox, VRichTextBox)
public:
    NotesBox();

private:
    bool ShowNotes(VObject*, VDataAvailableEventData* data);
    bool StoreNotes(VObject*, VDataRequestEventData* data);
    bool ChangeFormat(VObject*, VKeyPressEventData* data);
};
