#include "notessearch.h"

#include "vmessagebox.h"
#include "vwindowevent.h"

static constexpr VRange kNothing(-1, -1);

// Without a parent, so that neither the dialog nor its owner can be used meanwhile.
static void Tell(const VString& text) {
    VMessageBox::Message(nullptr, VMessageBoxLevel::Information, VMessageBoxButton::OK, "Notes",
                         text.GetAnsiText());
}

static bool Ask(const char* question) {
    return VMessageBox::Message(nullptr, VMessageBoxLevel::Question, VMessageBoxButton::OKCancel,
                                "Notes", question) == VMessageBoxReturn::OK;
}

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

VRange NotesSearch::Find(const VFindReplaceEventData& how, int start) const {
    const VString text = GetFindText();
    const int found = fNotes.FindText(text, how.matchCase, how.wholeWord, start);
    return found < 0 ? kNothing : VRange(found, found + static_cast<int>(text.GetAnsiSize()));
}

void NotesSearch::FindNext(const VFindReplaceEventData& how) {
    const VRange selected = fNotes.GetEditSelection();
    VRange found = Find(how, selected.max);
    if (found.min < 0) {
        found = Find(how, 0);
        if (found.min < 0 || found.min == selected.min)
            return Tell(found.min < 0 ? "Nothing is found." : "Nothing more is found.");
        if (!Ask("Nothing more is found up to the end. Go on from the beginning?"))
            return;
    }
    fNotes.SetEditSelection(found);
    fNotes.ScrollCaret();
}

// Only what was found is replaced, and then the next one is shown.
void NotesSearch::Replace(const VFindReplaceEventData& how) {
    const VRange selected = fNotes.GetEditSelection(), found = Find(how, selected.min);
    if (found.min == selected.min && found.max == selected.max)
        fNotes.InsertText(GetReplaceText(), true);
    FindNext(how);
}

void NotesSearch::ReplaceAll(const VFindReplaceEventData& how) {
    int count = 0;
    for (VRange found = Find(how, 0); found.min >= 0; ++count) {
        fNotes.SetEditSelection(found);
        fNotes.InsertText(GetReplaceText(), true);
        found = Find(how, fNotes.GetEditSelection().max);
    }
    VString result("Nothing is found.");
    if (count)
        result.Sprintf(count == 1 ? "1 place is changed." : "%d places are changed.", count);
    Tell(result);
}
