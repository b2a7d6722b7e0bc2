// The windows that are docked in the form, and what they leave of it.
#include <algorithm>
#include <span>
#include <utility>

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
        while (index < count && !ComesBehind(*fDockedWindows[index], *window))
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

// A window that takes part in the layout. Handlers of its events may delete it.
struct Placed {
    explicit Placed(VWindow* window)
        : window(window), row(window->GetDockedPosition(), window->GetDockedIndex()) {}

    VLink<VWindow> window;
    std::pair<VDockPosition, int> row;
    VRect size;
    int start = 0;  // in its row
};

// Row by row.
std::vector<Placed> GetPlacedWindows(const VVector<VWindow>& docked, bool statusBars) {
    std::vector<Placed> placed;
    for (VWindow* window : docked)
        if (IsPlaced(*window) && window->IsDerivedFrom(VStatusBar::ClassID()) == statusBars)
            placed.emplace_back(window);
    std::ranges::stable_sort(placed, {}, &Placed::row);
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

// How long a window is along its row, and how thick it makes that.
int GetLength(const VRect& size, bool isLevel) {
    return isLevel ? size.width : size.height;
}

int GetThickness(const VRect& size, bool isLevel) {
    return isLevel ? size.height : size.width;
}

// A window that would have to wrap at the end of its row is measured as it is in a longer one.
VRect MeasureUnwrapped(VWindow& window, bool isLevel, int room) {
    const VEventGenerator::Guard lives(window);
    const VRect size = window.CalculateSize(GetOffer(window, room), false);
    if (!lives || !window.GetDockWrappable())
        return size;
    const VRect whole = window.CalculateSize(GetOffer(window, 0), false);
    return GetThickness(size, isLevel) > GetThickness(whole, isLevel) ? whole : size;
}

// A column that is too long for its row is asked to become two or more. Where hardly any room is
// left, a window would pile up and cover the form; then its end is cut off instead.
VRect Wrap(VWindow& window, const VRect& area, bool isLevel, int room) {
    const VEventGenerator::Guard lives(window);
    const VRect first = window.CalculateSize(GetOffer(window, room), false);
    if (!lives || !window.GetDockWrappable())
        return first;
    VRect size = first;
    for (int width = 0; lives && !isLevel && size.height > room && size.width > width;) {
        width = size.width;
        size = window.CalculateSize(VRect(first.x, first.y, width + first.width, 0), false);
    }
    const bool isPile = GetThickness(size, isLevel) > GetThickness(area, isLevel) / 2;
    return lives && isPile ? window.CalculateSize(GetOffer(window, 0), false) : size;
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

// Lays out the windows of a row, and tells the strip that it takes of the area.
VRect PlaceRow(std::span<Placed> row, const VLink<VDockFixedForm>& bar, VRect& area, bool move) {
    constexpr int kInset = 2;  // between the edges of a bar and its windows
    const VDockPosition position = bar->GetFixedDockPosition();
    const bool isLevel = IsLevel(position);
    const int whole = GetLength(area, isLevel);
    const auto lives = [&](const Placed& each) { return bar && each.window; };

    // They keep their order, and don't lie on one another.
    int end = 0;
    for (Placed& each : row) {
        if (!lives(each))
            continue;
        each.start = std::max(each.window->GetDockedOffset(), end);
        each.window->SetDockedOffset(each.start);
        if (each.window->GetParent() != bar)
            each.window->SetParent(bar);
        if (lives(each))
            each.size = MeasureUnwrapped(*each.window, isLevel, whole - each.start);
        end = each.start + GetLength(each.size, isLevel);
    }
    // Where the form has become too short for the gaps between them, these wait for more room.
    int limit = whole;
    for (auto each = row.rbegin(); each != row.rend(); ++each)
        limit = each->start = std::min(each->start, limit - GetLength(each->size, isLevel));

    VRect strip = BeginStrip(area, position, kInset);
    end = 0;
    for (Placed& each : row) {
        each.start = std::max(each.start, end);
        const int room = whole - each.start;
        if (lives(each) && GetLength(each.size, isLevel) > room)
            each.size = Wrap(*each.window, area, isLevel, room);
        if (!lives(each))
            continue;
        const VRect& size = each.size;
        Thicken(strip, area, position, GetThickness(size, isLevel) + 2 * kInset);
        end = each.start + GetLength(size, isLevel);
        if (move)
            Place(*each.window, isLevel ? VRect(each.start, kInset, size.width, size.height)
                                        : VRect(kInset, each.start, size.width, size.height));
    }
    return strip;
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
    if (fStatusBar && fStatusBar->GetVisible() && !fStatusBar->GetDockedParent()) {
        area.height -= fStatusBar->GetHeight();
        if (move)
            ::SendMessage(fStatusBar->GetHandle(), WM_SIZE, 0, 0);  // it places itself
    }
    const Guard self(*this);
    for (const Placed& each : GetPlacedWindows(fDockedWindows, true)) {
        const VLink<VWindow>& window = each.window;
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
    const Guard self(*this);
    std::vector<Placed> windows = GetPlacedWindows(fDockedWindows, false);
    int count = 0;
    for (auto first = windows.begin(); self && first != windows.end();) {
        const auto [position, index] = first->row;
        const auto end = std::ranges::find_if(
            first, windows.end(), [&](const Placed& each) { return each.row != first->row; });
        const VLink<VDockFixedForm> bar = &GetDockBar(count++, position);
        bar->SetFixedDockedIndex(index);
        const VRect strip = PlaceRow({first, end}, bar, area, move);
        if (move && bar && bar->GetRectangle() != strip)
            bar->Move(strip, moves);
        first = end;
    }
    for (size_t i = count; self && i < fDockBars.size(); i++)
        if (fDockBars[i]->GetVisible())
            fDockBars[i]->SetVisible(false);
}
