// The names by which objects are found: in files, and in other objects.
#include <gtest/gtest.h>

#include <fstream>

#include "oleidl.h"
#include "oleobject.h"
#include "windows.h"

namespace {

using platform::Held;
using platform::Implements;

constexpr CLSID kBook = {0x5A0B6C60, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

// A document whose only item is "Sheet", which is itself.
struct Book final : Implements<IPersistFile, IOleItemContainer> {
    Book() { ++books; }
    ~Book() override { --books; }

    HRESULT GetClassID(CLSID* clsid) override { return *clsid = kBook, S_OK; }
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT Load(const OLECHAR* name, DWORD) override { return path = name, S_OK; }
    HRESULT Save(const OLECHAR*, BOOL) override { return E_NOTIMPL; }
    HRESULT SaveCompleted(const OLECHAR*) override { return E_NOTIMPL; }
    HRESULT GetCurFile(OLECHAR**) override { return E_NOTIMPL; }

    HRESULT ParseDisplayName(IBindCtx*, OLECHAR*, ULONG*, IMoniker**) override { return E_NOTIMPL; }
    HRESULT EnumObjects(DWORD, IEnumUnknown**) override { return E_NOTIMPL; }
    HRESULT LockContainer(BOOL) override { return E_NOTIMPL; }
    HRESULT GetObject(OLECHAR* item, DWORD, IBindCtx*, REFIID iid, void** object) override {
        *object = nullptr;
        return IsRunning(item) == S_OK ? QueryInterface(iid, object) : MK_E_NOOBJECT;
    }
    HRESULT GetObjectStorage(OLECHAR*, IBindCtx*, REFIID, void**) override { return E_NOTIMPL; }
    HRESULT IsRunning(OLECHAR* item) override {
        return std::u16string_view(item) == u"Sheet" ? S_OK : MK_E_NOOBJECT;
    }

    std::u16string path;
    static inline int books = 0;
};

struct BookFactory final : Implements<IClassFactory> {
    HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
        return Held<IPersistFile>(new Book)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL) override { return S_OK; }
};

void SetKey(const std::string& key, const std::string& value) {
    HKEY opened;
    ASSERT_EQ(RegCreateKey(HKEY_CLASSES_ROOT, key.c_str(), &opened), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueEx(opened, nullptr, 0, REG_SZ, value.c_str(), value.size() + 1), 0);
    RegCloseKey(opened);
}

std::u16string NameOf(IMoniker* moniker) {
    OLECHAR* text = nullptr;
    EXPECT_EQ(moniker->GetDisplayName(nullptr, nullptr, &text), S_OK);
    const std::u16string name = text;
    CoTaskMemFree(text);
    return name;
}

struct MonikersTest : testing::Test {
    MonikersTest() {
        CoRegisterClassObject(kBook, Held<IClassFactory>(new BookFactory).Get(),
                              CLSCTX_INPROC_SERVER, REGCLS_MULTIPLEUSE, &cookie);
        SetKey(".book", "Test.Book");
        SetKey("Test.Book\\CLSID", "{5A0B6C60-1111-4222-8333-010203040506}");
        const std::string file = std::string(getenv("HOME")) + "/orders.book";
        std::ofstream{file} << "x";
        path.assign(file.begin(), file.end());
        CreateBindCtx(0, context.Receive());
    }
    ~MonikersTest() override {
        CoRevokeClassObject(cookie);
        context.Clear();
        EXPECT_EQ(Book::books, 0);
    }

    Held<IMoniker> Parse(const std::u16string& name, HRESULT wanted = S_OK, size_t understood = 0) {
        Held<IMoniker> moniker;
        ULONG eaten = 7;
        EXPECT_EQ(MkParseDisplayName(context.Get(), name.c_str(), &eaten, moniker.Receive()),
                  wanted);
        EXPECT_EQ(eaten, wanted ? understood : name.size());
        return moniker;
    }
    Held<Book> Bind(IMoniker* moniker, HRESULT wanted = S_OK) {
        Held<IPersistFile> file;
        EXPECT_EQ(
            moniker->BindToObject(context.Get(), nullptr, IID_IPersistFile, file.ReceiveAny()),
            wanted);
        return static_cast<Book*>(file.Get());
    }

