// The windows that are docked in the form, and what they leave of it.
#include <algorithm>

#include "vdocking.h"
#include "vstatusbar.h"
#include "vwindow/docking.h"
#include "vwindowevent.h"
#include "winuser.h"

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
    const Guard self(*this);
    if (!fWasFramed && IsFramed(GetStyle())) {
        fStyleBeforeDocking = GetStyle();
        fExtendedStyleBeforeDocking = GetExtendedStyle();
        fWasFramed = true;
        if (!GetParent())
            SetParent(GetDockedParent());
        if (self)
            SetStyle((fStyleBeforeDocking | WS_CHILD) & ~(WS_CAPTION | kFrameParts), true);
    }
    if (self)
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
    const Guard self(*this);
    if (!CallEventHandler(CalculateSizeEvent, this, &data) && self)
        data.rectangle = GetRectangle();
    if (self && apply)
        Move(data.rectangle);
    return data.rectangle;
}

// --- Where they lie ---

namespace {

bool IsPlaced(const VWindow& window) {
    return window.GetHandle() && window.GetVisible() && window.GetDockedPosition() >= VDockTop;
}

// Those that take part in the layout, in their order. Handlers of its events may delete some.
std::vector<VLink<VWindow>> GetPlacedWindows(const VVector<VWindow>& docked, bool statusBars) {
    std::vector<VLink<VWindow>> placed;
    for (VWindow* window : docked)
        if (IsPlaced(*window) && window->IsDerivedFrom(VStatusBar::ClassID()) == statusBars)
            placed.push_back(window);
    return placed;
}

// A strip along an edge of an area, as yet without thickness. It may begin beyond the edge.
VRect BeginStrip(const VRect& area, VDockPosition position, int beyond = 0) {
    VRect strip = area;
    (IsLevel(position) ? strip.height : strip.width) = 0;
    if (position == VDockBottom)
        strip.y += area.height + beyond;
    else if (position == VDockRight)
        strip.x += area.width + beyond;
    return strip;
}

// Gives a strip the thickness that it needs, at the cost of the area. What lies in it already keeps
// its place.
void Thicken(VRect& strip, VRect& area, VDockPosition position, int thickness) {
    const bool isLevel = IsLevel(position);
    const int more = std::max(0, thickness - (isLevel ? strip.height : strip.width));
    (isLevel ? strip.height : strip.width) += more;
    (isLevel ? area.height : area.width) -= more;
    switch (position) {
    case VDockTop: area.y += more; break;
    case VDockBottom: strip.y -= more; break;
    case VDockLeft: area.x += more; break;
    case VDockRight: strip.x -= more; break;
    case VDockNone:
    case VDockFloating: break;
    }
}

// What a window is offered in a row, at a distance from its beginning. Only those that wrap are
// told where the row ends.
VRect GetOffer(const VWindow& window, int room) {
    const VSize least = window.GetDockedMinimumSize();
    const VRect place = window.GetRectangle();
    const int length = window.GetDockWrappable() && room > 0 ? room : kEndlessRow;
    return IsLevel(window.GetDockedPosition())
               ? VRect(place.x, place.y, std::max(length, least.width), 0)
               : VRect(place.x, place.y, 0, std::max(length, least.height));
}

// A column that is too long for its row is asked to become two or more. Where hardly any room is
// left, a window would pile up and cover the form; then its end is cut off instead.
VRect AskForSize(VWindow& window, const VRect& area, int offset) {
    const bool isLevel = IsLevel(window.GetDockedPosition());
    const VEventGenerator::Guard lives(window);
    const int room = (isLevel ? area.width : area.height) - offset;
    const VRect first = window.CalculateSize(GetOffer(window, room), false);
    if (!lives || !window.GetDockWrappable())
        return first;
    VRect size = first;
    const auto isPile = [&] {
        return isLevel ? size.height > area.height / 2 : size.width > area.width / 2;
    };
    for (int width = 0; lives && !isLevel && size.height > room && size.width > width;) {
        width = size.width;
        size = window.CalculateSize(VRect(first.x, first.y, width + first.width, 0), false);
    }
    return lives && isPile() ? window.CalculateSize(GetOffer(window, 0), false) : size;
}

// Sizes are asked for while the form counts as being resized, so that an answer that moves windows
// doesn't begin another layout.
class Resizing {
public:
    Resizing(VWindow& form, bool& flag) : fLives(form), fFlag(flag), fBefore(flag) { flag = true; }
    ~Resizing() {
        if (fLives)
            fFlag = fBefore;
    }

private:
    const VEventGenerator::Guard fLives;
    bool& fFlag;
    const bool fBefore;
};

void Place(VWindow& window, const VRect& place) {
    if (window.GetRectangle() == place)
        return;
    const VEventGenerator::Guard lives(window);
    window.CalculateSize(place, true);
    if (lives)
        window.Move(place);
}

}  // namespace

