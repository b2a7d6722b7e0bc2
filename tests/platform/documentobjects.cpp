/*
 * Puts document objects through creation, saving, loading, drawing, the clipboard and the
 * registry, and checks that their data and looks survive. Note is a small object whose text goes
 * to a stream of its own and whose pictures are left to a data cache; NoteClass offers its class
 * to COM, and ObjectData wraps an object as data to be copied. The tests send objects from one
 * storage to the next and compare pixels drawn before and after. Whether the class is offered, and
 * what Register has written, decides how an object loads and is described.
 */
#include <fstream>
#include <optional>

#include "ole2.h"
#include "oleenumerators.h"
#include "oleobject.h"
#include "pictures.h"

using namespace platform;

namespace {

constexpr CLSID kNote = {0x5A0B6CA0, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
constexpr RECT kAll = {0, 0, 120, 80};
// The same size in hundredths of a millimetre, 2540 to an inch of 96 pixels: 120 pixels are 3175,
// and 80 are 2116 after the division drops its fraction.
constexpr SIZE kHimetric = {120 * 2540 / 96, 80 * 2540 / 96};

// Without a name the storage is a temporary file of its own, so the storages of a test don't meet.
Held<IStorage> NewStorage() {
    Held<IStorage> storage;
    EXPECT_EQ(StgCreateDocfile(nullptr, 0x4011012, 0, storage.Receive()), S_OK);
    return storage;
}

// The second name starts with the character of code 2; the escape ends there, as P is no octal
// digit. It is the stream of cached pictures, which a test empties and damages.
constexpr const OLECHAR *kText = u"Text", *kPictures = u"\2Pictures";

// A missing stream and an empty one both read as an empty text. STATFLAG_NONAME spares a name that
// would have to be freed.
std::string ReadFrom(IStorage* storage, const OLECHAR* name) {
    Held<IStream> stream;
    STATSTG info{};
    storage->OpenStream(name, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0, stream.Receive());
    if (!stream || FAILED(stream->Stat(&info, STATFLAG_NONAME)))
        return {};
    std::string text(info.cbSize.QuadPart, 0);
    stream->Read(text.data(), text.size(), nullptr);
    return text;
}

// STGM_CREATE replaces a stream that is already there, so an empty text leaves an empty stream and
// not the old contents.
HRESULT WriteTo(IStorage* storage, const OLECHAR* name, const std::string& text) {
    Held<IStream> stream;
    const HRESULT result = storage->CreateStream(
        name, STGM_CREATE | STGM_WRITE | STGM_SHARE_EXCLUSIVE, 0, 0, stream.Receive());
    return SUCCEEDED(result) ? stream->Write(text.data(), text.size(), nullptr) : result;
}

// An object of some text, which leaves its pictures to the cache.
class Note final : public Implements<IViewObject2, IPersistStorage, IPersistFile> {
public:
    // The cache interface isn't among those Note implements; it is passed on, so whoever wants to
    // fill or read the cached pictures gets at the cache itself.
    HRESULT QueryInterface(REFIID iid, void** object) override {
        return iid == IID_IOleCache ? fCache->QueryInterface(iid, object)
                                    : Implements::QueryInterface(iid, object);
    }

    HRESULT Draw(DWORD aspect, LONG, void*, DVTARGETDEVICE*, HDC, HDC dc, const RECT* bounds,
                 const RECT*, BOOL (*)(ULONG_PTR), ULONG_PTR) override {
        // An icon isn't something Note can draw, so it comes from the cache. The content is drawn
        // afresh from the text.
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
    // Reports a change at every call, so nobody skips saving it.
    HRESULT IsDirty() override { return S_OK; }
    HRESULT InitNew(IStorage*) override { return fText = "New", S_OK; }
    HRESULT Load(IStorage* storage) override {
        // Note's text and the cache's pictures lie side by side in one storage, under different
        // stream names. Save writes the same two parts, and both must stay in step.
        fText = ReadFrom(storage, kText);
        return Held<IPersistStorage>::From(fCache.Get())->Load(storage);
    }
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override {
        WriteTo(storage, kText, fText);
        return Held<IPersistStorage>::From(fCache.Get())->Save(storage, sameAsLoad);
    }
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }

    // The text is the path up to its first dot, so "Filed.note" becomes "Filed". The file isn't
    // opened, which is why an empty one will do.
    HRESULT Load(const OLECHAR* path, DWORD) override {
        for (fText.clear(); *path && *path != '.'; ++path)
            fText += static_cast<char>(*path);
        return S_OK;
    }
    HRESULT Save(const OLECHAR*, BOOL) override { return E_NOTIMPL; }
    HRESULT SaveCompleted(const OLECHAR*) override { return E_NOTIMPL; }
    HRESULT GetCurFile(OLECHAR**) override { return E_NOTIMPL; }

private:
    Held<IUnknown> MakeCache() {
        Held<IUnknown> cache;
        // Note is given as the outer object, so the cache is part of it, and COM then demands that
        // IUnknown is asked for. The cast picks one of several bases, as Note has an IUnknown
        // through each interface.
        CreateDataCache(static_cast<IViewObject2*>(this), kNote, IID_IUnknown, cache.ReceiveAny());
        return cache;
    }

    std::string fText;
    // Made with the object and never exchanged, so the methods can use it without a check.
    const Held<IUnknown> fCache = MakeCache();
};

// An object as data, as it is copied and dragged.
class ObjectData final : public Implements<IDataObject> {
public:
    // Keeps its own reference, so the object lives on in the data after the one who copied it has
    // let go.
    explicit ObjectData(IUnknown* object) : fObject(Held<IPersistStorage>::From(object)) {}

    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override {
        if (QueryGetData(format) != S_OK)
            return DV_E_FORMATETC;
        *medium = {};
        medium->tymed = TYMED_ISTORAGE;
        // Each call saves into a new storage. Detach gives the reference to the medium, and
        // whoever receives the medium has to release it.
        medium->pstg = NewStorage().Detach();
        return OleSave(fObject.Get(), medium->pstg, FALSE);
    }
    HRESULT QueryGetData(FORMATETC* format) override {
        // Compares the format alone; the medium and aspect asked for are not looked at.
        return format->cfFormat == fFormat.cfFormat ? S_OK : DV_E_FORMATETC;
    }
    HRESULT EnumFormatEtc(DWORD, IEnumFORMATETC** enumerator) override {
        return Enumerate(std::vector{fFormat}, enumerator);
    }
    HRESULT GetDataHere(FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    HRESULT GetCanonicalFormatEtc(FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(FORMATETC*, STGMEDIUM*, BOOL) override { return E_NOTIMPL; }
    HRESULT DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(DWORD) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }

private:
    // Registering the same name yields the same number everywhere, and this is the name under
    // which OLE looks for embedded objects.
    const FORMATETC fFormat = {static_cast<CLIPFORMAT>(RegisterClipboardFormat("Embedded Object")),
                               nullptr, DVASPECT_CONTENT, -1, TYMED_ISTORAGE};
    const Held<IPersistStorage> fObject;
};

// Its class for as long as this lives.
class NoteClass {
public:
    NoteClass() {
        // COM takes its own reference to the factory, so the temporary one may go at the end of
        // the statement. The cookie is what the destructor needs to withdraw the class.
        CoRegisterClassObject(kNote, Held<IUnknown>(new Factory).Get(), CLSCTX_INPROC_SERVER,
                              REGCLS_MULTIPLEUSE, &fCookie);
    }
    ~NoteClass() { CoRevokeClassObject(fCookie); }

private:
    class Factory final : public Implements<IClassFactory> {
    public:
        HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
            // The temporary holder keeps the new object alive during the query. If the interface
            // is there, the caller's reference remains; if not, the object goes with the holder.
            return Held<IPersistStorage>(new Note)->QueryInterface(iid, object);
        }
        HRESULT LockServer(BOOL) override { return S_OK; }
    };

    DWORD fCookie = 0;
};

// Draws an object alone.
std::vector<uint32_t> PixelsOf(IUnknown* object, DWORD aspect = DVASPECT_CONTENT) {
    // A new drawing for each call, always of the size of kAll, so that two results can be compared
    // pixel by pixel.
    Drawing drawing(kAll.right, kAll.bottom);
    EXPECT_EQ(OleDraw(object, aspect, drawing, &kAll), S_OK);
    return drawing.GetPixels();
}

void Register(const std::string& subkey, const char* text) {
    OLECHAR* id;
    StringFromCLSID(kNote, &id);
    // Builds "CLSID\{...}" and appends the subkey, which therefore starts with a backslash or is
    // empty for the class itself. The text of a class id is plain ASCII, so the narrowing loses
    // nothing.
    std::string name = "CLSID\\";
    for (const OLECHAR* c = id; *c; ++c)
        name += static_cast<char>(*c);
    CoTaskMemFree(id);
    HKEY key;
    RegCreateKey(HKEY_CLASSES_ROOT, (name + subkey).c_str(), &key);
    // The null name means the key's default value, and the length counts the terminator.
    RegSetValueEx(key, nullptr, 0, REG_SZ, text, std::strlen(text) + 1);
    RegCloseKey(key);
}

// Takes over a string from COM and frees it; null becomes an empty text.
std::u16string Take(OLECHAR* text) {
    const std::u16string copy = text ? text : u"";
    CoTaskMemFree(text);
    return copy;
}

std::u16string TypeOf(REFCLSID clsid, DWORD form) {
    // Starts as null, so a type that isn't found ends up as an empty text in Take.
    OLECHAR* type = nullptr;
    OleRegGetUserType(clsid, form, &type);
    return Take(type);
}

TEST(DocumentObjects, SurviveWhereTheirClassIsMissing) {
    // Optional, so that the class can be withdrawn in the middle of the test.
    std::optional<NoteClass> offer(std::in_place);
    Register("", "Note of the tests");
    const Held<IStorage> storage = NewStorage(), copy = NewStorage();
    Held<IPersistStorage> note(new Note);
    note->InitNew(nullptr);
    const Held<IDataObject> data(new ObjectData(note.Get()));
    // The new object replaces the original in note, while data still holds that one.
    // OLERENDER_DRAW asks for a cached picture, which is what is left to show later.
    ASSERT_EQ(OleCreateFromData(data.Get(), IID_IPersistStorage, OLERENDER_DRAW, nullptr, nullptr,
                                storage.Get(), note.ReceiveAny()),
              S_OK);
    const std::vector<uint32_t> pixels = PixelsOf(note.Get());
    EXPECT_EQ(OleSave(note.Get(), storage.Get(), TRUE), S_OK);
    // The object has to go before its class does; from here on the storage is all that remains of
    // it.
    note.Clear();
    offer.reset();
    // The registry now says something different, so the type name found below must have been
    // stored with the object.
    Register("", "Something else");

    Held<IOleObject> standIn;
    ASSERT_EQ(OleLoad(storage.Get(), IID_IOleObject, nullptr, standIn.ReceiveAny()), S_OK);
    EXPECT_EQ(PixelsOf(standIn.Get()), pixels);
    SIZE size;
    EXPECT_EQ(standIn->GetExtent(DVASPECT_CONTENT, &size), S_OK);
    EXPECT_EQ(size.cx, kHimetric.cx);
    // Showing needs the cache only, but a verb needs the class, which nobody offers any more.
    EXPECT_TRUE(FAILED(standIn->DoVerb(OLEIVERB_PRIMARY, nullptr, nullptr, 0, nullptr, &kAll)));
    CLSID clsid;
    EXPECT_EQ(standIn->GetUserClassID(&clsid), S_OK);
    EXPECT_EQ(clsid, kNote);
    OLECHAR* type;
    EXPECT_EQ(standIn->GetUserType(USERCLASSTYPE_FULL, &type), S_OK);
    EXPECT_EQ(Take(type), u"Note of the tests");
    EXPECT_EQ(OleSave(Held<IPersistStorage>::From(standIn.Get()).Get(), copy.Get(), FALSE), S_OK);
    EXPECT_EQ(ReadFrom(copy.Get(), kText), "New");
    EXPECT_EQ(ReadClassStg(copy.Get(), &clsid), S_OK);
    EXPECT_EQ(clsid, kNote);

    // Without a picture its type is shown.
    const std::string pictures = ReadFrom(copy.Get(), kPictures);
    WriteTo(copy.Get(), kPictures, "");
    ASSERT_EQ(OleLoad(copy.Get(), IID_IOleObject, nullptr, standIn.ReceiveAny()), S_OK);
    Drawing drawing(kAll.right, kAll.bottom);
    EXPECT_EQ(OleDraw(standIn.Get(), DVASPECT_CONTENT, drawing, &kAll), S_OK);
    EXPECT_TRUE(drawing.IsStoredAs("object-missing"));
    // Sets one byte after the other to 0x7F, starting from the intact pictures each time. Loading
    // must succeed whatever the byte was; drawing and measuring may fail, so their results aren't
    // compared, but they must return.
    for (size_t place = 0; place < pictures.size(); ++place) {
        std::string damaged = pictures;
        damaged[place] = '\x7F';
        WriteTo(copy.Get(), kPictures, damaged);
        ASSERT_EQ(OleLoad(copy.Get(), IID_IOleObject, nullptr, standIn.ReceiveAny()), S_OK);
        OleDraw(standIn.Get(), DVASPECT_CONTENT, drawing, &kAll);
        standIn->GetExtent(DVASPECT_CONTENT, &size);
    }
}

TEST(DocumentObjects, AreMadeFromFilesAndFromCopies) {
    const NoteClass offer;
    // The stream is a temporary and closes at once, leaving an empty file.
    std::ofstream("Filed.note");
    const Held<IStorage> ofFile = NewStorage(), ofCopy = NewStorage(), none = NewStorage();
    Held<IPersistStorage> note, copy;
    ASSERT_EQ(OleCreateFromFile(kNote, u"Filed.note", IID_IPersistStorage, OLERENDER_DRAW, nullptr,
                                nullptr, ofFile.Get(), note.ReceiveAny()),
              S_OK);
    EXPECT_EQ(ReadFrom(ofFile.Get(), kText), "Filed");
    // Without a class id, the class has to be found through the file's extension.
    EXPECT_EQ(OleCreateFromFile(CLSID_NULL, u"Filed.note", IID_IPersistStorage, OLERENDER_DRAW,
                                nullptr, nullptr, none.Get(), copy.ReceiveAny()),
              MK_E_INVALIDEXTENSION)
        << "nobody has registered it";

    ASSERT_EQ(OleSetClipboard(Held<IDataObject>(new ObjectData(note.Get())).Get()), S_OK);
    const std::vector<uint32_t> pixels = PixelsOf(note.Get());
    // The clipboard's data has its own reference, so the object can still be pasted.
    note.Clear();
    Held<IDataObject> data;
    ASSERT_EQ(OleGetClipboard(data.Receive()), S_OK);
    EXPECT_EQ(OleQueryCreateFromData(data.Get()), S_OK);
    ASSERT_EQ(OleCreateFromData(data.Get(), IID_IPersistStorage, OLERENDER_DRAW, nullptr, nullptr,
                                ofCopy.Get(), copy.ReceiveAny()),
              S_OK);
    EXPECT_EQ(PixelsOf(copy.Get()), pixels);
    std::remove("Filed.note");
}

// An empty static picture.
Held<IOleCache> NewPicture() {
    // Goes through the factory instead of loading from a storage, so the picture has no data until
    // SetData is called.
    Held<IClassFactory> factory;
    EXPECT_EQ(CoGetClassObject(OleGuid(0x316), CLSCTX_INPROC_SERVER, nullptr, IID_IClassFactory,
                               factory.ReceiveAny()),
              S_OK);
    Held<IOleCache> picture;
    EXPECT_EQ(factory->CreateInstance(nullptr, IID_IOleCache, picture.ReceiveAny()), S_OK);
    return picture;
}

// Given no format, the choice is left to the function. The storage is filled as well, so a caller
// may ignore the picture and load it from there.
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

    const Held<IOleCache> first = NewPicture();
    // A picture without data must say so and not just draw nothing.
    EXPECT_EQ(OleDraw(first.Get(), DVASPECT_CONTENT, drawn, &kAll), OLE_E_BLANK);
    FORMATETC format = {CF_BITMAP, nullptr, DVASPECT_CONTENT, -1, TYMED_GDI};
    STGMEDIUM medium = {};
    medium.tymed = TYMED_GDI;
    medium.hBitmap = drawn.GetBitmap();
    // FALSE leaves the bitmap with its drawing, which is still needed for the comparisons.
    ASSERT_EQ(first->SetData(&format, &medium, FALSE), S_OK);

    // Each kind is made from the one before.
    Held<IUnknown> picture = first;
    // Bitmaps of either kind load as one class and metafiles of either kind as another.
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
        // This answer, unlike S_OK, says that the data can become a static picture but not an
        // object to be edited.
        EXPECT_EQ(OleQueryCreateFromData(data.Get()), OLE_S_STATIC);
        NewStaticPicture(data.Get(), &format, storage.Get());
        // The picture made a line before is dropped on purpose: the next round works with what the
        // storage gives back.
        ASSERT_EQ(OleLoad(storage.Get(), IID_IUnknown, nullptr, picture.ReceiveAny()), S_OK);
        // Compared with the first drawing and not with the round before, so small losses can't add
        // up unseen.
        EXPECT_EQ(PixelsOf(picture.Get()), drawn.GetPixels()) << kind.format;
        CLSID clsid;
        EXPECT_EQ(Held<IOleObject>::From(picture.Get())->GetUserClassID(&clsid), S_OK);
        EXPECT_EQ(clsid, OleGuid(kind.clsid));
    }

