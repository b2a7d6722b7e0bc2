#include "vcontrol/typingplace.h"

// Handlers may have corrected letter case and blanks of what was typed while it was stored.
static bool GoesOnIn(const VString& typed, const VString& shown) {
    return VString::Compare(typed.Strip(), shown.Strip(), false) == 0;
}

// Other texts may have been shown since, or none: where these have left the caret nobody has been.
void TypingPlace::NotePlace() {
    const Place place = GetPlace();
    if (place == fShown && !IsTyping())
        return;
    fPlace = place;
    NoteTyping();
}

void TypingPlace::GoOn() {
    const VEventGenerator::Guard lives(fOwner);
    ShowTyping();
    const VString text = lives ? GetShownText() : VString();
    if (lives && GoesOnIn(fPlace.text, text))
        SetSelection(fPlace.selection);
    if (lives)
        NoteShown();
}

void TypingPlace::BeginPlace() {
    fPlace = fShown = GetPlace();
}
