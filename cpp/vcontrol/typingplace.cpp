#include "vcontrol/typingplace.h"

#include <cfloat>

#include "sql.h"
#include "vdatacolumn.h"
#include "vwindow.h"
#include "winuser.h"

// Handlers may have corrected letter case and blanks of what was typed while it was stored.
static bool GoesOnIn(const VString& typed, const VString& shown) {
    return VString::Compare(typed.Strip(), shown.Strip(), false) == 0;
}

// Notes of several lines are rarely meant to be typed over.
VRange TypingPlace::GetSelectionFor(HWND field, const VRange& selection) {
    const bool isAll = selection.min == 0 && selection.max > 0 &&
                       selection.max == ::GetWindowTextLength(field) &&
                       field == VWindow::GetFocusWindowHandle() &&
                       !(::GetWindowLong(field, GWL_STYLE) & ES_MULTILINE);
    return isAll ? VRange(0, -1) : selection;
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
    if (lives && (fPlace.selection.max < 0 || GoesOnIn(fPlace.text, text)))
        SetSelection(fPlace.selection);
    if (lives)
        NoteShown();
}

void TypingPlace::BeginPlace() {
    fPlace = fShown = GetPlace();
}

VString TypingPlace::KeepTyped(const VString& value, int columnType) const {
    const bool isDecimal = columnType == SQL_NUMERIC || columnType == SQL_DECIMAL;
    const int type = isDecimal ? int(VDataType::DOUBLE)
                               : VDataColumnReference::ColumnTypeToNativeType(columnType, false);
    // Longer numbers of two rows may be the same double.
    const bool isExact = !isDecimal || value.GetLength() <= DBL_DIG;
    VDataValue stored = value;
    const bool isSame = isExact && type != VDataType::CHAR && type != VDataType::BINARY &&
                        !value.GetEmpty() && stored.SetType(type) &&
                        stored == VDataValue(fPlace.text);
    return isSame ? fPlace.text : value;
}
