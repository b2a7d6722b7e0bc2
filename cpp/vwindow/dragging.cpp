// Dragging from one window to another.
#include <optional>

#include "vapplication.h"
#include "vdebug.h"
#include "vdragdrop.h"
#include "vthread.h"
#include "vthread/filters.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "vwindow/dragging.h"
#include "vwindow/outline.h"
#include "winbase.h"
#include "wingdi.h"
#include "winuser.h"

// --- The records ---

VDragInfo::~VDragInfo() {
    if (ownsDragImage)
        delete dragImage;
}

void VDragInfo::Initialize(VWindow* window) {
    Update();
    startPoint = point;
    startKeyState = keyState;
    source = window;
    sourceHandle = window ? window->GetHandle() : nullptr;
    effect = kDragNone;
    target = nullptr;
    targetHandle = nullptr;
    cancelled = false;
    isObject = false;
    sourceObject = nullptr;
    dataObject = nullptr;
}

void VDragInfo::Update() {
    POINT position = {};
    ::GetCursorPos(&position);
    point = position;
    keyState = static_cast<unsigned int>(VApplication::GetKeyboardState());
}

VDragEventData::~VDragEventData() {
    if (ownsInfo)
        delete info;
}

// --- Which window is dragged ---

bool VWindow::SetDragMode(VDragMode mode) {
    fDragMode = mode;
    return true;
}

bool VWindow::WantsDragMessage(unsigned long) const {
    return true;
}

VWindow* VWindow::FindDragSource(VDragEventData& data, VDragInfo* info) {
    if (!info) {
        info = new VDragInfo;
        if (data.ownsInfo)
            delete data.info;
        data.info = info;
        data.ownsInfo = true;
    }
    data.result = kDragCancelled;
    for (VWindow* candidate = this; candidate; candidate = candidate->GetParent()) {
        if (!candidate->HasEventHandler(DragStartEvent)) {
            const VDragMode mode = candidate->GetDragMode();
            const bool isWanted = (mode == VDragMode::LeftButton && info->keyState & 1) ||
                                  (mode == VDragMode::RightButton && info->keyState & 2);
            return isWanted ? candidate : nullptr;
        }
        info->Update();
        info->source = candidate;
        data.point = info->point;
        const Guard lives(*candidate);
        candidate->CallEventHandler(DragStartEvent, candidate, &data);
        if (!lives || data.result != kDragAskParent)
            return lives && data.result == kDragStart ? candidate : nullptr;
    }
    return nullptr;
}

bool DragFrom(VWindow& window, unsigned long button, long item) {
    VDragInfo info;
    VDragEventData data;
    data.info = &info;
    info.Initialize(&window);
    info.item = item;
    VWindow* source = window.FindDragSource(data, &info);
    if (!source)
        return false;
    const VEventGenerator::Guard lives(*source);
    ::UpdateWindow(window.GetHandle());
    return lives && source->StartDrag(data, button, nullptr, false, true);
}

bool VWindow::StartDrag(VDragEventData& data, unsigned long button, VDragInfo* info,
                        bool notifySource, bool notifyTarget) {
    return DoStartDrag(data, button, info, notifySource, notifyTarget);
}

bool VWindow::StartDrag(unsigned long button, VDragInfo* info, bool notifySource,
                        bool notifyTarget) {
    VDragEventData data;
    return DoStartDrag(data, button, info, notifySource, notifyTarget);
}

bool VWindow::StartFakeDrag(VWindow* target, VDragEventData& data, unsigned long button,
                            VDragInfo* info, bool notifySource, bool notifyTarget) {
    return DoStartFakeDrag(target, data, button, info, notifySource, notifyTarget);
}

bool VWindow::StartFakeDrag(VWindow* target, unsigned long button, VDragInfo* info,
                            bool notifySource, bool notifyTarget) {
    VDragEventData data;
    return DoStartFakeDrag(target, data, button, info, notifySource, notifyTarget);
}

