// The objects of a document: their order, their numbers, the selected one, and how they are
// painted.
#include <algorithm>
#include <climits>

#include "vapplication.h"
#include "vcanvas.h"
#include "vole/enumerators.h"
#include "volecontainer/document.h"
#include "vwindowevent.h"

using platform::Held;

// --- The list ---

bool VOleIContainer::Contains(const VOleObject* object) const {
    return object && std::find(fObjects.begin(), fObjects.end(), object) != fObjects.end();
}

void VOleIContainer::Append(VOleObject& object) {
    // An object is in the list at most once. A new one goes to the end, which is the back of the
    // painting order.
    if (!Contains(&object))
        fObjects.emplace_back(&object);
}

void VOleIContainer::Remove(VOleObject& object) {
    // Compares addresses only. The selection is cleared without telling the object, unlike in
    // SetCurrent.
    std::erase_if(fObjects, [&](const VLink<VOleObject>& each) { return each == &object; });
    if (fCurrent == &object)
        fCurrent = nullptr;
}

// The lowest free number: 3 when 1, 2 and 4 are taken. Index 0 is skipped, so that 0 can mean that
// all numbers are in use.
unsigned int VOleIContainer::FindFreeNumber() const {
    std::vector<bool> isTaken(kLastObjectNumber + 1);
    for (const VLink<VOleObject>& object : fObjects)
        isTaken[object->GetObjectID()] = true;
    const auto found = std::find(isTaken.begin() + 1, isTaken.end(), false);
    return found == isTaken.end() ? 0 : found - isTaken.begin();
}

// Gives the size of the list for an object that isn't in it.
size_t VOleIContainer::GetPlace(const VOleObject& object) const {
    return std::find(fObjects.begin(), fObjects.end(), &object) - fObjects.begin();
}

void VOleIContainer::MoveTo(VOleObject& object, size_t place) {
    if (!Contains(&object))
        return;
    fObjects.erase(fObjects.begin() + GetPlace(object));
    // The place counts in the list without the object: moving A to 2 in A, B, C gives B, C, A. A
    // place beyond the end means the end.
    fObjects.emplace(fObjects.begin() + std::min(place, fObjects.size()), &object);
}

void VOleIContainer::MoveToFront(VOleObject& object) {
    const auto found = std::find(fObjects.begin(), fObjects.end(), &object);
    if (found == fObjects.begin() || found == fObjects.end())
        return;
    // Keeps the order of the others: bringing C forward in A, B, C gives C, A, B.
    std::rotate(fObjects.begin(), found, found + 1);
    bool isHidden = false;
    // A new order shows only where a visible object overlaps this one, so just these parts are
    // painted again.
    for (const VLink<VOleObject>& other : fObjects) {
        RECT common;
        if (other != &object && other->GetVisible() &&
            ::IntersectRect(&common, &other->EObject()->GetRect(), &object.EObject()->GetRect()))
            isHidden = ::InvalidateRect(GetFormWindow(), &common, true);
    }
    if (isHidden)
        PostUpdate();
}

unsigned int VOleContainer::GetOleObjectCount() const {
    return static_cast<unsigned int>(fDocument->fObjects.size());
}

VOleObject* VOleContainer::GetOleObject(unsigned int index) const {
    return index < GetOleObjectCount() ? fDocument->fObjects[index] : nullptr;
}

VOleObject* VOleContainer::GetFirstObject() const {
    return GetOleObject(0);
}

// The last object gives null, since its index plus 1 is the count. One that isn't in the list
// gives the first object again.
VOleObject* VOleContainer::GetNextObject(VOleObject* object) const {
    if (!object)
        return nullptr;
    const auto& objects = fDocument->fObjects;
    const auto found = std::find(objects.begin(), objects.end(), object);
    return GetOleObject(found == objects.end() ? 0 : found - objects.begin() + 1);
}

// --- New ones, and their end ---

VOleObject* VOleIContainer::NewObject() {
    // The mark set here is what later lets Discard delete the object. It doesn't apply to objects
    // that came about elsewhere.
    auto* object = new VOleObject;
    object->EObject()->SetContainersOwn();
    object->EObject()->Attach(&fOwner);
    return object;
}

