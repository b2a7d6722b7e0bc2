// What is dragged over the form, and dropped there.
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

namespace {

// The outline of what is dragged, above everything on the screen.
class Outline {
public:
    ~Outline() { Hide(); }

    void Show(const RECT& place) {
        if (fIsShown && ::EqualRect(&place, &fPlace))
            return;
        Hide();
        fPlace = place;
        Toggle();
    }
    void Hide() {
        if (fIsShown)
            Toggle();
    }

private:
    void Toggle() {
        const HDC screen = ::GetDC(nullptr);
        ::DrawFocusRect(screen, &fPlace);
        ::ReleaseDC(nullptr, screen);
        fIsShown = !fIsShown;
    }

    RECT fPlace{};
    bool fIsShown = false;
};

// Handlers of the drag's events may close the document, and everything else.
class DropTarget final : public VIDropTarget {
public:
    explicit DropTarget(VOleIContainer& document) : fDocument(&document) {}

    HRESULT DragEnter(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        const DWORD allowed = std::exchange(*effect, DROPEFFECT_NONE);
        fData.Clear();
        fCovered.Clear();
        if (!fDocument || fDocument->GetOwner().GetDisableOleDragDrop())
            return S_OK;
        const Held<IDropTarget> self(this);
        const bool isOwn = fDocument->GetDrag();
        fCanLink = fDocument->FindLinkIn(data).has_value();
        if (!fDocument->FindObjectIn(data) && (isOwn || !fCanLink))
            return S_OK;
        Measure(data);
        fInfo.Initialize(nullptr);
        fInfo.isObject = true;
        fInfo.startPoint = VPoint();
        VDragInfo& info = GetInfo();
        info.showOutline = true;
        info.grabOffset = fPlace.grab;
        info.objectSize = fPlace.size;
        *effect = Ask(DragEnterEvent, data, keys, point, allowed);
        if (fDocument && !IsFree(point))
            fCovered = data;
        if (!*effect || !fDocument)
            return S_OK;
        fData = data;
        if (!isOwn)
            ::BringWindowToTop(fDocument->GetFormWindow());
        ShowOutline(point);
        return S_OK;
    }

    HRESULT DragOver(DWORD keys, POINTL point, DWORD* effect) override {
        if (!fData && fCovered && fDocument && IsFree(point))
            return DragEnter(Held(fCovered).Get(), keys, point, effect);
        const DWORD allowed = std::exchange(*effect, DROPEFFECT_NONE);
        if (!fData || !fDocument)
            return S_OK;
        const Held<IDropTarget> self(this);
        *effect = Ask(DragOverEvent, fData.Get(), keys, point, allowed);
        if (fDocument)
            ShowOutline(point);
        return S_OK;
    }

    HRESULT DragLeave() override {
        const Held<IDropTarget> self(this);
        fOutline.Hide();
        fCovered.Clear();
        if (const Held<IDataObject> data = std::move(fData); data && fDocument)
            Fire(DragLeaveEvent);
        return S_OK;
    }

    HRESULT Drop(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        const DWORD allowed = std::exchange(*effect, DROPEFFECT_NONE);
        const Held<IDropTarget> self(this);
        fOutline.Hide();
        fCovered.Clear();
        const Held<IDataObject> entered = std::move(fData);
        if (!entered || !fDocument)
            return E_FAIL;
        const DWORD chosen = Ask(DragDropEvent, data, keys, point, allowed);
        if (!chosen || !fDocument)
            return E_FAIL;
        const POINT place = ToForm(point);
        VOleIContainer::Drag* drag = fDocument->GetDrag();
        if (drag)
            drag->movedTo.reset();
        if (drag && chosen == DROPEFFECT_MOVE) {
            // The source of the drag moves it.
            drag->movedTo = VPoint(place) - fPlace.grab;
            *effect = chosen;
            return S_OK;
        }
        const auto offer =
            chosen == DROPEFFECT_LINK ? fDocument->FindLinkIn(data) : fDocument->FindObjectIn(data);
        fPlace.position = place;
        if (!fIsOwnFormat)
            fPlace.size = {};
        if (!offer || !fDocument->CreateFromData(data, *offer, &fPlace, nullptr))
            return E_FAIL;
        *effect = chosen;
        return S_OK;
    }

private:
    // How large the object is, and where in it the pointer holds it.
    void Measure(IDataObject* data) {
        constexpr SIZE kUnknown{30, 30};
        fPlace = Placement();
        fPlace.size = kUnknown;
        fPlace.flags |= kOwnExtent;  // as what is pasted
        const auto own = fDocument->ReadPlacementOf(data);
        fIsOwnFormat = own.has_value();
        if (own) {
            fPlace = *own;
            return;
        }
        const auto descriptor = fDocument->ReadDescriptorOf(data);
        if (!descriptor || !descriptor->sizel.cx || !descriptor->sizel.cy)
            return;
        RECT size{0, 0, descriptor->sizel.cx, descriptor->sizel.cy};
        RECT grab{0, 0, descriptor->pointl.x, descriptor->pointl.y};
        VOleConvertRectHimetric(&size, nullptr, true);
        VOleConvertRectHimetric(&grab, nullptr, true);
        fPlace.size = {size.right, -size.bottom};
        fPlace.grab = {grab.right, -grab.bottom};
    }

