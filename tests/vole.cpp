/*
 * Checks the OLE helpers: base classes for interfaces, enumerators, creating or loading embedded
 * objects, and small conversions. Much of it is about ownership, so the tests compare reference
 * counts before and after a step, with Held keeping the test's own references. The creation tests
 * use a hosted class that records the calls it gets, which makes the order of initialization
 * visible, and they collect the message boxes shown on the way.
 */
#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "hosted.h"
#include "testing.h"
#include "vole/creation.h"
#include "vole/enumerators.h"
#include "vole/interfacebases.h"
#include "vole/tools.h"
#include "windows.h"

using platform::Held;

namespace {

// An object that does nothing but count its references.
class Counted final : public platform::Implements<IUnknown> {};

// Release returns the count that is left, so adding a reference and dropping it again reads the
// current count without changing it. The caller must hold a reference.
ULONG CountOf(IUnknown* object) {
    object->AddRef();
    return object->Release();
}

// --- Interfaces ---

TEST(InterfaceBases, PassTheirCountingOn) {
    // `outer` holds the only reference, so a count of 2 after AddRef shows that the site passes
    // counting on and took no reference when it was built.
    const Held<Counted> outer(new Counted);
    VIOleClientSite site(outer.Get());
    EXPECT_EQ(site.AddRef(), 2);
    Held<IUnknown> identity;
    EXPECT_EQ(site.QueryInterface(IID_IUnknown, identity.ReceiveAny()), S_OK);
    EXPECT_EQ(identity, outer);
    // The query added a third reference. It has to go first for Release to arrive at 1.
    identity.Clear();
    EXPECT_EQ(site.Release(), 1);

    VIDropTarget target(outer.Get());
    EXPECT_EQ(target.AddRef(), 2);
    EXPECT_EQ(target.Release(), 1);
}

TEST(InterfaceBases, MayBeObjectsOfTheirOwn) {
    // Without an outer object the base counts for itself and deletes itself. The flag shows when
    // that happens, and has to outlive the factory because its destructor writes to it.
    struct Factory : VIClassFactory2 {
        explicit Factory(bool& isThere) : fIsThere(isThere) { fIsThere = true; }
        ~Factory() override { fIsThere = false; }
        bool& fIsThere;
    };
    bool isThere;
    Held<IClassFactory2> factory(new Factory(isThere));
    EXPECT_EQ(Held<IUnknown>::From(factory.Get()).Get(), factory.Get());
    EXPECT_EQ(Held<IClassFactory>::From(factory.Get()).Get(), factory.Get());
    // The pointer starts out non-null so that the failing query can be seen to clear it.
    void* object = &factory;
    EXPECT_EQ(factory->QueryInterface(IID_IDropTarget, &object), E_NOINTERFACE);
    EXPECT_EQ(object, nullptr);

    // The base creates nothing by itself. Asking for aggregation is refused with a code of its
    // own, so callers can tell the two cases apart.
    EXPECT_EQ(factory->CreateInstance(nullptr, IID_IDispatch, &object), E_OUTOFMEMORY);
    EXPECT_EQ(factory->CreateInstance(factory.Get(), IID_IDispatch, &object),
              CLASS_E_NOAGGREGATION);
    auto& locked = *static_cast<Factory*>(factory.Get());
    // Unlocking without a lock stays at 0 instead of going below it.
    factory->LockServer(FALSE);
    EXPECT_EQ(locked.lockCount, 0);
    factory->LockServer(TRUE);
    EXPECT_EQ(locked.lockCount, 1);
    EXPECT_TRUE(isThere);
    // The lock count is still 1 here, but it doesn't keep the object alive: the last reference
    // decides.
    factory.Clear();
    EXPECT_FALSE(isThere);
}

TEST(InterfaceBases, DropWhenTheFirstButtonsAreReleased) {
    const Held<IDropSource> source(new VIDropSource);
    // The first call settles which buttons count, here left and right. Dragging goes on while
    // either is down, and Escape cancels even then. The drop comes once both are up, although the
    // middle button, which wasn't among the first, is pressed.
    EXPECT_EQ(source->QueryContinueDrag(FALSE, MK_LBUTTON | MK_RBUTTON | MK_SHIFT), S_OK);
    EXPECT_EQ(source->QueryContinueDrag(FALSE, MK_RBUTTON), S_OK);
    EXPECT_EQ(source->QueryContinueDrag(TRUE, MK_RBUTTON), DRAGDROP_S_CANCEL);
    EXPECT_EQ(source->QueryContinueDrag(FALSE, MK_MBUTTON | MK_SHIFT), DRAGDROP_S_DROP);
}

TEST(InterfaceBases, KeepTheActiveObject) {
    // Opens the stored name, which the base keeps from outside, to the test.
    struct Frame : VIOleInPlaceFrame {
        using VIOleInPlaceFrame::VIOleInPlaceFrame;
        std::string GetName() const { return fActiveObjectName.GetAnsiText(); }
    };
    struct Active final : platform::Implements<IOleInPlaceActiveObject> {
        HRESULT GetWindow(HWND*) override { return E_FAIL; }
        HRESULT ContextSensitiveHelp(BOOL) override { return S_OK; }
        HRESULT TranslateAccelerator(MSG*) override { return S_FALSE; }
        HRESULT OnFrameWindowActivate(BOOL) override { return S_OK; }
        HRESULT OnDocWindowActivate(BOOL) override { return S_OK; }
        HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, BOOL) override { return S_OK; }
        HRESULT EnableModeless(BOOL) override { return S_OK; }
    };
    const Held<Counted> outer(new Counted);
    const Held<IOleInPlaceActiveObject> active(new Active);
    {
        Frame frame(outer.Get(), nullptr);
        EXPECT_EQ(frame.SetActiveObject(active.Get(), u"Sheet"), S_OK);
        EXPECT_EQ(frame.GetName(), "Sheet");
        // The frame holds a reference of its own to the active object, and passing null drops both
        // it and the name.
        EXPECT_EQ(CountOf(active.Get()), 2);
        EXPECT_EQ(frame.SetActiveObject(nullptr, nullptr), S_OK);
        EXPECT_EQ(frame.GetName(), "");
        EXPECT_EQ(CountOf(active.Get()), 1);
        // The object is set once more and left there, so that the count after the block shows the
        // frame's destructor releasing it.
        frame.SetActiveObject(active.Get(), nullptr);
    }
    EXPECT_EQ(CountOf(active.Get()), 1);
}