    DWORD cookie = 0;
    std::u16string path;
    Held<IBindCtx> context;
};

TEST_F(MonikersTest, FindObjectsInFiles) {
    const Held<IMoniker> file = Parse(path), sheet = Parse(path + u"!Sheet");
    Parse(u"C:\\none.book", MK_E_CANTOPENFILE);
    Parse(path + u"!", MK_E_SYNTAX, path.size());

    const std::u16string name = NameOf(file.Get());
    EXPECT_TRUE(name.starts_with(u"C:\\") && name.ends_with(u"\\orders.book"));
    EXPECT_EQ(NameOf(sheet.Get()), name + u"!Sheet");
    EXPECT_EQ(Bind(file.Get())->path, name);
    EXPECT_EQ(Bind(sheet.Get())->path, name);
    Bind(Parse(path + u"!None").Get(), MK_E_NOOBJECT);
}

TEST_F(MonikersTest, FindTheObjectThatIsOpenAlready) {
    const Held<IMoniker> file = Parse(path), sheet = Parse(path + u"!Sheet");
    const Held<Book> open = new Book;
    Held<IRunningObjectTable> table;
    ASSERT_EQ(context->GetRunningObjectTable(table.Receive()), S_OK);
    EXPECT_EQ(sheet->IsRunning(context.Get(), nullptr, nullptr), S_FALSE);
    DWORD registered = 0;
    EXPECT_EQ(table->Register(0, static_cast<IPersistFile*>(open.Get()), file.Get(), &registered),
              S_OK);
    EXPECT_EQ(Bind(file.Get()), open);
    EXPECT_EQ(Bind(sheet.Get()), open);
    EXPECT_EQ(sheet->IsRunning(context.Get(), nullptr, nullptr), S_OK);

    FILETIME before, after, noted = {1, 2};
    EXPECT_EQ(file->GetTimeOfLastChange(context.Get(), nullptr, &before), S_OK);
    table->NoteChangeTime(registered, &noted);
    EXPECT_EQ(sheet->GetTimeOfLastChange(context.Get(), nullptr, &after), S_OK);
    EXPECT_GT(before.dwHighDateTime, after.dwHighDateTime);
    EXPECT_EQ(after.dwHighDateTime, 2);

    EXPECT_EQ(table->Revoke(registered), S_OK);
    context->ReleaseBoundObjects();
    EXPECT_NE(Bind(file.Get()), open);
}

TEST_F(MonikersTest, AreSavedAndReadWithCare) {
    const Held<IMoniker> sheet = Parse(path + u"!Sheet");
    Held<IStream> stream;
    CreateStreamOnHGlobal(nullptr, TRUE, stream.Receive());
    EXPECT_EQ(sheet->Save(stream.Get(), TRUE), S_OK);
    ULARGE_INTEGER size;
    stream->Seek({}, STREAM_SEEK_CUR, &size);

    Held<IMoniker> copy;
    CreateGenericComposite(sheet.Get(), sheet.Get(), copy.Receive());
    stream->Seek({}, STREAM_SEEK_SET, nullptr);
    EXPECT_EQ(copy->Load(stream.Get()), S_OK);
    EXPECT_EQ(copy->IsEqual(sheet.Get()), S_OK);
    for (uint64_t cut = 0; cut < size.QuadPart; cut += 5) {
        stream->SetSize({.QuadPart = size.QuadPart - cut - 1});
        stream->Seek({}, STREAM_SEEK_SET, nullptr);
        EXPECT_LT(copy->Load(stream.Get()), 0);
    }
    EXPECT_EQ(copy->IsEqual(sheet.Get()), S_OK);
}

TEST_F(MonikersTest, KnowTheClassOfAFile) {
    CLSID clsid;
    EXPECT_EQ(GetClassFile(path.c_str(), &clsid), S_OK);
    EXPECT_EQ(clsid, kBook);
    EXPECT_EQ(GetClassFile(u"C:\\none.book", &clsid), MK_E_CANTOPENFILE);
    EXPECT_EQ(GetClassFile(u"C:\\etc\\passwd", &clsid), MK_E_INVALIDEXTENSION);

    const CLSID other = OleGuid(0x12345);
    Held<IStorage> storage;
    StgCreateDocfile(path.c_str(), STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0,
                     storage.Receive());
    WriteClassStg(storage.Get(), other);
    storage.Clear();
    EXPECT_EQ(GetClassFile(path.c_str(), &clsid), S_OK);
    EXPECT_EQ(clsid, other);
}

}  // namespace
