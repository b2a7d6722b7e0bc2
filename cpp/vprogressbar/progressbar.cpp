#include "vprogressbar.h"

#include <algorithm>

#include "commctrl.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vcontrol/ranges.h"
#include "vfont.h"
#include "vwindowevent.h"
#include "wingdi.h"

const char* VProgressBar::InitializeClass() {
    InitializeCommonControls();
    return "msctls_progress32";
}

VStyle VProgressBar::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE;
}

bool VProgressBar::SetRange(const VRange& range) {
    fMinimum = static_cast<unsigned short>(std::min(range.min, range.max));
    fMaximum = static_cast<unsigned short>(std::max(range.min, range.max));
    SendMessage(PBM_SETRANGE, 0, MAKELONG(fMinimum, fMaximum));
    return GetHandle();
}

bool VProgressBar::SetMinimum(unsigned short minimum) {
    return SetRange({std::min(minimum, fMaximum), fMaximum});
}

bool VProgressBar::SetMaximum(unsigned short maximum) {
    return SetRange({fMinimum, std::max(maximum, fMinimum)});
}

bool VProgressBar::SetPosition(unsigned short position) {
    fPosition = std::max(std::min(position, fMaximum), fMinimum);
    SendMessage(PBM_SETPOS, fPosition);
    return fPosition == position;
}

unsigned short VProgressBar::Increment(unsigned short amount) {
    fPosition =
        static_cast<unsigned short>(std::min<int>(fPosition + (amount ? amount : fStep), fMaximum));
    return static_cast<unsigned short>(SendMessage(PBM_SETPOS, fPosition));
}

bool VProgressBar::SetStep(unsigned short step) {
    fStep = step;
    SendMessage(PBM_SETSTEP, step);
    return GetHandle();
}

// --- The application's variables ---

bool VProgressBar::SetFDXDataSource(VProgressBarFDXDataStruct* data) {
    fVariables = data;
    return true;
}

bool VProgressBar::SetFDXDataSource(unsigned short* position) {
    fPositionVariable = position;
    return true;
}

bool VProgressBar::FDXIn() {
    return ReadVariables(
        fVariables, fPositionVariable, [this](const VRange& range) { return SetRange(range); },
        [this](unsigned short position) { return SetPosition(position); });
}

bool VProgressBar::FDXOut() {
    return WriteVariables(*this, fVariables, fPositionVariable, GetRange(), fPosition);
}

// --- A bar with a text ---

bool VProgressBar::SetBarStyle(VProgressBarStyle style) {
    if (style == fBarStyle)
        return true;
    if (fBarStyle != VProgressBarStyle::Standard)
        RemoveEventHandler(PaintEvent, this, &VProgressBar::PaintHandler);
    fBarStyle = style;
    if (style != VProgressBarStyle::Standard)
        SetEventHandler(PaintEvent, this, &VProgressBar::PaintHandler);
    Invalidate();
    return true;
}

bool VProgressBar::ProcessMessage(const VMessage& message, long& result) {
    if (message.message == WM_SETTEXT)
        Invalidate(false);
    return VControl::ProcessMessage(message, result);
}

VString VProgressBar::GetLabel() const {
    const int range = std::max(fMaximum - fMinimum, 1);
    VString label("");
    switch (fBarStyle) {
    case VProgressBarStyle::Percent:
        label.Sprintf("%3d%%", std::clamp((fPosition - fMinimum) * 100 / range, 0, 100));
        break;
    case VProgressBarStyle::Position: label.Sprintf("%d", fPosition); break;
    case VProgressBarStyle::Text: return GetText();
    default: break;
    }
    return label;
}

static bool IsSet(const VColor& color) {
    return color.GetColorValue() != VColorValue::None &&
           color.GetColorValue() != VColorValue::Inherited;
}

bool VProgressBar::PaintHandler(VProgressBar*, VPaintEventData* data) {
    VCanvas& canvas = *data->canvas;
    SelectControlColors(canvas.GetHandle(), nullptr, false, true, nullptr, nullptr, false);
    canvas.SetFont(GetFont(true));
    VColor text = canvas.GetTextColor(), rest = canvas.GetBackColor();
    VColor filledText = rest, filled = text;
    if (!IsSet(GetForeColor()) && !IsSet(GetBackColor())) {
        text = VColorValue::ButtonText;
        rest = VColorValue::ButtonLight;
        filledText = VColorValue::HighlightText;
        filled = VColorValue::Highlight;
    }

    const VString label = GetLabel();
    const VRect area = GetClientRectangle();
    VRect size;
    canvas.CalculateTextRectangle(size, label.GetAnsiText());
    const VPoint origin(1 + (area.width - size.width) / 2, 1 + (area.height - size.height) / 2);
    const int done = std::clamp(
        (fPosition - fMinimum) * area.width / std::max(fMaximum - fMinimum, 1), 0, area.width);
    // The same text in both parts, so that its characters change where they meet.
    auto draw = [&](int from, int to, const VColor& letters, const VColor& background) {
        canvas.SetTextColor(letters);
        canvas.SetBackColor(background);
        canvas.DrawText(origin, label.GetAnsiText(), -1, ETO_OPAQUE | ETO_CLIPPED,
                        VRect(from, 0, to - from, area.height), nullptr);
    };
    draw(done, area.width, text, rest);
    draw(0, done, filledText, filled);
    return true;
}
