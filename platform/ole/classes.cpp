#include "ole/classes.h"

#include <algorithm>
#include <list>
#include <mutex>

#include "kernel/text.h"
#include "ole/documents/keptobject.h"
#include "ole/documents/objectlink.h"
#include "ole/identifiers.h"
#include "ole/remote/servers.h"
#include "olectl.h"
#include "user/messages/queue.h"
#include "winreg.h"

namespace platform {

namespace {

struct OwnClass {
    DWORD cookie;
    CLSID clsid;
    Ref<Queue> queue;
    Held<IUnknown> factory;
    std::unique_ptr<Offer> offer;  // to other programs
};

struct OwnClasses {
    std::mutex mutex;
    std::list<OwnClass> list;
    DWORD lastCookie = 0;
};

OwnClasses& GetOwnClasses() {
    static OwnClasses& classes = *new OwnClasses;
    return classes;
}

// The entry of a class, while the lock is held.
OwnClass* FindEntry(REFCLSID clsid) {
    std::list<OwnClass>& list = GetOwnClasses().list;
    const auto found = std::find_if(list.begin(), list.end(),
                                    [&](const auto& each) { return each.clsid == clsid; });
    return found == list.end() ? nullptr : &*found;
}

// What a class in the registry is made by, instead of itself.
CLSID ActualClass(REFCLSID clsid) {
    return GuidFromText(ClassText(clsid, "TreatAs").value_or("")).value_or(clsid);
}

// Makes what a function of the layer makes.
class StandardFactory final : public Implements<IClassFactory> {
public:
    using Make = HRESULT (*)(REFCLSID clsid, REFIID iid, void** object);

    StandardFactory(Make make, REFCLSID clsid) : fMake(make), fClass(clsid) {}

    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) override {
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : fMake(fClass, iid, object);
    }
    HRESULT LockServer(BOOL) override { return S_OK; }

private:
    const Make fMake;
    const CLSID fClass;
};

HRESULT MakeFont(REFCLSID, REFIID iid, void** object) {
    return OleCreateFontIndirect(nullptr, iid, object);
}

HRESULT MakePicture(REFCLSID, REFIID iid, void** object) {
    return OleCreatePictureIndirect(nullptr, iid, FALSE, object);
}

HRESULT MakeStatic(REFCLSID clsid, REFIID iid, void** object) {
    return MakeStaticPicture(clsid)->QueryInterface(iid, object);
}

HRESULT MakeLink(REFCLSID, REFIID iid, void** object) {
    return MakeObjectLink()->QueryInterface(iid, object);
}

// Classes that are there without the registry.
constexpr struct {
    const CLSID& clsid;
    StandardFactory::Make make;
} kStandardClasses[] = {{CLSID_StdFont, MakeFont},
                        {CLSID_StdPicture, MakePicture},
                        {kMetafileClass, MakeStatic},
                        {kBitmapClass, MakeStatic},
                        {kLinkClass, MakeLink}};

HRESULT LoadServer(const std::string& path, REFCLSID clsid, REFIID iid, void** object) {
    const HMODULE module = LoadLibrary(path.c_str());
    if (!module) {
        const DWORD error = GetLastError();
        const bool isThere = GetFileAttributes(path.c_str()) != INVALID_FILE_ATTRIBUTES;
        return !isThere                       ? CO_E_DLLNOTFOUND
               : error == ERROR_ACCESS_DENIED ? E_ACCESSDENIED
                                              : CO_E_ERRORINDLL;
    }
    using GetClassObject = HRESULT (*)(REFCLSID, REFIID, void**);
    const auto getClassObject =
        reinterpret_cast<GetClassObject>(GetProcAddress(module, "DllGetClassObject"));
    return getClassObject ? getClassObject(clsid, iid, object) : CO_E_ERRORINDLL;
}

}  // namespace

Held<IClassFactory> FindOwnClass(REFCLSID clsid) {
    Held<IUnknown> factory;
    {
        std::lock_guard lock(GetOwnClasses().mutex);
        if (const OwnClass* entry = FindEntry(clsid))
            factory = entry->factory;
    }
    return Held<IClassFactory>::From(factory.Get());
}

