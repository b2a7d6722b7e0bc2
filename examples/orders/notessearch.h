// Finds and replaces texts in notes, up to their end or their beginning and, if the person wants
// it, on from the other one.
#pragma once

#include "vcommondialog.h"
#include "vrichtextbox.h"

class NotesSearch : public VFindReplaceDialog {
    VCLASS(NotesSearch, VFindReplaceDialog)
public:
    explicit NotesSearch(VRichTextBox& notes);

    // Proposes what is selected, or begins with the first line.
    void Open(VWindow* owner);

private:
    bool Asked(VObject*, VFindReplaceEventData* data);
    VRange Find(const VFindReplaceEventData& how, int start) const;
    void FindNext(const VFindReplaceEventData& how);
    void Replace(const VFindReplaceEventData& how);
    void ReplaceAll(const VFindReplaceEventData& how);

    VRichTextBox& fNotes;
};
