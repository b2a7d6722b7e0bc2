// What the person does with objects by the mouse: selecting, activating and dragging them, and
// their menu.
#include <cstdlib>

#include "vapplication/librarytext.h"
#include "vmenu.h"
#include "volecontainer/document.h"
#include "vthread/filters.h"
#include "winbase.h"
#include "winuser.h"

// --- What lies where ---

VOleObject* VOleIContainer::HitTest(const VPoint& point) {
    FollowScrolling();
    for (const VLink<VOleObject>& object : fObjects)
        if (object->GetVisible() && !object->EObject()->IsBusy() && !fIsLoading &&
            ::PtInRect(&object->EObject()->GetRect(), point.GetPOINT()))
            return object;
    return nullptr;
}

bool VOleIContainer::CanDropAt(const VPoint& point) {
    const VOleObject* hit = HitTest(point);
    return !hit || (fDrag && fDrag->object == hit);
}

// --- The buttons ---

bool VOleIContainer::HandleMouse(VWindow*, VMouseEventData* data) {
    return fOwner.OleMouseEvent(data);
}

bool VOleContainer::OleMouseEvent(VMouseEventData* data) {
    VOleIContainer& document = *fDocument;
    if (!data || !document.fForm)
        return false;
    if (document.fPress && !document.fForm->GetCapture())
        document.fPress.reset();
    const VLink<VOleObject> hit = document.HitTest({data->x, data->y});
    return document.fPress ? document.ContinuePress(*data, hit) : document.BeginPress(*data, hit);
}

static bool PassOn(VOleObject& object, VMouseEventData& data, bool isPressed) {
    VOleEmbeddedObject& embedded = *object.EObject();
    return data.eventID == LeftButtonDoubleEvent ? embedded.OnDoubleClick(data, isPressed)
                                                 : embedded.FireMouseEvent(data);
}

bool VOleIContainer::BeginPress(VMouseEventData& data, const VLink<VOleObject>& hit) {
    const Guard self(*this);
    const VEventID event = data.eventID;
    if (event == LeftButtonDownEvent || event == MiddleButtonDownEvent ||
        event == RightButtonDownEvent) {
        if (fCurrent && fCurrent != hit)
            fCurrent->EObject()->DeactivateInplace(false);
        if (self && hit)
            SetCurrent(hit);
    }
    if (!self || !hit)
        return !self;
    if (PassOn(*hit, data, false) || !self || !hit)
        return true;
    if (event == LeftButtonDownEvent) {
        ForgetPress();  // it would make the next move a drag of the form
        fPress = Press{hit, {data.x, data.y}, static_cast<DWORD>(::GetMessageTime())};
        fForm->SetCapture(true);
    }
    return false;
}

void VOleIContainer::EndPress() {
    fPress.reset();
    if (fForm)
        fForm->SetCapture(false);
}

bool VOleIContainer::ContinuePress(VMouseEventData& data, const VLink<VOleObject>& hit) {
    constexpr DWORD kDragDelay = 200;  // milliseconds
    constexpr int kDragDistance = 2;
    const Guard self(*this);
    const VEventID event = data.eventID;
    const VLink<VOleObject> pressed = fPress->object;
    if (pressed)
        PassOn(*pressed, data, true);
    if (!self || !fPress)
        return true;
    const Press press = *fPress;
    if (event == LeftButtonUpEvent) {
        EndPress();
        data.eventID = event;
        if (self && pressed && pressed == hit)
            pressed->EObject()->OnClick(data);
    } else if (event == MouseMoveEvent && pressed && !press.isDragRefused &&
               ::GetTickCount() - press.time > kDragDelay &&
               (std::abs(data.x - press.point.x) > kDragDistance ||
                std::abs(data.y - press.point.y) > kDragDistance)) {
        POINT start = press.point.GetPOINT();
        ::ClientToScreen(GetFormWindow(), &start);
        VDragInfo info;
        info.Initialize(nullptr);
        info.startPoint = start;
        EndPress();
        if (self && !DragObject(pressed, &info) && self && pressed && fForm) {
            fPress = press;
            fPress->isDragRefused = true;
            fForm->SetCapture(true);
        }
    }
    return true;
}