void VForm::AdjustClientRectangle(VRect& area, bool move) {
    const Guard self(*this);
    void* moves = move ? BeginDeferMove(fDockedWindows.GetCount() + 1) : nullptr;
    {
        const Resizing resizing(*this, fInResize);
        PlaceStatusBars(area, move);
        if (self)
            PlaceDockedWindows(area, move, moves);
    }
    if (self && move && fClientWindow && fClientWindow->GetRectangle() != area)
        fClientWindow->Move(area, moves);
    if (moves)
        EndDeferMove(moves);
}

void VForm::PlaceStatusBars(VRect& area, bool move) {
    if (fStatusBar && !fStatusBar->GetDockedParent()) {
        area.height -= fStatusBar->GetHeight();
        if (move)
            ::SendMessage(fStatusBar->GetHandle(), WM_SIZE, 0, 0);  // it places itself
    }
    const Guard self(*this);
    for (const VLink<VWindow>& window : GetPlacedWindows(fDockedWindows, true)) {
        if (self && window && window->GetParent() != this)
            window->SetParent(this);
        if (!self || !window)
            continue;
        const VDockPosition position = window->GetDockedPosition();
        const VRect size = window->CalculateSize(window->GetRectangle(), false);
        if (!self || !window)
            continue;
        VRect strip = BeginStrip(area, position);
        Thicken(strip, area, position, IsLevel(position) ? size.height : size.width);
        if (move)
            Place(*window, strip);
    }
}

// The bar for a row. One of the same edge that isn't needed for the rows before is taken first.
VDockFixedForm& VForm::GetDockBar(int index, VDockPosition position) {
    const auto place = fDockBars.begin() + index;
    const auto found = std::find_if(place, fDockBars.end(), [&](const auto& bar) {
        return bar->GetFixedDockPosition() == position;
    });
    if (found == fDockBars.end()) {
        auto bar = std::make_unique<VDockFixedForm>();
        bar->SetFixedDockPosition(position);
        fDockBars.insert(place, std::move(bar));
    } else {
        std::rotate(place, found, found + 1);
    }
    VDockFixedForm& bar = *fDockBars[index];
    if (!bar.GetHandle())
        bar.Create(this, VRect(), nullptr, WS_CHILD | WS_CLIPSIBLINGS, 0);
    if (!bar.GetVisible())
        bar.SetVisible(true);
    return bar;
}

void VForm::PlaceDockedWindows(VRect& area, bool move, void*& moves) {
    constexpr int kInset = 2;  // between the edges of a bar and its windows
    const Guard self(*this);
    const std::vector<VLink<VWindow>> windows = GetPlacedWindows(fDockedWindows, false);
    VDockPosition position = VDockNone;
    int index = 0, end = 0, count = 0;
    VRect strip;
    VLink<VDockFixedForm> bar;
    auto finishRow = [&] {
        if (move && bar && bar->GetRectangle() != strip)
            bar->Move(strip, moves);
    };
    for (const VLink<VWindow>& window : windows) {
        if (!self || !window)
            continue;
        const bool isSameEdge = window->GetDockedPosition() == position;
        if (!isSameEdge || window->GetDockedIndex() > index) {
            finishRow();
            position = window->GetDockedPosition();
            index = window->GetDockedIndex();
            strip = BeginStrip(area, position, kInset);
            end = 0;
            bar = &GetDockBar(count++, position);
            bar->SetFixedDockedIndex(index);
        }
        // Windows of a row keep their order, and don't lie on one another.
        const int offset = std::max(window->GetDockedOffset(), end);
        window->SetDockedOffset(offset);
        if (window->GetParent() != bar)
            window->SetParent(bar);
        const VRect size = window ? AskForSize(*window, area, offset) : VRect();
        if (!self || !window)
            continue;
        const bool isLevel = IsLevel(position);
        Thicken(strip, area, position, (isLevel ? size.height : size.width) + 2 * kInset);
        end = offset + (isLevel ? size.width : size.height);
        if (move)
            Place(*window, isLevel ? VRect(offset, kInset, size.width, size.height)
                                   : VRect(kInset, offset, size.width, size.height));
    }
    finishRow();
    for (size_t i = count; self && i < fDockBars.size(); i++)
        if (fDockBars[i]->GetVisible())
            fDockBars[i]->SetVisible(false);
}
