/*
 * Gives automation objects their error and class information and enters their type libraries in
 * the registry. QueryInterface of the family answers with the dispatch interface or with its
 * Description, which passes identity and reference counting on to the delegate unknown, so that
 * clients see one COM object. The Descriptions of a thread form a list, through which each can
 * answer for the others. Registering adds to a class key that the server object has written
 * before, and unregistering takes those entries out again.
 */
#include "ole2.h"
#include "oleobject.h"
#include "voleautomation.h"
#include "voleserver/joining.h"
#include "voleserver/registrytree.h"
#include "winnls.h"
#include "winreg.h"

using platform::Held;

// What tells clients about the object's errors and its class.
class VOleAutomationObject::Description final : public ISupportErrorInfo,
                                                public IProvideClassInfo2 {
public:
    // The head of the list is thread_local, so a Description must be destroyed on the thread that
    // made it: VOleLeave finds it in no other list.
    explicit Description(VOleAutomationObject& family) : fFamily(family) { VOleJoin(first, this); }
    ~Description() { VOleLeave(first, this); }

    // The count is that of the whole object, so a release here never deletes the Description; the
    // family's fDescription does.
    HRESULT QueryInterface(REFIID iid, void** object) override {
        return fFamily.GetDelegateUnknown()->QueryInterface(iid, object);
    }
    ULONG AddRef() override { return fFamily.GetDelegateUnknown()->AddRef(); }
    ULONG Release() override { return fFamily.GetDelegateUnknown()->Release(); }

    HRESULT InterfaceSupportsErrorInfo(REFIID iid) override;
    HRESULT GetClassInfo(ITypeInfo** info) override;
    // Clients get no default event interface this way and have to look for it in the class
    // information.
    HRESULT GetGUID(DWORD, GUID*) override { return E_NOTIMPL; }

    Description* next;

private:
    static constinit thread_local Description* first;

    VOleAutomationObject& fFamily;
};

constinit thread_local VOleAutomationObject::Description* VOleAutomationObject::Description::first =
    nullptr;

// Errors are the thread's, so each of its objects answers for all of them.
HRESULT VOleAutomationObject::Description::InterfaceSupportsErrorInfo(REFIID iid) {
    // IDispatch counts for a family that is reached through it. S_FALSE is the regular answer for
    // an interface without error information, not a failure.
    for (const Description* each = first; each; each = each->next)
        if (each->fFamily.fIID == iid || (each->fFamily.fIsIDispatch && iid == IID_IDispatch))
            return S_OK;
    return S_FALSE;
}

HRESULT VOleAutomationObject::Description::GetClassInfo(ITypeInfo** info) {
    if (!info)
        return E_POINTER;
    *info = nullptr;
    const auto dispatch = Held<IDispatch>::From(fFamily.GetDelegateUnknown());
    Held<ITypeInfo> members;
    // The neutral locale 0 is tried first, then the user's, for objects that have type information
    // in that language alone.
    if (!dispatch || (FAILED(dispatch->GetTypeInfo(0, 0, members.Receive())) &&
                      FAILED(dispatch->GetTypeInfo(0, ::GetUserDefaultLCID(), members.Receive()))))
        return E_FAIL;

    // The object's events are told by its class only.
    Held<ITypeLib> library;
    // GetContainingTypeLib wants a place for the index, though it isn't used.
    UINT index;
    // The class is looked up in the library by the server's class ID. If the library or the class
    // can't be found, the description of the interface itself serves, and its reference passes to
    // the caller.
    if (FAILED(members->GetContainingTypeLib(library.Receive(), &index)) ||
        FAILED(library->GetTypeInfoOfGuid(fFamily.GetOwner()->OleClassID(), info)))
        *info = members.Detach();
    return S_OK;
}

// --- The family ---

VOleAutomationObject::VOleAutomationObject(VOleServerObject* server)
    : VOleInterfaceFamily(server), fDescription(new Description(*this)) {}

// Defined after Description, so that fDescription destroys a complete type.
VOleAutomationObject::~VOleAutomationObject() = default;

IDispatch* VOleAutomationObject::GetDispatchInterface() const {
    return Held(fDispatch).Detach();
}

