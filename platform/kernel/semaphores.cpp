#include "kernel/objects.h"

using namespace platform;

namespace {

class Semaphore final : public Named {
public:
    static constexpr Kind kKind = Kind::Semaphore;

    Semaphore(LONG count, LONG maximum) : Named(kKind), fCount(count), fMaximum(maximum) {}

    bool Admits(const Thread&) override { return fCount > 0; }
    DWORD Take(Thread&) override {
        --fCount;
        return WAIT_OBJECT_0;
    }

    bool Add(LONG count, LONG* previous) {
        std::lock_guard lock(waitLock);
        if (count > fMaximum - fCount)
            return false;
        if (previous)
            *previous = fCount;
        fCount += count;
        Admit();
        return true;
    }

private:
    LONG fCount;
    const LONG fMaximum;
};

}  // namespace

HANDLE CreateSemaphore(SECURITY_ATTRIBUTES*, LONG initial, LONG maximum, const char* name) {
    if (initial < 0 || maximum <= 0 || initial > maximum)
        return Fail<HANDLE>(ERROR_INVALID_PARAMETER);
    return CreateNamed(Kind::Semaphore, name, [&] { return new Semaphore(initial, maximum); });
}

HANDLE OpenSemaphore(DWORD, BOOL, const char* name) {
    return OpenNamed(Kind::Semaphore, name);
}

BOOL ReleaseSemaphore(HANDLE handle, LONG count, LONG* previous) {
    Ref<Semaphore> semaphore = FromHandle<Semaphore>(handle);
    if (!semaphore)
        return FALSE;
    if (count <= 0)
        return Fail(ERROR_INVALID_PARAMETER);
    return semaphore->Add(count, previous) || Fail(ERROR_TOO_MANY_POSTS);
}