    VDragInfo& GetInfo() {
        VOleIContainer::Drag* drag = fDocument->GetDrag();
        return drag ? drag->info : fInfo;
    }

    POINT ToForm(POINTL point) const {
        POINT place{point.x, point.y};
        ::ScreenToClient(fDocument->GetFormWindow(), &place);
        return place;
    }

    // Whether no other object lies where the corner of this one would be.
    bool IsFree(POINTL point) const {
        return fDocument->CanDropAt(VPoint(ToForm(point)) - fPlace.grab);
    }

    void Fire(VEventID id) {
        VForm* form = fDocument->GetForm();
        VDragEventData data;
        data.info = &GetInfo();
        form->CallEventHandler(id, form, &data);
    }

    // What the keys and the place mean, as far as the source allows it and handlers don't object.
    DWORD Ask(VEventID event, IDataObject* data, DWORD keys, POINTL point, DWORD allowed) {
        const bool isCopied = keys & MK_CONTROL;
        const bool isLinked = isCopied && keys & MK_SHIFT && fCanLink;
        DWORD effect = isLinked ? DROPEFFECT_LINK : isCopied ? DROPEFFECT_COPY : DROPEFFECT_MOVE;
        if (!isCopied)
            for (const DWORD other : {DROPEFFECT_COPY, DROPEFFECT_LINK})
                if (!(effect & allowed))
                    effect = other;
        if (!IsFree(point))
            effect = DROPEFFECT_NONE;
        VDragInfo& info = GetInfo();
        info.dataObject = data;
        info.point = VPoint(point.x, point.y);
        info.keyState = keys;
        info.effect = effect & allowed;
        const VLink<VOleIContainer> document = fDocument;
        Fire(event);
        if (!document)
            return DROPEFFECT_NONE;
        VDragInfo& answer = GetInfo();
        answer.dataObject = nullptr;
        const DWORD chosen = answer.effect;
        const bool isKnown =
            chosen == DROPEFFECT_COPY || chosen == DROPEFFECT_MOVE || chosen == DROPEFFECT_LINK;
        return isKnown ? chosen & allowed : DROPEFFECT_NONE;
    }

    void ShowOutline(POINTL point) {
        const POINT corner{point.x - fPlace.grab.x, point.y - fPlace.grab.y};
        if (GetInfo().showOutline)
            fOutline.Show(
                {corner.x, corner.y, corner.x + fPlace.size.cx, corner.y + fPlace.size.cy});
        else
            fOutline.Hide();
    }

    const VLink<VOleIContainer> fDocument;
    bool fCanLink = false;
    Held<IDataObject> fData;     // while something is over the form that may be dropped
    Held<IDataObject> fCovered;  // what has come in over an object, and enters beside it
    bool fIsOwnFormat = false;
    Placement fPlace;
    Outline fOutline;
    VDragInfo fInfo;  // of drags that come from elsewhere
};

}  // namespace

void VOleIContainer::RegisterDropTarget() {
    RevokeDropTarget();
    fDropWindow = GetFormWindow();
    if (fDropWindow)
        ::RegisterDragDrop(fDropWindow, Held<IDropTarget>(new DropTarget(*this)).Get());
}

void VOleIContainer::RevokeDropTarget() {
    if (const HWND window = std::exchange(fDropWindow, nullptr))
        ::RevokeDragDrop(window);
}
