#pragma once

#include "templates.h"
#include "user/windows/window.h"

namespace platform {

// What a dialog is made of, and how large its units are.
struct DialogPlan {
    const DialogTemplate& pattern;
    HINSTANCE module = nullptr;
    HWND owner = nullptr;
    DLGPROC procedure = nullptr;
    LPARAM value = 0;
    std::optional<SIZE> units;  // four across and eight down; otherwise the font's
    bool holdsThread = false;  // a modal one disables all windows of the thread, not only its owner
    // What a modal one does with messages; otherwise IsDialogMessage.
    BOOL (*takes)(HWND dialog, MSG* message) = nullptr;
};

// A template in memory, which is trusted to be whole, and one among resources.
std::optional<DialogTemplate> ReadTemplate(const DLGTEMPLATE* pattern);
std::optional<DialogTemplate> LoadTemplate(HINSTANCE module, const char* name);

// The size of a dialog's contents in pixels.
SIZE GetSizeOf(const DialogTemplate& pattern);

// Null when it can't be made, or has ended at once.
HWND MakeDialog(const DialogPlan& plan);

// Shows it and waits for its end; the result of EndDialog, or -1.
INT_PTR RunDialog(const DialogPlan& plan);

// The page with the focus, if it has a default button of its own, or else the dialog.
HWND FindDefaultDialog(HWND dialog);

// The button that Enter presses shows it: that with the focus, or the default one.
void MarkDefaultButton(HWND dialog);

}  // namespace platform
