// Bars that show how far a task has come.
#include <algorithm>

#include "commctrl.h"
#include "controls/control.h"

namespace platform {
namespace {

// Messages change the range, position and step here, and MoveTo is the one way to a new position,
// so its clamp holds for each of them.
class ProgressBar : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    LRESULT MoveTo(int64_t position);

    // fLeast <= fPosition <= fGreatest holds between messages, as MoveTo clamps and PBM_SETRANGE
    // clamps again. A new range comes from 16-bit words, so neither end is negative.
    int fLeast = 0, fGreatest = 100;
    int fPosition = 0;
    int fStep = 10;
};

void ProgressBar::Draw(HDC dc, const RECT& area) {
    constexpr LONG kThickness = 6;
    RECT bar = area;
    // A height of 20 puts the bar from 7 to 13; with a height of 4 both clamps keep it inside,
    // from 0 to 4.
    bar.top = std::max((area.top + area.bottom - kThickness) / 2, area.top);
    bar.bottom = std::min(bar.top + kThickness, area.bottom);
    look::Fill(dc, bar, look::kQuiet);
    // At 25 of 0 to 100 and a width of 200 the bar ends at 50. The divisor is at least 1, since
    // both ends may be equal.
    bar.right = (fPosition - fLeast) * area.right / std::max(fGreatest - fLeast, 1);
    look::Fill(dc, bar, IsDisabled() ? look::kThumb : look::kAccent);
}

LRESULT ProgressBar::MoveTo(int64_t position) {
    const int before = fPosition;
    // The sum arrives in 64 bits, so a huge delta is clamped and can't wrap around first.
    fPosition = static_cast<int>(std::clamp<int64_t>(position, fLeast, fGreatest));
    if (fPosition != before)
        Redraw();
    return before;
}

LRESULT ProgressBar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case PBM_SETRANGE: {
        // Going through DWORD keeps a greatest value of 0x8000 or more from turning the wider
        // result negative.
        const LRESULT before = static_cast<DWORD>(MAKELONG(fLeast, fGreatest));
        fLeast = LOWORD(lParam);
        fGreatest = std::max<int>(HIWORD(lParam), fLeast);
        // Pulls the old position into the new range. The redraw after it is needed even if the
        // position stays, because its share of the width has changed.
        MoveTo(fPosition);
        Redraw();
        return before;
    }
    case PBM_SETPOS: return MoveTo(static_cast<int>(wParam));
    case PBM_DELTAPOS: return MoveTo(int64_t{fPosition} + static_cast<int>(wParam));
    case PBM_SETSTEP: return std::exchange(fStep, static_cast<int>(wParam));
    case PBM_STEPIT: {
        const int64_t next = int64_t{fPosition} + fStep;
        // With 0 to 100 and a step of 10, 95 goes to 0, while 90 first stops at 100.
        return MoveTo(next > fGreatest ? fLeast : next);  // begins again behind the end
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

}  // namespace

void RegisterProgressBar() {
    RegisterControl("msctls_progress32", HandleControl<ProgressBar>);
}

}  // namespace platform
