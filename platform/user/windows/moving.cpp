/*
 * Moves or sizes a window with the mouse or the arrow keys, in a modal loop that lasts until the
 * button is released, Enter or Escape is pressed, or the window loses the capture or is destroyed.
 * MoveOrSize decodes the system command and runs a Drag. Mouse and keys both end in an offset from
 * the starting frame, from which a new frame is computed, shown to the window's handlers and then
 * applied. Handlers run at nearly every step, so the window's existence is tested again after
 * them.
 */
#include "user/windows/frame.h"

#include <algorithm>

#include "geometry.h"
#include "toplevel.h"
#include "user/messages/modalloop.h"
#include "user/messages/sending.h"

namespace platform {
namespace {

// The numbers of edges add one across to one above or below.
bool MovesLeft(WPARAM edge) {
    // Edges count from 1 in rows of three: WMSZ_BOTTOMLEFT is 7, 7 % 3 is 1 for left, and 7 / 3 is
    // 2 for bottom. Edge 0 matches none of the four tests.
    return edge % WMSZ_TOP == WMSZ_LEFT;
}
bool MovesRight(WPARAM edge) {
    return edge % WMSZ_TOP == WMSZ_RIGHT;
}
bool MovesTop(WPARAM edge) {
    return edge / WMSZ_TOP == WMSZ_TOP / WMSZ_TOP;
}
bool MovesBottom(WPARAM edge) {
    return edge / WMSZ_TOP == WMSZ_BOTTOM / WMSZ_TOP;
}

class Drag {
public:
    // Without an edge to size by, the keys choose one.
    Drag(Window& window, bool isSizing, WPARAM edge, bool byKeys, POINT from)
        : fWindow(window), fIsSizing(isSizing), fByKeys(byKeys), fLimits(AskForLimits(window)),
          fEdge(edge), fFrom(from) {
        // The lock covers only the reading of the frame; the limits were asked for before it, in
        // the initialiser list.
        TreeLock lock;
        fStart = fFrame = window.frame;
    }

    void Run() {
        SetCapture(fWindow.handle);
        Send(fWindow, WM_ENTERSIZEMOVE);
        ModalLoop loop;
        loop.goesOn = [this] {
            return fGoesOn && IsWindow(fWindow.handle) && GetCapture() == fWindow.handle;
        };
        loop.takes = [this](MSG& message) { return Take(message); };
        loop.Run();
        if (!IsWindow(fWindow.handle))
            return;
        // A handler may have given the capture to another window, which must keep it.
        if (GetCapture() == fWindow.handle)
            ReleaseCapture();
        Send(fWindow, WM_EXITSIZEMOVE);
    }

private:
    static constexpr int kKeyStep = 8;

    bool Take(const MSG& message) {
        switch (message.message) {
        case WM_MOUSEMOVE:
        case WM_LBUTTONUP:
            // The release ends the loop, but still places the window at its last point.
            fGoesOn = message.message == WM_MOUSEMOVE;
            if (!IsLeftToDesktop(message))
                MoveBy(message.pt.x - fFrom.x, message.pt.y - fFrom.y);
            return true;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN: return PressKey(message.wParam), true;
        default: return message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST;
        }
    }

    // Where the desktop moves windows itself, they snap and tile as those of all programs do. What
    // it makes of the place goes through the window's messages as any other move.
    bool IsLeftToDesktop(const MSG& message) {
        // Asked at each mouse move until the desktop accepts; from then on the mouse no longer
        // moves the window here.
        if (!fIsLeft && !fIsSizing && !fByKeys && message.message == WM_MOUSEMOVE && fWindow.top)
            fIsLeft = fWindow.top->BeginMove(fFrom);
        return fIsLeft;
    }

