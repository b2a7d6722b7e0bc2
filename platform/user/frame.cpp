#include "user/defaults.h"
#include "user/sending.h"

namespace platform {

Answer AnswerForFrame(Window& window, UINT message, WPARAM, LPARAM lParam) {
    switch (message) {
    case WM_NCHITTEST: {
        const POINT place{static_cast<SHORT>(LOWORD(lParam)), static_cast<SHORT>(HIWORD(lParam))};
        TreeLock lock;
        return Region(window.client).Contains(place) ? HTCLIENT : HTNOWHERE;
    }
    case WM_NCACTIVATE: return TRUE;
    default: return {};
    }
}

Answer AnswerForMenus(Window&, UINT, WPARAM, LPARAM) {
    return {};
}

Answer AnswerForScrolling(Window&, UINT, WPARAM, LPARAM) {
    return {};
}

}  // namespace platform
