#include "ole/exchange/hovering.h"

#include <map>
#include <mutex>

#include "user/input/aiming.h"

namespace platform {
namespace {

struct Targets {
    std::mutex mutex;  // never held while a target is called
    std::map<HWND, Held<IDropTarget>> list;
};

Targets& GetTargets() {
    static Targets& targets = *new Targets;
    return targets;
}

Held<IDropTarget> FindTargetOf(HWND window) {
    Targets& targets = GetTargets();
    std::lock_guard lock(targets.mutex);
    const auto found = targets.list.find(window);
    return found == targets.list.end() ? nullptr : found->second;
}

// The innermost window at a place, or the nearest one around it, that has a target.
Ref<Window> FindWindowWithTarget(HWND root, POINT place) {
    Ref<Window> window = FindAim(root, place).window;
    while (window && !FindTargetOf(window->handle)) {
        TreeLock lock;
        window = window->parent;
    }
    return window;
}

}  // namespace

// The call keeps what it needs, since a thread that replies early goes on with it.
template <class Call>
DWORD Hovering::Ask(Call call) const {
    auto ask = [call, data = fData, target = fTarget, allowed = fAllowed]() -> LRESULT {
        DWORD effect = allowed;
        return SUCCEEDED(call(*target.Get(), data.Get(), &effect)) ? effect & allowed
                                                                   : DROPEFFECT_NONE;
    };
    return static_cast<DWORD>(
        fWindow->IsOwn() ? ask() : fWindow->queue->Send(ask).value_or(DROPEFFECT_NONE));
}

DWORD Hovering::Move(POINT place, DWORD keys, HWND root) {
    const POINTL point{place.x, place.y};
    const Ref<Window> window = FindWindowWithTarget(root, place);
    if (fTarget && window == fWindow)
        return Ask([=](IDropTarget& target, IDataObject*, DWORD* effect) {
            return target.DragOver(keys, point, effect);
        });
    Leave();
    fTarget = window ? FindTargetOf(window->handle) : nullptr;
    if (!fTarget)
        return DROPEFFECT_NONE;
    fWindow = window;
    return Ask([=](IDropTarget& target, IDataObject* data, DWORD* effect) {
        return target.DragEnter(data, keys, point, effect);
    });
}

DWORD Hovering::Drop(POINT place, DWORD keys, HWND root) {
    if (Move(place, keys, root) == DROPEFFECT_NONE)
        return Leave(), DROPEFFECT_NONE;
    const DWORD effect = Ask([=](IDropTarget& target, IDataObject* data, DWORD* effect) {
        return target.Drop(data, keys, {place.x, place.y}, effect);
    });
    fTarget.Clear();
    return effect;
}

void Hovering::Leave() {
    // A target that was revoked meanwhile hears nothing any more.
    if (fTarget && FindTargetOf(fWindow->handle) == fTarget)
        Ask([](IDropTarget& target, IDataObject*, DWORD*) { return target.DragLeave(); });
    fTarget.Clear();
}

}  // namespace platform

using namespace platform;

HRESULT RegisterDragDrop(HWND window, IDropTarget* target) {
    if (!target)
        return E_INVALIDARG;
    if (!FindWindowOf(window))
        return DRAGDROP_E_INVALIDHWND;
    Targets& targets = GetTargets();
    std::lock_guard lock(targets.mutex);
    return targets.list.try_emplace(window, target).second ? S_OK : DRAGDROP_E_ALREADYREGISTERED;
}

HRESULT RevokeDragDrop(HWND window) {
    Targets& targets = GetTargets();
    std::unique_lock lock(targets.mutex);
    const auto node = targets.list.extract(window);  // released without the lock
    lock.unlock();
    return node ? S_OK : DRAGDROP_E_NOTREGISTERED;
}
