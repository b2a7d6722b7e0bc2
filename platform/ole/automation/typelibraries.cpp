#include "ole/automation/typelibraries.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <memory>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "kernel/wholefile.h"
#include "ole/automation/interfacetext.h"
#include "ole/identifiers.h"
#include "winreg.h"

namespace platform {

namespace {

// Which only objects of this source answer, with themselves.
constexpr IID kOwnType = {
    0x3F1D7A52, 0x6C0E, 0x4B3B, {0x9A, 0x21, 0x5E, 0x77, 0x10, 0xC4, 0x8D, 3}};

HRESULT GiveText(const std::string& text, BSTR* copy) {
    const std::u16string wide = WideFromUtf8(text);
    *copy = text.empty() ? nullptr : SysAllocStringLen(wide.data(), wide.size());
    return *copy || text.empty() ? S_OK : E_OUTOFMEMORY;
}

// Any of the results may be unwanted.
HRESULT Document(const std::string& name, const std::string& help, BSTR* nameCopy, BSTR* helpCopy,
                 DWORD* helpContext, BSTR* helpFile) {
    if (helpContext)
        *helpContext = 0;
    if (helpFile)
        *helpFile = nullptr;
    const HRESULT result = nameCopy ? GiveText(name, nameCopy) : S_OK;
    return FAILED(result) || !helpCopy ? result : GiveText(help, helpCopy);
}

bool IsSameName(const std::string& name, const std::u16string& folded) {
    return Folded(AnsiFromUtf8(name)) == folded;
}

ELEMDESC Describe(VARTYPE type, WORD flags = 0) {
    ELEMDESC element = {};
    element.tdesc.vt = type;
    element.paramdesc.wParamFlags = flags;
    return element;
}

class Library;

class Type final : public Implements<ITypeInfo> {
public:
    Type(Held<Library> library, size_t index);

    HRESULT QueryInterface(REFIID iid, void** object) override {
        if (iid != kOwnType)
            return Implements::QueryInterface(iid, object);
        *object = this;
        AddRef();
        return S_OK;
    }
    TypePlace GetPlace() const;

    HRESULT GetTypeAttr(TYPEATTR** attributes) override;
    HRESULT GetFuncDesc(UINT index, FUNCDESC** function) override;
    HRESULT GetVarDesc(UINT index, VARDESC** variable) override;
    HRESULT GetNames(MEMBERID member, BSTR* names, UINT capacity, UINT* count) override;
    HRESULT GetRefTypeOfImplType(UINT index, HREFTYPE* reference) override;
    HRESULT GetImplTypeFlags(UINT index, INT* flags) override;
    HRESULT GetIDsOfNames(OLECHAR** names, UINT count, MEMBERID* ids) override;
    HRESULT GetDocumentation(MEMBERID member, BSTR* name, BSTR* text, DWORD* helpContext,
                             BSTR* helpFile) override;
    HRESULT GetRefTypeInfo(HREFTYPE reference, ITypeInfo** info) override;
    HRESULT GetContainingTypeLib(ITypeLib** library, UINT* index) override;
    void ReleaseTypeAttr(TYPEATTR* attributes) override { delete attributes; }
    void ReleaseFuncDesc(FUNCDESC* function) override { delete static_cast<Function*>(function); }
    void ReleaseVarDesc(VARDESC* variable) override { delete variable; }

    // What is only for interfaces that programs were compiled with.
    HRESULT GetTypeComp(ITypeComp** comp) override { return *comp = nullptr, E_NOTIMPL; }
    HRESULT Invoke(void*, MEMBERID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*, UINT*) override {
        return E_NOTIMPL;
    }
    HRESULT GetDllEntry(MEMBERID, DWORD, BSTR*, BSTR*, WORD*) override { return E_NOTIMPL; }
    HRESULT AddressOfMember(MEMBERID, DWORD, void**) override { return E_NOTIMPL; }
    HRESULT CreateInstance(IUnknown*, REFIID, void** object) override {
        return *object = nullptr, E_NOTIMPL;
    }
    HRESULT GetMops(MEMBERID, BSTR* text) override { return *text = nullptr, S_OK; }

private:
    struct Function : FUNCDESC {
        std::vector<ELEMDESC> parameters;
    };

    // The member at a place among the variables, or among the functions.
    const InterfaceMember* FindMember(UINT index, bool isVariable) const;
    const InterfaceMember* FindMember(MEMBERID id) const;

    const Held<Library> fLibrary;
    const size_t fIndex;
    const InterfaceType& fType;
    std::vector<const InterfaceMember*> fFunctions;
    std::vector<const InterfaceMember*> fVariables;
};

class Library final : public Implements<ITypeLib> {
public:
    Library(InterfaceLibrary&& content, std::string file)
        : content(std::move(content)), file(std::move(file)) {}

