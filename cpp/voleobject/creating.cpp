// How an object comes into its document.
#include "vguid.h"
#include "vole/creation.h"
#include "volecontainer/document.h"

using platform::Held;

static constexpr char kTitle[] = "Vantrel Create OLE Object";

bool VOleEmbeddedObject::Attach(VOleContainer* container) {
    VOleIContainer* document = container ? container->IContainer() : nullptr;
    if (IsOpen() || !document || !document->IsOpen())
        return false;
    fDocument = document;
    return true;
}

// Tells the person why it isn't one.
static bool FindClass(const VString& name, CLSID& clsid) {
    if (VOleFindClass(name, clsid))
        return true;
    VString text;
    text.Sprintf(name[0] == '{' ? "\"%s\" is not a valid GUID."
                                : "Could not find the GUID for \"%s\".\n"
                                  "The object may not be properly registered.",
                 name.GetAnsiText());
    VOleShowError(kTitle, text);
    return false;
}

bool VOleObject::Create(VOleContainer* container, const VString& className, const VRect* place) {
    const Guard self(*this);
    CLSID clsid;
    if (GetOpened() || !FindClass(className, clsid) || !self || !fObject->Attach(container))
        return false;
    if (place)
        fObject->fRect = place->GetRECT();
    return fObject->CreateNew(clsid, {0, nullptr, DVASPECT_CONTENT, -1, TYMED_NULL}, nullptr);
}

bool VOleObject::Create(VOleContainer* container, const VRect* place) {
    const char* className = GetRegisteredClass();
    return className && Create(container, className, place);
}

// The object stays until there can be a new one.
bool VOleObject::SetClass(const VString& className, VOleContainer* container) {
    const VString name = className;
    const Guard self(*this);
    CLSID clsid;
    if (!container)
        container = GetOleContainer();
    if (!container || !FindClass(name, clsid) || !self)
        return false;
    Destroy();
    return self && Create(container, name);
}

bool VOleEmbeddedObject::CreateNew(REFCLSID clsid, const FORMATETC& format, HGLOBAL icon) {
    if (!OpenStorage())
        return false;
    const VEventGenerator::Guard self(fOwner);
    const Held<Site> site = fSite;
    VOleCreateData data;
    data.remoteHost = fOwner.fRemoteHost;
    Held<IUnknown> object;
    const HRESULT error =
        VOleCreateObjectInstance(clsid, nullptr, IID_IUnknown, object.ReceiveAny(), site.Get(),
                                 fStorage.Get(), &format, &data);
    if (!self || fSite != site)
        return false;
    if (FAILED(error)) {
        DiscardStorage();
        return false;
    }
    fClassID = clsid;
    fKind = ObjectKind::New;
    fCacheConnection = data.cacheConnection;
    return SetUp(object, format, nullptr, icon, true) && fDocument->SetCurrent(&fOwner);
}
