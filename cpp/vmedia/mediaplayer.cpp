#include <atomic>
#include <strings.h>

#include "mmsystem.h"
#include "vapplication/system.h"
#include "vdebug.h"
#include "vmedia.h"
#include "vmessage.h"
#include "vmodule.h"
#include "winuser.h"

namespace {

// The messages of the player's window, beside those of the drivers.
enum PlayerMessage : UINT {
    kGetPosition = 1126,
    kEject = 1131,
    kSetZoom,
    kGetZoom,
    kSetVolume,
    kGetVolume,
    kSetSpeed,
    kGetSpeed,
    kSetRepeat,
    kGetRepeat,
    kPlayTo = 1147,
    kNew = 1158,
    kCanPlay = 1168,
    kCanRecord = 1170,
    kCanSave,
    kCanEject,
    kSetOwner = 1176,
    kOpen,
};

// What it reports to its owner.
enum PlayerReport : UINT {
    kNotifyMode = 1224,
    kNotifyPosition,
    kNotifySize,
    kNotifyMedia,
    kNotifyError = 1229,
};

constexpr long kAskPerson = -1;  // in the place of a file's name

// Whether the machine has what such a file needs.
bool HasDeviceFor(const VFilePath& path) {
    const VString extension = path.GetExtension();
    if (!strcasecmp(extension.GetAnsiText(), ".wav"))
        return ::waveOutGetNumDevs();
    return strcasecmp(extension.GetAnsiText(), ".mid") || ::midiOutGetNumDevs();
}

long ToParameter(const VFilePath& path) {
    return reinterpret_cast<long>(path.GetAnsiText());
}

}  // namespace

VMediaPlayer::~VMediaPlayer() {
    Destroy();
}

// --- Its window ---

const char* VMediaPlayer::InitializeClass() {
    static std::atomic<bool> isRegistered = false;
    if (!System::PlaysVideo())
        return nullptr;
    if (!isRegistered.exchange(true)) {
        VModule video;
        if (video.Load("MSVFW32"))
            if (const FARPROC registerClass = video.FindProcedure("MCIWndRegisterClass"))
                registerClass();
    }
    return "MCIWndClass";
}

VStyle VMediaPlayer::GetDefaultStyle() const {
    // The player keeps its size, shows name, position and mode, and reports everything.
    constexpr VStyle kPlayerStyle = 0x1FF1;
    return WS_CHILD | WS_VISIBLE | kPlayerStyle;
}

VStyle VMediaPlayer::GetDefaultExtendedStyle() const {
    return 0;
}

// The window reports to its owner, which is its parent unless it is told otherwise.
bool VMediaPlayer::MakeWindow(VWindow* parent, unsigned int id, const char* className,
                              const char* text, const VRect& rectangle, VStyle style,
                              VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isMade =
        VControl::MakeWindow(parent, id, className, text, rectangle, style, extendedStyle, data);
    if (isMade && self)
        SendMessage(kSetOwner, reinterpret_cast<unsigned long>(GetHandle()));
    return isMade;
}

bool VMediaPlayer::Destroy() {
    if (!GetValid()) {
        VError::SetLastError(VError::kNoWindow);
        return false;
    }
    const HWND window = GetHandle();
    const Guard self(*this);
    ::SendMessage(window, WM_CLOSE, 0, 0);
    if (self && ::IsWindow(window) && GetHandle() == window)
        DetachFromWindow();
    return true;
}

bool VMediaPlayer::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!GetHandle())
        return false;
    const long position = GetPosition(), speed = GetSpeed(), volume = GetVolume(), zoom = GetZoom();
    const bool repeats = GetRepeat();
    const Guard self(*this);
    const bool isCloned = VControl::CloneWindow(style, extendedStyle, data);
    if (isCloned && self) {
        SetPosition(position);
        SetRepeat(repeats);
        SetSpeed(speed);
        SetVolume(volume);
        SetZoom(zoom);
    }
    return isCloned;
}

