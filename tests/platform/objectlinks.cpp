// Objects whose contents are those of a file.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "offereddata.h"
#include "oleidl.h"
#include "windows.h"

namespace {

using platform::Held;
using platform::Implements;

constexpr CLSID kText = {0x5A0B6CC0, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

// A file of text, whose picture is as wide as the text is long.
class TextFile final : public Implements<IPersistFile, IOleObject, IViewObject2> {
public:
    TextFile() { opened = this; }
    ~TextFile() override { opened = nullptr; }

    void Type(const std::string& typed) {
        text += typed;
        if (const Held<IAdviseSink> sink = fSink)
            sink->OnViewChange(DVASPECT_CONTENT, -1);
    }

    HRESULT GetClassID(CLSID* clsid) override { return *clsid = kText, S_OK; }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(const OLECHAR* path, DWORD) override {
        fPath = GetHostPath(std::string(path, path + std::u16string(path).size()).c_str());
        std::getline(std::ifstream(fPath), text);
        return S_OK;
    }
    HRESULT Save(const OLECHAR*, BOOL) override {
        if (isRefused)
            return STG_E_SHAREVIOLATION;
        std::ofstream(fPath) << text;
        return S_OK;
    }
    HRESULT SaveCompleted(const OLECHAR*) override { return S_OK; }
    HRESULT GetCurFile(OLECHAR**) override { return E_NOTIMPL; }

    HRESULT SetClientSite(IOleClientSite* site) override { return fSite = site, S_OK; }
    HRESULT GetClientSite(IOleClientSite** site) override {
        return *site = Held(fSite).Detach(), S_OK;
    }
    HRESULT Close(DWORD) override { return fSite->SaveObject(), fSite->OnShowWindow(FALSE); }
    HRESULT DoVerb(LONG, MSG*, IOleClientSite* site, LONG, HWND, const RECT*) override {
        return site->OnShowWindow(TRUE);
    }
    HRESULT GetUserClassID(CLSID* clsid) override { return *clsid = kText, S_OK; }
    HRESULT SetHostNames(const OLECHAR*, const OLECHAR*) override { return E_NOTIMPL; }
    HRESULT SetMoniker(DWORD, IMoniker*) override { return E_NOTIMPL; }
    HRESULT GetMoniker(DWORD, DWORD, IMoniker**) override { return E_NOTIMPL; }
    HRESULT InitFromData(IDataObject*, BOOL, DWORD) override { return E_NOTIMPL; }
    HRESULT GetClipboardData(DWORD, IDataObject**) override { return E_NOTIMPL; }
    HRESULT EnumVerbs(IEnumOLEVERB**) override { return E_NOTIMPL; }
    HRESULT Update() override { return E_NOTIMPL; }
    HRESULT IsUpToDate() override { return E_NOTIMPL; }
    HRESULT GetUserType(DWORD, OLECHAR**) override { return E_NOTIMPL; }
    HRESULT SetExtent(DWORD, SIZE*) override { return E_NOTIMPL; }
    HRESULT GetExtent(DWORD, SIZE* size) override { return GetExtent(0, 0, nullptr, size); }
    HRESULT Advise(IAdviseSink*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unadvise(DWORD) override { return E_NOTIMPL; }
    HRESULT EnumAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }
    HRESULT GetMiscStatus(DWORD, DWORD*) override { return E_NOTIMPL; }
    HRESULT SetColorScheme(LOGPALETTE*) override { return E_NOTIMPL; }

    HRESULT Draw(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, HDC dc, const RECT* place, const RECT*,
                 BOOL (*)(ULONG_PTR), ULONG_PTR) override {
        return Rectangle(dc, place->left, place->top, place->right, place->bottom), S_OK;
    }
    HRESULT GetExtent(DWORD, LONG, DVTARGETDEVICE*, SIZE* size) override {
        return *size = {static_cast<LONG>(text.size()) * 2540, 2540}, S_OK;
    }
    HRESULT SetAdvise(DWORD, DWORD, IAdviseSink* sink) override { return fSink = sink, S_OK; }
    HRESULT GetAdvise(DWORD*, DWORD*, IAdviseSink**) override { return E_NOTIMPL; }
    HRESULT GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE**) override {
        return E_NOTIMPL;
    }
    HRESULT Freeze(DWORD, LONG, void*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unfreeze(DWORD) override { return E_NOTIMPL; }

    static inline TextFile* opened = nullptr;
    std::string text;
    bool isRefused = false;

private:
    std::string fPath;
    Held<IOleClientSite> fSite;
    Held<IAdviseSink> fSink;
};

struct TextFactory final : Implements<IClassFactory> {
    HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
        return Held<IOleObject>(new TextFile)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL) override { return S_OK; }
};

std::u16string Wide(const std::string& text) {
    return {text.begin(), text.end()};
}

struct ObjectLinksTest : testing::Test {
    ObjectLinksTest() {
        CoRegisterClassObject(kText, Held<IClassFactory>(new TextFactory).Get(),
                              CLSCTX_INPROC_SERVER, REGCLS_MULTIPLEUSE, &fRegistration);
        SetKey(".linked", "Test.Linked");
        SetKey("Test.Linked\\CLSID", "{5A0B6CC0-1111-4222-8333-010203040506}");
        std::filesystem::remove_all(home + "/one");
        std::filesystem::remove_all(home + "/two");
        std::filesystem::create_directories(home + "/one");
        Write("abc", 1);
    }
    ~ObjectLinksTest() override {
        EXPECT_EQ(TextFile::opened, nullptr);
        CoRevokeClassObject(fRegistration);
    }

