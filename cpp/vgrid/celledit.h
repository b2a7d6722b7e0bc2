// A cell that is being edited, from the moment when its editor opens until that closes.
#pragma once

#include <optional>

#include "vcontrol/typingplace.h"
#include "vgrid.h"

struct VGrid::CellEdit {
    // What the editor showed before the person has changed it, or what the source has taken of the
    // change since; none while it is getting its text.
    std::optional<VString> shown;

    // Whether the source knows that the cell has changed.
    bool isNoted = false;

    // Whether it had changed before, and is still to be stored.
    bool wasChanged = false;

    // While it goes to the cell's row for that. All rows may come again on the way.
    bool isBeingNoted = false;

    // While the editor disappears or comes back with its cell, or is disabled or enabled with all
    // targets of the source. It gets the focus again, so that a mask need not end what is half
    // typed.
    bool keepsFocus = false;

    // Whether Escape was pressed for an open list, which it has closed, and not for the cell.
    bool isListsKey = false;

    // Whether Escape gives up all that was changed in the source's row: when nothing was but this
    // cell, and when the source keeps the person here or the editor never closes.
    bool givesUpRow = false;
};

// Where the person is in its text, also while the source shows other rows.
class VGrid::EditorPlace : public TypingPlace {
public:
    explicit EditorPlace(VGrid& grid) : TypingPlace(grid), fGrid(grid) {}

private:
    VString GetShownText() const override { return fGrid.GetEditorText(); }
    VRange GetSelection() const override {
        const HWND field = fGrid.HasFocusInside() ? GetFocusWindowHandle() : nullptr;
        return GetSelectionFor(field, fGrid.GetEditorSelection());
    }
    void SetSelection(const VRange& selection) override { fGrid.SelectEditorText(selection); }
    bool IsTyping() const override {
        const VGridMaskedTextBox* masked = fGrid.GetMaskedEditor();
        return masked && masked->IsTyping();
    }
    void NoteTyping() override {
        if (VGridMaskedTextBox* masked = fGrid.GetMaskedEditor())
            masked->NoteTyping();
    }
    void ShowTyping() override {
        if (VGridMaskedTextBox* masked = fGrid.GetMaskedEditor())
            masked->ShowTyping();
    }

    VGrid& fGrid;
};
