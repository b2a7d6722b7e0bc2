#include "ole/documents/keptobject.h"

#include "kernel/text.h"
#include "ole/documents/objectclasses.h"
#include "oleenumerators.h"
#include "winuser.h"

namespace platform {

namespace {

// Part of a server, which answers for it as for itself.
class ServersCache final : public KeptObject {
public:
    ServersCache(REFCLSID clsid, IUnknown* server) : KeptObject(clsid), fServer(server) {}

    IUnknown* GetInner() { return &fInner; }

    HRESULT QueryInterface(REFIID iid, void** object) override {
        return fServer->QueryInterface(iid, object);
    }
    ULONG AddRef() override { return fServer->AddRef(); }
    ULONG Release() override { return fServer->Release(); }

    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override {
        if (const auto view = Held<IViewObject2>::From(fServer))
            fPictures.Take(view.Get(), DVASPECT_CONTENT);  // the last one serves as well
        // Where the class is missing, this tells what it was.
        if (const std::string type = UserTypeOf(fClass, USERCLASSTYPE_FULL); !type.empty())
            WriteFmtUserTypeStg(storage, 0, WideFromAnsi(type).c_str());
        return KeptObject::Save(storage, sameAsLoad);
    }

private:
    // What the server holds, and asks for the other interfaces.
    class Inner final : public IUnknown {
    public:
        explicit Inner(ServersCache& cache) : fCache(cache) {}

        HRESULT QueryInterface(REFIID iid, void** object) override {
            if (iid != IID_IUnknown)
                return fCache.KeptObject::QueryInterface(iid, object);
            *object = this;
            AddRef();
            return S_OK;
        }
        ULONG AddRef() override { return fCache.KeptObject::AddRef(); }
        ULONG Release() override { return fCache.KeptObject::Release(); }

    private:
        ServersCache& fCache;
    };

    IUnknown* const fServer;
    Inner fInner{*this};
};

}  // namespace

HRESULT KeptObject::SetClientSite(IOleClientSite* site) {
    fSite = site;
    return S_OK;
}

HRESULT KeptObject::GetClientSite(IOleClientSite** site) {
    *site = Held(fSite).Detach();
    return S_OK;
}

HRESULT KeptObject::Close(DWORD saving) {
    const Held<IOleObject> self(this);
    HRESULT result = S_OK;
    if (const Held<IOleClientSite> site = fSite; site && fIsDirty && saving != OLECLOSE_NOSAVE)
        result = site->SaveObject();
    if (const Held<IOleAdviseHolder> listeners = fListeners)
        listeners->SendOnClose();
    return result;
}

HRESULT KeptObject::GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) {
    *moniker = nullptr;
    return fSite ? fSite->GetMoniker(assign, which, moniker) : E_FAIL;
}

HRESULT KeptObject::GetClipboardData(DWORD, IDataObject** data) {
    *data = nullptr;
    return E_NOTIMPL;
}

HRESULT KeptObject::EnumVerbs(IEnumOLEVERB** enumerator) {
    *enumerator = nullptr;
    return OLEOBJ_E_NOVERBS;
}

HRESULT KeptObject::GetUserType(DWORD form, OLECHAR** text) {
    return OleRegGetUserType(fClass, form, text);
}

HRESULT KeptObject::Advise(IAdviseSink* sink, DWORD* connection) {
    if (!fListeners)
        CreateOleAdviseHolder(fListeners.Receive());
    return fListeners->Advise(sink, connection);
}

HRESULT KeptObject::Unadvise(DWORD connection) {
    return fListeners ? fListeners->Unadvise(connection) : OLE_E_NOCONNECTION;
}

HRESULT KeptObject::EnumAdvise(IEnumSTATDATA** enumerator) {
    return fListeners ? fListeners->EnumAdvise(enumerator)
                      : Enumerate(std::vector<STATDATA>(), enumerator);
}

