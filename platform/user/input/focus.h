// Where keys go: activation, focus and capture.
#pragma once

#include "user/windows/window.h"

namespace platform {

// Makes a top-level window the one that the person works with; false when it may not be, or a
// handler has decided otherwise.
enum class Cause { Program, Click, Desktop };
bool Activate(Window& window, Cause cause = Cause::Program);

// Finds another window to work with, after one was hidden, disabled or destroyed.
void ActivateAnother(Window& window);

// Gives the keys to a window of the calling thread; null takes them away.
void Focus(Window* window);

// Whether the person works with that window, or with the one around it.
bool IsInActive(const InputState& input, HWND window);

// Whether the focus is in a window or inside it. The borders of fields show that.
bool HoldsFocus(Window& window);

// Has the borders of a window and of those around it painted anew.
void RedrawBordersAround(Window& window);

// Whether neither the window nor one around it is disabled or minimized.
bool CanTakeFocus(const Window& window);

// Takes focus, capture and caret from a window, and from all inside, before it goes or is hidden.
void GiveUpInput(Window& window);

// Nobody else gets the focus of a control that is disabled or hidden: whoever types on would write
// into another field, or press "Delete". To be called when controls are enabled or shown, so that
// this one has it back.
void GiveFocusBack(Window& usable);

// Has the new window of such a control get it in place of the former one.
void MovePlace(HWND from, HWND to);

// Who hears of Tab and shortcuts meanwhile: the innermost window around the control that can be
// used, so that menus and dialogs that have gone or are disabled with it don't work.
HWND FindKeyListener(HWND unusable);

// The window that takes part for one that is disabled by a dialog: the dialog. May be null.
Ref<Window> FindLastPopup(Window& window);

// Which window the desktop has given the keys to, for its thread and the one that had them before;
// null when another program has them.
void FocusedByDesktop(HWND window);

}  // namespace platform