Ref<Queue> FindThreadOfClass(REFCLSID clsid) {
    std::lock_guard lock(GetOwnClasses().mutex);
    const OwnClass* entry = FindEntry(clsid);
    return entry ? entry->queue : nullptr;
}

}  // namespace platform

using namespace platform;

HRESULT CoRegisterClassObject(REFCLSID clsid, IUnknown* factory, DWORD context, DWORD,
                              DWORD* cookie) {
    if (!factory || !cookie)
        return E_INVALIDARG;
    OwnClass entry = {0, clsid, &CurrentQueue(), factory, nullptr};
    OwnClasses& classes = GetOwnClasses();
    std::lock_guard lock(classes.mutex);
    *cookie = entry.cookie = ++classes.lastCookie;
    if (context & CLSCTX_LOCAL_SERVER)
        entry.offer = std::make_unique<Offer>(clsid);  // an early caller waits for the lock
    classes.list.push_back(std::move(entry));
    return S_OK;
}

HRESULT CoRevokeClassObject(DWORD cookie) {
    std::list<OwnClass> revoked;  // its factory is released without the lock
    OwnClasses& classes = GetOwnClasses();
    std::lock_guard lock(classes.mutex);
    const auto found = std::find_if(classes.list.begin(), classes.list.end(),
                                    [&](const auto& each) { return each.cookie == cookie; });
    if (found == classes.list.end())
        return E_INVALIDARG;
    found->offer.reset();
    revoked.splice(revoked.end(), classes.list, found);
    return S_OK;
}

HRESULT CoGetClassObject(REFCLSID named, DWORD context, COSERVERINFO* server, REFIID iid,
                         void** object) {
    if (!object)
        return E_POINTER;
    *object = nullptr;
    if (context & CLSCTX_REMOTE_SERVER || (server && server->pwszName))
        return E_INVALIDARG;
    const CLSID clsid = ActualClass(named);
    if (const Held<IClassFactory> own = FindOwnClass(clsid))
        return own->QueryInterface(iid, object);

    HKEY classes;
    const LONG error = RegOpenKeyEx(HKEY_CLASSES_ROOT, nullptr, 0, KEY_READ, &classes);
    if (error && error != ERROR_FILE_NOT_FOUND)
        return REGDB_E_READREGDB;
    if (!error)
        RegCloseKey(classes);

    for (const auto& standard : kStandardClasses)
        if (standard.clsid == clsid)
            return Held<IUnknown>(new StandardFactory(standard.make, clsid))
                ->QueryInterface(iid, object);
    if (context & CLSCTX_INPROC_SERVER)
        if (const std::optional<std::string> path = ClassText(clsid, "InprocServer32"))
            return LoadServer(*path, clsid, iid, object);
    if (!(context & CLSCTX_LOCAL_SERVER))
        return REGDB_E_CLASSNOTREG;
    Held<IClassFactory> factory;
    const HRESULT result = FindRemoteClass(clsid, ClassText(clsid, "LocalServer32"), factory);
    return SUCCEEDED(result) ? factory->QueryInterface(iid, object) : result;
}

HRESULT CoCreateInstanceEx(REFCLSID clsid, IUnknown* outer, DWORD context, COSERVERINFO* server,
                           DWORD count, MULTI_QI* results) {
    if (!count || !results)
        return E_INVALIDARG;
    for (MULTI_QI& each : std::span(results, count))
        each.pItf = nullptr;
    Held<IClassFactory> factory;
    HRESULT result =
        CoGetClassObject(clsid, context, server, IID_IClassFactory, factory.ReceiveAny());
    if (FAILED(result))
        return result;
    Held<IUnknown> object;
    result = factory->CreateInstance(outer, IID_IUnknown, object.ReceiveAny());
    if (FAILED(result))
        return result;
    DWORD found = 0;
    for (MULTI_QI& each : std::span(results, count)) {
        each.hr = object->QueryInterface(*each.pIID, reinterpret_cast<void**>(&each.pItf));
        found += SUCCEEDED(each.hr);
    }
    return found == count ? S_OK : found ? CO_S_NOTALLINTERFACES : E_NOINTERFACE;
}

void CoFreeUnusedLibraries() {}
