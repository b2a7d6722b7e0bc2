#include "window.h"

#include <algorithm>

#include "gdi/desktop.h"
#include "toplevel.h"

namespace platform {
namespace {

constinit std::recursive_mutex treeMutex;
constinit thread_local int treeDepth = 0;

}  // namespace

TreeLock::TreeLock() {
    treeMutex.lock();
    ++treeDepth;
}

TreeLock::~TreeLock() {
    --treeDepth;
    treeMutex.unlock();
}

bool TreeLock::IsHeld() {
    return treeDepth > 0;
}

Window::Window(Ref<WindowClass> type, Ref<Queue> queue, DWORD thread)
    : Object(kKind), type(std::move(type)), queue(std::move(queue)), thread(thread),
      procedure(this->type->procedure) {}

Window::~Window() = default;

Ref<Window> FindWindowOf(HWND handle) {
    Ref<Object> object = handle ? ObjectFromHandle(handle) : nullptr;
    return object && object->GetKind() == Kind::Window
               ? std::move(object).As<Window>()
               : Fail<Ref<Window>>(ERROR_INVALID_WINDOW_HANDLE);
}

Window& GetDesktop() {
    static Window& desktop = *[] {
        Ref type = new WindowClass;
        type->atom = 0x8001;  // as those of all system windows, below the atoms of names
        type->name = "#32769";
        type->procedure = DefWindowProc;
        Ref made = new Window(type, nullptr, 0);
        made->Retain();
        made->handle = static_cast<HWND>(MakeHandle(made));
        made->style = WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN;
        const SIZE size = GetScreenDevice().pixels;
        made->frame = made->client = {0, 0, size.cx, size.cy};
        return made.Get();
    }();
    return desktop;
}

Ref<Window> GetRoot(Window& window) {
    TreeLock lock;
    Window* root = &window;
    while (root->parent && !root->IsTopLevel())
        root = root->parent;
    return root->parent ? root : nullptr;
}

bool IsShown(const Window& window) {
    TreeLock lock;
    for (const Window* each = &window; each; each = each->parent)
        if (!(each->style & WS_VISIBLE))
            return false;
        else if (each->IsDesktop())
            return true;
    return false;
}

bool IsInside(const Window& window, const Window& other) {
    TreeLock lock;
    const Window* outer = window.parent;
    while (outer && outer != &other)
        outer = outer->parent;
    return outer;
}

std::vector<HWND> GetChildren(Window& window) {
    TreeLock lock;
    std::vector<HWND> handles;
    handles.reserve(window.children.size());
    for (const Ref<Window>& child : window.children)
        handles.push_back(child->handle);
    return handles;
}

}  // namespace platform
