#include "vdatanavigator.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "vapplication/librarytext.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vcontrol/databinding.h"
#include "vmessage.h"
#include "vtooltip.h"
#include "vwindow/classes.h"
#include "vwindowevent.h"
#include "winuser.h"

static constexpr int kLeastWidth = 22;
static constexpr int kLeastHeight = 20;

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {SizeChangingEvent, &VDataNavigator::SizeChangingHandler},
        {ResizeEvent, &VDataNavigator::ResizeHandler},
        {EraseBackgroundEvent, &VDataNavigator::EraseBackgroundHandler},
        {PaintEvent, &VDataNavigator::PaintHandler},
        {LeftButtonDownEvent, &VDataNavigator::LeftButtonDownHandler},
        {LeftButtonDoubleEvent, &VDataNavigator::LeftButtonDownHandler},
        {LeftButtonUpEvent, &VDataNavigator::LeftButtonUpHandler},
        {MouseMoveEvent, &VDataNavigator::MouseMoveHandler},
        {KeyDownEvent, &VDataNavigator::KeyDownHandler},
        {GotFocusEvent, &VDataNavigator::FocusHandler},
        {LostFocusEvent, &VDataNavigator::FocusHandler},
        {DestroyEvent, &VDataNavigator::DestroyEventHandler},
        {ClickEvent, &VDataNavigator::ClickEventHandler},
        {},
    };
    return handlers;
}

VDataNavigator::VDataNavigator()
    : fGlyphs(VResourceID(kNavigatorGlyphs), VApplication::GetLibraryModule().GetHandle()) {
    fButtons[kSearch].isShown = false;
    SetEventHandlerList(GetDefaultHandlers());
}

VDataNavigator::~VDataNavigator() {
    SetDataSource(nullptr);
    DeleteToolTip();
}

VStyle VDataNavigator::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_TABSTOP;
}

VStyle VDataNavigator::GetDefaultExtendedStyle() const {
    return 0;
}

const char* VDataNavigator::InitializeClass() {
    return RegisterWindowClass("VDNav");
}

unsigned long VDataNavigator::GetDialogCode(unsigned int, long) {
    return DLGC_WANTARROWS;
}

bool VDataNavigator::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    DeleteToolTip();
    return VControl::CloneWindow(style, extendedStyle, data);
}

// --- The source ---

class VDataNavigator::Binding : public DataBinding {
public:
    explicit Binding(VDataNavigator& navigator)
        : DataBinding(navigator), fNavigator(navigator),
          fTarget(&navigator, VDataTargetType::Navigator) {}

    VDataTarget& GetTarget() override { return fTarget; }

private:
    bool Open(VDataOpenEventData&) override { return Show(false); }
    bool ShowData(VDataAvailableEventData&) override { return Show(false); }
    bool Request(VDataRequestEventData&) override { return true; }
    bool Close(VDataCloseEventData&) override { return Show(true); }

    bool Show(bool isClosed) {
        fNavigator.EnableButtons(isClosed);
        return true;
    }

    VDataNavigator& fNavigator;
    VDataTarget fTarget;
};

VDataSource* VDataNavigator::GetDataSource() const {
    return fBinding ? fBinding->GetDataSource() : nullptr;
}

bool VDataNavigator::SetDataSource(VDataSource* source) {
    if (!fBinding && !source)
        return true;
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    if (VDataSource* former = GetDataSource())
        former->RemoveEventHandler(AdjustCursorEvent, this, &VDataNavigator::AdjustCursorHandler);
    const bool isSet = fBinding->SetDataSource(source);
    if (source)
        source->SetEventHandler(AdjustCursorEvent, this, &VDataNavigator::AdjustCursorHandler);
    EnableButtons(false);
    return isSet;
}