bool VOleIContainer::Announce(VOleObject& object) {
    const Guard self(*this);
    const VLink<VOleObject> link(&object);
    VOleNewObjectEventData data;
    data.object = &object;
    if (fForm)
        fForm->CallEventHandler(NewObjectEvent, fForm, &data);
    // The handler may have destroyed the document or removed the object. The document is tested
    // first, because Contains reads its list.
    return self && Contains(link);
}

// The caller may still be at work with it.
void VOleIContainer::Discard(VOleObject& object) {
    const Guard lives(object);
    object.Destroy();
    // Destroying may already have deleted the object, hence the guard. The deletion is only
    // registered here, not carried out on the spot.
    if (lives && object.EObject()->IsContainersOwn())
        VApplication::RegisterDeleteObject(&object);
}

// An active link is deactivated first. If it is still active afterwards, the object stays.
void VOleIContainer::DiscardForPerson(VOleObject& object) {
    const Guard lives(object);
    const bool isOpenLink = object.GetLinked() && object.GetActive();
    if (isOpenLink)
        object.SetActive(false);
    if (lives && !(isOpenLink && object.GetActive()))
        Discard(object);
}

void VOleContainer::DestroyObjects(bool deletePublic) {
    VOleIContainer& document = *fDocument;
    const VEventGenerator::Guard self(document);
    // A copy, because destroying objects changes the list itself. Each object is looked up again
    // in the real list, since the end of one may bring about that of others.
    const VOleIContainer::Objects objects = document.fObjects;
    for (auto object = objects.rbegin(); self && object != objects.rend(); ++object) {
        if (!document.Contains(*object) || (*object)->EObject()->IsEnding())
            continue;
        // Deletes at once and whoever owns the object, whereas Discard deletes only the
        // container's own, and later.
        if (deletePublic)
            delete static_cast<VOleObject*>(*object);
        else
            document.Discard(**object);
    }
}

// --- The selected one ---

VOleObject* VOleContainer::GetCurrentObject() const {
    return fDocument->fCurrent;
}

// True when the object is selected in the end, or when null was asked for and the selection is
// gone.
bool VOleIContainer::SetCurrent(VOleObject* object, bool activate) {
    if (fCurrent == object)
        return true;
    const Guard self(*this);
    const VLink<VOleObject> next = object;
    // The selection is emptied before the former object hears of it, so that code it calls doesn't
    // find it selected any more.
    if (const VLink<VOleObject> former = std::exchange(fCurrent, nullptr))
        former->EObject()->OnDeselected();
    if (!self)
        return false;
    PostUpdate();
    // The former object's reaction may have removed or deleted the next one.
    if (!object || !Contains(next))
        return !object;
    // Set before the object is told, so that OnSelected already finds it as the current one.
    fCurrent = next;
    MoveToFront(*next);
    next->EObject()->OnSelected(activate);
    return true;
}

// --- Painting ---

bool VOleIContainer::HandlePaint(VWindow*, VPaintEventData* data) {
    fOwner.OlePaint(static_cast<VDisplayCanvas&>(*data->canvas));
    return false;
}

bool VOleContainer::OlePaint(VDisplayCanvas& canvas) {
    VOleIContainer& document = *fDocument;
    // Has to come before the rectangles are compared, since it moves them along with the form.
    document.FollowScrolling();
    const VEventGenerator::Guard self(document);
    const RECT wrong = canvas.GetClippingRectangle().GetRECT();
    const VOleIContainer::Objects objects = document.fObjects;
    // From back to front, so that the objects in front are painted over the others. The list is a
    // copy, since drawing may run code that changes it.
    for (auto object = objects.rbegin(); self && object != objects.rend(); ++object) {
        RECT common;
        if (*object && ::IntersectRect(&common, &(*object)->EObject()->GetRect(), &wrong))
            (*object)->EObject()->Draw(canvas.GetHandle());
    }
    return true;
}

