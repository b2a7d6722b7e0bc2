#include "kernel/objects.h"

using namespace platform;

namespace {

class Event final : public Named {
public:
    static constexpr Kind kKind = Kind::Event;

    Event(bool manualReset, bool signalled)
        : Named(kKind), fManualReset(manualReset), fSignalled(signalled) {}

    bool Admits(const Thread&) override { return fSignalled; }
    DWORD Take(Thread&) override {
        fSignalled = fManualReset;
        return WAIT_OBJECT_0;
    }

    void Set() {
        std::lock_guard lock(waitLock);
        fSignalled = true;
        Admit();
    }
    void Reset() {
        std::lock_guard lock(waitLock);
        fSignalled = false;
    }
    void Pulse() {
        std::lock_guard lock(waitLock);
        fSignalled = true;
        Admit();
        fSignalled = false;
    }

private:
    const bool fManualReset;
    bool fSignalled;
};

BOOL Call(HANDLE handle, void (Event::*function)()) {
    Ref<Event> event = FromHandle<Event>(handle);
    if (!event)
        return FALSE;
    (event.Get()->*function)();
    return TRUE;
}

}  // namespace

HANDLE CreateEvent(SECURITY_ATTRIBUTES*, BOOL manualReset, BOOL signalled, const char* name) {
    return CreateNamed(Kind::Event, name, [&] { return new Event(manualReset, signalled); });
}

HANDLE OpenEvent(DWORD, BOOL, const char* name) {
    return OpenNamed(Kind::Event, name);
}

BOOL SetEvent(HANDLE event) {
    return Call(event, &Event::Set);
}

BOOL ResetEvent(HANDLE event) {
    return Call(event, &Event::Reset);
}

BOOL PulseEvent(HANDLE event) {
    return Call(event, &Event::Pulse);
}
