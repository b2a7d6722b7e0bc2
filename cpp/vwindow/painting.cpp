// Painting, colours and fonts.
#include "vcanvas.h"
#include "vcontrol.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "wingdi.h"
#include "winuser.h"

// --- Painting ---

static void FirePaintEvent(VWindow* window, VEventID event, VDisplayCanvas& canvas) {
    VPaintEventData data;
    data.canvas = &canvas;
    window->CallEventHandler(event, window, &data);
}

bool VWindow::LocalProcessPaint(const VMessage& message, long& result) {
    if (!(fWatchedEvents & kWatchesPaint))
        return DefaultProcess(message, result);
    const Guard self(*this);
    VDisplayCanvas canvas(this, true);  // frame and background are painted first
    if (self)
        FirePaintEvent(this, PaintEvent, canvas);
    return true;
}

bool VWindow::LocalProcessEraseBackground(const VMessage& message, long& result) {
    if (!(fWatchedEvents & kWatchesEraseBackground))
        return DefaultProcess(message, result);
    VDisplayCanvas canvas(reinterpret_cast<HDC>(message.wParam), false, this);
    FirePaintEvent(this, EraseBackgroundEvent, canvas);
    result = true;
    return true;
}

bool VWindow::LocalProcessNCPaint(const VMessage& message, long& result) {
    if (!(fWatchedEvents & kWatchesNonClientPaint))
        return DefaultProcess(message, result);
    VDisplayCanvas canvas(this, false, true);
    FirePaintEvent(this, NonClientPaintEvent, canvas);
    return true;
}

bool VWindow::LocalProcessPrint(const VMessage& message, long& result) {
    VCanvas canvas(reinterpret_cast<HDC>(message.wParam), false);
    VPrintEventData data;
    data.canvas = &canvas;
    data.options = message.lParam;
    const VEventID event = message.message == WM_PRINT ? PrintEvent : PrintClientEvent;
    return FireEvent(this, event, &data) || DefaultProcess(message, result);
}

// --- Colours ---

namespace {

// What windows have whose colour is None.
const VColor kDefaultBackground = VColorValue::DialogBackground;
const VColor kDefaultForeground = VColorValue::Black;
const std::optional<VColor> kNoColor;

struct FoundColor {
    const VColor* color;  // null when the window that it comes from has none
    bool counts;
};

// Takes a window's own colour, or null when all its parents inherit theirs as well.
FoundColor Choose(const std::optional<VColor>* own, const VColor& standard, bool useDefaults) {
    if (!own || (*own && (*own)->GetColorValue() == VColorValue::None))
        return {&standard, useDefaults};
    return {*own ? &**own : nullptr, true};
}

}  // namespace

const VBrush* VWindow::GetBackBrush() const {
    return fDetails && fDetails->backColor ? &fDetails->backBrush : nullptr;
}

bool VWindow::SelectControlColors(HDC dc, HBRUSH* brush, bool backgroundOnly, bool useDefaults,
                                  VColor* background, VColor* foreground, bool resolveOnly) const {
    const VWindow* owner;
    auto findOwn = [&](std::optional<VColor> Details::*color) {
        for (owner = this; owner; owner = owner->fParent) {
            const auto& own = owner->fDetails ? owner->fDetails.get()->*color : kNoColor;
            if (!own || own->GetColorValue() != VColorValue::Inherited)
                return &own;
        }
        return static_cast<const std::optional<VColor>*>(nullptr);
    };

    FoundColor fore{&kDefaultForeground, false};
    if (!backgroundOnly)
        fore = Choose(findOwn(&Details::foreColor), kDefaultForeground, useDefaults);
    if (!resolveOnly && fore.counts && fore.color)
        ::SetTextColor(dc, fore.color->GetRGB());

    const FoundColor back = Choose(findOwn(&Details::backColor), kDefaultBackground, useDefaults);
    if (back.counts && !resolveOnly)
        ::SetBkColor(dc, back.color ? back.color->GetRGB() : 0xFFFFFF);
    if (back.counts && brush)
        *brush = back.color == &kDefaultBackground ? ::GetSysColorBrush(COLOR_BTNFACE)
                 : back.color                      ? owner->fDetails->backBrush.GetHandle()
                                                   : nullptr;
    if (background)
        *background = back.color ? *back.color : VColor();
    if (foreground)
        *foreground = fore.color ? *fore.color : VColor();
    return back.counts;
}

VColor VWindow::GetBackColor(bool resolve) const {
    VColor color = fDetails && fDetails->backColor ? *fDetails->backColor : VColor();
    if (resolve)
        SelectControlColors(nullptr, nullptr, false, false, &color, nullptr, true);
    return color;
}

VColor VWindow::GetForeColor(bool resolve) const {
    VColor color = fDetails && fDetails->foreColor ? *fDetails->foreColor : VColor();
    if (resolve)
        SelectControlColors(nullptr, nullptr, false, false, nullptr, &color, true);
    return color;
}

bool VWindow::SetBackColor(const VColor& color) {
    GetDetails().backColor = color;
    fDetails->backBrush.Create(color);
    if (fHandle)
        Invalidate(true);
    return true;
}

bool VWindow::SetForeColor(const VColor& color) {
    GetDetails().foreColor = color;
    if (fHandle)
        Invalidate(false);
    return true;
}

