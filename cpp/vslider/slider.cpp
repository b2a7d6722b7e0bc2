#include "vslider.h"

#include "commctrl.h"
#include "vcontrol/ranges.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"

const char* VSlider::InitializeClass() {
    InitializeCommonControls();
    return "msctls_trackbar32";
}

VStyle VSlider::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | TBS_AUTOTICKS;
}

// A slider shows only once it is complete.
bool VSlider::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                         const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isMade = VControl::MakeWindow(parent, id, className, text, rectangle,
                                             style & ~WS_VISIBLE, extendedStyle, data);
    if (isMade && self && style & WS_VISIBLE)
        SetVisible(true);
    return isMade;
}

// --- Its numbers ---

static long Ask(const VSlider& slider, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
    return slider.GetHandle() ? ::SendMessage(slider.GetHandle(), message, wParam, lParam) : 0;
}

static bool Tell(const VSlider& slider, UINT message, WPARAM wParam, LPARAM lParam = 0) {
    Ask(slider, message, wParam, lParam);
    return true;
}

static VRange AskForRange(const VSlider& slider, UINT least, UINT greatest) {
    return {static_cast<int>(Ask(slider, least)), static_cast<int>(Ask(slider, greatest))};
}

long VSlider::GetPosition() const {
    return Ask(*this, TBM_GETPOS);
}

bool VSlider::SetPosition(long position) {
    return Tell(*this, TBM_SETPOS, true, position);
}

VRange VSlider::GetRange() const {
    return AskForRange(*this, TBM_GETRANGEMIN, TBM_GETRANGEMAX);
}

bool VSlider::SetRange(const VRange& range, bool redraw) {
    Tell(*this, TBM_SETRANGEMIN, redraw, range.min);
    return Tell(*this, TBM_SETRANGEMAX, redraw, range.max);
}

VRange VSlider::GetSelectedRange() const {
    return AskForRange(*this, TBM_GETSELSTART, TBM_GETSELEND);
}

bool VSlider::SetSelectedRange(const VRange& range, bool redraw) {
    Tell(*this, TBM_SETSELSTART, redraw, range.min);
    return Tell(*this, TBM_SETSELEND, redraw, range.max);
}

bool VSlider::ClearSelectedRange(bool redraw) {
    return Tell(*this, TBM_CLEARSEL, redraw);
}

bool VSlider::AddTick(long position) {
    return Ask(*this, TBM_SETTIC, 0, position);
}

long VSlider::GetTick(int index) const {
    return Ask(*this, TBM_GETTIC, index);
}

int VSlider::GetTickPosition(int index) const {
    return index < 0 ? -1 : static_cast<int>(Ask(*this, TBM_GETTICPOS, index));
}

short VSlider::GetNumTicks() const {
    return static_cast<short>(Ask(*this, TBM_GETNUMTICS));
}

bool VSlider::DeleteAllTicks(bool redraw) {
    return Tell(*this, TBM_CLEARTICS, redraw);
}

bool VSlider::SetTickFrequency(long frequency) {
    fTickFrequency = frequency;
    return Tell(*this, TBM_SETTICFREQ, frequency, GetRange().min);
}

long VSlider::GetLineSize() const {
    return Ask(*this, TBM_GETLINESIZE);
}

bool VSlider::SetLineSize(long size) {
    return Tell(*this, TBM_SETLINESIZE, 0, size);
}

long VSlider::GetPageSize() const {
    return Ask(*this, TBM_GETPAGESIZE);
}

bool VSlider::SetPageSize(long size) {
    return Tell(*this, TBM_SETPAGESIZE, 0, size);
}

static VRect AskForRectangle(const VSlider& slider, UINT message) {
    RECT rect = {};
    Ask(slider, message, 0, reinterpret_cast<LPARAM>(&rect));
    return rect;
}

VRect VSlider::GetChannelRectangle() const {
    return AskForRectangle(*this, TBM_GETCHANNELRECT);
}

VRect VSlider::GetThumbRectangle() const {
    return AskForRectangle(*this, TBM_GETTHUMBRECT);
}

// --- What the person does ---

bool VSlider::ProcessMessage(const VMessage& message, long& result) {
    if (message.message != WM_HSCROLL && message.message != WM_VSCROLL)
        return VControl::ProcessMessage(message, result);
    const int code = LOWORD(message.wParam);
    const bool isDragged = code == SB_THUMBPOSITION || code == SB_THUMBTRACK;
    VScrollBarEventData data;
    data.direction = message.message == WM_VSCROLL ? VScrollDir::Vertical : VScrollDir::Horizontal;
    data.code = code <= SB_ENDSCROLL ? code : SB_THUMBPOSITION;
    data.scrollPosition =
        isDragged ? static_cast<SHORT>(HIWORD(message.wParam)) : static_cast<int>(GetPosition());
    data.scrollBar = reinterpret_cast<HWND>(message.lParam);
    if (FireEvent(this, ScrollEvent, &data))
        return true;
    // The slider has moved already, perhaps to where 16 bits don't reach.
    const long position = GetPosition();
    if (data.scrollPosition != (isDragged ? static_cast<SHORT>(position) : position))
        SetPosition(data.scrollPosition);
    return DefaultProcess(message, result);
}

// --- The application's variables ---

bool VSlider::SetFDXDataSource(VSliderFDXDataStruct* data) {
    fVariables = data;
    return true;
}

bool VSlider::SetFDXDataSource(long* position) {
    fPositionVariable = position;
    return true;
}

bool VSlider::FDXIn() {
    return ReadVariables(
        fVariables, fPositionVariable, [this](const VRange& range) { return SetRange(range); },
        [this](long position) { return SetPosition(position); });
}

bool VSlider::FDXOut() {
    return WriteVariables(*this, fVariables, fPositionVariable, GetRange(), GetPosition());
}