    UINT GetTypeInfoCount() override { return content.types.size(); }
    HRESULT GetTypeInfo(UINT index, ITypeInfo** info) override {
        *info = nullptr;
        if (index >= content.types.size())
            return TYPE_E_ELEMENTNOTFOUND;
        *info = Held<ITypeInfo>(new Type(this, index)).Detach();
        return S_OK;
    }
    HRESULT GetTypeInfoType(UINT index, TYPEKIND* kind) override {
        if (index >= content.types.size())
            return TYPE_E_ELEMENTNOTFOUND;
        *kind = content.types[index].kind;
        return S_OK;
    }
    HRESULT GetTypeInfoOfGuid(REFGUID guid, ITypeInfo** info) override {
        UINT index = 0;
        while (index < content.types.size() && !(content.types[index].guid == guid))
            ++index;
        return GetTypeInfo(index, info);
    }
    HRESULT GetLibAttr(TLIBATTR** attributes) override {
        *attributes = new TLIBATTR{content.guid,         content.locale,       SYS_WIN32,
                                   content.majorVersion, content.minorVersion, 0};
        return S_OK;
    }
    HRESULT GetDocumentation(INT index, BSTR* name, BSTR* text, DWORD* helpContext,
                             BSTR* helpFile) override {
        if (index == -1)
            return Document(content.name, content.help, name, text, helpContext, helpFile);
        if (static_cast<size_t>(index) >= content.types.size())
            return TYPE_E_ELEMENTNOTFOUND;
        const InterfaceType& type = content.types[index];
        return Document(type.name, type.help, name, text, helpContext, helpFile);
    }
    void ReleaseTLibAttr(TLIBATTR* attributes) override { delete attributes; }

    HRESULT GetTypeComp(ITypeComp** comp) override { return *comp = nullptr, E_NOTIMPL; }
    HRESULT IsName(OLECHAR*, ULONG, BOOL*) override { return E_NOTIMPL; }
    HRESULT FindName(OLECHAR*, ULONG, ITypeInfo**, MEMBERID*, WORD*) override { return E_NOTIMPL; }

