#include "vole/objects.h"

#include <algorithm>

#include "vguid.h"
#include "vregistry.h"
#include "vstring.h"
#include "winnls.h"
#include "winreg.h"

using platform::Held;

bool VOleGetObjectClassID(IUnknown* object, CLSID& clsid) {
    if (const auto embedded = Held<IOleObject>::From(object))
        if (SUCCEEDED(embedded->GetUserClassID(&clsid)))
            return true;
    const auto persistent = Held<IPersist>::From(object);
    return persistent && SUCCEEDED(persistent->GetClassID(&clsid));
}

// --- Type libraries ---

static VString ReadText(const VString& key) {
    VRegistryKey opened;
    return opened.Open(HKEY_CLASSES_ROOT, key, KEY_READ) ? opened.GetStringValue("") : VString();
}

static Held<ITypeLib> LoadRegisteredLibrary(REFCLSID clsid) {
    Held<ITypeLib> library;
    VString id;
    if (!VOleWGUIDManager::GUIDToVString(clsid, id))
        return library;
    const VString key = "CLSID\\" + id, type = ReadText(key + "\\TypeLib");
    const VString file =
        ReadText("TypeLib\\" + type + "\\" + ReadText(key + "\\Version") + "\\0\\win32");
    // It lies beside the server, whose name may stand here as well.
    if (!type.GetEmpty() && !file.GetEmpty())
        ::LoadTypeLib(file.GetUnicodeText(), library.Receive());
    return library;
}

static Held<ITypeLib> GetLibrary(const Held<ITypeInfo>& type) {
    Held<ITypeLib> library;
    UINT index;
    if (type)
        type->GetContainingTypeLib(library.Receive(), &index);
    return library;
}

Held<ITypeInfo> VOleGetMembers(IDispatch* object) {
    Held<ITypeInfo> type;
    UINT count = 0;
    if (object && SUCCEEDED(object->GetTypeInfoCount(&count)) && count)
        object->GetTypeInfo(0, ::GetUserDefaultLCID(), type.Receive());
    return type;
}

// --- Classes ---

// All null for what tells none.
static TYPEATTR GetAttributes(const Held<ITypeInfo>& type) {
    TYPEATTR* attributes;
    if (!type || FAILED(type->GetTypeAttr(&attributes)))
        return {};
    const TYPEATTR copy = *attributes;
    type->ReleaseTypeAttr(attributes);
    return copy;
}

static bool IsClass(const Held<ITypeInfo>& type) {
    return GetAttributes(type).typekind == TKIND_COCLASS;
}

// The class's interfaces whose flags are so, within a mask. One that can't be read is null, since
// the others are known by their places.
static std::vector<IID> GetInterfaces(const Held<ITypeInfo>& type, INT mask, INT flags) {
    std::vector<IID> ids;
    const UINT count = GetAttributes(type).cImplTypes;
    for (UINT i = 0; i < count; ++i) {
        INT own;
        if (FAILED(type->GetImplTypeFlags(i, &own)) || (own & mask) != flags)
            continue;
        HREFTYPE reference;
        Held<ITypeInfo> interface;
        if (SUCCEEDED(type->GetRefTypeOfImplType(i, &reference)))
            type->GetRefTypeInfo(reference, interface.Receive());
        ids.push_back(GetAttributes(interface).guid);
    }
    return ids;
}

static Held<ITypeInfo> FindClass(const Held<ITypeLib>& library, REFCLSID clsid) {
    Held<ITypeInfo> type;
    if (library)
        library->GetTypeInfoOfGuid(clsid, type.Receive());
    return IsClass(type) ? type : nullptr;
}

// The first class that is driven by the interface.
static Held<ITypeInfo> FindClassOf(const Held<ITypeInfo>& interface) {
    const Held<ITypeLib> library = GetLibrary(interface);
    const IID id = GetAttributes(interface).guid;
    const UINT count = library ? library->GetTypeInfoCount() : 0;
    for (UINT i = 0; i < count; ++i) {
        Held<ITypeInfo> type;
        library->GetTypeInfo(i, type.Receive());
        if (IsClass(type) && std::ranges::count(GetInterfaces(type, IMPLTYPEFLAG_FSOURCE, 0), id))
            return type;
    }
    return nullptr;
}

static Held<ITypeInfo> GetClassInfo(IUnknown* object, CLSID clsid) {
    Held<ITypeInfo> told;
    if (const auto provider = Held<IProvideClassInfo>::From(object))
        provider->GetClassInfo(told.Receive());
    if (IsClass(told))
        return told;
    // Some objects tell their interface in the place of their class, or no class at all.
    const Held<ITypeInfo> interface =
        told ? told : VOleGetMembers(Held<IDispatch>::From(object).Get());
    if (clsid == CLSID_NULL)
        VOleGetObjectClassID(object, clsid);
    Held<ITypeInfo> type = FindClass(GetLibrary(interface), clsid);
    if (!type)
        type = FindClass(LoadRegisteredLibrary(clsid), clsid);
    return type ? type : FindClassOf(interface);
}

// --- What objects have ---

Held<IDispatch> VOleGetDispatchInterface(IUnknown* object, REFCLSID clsid) {
    auto dispatch = Held<IDispatch>::From(object);
    if (dispatch)
        return dispatch;
    const std::vector<IID> ids =
        GetInterfaces(GetClassInfo(object, clsid), IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE,
                      IMPLTYPEFLAG_FDEFAULT);
    if (!ids.empty())
        object->QueryInterface(ids[0], dispatch.ReceiveAny());
    return dispatch;
}

std::vector<IID> VOleGetEventInterfaces(IUnknown* object, REFCLSID clsid) {
    return GetInterfaces(GetClassInfo(object, clsid), IMPLTYPEFLAG_FSOURCE, IMPLTYPEFLAG_FSOURCE);
}