    void PressKey(WPARAM key) {
        if (key == VK_ESCAPE)
            SetFrame(fStart);
        if (key == VK_ESCAPE || key == VK_RETURN) {
            fGoesOn = false;
            return;
        }
        const int dx = key == VK_LEFT ? -kKeyStep : key == VK_RIGHT ? kKeyStep : 0;
        const int dy = key == VK_UP ? -kKeyStep : key == VK_DOWN ? kKeyStep : 0;
        if (!fByKeys || (!dx && !dy))
            return;
        // The first arrow on each axis picks the side, and later ones keep it. From edge 0, Right
        // gives 2 and Up then gives 5, the top right corner; Left afterwards makes the window
        // narrower by its right side.
        if (fIsSizing && dx && !MovesLeft(fEdge) && !MovesRight(fEdge))
            fEdge += dx < 0 ? WMSZ_LEFT : WMSZ_RIGHT;
        if (fIsSizing && dy && !MovesTop(fEdge) && !MovesBottom(fEdge))
            fEdge += dy < 0 ? WMSZ_TOP : WMSZ_BOTTOM;
        fMoved.x += dx;
        fMoved.y += dy;
        MoveBy(fMoved.x, fMoved.y);
    }

    void MoveBy(int dx, int dy) {
        // Starting from fStart each time keeps limits and handlers' changes from adding up.
        RECT frame = fStart;
        if (!fIsSizing) {
            OffsetRect(&frame, dx, dy);
        } else {
            const auto& least = fLimits.ptMinTrackSize;
            const auto& most = fLimits.ptMaxTrackSize;
            const int width = frame.right - frame.left, height = frame.bottom - frame.top;
            auto limit = [](int size, int low, int high) {
                // std::clamp needs low <= high; if the limits contradict each other, the least
                // size wins.
                return std::clamp(size, low, std::max(low, high));
            };
            // The opposite side stays put. With left 100, right 300, a least width of 120 and dx
            // 150, the width of 50 becomes 120 and left 180.
            if (MovesLeft(fEdge))
                frame.left = frame.right - limit(width - dx, least.x, most.x);
            if (MovesRight(fEdge))
                frame.right = frame.left + limit(width + dx, least.x, most.x);
            if (MovesTop(fEdge))
                frame.top = frame.bottom - limit(height - dy, least.y, most.y);
            if (MovesBottom(fEdge))
                frame.bottom = frame.top + limit(height + dy, least.y, most.y);
        }
        // Handlers may change the rectangle, and what they leave in it is applied.
        Send(fWindow, fIsSizing ? WM_SIZING : WM_MOVING, fEdge, &frame);
        SetFrame(frame);
    }

    void SetFrame(const RECT& frame) {
        // The handlers of WM_SIZING or WM_MOVING may have destroyed the window just before.
        if (EqualRect(&frame, &fFrame) || !IsWindow(fWindow.handle))
            return;
        fFrame = frame;
        const RECT place = FromScreen(fWindow, frame);
        Place(fWindow, {nullptr, nullptr, place.left, place.top, place.right - place.left,
                        place.bottom - place.top, SWP_NOZORDER | SWP_NOACTIVATE});
    }

    Window& fWindow;
    const bool fIsSizing;
    const bool fByKeys;
    const MINMAXINFO fLimits;
    WPARAM fEdge;
    const POINT fFrom;
    RECT fStart, fFrame;
    // Sum of the arrow steps so far, since MoveBy wants the whole distance.
    POINT fMoved{};
    bool fGoesOn = true;
    bool fIsLeft = false;
};

}  // namespace

void MoveOrSize(Window& window, WPARAM command, POINT from) {
    // Drag holds a mere reference, so this keeps the object alive if a handler destroys the
    // window.
    const Ref<Window> kept = &window;
    const bool isSizing = (command & 0xFFF0) == SC_SIZE;
    // The low four bits are zero when the keys are to do it: 0xF008 sizes by the bottom right
    // corner with the mouse, plain SC_SIZE by keys.
    const WPARAM part = command & 0xF;
    if (window.style & (WS_MAXIMIZE | WS_MINIMIZE) || (isSizing && !(window.style & WS_THICKFRAME)))
        return;
    Drag(window, isSizing, isSizing ? part : 0, !part, from).Run();
}

}  // namespace platform
