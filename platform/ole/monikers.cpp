#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "objidl.h"
#include "ole/identifiers.h"
#include "oleobject.h"

using namespace platform;

namespace {

class BindContext final : public Implements<IBindCtx> {
public:
    HRESULT RegisterObjectBound(IUnknown* object) override {
        fBound.push_back(object);
        return S_OK;
    }
    HRESULT RevokeObjectBound(IUnknown* object) override {
        for (auto bound = fBound.begin(); bound != fBound.end(); ++bound)
            if (bound->Get() == object) {
                const Held<IUnknown> last = *bound;
                fBound.erase(bound);
                return S_OK;
            }
        return MK_E_NOOBJECT;
    }
    HRESULT ReleaseBoundObjects() override {
        std::exchange(fBound, {});
        return S_OK;
    }
    HRESULT SetBindOptions(BIND_OPTS* options) override {
        fOptions = *options;
        return S_OK;
    }
    HRESULT GetBindOptions(BIND_OPTS* options) override {
        *options = fOptions;
        return S_OK;
    }
    HRESULT GetRunningObjectTable(IRunningObjectTable** table) override {
        *table = nullptr;
        return E_NOTIMPL;
    }
    HRESULT RegisterObjectParam(OLECHAR* key, IUnknown* object) override {
        fParameters[key] = object;
        return S_OK;
    }
    HRESULT GetObjectParam(OLECHAR* key, IUnknown** object) override {
        const auto found = fParameters.find(key);
        *object = found == fParameters.end() ? nullptr : Held<IUnknown>(found->second).Detach();
        return *object ? S_OK : E_FAIL;
    }
    HRESULT EnumObjectParam(IEnumString** enumerator) override {
        *enumerator = nullptr;
        return E_NOTIMPL;
    }
    HRESULT RevokeObjectParam(OLECHAR* key) override {
        return fParameters.erase(key) ? S_OK : S_FALSE;
    }

private:
    std::vector<Held<IUnknown>> fBound;
    std::map<std::u16string, Held<IUnknown>> fParameters;
    BIND_OPTS fOptions = {sizeof fOptions, 0, STGM_READWRITE, 0};
};

// The name of a file. It can be shown and compared; objects aren't reached by it yet.
class FileMoniker final : public Implements<IMoniker> {
public:
    explicit FileMoniker(std::u16string path) : fPath(std::move(path)) {}

    HRESULT GetDisplayName(IBindCtx*, IMoniker*, OLECHAR** name) override {
        *name = NewTaskText(fPath);
        return *name ? S_OK : E_OUTOFMEMORY;
    }
    HRESULT IsEqual(IMoniker* other) override {
        OLECHAR* name = nullptr;
        if (!other || FAILED(other->GetDisplayName(nullptr, nullptr, &name)))
            return S_FALSE;
        const bool isSame = fPath == name;
        CoTaskMemFree(name);
        return isSame ? S_OK : S_FALSE;
    }
    HRESULT Hash(DWORD* hash) override {
        *hash = static_cast<DWORD>(std::hash<std::u16string>()(fPath));
        return S_OK;
    }
    HRESULT IsSystemMoniker(DWORD* kind) override {
        *kind = MKSYS_FILEMONIKER;
        return S_OK;
    }
    HRESULT GetClassID(CLSID* clsid) override {
        *clsid = OleGuid(0x00000303);
        return S_OK;
    }
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT Enum(BOOL, IEnumMoniker** enumerator) override {
        *enumerator = nullptr;  // it has no parts
        return S_OK;
    }

    HRESULT Load(IStream*) override { return E_NOTIMPL; }
    HRESULT Save(IStream*, BOOL) override { return E_NOTIMPL; }
    HRESULT GetSizeMax(ULARGE_INTEGER*) override { return E_NOTIMPL; }
    HRESULT BindToObject(IBindCtx*, IMoniker*, REFIID, void** object) override {
        return Refuse(object);
    }
    HRESULT BindToStorage(IBindCtx*, IMoniker*, REFIID, void** storage) override {
        return Refuse(storage);
    }
    HRESULT Reduce(IBindCtx*, DWORD, IMoniker**, IMoniker** reduced) override {
        return Refuse(reduced);
    }
    HRESULT ComposeWith(IMoniker*, BOOL, IMoniker** composite) override {
        return Refuse(composite);
    }
    HRESULT IsRunning(IBindCtx*, IMoniker*, IMoniker*) override { return S_FALSE; }
    HRESULT GetTimeOfLastChange(IBindCtx*, IMoniker*, FILETIME*) override { return E_NOTIMPL; }
    HRESULT Inverse(IMoniker** inverse) override { return Refuse(inverse); }
    HRESULT CommonPrefixWith(IMoniker*, IMoniker** prefix) override { return Refuse(prefix); }
    HRESULT RelativePathTo(IMoniker*, IMoniker** path) override { return Refuse(path); }
    HRESULT ParseDisplayName(IBindCtx*, IMoniker*, OLECHAR*, ULONG* eaten,
                             IMoniker** moniker) override {
        *eaten = 0;
        return Refuse(moniker);
    }

private:
    template <class T>
    static HRESULT Refuse(T** result) {
        *result = nullptr;
        return E_NOTIMPL;
    }

    const std::u16string fPath;
};

bool IsFile(std::u16string_view name) {
    const std::string path = name.empty() ? "" : HostPath(name);
    std::error_code error;
    return !path.empty() && std::filesystem::is_regular_file(path, error);
}

}  // namespace

HRESULT CreateBindCtx(DWORD reserved, IBindCtx** context) {
    *context = reserved ? nullptr : Held<IBindCtx>(new BindContext).Detach();
    return reserved ? E_INVALIDARG : S_OK;
}

HRESULT MkParseDisplayName(IBindCtx*, const OLECHAR* name, ULONG* eaten, IMoniker** moniker) {
    *eaten = 0;
    *moniker = nullptr;
    const std::u16string_view all = name ? name : u"";
    if (all.empty())
        return MK_E_SYNTAX;
    if (IsFile(all)) {
        const std::string path = std::filesystem::absolute(HostPath(all));
        *eaten = all.size();
        *moniker = Held<IMoniker>(new FileMoniker(WideFromAnsi(OutwardPath(path)))).Detach();
        return S_OK;
    }
    // An item of a file follows its name, and a "!".
    for (size_t end = all.rfind(u'!'); end != all.npos && end; end = all.rfind(u'!', end - 1))
        if (IsFile(all.substr(0, end))) {
            *eaten = end;
            return MK_E_SYNTAX;
        }
    return MK_E_CANTOPENFILE;
}
