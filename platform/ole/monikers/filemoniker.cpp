#include <filesystem>
#include <sys/stat.h>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "ole/monikers/monikers.h"
#include "ole/storage/elements.h"

namespace platform {
namespace {

class FileMoniker final : public Moniker {
public:
    // The same file has the same name, however it was called.
    bool SetPath(std::u16string_view path) {
        const std::string host = path.empty() ? "" : HostPath(path);
        if (!host.empty())
            fHostPath = std::filesystem::absolute(host).lexically_normal();
        return !host.empty();
    }

    HRESULT BindToObject(IBindCtx* context, IMoniker* left, REFIID iid, void** object) override {
        *object = nullptr;
        if (left)
            return E_INVALIDARG;
        Held<IUnknown> bound = FindRunning(this);
        const HRESULT result = bound ? S_OK : Open(context, bound);
        if (FAILED(result))
            return result;
        context->RegisterObjectBound(bound.Get());
        return bound->QueryInterface(iid, object);
    }

    HRESULT GetTimeOfLastChange(IBindCtx* context, IMoniker* left, FILETIME* time) override {
        if (SUCCEEDED(Moniker::GetTimeOfLastChange(context, left, time)))
            return S_OK;
        struct stat status;
        if (stat(fHostPath.c_str(), &status))
            return MK_E_CANTOPENFILE;
        *time = FileTimeOf(status.st_mtim);
        return S_OK;
    }

    HRESULT IsSystemMoniker(DWORD* kind) override {
        *kind = MKSYS_FILEMONIKER;
        return S_OK;
    }
    HRESULT GetClassID(CLSID* clsid) override {
        *clsid = kFileMonikerClass;
        return S_OK;
    }
    HRESULT Load(IStream* stream) override {
        std::u16string path;
        const HRESULT result = LoadText(stream, path);
        return FAILED(result) ? result : SetPath(path) ? S_OK : MK_E_SYNTAX;
    }
    HRESULT Save(IStream* stream, BOOL) override { return SaveText(stream, GetName()); }

protected:
    std::u16string GetName() const override { return WideFromAnsi(OutwardPath(fHostPath)); }

private:
    // Has an object of the file's class load it.
    HRESULT Open(IBindCtx* context, Held<IUnknown>& object) const {
        const std::u16string name = GetName();
        CLSID clsid;
        HRESULT result = GetClassFile(name.c_str(), &clsid);
        Held<IClassFactory> factory;
        if (SUCCEEDED(result))
            result = CoGetClassObject(clsid, CLSCTX_INPROC_SERVER, nullptr, IID_IClassFactory,
                                      factory.ReceiveAny());
        Held<IPersistFile> file;
        if (SUCCEEDED(result))
            result = factory->CreateInstance(nullptr, IID_IPersistFile, file.ReceiveAny());
        BIND_OPTS options = {sizeof options, 0, STGM_READWRITE, 0};
        context->GetBindOptions(&options);
        if (SUCCEEDED(result))
            result = file->Load(name.c_str(), options.grfMode);
        object = file;
        return result;
    }

    std::string fHostPath;
};

}  // namespace

Held<IMoniker> NewFileMoniker() {
    return new FileMoniker;
}

}  // namespace platform

using namespace platform;

HRESULT CreateFileMoniker(const OLECHAR* path, IMoniker** moniker) {
    const Held<FileMoniker> made = new FileMoniker;
    const bool isPath = path && made->SetPath(path);
    *moniker = isPath ? Held<IMoniker>(made).Detach() : nullptr;
    return isPath ? S_OK : MK_E_SYNTAX;
}
