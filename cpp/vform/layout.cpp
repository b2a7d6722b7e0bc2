// What lies in the form: status bar, client window, docked windows and controls, also when it gets
// another size.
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

// --- Docked windows ---

namespace {

// By position, row and place in the row.
bool ComesBehind(const VWindow& listed, const VWindow& added) {
    if (listed.GetDockedPosition() != added.GetDockedPosition())
        return listed.GetDockedPosition() > added.GetDockedPosition();
    if (listed.GetDockedIndex() != added.GetDockedIndex())
        return listed.GetDockedIndex() > added.GetDockedIndex();
    return listed.GetDockedOffset() >= added.GetDockedOffset();
}

}  // namespace

void VForm::AddDockedWindow(VWindow* window, VWindow* neighbour, bool before) {
    if (!window)
        return;
    const int count = fDockedWindows.GetCount();
    int index = neighbour ? fDockedWindows.Index(neighbour) : 0;
    if (neighbour)
        index = index < 0 ? count : index + !before;
    else
        while (index < count &&
               !(fDockedWindows[index]->GetHandle() && fDockedWindows[index]->GetVisible() &&
                 ComesBehind(*fDockedWindows[index], *window)))
            index++;
    fDockedWindows.Insert(index, window);
    if (window->GetDockedParent() != this)
        window->SetDockedParent(this);
}

void VForm::RemoveDockedWindow(VWindow* window) {
    if (window && fDockedWindows.Remove(window) && window->GetDockedParent() == this)
        window->SetDockedParent(nullptr);
}

void VForm::ShiftDockedWindows(VDockPosition position, int from, int to, bool up) {
    constexpr int kLastRow = -1;
    for (VWindow* window : fDockedWindows) {
        const int index = window->GetDockedIndex();
        if (window->GetDockedPosition() == position && index >= from &&
            (index <= to || to == kLastRow))
            window->SetDockedIndex(up ? index + 1 : index - 1);
    }
}

VWindow* VForm::GetDockedWindow(int index, VDockPosition position) const {
    for (VWindow* window : fDockedWindows)
        if (window->GetDockedPosition() == position && index-- == 0)
            return window;
    return nullptr;
}

int VForm::GetDockedWindowCount(VDockPosition position) const {
    int count = 0;
    for (const VWindow* window : fDockedWindows)
        count += window->GetDockedPosition() == position;
    return count;
}

constexpr VStyle kFrameParts =
    WS_MINIMIZE | WS_MAXIMIZE | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;

// Whether it is more than a child window without a frame.
static bool IsFramed(VStyle style) {
    return !(style & WS_CHILD) || (style & WS_CAPTION) == WS_CAPTION || style & kFrameParts;
}

void VForm::SetDockedPosition(VDockPosition position, int index, bool shift, VWindow* neighbour,
                              bool before, bool notify) {
    if (!fWasFramed && IsFramed(GetStyle())) {
        fStyleBeforeDocking = GetStyle();
        fExtendedStyleBeforeDocking = GetExtendedStyle();
        fWasFramed = true;
        SetStyle((fStyleBeforeDocking | WS_CHILD) & ~(WS_CAPTION | kFrameParts), true);
    }
    VWindow::SetDockedPosition(position, index, shift, neighbour, before, notify);
}

bool VForm::AdjustFloatingFormStyle(VStyle& style, VStyle& extendedStyle) {
    if (!fWasFramed)
        return false;
    style = fStyleBeforeDocking;
    extendedStyle = fExtendedStyleBeforeDocking;
    return true;
}

VRect VForm::CalculateSize(const VRect& proposed, bool apply) {
    VCalculateSizeEventData data;
    data.rectangle = proposed;
    data.apply = apply;
    if (!CallEventHandler(CalculateSizeEvent, this, &data))
        data.rectangle = GetRectangle();
    if (apply)
        Move(data.rectangle);
    return data.rectangle;
}

// Cuts a strip off an area, at the edge where a window is docked.
static VRect CutOff(VRect& area, VDockPosition position, const VRect& size) {
    VRect strip = area;
    switch (position) {
    case VDockTop: area.y += size.height; [[fallthrough]];
    case VDockBottom:
        area.height -= size.height;
        strip.height = size.height;
        if (position == VDockBottom)
            strip.y = area.y + area.height;
        break;
    case VDockLeft: area.x += size.width; [[fallthrough]];
    case VDockRight:
        area.width -= size.width;
        strip.width = size.width;
        if (position == VDockRight)
            strip.x = area.x + area.width;
        break;
    case VDockNone:
    case VDockFloating: break;
    }
    return strip;
}

// Only status bars are docked as yet: other windows need dock bars to lie in.
void VForm::AdjustClientRectangle(VRect& area, bool move) {
    if (fStatusBar && !fStatusBar->GetDockedParent()) {
        area.height -= fStatusBar->GetHeight();
        if (move)
            ::SendMessage(fStatusBar->GetHandle(), WM_SIZE, 0, 0);  // it places itself
    }
    for (VWindow* window : fDockedWindows) {
        const VDockPosition position = window->GetDockedPosition();
        if (!window->GetHandle() || !window->GetVisible() || position == VDockNone ||
            position == VDockFloating || !window->IsDerivedFrom(VStatusBar::ClassID()))
            continue;
        if (window->GetParent() != this)
            window->SetParent(this);
        const VRect strip =
            CutOff(area, position, window->CalculateSize(window->GetRectangle(), false));
        if (move && strip != window->GetRectangle()) {
            window->CalculateSize(strip, true);
            window->Move(strip);
        }
    }
    if (move && fClientWindow && fClientWindow->GetRectangle() != area)
        fClientWindow->Move(area);
}

// --- Another size ---

namespace {

// Layouts of forms that lie in one another aren't started anew by their own moves.
thread_local bool isLayingOut = false;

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

bool VForm::ResizeEventHandler(VWindow*, VResizeEventData* data) {
    if (fInResize)
        return false;
    const Guard self(*this);
    fInResize = true;
    if (fAutomaticScrolling)
        SetAutomaticScrolling(true);
    if (!isLayingOut) {
        isLayingOut = true;
        VRect area(0, 0, data->newRectangle.width, data->newRectangle.height);
        AdjustClientRectangle(area, true);
        isLayingOut = false;
    }
    if (!self)
        return false;
    if (!data->minimized) {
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
    }
    fInResize = false;
    return false;
}