void VDataNavigator::EnableButtons(bool isClosed) {
    bool enabled[kButtonCount] = {};
    const VDataSource* source = GetDataSource();
    if (source && !isClosed && source->GetColumnCount() > 0) {
        const VDSEditMode mode = source->GetEditMode();
        const bool isEditing = mode != VDSEditMode::None;
        const bool isBefore = source->GetBOF(), isBehind = source->GetEOF();
        const bool canWrite = !isEditing && !source->GetReadOnly();
        const bool goesBack = !source->GetForwardOnly();
        enabled[kMoveFirst] = goesBack;
        enabled[kMovePrevious] = goesBack && !isBefore;
        enabled[kMoveNext] = !isBehind;
        enabled[kMoveLast] = true;
        enabled[kAdd] = canWrite;
        enabled[kDelete] = enabled[kEdit] = canWrite && !isBefore && !isBehind;
        enabled[kUpdate] = enabled[kCancel] = isEditing;
        enabled[kRefresh] = !isEditing;
        enabled[kSearch] = mode != VDSEditMode::Adding;
    }
    for (int i = 0; i < kButtonCount; ++i)
        if (std::exchange(fButtons[i].isEnabled, enabled[i]) != enabled[i])
            RedrawButton(i);
}

bool VDataNavigator::AdjustCursorHandler(VDataSource*, VEventData*) {
    VDataSource* source = GetDataSource();
    if (!source || source->GetBOF() == source->GetEOF())
        return false;
    const VDNAction action = source->GetBOF() ? fBOFAction : fEOFAction;
    if (action == VDNAction::MoveFirst)
        source->MoveFirst(false, false);
    else if (action == VDNAction::MoveLast)
        source->MoveLast(false, false);
    return false;
}

bool VDataNavigator::SetBOFAction(VDNAction action) {
    fBOFAction = action;
    return true;
}

bool VDataNavigator::SetEOFAction(VDNAction action) {
    fEOFAction = action;
    return true;
}

bool VDataNavigator::ClickEventHandler(VDataNavigator*, VDataNavigatorEventData* data) {
    VDataSource* source = GetDataSource();
    if (!source)
        return false;
    switch (data->button) {
    case kMoveFirst: source->MoveFirst(true, true); break;
    case kMovePrevious: source->MovePrevious(true, true); break;
    case kMoveNext: source->MoveNext(true, true); break;
    case kMoveLast: source->MoveLast(true, true); break;
    case kAdd: source->Add(false, false, false); break;
    case kDelete: source->Delete(true, true); break;
    case kEdit: source->Edit(); break;
    case kUpdate: source->Update(true, true); break;
    case kCancel: source->CancelUpdate(true); break;
    case kRefresh: source->Refresh(); break;
    case kSearch: source->SearchUsingTargets(); break;
    default: break;
    }
    return false;
}

// --- Its buttons ---

int VDataNavigator::CountShown() const {
    return static_cast<int>(std::ranges::count(fButtons, true, &ButtonState::isShown));
}

bool VDataNavigator::GetShowState(int button) const {
    return button >= 0 && button < kButtonCount && fButtons[button].isShown;
}

bool VDataNavigator::SetShowState(int button, bool show) {
    if (button < 0 || button >= kButtonCount)
        return false;
    if (fButtons[button].isShown == show)
        return true;
    const int before = std::max(CountShown(), 1);
    fButtons[button].isShown = show;
    fAreToolTipsOld = true;
    if (!GetHandle())
        return true;
    const VRect area = GetClientRectangle();
    VRect place = GetRectangle();
    int& length = fIsVertical ? place.height : place.width;
    length += (show ? 1 : -1) * (fIsVertical ? area.height : area.width) / before;
    SetRectangle(place, true);
    Invalidate(false);
    return true;
}

VRect VDataNavigator::GetCell(int button) const {
    const int count = CountShown();
    if (!GetShowState(button))
        return {};
    const VRect area = GetClientRectangle();
    const auto place = static_cast<int>(
        std::count_if(fButtons, fButtons + button, [](const auto& each) { return each.isShown; }));
    if (fIsVertical)
        return {0, area.height / count * place, area.width, area.height / count};
    return {area.width / count * place, 0, area.width / count, area.height};
}

