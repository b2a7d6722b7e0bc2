#include "ole/exchange/foreigndrags.h"
#include "ole/exchange/hovering.h"
#include "user/messages/modalloop.h"

namespace platform {
namespace {

void ShowCursorFor(DWORD effect) {
    SetCursor(LoadCursor(nullptr, effect & DROPEFFECT_LINK   ? "DragLink"
                                  : effect & DROPEFFECT_COPY ? "DragCopy"
                                  : effect & DROPEFFECT_MOVE ? "DragMove"
                                                             : "DragNone"));
}

class Drag {
public:
    Drag(IDataObject* data, IDropSource* source, DWORD allowed)
        : fSource(source), fAllowed(allowed), fHovering(data, allowed),
          fOffer(std::make_shared<DragSource>(data)) {}

    HRESULT Run() {
        // The window whose message has begun this is the one in which the button is held.
        const HWND window = CurrentQueue().GetInput()->pointed.window;
        const HCURSOR cursor = GetCursor();
        SetCapture(window);
        ModalLoop loop;
        loop.goesOn = [&] { return fResult == S_OK && GetCapture() == window; };
        loop.takes = [this](MSG& message) { return Take(message); };
        Step(CurrentQueue().lastPlace, false);
        loop.Run();
        Screen::Get().EndDrag(false);
        if (GetCapture() == window)
            ReleaseCapture();
        SetCursor(cursor);
        return fResult == S_OK ? DRAGDROP_S_CANCEL : fResult;
    }

    DWORD GetEffect() const { return fResult == DRAGDROP_S_DROP ? fEffect : DROPEFFECT_NONE; }

private:
    bool Take(const MSG& message) {
        const bool isKey = message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST;
        const bool isPointer = message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST;
        if (!isKey && !isPointer)
            return false;
        const bool isPressed = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
        Step(message.pt, isPressed && message.wParam == VK_ESCAPE);
        return true;
    }

    // The place is that of the last message: the pointer itself may be further on.
    void Step(POINT place, bool isEscape) {
        const DWORD keys = GetHeldKeys(CurrentQueue().GetInput()->GetKeys());
        fResult = fSource->QueryContinueDrag(isEscape, keys);
        if (fResult != S_OK && fResult != DRAGDROP_S_DROP)
            return;
        const bool isDropped = fResult == DRAGDROP_S_DROP;
        const std::optional<DragAction> action =
            Screen::Get().DragTo(place, ActionFor(keys, fAllowed), fOffer);
        if (action) {  // the pointer is over another program's window, or nobody's
            fHovering.Leave();
            fEffect = EffectOf(isDropped ? Screen::Get().EndDrag(true) : *action) & fAllowed;
        } else {
            fEffect = isDropped ? fHovering.Drop(place, keys) : fHovering.Move(place, keys);
        }
        if (isDropped)
            return;
        if (fSource->GiveFeedback(fEffect) == DRAGDROP_S_USEDEFAULTCURSORS)
            ShowCursorFor(fEffect);
    }

    const Held<IDropSource> fSource;
    const DWORD fAllowed;
    Hovering fHovering;
    const std::shared_ptr<DragSource> fOffer;  // to other programs
    DWORD fEffect = DROPEFFECT_NONE;
    HRESULT fResult = S_OK;
};

}  // namespace
}  // namespace platform

HRESULT DoDragDrop(IDataObject* data, IDropSource* source, DWORD allowed, DWORD* effect) {
    if (!data || !source || !effect)
        return E_INVALIDARG;
    platform::Drag drag(data, source, allowed);
    const HRESULT result = drag.Run();
    *effect = drag.GetEffect();
    return result;
}
