// A text with formats, which its column keeps as RTF. It always shows in the box's own font.
#pragma once

#include "vdatatarget.h"
#include "vrichtextbox.h"

class NotesBox : public VRichTextBox {
    VCLASS(NotesBox, VRichTextBox)
public:
    NotesBox();

    bool SetFont(const VFont& font, bool redraw = true) override;

private:
    bool ShowNotes(VObject*, VDataAvailableEventData* data);
    bool StoreNotes(VObject*, VDataRequestEventData* data);
    void ShowFont();
    bool ChangeFormat(VObject*, VKeyPressEventData* data);
};
