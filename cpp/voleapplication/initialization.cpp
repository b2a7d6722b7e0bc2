#include <utility>

#include "ole2.h"
#include "oleobject.h"
#include "vmessagebox.h"
#include "vole/creation.h"
#include "voleapplication.h"
#include "vperthread.h"

using platform::Held;

static constexpr WORD kOldestVersion = 23;

static const char* StartOle() {
    if (HIWORD(::OleBuildVersion()) < kOldestVersion)
        return "You have an old version of the OLE2 DLL.\nApplication initialization aborted.";
    return FAILED(::OleInitialize(nullptr)) ? "OLE2 Initialization failed." : nullptr;
}

bool VOleInitialize() {
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (!thread)
        return false;
    const char* problem = thread->oleInitializations ? nullptr : StartOle();
    if (problem) {
        VMessageBox::Message(nullptr, VMessageBoxLevel::Information, VMessageBoxButton::OK,
                             "OLE2 Initialization", problem);
        return false;
    }
    ++thread->oleInitializations;
    return true;
}

void VOleUnInitialize() {
    VClassPerThreadData* thread = VGetClassPerThreadData(false);
    if (!thread || !thread->oleInitializations || --thread->oleInitializations)
        return;
    VOleUnlockAllServers();
    ::OleFlushClipboard();
    ::CoFreeUnusedLibraries();
    ::OleUninitialize();
}

// --- Locked servers ---

namespace {

// An object keeps a server running as long as there is one, and a lock also without.
struct LockedServer : vllist_node {
    LockedServer(REFCLSID id, Held<IClassFactory> itsFactory, Held<IUnknown> itsObject)
        : clsid(id), factory(std::move(itsFactory)), object(std::move(itsObject)) {
        ::OleRun(object.Get());
        ::OleLockRunning(object.Get(), TRUE, TRUE);
        factory->LockServer(TRUE);
    }
    ~LockedServer() {
        ::OleLockRunning(object.Get(), FALSE, TRUE);
        object.Clear();
        factory->LockServer(FALSE);
    }

    const CLSID clsid;
    const Held<IClassFactory> factory;
    Held<IUnknown> object;
    unsigned int locks = 1;
};

// Null when the calling thread hasn't locked the server.
LockedServer* FindLockedServer(const VString& name) {
    const VClassPerThreadData* thread = VGetClassPerThreadData(false);
    CLSID clsid;
    if (!thread || !VOleFindClass(name, clsid))
        return nullptr;
    vllist_node* node = thread->lockedServers.head;
    while (node && !(static_cast<LockedServer*>(node)->clsid == clsid))
        node = node->next;
    return static_cast<LockedServer*>(node);
}

// Other programs may call meanwhile, and find it gone.
void Release(LockedServer* server) {
    VLListDelete(&VGetClassPerThreadData(false)->lockedServers, server);
    delete server;
}

}  // namespace

bool VOleLockServer(const VString& name) {
    if (LockedServer* server = FindLockedServer(name))
        return ++server->locks;
    VClassPerThreadData* thread = VGetClassPerThreadData(false);
    CLSID clsid;
    Held<IClassFactory> factory;
    Held<IUnknown> object;
    if (!thread || !thread->oleInitializations || !VOleFindClass(name, clsid) ||
        FAILED(::CoGetClassObject(clsid, CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER, nullptr,
                                  IID_IClassFactory, factory.ReceiveAny())) ||
        FAILED(factory->CreateInstance(nullptr, IID_IUnknown, object.ReceiveAny())))
        return false;
    VLListSuffix(&thread->lockedServers, new LockedServer(clsid, factory, object));
    return true;
}

bool VOleUnlockServer(const VString& name) {
    LockedServer* server = FindLockedServer(name);
    if (!server)
        return false;
    if (!--server->locks)
        Release(server);
    return true;
}

bool VOleUnlockAllServers() {
    const VClassPerThreadData* thread = VGetClassPerThreadData(false);
    while (thread && thread->lockedServers.head)
        Release(static_cast<LockedServer*>(thread->lockedServers.head));
    return true;
}
