#include <optional>

#include "ole/documents/keptobject.h"
#include "winuser.h"

using namespace platform;

namespace {

// The formats in which data is an object.
constexpr const char* kObjects[] = {"Embedded Object", "Embed Source"};

FORMATETC ObjectFormat(const char* name) {
    const auto format = static_cast<CLIPFORMAT>(RegisterClipboardFormat(name));
    return {format, nullptr, DVASPECT_CONTENT, -1, TYMED_ISTORAGE};
}

FORMATETC PictureFormat(CLIPFORMAT format) {
    return {format, nullptr, DVASPECT_CONTENT, -1, HandleMediumOf(format)};
}

// Objects that show themselves live in this process.
HRESULT Make(REFCLSID clsid, Held<IUnknown>& object) {
    Held<IClassFactory> factory;
    const HRESULT result = CoGetClassObject(clsid, CLSCTX_INPROC_SERVER, nullptr, IID_IClassFactory,
                                            factory.ReceiveAny());
    return SUCCEEDED(result) ? factory->CreateInstance(nullptr, IID_IUnknown, object.ReceiveAny())
                             : result;
}

void KeepPicture(IUnknown* object, DWORD render, const FORMATETC* format) {
    const auto cache = render == OLERENDER_DRAW ? Held<IOleCache>::From(object) : nullptr;
    const DWORD aspect = format ? format->dwAspect : DVASPECT_CONTENT;
    FORMATETC any = {0, nullptr, aspect, -1, TYMED_NULL};
    if (cache)
        cache->Cache(&any, ADVF_PRIMEFIRST, nullptr);
}

// Gives an object its site and its storage, in the order that it asks for.
HRESULT Place(const Held<IUnknown>& object, IOleClientSite* site, IStorage* storage, REFIID iid,
              void** result) {
    const auto embedded = site ? Held<IOleObject>::From(object.Get()) : nullptr;
    DWORD status = 0;
    if (embedded)
        embedded->GetMiscStatus(DVASPECT_CONTENT, &status);
    const bool isSiteFirst = status & OLEMISC_SETCLIENTSITEFIRST;
    if (embedded && isSiteFirst)
        embedded->SetClientSite(site);
    const auto persistent = Held<IPersistStorage>::From(object.Get());
    const HRESULT taken = persistent ? persistent->Load(storage) : E_NOINTERFACE;
    if (FAILED(taken))
        return taken;
    if (embedded && !isSiteFirst)
        embedded->SetClientSite(site);
    return object->QueryInterface(iid, result);
}

// The storage with the object that data offers; empty when it offers none.
Medium StoredObjectOf(IDataObject* data) {
    Medium medium;
    for (const char* name : kObjects)
        if (SUCCEEDED(medium.Get(data, ObjectFormat(name))) && medium.tymed == TYMED_ISTORAGE)
            return medium;
    return {};
}

// The picture that data offers, in the format that is asked for or else the best one.
Medium PictureIn(IDataObject* data, const FORMATETC* wanted, FORMATETC& format) {
    Medium medium;
    format = wanted ? *wanted : FORMATETC{};
    if (IsPicture(format.cfFormat) && SUCCEEDED(medium.Get(data, format)))
        return medium;
    for (const CLIPFORMAT each : GetPictureFormats())
        if (SUCCEEDED(medium.Get(data, format = PictureFormat(each))))
            break;
    return medium;
}

HRESULT LoadCopy(IStorage* source, REFIID iid, DWORD render, const FORMATETC* format,
                 IOleClientSite* site, IStorage* storage, void** object) {
    HRESULT result = source->CopyTo(0, nullptr, nullptr, storage);
    if (SUCCEEDED(result))
        result = OleLoad(storage, iid, site, object);
    if (SUCCEEDED(result))
        KeepPicture(static_cast<IUnknown*>(*object), render, format);
    return result;
}

}  // namespace