// --- Enumerators ---

TEST(Enumerators, GiveTheirElements) {
    std::vector<Held<IUnknown>> objects;
    std::vector<IUnknown*> list;
    for (int i = 0; i < 4; ++i)
        list.push_back(objects.emplace_back(new Counted).Get());
    // A null element is allowed and must come out again as null.
    list.push_back(nullptr);
    Held<IEnumUnknown> all, clone;
    ASSERT_TRUE(VOleCreateEnumUnknown(5, list.data(), all.Receive()));
    // The enumerator takes a reference to each element, so `objects` is not its only owner.
    EXPECT_EQ(CountOf(list[0]), 2);

    EXPECT_EQ(all->Skip(2), S_OK);
    // The clone holds references of its own, hence 3. It also has its own position: skipping and
    // resetting it doesn't move `all`, which still continues at element 2.
    ASSERT_EQ(all->Clone(clone.Receive()), S_OK);
    EXPECT_EQ(CountOf(list[0]), 3);
    EXPECT_EQ(clone->Skip(0), S_OK);
    EXPECT_EQ(clone->Skip(10), S_FALSE);
    EXPECT_EQ(clone->Reset(), S_OK);
    clone.Clear();

    IUnknown* got[5];
    ULONG fetched;
    // A missing array is refused without moving on. A missing `fetched` is accepted when one
    // element is asked for.
    EXPECT_EQ(all->Next(1, nullptr, &fetched), E_INVALIDARG);
    EXPECT_EQ(all->Next(1, got, nullptr), S_OK);
    EXPECT_EQ(got[0], list[2]);
    // Next hands out a reference with each element, and the caller has to release it.
    got[0]->Release();
    // Five are asked for and two are left: element 3 and the null. S_FALSE means fewer than asked,
    // not that nothing came.
    EXPECT_EQ(all->Next(5, got, &fetched), S_FALSE);
    EXPECT_EQ(fetched, 2);
    EXPECT_EQ(got[0], list[3]);
    EXPECT_EQ(got[1], nullptr);
    // The three owners are `objects`, the enumerator and `got`; the clone is gone by now.
    EXPECT_EQ(CountOf(got[0]), 3);
    got[0]->Release();
    EXPECT_EQ(all->Next(5, got, &fetched), S_FALSE);
    EXPECT_EQ(fetched, 0);
    // Asking for none succeeds even at the end.
    EXPECT_EQ(all->Next(0, got, &fetched), S_OK);
    EXPECT_FALSE(Held<IEnumVARIANT>::From(all.Get()));
    all.Clear();
    EXPECT_EQ(CountOf(list[0]), 1);

    // An empty list needs no array, but a place for the result is required.
    ASSERT_TRUE(VOleCreateEnumUnknown(0, nullptr, all.Receive()));
    EXPECT_EQ(all->Next(1, got, &fetched), S_FALSE);
    EXPECT_FALSE(VOleCreateEnumUnknown(0, nullptr, nullptr));
}

