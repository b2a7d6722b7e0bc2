// The field in which a person changes an item's text in place, for list and tree views. Enter, and
// whatever takes the focus away, keep the text; Escape gives up.
#pragma once

#include <functional>

#include "winuser.h"

namespace platform {

class LabelEdit {
public:
    // Hears how it ends: with the new text, or null when the person gave up. The field lasts until
    // it has returned.
    using Listener = std::function<void(const char* text)>;

    // Makes a hidden field in a view, in the view's font. The program can prepare it, or refuse,
    // before it shows.
    void Open(HWND view, const char* text, Listener ended);

    // Shows the field over a label, around the text's own place. It grows with the text, to the
    // right or, centred, to both sides. Null when it is gone already.
    HWND Show(const RECT& label, bool isCentred = false);

    // Follows the label when it moves.
    void Move(const RECT& label);

    // As a person ends it.
    void Close(bool keepsText);

    // Takes it away, and nobody hears of it.
    void Drop();

    HWND GetField() const { return fField; }  // null while nothing is edited

private:
    static LRESULT Handle(HWND field, UINT message, WPARAM wParam, LPARAM lParam);
    void Fit() const;
    static void Remove(HWND field);

    HWND fField = nullptr;
    WNDPROC fProcedure = nullptr;
    Listener fEnded;
    RECT fLabel{};
    bool fIsCentred = false;
};

}  // namespace platform
