#include <string>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "ole/documents/keptobject.h"
#include "ole/identifiers.h"
#include "res/texts.h"
#include "winuser.h"

namespace platform {
namespace {

class StaticPicture final : public KeptObject {
public:
    using KeptObject::KeptObject;

    HRESULT DoVerb(LONG, MSG*, IOleClientSite*, LONG, HWND, const RECT*) override {
        return OLE_E_STATIC;
    }
    HRESULT GetUserType(DWORD, OLECHAR** text) override {
        *text = NewTaskText(WideFromAnsi(SystemText(kStaticPictureText)));
        return *text ? S_OK : E_OUTOFMEMORY;
    }
    HRESULT SetExtent(DWORD, SIZE*) override { return OLE_E_STATIC; }
    HRESULT GetMiscStatus(DWORD, DWORD* status) override {
        return *status = OLEMISC_STATIC | OLEMISC_CANTLINKINSIDE, S_OK;
    }
};

class StandIn final : public KeptObject {
public:
    using KeptObject::KeptObject;

    HRESULT Load(IStorage* storage) override {
        fStorage = storage;
        OLECHAR* type = nullptr;
        ReadFmtUserTypeStg(storage, nullptr, &type);
        fType = type ? type : u"";
        CoTaskMemFree(type);
        KeptObject::Load(storage);  // it may have none that can be read
        return S_OK;
    }
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override {
        if (!sameAsLoad) {
            const HRESULT result =
                fStorage ? fStorage->CopyTo(0, nullptr, nullptr, storage) : E_UNEXPECTED;
            if (FAILED(result))
                return result;
        }
        return fIsDirty ? KeptObject::Save(storage, sameAsLoad) : S_OK;
    }
    HRESULT SaveCompleted(IStorage* storage) override {
        if (storage)
            fStorage = storage;
        return S_OK;
    }
    HRESULT HandsOffStorage() override { return fStorage.Clear(), S_OK; }

    HRESULT GetUserType(DWORD, OLECHAR** text) override {
        *text = fType.empty() ? nullptr : NewTaskText(fType);
        return *text ? S_OK : REGDB_E_CLASSNOTREG;
    }

    // Objects that keep no pictures show at least what they are.
    HRESULT Draw(DWORD aspect, LONG index, void* info, DVTARGETDEVICE* target, HDC device, HDC dc,
                 const RECT* bounds, const RECT* metafileBounds, BOOL (*goesOn)(ULONG_PTR),
                 ULONG_PTR parameter) override {
        const HRESULT result = KeptObject::Draw(aspect, index, info, target, device, dc, bounds,
                                                metafileBounds, goesOn, parameter);
        if (result != OLE_E_BLANK)
            return result;
        FillRect(dc, bounds, GetSysColorBrush(COLOR_BTNFACE));
        FrameRect(dc, bounds, GetSysColorBrush(COLOR_BTNSHADOW));
        const int state = SaveDC(dc);
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
        RECT place = *bounds;
        DrawText(dc, AnsiFromWide(fType).c_str(), -1, &place,
                 DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
        RestoreDC(dc, state);
        return S_OK;
    }

private:
    Held<IStorage> fStorage;
    std::u16string fType;
};

}  // namespace

Held<KeptObject> MakeStaticPicture(REFCLSID clsid) {
    return new StaticPicture(clsid);
}

Held<KeptObject> MakeStandIn(REFCLSID clsid) {
    return new StandIn(clsid);
}

}  // namespace platform
