// What lies in the form: status bar, client window and controls, also when it gets another size.
#include "vapplication.h"
#include "vcontrol.h"
#include "vform.h"
#include "vform/following.h"
#include "vstatusbar.h"
#include "vwindowevent.h"
#include "winuser.h"

void VForm::LayOut() {
    VResizeEventData data;
    data.newRectangle = GetClientRectangle();
    CallEventHandler(ResizeEvent, this, &data);
}

// --- Status bar, hints and help ---

VStatusBar* VForm::GetStatusBar() const {
    return fStatusBar;
}

bool VForm::SetStatusBar(VStatusBar* statusBar) {
    fStatusBar = statusBar;
    return true;
}

bool VForm::CreateStatusBar() {
    if (fStatusBar)
        return true;
    fStatusBar = new VStatusBar;
    const bool isCreated = fStatusBar->Create(this, fHintText.GetAnsiText());
    if (GetHandle())
        LayOut();
    return isCreated;
}

bool VForm::SetHintText(const VString& text) {
    fHintText = text;
    if (fStatusBar)
        fStatusBar->SetText(text);
    return true;
}

bool VForm::SetHelpFile(const VFilePath& file) {
    fHelpFile = file;
    return true;
}

bool VForm::HelpEventHandler(VWindow*, VHelpEventData* data) {
    return VApplication::InvokeHelp(this, HELP_WM_HELP, data->helpID,
                                    fHelpFile.GetEmpty() ? nullptr : fHelpFile.GetAnsiText(),
                                    data->window);
}

// --- The client window ---

VWindow* VForm::GetClientWindow() const {
    return fClientWindow;
}

bool VForm::SetClientWindow(VWindow* window) {
    if (window == fClientWindow)
        return true;
    fClientWindow = window;
    if (GetHandle())
        LayOut();
    return true;
}

// --- Another size ---

static void Follow(VControl& control, const VRect& from, const VRect& to, void*& moves) {
    VRect place = control.GetRectangle();
    VRect rest = control.GetPendingResizePercentages();
    if (!FollowForm(place, control.GetResizePercentages(), rest, from, to))
        return;
    if (control.GetDeferResizePercentages())
        control.Move(place, moves);
    else
        control.Move(place, true);
    control.SetPendingResizePercentages(rest);
}

// What lies in a minimized form would only lose the places that people have given it.
bool VForm::ResizeEventHandler(VWindow*, VResizeEventData* data) {
    if (fInResize || data->minimized)
        return false;
    const Guard self(*this);
    fInResize = true;
    if (fAutomaticScrolling)
        SetAutomaticScrolling(true);
    VRect area(0, 0, data->newRectangle.width, data->newRectangle.height);
    AdjustClientRectangle(area, true);
    if (!self)
        return false;
    VRect to = data->newRectangle;
    VRect from = fPreviousClientRectangle;
    if (from == VRect())
        from = data->oldRectangle;
    else if (GetWindowState() == VWindowState::Minimized)
        to.width = to.height = 0;
    if (from.width != to.width || from.height != to.height) {
        void* moves = BeginDeferMove(0);
        for (VControl* control : GetControls())
            if (control && control->GetParent() == this)
                Follow(*control, from, to, moves);
        EndDeferMove(moves);
    }
    if (!self)
        return false;
    fPreviousClientRectangle = to;
    fInResize = false;
    return false;
}
