/*
 * Drives the system's animation control: calls become ACM messages or changes of style bits, and
 * its notifications become events. Both forms of Open note their source and set two flags, of
 * which one at most is true. CloneWindow relies on these to load the clip again into the new
 * window. They are set before the message is sent, so they tell what was last asked for, even if
 * it failed to load, and Close leaves them alone.
 */
#include "vanimation.h"

#include "commctrl.h"
#include "vapplication.h"

VAnimation::~VAnimation() {
    if (GetHandle()) {
        Stop();
        Close();
    }
}

const char* VAnimation::InitializeClass() {
    // The common controls library has to register the class before a window can be created by its
    // name.
    InitializeCommonControls();
    return "SysAnimate32";
}

VStyle VAnimation::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | ACS_CENTER | ACS_TRANSPARENT;
}

bool VAnimation::Open(const VString& fileName) {
    fFileName = fileName;
    fIsFile = true;
    fIsResource = false;
    // An empty name is noted but not sent, and the result is false.
    return !fileName.GetEmpty() && SendMessage(ACM_OPEN, 0, fFileName.GetAnsiText());
}

bool VAnimation::Open(const VResourceID& resource) {
    fResource = resource;
    fIsFile = false;
    fIsResource = true;
    // Number 0 isn't sent. For a resource the message takes the module in wParam and the number in
    // place of the pointer to a name.
    const unsigned int number = resource.GetNumber();
    return number &&
           SendMessage(ACM_OPEN,
                       reinterpret_cast<WPARAM>(VApplication::GetExecutableModule().GetHandle()),
                       number);
}

bool VAnimation::Close() {
    // Without a name or a resource, ACM_OPEN closes the clip that is open.
    return SendMessage(ACM_OPEN);
}

bool VAnimation::Play(int repeat, int from, int to) {
    // The low word holds the first frame and the high word the last: 2 and 5 give 0x00050002. A
    // last frame of -1 becomes 0xFFFF, which means the end of the clip.
    return SendMessage(ACM_PLAY, repeat, static_cast<DWORD>(MAKELONG(from, to)));
}

bool VAnimation::Stop() {
    return SendMessage(ACM_STOP);
}

bool VAnimation::GetAutoPlay() const {
    return GetStyle() & ACS_AUTOPLAY;
}

bool VAnimation::SetAutoPlay(bool on) {
    return ChangeStyle(ACS_AUTOPLAY, on);
}

bool VAnimation::GetCentered() const {
    return GetStyle() & ACS_CENTER;
}

bool VAnimation::SetCentered(bool on) {
    return ChangeStyle(ACS_CENTER, on);
}

bool VAnimation::GetTransparent() const {
    return GetStyle() & ACS_TRANSPARENT;
}

bool VAnimation::SetTransparent(bool on) {
    return ChangeStyle(ACS_TRANSPARENT, on);
}

bool VAnimation::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const VEventID event = code == ACN_START  ? AnimationStartEvent
                           : code == ACN_STOP ? AnimationStopEvent
                                              : NullEvent;
    // A handler may destroy this object. The guard tells whether it is still there, so that the
    // base class isn't called on one that is gone.
    const Guard self(*this);
    if (event == NullEvent || !CallEventHandler(event, this))
        return self && VControl::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

bool VAnimation::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    const Guard self(*this);
    Stop();
    const bool isCloned = self && VControl::CloneWindow(style, extendedStyle, data);
    // The new window has no clip yet. Open assigns its parameter to the member, so it gets a copy
    // and not the member itself. Whether it succeeds doesn't alter the result.
    if (isCloned && self && fIsFile)
        Open(VString(fFileName));
    else if (isCloned && self && fIsResource)
        Open(VResourceID(fResource));
    return isCloned;
}
