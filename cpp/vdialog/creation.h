#pragma once

#include "vdialog.h"
#include "vperthread.h"

// Owner-drawn controls ask for their items while the dialog is made. If only one is being made, it
// is the one that they ask.
class VModelessDialog::Creation {
public:
    explicit Creation(VModelessDialog& dialog) : fDialog(dialog) {
        if (VClassPerThreadData* thread = VGetClassPerThreadData(true))
            thread->dialogsUnderCreation.push_back(&dialog);
    }
    Creation(const Creation&) = delete;
    Creation& operator=(const Creation&) = delete;
    ~Creation() { End(fDialog); }

    // The only dialog that is being made; null when there are others.
    static VModelessDialog* GetOnlyOne() {
        const VClassPerThreadData* thread = VGetClassPerThreadData(false);
        return thread && thread->dialogsUnderCreation.size() == 1
                   ? thread->dialogsUnderCreation.front()
                   : nullptr;
    }
    static void End(VModelessDialog& dialog) {
        if (VClassPerThreadData* thread = VGetClassPerThreadData(false))
            std::erase(thread->dialogsUnderCreation, &dialog);
    }

private:
    VModelessDialog& fDialog;
};
