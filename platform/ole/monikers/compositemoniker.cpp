#include "ole/monikers/monikers.h"
#include "oleenumerators.h"

namespace platform {
namespace {

using Parts = std::vector<Held<IMoniker>>;

class CompositeMoniker final : public Moniker {
public:
    explicit CompositeMoniker(Parts parts = {}) : fParts(std::move(parts)) {}

    // The last part looks for the object in what the others name.
    HRESULT BindToObject(IBindCtx* context, IMoniker* left, REFIID iid, void** object) override {
        *object = nullptr;
        if (left || fParts.empty())
            return E_INVALIDARG;
        if (const Held<IUnknown> running = FindRunning(this))
            return running->QueryInterface(iid, object);
        return fParts.back()->BindToObject(context, GetOthers().Get(), iid, object);
    }

    HRESULT IsRunning(IBindCtx* context, IMoniker* left, IMoniker* newlyRunning) override {
        if (left || fParts.empty())
            return S_FALSE;
        return Moniker::IsRunning(context, nullptr, newlyRunning) == S_OK
                   ? S_OK
                   : fParts.back()->IsRunning(context, GetOthers().Get(), newlyRunning);
    }

    HRESULT GetTimeOfLastChange(IBindCtx* context, IMoniker* left, FILETIME* time) override {
        const HRESULT result = Moniker::GetTimeOfLastChange(context, left, time);
        return SUCCEEDED(result) || fParts.empty()
                   ? result
                   : fParts.front()->GetTimeOfLastChange(context, left, time);
    }

    HRESULT Enum(BOOL forward, IEnumMoniker** enumerator) override {
        std::vector<IMoniker*> parts;
        for (const Held<IMoniker>& part : fParts)
            parts.push_back(part.Get());
        if (!forward)
            std::ranges::reverse(parts);
        return Enumerate(parts, enumerator);
    }

    HRESULT IsSystemMoniker(DWORD* kind) override {
        *kind = MKSYS_GENERICCOMPOSITE;
        return S_OK;
    }
    HRESULT GetClassID(CLSID* clsid) override {
        *clsid = kCompositeMonikerClass;
        return S_OK;
    }

    HRESULT Load(IStream* stream) override {
        DWORD count = 0;
        HRESULT result = ReadAll(stream, &count, sizeof count);
        for (Parts parts; SUCCEEDED(result); --count) {
            if (!count) {
                fParts = std::move(parts);
                return S_OK;
            }
            Held<IMoniker> part;
            result = LoadMoniker(stream, part, true);
            if (!part)
                return FAILED(result) ? result : MK_E_SYNTAX;
            parts.push_back(std::move(part));
        }
        return result;
    }
    HRESULT Save(IStream* stream, BOOL) override {
        const auto count = static_cast<DWORD>(fParts.size());
        HRESULT result = stream->Write(&count, sizeof count, nullptr);
        for (const Held<IMoniker>& part : fParts)
            if (SUCCEEDED(result))
                result = OleSaveToStream(part.Get(), stream);
        return result;
    }

protected:
    std::u16string GetName() const override {
        std::u16string name;
        for (const Held<IMoniker>& part : fParts)
            name += NameOf(part.Get());
        return name;
    }

private:
    Held<IMoniker> GetOthers() const {
        return fParts.size() == 2
                   ? fParts.front()
                   : Held<IMoniker>(new CompositeMoniker(Parts(fParts.begin(), fParts.end() - 1)));
    }

    Parts fParts;
};

void AddParts(IMoniker* moniker, Parts& parts) {
    Held<IEnumMoniker> enumerator;
    moniker->Enum(TRUE, enumerator.Receive());
    if (!enumerator)
        return parts.push_back(moniker);
    for (Held<IMoniker> part; enumerator->Next(1, part.Receive(), nullptr) == S_OK;)
        parts.push_back(part);
}

}  // namespace

Held<IMoniker> NewCompositeMoniker() {
    return new CompositeMoniker;
}

}  // namespace platform

using namespace platform;

HRESULT CreateGenericComposite(IMoniker* first, IMoniker* rest, IMoniker** composite) {
    Parts parts;
    for (IMoniker* moniker : {first, rest})
        if (moniker)
            AddParts(moniker, parts);
    *composite = (parts.size() > 1    ? Held<IMoniker>(new CompositeMoniker(std::move(parts)))
                  : parts.size() == 1 ? parts.front()
                                      : nullptr)
                     .Detach();
    return S_OK;
}