TEST(Enumerators, CopyConnectionsAndFormats) {
    const Held<IUnknown> sink(new Counted);
    const CONNECTDATA connection = {sink.Get(), 7};
    Held<IEnumConnections> connections;
    ASSERT_TRUE(VOleCreateEnumConnections(1, &connection, connections.Receive()));
    CONNECTDATA gotConnection;
    EXPECT_EQ(connections->Next(1, &gotConnection, nullptr), S_OK);
    EXPECT_EQ(gotConnection.dwCookie, 7);
    // Counted are the sink's holder, the enumerator and the copy just fetched.
    EXPECT_EQ(CountOf(gotConnection.pUnk), 3);
    gotConnection.pUnk->Release();

    DVTARGETDEVICE device = {sizeof device, 1, 2, 3, 4, {5}};
    const FORMATETC list[] = {{1, &device, DVASPECT_ICON, -1, TYMED_MFPICT},
                              {2, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL}};
    Held<IEnumFORMATETC> formats;
    ASSERT_TRUE(VOleCreateEnumFORMATETC(2, list, formats.Receive()));
    // The original is changed after the enumerator was made. Getting 4 below proves that the
    // target device was copied and not just pointed to.
    device.tdExtDevmodeOffset = 0;
    FORMATETC got[2];
    EXPECT_EQ(formats->Next(2, got, nullptr), S_OK);
    // What was fetched must outlast the enumerator, so its device is a further copy, which the
    // caller frees with CoTaskMemFree.
    formats.Clear();
    EXPECT_EQ(got[0].ptd->tdExtDevmodeOffset, 4);
    EXPECT_EQ(got[0].dwAspect, DVASPECT_ICON);
    EXPECT_EQ(got[1].ptd, nullptr);
    CoTaskMemFree(got[0].ptd);
}

// --- Creation ---

struct VOleCreation : testing::Test {
    // A null name makes a temporary storage. Message boxes are answered with OK, and only the
    // first line of each is kept; a text without a line break is kept whole.
    VOleCreation() {
        EXPECT_EQ(::StgCreateDocfile(nullptr, STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0,
                                     storage.Receive()),
                  S_OK);
        testing_platform::AnswerDialogs([this](const testing_platform::ModalDialog& dialog) {
            boxes.push_back(dialog.text.substr(0, dialog.text.find('\n')));
            return IDOK;
        });
    }
    // The handler captures `this`, so it must not outlive the fixture.
    ~VOleCreation() override { testing_platform::AnswerDialogs({}); }
    HRESULT CreateNew() {
        return VOleCreateObjectInstance(offer.clsid, nullptr, IID_IPersistStorage,
                                        object.ReceiveAny(), &site, storage.Get(), nullptr, &data);
    }
    HRESULT CreateStored(const char* progID) {
        return VOleCreateStoredControl(nullptr, IID_IPersistStorage, object.ReceiveAny(), &site,
                                       storage.Get(), &data, progID);
    }