    // Copied as an object, it stays a picture.
    const Held<IDataObject> copy(new ObjectData(picture.Get()));
    const Held<IStorage> storage = NewStorage();
    EXPECT_EQ(PixelsOf(NewStaticPicture(copy.Get(), nullptr, storage.Get()).Get()),
              drawn.GetPixels());
    const Held<IDataObject> note(new ObjectData(Held<IPersistStorage>(new Note).Get()));
    // An embedded object becomes a static picture only if it is one already; a Note isn't.
    EXPECT_EQ(OleCreateStaticFromData(note.Get(), IID_IUnknown, OLERENDER_DRAW, nullptr, nullptr,
                                      storage.Get(), picture.ReceiveAny()),
              DV_E_FORMATETC);
}

TEST(DocumentObjects, AreDescribedByTheRegistry) {
    Held<IEnumOLEVERB> verbs;
    EXPECT_EQ(OleRegEnumVerbs(CLSID_NULL, verbs.Receive()), OLEOBJ_E_NOVERBS);
    EXPECT_EQ(TypeOf(CLSID_NULL, USERCLASSTYPE_FULL), u"");

    Register("", "Note of the tests");
    Register("\\AuxUserType\\2", "Note");
    Register("\\Verb\\-3", "Hide,0,1");
    Register("\\Verb\\0", "&Edit,0,2");
    Register("\\Verb\\1", "&Open,8");
    EXPECT_EQ(TypeOf(kNote, USERCLASSTYPE_FULL), u"Note of the tests");
    EXPECT_EQ(TypeOf(kNote, USERCLASSTYPE_SHORT), u"Note");
    // No name for the application is registered, so the full one takes its place.
    EXPECT_EQ(TypeOf(kNote, USERCLASSTYPE_APPNAME), u"Note of the tests");

    ASSERT_EQ(OleRegEnumVerbs(kNote, verbs.Receive()), S_OK);
    std::string all;
    // The name of each verb belongs to the caller. It is freed in the loop's last part, after the
    // body has read it.
    for (OLEVERB verb; verbs->Next(1, &verb, nullptr) == S_OK; CoTaskMemFree(verb.lpszVerbName)) {
        all += std::to_string(verb.lVerb) + " ";
        for (const OLECHAR* c = verb.lpszVerbName; *c; ++c)
            all += static_cast<char>(*c);
        all += " " + std::to_string(verb.fuFlags) + " " + std::to_string(verb.grfAttribs) + "; ";
    }
    // Name, menu flags and attributes are separated by commas, and a missing part counts as 0, as
    // with "&Open,8". The verb -3 was registered first but comes last, after those from 0 upwards.
    EXPECT_EQ(all, "0 &Edit 0 2; 1 &Open 8 0; -3 Hide 0 1; ");

    // Their icons have their short name below.
    const HGLOBAL icon = OleGetIconOfClass(kNote, nullptr, TRUE);
    FORMATETC format = {CF_METAFILEPICT, nullptr, DVASPECT_ICON, -1, TYMED_MFPICT};
    STGMEDIUM medium = {};
    medium.tymed = TYMED_MFPICT;
    medium.hMetaFilePict = icon;
    const Held<IOleCache> picture = NewPicture();
    // TRUE hands the icon over to the picture, so it isn't freed here, and the emptied medium
    // shows that the picture has taken it.
    ASSERT_EQ(picture->SetData(&format, &medium, TRUE), S_OK);
    EXPECT_EQ(medium.tymed, TYMED_NULL) << "it was handed over";
    SIZE size;
    const auto view = Held<IViewObject2>::From(picture.Get());
    ASSERT_EQ(view->GetExtent(DVASPECT_ICON, -1, nullptr, &size), S_OK);
    // Turns hundredths of a millimetre into pixels at 96 to the inch. The place starts at 4, and
    // the drawing is 4 larger at the far sides, so anything drawn outside would show.
    const RECT place = {4, 4, 4 + MulDiv(size.cx, 96, 2540), 4 + MulDiv(size.cy, 96, 2540)};
    Drawing drawing(place.right + 4, place.bottom + 4);
    EXPECT_EQ(OleDraw(picture.Get(), DVASPECT_ICON, drawing, &place), S_OK);
    EXPECT_TRUE(drawing.IsStoredAs("object-icon"));
}

}  // namespace