bool VOleIContainer::HandleCharacter(VWindow*, VCharacterPressEventData* data) {
    return fOwner.OleCharPressEvent(data);
}

bool VOleContainer::OleCharPressEvent(VCharacterPressEventData* data) {
    constexpr unsigned char kEscape = 0x1B;
    const VOleObject* active = fDocument->GetFrame().GetOwner();
    VOleIContainer& document = active ? *active->EObject()->GetDocument() : *fDocument;
    if (data && data->character == kEscape && document.fPress)
        document.EndPress();
    return false;
}

// --- Dragging ---

bool VOleIContainer::DragObject(VOleObject* object, const VDragInfo* info) {
    if (fIsDragDropDisabled || fDrag || !fForm)
        return false;
    Drag drag;
    drag.info.Initialize(nullptr);
    if (info) {
        drag.info.startPoint = info->startPoint;
        drag.info.startKeyState = info->startKeyState;
        drag.info.item = info->item;
        drag.info.userData = info->userData;
    }
    POINT start = drag.info.startPoint.GetPOINT();
    ::ScreenToClient(GetFormWindow(), &start);
    if (!object)
        object = HitTest(start);
    if (!object)
        return false;
    const platform::Held<IUnknown> held = object->EObject()->GetObject();
    drag.info.isObject = true;
    drag.info.sourceObject = held.Get();
    drag.object = object;
    const Guard self(*this);
    fDrag = &drag;
    const bool isDone = object->EObject()->DoDragDrop(drag.info);
    if (self)
        fDrag = nullptr;
    return isDone;
}

// --- The menu of an object ---

bool VOleIContainer::HandleContextMenu(VWindow*, VContextMenuEventData* data) {
    return fOwner.OleContextMenu(data);
}

bool VOleContainer::OleContextMenu(VContextMenuEventData* data) {
    VOleIContainer& document = *fDocument;
    POINT point = data ? POINT{data->x, data->y} : POINT{};
    if (!data || !::ScreenToClient(document.GetFormWindow(), &point))
        return false;
    const VEventGenerator::Guard self(document);
    const bool isByKeys = data->x == 0xFFFF && data->y == 0xFFFF;
    const VLink<VOleObject> object = isByKeys ? GetCurrentObject() : document.HitTest(point);
    if (!object)
        return false;
    const VRect place = object->GetRectangle(true);
    return object->CallEventHandler(data->eventID, object, data) || !object || !self ||
           document.ShowObjectMenu(*object, isByKeys ? VPoint(place.x, place.y + place.height)
                                                     : VPoint(data->x, data->y));
}

bool VOleObject::DoContextMenu(VContextMenuEventData& data) {
    VOleIContainer* document = fObject->GetDocument();
    return document && GetOpened() && document->ShowObjectMenu(*this, {data.x, data.y});
}

bool VOleIContainer::ShowObjectMenu(VOleObject& object, const VPoint& screenPoint) {
    enum : unsigned short { kConvert = 20000, kLastVerb = 20099, kCut, kCopy, kDelete };
    if (!object.GetAutoVerbMenu())
        return false;
    VPopupMenu menu;
    VMenuItem cut(kCut), copy(kCopy), remove(kDelete);
    for (auto [item, text] :
         {std::pair{&cut, kCutText}, {&copy, kCopyText}, {&remove, kDeleteText}}) {
        item->SetText(GetLibraryText(text));
        menu.AddItem(item);
    }
    menu.AddSeparator();
    object.AppendVerbMenu(&menu, kConvert, kLastVerb, true, true);
    cut.SetGrayed(!object.GetClippable());
    copy.SetGrayed(!object.GetClippable());

    const Guard self(*this);
    const VLink<VOleObject> target(&object);
    short chosen = 0;
    menu.Track(fForm, &screenPoint, &chosen, false);
    if (!self || !target || chosen <= 0)
        return true;
    switch (chosen) {
    case kCopy: target->Clip(false); break;
    case kCut: target->Clip(true); break;
    case kDelete: DiscardForPerson(*target); break;
    default:
        if (VMenuItem* verb = menu.GetItem(VResourceID(chosen), true))
            verb->OnClick();
    }
    return true;
}