int VDataNavigator::WhichButton(const VPoint& point, VRect* cell) const {
    for (int i = 0; i < kButtonCount; ++i) {
        const VRect place = GetCell(i);
        if (point.x < place.x || point.x >= place.x + place.width || point.y < place.y ||
            point.y >= place.y + place.height)
            continue;
        if (cell)
            *cell = place;
        return i;
    }
    return -1;
}

bool VDataNavigator::SizeChangingHandler(VDataNavigator*, VResizeEventData* data) {
    VRect& place = data->newRectangle;
    fIsVertical = place.width < place.height;
    const int count = CountShown();
    place.width = std::max(place.width, kLeastWidth * (fIsVertical ? 1 : count));
    place.height = std::max(place.height, kLeastHeight * (fIsVertical ? count : 1));
    return true;
}

bool VDataNavigator::ResizeHandler(VDataNavigator*, VResizeEventData*) {
    fAreToolTipsOld = true;
    return true;
}

// --- Painting ---

bool VDataNavigator::EraseBackgroundHandler(VDataNavigator*, VPaintEventData*) {
    return true;
}

bool VDataNavigator::PaintHandler(VDataNavigator*, VPaintEventData* data) {
    if (std::exchange(fAreToolTipsOld, false))
        MakeToolTips();
    const VBrush background(GetBackColor(true));
    data->canvas->FillRectangle(GetClientRectangle(), &background);
    for (int i = 0; i < kButtonCount; ++i)
        DrawButton(i, *data->canvas);
    return true;
}

void VDataNavigator::RedrawButton(int button) {
    if (!GetHandle() || !GetShowState(button))
        return;
    VDisplayCanvas canvas(this);
    DrawButton(button, canvas);
}

static std::vector<uint32_t> ReadSquare(HDC dc, HBITMAP bitmap, int index, int size) {
    std::vector<uint32_t> pixels(size * size);
    BITMAPINFO info{{sizeof info.bmiHeader, size, -size, 1, 32}, {}};
    ::GetDIBits(dc, bitmap, index * size, size, pixels.data(), &info, DIB_RGB_COLORS);
    return pixels;
}

// The bitmap has them one below the other, and larger than they are shown, which screens of high
// resolution show as well. What is black there gets the colour, and what is grey a part of it.
static void DrawGlyph(HDC dc, const VRect& cell, HBITMAP glyphs, int glyph, COLORREF color) {
    constexpr int kSize = 12, kFactor = 4, kFineSize = kFactor * kSize;
    const int left = cell.x + (cell.width - kSize) / 2, top = cell.y + (cell.height - kSize) / 2;
    const HDC memory = ::CreateCompatibleDC(dc);
    const HBITMAP under = ::CreateBitmap(kSize, kSize, 1, 32, nullptr);
    const HGDIOBJ former = ::SelectObject(memory, under);
    ::BitBlt(memory, 0, 0, kSize, kSize, dc, left, top, SRCCOPY);
    const std::vector<uint32_t> face = ReadSquare(dc, under, 0, kSize);

    std::vector<uint32_t> pixels = ReadSquare(dc, glyphs, glyph, kFineSize);
    const uint32_t ink = __builtin_bswap32(color) >> 8;  // bitmaps have blue in the lowest byte
    for (int i = 0; i < kFineSize * kFineSize; ++i) {
        const uint32_t rest = pixels[i] & 0xFF;
        const uint32_t below = face[i / kFineSize / kFactor * kSize + i % kFineSize / kFactor];
        pixels[i] = 0;
        for (int part = 0; part < 24; part += 8)
            pixels[i] |= ((ink >> part & 0xFF) * (255 - rest) + (below >> part & 0xFF) * rest) / 255
                         << part;
    }
    const HBITMAP mixed = ::CreateBitmap(kFineSize, kFineSize, 1, 32, pixels.data());
    ::SelectObject(memory, mixed);
    const int mode = ::SetStretchBltMode(dc, HALFTONE);
    ::StretchBlt(dc, left, top, kSize, kSize, memory, 0, 0, kFineSize, kFineSize, SRCCOPY);
    ::SetStretchBltMode(dc, mode);
    ::SelectObject(memory, former);
    ::DeleteDC(memory);
    ::DeleteObject(mixed);
    ::DeleteObject(under);
}

