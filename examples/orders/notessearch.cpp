#include "notessearch.h"

#include "vmessagebox.h"
#include "vwindowevent.h"

static constexpr VRange kNothing(-1, -1);

NotesSearch::NotesSearch(VRichTextBox& notes) : fNotes(notes) {
    SetEventHandler(FindReplaceEvent, this, &NotesSearch::Asked);
}

void NotesSearch::Open(VWindow* owner) {
    const VString selected = fNotes.GetSelectedText();
    const bool isLine = selected.Position('\r') == VString::kNotFound;
    if (selected.GetEmpty())
        fNotes.SetCaretPosition(0);
    else if (isLine)
        SetFindText(selected);
    SetOwner(owner);
    SetTitle("Find and replace in the notes");
    PromptForReplace();
}

bool NotesSearch::Asked(VObject*, VFindReplaceEventData* data) {
    if (data->replaceAll)
        ReplaceAll(*data);
    else if (data->replace)
        Replace(*data);
    else
        FindNext(*data);
    return true;
}

// The first place at or after another one, or the last one that ends before it.
VRange NotesSearch::Find(const VFindReplaceEventData& how, int place) const {
    const VString text = GetFindText();
    const int length = static_cast<int>(text.GetLength());
    const auto find = [&](int start) {
        return fNotes.FindText(text, how.matchCase, how.wholeWord, start);
    };
    int found = find(how.searchDown ? place : 0);
    if (!how.searchDown)
        for (int next = found; next >= 0 && next + length <= place; next = find(next + 1))
            found = next;
    const bool isBehind = !how.searchDown && found + length > place;
    return found < 0 || isBehind ? kNothing : VRange(found, found + length);
}

void NotesSearch::FindNext(const VFindReplaceEventData& how) {
    const VRange selected = fNotes.GetEditSelection();
    VRange found = Find(how, how.searchDown ? selected.max : selected.min);
    if (found.min < 0) {
        const int length = static_cast<int>(fNotes.GetTextLength());
        found = Find(how, how.searchDown ? 0 : length);
        if (found.min < 0 || found.min == selected.min)
            return Tell(found.min < 0 ? "Nothing is found." : "Nothing more is found.");
        const VMessageBoxReturn answer = VMessageBox::Message(
            nullptr, VMessageBoxLevel::Question, VMessageBoxButton::YesNo, "Notes",
            how.searchDown ? "Nothing more is found up to the end. Go on from the beginning?"
                           : "Nothing more is found up to the beginning. Go on from the end?");
        if (answer != VMessageBoxReturn::Yes)
            return;
    }
    fNotes.SetEditSelection(found);
    fNotes.ScrollCaret();
}

// Only what was found is replaced, and then the next one is shown.
void NotesSearch::Replace(const VFindReplaceEventData& how) {
    const VRange selected = fNotes.GetEditSelection();
    VFindReplaceEventData here = how;
    here.searchDown = true;
    const VRange found = Find(here, selected.min);
    if (found.min == selected.min && found.max == selected.max)
        fNotes.InsertText(GetReplaceText(), true);
    FindNext(how);
}

void NotesSearch::ReplaceAll(const VFindReplaceEventData& how) {
    VFindReplaceEventData down = how;
    down.searchDown = true;
    int count = 0;
    for (VRange found = Find(down, 0); found.min >= 0; ++count) {
        fNotes.SetEditSelection(found);
        fNotes.InsertText(GetReplaceText(), true);
        found = Find(down, fNotes.GetEditSelection().max);
    }
    VString result("Nothing is found.");
    if (count)
        result.Sprintf(count == 1 ? "1 place is changed." : "%d places are changed.", count);
    Tell(result);
}

// Without a parent, so that neither the dialog nor its owner can be used meanwhile.
void NotesSearch::Tell(const VString& text) {
    VMessageBox::Message(nullptr, VMessageBoxLevel::Information, VMessageBoxButton::OK, "Notes",
                         text.GetAnsiText());
}
