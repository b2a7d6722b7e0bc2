#include "ole2.h"
#include "oleobject.h"
#include "pictures.h"

using namespace platform;

namespace {

constexpr CLSID kNote = {0x5A0B6CA0, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
constexpr RECT kAll = {0, 0, 120, 80};
constexpr SIZE kHimetric = {120 * 2540 / 96, 80 * 2540 / 96};

Held<IStorage> NewStorage() {
    Held<IStorage> storage;
    EXPECT_EQ(StgCreateDocfile(nullptr, 0x4011012, 0, storage.Receive()), S_OK);
    return storage;
}

std::string TextIn(IStorage* storage) {
    Held<IStream> stream;
    char text[20] = "";
    if (SUCCEEDED(storage->OpenStream(u"Text", nullptr, STGM_SHARE_EXCLUSIVE, 0, stream.Receive())))
        stream->Read(text, sizeof text - 1, nullptr);
    return text;
}

// An object of some text, which leaves its pictures to the cache.
class Note final : public Implements<IViewObject2, IPersistStorage> {
public:
    HRESULT QueryInterface(REFIID iid, void** object) override {
        return iid == IID_IOleCache ? fCache->QueryInterface(iid, object)
                                    : Implements::QueryInterface(iid, object);
    }

    HRESULT Draw(DWORD aspect, LONG, void*, DVTARGETDEVICE*, HDC, HDC dc, const RECT* bounds,
                 const RECT*, BOOL (*)(ULONG_PTR), ULONG_PTR) override {
        if (aspect == DVASPECT_ICON)
            return OleDraw(fCache.Get(), aspect, dc, bounds);
        Ellipse(dc, bounds->left, bounds->top, bounds->right, bounds->bottom);
        return TextOut(dc, bounds->left + 30, bounds->top + 30, fText.c_str(), fText.size()), S_OK;
    }
    HRESULT GetExtent(DWORD, LONG, DVTARGETDEVICE*, SIZE* size) override {
        return *size = kHimetric, S_OK;
    }
    HRESULT GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE**) override {
        return E_NOTIMPL;
    }
    HRESULT Freeze(DWORD, LONG, void*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unfreeze(DWORD) override { return E_NOTIMPL; }
    HRESULT SetAdvise(DWORD, DWORD, IAdviseSink*) override { return E_NOTIMPL; }
    HRESULT GetAdvise(DWORD*, DWORD*, IAdviseSink**) override { return E_NOTIMPL; }

    HRESULT GetClassID(CLSID* clsid) override { return *clsid = kNote, S_OK; }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT InitNew(IStorage*) override { return fText = "New", S_OK; }
    HRESULT Load(IStorage* storage) override {
        fText = TextIn(storage);
        return Held<IPersistStorage>::From(fCache.Get())->Load(storage);
    }
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override {
        Held<IStream> stream;
        storage->CreateStream(u"Text", STGM_CREATE | STGM_WRITE | STGM_SHARE_EXCLUSIVE, 0, 0,
                              stream.Receive());
        stream->Write(fText.data(), fText.size(), nullptr);
        return Held<IPersistStorage>::From(fCache.Get())->Save(storage, sameAsLoad);
    }
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }

private:
    Held<IUnknown> MakeCache() {
        Held<IUnknown> cache;
        CreateDataCache(static_cast<IViewObject2*>(this), kNote, IID_IUnknown, cache.ReceiveAny());
        return cache;
    }

    std::string fText;
    const Held<IUnknown> fCache = MakeCache();
};

class NoteClass final : public Implements<IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
        return Held<IPersistStorage>(new Note)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL) override { return S_OK; }
};

// Draws an object alone.
std::vector<uint32_t> PixelsOf(IUnknown* object, DWORD aspect = DVASPECT_CONTENT) {
    Drawing drawing(kAll.right, kAll.bottom);
    EXPECT_EQ(OleDraw(object, aspect, drawing, &kAll), S_OK);
    return drawing.GetPixels();
}