// Windows that don't touch stay where they are among the form's controls, since Tab goes that way.
void VOleIContainer::OrderWindows() {
    struct Place {
        HWND window;
        RECT rect;
        int depth;  // behind how many of the form's controls it lies
    };
    // An earlier place in this vector means nearer to the front; the depths tell how the windows
    // really lie.
    std::vector<Place> places;
    ForEachObject([&](VOleEmbeddedObject& object) {
        const RECT rect = object.GetRect();
        if (const HWND window = object.GetOwner().GetInplaceWindowHandle())
            places.push_back({window, rect, INT_MAX});
    });
    // The topmost control has depth 0. A window that isn't among the form's children keeps
    // INT_MAX.
    HWND control = ::GetWindow(GetFormWindow(), GW_CHILD);
    for (int depth = 0; control; control = ::GetWindow(control, GW_HWNDNEXT), ++depth)
        if (const auto place = std::ranges::find(places, control, &Place::window);
            place != places.end())
            place->depth = depth;

    // Begins at the back, so that the windows that belong below the current one are already in
    // order among themselves.
    for (size_t i = places.size(); i-- > 0;) {
        Place& upper = places[i];
        const Place* covering = nullptr;  // the topmost of those that belong below it
        for (size_t j = i + 1; j < places.size(); ++j) {
            RECT common;
            // Looks for a window that belongs below but lies above and overlaps. Of several, the
            // one with the smallest depth wins, so that one move gets over them all.
            if (places[j].depth < (covering ? covering->depth : upper.depth) &&
                ::IntersectRect(&common, &upper.rect, &places[j].rect))
                covering = &places[j];
        }
        // Otherwise the window goes directly above the covering one, that is, behind the window
        // before it. When there is none before it, null means the top.
        if (!covering)
            continue;
        ::SetWindowPos(upper.window, ::GetWindow(covering->window, GW_HWNDPREV), 0, 0, 0, 0,
                       SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        // Follows the move in the depths instead of asking for them again. From 5 to 2, the
        // windows at 2, 3 and 4 become 3, 4 and 5, and the moved one gets 2.
        const int from = upper.depth, to = covering->depth;
        for (Place& place : places)
            place.depth += place.depth >= to && place.depth < from;
        upper.depth = to;
    }
}

void VOleIContainer::FollowScrolling() {
    VPoint scrolled;
    if (fForm && fForm->GetValid() && fForm->GetAutomaticScrolling())
        scrolled = VPoint(fForm->GetScrollPosition(VScrollDir::Horizontal),
                          fForm->GetScrollPosition(VScrollDir::Vertical));
    // The old position less the new one: scrolling from 10 to 30 moves the objects by -20. As the
    // new position is stored at once, a second call moves nothing.
    const VPoint distance = std::exchange(fScrolled, scrolled) - scrolled;
    if (distance != VPoint())
        for (const VLink<VOleObject>& object : fObjects)
            object->EObject()->ScrollBy(distance);
}

// --- What objects see of the others ---

namespace {

// Lets an object list the OLE objects of its document. Without a document it lists none.
class Siblings final : public VIOleContainer {
public:
    explicit Siblings(VOleIContainer& document) : fDocument(&document) {}

    HRESULT EnumObjects(DWORD flags, IEnumUnknown** enumerator) override {
        *enumerator = nullptr;
        std::vector<IUnknown*> objects;
        if (fDocument)
            for (const VLink<VOleObject>& each : fDocument->GetObjects()) {
                IUnknown* object = each->EObject()->GetObject();
                const DWORD kind = each->GetLinked() ? OLECONTF_LINKS : OLECONTF_EMBEDDINGS;
                // An object must be of a kind that was asked for. Whether it is running matters
                // only with OLECONTF_ONLYIFRUNNING.
                if (object && flags & kind &&
                    (!(flags & OLECONTF_ONLYIFRUNNING) ||
                     ::OleIsRunning(Held<IOleObject>::From(object).Get())))
                    objects.push_back(object);
            }
        const auto count = static_cast<ULONG>(objects.size());
        return VOleCreateEnumUnknown(count, objects.data(), enumerator) ? S_OK : E_OUTOFMEMORY;
    }

private:
    const VLink<VOleIContainer> fDocument;
};

}  // namespace

// Makes a new container for each call, which belongs to the caller.
Held<IOleContainer> VOleIContainer::GetSiblings() {
    return Held<IOleContainer>(new Siblings(*this));
}
