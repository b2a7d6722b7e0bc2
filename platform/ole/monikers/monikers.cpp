#include "ole/monikers/monikers.h"

#include <filesystem>
#include <map>

#include "kernel/paths.h"
#include "ole/identifiers.h"

namespace platform {
namespace {

constexpr DWORD kLongestText = 32767;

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
        return ::GetRunningObjectTable(0, table);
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

bool IsFile(std::u16string_view name) {
    const std::string path = name.empty() ? "" : HostPath(name);
    std::error_code error;
    return !path.empty() && std::filesystem::is_regular_file(path, error);
}

template <class T>
HRESULT Refuse(T** result) {
    *result = nullptr;
    return E_NOTIMPL;
}

}  // namespace

HRESULT Moniker::GetDisplayName(IBindCtx*, IMoniker*, OLECHAR** name) {
    *name = NewTaskText(GetName());
    return *name ? S_OK : E_OUTOFMEMORY;
}

HRESULT Moniker::IsEqual(IMoniker* other) {
    return other && NameOf(other) == GetName() ? S_OK : S_FALSE;
}

HRESULT Moniker::Hash(DWORD* hash) {
    *hash = static_cast<DWORD>(std::hash<std::u16string>()(GetName()));
    return S_OK;
}

HRESULT Moniker::IsRunning(IBindCtx*, IMoniker*, IMoniker*) {
    return FindRunning(this) ? S_OK : S_FALSE;
}

HRESULT Moniker::GetTimeOfLastChange(IBindCtx*, IMoniker*, FILETIME* time) {
    Held<IRunningObjectTable> table;
    const HRESULT result = GetRunningObjectTable(0, table.Receive());
    return FAILED(result) ? result : table->GetTimeOfLastChange(this, time);
}

HRESULT Moniker::ComposeWith(IMoniker* right, BOOL onlyIfNotGeneric, IMoniker** composite) {
    *composite = nullptr;
    return onlyIfNotGeneric ? MK_E_NEEDGENERIC : CreateGenericComposite(this, right, composite);
}

HRESULT Moniker::Enum(BOOL, IEnumMoniker** enumerator) {
    *enumerator = nullptr;  // it has no parts
    return S_OK;
}

HRESULT Moniker::BindToStorage(IBindCtx*, IMoniker*, REFIID, void** storage) {
    return Refuse(storage);
}

HRESULT Moniker::Reduce(IBindCtx*, DWORD, IMoniker**, IMoniker** reduced) {
    return Refuse(reduced);
}

HRESULT Moniker::Inverse(IMoniker** inverse) {
    return Refuse(inverse);
}

HRESULT Moniker::CommonPrefixWith(IMoniker*, IMoniker** prefix) {
    return Refuse(prefix);
}

HRESULT Moniker::RelativePathTo(IMoniker*, IMoniker** path) {
    return Refuse(path);
}

HRESULT Moniker::ParseDisplayName(IBindCtx*, IMoniker*, OLECHAR*, ULONG* eaten,
                                  IMoniker** moniker) {
    *eaten = 0;
    return Refuse(moniker);
}

HRESULT Moniker::GetSizeMax(ULARGE_INTEGER*) {
    return E_NOTIMPL;
}

std::u16string NameOf(IMoniker* moniker) {
    OLECHAR* text = nullptr;
    if (FAILED(moniker->GetDisplayName(nullptr, nullptr, &text)) || !text)
        return {};
    const std::u16string name = text;
    CoTaskMemFree(text);
    return name;
}

std::u16string GetFileOf(IMoniker* moniker) {
    Held<IMoniker> first = moniker;
    Held<IEnumMoniker> parts;
    if (moniker && SUCCEEDED(moniker->Enum(TRUE, parts.Receive())) && parts)
        parts->Next(1, first.Receive(), nullptr);
    DWORD kind = MKSYS_NONE;
    if (first)
        first->IsSystemMoniker(&kind);
    return kind == MKSYS_FILEMONIKER ? NameOf(first.Get()) : u"";
}

HRESULT LoadMoniker(IStream* stream, Held<IMoniker>& moniker, bool isPart) {
    moniker.Clear();
    CLSID clsid;
    const HRESULT result = ReadAll(stream, &clsid, sizeof clsid);
    if (FAILED(result) || clsid == CLSID_NULL)
        return result;
    moniker = clsid == kFileMonikerClass                   ? NewFileMoniker()
              : clsid == kItemMonikerClass                 ? NewItemMoniker()
              : clsid == kCompositeMonikerClass && !isPart ? NewCompositeMoniker()
                                                           : nullptr;
    return moniker ? moniker->Load(stream) : REGDB_E_CLASSNOTREG;
}

HRESULT ReadAll(IStream* stream, void* buffer, ULONG size) {
    ULONG read = 0;
    const HRESULT result = stream->Read(buffer, size, &read);
    return FAILED(result) ? result : read == size ? S_OK : STG_E_READFAULT;
}

HRESULT SaveText(IStream* stream, std::u16string_view text) {
    const auto length = static_cast<DWORD>(text.size());
    const HRESULT result = stream->Write(&length, sizeof length, nullptr);
    return FAILED(result) ? result : stream->Write(text.data(), length * sizeof(char16_t), nullptr);
}

HRESULT LoadText(IStream* stream, std::u16string& text) {
    DWORD length = 0;
    const HRESULT result = ReadAll(stream, &length, sizeof length);
    if (FAILED(result) || length > kLongestText)
        return FAILED(result) ? result : STG_E_READFAULT;
    text.resize(length);
    return ReadAll(stream, text.data(), length * sizeof(char16_t));
}

}  // namespace platform

using namespace platform;

HRESULT CreateBindCtx(DWORD reserved, IBindCtx** context) {
    *context = reserved ? nullptr : Held<IBindCtx>(new BindContext).Detach();
    return reserved ? E_INVALIDARG : S_OK;
}

HRESULT MkParseDisplayName(IBindCtx*, const OLECHAR* name, ULONG* eaten, IMoniker** moniker) {
    *eaten = 0;
    *moniker = nullptr;
    const std::u16string all = name ? name : u"";
    if (all.empty())
        return MK_E_SYNTAX;
    size_t end = all.size();
    while (end != all.npos && !IsFile(all.substr(0, end)))
        end = end ? all.rfind(u'!', end - 1) : all.npos;
    if (end == all.npos)
        return MK_E_CANTOPENFILE;

    *eaten = static_cast<ULONG>(end);
    Held<IMoniker> file, item;
    HRESULT result = CreateFileMoniker(all.substr(0, end).c_str(), file.Receive());
    if (SUCCEEDED(result) && end < all.size())
        result = CreateItemMoniker(u"!", all.c_str() + end + 1, item.Receive());
    if (SUCCEEDED(result))
        result = CreateGenericComposite(file.Get(), item.Get(), moniker);
    if (SUCCEEDED(result))
        *eaten = static_cast<ULONG>(all.size());
    return result;
}

HRESULT OleSaveToStream(IPersistStream* object, IStream* stream) {
    CLSID clsid;
    HRESULT result = object->GetClassID(&clsid);
    if (SUCCEEDED(result))
        result = stream->Write(&clsid, sizeof clsid, nullptr);
    return SUCCEEDED(result) ? object->Save(stream, TRUE) : result;
}