TEST(DocumentObjects, SurviveWhereTheirClassIsMissing) {
    DWORD cookie;
    const Held<IUnknown> factory(new NoteClass);
    ASSERT_EQ(CoRegisterClassObject(kNote, factory.Get(), CLSCTX_INPROC_SERVER, REGCLS_MULTIPLEUSE,
                                    &cookie),
              S_OK);
    const Held<IStorage> storage = NewStorage(), copy = NewStorage();
    Held<IPersistStorage> note;
    ASSERT_EQ(OleCreate(kNote, IID_IPersistStorage, OLERENDER_DRAW, nullptr, nullptr, storage.Get(),
                        note.ReceiveAny()),
              S_OK);
    const std::vector<uint32_t> pixels = PixelsOf(note.Get());
    EXPECT_EQ(OleSave(note.Get(), storage.Get(), TRUE), S_OK);
    note.Clear();
    CoRevokeClassObject(cookie);

    Held<IOleObject> standIn;
    ASSERT_EQ(OleLoad(storage.Get(), IID_IOleObject, nullptr, standIn.ReceiveAny()), S_OK);
    EXPECT_EQ(PixelsOf(standIn.Get()), pixels);
    SIZE size;
    EXPECT_EQ(standIn->GetExtent(DVASPECT_CONTENT, &size), S_OK);
    EXPECT_EQ(size.cx, kHimetric.cx);
    EXPECT_TRUE(FAILED(standIn->DoVerb(OLEIVERB_PRIMARY, nullptr, nullptr, 0, nullptr, &kAll)));
    CLSID clsid;
    EXPECT_EQ(standIn->GetUserClassID(&clsid), S_OK);
    EXPECT_EQ(clsid, kNote);
    EXPECT_EQ(OleSave(Held<IPersistStorage>::From(standIn.Get()).Get(), copy.Get(), FALSE), S_OK);
    EXPECT_EQ(TextIn(copy.Get()), "New");
    EXPECT_EQ(ReadClassStg(copy.Get(), &clsid), S_OK);
    EXPECT_EQ(clsid, kNote);
}

Held<IUnknown> NewStaticPicture(IDataObject* data, FORMATETC* format, IStorage* storage) {
    Held<IUnknown> picture;
    EXPECT_EQ(OleCreateStaticFromData(data, IID_IUnknown, OLERENDER_DRAW, format, nullptr, storage,
                                      picture.ReceiveAny()),
              S_OK);
    return picture;
}

TEST(DocumentObjects, ArePicturesOfAnyKindOfData) {
    Drawing drawn(kAll.right, kAll.bottom);
    Ellipse(drawn, 10, 5, 110, 75);
    TextOut(drawn, 40, 30, "Picture", 7);

    Held<IClassFactory> factory;
    ASSERT_EQ(CoGetClassObject(OleGuid(0x316), CLSCTX_INPROC_SERVER, nullptr, IID_IClassFactory,
                               factory.ReceiveAny()),
              S_OK);
    Held<IOleCache> first;
    ASSERT_EQ(factory->CreateInstance(nullptr, IID_IOleCache, first.ReceiveAny()), S_OK);
    EXPECT_EQ(OleDraw(first.Get(), DVASPECT_CONTENT, drawn, &kAll), OLE_E_BLANK);
    FORMATETC format = {CF_BITMAP, nullptr, DVASPECT_CONTENT, -1, TYMED_GDI};
    STGMEDIUM medium = {};
    medium.tymed = TYMED_GDI;
    medium.hBitmap = drawn.GetBitmap();
    ASSERT_EQ(first->SetData(&format, &medium, FALSE), S_OK);

    // Each kind is made from the one before.
    Held<IUnknown> picture = first;
    struct {
        CLIPFORMAT format;
        DWORD tymed;
        DWORD clsid;
    } const kinds[] = {{CF_DIB, TYMED_HGLOBAL, 0x316},
                       {CF_METAFILEPICT, TYMED_MFPICT, 0x315},
                       {CF_ENHMETAFILE, TYMED_ENHMF, 0x315},
                       {CF_BITMAP, TYMED_GDI, 0x316}};
    for (const auto& kind : kinds) {
        const Held<IStorage> storage = NewStorage();
        format = {kind.format, nullptr, DVASPECT_CONTENT, -1, kind.tymed};
        const auto data = Held<IDataObject>::From(picture.Get());
        EXPECT_EQ(OleQueryCreateFromData(data.Get()), OLE_S_STATIC);
        NewStaticPicture(data.Get(), &format, storage.Get());
        ASSERT_EQ(OleLoad(storage.Get(), IID_IUnknown, nullptr, picture.ReceiveAny()), S_OK);
        EXPECT_EQ(PixelsOf(picture.Get()), drawn.GetPixels()) << kind.format;
        CLSID clsid;
        EXPECT_EQ(Held<IOleObject>::From(picture.Get())->GetUserClassID(&clsid), S_OK);
        EXPECT_EQ(clsid, OleGuid(kind.clsid));
    }
}

}  // namespace