bool VMediaPlayer::ProcessMessage(const VMessage& message, long& result) {
    VMediaNotifyEventData data;
    data.value = message.lParam;
    VEventID event;
    switch (message.message) {
    case kNotifyMode: event = MediaNotifyModeEvent; break;
    case kNotifyPosition: event = MediaNotifyPosEvent; break;
    case kNotifyError: event = MediaNotifyErrorEvent; break;
    case kNotifySize:
        event = MediaNotifySizeEvent;
        data.value = 0;
        break;
    case kNotifyMedia:
        event = MediaNotifyMediaEvent;
        data.media = reinterpret_cast<const char*>(message.lParam);
        data.value = 0;
        break;
    default: return VControl::ProcessMessage(message, result);
    }
    CallEventHandler(event, this, &data);
    return true;
}

// --- Files ---

bool VMediaPlayer::Tell(unsigned int message, unsigned long wParam, long lParam) const {
    return GetValid() && !SendMessage(message, wParam, lParam);
}

bool VMediaPlayer::CloseUnlessPlayable(bool isOpen) {
    if (isOpen && !GetCanPlay()) {
        Close();
        return false;
    }
    return isOpen;
}

bool VMediaPlayer::Open() {
    return CloseUnlessPlayable(Tell(kOpen, 0, kAskPerson));
}

bool VMediaPlayer::Open(const VFilePath& path, bool newFile) {
    return HasDeviceFor(path) && CloseUnlessPlayable(Tell(kOpen, newFile, ToParameter(path)));
}

bool VMediaPlayer::New(const VFilePath& path) {
    return HasDeviceFor(path) && CloseUnlessPlayable(Tell(kNew, 0, ToParameter(path)));
}

bool VMediaPlayer::Close() {
    SendMessage(MCI_CLOSE);
    return true;
}

bool VMediaPlayer::Save() {
    return Tell(MCI_SAVE, 0, kAskPerson);
}

bool VMediaPlayer::Save(const VFilePath& path) {
    return Tell(MCI_SAVE, 0,
                System::SavesUnicodePaths() ? reinterpret_cast<long>(path.GetUnicodeText())
                                            : ToParameter(path));
}

// --- Playing ---

bool VMediaPlayer::GetCanEject() const {
    return SendMessage(kCanEject);
}

bool VMediaPlayer::GetCanRecord() const {
    return SendMessage(kCanRecord);
}

bool VMediaPlayer::GetCanSave() const {
    return SendMessage(kCanSave);
}

bool VMediaPlayer::GetCanPlay() const {
    return SendMessage(kCanPlay);
}

bool VMediaPlayer::Play(long from, long to) {
    SetPosition(from);
    return to == kToEnd ? Tell(MCI_PLAY) : Tell(kPlayTo, 0, to);
}

bool VMediaPlayer::Stop() {
    return Tell(MCI_STOP);
}

bool VMediaPlayer::Pause() {
    return Tell(MCI_PAUSE);
}

bool VMediaPlayer::Resume() {
    return Tell(MCI_RESUME);
}

bool VMediaPlayer::Record() {
    return Tell(MCI_RECORD);
}

bool VMediaPlayer::Eject() {
    return Tell(kEject);
}

bool VMediaPlayer::Step(long frames) {
    return Tell(MCI_STEP, 0, frames);
}

long VMediaPlayer::GetPosition() const {
    return SendMessage(kGetPosition);
}

bool VMediaPlayer::SetPosition(long position) {
    return Tell(MCI_SEEK, 0, position);
}

bool VMediaPlayer::GetRepeat() const {
    return SendMessage(kGetRepeat);
}

bool VMediaPlayer::SetRepeat(bool repeat) {
    SendMessage(kSetRepeat, 0, repeat);
    return true;
}

long VMediaPlayer::GetSpeed() const {
    return SendMessage(kGetSpeed);
}

bool VMediaPlayer::SetSpeed(long speed) {
    return Tell(kSetSpeed, 0, speed);
}

long VMediaPlayer::GetVolume() const {
    return SendMessage(kGetVolume);
}

bool VMediaPlayer::SetVolume(long volume) {
    return Tell(kSetVolume, 0, volume);
}

long VMediaPlayer::GetZoom() const {
    return SendMessage(kGetZoom);
}

bool VMediaPlayer::SetZoom(long zoom) {
    return Tell(kSetZoom, 0, zoom);
}
