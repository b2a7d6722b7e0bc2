// Objects that consist of kept pictures.
#pragma once

#include "ole/documents/keptpictures.h"
#include "oleobject.h"

namespace platform {

// An object in a document that has no server, or none at the moment: it can be shown, copied and
// saved with its pictures, and knows nothing else. Derived classes add the rest.
class KeptObject
    : public Implements<IOleObject, IViewObject2, IOleCache, IPersistStorage, IDataObject> {
public:
    explicit KeptObject(REFCLSID clsid) : fClass(clsid) {}

    // IOleObject
    HRESULT SetClientSite(IOleClientSite* site) override;
    HRESULT GetClientSite(IOleClientSite** site) override;
    HRESULT SetHostNames(const OLECHAR*, const OLECHAR*) override { return S_OK; }
    HRESULT Close(DWORD saving) override;
    HRESULT SetMoniker(DWORD, IMoniker*) override { return S_OK; }
    HRESULT GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) override;
    HRESULT InitFromData(IDataObject*, BOOL, DWORD) override { return E_NOTIMPL; }
    HRESULT GetClipboardData(DWORD, IDataObject** data) override;
    HRESULT DoVerb(LONG, MSG*, IOleClientSite*, LONG, HWND, const RECT*) override {
        return OLEOBJ_E_NOVERBS;
    }
    HRESULT EnumVerbs(IEnumOLEVERB** enumerator) override;
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(CLSID* clsid) override { return *clsid = fClass, S_OK; }
    HRESULT GetUserType(DWORD form, OLECHAR** text) override;
    HRESULT SetExtent(DWORD, SIZE*) override { return OLE_E_NOTRUNNING; }
    HRESULT GetExtent(DWORD aspect, SIZE* himetric) override {
        return fPictures.GetExtent(aspect, himetric);
    }
    HRESULT Advise(IAdviseSink* sink, DWORD* connection) override;
    HRESULT Unadvise(DWORD connection) override;
    HRESULT EnumAdvise(IEnumSTATDATA** enumerator) override;
    HRESULT GetMiscStatus(DWORD, DWORD* status) override { return *status = 0, S_OK; }
    HRESULT SetColorScheme(LOGPALETTE*) override { return E_NOTIMPL; }

    // IViewObject2
    HRESULT Draw(DWORD aspect, LONG index, void* aspectInfo, DVTARGETDEVICE* target,
                 HDC targetDevice, HDC dc, const RECT* bounds, const RECT* metafileBounds,
                 BOOL (*goesOn)(ULONG_PTR), ULONG_PTR parameter) override;
    HRESULT GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE** colors) override {
        return *colors = nullptr, S_FALSE;
    }
    HRESULT Freeze(DWORD, LONG, void*, DWORD* freeze) override { return *freeze = 0, E_NOTIMPL; }
    HRESULT Unfreeze(DWORD) override { return OLE_E_NOCONNECTION; }
    HRESULT SetAdvise(DWORD aspects, DWORD flags, IAdviseSink* sink) override;
    HRESULT GetAdvise(DWORD* aspects, DWORD* flags, IAdviseSink** sink) override;
    HRESULT GetExtent(DWORD aspect, LONG, DVTARGETDEVICE*, SIZE* himetric) override {
        return GetExtent(aspect, himetric);
    }

    // IOleCache
    HRESULT Cache(FORMATETC* format, DWORD flags, DWORD* connection) override;
    HRESULT Uncache(DWORD connection) override;
    HRESULT EnumCache(IEnumSTATDATA** enumerator) override;
    HRESULT InitCache(IDataObject*) override { return E_NOTIMPL; }
    HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) override;

    // IPersistStorage
    HRESULT GetClassID(CLSID* clsid) override { return *clsid = fClass, S_OK; }
    HRESULT IsDirty() override { return fIsDirty ? S_OK : S_FALSE; }
    HRESULT InitNew(IStorage*) override { return S_OK; }
    HRESULT Load(IStorage* storage) override { return fPictures.Load(storage); }
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override;
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }

    // IDataObject: the pictures, in every format that they have.
    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override {
        return fPictures.Get(*format, *medium);
    }
    HRESULT GetDataHere(FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    HRESULT QueryGetData(FORMATETC* format) override;
    HRESULT GetCanonicalFormatEtc(FORMATETC* in, FORMATETC* out) override;
    HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** enumerator) override;
    HRESULT DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD* connection) override {
        return *connection = 0, OLE_E_ADVISENOTSUPPORTED;
    }
    HRESULT DUnadvise(DWORD) override { return OLE_E_ADVISENOTSUPPORTED; }
    HRESULT EnumDAdvise(IEnumSTATDATA** enumerator) override {
        return *enumerator = nullptr, OLE_E_ADVISENOTSUPPORTED;
    }

protected:
    // An aspect looks different now, and wants to be saved.
    void Changed(DWORD aspect);

    const CLSID fClass;
    KeptPictures fPictures;
    Held<IOleClientSite> fSite;
    Held<IOleAdviseHolder> fListeners;  // null until there is one
    bool fIsDirty = false;

private:
    Held<IAdviseSink> fViewer;
    DWORD fViewedAspects = 0;
    DWORD fViewerFlags = 0;
};

// A picture that stands in a document for itself: one of the two classes below.
inline constexpr CLSID kMetafileClass = OleGuid(0x00000315);
inline constexpr CLSID kBitmapClass = OleGuid(0x00000316);
inline bool IsStaticClass(REFCLSID clsid) {
    return clsid == kMetafileClass || clsid == kBitmapClass;
}
Held<KeptObject> MakeStaticPicture(REFCLSID clsid);

// Stands in for an object whose class isn't registered here: it shows the last picture, and saves
// what it was loaded from.
Held<KeptObject> MakeStandIn(REFCLSID clsid);

}  // namespace platform
