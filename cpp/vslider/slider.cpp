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

long VSlider::GetPosition() const {
    return SendMessage(TBM_GETPOS);
}

bool VSlider::SetPosition(long position) {
    SendMessage(TBM_SETPOS, true, position);
    return true;
}

VRange VSlider::GetRange() const {
    return {static_cast<int>(SendMessage(TBM_GETRANGEMIN)),
            static_cast<int>(SendMessage(TBM_GETRANGEMAX))};
}

bool VSlider::SetRange(const VRange& range, bool redraw) {
    SendMessage(TBM_SETRANGEMIN, redraw, range.min);
    SendMessage(TBM_SETRANGEMAX, redraw, range.max);
    return true;
}

VRange VSlider::GetSelectedRange() const {
    return {static_cast<int>(SendMessage(TBM_GETSELSTART)),
            static_cast<int>(SendMessage(TBM_GETSELEND))};
}

bool VSlider::SetSelectedRange(const VRange& range, bool redraw) {
    SendMessage(TBM_SETSELSTART, redraw, range.min);
    SendMessage(TBM_SETSELEND, redraw, range.max);
    return true;
}

bool VSlider::ClearSelectedRange(bool redraw) {
    SendMessage(TBM_CLEARSEL, redraw);
    return true;
}

bool VSlider::AddTick(long position) {
    return SendMessage(TBM_SETTIC, 0, position);
}

long VSlider::GetTick(int index) const {
    return SendMessage(TBM_GETTIC, index);
}

int VSlider::GetTickPosition(int index) const {
    return index < 0 ? -1 : static_cast<int>(SendMessage(TBM_GETTICPOS, index));
}

short VSlider::GetNumTicks() const {
    return static_cast<short>(SendMessage(TBM_GETNUMTICS));
}

bool VSlider::DeleteAllTicks(bool redraw) {
    SendMessage(TBM_CLEARTICS, redraw);
    return true;
}

bool VSlider::SetTickFrequency(long frequency) {
    fTickFrequency = frequency;
    SendMessage(TBM_SETTICFREQ, frequency, GetRange().min);
    return true;
}

long VSlider::GetLineSize() const {
    return SendMessage(TBM_GETLINESIZE);
}

bool VSlider::SetLineSize(long size) {
    SendMessage(TBM_SETLINESIZE, 0, size);
    return true;
}

long VSlider::GetPageSize() const {
    return SendMessage(TBM_GETPAGESIZE);
}

bool VSlider::SetPageSize(long size) {
    SendMessage(TBM_SETPAGESIZE, 0, size);
    return true;
}

VRect VSlider::GetChannelRectangle() const {
    RECT rect = {};
    SendMessage(TBM_GETCHANNELRECT, 0, &rect);
    return rect;
}

VRect VSlider::GetThumbRectangle() const {
    RECT rect = {};
    SendMessage(TBM_GETTHUMBRECT, 0, &rect);
    return rect;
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