bool VOleAutomationObject::QueryInterface(const VGUID& id, void** object) {
    *object = nullptr;
    // No reference is added here. The casts matter, as Description has two COM bases at different
    // addresses and a void pointer must hold that of the right one. IProvideClassInfo2 derives
    // from IProvideClassInfo and so answers for both.
    if (id == IID_IUnknown || id == fIID || (fIsIDispatch && id == IID_IDispatch))
        *object = fDispatch;
    else if (id == IID_ISupportErrorInfo)
        *object = static_cast<ISupportErrorInfo*>(fDescription.get());
    else if (fIsIDispatch && (id == IID_IProvideClassInfo || id == IID_IProvideClassInfo2))
        *object = static_cast<IProvideClassInfo2*>(fDescription.get());
    return *object;
}

// --- Its registration ---

bool VOleAutomationObjectRegistryData::Register(VApplication* application) {
    const VOleAutomationObjectRegistryDataBlock* const block = GetRegistryDataBlock();
    if (!block)
        return false;
    const VString file = application->GetLocalModule().GetName();
    Held<ITypeLib> library;
    // Goes first, because the entries below refer to the library by its ID.
    if (FAILED(::LoadTypeLib(file.GetUnicodeText(), library.Receive())) ||
        FAILED(::RegisterTypeLib(library.Get(), file.GetUnicodeText(), nullptr)))
        return false;

    VString classID, libraryID;
    if (!VOleWGUIDManager::VGUIDToVString(iid, classID) ||
        !VOleWGUIDManager::VGUIDToVString(*block->typeLibrary, libraryID))
        return false;
    VRegistryKey key;
    // The ID of an interface that isn't a class of its own has no key here. The type library is
    // registered by then, so this is a success.
    if (!key.Open(HKEY_CLASSES_ROOT, "CLSID\\" + classID, KEY_ALL_ACCESS))
        return true;
    VOleSetRegistryText(key.GetHandle(), "Programmable", "");
    VOleSetRegistryText(key.GetHandle(), "TypeLib", libraryID);
    if (block->toolboxBitmap) {
        VString place;
        // The file and the number of the bitmap in it: orders.dll with 101 gives "orders.dll,101".
        place.Sprintf("%s,%d", file.GetAnsiText(), block->toolboxBitmap);
        VOleSetRegistryText(key.GetHandle(), "ToolboxBitmap32", place);
    }
    return true;
}

static bool VOleUnregisterTypeLibrary(ITypeLib* library) {
    TLIBATTR* attributes;
    if (FAILED(library->GetLibAttr(&attributes)))
        return false;
    // The attributes belong to the library and must go back to it, so the result is kept until
    // that is done.
    const HRESULT result =
        ::UnRegisterTypeLib(attributes->guid, attributes->wMajorVerNum, attributes->wMinorVerNum,
                            attributes->lcid, attributes->syskind);
    library->ReleaseTLibAttr(attributes);
    return SUCCEEDED(result);
}

bool VOleAutomationObjectRegistryData::Unregister(VApplication* application) {
    const VOleAutomationObjectRegistryDataBlock* const block = GetRegistryDataBlock();
    VString classID, libraryID;
    if (!block || !VOleWGUIDManager::VGUIDToVString(iid, classID) ||
        !VOleWGUIDManager::VGUIDToVString(*block->typeLibrary, libraryID))
        return false;
    // Other versions of the library stay, unless its file has gone and nobody knows which one it
    // was.
    Held<ITypeLib> library;
    const VString file = application->GetLocalModule().GetName();
    if (SUCCEEDED(::LoadTypeLib(file.GetUnicodeText(), library.Receive())))
        VOleUnregisterTypeLibrary(library.Get());
    else
        VOleDeleteRegistryTree(HKEY_CLASSES_ROOT, "TypeLib\\" + libraryID);

    VRegistryKey key;
    if (key.Open(HKEY_CLASSES_ROOT, "CLSID\\" + classID, KEY_ALL_ACCESS)) {
        // Just these entries go; the key itself belongs to the server object, whose Unregister
        // removes the whole tree.
        key.Delete("TypeLib");
        key.Delete("ToolboxBitmap32");
    }
    return true;
}