bool VWindow::InDragScrollInset(const VPoint& point, bool screen) const {
    VPoint place = point;
    if (!screen)
        MapWindowPoint(this, nullptr, place);
    const VRect window = GetRectangle(true);
    constexpr int kInset = 11;
    const int width = window.width + 1, height = window.height + 1;
    const int insetX = width < kInset ? width / 4 : kInset;
    const int insetY = height < kInset ? height / 4 : kInset;
    auto lies = [&](int x, int y) {
        return place.x >= window.x + x && place.x < window.x + width - x &&
               place.y >= window.y + y && place.y < window.y + height - y;
    };
    return lies(0, 0) && !lies(insetX, insetY);
}

// --- While it is dragged ---

void ToggleScreenOutline(const VRect& outline) {
    const HDC screen = ::CreateDC("DISPLAY", nullptr, nullptr, nullptr);
    const RECT rect = outline.GetRECT();
    ::DrawFocusRect(screen, &rect);
    ::DeleteDC(screen);
}

namespace {

constexpr DWORD kScrollInterval = 50;

// The drag state that a record has for the time of one drag.
class UsedInfo {
public:
    UsedInfo(VDragEventData& data, VDragInfo* given, VWindow* source) : fData(data) {
        if (given && !data.info)
            data.info = given;
        if (!given && !data.info) {
            fOwn.emplace();
            fOwn->Initialize(source);
            data.info = &*fOwn;
        }
        fUsed = given ? given : data.info;
    }
    ~UsedInfo() {
        if (fData.ownsInfo)
            delete fData.info;
        if (fData.ownsInfo || fOwn)
            fData.info = nullptr;
        fData.ownsInfo = false;
    }
    VDragInfo* operator->() const { return fUsed; }
    VDragInfo& operator*() const { return *fUsed; }

private:
    VDragEventData& fData;
    std::optional<VDragInfo> fOwn;
    VDragInfo* fUsed;
};

// The nearest window with an object, from the innermost one outwards.
VWindow* FindTarget(HWND handle) {
    VWindow* object = VWindow::FindWindow(handle);
    while (!object && handle && ::GetWindowLong(handle, GWL_STYLE) & WS_CHILD) {
        handle = ::GetParent(handle);
        object = VWindow::FindWindow(handle);
    }
    return object;
}

class Drag {
public:
    Drag(VWindow& source, VDragEventData& data, VDragInfo& info, unsigned long buttons,
         bool notifySource, bool notifyTarget);
    void Run();

private:
    // Fires an event on the target and its mirror on the source, as far as they are to be told.
    void Tell(VEventID event);
    void AskTarget(VEventID event);
    void TakeEffect(unsigned int before);
    void Track();
    void ShowEffect();
    bool TakeMessage();
    void Handle(const VMessage& message);
    void Cancel();
    void Finish();