void VDataNavigator::DrawButton(int button, VCanvas& canvas) const {
    if (!fButtons[button].isShown)
        return;
    const VRect cell = GetCell(button);
    const bool isPressed = button == fPressed && fIsOver;
    const bool isEnabled = fButtons[button].isEnabled && GetEnabled();
    RECT frame = cell.GetRECT();
    ::DrawFrameControl(canvas.GetHandle(), &frame, DFC_BUTTON,
                       DFCS_BUTTONPUSH | (isPressed ? DFCS_PUSHED : 0) |
                           (isEnabled ? 0 : DFCS_INACTIVE));

    // The glyphs of the moves point down its way.
    const int glyph = button > kMoveLast || fIsVertical ? button + 4 : button;
    DrawGlyph(canvas.GetHandle(), cell, fGlyphs.GetHandle(), glyph,
              ::GetSysColor(isEnabled ? COLOR_BTNTEXT : COLOR_GRAYTEXT));

    constexpr int kInset = 3;
    if (GetFocus() && button == fChosen)
        canvas.DrawFocusRectangle(VRect(cell.x + kInset, cell.y + kInset, cell.width - 2 * kInset,
                                        cell.height - 2 * kInset));
}

// --- Tool tips ---

bool VDataNavigator::SetShowTooltips(bool show) {
    if (std::exchange(fShowsToolTips, show) == show)
        return true;
    fAreToolTipsOld = true;
    Invalidate(false);
    return true;
}

void VDataNavigator::MakeToolTips() {
    DeleteToolTip();
    fAreToolTipsOld = false;
    if (!fShowsToolTips)
        return;
    auto* toolTip = new VToolTip;
    toolTip->Create(this);
    SetToolTip(toolTip);
    for (int i = 0; i < kButtonCount; ++i)
        if (fButtons[i].isShown)
            toolTip->Add(this, VToolTipIdentifierType::Rectangle, GetCell(i),
                         GetLibraryText(kFirstNavigatorTip + i).GetAnsiText(), nullptr, 0, false);
}

void VDataNavigator::DeleteToolTip() {
    VToolTip* toolTip = GetToolTip();
    if (!toolTip)
        return;
    SetToolTip(nullptr);
    delete toolTip;
    fAreToolTipsOld = true;
}

bool VDataNavigator::DestroyEventHandler(VDataNavigator*, VEventData*) {
    DeleteToolTip();
    return false;
}

// --- Mouse and keys ---

bool VDataNavigator::SetKeepFocus(bool keep) {
    fKeepsFocus = keep;
    return true;
}

bool VDataNavigator::LeftButtonDownHandler(VDataNavigator*, VMouseEventData* data) {
    const int button = WhichButton(VPoint(data->x, data->y));
    const bool isMouseTaken = ::GetCapture() && !GetCapture();
    if (button < 0 || fPressed >= 0 || isMouseTaken || !fButtons[button].isEnabled)
        return false;
    fMayBeDragged = GetDockDragStarting();
    if (fMayBeDragged)
        SetDockDragStarting(false);
    fPressed = button;
    fIsOver = true;
    SetCapture();
    const Guard self(*this);
    if (!GetFocus()) {
        fFormerFocus = GetFocusWindowHandle();
        SetFocus();
    }
    if (self)
        ChooseButton(button);
    return true;
}