    static void SetKey(const char* key, const std::string& value) {
        HKEY opened;
        ASSERT_EQ(RegCreateKey(HKEY_CLASSES_ROOT, key, &opened), ERROR_SUCCESS);
        EXPECT_EQ(RegSetValueEx(opened, nullptr, 0, REG_SZ, value.c_str(), value.size() + 1), 0);
        RegCloseKey(opened);
    }
    void Write(const std::string& text, int hour) const {
        std::ofstream(path) << text;
        std::filesystem::last_write_time(path,
                                         std::filesystem::file_time_type(std::chrono::hours(hour)));
    }
    std::string Read() const {
        std::string text;
        std::getline(std::ifstream(path), text);
        return text;
    }
    Held<IOleLink> Link(IStorage* storage = nullptr) const {
        Held<IOleLink> link;
        EXPECT_EQ(OleCreateLinkToFile(Wide(path).c_str(), IID_IOleLink, OLERENDER_DRAW, nullptr,
                                      nullptr, storage, link.ReceiveAny()),
                  S_OK);
        return link;
    }
    // How many letters the picture shows.
    static int Seen(IOleLink* link) {
        SIZE size = {};
        Held<IOleObject>::From(link)->GetExtent(DVASPECT_CONTENT, &size);
        return size.cx / 2500;
    }