    VWindow& fSource;
    const VEventGenerator::Guard fLives;
    VDragEventData& fData;
    VDragInfo& fInfo;
    const bool fNotifySource;
    const bool fNotifyTarget;
    const bool fHasOutline;
    const UINT fEndMessage;
    const DragCursors fCursors;
    const VRect fSourcePlace;
    Outline fOutline;
    bool fMayScroll = false;
    DWORD fLastTime = ::GetTickCount();
    DWORD fNextScroll = 0;
    bool fIsInput = true;
    long fCode = 0;  // a result of DragContinueEvent
};

Drag::Drag(VWindow& source, VDragEventData& data, VDragInfo& info, unsigned long buttons,
           bool notifySource, bool notifyTarget)
    : fSource(source), fLives(source), fData(data), fInfo(info), fNotifySource(notifySource),
      fNotifyTarget(notifyTarget), fHasOutline(source.GetDragMode() == VDragMode::LeftButton ||
                                               source.GetDragMode() == VDragMode::RightButton),
      fEndMessage(buttons & 1    ? WM_LBUTTONUP
                  : buttons & 16 ? WM_MBUTTONUP
                  : buttons & 2  ? WM_RBUTTONUP
                                 : WM_LBUTTONUP),
      fSourcePlace(source.GetRectangle()) {
    info.Update();
    info.effect = kDragNone;
    info.target = nullptr;
    info.targetHandle = nullptr;
    info.source = &source;
    info.sourceHandle = source.GetHandle();
    info.PrepareImageList();
    if (!info.dragImage) {
        info.dragImage = &data.image;
        info.ownsDragImage = false;
    }
    data.dragSource = &source;
    data.startPoint = data.point = info.point;
    data.effect = kDragNone;
    data.targetEffects = data.sourceEffects;
    data.buttons = static_cast<unsigned int>(buttons);
}

void Drag::Tell(VEventID event) {
    if (VWindow* target = fNotifyTarget ? FindTarget(fInfo.targetHandle) : nullptr)
        target->CallEventHandler(event, target, &fData);
    if (fNotifySource && fLives)
        fSource.CallEventHandler(event, &fSource, &fData);
}

// Handlers may choose another effect in either record.
void Drag::TakeEffect(unsigned int before) {
    const unsigned int chosen = fInfo.effect != before ? fInfo.effect : fData.effect;
    fInfo.effect = fData.effect = chosen;
}

void Drag::AskTarget(VEventID event) {
    const unsigned int allowed = fData.sourceEffects & fData.targetEffects;
    constexpr unsigned int kShift = 4, kControl = 8;
    const bool shift = fInfo.keyState & kShift, control = fInfo.keyState & kControl;
    const unsigned int wanted = shift && control && allowed & kDragLink ? kDragLink
                                : control && allowed & kDragCopy        ? kDragCopy
                                                                        : allowed & kDragMove;
    fInfo.effect = fData.effect = wanted;
    fInfo.target = FindTarget(fInfo.targetHandle);
    if (fNotifyTarget && fInfo.target &&
        fInfo.target->CallEventHandler(event, fInfo.target, &fData))
        TakeEffect(wanted);
    else
        fInfo.effect = fData.effect = kDragNone;
    if (fNotifySource && fLives) {
        const unsigned int before = fInfo.effect;
        fSource.CallEventHandler(event, &fSource, &fData);
        TakeEffect(before);
    }
}

void Drag::Track() {
    fInfo.Update();
    fData.point = fInfo.point;
    const HWND under = ::WindowFromPoint(fInfo.point.GetPOINT());
    const bool isNew = under != fInfo.targetHandle;
    if (isNew) {
        if (::IsWindow(fInfo.targetHandle))
            Tell(DragLeaveEvent);
        fInfo.targetHandle = under;
        fInfo.target = nullptr;
        fInfo.effect = fData.effect = kDragNone;
        fData.targetEffects = fData.sourceEffects;
        fNextScroll = fLastTime + kScrollInterval;
    }
    if (under)
        AskTarget(isNew ? DragEnterEvent : DragOverEvent);
    const VWindow* target = FindTarget(fInfo.targetHandle);
    fMayScroll = target && target->InDragScrollInset(fInfo.point, true);
}

void Drag::ShowEffect() {
    const unsigned int before = fData.effect = fInfo.effect;
    fData.result = kDragUseDefaultCursors;
    if (!fSource.CallEventHandler(DragFeedbackEvent, &fSource, &fData))
        fData.result = kDragUseDefaultCursors;
    TakeEffect(before);
    if (fHasOutline)
        fOutline.Show(VRect(fInfo.point.x, fInfo.point.y, fSourcePlace.width, fSourcePlace.height));
    if (fData.result == kDragUseDefaultCursors)
        fCursors.Show(fInfo.effect);
}

void Drag::Cancel() {
    fCode = kDragCancelled;
    fData.cancelled = fInfo.cancelled = true;
}

void Drag::Handle(const VMessage& message) {
    if (message.message == fEndMessage)
        fCode = fInfo.effect || fHasOutline ? kDragDropped : kDragCancelled;
    else if (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE)
        Cancel();
}

// Waits for a message and handles it; false for the one that ends the program.
bool Drag::TakeMessage() {
    VMessage message;
    bool dispatch;
    if (VCurrentThread::FetchMessage(message, true, true, nullptr, 0, 0, true, &dispatch) == 0) {
        VCurrentThread::PostQuitMessage(static_cast<int>(message.wParam));
        return false;
    }
    fLastTime = message.time;
    if (fMayScroll && static_cast<int32_t>(message.time - fNextScroll) >= 0) {
        Tell(DragScrollEvent);
        fNextScroll = message.time + kScrollInterval;
    }
    fIsInput = IsInput(message.message);
    if (fIsInput)
        Handle(message);
    else if (dispatch)
        VCurrentThread::DispatchMessage(message);
    return true;
}

void Drag::Run() {
    ForgetPress();
    const HWND formerCapture = ::GetCapture();
    fSource.SetCapture();
    const UINT_PTR timer = ::SetTimer(nullptr, 0, kScrollInterval, nullptr);
    bool goesOn = true;
    while (goesOn && fLives && fCode == 0) {
        fData.cancelled = fInfo.cancelled = false;
        if (fIsInput)
            Track();
        if (fIsInput && fLives)
            ShowEffect();
        goesOn = fLives && TakeMessage();
        if (!goesOn || !fLives)
            break;
        if (!fSource.GetCapture())
            Cancel();
        fInfo.Update();
        fData.point = fInfo.point;
        if (fIsInput || fCode) {
            fData.result = fCode;
            fSource.CallEventHandler(DragContinueEvent, &fSource, &fData);
            fCode = fData.result;
        }
    }
    ::KillTimer(nullptr, timer);
    if (formerCapture)
        ::SetCapture(formerCapture);
    else
        ::ReleaseCapture();
    if (goesOn && fLives)
        Finish();
}

void Drag::Finish() {
    fOutline.Hide();
    if (fInfo.dragImage)
        fInfo.dragImage->DragLeave(nullptr);
    if (fInfo.dragImage != &fData.image && fData.image.GetHandle())
        fData.image.DragLeave(nullptr);
    if (::IsWindow(fInfo.targetHandle) && fCode == kDragDropped)
        Tell(DragDropEvent);
    else if (::IsWindow(fInfo.targetHandle) && fCode == kDragCancelled)
        Tell(DragLeaveEvent);
    if (fLives)
        fSource.CallEventHandler(DragEndEvent, &fSource, &fData);
}

}  // namespace

