// Controls that play silent clips.
#include <string>

#include "commctrl.h"
#include "controls/clip.h"
#include "controls/control.h"
#include "kernel/paths.h"
#include "kernel/resources.h"
#include "kernel/wholefile.h"
#include "winbase.h"

namespace platform {
namespace {

// Plays a clip in a window, one frame per timer tick. Open loads the clip and may start it, Play
// sets the range and the timer, and ShowNext moves fFrame on at each WM_TIMER for Draw to paint.
// fClip is null while nothing is open, so Draw and Play check it first. Stop may be called at any
// time, as fIsPlaying lets only a running clip report its end.
class Animation : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    bool Open(HINSTANCE module, const char* name);
    bool Play(int repeat, int from, int to);
    void Stop();
    void ShowNext();

    std::unique_ptr<Clip> fClip;
    int fFrame = 0, fFrom = 0, fTo = 0;
    int fRepeat = 0;  // -1 plays without end
    bool fIsPlaying = false;
};

void Animation::Draw(HDC dc, const RECT& area) {
    if (!fClip)
        return;
    const SIZE size = fClip->GetSize();
    const bool isCentered = GetStyle() & ACS_CENTER;
    // A clip larger than the window gets a negative place and loses as much on either side: 160
    // pixels in 100 start at -30.
    const int x = isCentered ? (area.right - size.cx) / 2 : 0;
    const int y = isCentered ? (area.bottom - size.cy) / 2 : 0;
    const HBITMAP picture = fClip->MakePicture(dc, fFrame);
    // The first pixel has the colour that stands for what is beneath.
    const bool isTransparent = GetStyle() & ACS_TRANSPARENT;
    const HIMAGELIST list = ImageList_Create(size.cx, size.cy, ILC_COLOR32 | ILC_MASK, 1, 0);
    if (isTransparent)
        ImageList_AddMasked(list, picture, CLR_DEFAULT);
    else
        ImageList_Add(list, picture, nullptr);
    ImageList_Draw(list, 0, dc, x, y, ILD_TRANSPARENT);
    ImageList_Destroy(list);
    DeleteObject(picture);
}

bool Animation::Open(HINSTANCE module, const char* name) {
    // Comes before fClip is cleared, so that ACN_STOP goes out while the old clip is still there.
    Stop();
    fClip = nullptr;
    fFrame = 0;
    Redraw();
    if (!name)
        return true;
    const Bytes resource = FindResourceBytes(module, name, "AVI");
    std::vector<BYTE> file(resource.begin(), resource.end());
    // A resource may be given by number, which is at most 0xFFFF and no address, so only a real
    // string is tried as a path.
    if (file.empty() && reinterpret_cast<uintptr_t>(name) > 0xFFFF)
        if (const auto contents = ReadWholeFile(HostPath(name)))
            file.assign(contents->begin(), contents->end());
    fClip = Clip::Read(std::move(file));
    if (!fClip)
        return false;
    if (!(GetStyle() & ACS_CENTER)) {
        RECT frame, inside;
        GetWindowRect(window, &frame);
        GetClientRect(window, &inside);
        // The border is what the window has beyond its inside: 104 less 100 leaves 4, and a clip
        // 60 wide makes the window 64.
        SetWindowPos(window, nullptr, 0, 0,
                     frame.right - frame.left - inside.right + fClip->GetSize().cx,
                     frame.bottom - frame.top - inside.bottom + fClip->GetSize().cy,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    return !(GetStyle() & ACS_AUTOPLAY) || Play(-1, 0, -1);
}

bool Animation::Play(int repeat, int from, int to) {
    if (!fClip)
        return false;
    const int last = fClip->GetCount() - 1;
    // In a clip of 10 frames, -1 for the end becomes 9, and a start of 20 is brought down to 9 as
    // well.
    fTo = to < 0 ? last : std::min(to, last);
    fFrom = std::min(from, fTo);
    fRepeat = repeat;
    fFrame = fFrom;
    Redraw();
    if (!repeat || fFrom == fTo) {
        Stop();
        return true;
    }
    // An interval of 0 is possible here, so a tick takes at least 10 ms. Playing again replaces
    // the timer, which has the same number.
    SetTimer(window, 1, std::max(fClip->GetInterval(), 10u), nullptr);
    if (!std::exchange(fIsPlaying, true))
        Notify(ACN_START);
    return true;
}

void Animation::Stop() {
    KillTimer(window, 1);
    if (std::exchange(fIsPlaying, false))
        Notify(ACN_STOP);
}

void Animation::ShowNext() {
    if (fFrame < fTo) {
        // With two rounds from 0 to 2, the frames are 0 1 2 0 1 2, and the last stays in view. A
        // repeat of -1 is never counted down.
        fFrame++;
    } else if (fRepeat > 0 && --fRepeat == 0) {
        return Stop();
    } else {
        fFrame = fFrom;
    }
    Redraw();
}

LRESULT Animation::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case ACM_OPEN: {
        const auto own = reinterpret_cast<HINSTANCE>(GetWindowLong(window, GWL_HINSTANCE));
        return Open(wParam ? reinterpret_cast<HINSTANCE>(wParam) : own,
                    reinterpret_cast<const char*>(lParam));
    }
    case ACM_PLAY:
        return Play(static_cast<int>(wParam), LOWORD(lParam), static_cast<SHORT>(HIWORD(lParam)));
    case ACM_STOP: return Stop(), fClip != nullptr;
    case WM_TIMER: return ShowNext(), 0;
    case WM_NCHITTEST: return HTTRANSPARENT;
    case WM_DESTROY: Stop(); return 0;
    case WM_SIZE:
    case WM_STYLECHANGED: Redraw(); return 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

}  // namespace

void RegisterAnimation() {
    RegisterControl("SysAnimate32", HandleControl<Animation>);
}

}  // namespace platform