HRESULT KeptObject::Draw(DWORD aspect, LONG, void*, DVTARGETDEVICE*, HDC, HDC dc,
                         const RECT* bounds, const RECT*, BOOL (*)(ULONG_PTR), ULONG_PTR) {
    return bounds ? fPictures.Draw(aspect, dc, *bounds) : E_INVALIDARG;
}

HRESULT KeptObject::SetAdvise(DWORD aspects, DWORD flags, IAdviseSink* sink) {
    fViewer = sink;
    fViewedAspects = aspects;
    fViewerFlags = flags;
    return S_OK;
}

HRESULT KeptObject::GetAdvise(DWORD* aspects, DWORD* flags, IAdviseSink** sink) {
    if (aspects)
        *aspects = fViewedAspects;
    if (flags)
        *flags = fViewerFlags;
    if (sink)
        *sink = Held(fViewer).Detach();
    return S_OK;
}

HRESULT KeptObject::Cache(FORMATETC* format, DWORD flags, DWORD* connection) {
    if (format->cfFormat && !IsPicture(format->cfFormat))
        return DV_E_FORMATETC;
    const DWORD number = fPictures.Add(*format, flags);
    if (connection)
        *connection = number;
    return S_OK;
}

HRESULT KeptObject::Uncache(DWORD connection) {
    return fPictures.Remove(connection) ? S_OK : OLE_E_NOCONNECTION;
}

HRESULT KeptObject::EnumCache(IEnumSTATDATA** enumerator) {
    return Enumerate(fPictures.GetAll(), enumerator);
}

HRESULT KeptObject::SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) {
    const HRESULT result = fPictures.Set(*format, *medium);
    if (FAILED(result))
        return result;
    if (release)
        ReleaseStgMedium(medium);
    Changed(format->dwAspect);
    return result;
}

void KeptObject::Changed(DWORD aspect) {
    fIsDirty = true;
    if (const Held<IAdviseSink> viewer = fViewer; viewer && fViewedAspects & aspect)
        viewer->OnViewChange(aspect, -1);
}

HRESULT KeptObject::Save(IStorage* storage, BOOL sameAsLoad) {
    const HRESULT result = fPictures.Save(storage);
    if (SUCCEEDED(result) && sameAsLoad)
        fIsDirty = false;
    return result;
}

HRESULT KeptObject::QueryGetData(FORMATETC* format) {
    SIZE size;
    if (!IsPicture(format->cfFormat) || FAILED(fPictures.GetExtent(format->dwAspect, &size)))
        return DV_E_FORMATETC;
    return format->tymed & HandleMediumOf(format->cfFormat) ? S_OK : DV_E_TYMED;
}

HRESULT KeptObject::GetCanonicalFormatEtc(FORMATETC* in, FORMATETC* out) {
    *out = *in;
    out->ptd = nullptr;
    return in->ptd ? S_OK : DATA_S_SAMEFORMATETC;
}

HRESULT KeptObject::EnumFormatEtc(DWORD direction, IEnumFORMATETC** enumerator) {
    *enumerator = nullptr;
    if (direction != DATADIR_GET)
        return E_NOTIMPL;
    std::vector<FORMATETC> formats;
    for (const DWORD aspect : {DVASPECT_CONTENT, DVASPECT_ICON})
        for (const CLIPFORMAT format : GetPictureFormats()) {
            FORMATETC each = {format, nullptr, aspect, -1, HandleMediumOf(format)};
            if (QueryGetData(&each) == S_OK)
                formats.push_back(each);
        }
    return Enumerate(formats, enumerator);
}

}  // namespace platform

using namespace platform;

HRESULT CreateDataCache(IUnknown* server, REFCLSID clsid, REFIID iid, void** cache) {
    if (!cache)
        return E_POINTER;
    *cache = nullptr;
    if (!server || iid != IID_IUnknown)
        return E_INVALIDARG;
    *cache = Held<IUnknown>((new ServersCache(clsid, server))->GetInner()).Detach();
    return S_OK;
}
