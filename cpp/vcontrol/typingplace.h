// Where the person is in a text. Typing goes on there when the text is shown again, whoever does
// that and whatever was shown in between.
#pragma once

#include "vevent.h"
#include "vstring.h"
#include "vvalues.h"

class TypingPlace {
public:
    explicit TypingPlace(const VEventGenerator& control) : fOwner(control) {}
    virtual ~TypingPlace() = default;

    // To be called before a text is shown, and afterwards.
    void NotePlace();
    void GoOn();
    // To be called instead where there is no text any more.
    void NoteShown() { fShown = GetPlace(); }
    // To be called instead where the person has gone to another text.
    void BeginPlace();

    // How to show a value of the column's type: as it was typed, since the next digit would go
    // elsewhere when 8 has become 8.00, 1.0 has become 1, or 10:3 has become 10:03:00.
    VString KeepTyped(const VString& value, int columnType) const;

protected:
    virtual VString GetShownText() const = 0;
    virtual VRange GetSelection() const { return {}; }
    virtual void SetSelection(const VRange&) {}
    // The selection of a field; all of any text where the person would type over all of this one.
    static VRange GetSelectionFor(HWND field, const VRange& selection);

    // Masks show what is being typed otherwise than the same value that was stored. It may be a
    // point alone, of which the text tells nothing.
    virtual bool IsTyping() const { return false; }
    virtual void NoteTyping() {}
    virtual void ShowTyping() {}

private:
    struct Place {
        VString text;
        VRange selection;
        bool operator==(const Place& other) const {
            return text == other.text && selection.min == other.selection.min &&
                   selection.max == other.selection.max;
        }
    };

    Place GetPlace() const { return {GetShownText(), GetSelection()}; }

    const VEventGenerator& fOwner;
    Place fPlace;  // where the person was last in a text,
    Place fShown;  // and what has been shown since
};
