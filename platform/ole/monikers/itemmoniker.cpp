#include "ole/monikers/monikers.h"

namespace platform {
namespace {

class ItemMoniker final : public Moniker {
public:
    ItemMoniker() = default;
    ItemMoniker(const OLECHAR* delimiter, const OLECHAR* item)
        : fDelimiter(delimiter ? delimiter : u""), fItem(item) {}

    HRESULT BindToObject(IBindCtx* context, IMoniker* left, REFIID iid, void** object) override {
        *object = nullptr;
        Held<IOleItemContainer> container;
        const HRESULT result = FindContainer(context, left, container);
        return FAILED(result) ? result
                              : container->GetObject(std::u16string(fItem).data(),
                                                     BINDSPEED_INDEFINITE, context, iid, object);
    }

    // Only a container that runs itself is asked.
    HRESULT IsRunning(IBindCtx* context, IMoniker* left, IMoniker* newlyRunning) override {
        Held<IOleItemContainer> container;
        return left && left->IsRunning(context, nullptr, newlyRunning) == S_OK &&
                       SUCCEEDED(FindContainer(context, left, container))
                   ? container->IsRunning(std::u16string(fItem).data())
                   : S_FALSE;
    }

    HRESULT IsSystemMoniker(DWORD* kind) override {
        *kind = MKSYS_ITEMMONIKER;
        return S_OK;
    }
    HRESULT GetClassID(CLSID* clsid) override {
        *clsid = kItemMonikerClass;
        return S_OK;
    }
    HRESULT Load(IStream* stream) override {
        const HRESULT result = LoadText(stream, fDelimiter);
        return FAILED(result) ? result : LoadText(stream, fItem);
    }
    HRESULT Save(IStream* stream, BOOL) override {
        const HRESULT result = SaveText(stream, fDelimiter);
        return FAILED(result) ? result : SaveText(stream, fItem);
    }

protected:
    std::u16string GetName() const override { return fDelimiter + fItem; }

private:
    static HRESULT FindContainer(IBindCtx* context, IMoniker* left,
                                 Held<IOleItemContainer>& container) {
        return left ? left->BindToObject(context, nullptr, IID_IOleItemContainer,
                                         container.ReceiveAny())
                    : E_INVALIDARG;
    }

    std::u16string fDelimiter, fItem;
};

}  // namespace

Held<IMoniker> NewItemMoniker() {
    return new ItemMoniker;
}

}  // namespace platform

using namespace platform;

HRESULT CreateItemMoniker(const OLECHAR* delimiter, const OLECHAR* item, IMoniker** moniker) {
    const bool isItem = item && *item;
    *moniker = isItem ? Held<IMoniker>(new ItemMoniker(delimiter, item)).Detach() : nullptr;
    return isItem ? S_OK : MK_E_SYNTAX;
}
