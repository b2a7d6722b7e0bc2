// Writes what a list shows to a text file, which the person chooses with the separator between the
// columns. A file that it can't replace as a whole stays as it was.
#pragma once

#include "table.h"
#include "vcommondialog.h"

class ListExport : public VFileDialog {
    VCLASS(ListExport, VFileDialog)
public:
    ListExport();

    void Export(VWindow* owner, const Table& list);

private:
    bool Prompted(VObject*, VCommonDialogPromptEventData* data);

    unsigned int fType = 0;
};