HRESULT OleCreateFromFile(REFCLSID named, const OLECHAR* path, REFIID iid, DWORD render,
                          FORMATETC* format, IOleClientSite* site, IStorage* storage,
                          void** object) {
    *object = nullptr;
    CLSID clsid = named;
    HRESULT result = clsid == CLSID_NULL ? GetClassFile(path, &clsid) : S_OK;
    Held<IUnknown> source;
    if (SUCCEEDED(result))
        result = Make(clsid, source);
    if (FAILED(result))
        return result;
    // What opens the file saves it as an object, and goes.
    const auto file = Held<IPersistFile>::From(source.Get());
    const auto persistent = Held<IPersistStorage>::From(source.Get());
    result =
        file && persistent ? file->Load(path, STGM_READ | STGM_SHARE_DENY_WRITE) : E_NOINTERFACE;
    if (SUCCEEDED(result))
        result = OleSave(persistent.Get(), storage, FALSE);
    if (SUCCEEDED(result)) {
        persistent->SaveCompleted(nullptr);
        result = OleLoad(storage, iid, site, object);
    }
    if (SUCCEEDED(result))
        KeepPicture(static_cast<IUnknown*>(*object), render, format);
    return result;
}

HRESULT OleQueryCreateFromData(IDataObject* data) {
    for (const char* name : kObjects)
        if (FORMATETC format = ObjectFormat(name); data->QueryGetData(&format) == S_OK)
            return S_OK;
    for (const CLIPFORMAT each : GetPictureFormats())
        if (FORMATETC format = PictureFormat(each); data->QueryGetData(&format) == S_OK)
            return OLE_S_STATIC;
    return S_FALSE;
}

HRESULT OleCreateFromData(IDataObject* data, REFIID iid, DWORD render, FORMATETC* format,
                          IOleClientSite* site, IStorage* storage, void** object) {
    *object = nullptr;
    if (const Medium stored = StoredObjectOf(data); stored.tymed)
        return LoadCopy(stored.pstg, iid, render, format, site, storage, object);
    const HRESULT result =
        OleCreateStaticFromData(data, iid, render, format, site, storage, object);
    return SUCCEEDED(result) ? OLE_S_STATIC : result;
}

HRESULT OleCreateStaticFromData(IDataObject* data, REFIID iid, DWORD, FORMATETC* wanted,
                                IOleClientSite* site, IStorage* storage, void** object) {
    *object = nullptr;
    FORMATETC format;
    Medium picture = PictureIn(data, wanted, format);
    if (!picture.tymed) {
        // A picture that was copied as an object is one already.
        const Medium stored = StoredObjectOf(data);
        CLSID clsid;
        if (!stored.tymed || FAILED(ReadClassStg(stored.pstg, &clsid)) || !IsStaticClass(clsid))
            return DV_E_FORMATETC;
        return LoadCopy(stored.pstg, iid, OLERENDER_NONE, nullptr, site, storage, object);
    }
    const bool isBitmap = format.cfFormat == CF_DIB || format.cfFormat == CF_BITMAP;
    const CLSID& clsid = isBitmap ? kBitmapClass : kMetafileClass;
    const Held<KeptObject> made = MakeStaticPicture(clsid);
    HRESULT result = made->SetData(&format, &picture, FALSE);
    if (SUCCEEDED(result))
        result = OleSave(made.Get(), storage, TRUE);
    if (FAILED(result))
        return result;
    made->SetClientSite(site);
    return made->QueryInterface(iid, object);
}

HRESULT OleLoad(IStorage* storage, REFIID iid, IOleClientSite* site, void** object) {
    *object = nullptr;
    CLSID clsid;
    OleDoAutoConvert(storage, &clsid);
    HRESULT result = ReadClassStg(storage, &clsid);
    if (FAILED(result))
        return result;
    Held<IUnknown> made;
    if (FAILED(Make(clsid, made)))
        made = Held<IOleObject>(MakeStandIn(clsid));
    return Place(made, site, storage, iid, object);
}

HRESULT OleSave(IPersistStorage* object, IStorage* storage, BOOL sameAsLoad) {
    CLSID clsid;
    HRESULT result = object->GetClassID(&clsid);
    if (SUCCEEDED(result))
        result = WriteClassStg(storage, clsid);
    if (SUCCEEDED(result))
        result = object->Save(storage, sameAsLoad);
    return SUCCEEDED(result) ? storage->Commit(STGC_DEFAULT) : result;
}

HRESULT OleDraw(IUnknown* object, DWORD aspect, HDC dc, const RECT* bounds) {
    const auto view = Held<IViewObject>::From(object);
    return view ? view->Draw(aspect, -1, nullptr, nullptr, nullptr, dc, bounds, nullptr, nullptr, 0)
                : E_NOINTERFACE;
}
