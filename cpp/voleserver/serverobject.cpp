#include <algorithm>
#include <utility>

#include "objbase.h"
#include "voleserver.h"
#include "voleserver/users.h"

// What clients hold. It counts for the object itself, also when that is a part of another one.
class VOleServerObject::Unknown final : public IUnknown {
public:
    explicit Unknown(VOleServerObject& object) : fObject(object) {}

    HRESULT QueryInterface(REFIID iid, void** object) override;
    ULONG AddRef() override { return fObject.AddRef(); }
    ULONG Release() override { return fObject.Release(); }

private:
    // Where the interface is, without a reference; null when there is none.
    IUnknown* Find(REFIID iid);

    VOleServerObject& fObject;
};

HRESULT VOleServerObject::Unknown::QueryInterface(REFIID iid, void** object) {
    if (!object)
        return E_POINTER;
    IUnknown* const found = Find(iid);
    *object = found;
    if (!found)
        return E_NOINTERFACE;
    found->AddRef();
    return S_OK;
}

IUnknown* VOleServerObject::Unknown::Find(REFIID iid) {
    VQueryInterfaceEventData data;
    VOleWGUIDManager::GUIDToVGUID(iid, data.interfaceID);
    const bool isHandled = fObject.CallEventHandler(QueryInterfaceEvent, &fObject, &data);
    if (isHandled || data.interfacePointer)
        return static_cast<IUnknown*>(data.interfacePointer);
    if (iid == IID_IUnknown)
        return this;
    void* object;
    fObject.QueryInterfaceFamilies(data.interfaceID, &object);
    return static_cast<IUnknown*>(object);
}

// --- Server objects ---

VOleServerObject::VOleServerObject() : fUnknown(new Unknown(*this)) {}

VOleServerObject::~VOleServerObject() {
    if (!fUsers)
        return;
    --fUsers->objects;
    if (VOleClassManager* const manager = fUsers->manager)
        manager->CheckUnloadExe();
}

bool VOleServerObject::Create(VOleClassManager* manager) {
    // Clients that come and go while handlers run end neither the program nor the object.
    if (manager)
        manager->IncrementObjectCount();
    ++fReferences;
    VEventData data;
    data.result = true;
    CallEventHandler(CreateEvent, this, &data);
    --fReferences;

    if (!data.result || (manager && fUsers)) {
        if (manager)
            manager->DecrementObjectCount();
        return false;
    }
    if (fUsers)
        --fUsers->objects;
    fUsers = manager ? manager->fUsers : nullptr;
    return true;
}

bool VOleServerObject::Destroy() {
    CallEventHandler(DestroyEvent, this);
    return true;
}

VGUID VOleServerObject::OleClassID() {
    return fRegistryData ? fRegistryData->clsid : VGUID{};
}

IUnknown* VOleServerObject::GetIUnknown(bool addReference) {
    if (addReference)
        AddRef();
    return fUnknown.get();
}

unsigned long VOleServerObject::AddRef() {
    return ++fReferences;
}

unsigned long VOleServerObject::Release() {
    if (fReferences > 1)
        return --fReferences;
    // The last reference stays until the end, for handlers and destructors that take and release
    // interfaces. An interface that is kept keeps the object.
    Destroy();
    if (fReferences > 1)
        return --fReferences;
    delete this;
    return 0;
}

bool VOleServerObject::AddInterfaceFamily(VOleInterfaceFamily* family) {
    if (!family)
        return false;
    // Deleted ones have become null.
    std::erase_if(fFamilies, [](const auto& each) { return !each; });
    fFamilies.push_back(family);
    if (!family->fOwner)
        family->fOwner = this;
    return true;
}

bool VOleServerObject::QueryInterfaceFamilies(const VGUID& id, void** object) {
    const auto families = fFamilies;  // they may make and delete others while they are asked
    for (auto family = families.rbegin(); family != families.rend(); ++family)
        if (*family && (*family)->QueryInterface(id, object))
            return true;
    *object = nullptr;
    return false;
}

bool VOleServerObject::SetUnkOuter(const IUnknown* outer) {
    fOuter = const_cast<IUnknown*>(outer);
    return true;
}

// --- Interface families ---

VOleInterfaceFamily::VOleInterfaceFamily(VOleServerObject* owner) {
    if (owner)
        owner->AddInterfaceFamily(this);
}

IUnknown* VOleInterfaceFamily::GetDelegateUnknown() const {
    if (!fOwner)
        return nullptr;
    return fOwner->GetUnkOuter() ? fOwner->GetUnkOuter() : fOwner->GetIUnknown(false);
}

bool VOleInterfaceFamily::QueryInterface(const VGUID&, void** object) {
    *object = nullptr;
    return false;
}

bool VOleGenericInterfaceFamily::AddInterface(const VGUID& id, IUnknown* object) {
    const auto found = std::ranges::find(fInterfaces, id, &Entry::id);
    if (found == fInterfaces.end())
        fInterfaces.push_back({id, object});
    else
        found->object = object;
    return true;
}

bool VOleGenericInterfaceFamily::QueryInterface(const VGUID& id, void** object) {
    const auto found = std::ranges::find(fInterfaces, id, &Entry::id);
    *object = found == fInterfaces.end() ? nullptr : found->object.Get();
    return *object;
}