    const InterfaceLibrary content;
    const std::string file;
};

Type::Type(Held<Library> library, size_t index)
    : fLibrary(std::move(library)), fIndex(index), fType(fLibrary->content.types[index]) {
    for (const InterfaceMember& member : fType.members)
        (member.IsVariable() ? fVariables : fFunctions).push_back(&member);
}

TypePlace Type::GetPlace() const {
    return {fLibrary->file, fType.guid};
}

const InterfaceMember* Type::FindMember(UINT index, bool isVariable) const {
    const auto& members = isVariable ? fVariables : fFunctions;
    return index < members.size() ? members[index] : nullptr;
}

const InterfaceMember* Type::FindMember(MEMBERID id) const {
    for (const InterfaceMember& member : fType.members)
        if (member.id == id)
            return &member;
    return nullptr;
}

HRESULT Type::GetTypeAttr(TYPEATTR** attributes) {
    *attributes = new TYPEATTR{};
    TYPEATTR& made = **attributes;
    made.guid = fType.guid;
    made.lcid = fLibrary->content.locale;
    made.memidConstructor = made.memidDestructor = DISPID_UNKNOWN;
    made.typekind = fType.kind;
    made.cFuncs = fFunctions.size();
    made.cVars = fVariables.size();
    made.cImplTypes = fType.implemented.size();
    made.wMajorVerNum = fLibrary->content.majorVersion;
    made.wMinorVerNum = fLibrary->content.minorVersion;
    return S_OK;
}

HRESULT Type::GetFuncDesc(UINT index, FUNCDESC** function) {
    *function = nullptr;
    const InterfaceMember* member = FindMember(index, false);
    if (!member)
        return TYPE_E_ELEMENTNOTFOUND;
    auto made = std::make_unique<Function>();
    for (const InterfaceParameter& parameter : member->parameters) {
        made->parameters.push_back(Describe(parameter.type, parameter.flags));
        made->cParamsOpt += parameter.flags & PARAMFLAG_FOPT ? 1 : 0;
    }
    made->memid = member->id;
    made->lprgelemdescParam = made->parameters.data();
    made->cParams = made->parameters.size();
    made->funckind = FUNC_DISPATCH;
    made->invkind = member->kind;
    made->callconv = CC_STDCALL;
    made->elemdescFunc =
        Describe(member->kind & (INVOKE_PROPERTYPUT | INVOKE_PROPERTYPUTREF) ? VARTYPE{VT_VOID}
                                                                             : member->type);
    *function = made.release();
    return S_OK;
}

HRESULT Type::GetVarDesc(UINT index, VARDESC** variable) {
    *variable = nullptr;
    const InterfaceMember* member = FindMember(index, true);
    if (!member)
        return TYPE_E_ELEMENTNOTFOUND;
    *variable = new VARDESC{};
    (*variable)->memid = member->id;
    (*variable)->elemdescVar = Describe(member->type);
    (*variable)->wVarFlags = member->isReadOnly ? VARFLAG_FREADONLY : 0;
    (*variable)->varkind = VAR_DISPATCH;
    return S_OK;
}

HRESULT Type::GetNames(MEMBERID id, BSTR* names, UINT capacity, UINT* count) {
    *count = 0;
    const InterfaceMember* member = FindMember(id);
    if (!member)
        return TYPE_E_ELEMENTNOTFOUND;
    const UINT all = 1 + member->parameters.size();
    for (; *count < std::min(all, capacity); ++*count) {
        const std::string& name = *count ? member->parameters[*count - 1].name : member->name;
        if (const HRESULT result = GiveText(name, &names[*count]); FAILED(result))
            return result;
    }
    return S_OK;
}

HRESULT Type::GetRefTypeOfImplType(UINT index, HREFTYPE* reference) {
    if (index >= fType.implemented.size())
        return TYPE_E_ELEMENTNOTFOUND;
    *reference = fType.implemented[index].type;
    return S_OK;
}

HRESULT Type::GetImplTypeFlags(UINT index, INT* flags) {
    if (index >= fType.implemented.size())
        return TYPE_E_ELEMENTNOTFOUND;
    *flags = fType.implemented[index].flags;
    return S_OK;
}

HRESULT Type::GetRefTypeInfo(HREFTYPE reference, ITypeInfo** info) {
    return fLibrary->GetTypeInfo(reference, info);
}

// The first name is a member's, the others those of its arguments, whose numbers are their places.
HRESULT Type::GetIDsOfNames(OLECHAR** names, UINT count, MEMBERID* ids) {
    std::fill_n(ids, count, DISPID_UNKNOWN);
    if (!count || std::count(names, names + count, nullptr))
        return E_INVALIDARG;
    const std::u16string wanted = Folded(AnsiFromWide(names[0]));
    const InterfaceMember* member = nullptr;
    for (const InterfaceMember& each : fType.members)
        if (IsSameName(each.name, wanted)) {
            member = &each;
            break;
        }
    if (!member)
        return DISP_E_UNKNOWNNAME;
    ids[0] = member->id;
    HRESULT result = S_OK;
    for (UINT i = 1; i < count; ++i) {
        const std::u16string argument = Folded(AnsiFromWide(names[i]));
        for (size_t place = 0; place < member->parameters.size(); ++place)
            if (IsSameName(member->parameters[place].name, argument))
                ids[i] = place;
        if (ids[i] == DISPID_UNKNOWN)
            result = DISP_E_UNKNOWNNAME;
    }
    return result;
}

HRESULT Type::GetDocumentation(MEMBERID id, BSTR* name, BSTR* text, DWORD* helpContext,
                               BSTR* helpFile) {
    if (id == DISPID_UNKNOWN)
        return Document(fType.name, fType.help, name, text, helpContext, helpFile);
    const InterfaceMember* member = FindMember(id);
    return member ? Document(member->name, member->help, name, text, helpContext, helpFile)
                  : TYPE_E_ELEMENTNOTFOUND;
}

HRESULT Type::GetContainingTypeLib(ITypeLib** library, UINT* index) {
    *library = Held<ITypeLib>(fLibrary).Detach();
    if (index)
        *index = fIndex;
    return S_OK;
}

// The library beside a module, or the file itself.
HRESULT LoadFile(const std::string& path, Held<Library>& library) {
    const std::string file = std::filesystem::path(path).replace_extension(".tlb");
    const std::optional<std::string> text = ReadWholeFile(file);
    if (!text)
        return TYPE_E_CANTLOADLIBRARY;
    try {
        library = new Library(ReadInterfaceText(*text), file);
        return S_OK;
    } catch (const InterfaceMistake&) {
        return TYPE_E_INVDATAREAD;
    }
}

// --- In the registry ---

std::string KeyOfLibrary(REFGUID guid) {
    return "TypeLib\\" + TextOfGuid(guid);
}

// As the classes of a server name the version of their library.
std::string KeyOfLibrary(REFGUID guid, WORD major, WORD minor) {
    return KeyOfLibrary(guid) + "\\" + std::to_string(major) + "." + std::to_string(minor);
}

// The newest minor version at least as new as one; nothing when there is none.
std::optional<WORD> FindMinorVersion(REFGUID guid, WORD major, WORD atLeast) {
    HKEY key;
    if (RegOpenKeyEx(HKEY_CLASSES_ROOT, KeyOfLibrary(guid).c_str(), 0, KEY_READ, &key))
        return std::nullopt;
    const std::string prefix = std::to_string(major) + ".";
    std::optional<WORD> newest;
    char name[256];
    for (DWORD i = 0; RegEnumKey(key, i, name, sizeof name) == ERROR_SUCCESS; ++i) {
        const std::string_view version = name;
        WORD minor;
        if (version.starts_with(prefix) &&
            std::from_chars(name + prefix.size(), name + version.size(), minor).ec == std::errc() &&
            minor >= newest.value_or(atLeast))
            newest = minor;
    }
    RegCloseKey(key);
    return newest;
}

bool DeleteKey(HKEY parent, const std::string& name) {
    HKEY key;
    if (RegOpenKeyEx(parent, name.c_str(), 0, KEY_ALL_ACCESS, &key))
        return false;
    char subkey[256];
    while (RegEnumKey(key, 0, subkey, sizeof subkey) == ERROR_SUCCESS && DeleteKey(key, subkey))
        ;
    RegCloseKey(key);
    return RegDeleteKey(parent, name.c_str()) == ERROR_SUCCESS;
}

}  // namespace

std::optional<TypePlace> FindPlace(ITypeInfo* info) {
    void* object = nullptr;
    if (!info || FAILED(info->QueryInterface(kOwnType, &object)))
        return std::nullopt;
    auto* type = static_cast<Type*>(object);
    const TypePlace place = type->GetPlace();
    type->Release();
    return place;
}

Held<ITypeInfo> ReadType(const TypePlace& place) {
    Held<Library> library;
    Held<ITypeInfo> type;
    if (SUCCEEDED(LoadFile(place.file, library)))
        library->GetTypeInfoOfGuid(place.guid, type.Receive());
    return type;
}

}  // namespace platform

