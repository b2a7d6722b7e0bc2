/*
 * Opens, holds and closes an automation object that is made by class name, taken from an
 * interface, or reached through a link to a file. The ways in all end in Open, which lets the
 * former object go, stores the new one with its helper, name and link state, and connects its
 * events; Destroy undoes this. Foreign code can run during most steps, so a Guard on the stack
 * tells whether this object still exists, and members are used after such a step only once it has
 * been asked.
 */
#include <utility>

#include "vguid.h"
#include "vole/creation.h"
#include "vole/events.h"
#include "vole/objects.h"
#include "voleapplication.h"
#include "voledispatch/invokehelper.h"
#include "voleprogrammable.h"

using platform::Held;

VOleProgrammableObject::VOleProgrammableObject() : fEvents(new VOleEventHandler) {
    VOleInitialize();
    VOleApplicationObject::OleApplicationInitialize();
}

VOleProgrammableObject::~VOleProgrammableObject() {
    // The object must be released while OLE is still initialized; the rest is undone in the
    // reverse order of the constructor.
    Destroy();
    VOleApplicationObject::OleApplicationUnInitialize();
    VOleUnInitialize();
}

// --- Opening ---

// While other programs are called, and while boxes are shown, handlers of the application run,
// which may delete the programmable object.

bool VOleProgrammableObject::Create() {
    return Create(VString(GetRegisteredClass()));
}

bool VOleProgrammableObject::Create(const VString& name) {
    const VString className = name;  // which may be that of the object before
    if (className.GetEmpty())
        return false;
    // Has to stand before Destroy, the first step here that can run foreign handlers.
    const Guard self(*this);
    Destroy();
    CLSID clsid, successor;
    if (!self || !VOleFindClass(className, clsid))
        return false;
    // A class may be set to be converted to a newer one, which is then created instead. The name
    // kept stays the one asked for. Without such a setting the call fails and clsid is unchanged.
    if (SUCCEEDED(::OleGetAutoConvert(clsid, &successor)))
        clsid = successor;
    VOleCreateData data;
    data.remoteHost = fRemoteHost;
    // Held in a local, so the new object is released on each way out, even when this one has been
    // deleted meanwhile.
    Held<IUnknown> object;
    if (FAILED(VOleCreateFromFactory(clsid, nullptr, CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER,
                                     IID_IUnknown, object.ReceiveAny(), nullptr, &data)))
        return false;
    ::OleRun(object.Get());
    return self && Open(object.Get(), className, clsid, false);
}

// The name of an object's class, if it tells it.
static VString FindClassName(IUnknown* object, CLSID& clsid) {
    VString name;
    // An object that doesn't tell its class gets CLSID_NULL and an empty name; one whose class has
    // no ProgID gets the text of its GUID.
    if (!VOleGetObjectClassID(object, clsid))
        clsid = CLSID_NULL;
    else if (!VOleWGUIDManager::GUIDToProgID(clsid, name))
        VOleWGUIDManager::GUIDToVString(clsid, name);
    return name;
}

bool VOleProgrammableObject::Create(IDispatch* object, bool takeOver) {
    if (!object)
        return false;
    // The hold comes before the Release, since the reference taken over may be the object's last.
    const Held<IUnknown> held(object);
    if (takeOver)
        object->Release();
    const Guard self(*this);
    CLSID clsid;
    const VString className = FindClassName(object, clsid);
    return self && Open(held.Get(), className, clsid, false);
}

bool VOleProgrammableObject::Create(IUnknown* object, bool takeOver) {
    // Asking for IDispatch adds a reference of its own, so the caller's can be released next and
    // the other Create gets false. When the object has no IDispatch, the caller keeps its
    // reference.
    const auto dispatch = Held<IDispatch>::From(object);
    if (!dispatch)
        return false;
    if (takeOver)
        object->Release();
    return Create(dispatch.Get(), false);
}