bool VWindow::DoStartDrag(VDragEventData& data, unsigned long button, VDragInfo* info,
                          bool notifySource, bool notifyTarget) {
    const UsedInfo used(data, info, this);
    Drag(*this, data, *used, button, notifySource, notifyTarget).Run();
    return true;
}

bool VWindow::DoStartFakeDrag(VWindow* target, VDragEventData& data, unsigned long, VDragInfo* info,
                              bool notifySource, bool notifyTarget) {
    if (!target) {
        VError::SetLastError(VError::kInvalidTargetWindow);
        return false;
    }
    const UsedInfo used(data, info, this);
    used->effect = kDragNone;
    used->target = target;
    used->targetHandle = target->GetHandle();
    used->source = this;
    used->sourceHandle = fHandle;
    data.result = kDragCancelled;
    if (!CallEventHandler(DragStartEvent, this, &data) || data.result != kDragStart) {
        VError::SetLastError(VError::kDragNotStarted);
        return false;
    }
    const Guard self(*this);
    const Guard targetLives(*target);
    for (VEventID event : {DragEnterEvent, DragOverEvent, DragDropEvent}) {
        if (notifyTarget && targetLives)
            target->CallEventHandler(event, target, &data);
        if (notifySource && self)
            CallEventHandler(event, target, &data);
    }
    if (self)
        CallEventHandler(DragEndEvent, this, &data);
    return true;
}