using namespace platform;

HRESULT LoadTypeLib(const OLECHAR* file, ITypeLib** library) {
    *library = nullptr;
    const std::string path = HostPath(file ? file : u"");
    if (path.empty())
        return TYPE_E_CANTLOADLIBRARY;
    Held<Library> loaded;
    const HRESULT result = LoadFile(std::filesystem::absolute(path), loaded);
    *library = loaded.Detach();
    return result;
}

HRESULT LoadRegTypeLib(REFGUID guid, WORD major, WORD minor, LCID, ITypeLib** library) {
    *library = nullptr;
    const std::optional<WORD> found = FindMinorVersion(guid, major, minor);
    const std::optional<std::string> path =
        found ? ClassesText(KeyOfLibrary(guid, major, *found) + "\\0\\win32") : std::nullopt;
    return path ? LoadTypeLib(WideFromAnsi(*path).c_str(), library) : TYPE_E_LIBNOTREGISTERED;
}

HRESULT RegisterTypeLib(ITypeLib* library, const OLECHAR* path, const OLECHAR* helpFolder) {
    if (!library || !path)
        return E_INVALIDARG;
    TLIBATTR* attributes;
    HRESULT result = library->GetLibAttr(&attributes);
    if (FAILED(result))
        return result;
    const std::string key =
        KeyOfLibrary(attributes->guid, attributes->wMajorVerNum, attributes->wMinorVerNum);
    library->ReleaseTLibAttr(attributes);
    BSTR help = nullptr;
    library->GetDocumentation(-1, nullptr, &help, nullptr, nullptr);
    const bool isDone =
        SetClassesText(key, AnsiFromWide({help ? help : u"", SysStringLen(help)})) &&
        SetClassesText(key + "\\0\\win32", AnsiFromWide(path)) &&
        (!helpFolder || SetClassesText(key + "\\HELPDIR", AnsiFromWide(helpFolder)));
    SysFreeString(help);
    return isDone ? S_OK : TYPE_E_REGISTRYACCESS;
}

HRESULT UnRegisterTypeLib(REFGUID guid, WORD major, WORD minor, LCID, SYSKIND) {
    if (!DeleteKey(HKEY_CLASSES_ROOT, KeyOfLibrary(guid, major, minor)))
        return TYPE_E_REGISTRYACCESS;
    // Once the last version has gone; other versions keep the key.
    RegDeleteKey(HKEY_CLASSES_ROOT, KeyOfLibrary(guid).c_str());
    return S_OK;
}

HRESULT DispGetIDsOfNames(ITypeInfo* info, OLECHAR** names, UINT count, DISPID* ids) {
    return info ? info->GetIDsOfNames(names, count, ids) : E_INVALIDARG;
}
