#include "oleidl.h"
#include "oleobject.h"

using namespace platform;

HRESULT OleRun(IUnknown* object) {
    const auto runnable = Held<IRunnableObject>::From(object);
    return runnable ? runnable->Run(nullptr) : S_OK;
}

BOOL OleIsRunning(IOleObject* object) {
    const auto runnable = Held<IRunnableObject>::From(object);
    return runnable ? runnable->IsRunning() : TRUE;
}

HRESULT OleLockRunning(IUnknown* object, BOOL lock, BOOL lastUnlockCloses) {
    const auto runnable = Held<IRunnableObject>::From(object);
    return runnable ? runnable->LockRunning(lock, lastUnlockCloses) : S_OK;
}

HRESULT OleSetContainedObject(IUnknown* object, BOOL contained) {
    const auto runnable = Held<IRunnableObject>::From(object);
    return runnable ? runnable->SetContainedObject(contained) : S_OK;
}

HRESULT CoLockObjectExternal(IUnknown* object, BOOL lock, BOOL) {
    if (!object)
        return E_INVALIDARG;
    if (lock)
        object->AddRef();
    else
        object->Release();
    return S_OK;
}
