#include "vole/creation.h"

#include <string>

#include "oleobject.h"
#include "vguid.h"
#include "vmessagebox.h"
#include "voleapplication.h"

using platform::Held;

namespace {

constexpr char kUnknownName[] = "<<unknown>>";
constexpr char kCreationTitle[] = "Vantrel Create OLE Object";
constexpr char kLinkTitle[] = "Vantrel Create OLE Link To File";
constexpr DWORD kAnyServer = CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER;

const char* Explain(HRESULT error) {
    switch (error) {
    case REGDB_E_CLASSNOTREG: return "The class was not properly registered.";
    case REGDB_E_READREGDB: return "Error reading the registration database.";
    case E_NOINTERFACE: return "The server object does not support the IClassFactory interface.";
    case CO_E_DLLNOTFOUND: return "In-process DLL or handler DLL not found.";
    case CO_E_APPNOTFOUND: return "Local EXE server not found.";
    case E_ACCESSDENIED: return "General access failure returned from LoadLib/CreateProcess.";
    case CO_E_ERRORINDLL: return "Server executable has error in image.";
    case CO_E_APPDIDNTREG: return "EXE was launched, but it didn't register any class objects.";
    default: return "";
    }
}

void ShowCreationError(const char* problem, REFCLSID clsid, const VString& progID, HRESULT error,
                       const char* explanation) {
    VString classID;
    if (!VOleWGUIDManager::GUIDToVString(clsid, classID))
        classID = kUnknownName;
    VString text;
    text.Sprintf("%s\nProgID: %s\nCLSID: %s\nHRESULT: %#08x\n%s", problem, progID.GetAnsiText(),
                 classID.GetAnsiText(), static_cast<unsigned int>(error), explanation);
    VOleShowError(kCreationTitle, text);
}

// A server that can't be asked on its machine is looked for on this one.
HRESULT GetFactory(REFCLSID clsid, DWORD context, const VString& host, IClassFactory** factory) {
    void** result = reinterpret_cast<void**>(factory);
    if (!host.GetEmpty()) {
        std::u16string name = host.GetUnicodeText();
        COSERVERINFO server = {};
        server.pwszName = name.data();
        const HRESULT found =
            ::CoGetClassObject(clsid, CLSCTX_REMOTE_SERVER, &server, IID_IClassFactory, result);
        if (found != E_INVALIDARG)
            return found;
    }
    return ::CoGetClassObject(clsid, context, nullptr, IID_IClassFactory, result);
}

void KeepPicture(IUnknown* object, const FORMATETC& format, DWORD* connection) {
    const auto cache = Held<IOleCache>::From(object);
    FORMATETC any = format;
    any.cfFormat = 0;
    if (cache)
        cache->Cache(&any, ADVF_PRIMEFIRST, connection);
}

// Gives an object its site and its storage, in the order that it asks for.
template <class TakeStorage>
HRESULT Place(const Held<IUnknown>& object, IOleClientSite* site, bool canBeginWithSite,
              TakeStorage takeStorage, VOleCreateData* data, REFIID iid, void** result) {
    const auto embedded = site ? Held<IOleObject>::From(object.Get()) : nullptr;
    DWORD status = 0;
    if (embedded)
        embedded->GetMiscStatus(DVASPECT_CONTENT, &status);
    const bool isSiteFirst = canBeginWithSite && status & OLEMISC_SETCLIENTSITEFIRST;
    if (embedded && isSiteFirst)
        embedded->SetClientSite(site);
    if (const auto persistent = Held<IPersistStorage>::From(object.Get())) {
        const HRESULT taken = takeStorage(persistent.Get());
        data->isStorageInitialized = SUCCEEDED(taken) || taken == E_NOTIMPL;  // it needs none
    }
    if (embedded && !isSiteFirst)
        embedded->SetClientSite(site);
    return object->QueryInterface(iid, result);
}

void Begin(VOleCreateData* data) {
    data->isStorageInitialized = false;
    data->cacheConnection = 0;
}

}  // namespace

bool VOleFindClass(const VString& name, CLSID& clsid) {
    return name[0] == '{' ? VOleWGUIDManager::VStringToGUID(name, clsid)
                          : VOleWGUIDManager::ProgIDToGUID(name, clsid);
}

void VOleShowError(const VString& caption, const VString& text) {
    const VOleApplicationObject* application = VOleApplicationObject::GetOleApplicationObject();
    VMessageBox::Message(application ? application->GetApplicationWindow() : nullptr,
                         VMessageBoxLevel::Error, VMessageBoxButton::OK, caption.GetAnsiText(),
                         text.GetAnsiText());
}

