// What lies in the form: status bar, client window and controls, also when it gets another size.
#include "vapplication.h"
#include "vcontrol.h"
#include "vform.h"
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

namespace {

// One of the four numbers of a control's place, after its form has grown by so much. What the
// division leaves over counts the next time.
struct Edge {
    int& value;
    int percentage;
    int& rest;
    bool isExtent;

    bool Follow(int from, int to) const {
        const int divisor = percentage > 0 ? 100 : from;
        if (percentage < -1 || percentage == 0 || (percentage == -1 && (!from || !to)))
            return false;
        const int factor = percentage > 0 ? percentage : value;
        const int change = (to - from) * factor + rest;
        value += change / divisor;
        rest = change % divisor;
        if (isExtent && value < 0) {
            rest += value * divisor;
            value = 0;
        }
        return true;
    }
};

void FollowForm(VControl& control, const VRect& from, const VRect& to, void*& moves) {
    VRect place = control.GetRectangle();
    VRect rest = control.GetPendingResizePercentages();
    const VRect& part = control.GetResizePercentages();
    bool isChanged = Edge{place.x, part.x, rest.x, false}.Follow(from.width, to.width);
    isChanged |= Edge{place.y, part.y, rest.y, false}.Follow(from.height, to.height);
    isChanged |= Edge{place.width, part.width, rest.width, true}.Follow(from.width, to.width);
    isChanged |= Edge{place.height, part.height, rest.height, true}.Follow(from.height, to.height);
    if (!isChanged)
        return;
    if (control.GetDeferResizePercentages())
        control.Move(place, moves);
    else
        control.Move(place, true);
    control.SetPendingResizePercentages(rest);
}

}  // namespace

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
                FollowForm(*control, from, to, moves);
        EndDeferMove(moves);
    }
    if (!self)
        return false;
    fPreviousClientRectangle = to;
    fInResize = false;
    return false;
}
