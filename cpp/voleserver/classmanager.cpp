/*
 * Runs the server side of COM: which classes can be made, the factories that make them, and when
 * the server may go. Static list entries pair a class ID with a creating function; the manager
 * wraps that function in a factory, on request or when registering with COM. The manager and its
 * factories share one VOleServerUsers with the counts of objects, locks and factories. A factory
 * can outlive the manager, so the pointer to it there becomes null when it goes.
 */
#include "vole/interfacebases.h"
#include "voleserver.h"
#include "voleserver/joining.h"
#include "voleserver/users.h"

using platform::Held;

static constinit VOleServerObjectListEntry* entries = nullptr;

VOleServerObjectListEntry::VOleServerObjectListEntry(Creator create, const VGUID& classID)
    : createFunction(create), clsid(classID) {
    VOleJoin(entries, this);
}

VOleServerObjectListEntry::~VOleServerObjectListEntry() {
    VOleLeave(entries, this);
}

// --- Factories ---

class VOleClassManager_IClassFac final : public VIClassFactory2 {
public:
    VOleClassManager_IClassFac(std::shared_ptr<VOleServerUsers> users,
                               VOleServerObjectListEntry::Creator create)
        : fUsers(std::move(users)), fCreate(create) {
        // Counted so that CanUnloadNow keeps the library loaded while a client still holds a
        // factory.
        ++fUsers->factories;
    }

    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** result) override;
    HRESULT LockServer(BOOL lock) override;

private:
    ~VOleClassManager_IClassFac() override { --fUsers->factories; }

    const std::shared_ptr<VOleServerUsers> fUsers;
    const VOleServerObjectListEntry::Creator fCreate;
};

HRESULT VOleClassManager_IClassFac::CreateInstance(IUnknown* outer, REFIID iid, void** result) {
    *result = nullptr;
    // COM demands this of aggregation: the outer object needs the inner one's own IUnknown to
    // control its life.
    if (outer && iid != IID_IUnknown)
        return CLASS_E_NOAGGREGATION;
    VOleServerObject* const object = fCreate(outer);
    if (!object)
        return E_OUTOFMEMORY;
    if (outer)
        object->SetUnkOuter(outer);
    // No reference has been given out yet, so the object is deleted directly. Any failure to
    // create is reported as lack of memory.
    if (!object->Create(fUsers->manager)) {
        delete object;
        return E_OUTOFMEMORY;
    }
    Held<IUnknown> unknown(object->GetIUnknown(false));
    // Alone, the client gets the interface it asked for with a reference from QueryInterface; an
    // aggregated part hands over the reference held here.
    if (!outer)
        return unknown->QueryInterface(iid, result);
    // Handlers can't replace what the outer object holds its part by.
    *result = unknown.Detach();
    return S_OK;
}

HRESULT VOleClassManager_IClassFac::LockServer(BOOL lock) {
    if (lock) {
        ++fUsers->locks;
    } else if (fUsers->locks) {
        // An unlock without a lock is ignored, so the count can't fall below zero. Letting the
        // last lock go may end the program.
        --fUsers->locks;
        if (VOleClassManager* const manager = fUsers->manager)
            manager->CheckUnloadExe();
    }
    return S_OK;
}

// --- The manager ---

VOleClassManager::VOleClassManager(bool isExe)
    : fIsExe(isExe), fUsers(new VOleServerUsers{.manager = this}) {}

VOleClassManager::~VOleClassManager() {
    // Cleared first, so that a factory still in use finds no manager to call while this one is
    // being destroyed.
    fUsers->manager = nullptr;
    RevokeClassObjects();
}

unsigned int VOleClassManager::RegisterServer(VApplication* application) {
    UnregisterServer(application);  // what an older version has left
    // Objects come first, as the families add to the class keys written here. Both results are
    // fetched before they are combined, so a failure of one doesn't skip the other. 0 means
    // success, 1 failure.
    const bool hasObjects = VOleServerObject::Register(application);
    const bool hasFamilies = VOleInterfaceFamily::Register(application);
    return hasObjects && hasFamilies ? 0 : 1;
}

unsigned int VOleClassManager::UnregisterServer(VApplication* application) {
    // The reverse order of registering: the families take out their entries before the class keys
    // go.
    const bool hadFamilies = VOleInterfaceFamily::Unregister(application);
    const bool hadObjects = VOleServerObject::Unregister(application);
    return hadFamilies && hadObjects ? 0 : 1;
}

unsigned int VOleClassManager::GetClassObject(const GUID& classID, const GUID& id, void** object) {
    *object = nullptr;
    // New entries join at the front, so of two with the same class ID the later one answers.
    for (const VOleServerObjectListEntry* entry = entries; entry; entry = entry->next)
        if (entry->clsid == classID)
            return Held(new VOleClassManager_IClassFac(fUsers, entry->createFunction))
                ->QueryInterface(id, object);
    return E_FAIL;
}

unsigned int VOleClassManager::CanUnloadNow() {
    return fUsers->objects || fUsers->locks || fUsers->factories ? S_FALSE : S_OK;
}

bool VOleClassManager::CheckUnloadExe() {
    // Factories aren't counted here, unlike in CanUnloadNow: COM holds the registered ones until
    // they are revoked, and they would keep the program running forever.
    if (!fIsExe || fUserMode || fUsers->objects || fUsers->locks)
        return false;
    // Revoked before quitting, so that no new client gets a factory of a program that is about to
    // end.
    RevokeClassObjects();
    if (VApplication* const application = VApplication::GetApplicationObject())
        application->Quit(0);
    return true;
}

void VOleClassManager::IncrementObjectCount() {
    ++fUsers->objects;
}

void VOleClassManager::DecrementObjectCount() {
    // Just counts; whether the program may end is up to a separate call of CheckUnloadExe.
    --fUsers->objects;
}

bool VOleClassManager::RegisterClassObjects() {
    bool isDone = true;
    const HMODULE program = VApplication::GetExecutableModule().GetHandle();
    for (const VOleServerObjectListEntry* entry = entries; entry; entry = entry->next) {
        if (!VOleIsFor(program, entry))
            continue;
        // COM takes a reference of its own when registering, so this one can go at the end of the
        // round.
        const Held factory(new VOleClassManager_IClassFac(fUsers, entry->createFunction));
        DWORD cookie;
        if (SUCCEEDED(::CoRegisterClassObject(entry->clsid, factory.Get(), CLSCTX_LOCAL_SERVER,
                                              REGCLS_MULTIPLEUSE, &cookie)))
            fCookies.push_back(cookie);
        else
            isDone = false;
    }
    // One class that can't be registered doesn't stop the others; it has no cookie and makes the
    // answer false.
    return isDone;
}

bool VOleClassManager::RevokeClassObjects() {
    // The list is emptied before the first call, so a nested or second call revokes nothing twice.
    for (const uint32_t cookie : std::exchange(fCookies, {}))
        ::CoRevokeClassObject(cookie);
    return true;
}