HRESULT VOleCreateFromFactory(REFCLSID clsid, IUnknown* outer, DWORD context, REFIID iid,
                              void** result, const FORMATETC* cacheFormat, VOleCreateData* data) {
    if (!VOleWGUIDManager::GUIDToProgID(clsid, data->progID))
        data->progID = kUnknownName;
    Held<IClassFactory> factory;
    HRESULT error = GetFactory(clsid, context, data->remoteHost, factory.Receive());
    if (FAILED(error) || !factory) {
        ShowCreationError("Could not get the class factory for the object.", clsid, data->progID,
                          error, Explain(error));
        return FAILED(error) ? error : E_FAIL;
    }
    error = factory->CreateInstance(outer, iid, result);
    if (FAILED(error)) {
        ShowCreationError("Could not create an instance of the server object.", clsid, data->progID,
                          error, "");
        return error;
    }
    if (cacheFormat)
        KeepPicture(static_cast<IUnknown*>(*result), *cacheFormat, &data->cacheConnection);
    return error;
}

HRESULT VOleCreateObjectInstance(REFCLSID clsid, IUnknown* outer, REFIID iid, void** result,
                                 IOleClientSite* site, IStorage* storage,
                                 const FORMATETC* cacheFormat, VOleCreateData* data) {
    Begin(data);
    CLSID successor;
    const bool isReplaced = SUCCEEDED(::OleGetAutoConvert(clsid, &successor));
    Held<IUnknown> object;
    const HRESULT error =
        VOleCreateFromFactory(isReplaced ? successor : clsid, outer, kAnyServer, IID_IUnknown,
                              object.ReceiveAny(), cacheFormat, data);
    if (FAILED(error))
        return error;
    // Combo boxes of that class ask for their site first, and don't work so.
    const bool isCombo = data->progID.Position("MSDBCtls.DBCombo") != VString::kNotFound;
    return Place(
        object, site, !isCombo,
        [&](IPersistStorage* persistent) { return persistent->InitNew(storage); }, data, iid,
        result);
}

HRESULT VOleCreateStoredControl(IUnknown* outer, REFIID iid, void** result, IOleClientSite* site,
                                IStorage* storage, VOleCreateData* data,
                                const VString& storedProgID) {
    Begin(data);
    CLSID clsid;
    ::OleDoAutoConvert(storage, &clsid);
    Held<IUnknown> object;
    const auto create = [&] {
        return VOleCreateFromFactory(clsid, outer, kAnyServer, IID_IUnknown, object.ReceiveAny(),
                                     nullptr, data);
    };
    HRESULT error = ::ReadClassStg(storage, &clsid);
    if (SUCCEEDED(error))
        error = create();
    if (FAILED(error)) {
        VString text;
        text.Sprintf("Could not create an instance of the server object from stored CLSID.\n"
                     "Attempting to use the stored ProgID.\nProgID: %s\n",
                     storedProgID.GetAnsiText());
        VOleShowError(kCreationTitle, text);
        if (VOleWGUIDManager::ProgIDToGUID(storedProgID, clsid))
            error = create();
    }
    if (FAILED(error))
        return error;
    return Place(
        object, site, true, [&](IPersistStorage* persistent) { return persistent->Load(storage); },
        data, iid, result);
}

HRESULT VOleCreateLinkToFile(const VString& displayName, REFIID iid, void** result,
                             IStorage* storage, VOleCreateData* data) {
    Begin(data);
    Held<IBindCtx> context;
    HRESULT error = ::CreateBindCtx(0, context.Receive());
    if (SUCCEEDED(error)) {
        Held<IMoniker> moniker;
        ULONG understood = 0;
        error = ::MkParseDisplayName(context.Get(), displayName.GetUnicodeText(), &understood,
                                     moniker.Receive());
        if (FAILED(error)) {
            const VString rest = displayName.Substring(understood);
            VString text;
            if (rest.GetEmpty())
                text.Sprintf("Could not create a moniker for the link source \"%s\".",
                             displayName.GetAnsiText());
            else
                text.Sprintf("Could not create a moniker for the link source.\n"
                             "\"%s\" of the link source \"%s\" was not parsed.",
                             rest.GetAnsiText(), displayName.GetAnsiText());
            VOleShowError(kLinkTitle, text);
            return error;
        }
        error = ::OleCreateLinkToFile(displayName.GetUnicodeText(), iid, OLERENDER_DRAW, nullptr,
                                      nullptr, storage, result);
    }
    if (FAILED(error))
        VOleShowError(kLinkTitle, "Could not create linked object.");
    return error;
}