bool VOleProgrammableObject::CreateLink(const VString& displayName) {
    const VString name = displayName;
    if (name.GetEmpty())
        return false;
    const Guard self(*this);
    Destroy();
    VOleCreateData data;
    Held<IUnknown> object;
    if (FAILED(VOleCreateLinkToFile(name, IID_IUnknown, object.ReceiveAny(), nullptr, &data)))
        return false;
    ::OleRun(object.Get());
    CLSID clsid;
    const VString className = FindClassName(object.Get(), clsid);
    if (const auto link = Held<IOleLink>::From(object.Get())) {
        // Connects to the source if that is running already, but doesn't start it.
        link->BindIfRunning();
        // A new link follows its source, so the setting needs a call just when hot links are off.
        if (self && !fIsHot)
            VOleSetFollowsSource(object.Get(), false);
    }
    return self && Open(object.Get(), className, clsid, true);
}

bool VOleProgrammableObject::Open(IUnknown* object, const VString& className, const GUID& classID,
                                  bool isLink) {
    const Guard self(*this);
    // The helper and the event interfaces are worked out into locals first, as both calls reach
    // into the object and this one may be gone afterwards.
    const auto helper = VOleDriveObject(object, classID);
    const std::vector<IID> events = VOleGetEventInterfaces(object, classID);
    if (self)
        Destroy();
    // Asked a second time, because Destroy releases the former object and may run handlers as
    // well.
    if (!self)
        return false;
    fHelper = helper;
    fObject = object;
    fClassName = className;
    fIsLinked = isLink;
    fEvents->Connect(object, events);
    // Connecting can run handlers, too, so success means that this object has survived it.
    return static_cast<bool>(self);
}

void VOleProgrammableObject::Destroy() {
    if (!fObject)
        return;
    // Clearing fObject first makes a nested Destroy return at once. The local keeps the object
    // alive until the helper and the events have let go of it.
    VOlePointer<IUnknown> object = std::exchange(fObject, nullptr);
    fHelper.reset();
    fClassName = VString();
    fIsLinked = false;
    fEvents->Disconnect();
    // Released after the last use of a member, as this may run foreign code, and before the
    // libraries are freed, so that the object's own can be among them.
    object = nullptr;
    ::CoFreeUnusedLibraries();
}

// --- The object ---

IUnknown* VOleProgrammableObject::GetObjectInterface() const {
    return Held(fObject.Get()).Detach();
}

VOleProgrammableObject::operator IDispatch*() const {
    return Held<IDispatch>::From(fObject.Get()).Detach();
}

ICursor* VOleProgrammableObject::GetICursor() const {
    return Held<ICursor>::From(fObject.Get()).Detach();
}

bool VOleProgrammableObject::GetHasICursor() const {
    return static_cast<bool>(Held<ICursor>::From(fObject.Get()));
}

bool VOleProgrammableObject::SetRemoteHost(const VString& host) {
    // Takes effect at the next Create by name; an object that is open stays where it is.
    fRemoteHost = host;
    return true;
}

void VOleProgrammableObject::FreezeControlEvents(bool freeze) {
    if (const auto control = Held<IOleControl>::From(fObject.Get()))
        control->FreezeEvents(freeze);
}

// --- Links ---

bool VOleProgrammableObject::GetModified() const {
    return VOleIsModified(fObject.Get());
}

bool VOleProgrammableObject::UpdateLink() {
    const auto embedded = Held<IOleObject>::From(fObject.Get());
    // True means that an update was made: a link that is up to date gives false. An error from
    // IsUpToDate counts as out of date and leads to an update.
    return embedded && embedded->IsUpToDate() != S_OK && SUCCEEDED(embedded->Update());
}

bool VOleProgrammableObject::SetHotLink(bool hot) {
    // Kept without a link as well, because CreateLink reads it for the next one.
    fIsHot = hot;
    if (fIsLinked)
        VOleSetFollowsSource(fObject.Get(), hot);
    return true;
}

bool VOleProgrammableObject::GetHotLink() {
    // An open link is asked for its present state, which replaces the one remembered; otherwise
    // the last setting is the answer.
    if (fIsLinked)
        fIsHot = VOleFollowsSource(fObject.Get());
    return fIsHot;
}

bool VOleProgrammableObject::SetOleEventHandler(VObject* target, unsigned int eventInterface,
                                                long dispid, VOleEventMember handler) {
    fEvents->SetHandler(target, eventInterface, static_cast<DISPID>(dispid), handler);
    return true;
}