    const std::string home = getenv("HOME"), path = home + "/one/a.linked";

private:
    DWORD fRegistration = 0;
};

TEST_F(ObjectLinksTest, ShowWhatTheFileSays) {
    const Held<IOleLink> link = Link();
    const auto object = Held<IOleObject>::From(link.Get());
    EXPECT_EQ(Seen(link.Get()), 3);
    EXPECT_EQ(object->IsUpToDate(), S_OK);
    Write("abcde", 2);
    EXPECT_EQ(object->IsUpToDate(), S_FALSE);
    EXPECT_EQ(object->Update(), S_OK);
    EXPECT_EQ(Seen(link.Get()), 5);

    std::filesystem::remove(path);
    EXPECT_LT(object->Update(), 0);
    EXPECT_EQ(Seen(link.Get()), 5);
    EXPECT_EQ(link->SetSourceMoniker(nullptr, CLSID_NULL), S_OK);
    Held<IMoniker> none;
    EXPECT_LT(link->GetSourceMoniker(none.Receive()), 0);
    EXPECT_EQ(Seen(link.Get()), 5);
}

TEST_F(ObjectLinksTest, FollowTheirSourceWhileItIsEdited) {
    const Held<IOleLink> link = Link();
    const auto object = Held<IOleObject>::From(link.Get());
    EXPECT_EQ(object->DoVerb(OLEIVERB_PRIMARY, nullptr, nullptr, 0, nullptr, nullptr), S_OK);
    TextFile::opened->Type("de");
    EXPECT_EQ(Seen(link.Get()), 5);
    link->SetUpdateOptions(OLEUPDATE_ONCALL);
    TextFile::opened->Type("f");
    EXPECT_EQ(Seen(link.Get()), 5);
    EXPECT_EQ(object->Update(), S_OK);
    EXPECT_EQ(Seen(link.Get()), 6) << "not what the file says";
    EXPECT_EQ(Read(), "abc");
    EXPECT_EQ(object->Close(OLECLOSE_SAVEIFDIRTY), S_OK);
    EXPECT_EQ(Read(), "abcdef");
}

TEST_F(ObjectLinksTest, OpenWhatOthersHaveWrittenMeanwhile) {
    const Held<IOleLink> link = Link();
    const auto object = Held<IOleObject>::From(link.Get());
    const auto open = [&] {
        EXPECT_EQ(object->DoVerb(OLEIVERB_PRIMARY, nullptr, nullptr, 0, nullptr, nullptr), S_OK);
        return TextFile::opened->text;
    };
    EXPECT_EQ(open(), "abc");
    TextFile::opened->Close(OLECLOSE_SAVEIFDIRTY);  // as the person does it
    Write("newer", 3);
    EXPECT_EQ(open(), "newer");
    TextFile::opened->isRefused = true;
    TextFile::opened->Close(OLECLOSE_SAVEIFDIRTY);
    EXPECT_EQ(Seen(link.Get()), 5);
    EXPECT_EQ(object->Close(OLECLOSE_SAVEIFDIRTY), S_OK);
}

TEST_F(ObjectLinksTest, ShowNothingThatWasntSaved) {
    const Held<IOleLink> link = Link();
    const auto object = Held<IOleObject>::From(link.Get());
    for (const char* others : {"", "abcdefgh"}) {
        EXPECT_EQ(object->DoVerb(OLEIVERB_PRIMARY, nullptr, nullptr, 0, nullptr, nullptr), S_OK);
        if (*others)
            Write(others, 4);
        TextFile::opened->Type("d");
        TextFile::opened->isRefused = true;
        TextFile::opened->Close(OLECLOSE_SAVEIFDIRTY);
        EXPECT_EQ(object->IsUpToDate(), *others ? S_OK : S_FALSE);
    }
    EXPECT_EQ(Seen(link.Get()), 8);
}

TEST_F(ObjectLinksTest, ArePastedFromTheNameOfTheirSource) {
    auto giveName = [&](const FORMATETC&, STGMEDIUM& medium) {
        Held<IMoniker> name;
        CreateFileMoniker(Wide(path).c_str(), name.Receive());
        medium = {.tymed = TYMED_ISTREAM};
        CreateStreamOnHGlobal(nullptr, TRUE, &medium.pstm);
        return OleSaveToStream(name.Get(), medium.pstm);
    };
    const FORMATETC source = FormatOf(RegisterClipboardFormat("Link Source"), TYMED_ISTREAM);
    EXPECT_EQ(OleSetClipboard(Held<IDataObject>(new OfferedData({source}, giveName)).Get()), S_OK);
    Held<IDataObject> data;
    ASSERT_EQ(OleGetClipboard(data.Receive()), S_OK);
    EXPECT_EQ(OleQueryLinkFromData(data.Get()), S_OK);
    Held<IOleLink> link;
    ASSERT_EQ(OleCreateLinkFromData(data.Get(), IID_IOleLink, OLERENDER_DRAW, nullptr, nullptr,
                                    nullptr, link.ReceiveAny()),
              S_OK);
    EXPECT_EQ(Seen(link.Get()), 3);

    auto giveBlock = [](const FORMATETC&, STGMEDIUM& medium) {
        medium = {.tymed = TYMED_HGLOBAL};
        medium.hGlobal = GlobalAlloc(GHND, 100);
        return S_OK;
    };
    const Held<IDataObject> other(new OfferedData({source}, giveBlock));
    EXPECT_EQ(OleCreateLinkFromData(other.Get(), IID_IOleLink, OLERENDER_DRAW, nullptr, nullptr,
                                    nullptr, link.ReceiveAny()),
              DV_E_TYMED)
        << "not the medium that was asked for";
}

TEST_F(ObjectLinksTest, AreSavedAndFindTheFilesBesideTheirDocument) {
    Held<IStorage> storage;
    ASSERT_EQ(StgCreateDocfile(nullptr,
                               STGM_DELETEONRELEASE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE, 0,
                               storage.Receive()),
              S_OK);
    auto place = [&](IOleLink* link, const std::string& folder) {
        Held<IMoniker> document;
        CreateFileMoniker(Wide(home + folder + "/document").c_str(), document.Receive());
        Held<IOleObject>::From(link)->SetMoniker(OLEWHICHMK_CONTAINER, document.Get());
        OLECHAR* name = nullptr;
        EXPECT_EQ(link->GetSourceDisplayName(&name), S_OK);
        const std::string text(name, name + std::u16string(name).size());
        CoTaskMemFree(name);
        return std::string(GetHostPath(text.c_str())).substr(home.size());
    };
    {
        const Held<IOleLink> link = Link(storage.Get());
        EXPECT_EQ(place(link.Get(), "/one"), "/one/a.linked");
        link->SetUpdateOptions(OLEUPDATE_ONCALL);
        EXPECT_EQ(OleSave(Held<IPersistStorage>::From(link.Get()).Get(), storage.Get(), TRUE),
                  S_OK);
    }
    auto load = [&] {
        Held<IOleLink> link;
        EXPECT_EQ(OleLoad(storage.Get(), IID_IOleLink, nullptr, link.ReceiveAny()), S_OK);
        return link;
    };
    const Held<IOleLink> link = load();
    EXPECT_EQ(Seen(link.Get()), 3);
    EXPECT_EQ(TextFile::opened, nullptr);
    DWORD options = 0;
    EXPECT_EQ(link->GetUpdateOptions(&options), S_OK);
    EXPECT_EQ(options, OLEUPDATE_ONCALL);
    EXPECT_EQ(Held<IOleObject>::From(link.Get())->IsUpToDate(), S_OK);
    EXPECT_EQ(place(link.Get(), "/two"), "/one/a.linked");
    std::filesystem::copy(home + "/one", home + "/two");
    EXPECT_EQ(place(load().Get(), "/two"), "/two/a.linked");
}

}  // namespace
