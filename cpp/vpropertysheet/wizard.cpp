/*
 * Adds Back, Next and Finish to a modal property sheet. Three flags hold which buttons are wanted,
 * and ShowButtons sends them to the window together. Entering a page sets them from its position
 * if automatic handling is on, and EnableButton changes them one at a time. Pressed buttons arrive
 * in ProcessNotify, where an event decides whether the wizard goes on.
 */
#include "prsht.h"
#include "vapplication/librarytext.h"
#include "vpropertysheet.h"

VWizard::VWizard(bool hasHelp, VIcon* icon, const char* caption, bool hasPropertiesTitle,
                 int startPage, const VPropertySheetInfo* pages, int pageCount, bool handlesButtons)
    : VPropertySheet(hasHelp, icon, caption, hasPropertiesTitle, startPage, pages, pageCount),
      fHandlesButtons(handlesButtons) {}

bool VWizard::SetAutoButtonHandling(bool on) {
    // Takes effect when the next page is entered; the buttons shown now stay.
    fHandlesButtons = on;
    return true;
}

bool VWizard::AttachToWindow(HWND handle, bool ownsWindow, bool subclass) {
    if (!VPropertySheet::AttachToWindow(handle, ownsWindow, subclass))
        return false;
    // The flags may have been set before there was a window to show them.
    ShowButtons();
    return true;
}

bool VWizard::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                         const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isFinished = VPropertySheet::MakeWindow(parent, id, className, text, rectangle,
                                                       style, extendedStyle, data);
    if (!self)
        return false;
    // The wizard has ended by now, as the call is modal, so this sets the buttons for its next
    // run.
    fHasBack = fHasNext = true;
    fHasFinish = false;
    return isFinished;
}

bool VWizard::PressButton(VWizardButton button) {
    // The sum needs VWizardButton to count from zero in the order of PSBTN_BACK, PSBTN_NEXT and
    // PSBTN_FINISH.
    return button >= VWizardButton::Back && button <= VWizardButton::Finish &&
           SendMessage(PSM_PRESSBUTTON, PSBTN_BACK + static_cast<long>(button));
}

void VWizard::EnableButton(VWizardButton button, bool enable) {
    bool& state = button == VWizardButton::Back   ? fHasBack
                  : button == VWizardButton::Next ? fHasNext
                                                  : fHasFinish;
    if (state == enable)
        return;
    state = enable;
    // Next and Finish exclude each other: turning one on turns the other off. Turning one off
    // leaves the other as it is.
    if (enable && button == VWizardButton::Next)
        fHasFinish = false;
    else if (enable && button == VWizardButton::Finish)
        fHasNext = false;
    ShowButtons();
}

void VWizard::ShowButtons() const {
    // The message replaces the whole set, so all three flags have to go along.
    SendMessage(PSM_SETWIZBUTTONS, 0,
                (fHasBack ? PSWIZB_BACK : 0) | (fHasNext ? PSWIZB_NEXT : 0) |
                    (fHasFinish ? PSWIZB_FINISH : 0));
}

// Handlers of the page's event may still choose other buttons.
void VWizard::PageEntered(int page) {
    if (!fHandlesButtons)
        return;
    if (GetCount() == 1) {
        static const VString text = GetLibraryText(kFinishText);
        // PSM_SETFINISHTEXT also shows and enables Finish and hides the other two, so the flags
        // aren't needed for a single page.
        SendMessage(PSM_SETFINISHTEXT, 0, text.GetAnsiText());
        return;
    }
    const bool isLast = page == GetCount() - 1;
    // Of three pages, the first gets only Next, the second Back and Next, and the third Back and
    // Finish.
    EnableButton(VWizardButton::Back, page > 0);
    EnableButton(VWizardButton::Next, !isLast);
    EnableButton(VWizardButton::Finish, isLast);
}

bool VWizard::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const VEventID event = code == PSN_WIZBACK     ? BackEvent
                           : code == PSN_WIZNEXT   ? NextEvent
                           : code == PSN_WIZFINISH ? FinishEvent
                                                   : NullEvent;
    if (event == NullEvent)
        return VPropertySheet::ProcessNotify(id, code, lParam, result);
    constexpr long kStay = -1;
    long goesOn = 1;
    Fire(event, fCurrentPage, goesOn);
    // If no handler answers, goesOn stays 1 and the result 0 lets the wizard proceed. -1 holds the
    // page for Back and Next, and for Finish, where any value but zero does, it keeps the wizard
    // open.
    result = goesOn ? 0 : kStay;
    return true;
}