// A docked navigator is dragged once the pointer has left it.
bool VDataNavigator::MouseMoveHandler(VDataNavigator*, VMouseEventData* data) {
    if (fPressed < 0 || !GetCapture())
        return false;
    const VPoint point(data->x, data->y);
    if (fMayBeDragged && !GetClientRectangle().Contains(point))
        SetDockDragStarting(std::exchange(fMayBeDragged, false));
    const bool isOver = WhichButton(point) == fPressed;
    if (std::exchange(fIsOver, isOver) != isOver)
        RedrawButton(fPressed);
    return true;
}

// The person goes on typing, but begins anew in another text: 6 would become 610.00 in front of
// 10.00.
static void GiveFocusBack(HWND field, bool isOther) {
    DWORD start = 0, end = 0;
    ::SendMessage(field, EM_GETSEL, reinterpret_cast<WPARAM>(&start),
                  reinterpret_cast<LPARAM>(&end));
    ::SetFocus(field);  // masks select all of their text then
    if (isOther && !(::GetWindowLong(field, GWL_STYLE) & ES_MULTILINE))
        ::SendMessage(field, EM_SETSEL, 0, -1);
    else if (end > 0)
        ::SendMessage(field, EM_SETSEL, start, end);
}

bool VDataNavigator::LeftButtonUpHandler(VDataNavigator*, VMouseEventData* data) {
    if (fPressed < 0 || !GetCapture())
        return false;
    VDataNavigatorEventData click;
    click.x = data->x;
    click.y = data->y;
    click.keyState = data->keyState;
    click.button = fPressed;
    const bool isClick = WhichButton(VPoint(data->x, data->y)) == fPressed;
    SetCapture(false);  // which ends the press
    const SourceRow row = fBinding->GetSourceRow();
    const LRESULT place = ::SendMessage(fFormerFocus, EM_GETSEL, 0, 0);
    const Guard self(*this);
    if (isClick)
        Click(click);
    if (!self || fKeepsFocus || !GetFocus() || !::IsWindowEnabled(fFormerFocus))
        return true;
    // The same row may show 12 as 12.00 now, which leaves the caret in front, too. A new one only
    // gets its number when it is stored.
    const bool isOtherRow = click.button != kUpdate && !(fBinding->GetSourceRow() == row);
    const bool isOther = isOtherRow || ::SendMessage(fFormerFocus, EM_GETSEL, 0, 0) != place;
    GiveFocusBack(fFormerFocus, isOther && fBinding->IsFollowedBy(fFormerFocus));
    return true;
}

void VDataNavigator::Click(VDataNavigatorEventData& data) {
    if (GetDataSource())
        CallEventHandler(ClickEvent, this, &data);
}

// However the mouse was lost.
bool VDataNavigator::ProcessMessage(const VMessage& message, long& result) {
    if (message.message == WM_CAPTURECHANGED && fPressed >= 0)
        RedrawButton(std::exchange(fPressed, -1));
    return VControl::ProcessMessage(message, result);
}

void VDataNavigator::ChooseButton(int button) {
    const int former = std::exchange(fChosen, button);
    RedrawButton(former);
    if (former != button)
        RedrawButton(button);
}

bool VDataNavigator::KeyDownHandler(VDataNavigator*, VKeyPressEventData* data) {
    int step = 0;
    switch (data->key) {
    case VK_LEFT:
    case VK_UP: step = -1; break;
    case VK_RIGHT:
    case VK_DOWN: step = 1; break;
    case VK_SPACE:
        if (GetShowState(fChosen) && fButtons[fChosen].isEnabled) {
            VDataNavigatorEventData click;
            click.button = fChosen;
            Click(click);
        }
        return true;
    default: return false;
    }
    int next = fChosen + step;
    while (next >= 0 && next < kButtonCount &&
           !(fButtons[next].isShown && fButtons[next].isEnabled))
        next += step;
    if (next >= 0 && next < kButtonCount)
        ChooseButton(next);
    return true;
}

bool VDataNavigator::FocusHandler(VDataNavigator*, VFocusEventData*) {
    Invalidate(false);
    return false;
}
