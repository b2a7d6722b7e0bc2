#include "vlabel.h"

#include "vcanvas.h"
#include "vcontrol/databinding.h"
#include "vfont.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "winuser.h"

VLabel::VLabel() {
    SetEventHandler(ResizeEvent, this, &VLabel::ResizeHandler);
}

VLabel::~VLabel() = default;

VStyle VLabel::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SS_NOTIFY | SS_LEFTNOWORDWRAP;
}

// --- Its size ---

bool VLabel::FitText(bool isChanged) {
    return isChanged && (!fAutoSize || AutoSize());
}

bool VLabel::SetText(const VString& text) {
    const Guard self(*this);
    const bool isSet = VStatic::SetText(text);
    return self && FitText(isSet);
}

bool VLabel::SetFont(const VFont& font, bool redraw) {
    const Guard self(*this);
    const bool isSet = VStatic::SetFont(font, redraw);
    return self && FitText(isSet);
}

bool VLabel::GetAutoSize() const {
    return fAutoSize;
}

bool VLabel::SetAutoSize(bool on) {
    const bool wasOn = std::exchange(fAutoSize, on);
    return wasOn || !on || AutoSize();
}

bool VLabel::GetAutoInvalidateOnResize() const {
    return fAutoInvalidateOnResize;
}

bool VLabel::SetAutoInvalidateOnResize(bool on) {
    fAutoInvalidateOnResize = on;
    return true;
}

bool VLabel::ResizeHandler(VLabel*, VResizeEventData*) {
    if (fAutoInvalidateOnResize)
        Invalidate(true);
    return true;
}

bool VLabel::Move(const VRect& rectangle, bool repaint) {
    const VRect before = GetRectangle();
    const Guard self(*this);
    const bool isMoved = VStatic::Move(rectangle, repaint);
    if (self && repaint && (rectangle.width != before.width || rectangle.height != before.height))
        Update(true);
    return isMoved;
}

// How much of a label's width and height its borders take.
static int GetBorder(VStyle style, VStyle extendedStyle) {
    constexpr int kMost = 5;
    const int border = (extendedStyle & WS_EX_STATICEDGE ? 1 : 0) +
                       (extendedStyle & WS_EX_CLIENTEDGE ? 4 : 0) + (style & WS_BORDER ? 4 : 0) +
                       (extendedStyle & WS_EX_DLGMODALFRAME ? 4 : 0);
    return std::min(border, kMost);
}

bool VLabel::AutoSize() {
    const VStyle style = GetStyle();
    const bool wraps = (style & SS_TYPEMASK) != SS_LEFTNOWORDWRAP;
    const unsigned long format = DT_CALCRECT | DT_EXPANDTABS |
                                 (style & SS_NOPREFIX ? DT_NOPREFIX : 0) |
                                 (wraps ? DT_WORDBREAK : 0);
    const int border = GetBorder(style, GetExtendedStyle());
    VRect place = GetRectangle();
    place.width = std::max(place.width - border, 1);
    place.height = std::max(place.height - border, 1);
    VRect text;
    {
        VDisplayCanvas canvas(this);
        canvas.SetFont(GetFont(true));
        canvas.DrawText(place, GetText().GetAnsiText(), -1, format, &text);
    }
    Move(VRect(place.x, place.y, text.width + border, text.height + border), true);
    return true;
}

// --- Data ---

class VLabel::Binding : public ShownValueBinding {
public:
    explicit Binding(VLabel& label) : ShownValueBinding(label), fLabel(label) {}

private:
    bool Show(const VDataValue* value) override {
        fLabel.SetText(value ? value->GetCHAR() : VString());
        return true;
    }
    bool Write() override { return GetTarget().SetSourceValue(fLabel.GetText()); }

    VLabel& fLabel;
};

bool VLabel::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
