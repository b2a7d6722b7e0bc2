// Where a dragged window would land.
#include <utility>

#include "vdocking.h"
#include "vwindow/docking.h"
#include "vwindow/outline.h"
#include "winuser.h"

static bool IsKnown(const VRect& size) {
    return size.width != -1 && size.height != -1;
}

static VRect Resized(const VRect& place, const VRect& size) {
    return {place.x, place.y, size.width, size.height};
}

VRect Towards(const VPoint& mouse, const VRect& place) {
    auto follow = [](int start, int length, int pointer) {
        return start + length < pointer || pointer + length < start ? pointer - length / 2 : start;
    };
    return {follow(place.x, place.width, mouse.x), follow(place.y, place.height, mouse.y),
            place.width, place.height};
}

// The row that the dragged window lies on, in the shape that it would have there.
VDockFixedForm* VDockFloatingForm::FindRow(const VForm& form, const VRect& level,
                                           const VRect& upright) {
    for (HWND child = ::GetWindow(form.GetHandle(), GW_CHILD); child;
         child = ::GetWindow(child, GW_HWNDNEXT)) {
        VWindow* object = FindWindow(child);
        if (!object || !object->GetVisible() || !object->IsDerivedFrom(VDockFixedForm::ClassID()))
            continue;
        auto* row = static_cast<VDockFixedForm*>(object);
        const VDockPosition position = row->GetFixedDockPosition();
        const VRect place = row->GetRectangle(true);
        const VRect& shape = IsLevel(position) ? level : upright;
        if (!fClient->GetDockableAtPosition(position) || !shape.Intersects(place))
            continue;
        auto compare = [](int start, int length, int rowStart, int thickness) {
            return start > rowStart + 3 * thickness / 4        ? VDockInsertAfter
                   : start + length < rowStart + thickness / 4 ? VDockInsertBefore
                                                               : VDockInsertInto;
        };
        fInsertPosition = IsLevel(position) ? compare(shape.y, shape.height, place.y, place.height)
                                            : compare(shape.x, shape.width, place.x, place.width);
        return row;
    }
    return nullptr;
}

VDockPosition VDockFloatingForm::FindEdge(const VRect& form, const VRect& level,
                                          const VRect& upright, const VPoint& mouse) const {
    auto isNear = [](int start, int length, int pointer, int margin) {
        return start - margin <= pointer && pointer <= start + length + margin;
    };
    auto lies = [](int start, int length, int edge) {
        return start < edge && edge < start + length;
    };
    const bool isBeside = isNear(form.y, form.height, mouse.y, ::GetSystemMetrics(SM_CYVTHUMB));
    const bool isAbove = isNear(form.x, form.width, mouse.x, ::GetSystemMetrics(SM_CXHTHUMB));
    const struct {
        VDockPosition position;
        bool isHit;
    } edges[] = {
        {VDockLeft, isBeside && lies(upright.x, upright.width, form.x)},
        {VDockTop, isAbove && lies(level.y, level.height, form.y)},
        {VDockRight, isBeside && lies(upright.x, upright.width, form.x + form.width)},
        {VDockBottom, isAbove && lies(level.y, level.height, form.y + form.height)},
    };
    for (const auto& [position, isHit] : edges)
        if (isHit && fClient->GetDockableAtPosition(position))
            return position;
    return VDockFloating;
}

// Asks the window for its sizes. Its handlers may do anything, also end the drag.
void VDockFloatingForm::MeasureClient(const VRect& form) {
    const Guard self(*this);
    const auto measure = [&](VRect VDockFloatingForm::*known, const VRect& row) {
        if (!self || !fClient || IsKnown(this->*known))
            return;
        const VRect size = fClient->CalculateSize(row, false);
        if (self)
            this->*known = size;
    };
    measure(&VDockFloatingForm::fLevelPosition, VRect(0, 0, form.width, 0));
    measure(&VDockFloatingForm::fUprightPosition, VRect(0, 0, 0, form.height));
    if (self && fClient && !IsKnown(fFloatingPosition))
        fFloatingPosition = fClient->GetClientRectangle();
}

VDockPosition VDockFloatingForm::FindPlace(VForm& form, VRect& outline, const VPoint& mouse) {
    const VRect level = Towards(mouse, Resized(outline, fLevelPosition));
    const VRect upright = Towards(mouse, Resized(outline, fUprightPosition));

    VDockFixedForm* row = FindRow(form, level, upright);
    const VDockPosition position =
        row ? row->GetFixedDockPosition()
            : FindEdge(form.GetClientRectangle(true), level, upright, mouse);
    fIsOverForm = position != VDockFloating;
    fHitWindow = row ? static_cast<VWindow*>(row) : fIsOverForm ? &form : nullptr;
    outline = Resized(outline, !fIsOverForm        ? fFloatingPosition
                               : IsLevel(position) ? fLevelPosition
                                                   : fUprightPosition);
    return position;
}

void VDockFloatingForm::ToggleOutline() const {
    const int lines = fIsOutlineThick ? 3 : 1;
    for (int i = 0; i < lines; i++)
        ToggleScreenOutline(VRect(fOutline.x - i, fOutline.y - i, fOutline.width, fOutline.height));
}

void VDockFloatingForm::DrawFocusRect(const VRect& rectangle, const VPoint& mouse, bool erase,
                                      VWindow** hit, VDockInsertPosition* insert) {
    if (!fClient)
        return;
    if (std::exchange(fIsOutlineShown, false))
        ToggleOutline();
    if (!erase) {
        const Guard self(*this);
        if (fClient->GetDockable())
            MeasureClient(fClient->GetDockedParent()->GetRectangle());
        if (!self || !fClient)
            return;
        fOutline = rectangle;
        fIsOverForm = false;
        VDockPosition position = VDockFloating;
        if (fClient->GetDockable())
            position = FindPlace(*fClient->GetDockedParent(), fOutline, mouse);
        if (fClient->GetDockableAtPosition(position))
            fDockPosition = position;
        else
            fIsOverForm = false;
        // A smaller shape than that which was picked up comes along beneath the pointer.
        if (fOutline.x + fOutline.width < mouse.x)
            fOutline.x = mouse.x - fOutline.width / 2;
        else if (fOutline.y + fOutline.height < mouse.y)
            fOutline.y = mouse.y - fOutline.height / 2;
        fIsOutlineThick = !fIsOverForm;
        fIsOutlineShown = true;
        ToggleOutline();
    }
    if (hit)
        *hit = fHitWindow;
    if (insert)
        *insert = fInsertPosition;
}