bool VWindow::LocalProcessCtlColor(const VMessage& message, long& result) {
    VMessageEventData data(message);
    if (!FireEvent(this, ControlColorEvent, &data))
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}

// Controls that have the colours of the window that they lie in, if they have none themselves. But
// fields look the same everywhere, also those that can't be edited.
static bool TakesParentColors(UINT message, const VWindow* control) {
    const bool isField = control && control->GetBackColor() == VColorValue::None;
    return message == WM_CTLCOLORMSGBOX || message == WM_CTLCOLORBTN || message == WM_CTLCOLORDLG ||
           (message == WM_CTLCOLORSTATIC && !isField);
}

bool VWindow::ControlColorEventHandler(VWindow*, VMessageEventData* data) {
    const VMessage& message = data->message;
    const auto dc = reinterpret_cast<HDC>(message.wParam);
    const Guard self(*this);
    bool isProcessed = DefaultProcess(message, data->result);
    if (!self)
        return true;
    const VWindow* control = FindWindow(reinterpret_cast<HWND>(message.lParam));
    HBRUSH brush = nullptr;
    auto select = [&](const VWindow& window) {
        return window.SelectControlColors(dc, &brush, false, false, nullptr, nullptr, false);
    };
    if ((control && select(*control)) ||
        (TakesParentColors(message.message, control) && select(*this))) {
        data->result = reinterpret_cast<long>(brush);
        isProcessed = true;
    }
    if (!isProcessed || !data->result)
        data->result = ::DefWindowProc(fHandle, message.message, message.wParam, message.lParam);
    return true;
}

// --- Fonts ---

bool VWindow::SetFont(const VFont& font, bool redraw) {
    const VRect rectangle = redraw && fHandle ? GetRectangle() : VRect();
    const Guard self(*this);
    if (fHandle)
        ::SendMessage(fHandle, WM_SETFONT, 0, 0);  // it lets go of the old one
    if (!self)
        return false;
    GetDetails().font = font;
    fDetails->borrowsFont = false;
    if (!fHandle)
        return true;
    const VFont resolved = GetFont(true);
    ::SendMessage(fHandle, WM_SETFONT, reinterpret_cast<WPARAM>(resolved.GetHandle()), true);
    // Some controls take the size that suits their font.
    if (redraw && self)
        SetRectangle(rectangle);
    for (HWND child = self ? ::GetWindow(fHandle, GW_CHILD) : nullptr; child;
         child = ::GetWindow(child, GW_HWNDNEXT))
        if (VWindow* object = FindWindow(child);
            object && object->GetFont() == VFont::GetInheritedFont())
            object->SetFont(VFont::GetInheritedFont(), redraw);
    return true;
}

VFont VWindow::GetFont(bool resolve) {
    const VFont own = fDetails && fDetails->font ? *fDetails->font : VFont::GetNullFont();
    if (!resolve)
        return own;
    VWindow* window = this;
    while (window && window->fDetails && window->fDetails->font == VFont::GetInheritedFont())
        window = window->fParent;
    if (window && window->fDetails && window->fDetails->font)
        return *window->fDetails->font;

    // Nobody has set one: the window that it comes from may have one all the same.
    const HWND asked = (window ? window : this)->fHandle;
    const auto handle = reinterpret_cast<HFONT>(asked ? ::SendMessage(asked, WM_GETFONT, 0, 0) : 0);
    const VFont found = handle ? VFont(handle, false) : VFont(VFStockFont::System);
    if (window == this) {
        GetDetails().font = found;
        fDetails->borrowsFont = true;
    }
    return found;
}

// --- Palettes and system colours ---

bool VWindow::LocalProcessQueryNewPalette(const VMessage& message, long& result) {
    const Guard self(*this);
    bool isTaken = FireEvent(this, QueryNewPaletteEvent);
    for (VControl* control : GetControls()) {
        isTaken |= control && FireEvent(control, QueryNewPaletteEvent);
        if (!self)
            return true;
    }
    if (!isTaken)
        return DefaultProcess(message, result);
    result = true;
    return true;
}

bool VWindow::LocalProcessPaletteChanged(const VMessage& message, long& result) {
    const auto changer = reinterpret_cast<HWND>(message.wParam);
    const Guard self(*this);
    bool isTaken = false;
    if (changer != fHandle) {
        VPaletteChangedEventData data;
        data.window = FindWindow(changer);
        data.handle = changer;
        isTaken = FireEvent(this, PaletteChangedEvent, &data);
    }
    if (!self)
        return true;
    for (VControl* control : GetControls()) {
        if (control && control->GetHandle() != changer)
            isTaken |= FireEvent(control, PaletteChangedEvent);
        if (!self)
            return true;
    }
    if (!isTaken)
        return DefaultProcess(message, result);
    result = true;
    return true;
}

bool VWindow::LocalProcessSysColorChange(const VMessage& message, long& result) {
    if (!(GetStyle() & WS_CHILD)) {
        VColor::ResetSystemColors();
        VBrush::ResetSystemBrushes();
    }
    if (FireEvent(this, SysColorChangeEvent))
        return true;
    // The system only tells windows that aren't anybody's children.
    const Guard self(*this);
    for (HWND child = ::GetWindow(fHandle, GW_CHILD); child;) {
        const HWND next = ::GetWindow(child, GW_HWNDNEXT);
        ::SendMessage(child, WM_SYSCOLORCHANGE, 0, 0);
        child = next;
    }
    return !self || DefaultProcess(message, result);
}