    const HostedClass offer;
    const Held<Counted> outer{new Counted};
    // The site is built from `outer`, which therefore has to be declared before it.
    VIOleClientSite site{outer.Get()};
    Held<IStorage> storage;
    Held<IPersistStorage> object;
    VOleCreateData data;
    std::vector<std::string> boxes;
};

TEST_F(VOleCreation, GivesNewObjectsTheirSiteWhenTheyWantIt) {
    EXPECT_EQ(CreateNew(), S_OK);
    EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus InitNew SetClientSite");
    EXPECT_TRUE(object && data.isStorageInitialized);
    EXPECT_EQ(data.progID, "Test.Hosted");

    // Normally the site comes after InitNew. This status flag asks for it first, and the recorded
    // calls change places.
    Hosted::next.status = OLEMISC_SETCLIENTSITEFIRST;
    Hosted::next.loading = E_FAIL;
    EXPECT_EQ(CreateNew(), S_OK);
    EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus SetClientSite InitNew");
    // A failing InitNew doesn't fail the creation. Only this flag tells of it, and no message box
    // appears.
    EXPECT_FALSE(data.isStorageInitialized);

    const HostedClass combo(0, "MSDBCtls.DBCombo.1");
    EXPECT_EQ(CreateNew(), S_OK);
    EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus InitNew SetClientSite");
    EXPECT_TRUE(boxes.empty());
}

TEST_F(VOleCreation, LoadsStoredObjectsByTheirClassOrTheirName) {
    EXPECT_EQ(CreateNew(), S_OK);
    EXPECT_EQ(object->Save(storage.Get(), TRUE), S_OK);
    ::WriteClassStg(storage.Get(), offer.clsid);
    // Drops the calls made while preparing, so that only the loading is compared.
    Hosted::TakeCalls();
    EXPECT_EQ(CreateStored(""), S_OK);
    EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus Load SetClientSite");
    EXPECT_TRUE(data.isStorageInitialized);
    EXPECT_TRUE(boxes.empty());

    // A changed CLSID makes the stored class one that isn't registered, so the given name has to
    // serve instead.
    CLSID unknown = offer.clsid;
    unknown.Data1 = 1;
    ::WriteClassStg(storage.Get(), unknown);
    EXPECT_EQ(CreateStored("Test.Hosted"), S_OK);
    EXPECT_EQ(CreateStored("Test.None"), REGDB_E_CLASSNOTREG);
    EXPECT_FALSE(object);
    const std::string first = "Could not get the class factory for the object.",
                      second =
                          "Could not create an instance of the server object from stored CLSID.";
    // Both attempts show the same two messages, for the stored class fails each time. The first
    // still succeeds through its name; the second finds no class there either and leaves `object`
    // empty.
    EXPECT_EQ(boxes, (std::vector{first, second, first, second}));
}

TEST(VOleTools, ConvertDrawAndCopy) {
    RECT rect = {0, 0, 96, 48};
    VOleConvertRectHimetric(&rect, nullptr, false);
    // At 96 dots per inch, 96 pixels are one inch or 2540 hundredths of a millimeter. The vertical
    // axis points up in these units, so 48 pixels become -1270. The tolerance allows for slightly
    // different resolutions, and the way back may be off by a pixel through rounding.
    EXPECT_NEAR(rect.right, 2540, 30);
    EXPECT_NEAR(rect.bottom, -1270, 30);
    VOleConvertRectHimetric(&rect, nullptr, true);
    EXPECT_NEAR(rect.right, 96, 1);
    EXPECT_NEAR(rect.bottom, 48, 1);

    // Three bytes hold "ab" with its terminator, and the copy must contain all of them.
    const HGLOBAL source = ::GlobalAlloc(GHND, 3);
    std::strcpy(static_cast<char*>(::GlobalLock(source)), "ab");
    const HGLOBAL copy = VOleDuplicateGlobal(source);
    EXPECT_STREQ(static_cast<char*>(::GlobalLock(copy)), "ab");
    ::GlobalFree(source);
    ::GlobalFree(copy);
    EXPECT_EQ(VOleDuplicateGlobal(nullptr), nullptr);
}

}  // namespace
