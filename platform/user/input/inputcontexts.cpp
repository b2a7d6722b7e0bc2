// Whether, and how, each window lets an input method compose text. The person chooses the way of
// composing in the input method itself, so that conversion modes are only kept here; a closed
// context keeps the keys from it.
#include "user/input/caret.h"

#include <map>
#include <mutex>

#include "kernel/text.h"
#include "user/menus/menus.h"
#include "winctl.h"
#include "winuser.h"

namespace platform {
namespace {

using Handle = unsigned long;

struct InputContext {
    DWORD conversion = 0, sentence = 0;
    bool isOpen = true;
};

struct InputContexts {
    std::mutex mutex;
    Handle last = 0;
    std::map<Handle, InputContext> contexts;
    std::map<HWND, Handle> ofWindows;
};

InputContexts& GetAll() {
    static InputContexts& all = *new InputContexts;
    return all;
}

// Calls `use` with a context, if there is such a one.
template <class Use>
BOOL With(Handle handle, Use use) {
    InputContexts& all = GetAll();
    std::lock_guard lock(all.mutex);
    return use(all, all.contexts.find(handle));
}

template <class Use>
BOOL WithContext(Handle handle, Use use) {
    return With(handle, [&](InputContexts& all, auto found) -> BOOL {
        return found != all.contexts.end() && (use(found->second), true);
    });
}

}  // namespace
}  // namespace platform

using namespace platform;

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED Handle ImmCreateContext() {
    Handle created = 0;
    With(0, [&](InputContexts& all, auto) {
        all.contexts[created = ++all.last];
        return TRUE;
    });
    return created;
}

EXPORTED BOOL ImmDestroyContext(Handle context) {
    return With(context, [&](InputContexts& all, auto) -> BOOL {
        std::erase_if(all.ofWindows, [&](auto& each) { return each.second == context; });
        return all.contexts.erase(context) != 0;
    });
}

EXPORTED Handle ImmAssociateContext(HWND window, Handle context) {
    Handle before = 0;
    With(0, [&](InputContexts& all, auto) {
        if (auto found = all.ofWindows.find(window); found != all.ofWindows.end())
            before = found->second;
        if (context)
            all.ofWindows[window] = context;
        else
            all.ofWindows.erase(window);
        return TRUE;
    });
    return before;
}

EXPORTED Handle ImmGetContext(HWND window) {
    Handle context = 0;
    With(0, [&](InputContexts& all, auto) {
        if (auto found = all.ofWindows.find(window); found != all.ofWindows.end())
            context = found->second;
        return TRUE;
    });
    return context;
}

EXPORTED BOOL ImmReleaseContext(HWND, Handle) {
    return TRUE;
}

EXPORTED HWND ImmGetDefaultIMEWnd(HWND) {
    return nullptr;
}

EXPORTED BOOL ImmGetConversionStatus(Handle handle, DWORD* conversion, DWORD* sentence) {
    return WithContext(handle, [&](InputContext& context) {
        *conversion = context.conversion;
        *sentence = context.sentence;
    });
}

EXPORTED BOOL ImmSetConversionStatus(Handle handle, DWORD conversion, DWORD sentence) {
    return WithContext(handle, [&](InputContext& context) {
        context.conversion = conversion;
        context.sentence = sentence;
    });
}

EXPORTED BOOL ImmGetOpenStatus(Handle handle) {
    BOOL isOpen = FALSE;
    WithContext(handle, [&](InputContext& context) { isOpen = context.isOpen; });
    return isOpen;
}

EXPORTED BOOL ImmSetOpenStatus(Handle handle, BOOL isOpen) {
    return WithContext(handle, [&](InputContext& context) { context.isOpen = isOpen; });
}

static bool IsOpenFor(HWND window) {
    const Handle context = ImmGetContext(window);
    // A password would be shown to everybody while it is composed.
    return (!context || ImmGetOpenStatus(context)) && !IsMenuOpen() &&
           !SendMessage(window, EM_GETPASSWORDCHAR, 0, 0);
}

std::vector<KeyInput> platform::Compose(const KeyInput& key, HWND window) {
    const std::optional<POINT> place = FindCaretIn(window);
    return place && IsOpenFor(window) ? Screen::Get().Compose(key, *place) : std::vector{key};
}

void platform::EndComposingIn(HWND window) {
    for (const char byte : AnsiFromWide(Screen::Get().EndComposing()))
        SendMessage(window, WM_CHAR, static_cast<BYTE>(byte), 1);
}
