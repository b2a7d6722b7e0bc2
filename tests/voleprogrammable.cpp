/*
 * Lets a client object create, call and hear a small COM server that is written here as well. A
 * Shop counts its sales: selling raises the count, fires a sale event whose name argument
 * listeners may replace, fires a stock event, and returns the name. Customer connects handlers to
 * both events and writes down what it hears. The server is offered inside the test process and, by
 * a disabled test that runs as a child, in another process. Static switches of Shop change what it
 * tells of its type; the fixture puts them back and expects that no shop is left.
 */
#include "voleprogrammable.h"

#include <filesystem>
#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "child-test.h"
#include "events.h"
#include "ole2.h"
#include "oleobject.h"
#include "testing.h"
#include "vbstring.h"
#include "vform.h"
#include "voleapplication.h"
#include "windows.h"

using platform::Held;
using platform::Implements;

namespace {

// The number ends up in the first part: Id(0x54) begins with 5A0B6C54, as kShopText does. A change
// here has to be made in the texts and in the type library too.
constexpr GUID Id(BYTE number) {
    return {0x5A0B6C00u + number, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
}
constexpr GUID kOrders = Id(0x51), kSales = Id(0x52), kStock = Id(0x53), kShop = Id(0x54);
constexpr CLSID kDistantShop = Id(0x55);
constexpr char kShopText[] = "{5A0B6C54-1111-4222-8333-010203040506}";
constexpr char kDistantShopText[] = "{5A0B6C55-1111-4222-8333-010203040506}";
// The dispatch ids of the shop's members. "sell" must have the same id in the type library, since
// names are looked up there.
constexpr long kCount = 1, kSell = 2, kClose = 3;

// --- What is used ---

Held<ITypeInfo> ReadType(REFGUID guid) {
    // The library is loaded by the path of the running program. If it or the type can't be found,
    // the result is empty, which callers turn into an error code.
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    Held<ITypeLib> library;
    Held<ITypeInfo> type;
    if (SUCCEEDED(::LoadTypeLib(VString(program.c_str()).GetUnicodeText(), library.Receive())))
        library->GetTypeInfoOfGuid(guid, type.Receive());
    return type;
}

// Where the events of one interface begin.
class Point final : public Implements<IConnectionPoint> {
public:
    explicit Point(REFIID events) : fEvents(events) {}

    HRESULT GetConnectionInterface(IID* iid) override { return *iid = fEvents, S_OK; }
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override {
        Held<IDispatch> events;
        // A sink that doesn't answer to the event interface itself is refused, even if it has
        // IDispatch.
        if (FAILED(sink->QueryInterface(fEvents, events.ReceiveAny())))
            return CONNECT_E_CANNOTCONNECT;
        // Cookies count up from 1 and aren't given out again after Unadvise, so a late Unadvise
        // can't hit a newer sink.
        sinks[*cookie = ++fLastCookie] = events;
        return S_OK;
    }
    HRESULT Unadvise(DWORD cookie) override {
        return sinks.erase(cookie) ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer**) override { return E_NOTIMPL; }
    HRESULT EnumConnections(IEnumConnections**) override { return E_NOTIMPL; }

    // The last argument comes first.
    void Fire(std::vector<VARIANT> arguments) {
        DISPPARAMS parameters = {arguments.data(), nullptr, static_cast<UINT>(arguments.size()), 0};
        // Runs over a copy, because a handler may connect or disconnect sinks and so change the
        // map during the loop. The copy also holds a reference to each sink, so one that is
        // disconnected meanwhile is still called, and has to answer S_OK.
        for (const auto& [cookie, sink] : std::map(sinks))
            EXPECT_EQ(sink->Invoke(1, IID_NULL, 0, DISPATCH_METHOD, &parameters, nullptr, nullptr,
                                   nullptr),
                      S_OK);
    }

    std::map<DWORD, Held<IDispatch>> sinks;

private:
    const IID fEvents;
    DWORD fLastCookie = 0;
};

// What a shop tells of its type.
enum class Telling { Class, Interface, Nothing };

class Shop final : public Implements<IDispatch, IConnectionPointContainer, IProvideClassInfo> {
public:
    Shop() { ++shops; }

    HRESULT QueryInterface(REFIID iid, void** object) override {
        // Looks at the id that was asked for, so kOrders still gets the IDispatch pointer below
        // while the plain request is refused.
        if (hidesDispatch && iid == IID_IDispatch)
            return E_NOINTERFACE;
        return Implements::QueryInterface(iid == kOrders ? IID_IDispatch : iid, object);
    }
    HRESULT GetTypeInfoCount(UINT* count) override {
        return *count = telling != Telling::Nothing, S_OK;
    }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        *info = telling == Telling::Nothing ? nullptr : ReadType(kOrders).Detach();
        return *info ? S_OK : E_NOTIMPL;
    }
    HRESULT GetClassInfo(ITypeInfo** info) override {
        // Runs before the answer, so that a test can act in the middle of a client's Create.
        if (whileAsked)
            whileAsked();
        if (telling != Telling::Class)
            return GetTypeInfo(0, 0, info);
        *info = ReadType(kShop).Detach();
        return *info ? S_OK : E_FAIL;
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID, DISPID* ids) override {
        return ::DispGetIDsOfNames(ReadType(kOrders).Get(), names, count, ids);
    }
    // A copy of the pointer is detached, so the caller gets a reference of its own and the shop
    // keeps its points.
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override {
        *point = iid == kSales   ? Held(sales).Detach()
                 : iid == kStock ? Held(stock).Detach()
                                 : nullptr;
        return *point ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT EnumConnectionPoints(IEnumConnectionPoints**) override { return E_NOTIMPL; }

    // Changes the customer's name to what the listeners make of it.
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO*, UINT*) override {
        // A handler may give up the last reference from outside. Without this one the shop would
        // be deleted before it fires the stock event and hands over the result.
        const Held<Shop> self(this);
        if (member == kSell) {
            ++fCount;
            // A copy, because the event passes the string by reference and a listener may free it
            // and put another in its place. Whatever is there in the end goes to the caller as the
            // result, or is freed here if no result is wanted.
            BSTR customer = ::SysAllocString(arguments->rgvarg[0].bstrVal);
            sales->Fire({{.vt = VT_DISPATCH, .pdispVal = this},
                         {.vt = VT_BYREF | VT_BSTR, .pbstrVal = &customer},
                         {.vt = VT_I4, .lVal = fCount}});
            stock->Fire({{.vt = VT_I4, .lVal = 10 - fCount}});
            if (result)
                *result = {.vt = VT_BSTR, .bstrVal = customer};
            else
                ::SysFreeString(customer);
            return S_OK;
        }
        // Half a second without an answer, for the test in which the client has to lose patience.
        if (member == kClose)
            return ::Sleep(500), S_OK;
        if (member != kCount)
            return DISP_E_MEMBERNOTFOUND;
        *result = {.vt = VT_I4, .lVal = fCount};
        return S_OK;
    }

    // What clients need of a server, which ends without.
    static void Count(int change) {
        // Shops and server locks go into the same number. When it falls to 0 in a process that has
        // set offer, the class is withdrawn and the message loop told to end. In the test process
        // offer stays 0, so there the number is just kept.
        shops += change;
        if (shops || !offer)
            return;
        ::CoRevokeClassObject(offer);
        ::PostQuitMessage(0);
    }

    const Held<Point> sales{new Point(kSales)}, stock{new Point(kStock)};
    static inline DWORD offer = 0;
    static inline int shops = 0;
    static inline Telling telling = Telling::Class;
    static inline bool hidesDispatch = false;
    static inline std::function<void()> whileAsked;

private:
    // Private, so that a shop can't be a local variable and has to end by its reference count.
    ~Shop() override { Count(-1); }
    LONG fCount = 0;
};

class Factory final : public Implements<IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
        // The temporary reference goes after the query, so a shop that lacks the wanted interface
        // is deleted at once.
        return Held<IConnectionPointContainer>(new Shop)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL lock) override { return Shop::Count(lock ? 1 : -1), S_OK; }
};

struct Offer {
    explicit Offer(REFCLSID clsid) {
        // With REGCLS_MULTIPLEUSE one registration serves any number of clients.
        EXPECT_EQ(::CoRegisterClassObject(clsid, Held<IUnknown>(new Factory).Get(),
                                          CLSCTX_LOCAL_SERVER, REGCLS_MULTIPLEUSE, &cookie),
                  S_OK);
    }
    ~Offer() { ::CoRevokeClassObject(cookie); }
    DWORD cookie;
};

// Writes the default value of a key and creates the key if need be. The size includes the closing
// zero, which belongs to a REG_SZ value. A failed ASSERT leaves just this function, and the test
// goes on.
void SetKey(const std::string& key, const std::string& value) {
    HKEY opened;
    ASSERT_EQ(::RegCreateKey(HKEY_CLASSES_ROOT, key.c_str(), &opened), ERROR_SUCCESS);
    ::RegSetValueEx(opened, nullptr, 0, REG_SZ, value.c_str(), value.size() + 1);
    ::RegCloseKey(opened);
}

// Skipped in a plain run because of its prefix; the command in LocalServer32 starts it as a child.
// Shop must know the cookie, or the end of the last shop wouldn't post the message that makes
// GetMessage return 0.
TEST(Server, DISABLED_Serves) {
    const Offer offer(kDistantShop);
    Shop::offer = offer.cookie;
    MSG message;
    while (::GetMessage(&message, nullptr, 0, 0) > 0)
        ::DispatchMessage(&message);
}

// --- Who uses it ---

// Its events as "0.1(shop, customer, 1)".
class Customer : public VObject {
public:
    // The first number picks the event interface, 0 for sales and 1 for stock, and the second is
    // the event's id. Handlers are set while there is no shop yet and stay in force for each one
    // created later.
    Customer() {
        shop->SetOleEventHandler(this, 0, 1, &Customer::HearSale);
        shop->SetOleEventHandler(this, 1, 1, &Customer::HearStock);
    }

    bool Sell(const char* name, VBString* answer = nullptr) {
        VBString customer(name);
        constexpr unsigned short kTypes[] = {VT_BSTR};
        // Without an answer to fill, type 0 says that no result is wanted.
        return shop->Method(kSell, 1, kTypes, answer ? VT_BSTR : 0, answer, &customer);
    }

    std::unique_ptr<VOleProgrammableObject> shop = std::make_unique<VOleProgrammableObject>();
    std::function<void(VVariant*)> onSale;
    std::string heard;

private:
    // The arguments come in the order in which Fire was given them: the shop at 0, the name at 1,
    // the count at 2.
    void HearSale(unsigned int events, long id, VVariant* arguments, int count) {
        EXPECT_EQ(events, 0);
        EXPECT_EQ(id, 1);
        ASSERT_EQ(count, 3);
        EXPECT_TRUE(static_cast<IDispatch*>(arguments[0]));
        const auto describe = [&] {
            return std::string(VString(arguments[1]).GetAnsiText()) + " " +
                   std::to_string(int(arguments[2]));
        };
        const std::string before = describe();
        // Written down before onSale runs, since that may sell again and the inner sale has to
        // follow in the text. Nothing of the customer is used after onSale, which may have removed
        // it.
        heard += before + ";";
        if (onSale)
            onSale(arguments);
    }
    void HearStock(unsigned int events, long, VVariant* arguments, int count) {
        EXPECT_EQ(events, 1);
        ASSERT_EQ(count, 1);
        heard += std::to_string(int(arguments[0])) + " left;";
    }
};

struct VOleProgrammableObjectTest : testing::Test {
    // Statics outlive a test, so they are put back here. The test's own variables have ended by
    // now, while the offer, a member, ends after this body; so a shop that is counted here has
    // been leaked.
    ~VOleProgrammableObjectTest() override {
        Shop::telling = Telling::Class;
        Shop::hidesDispatch = false;
        Shop::whileAsked = nullptr;
        EXPECT_EQ(Shop::shops, 0);
        testing_platform::AnswerDialogs({});
    }
    const Offer offer{kShop};
};

TEST_F(VOleProgrammableObjectTest, HearsEventsWhileItCalls) {
    Customer customer;
    ASSERT_TRUE(customer.shop->Create(kShopText));
    VBString answer;
    EXPECT_TRUE(customer.Sell("Ann", &answer));
    EXPECT_EQ(customer.heard, "Ann 1;9 left;");
    EXPECT_EQ(VString(answer), "Ann");

    // There are two ways to change the name. This one writes into the string that the argument
    // refers to; the next replaces the whole argument, and its number 7 has to be turned into the
    // text "7".
    customer.onSale = [](VVariant* arguments) {
        *static_cast<VBString*>(arguments[1]) = VBString("Bob and Co.");
    };
    EXPECT_TRUE(customer.Sell("Bob", &answer));
    EXPECT_EQ(VString(answer), "Bob and Co.");
    customer.onSale = [](VVariant* arguments) { arguments[1] = VVariant(7); };
    EXPECT_TRUE(customer.Sell("Bob", &answer));
    EXPECT_EQ(VString(answer), "7");

    customer.heard.clear();
    customer.shop->SetOleEventHandler(&customer, 0, 1, nullptr);
    EXPECT_TRUE(customer.Sell("Cid"));
    // This is the fourth sale, so 10 - 4 = 6 are left, and the sale event itself has no handler
    // any more.
    EXPECT_EQ(customer.heard, "6 left;");
}

TEST_F(VOleProgrammableObjectTest, StandsWhateverItsHandlersDo) {
    Customer customer;
    ASSERT_TRUE(customer.shop->Create(kShopText));
    // The arguments of the outer event stay as they are while an inner one is handled.
    customer.onSale = [&](VVariant* arguments) {
        if (int(arguments[2]) == 1) {
            EXPECT_TRUE(customer.Sell("Inner"));
            EXPECT_EQ(VString(arguments[1]), "Outer");
        }
    };
    EXPECT_TRUE(customer.Sell("Outer"));
    // The inner sale raises the count to 2 while the outer one still fires. The inner one then
    // tells 10 - 2 = 8, and so does the outer one, which reads the count after its sale event.
    EXPECT_EQ(customer.heard, "Outer 1;Inner 2;8 left;8 left;");

    VBString answer;
    // The client lets go of its object while a method of that object still runs, and the answer
    // must arrive nevertheless.
    customer.onSale = [&](VVariant*) { customer.shop->Destroy(); };
    EXPECT_TRUE(customer.Sell("Last", &answer));
    EXPECT_EQ(VString(answer), "Last");
    EXPECT_FALSE(customer.shop->GetOpened());
    EXPECT_FALSE(customer.Sell("Nobody"));

    ASSERT_TRUE(customer.shop->Create(kShopText));
    // The sale is counted by the shop it began in, so the one that takes its place still has a
    // count of 0.
    customer.onSale = [&](VVariant*) { EXPECT_TRUE(customer.shop->Create(kShopText)); };
    EXPECT_TRUE(customer.Sell("One"));
    int count = -1;
    EXPECT_TRUE(customer.shop->PropertyGet(kCount, VT_I4, &count));
    EXPECT_EQ(count, 0) << "of the new shop";

    // Deletes the client object while its own Method is running. Method may use no member after
    // the event, but still has to report success.
    customer.onSale = [&](VVariant*) { customer.shop.reset(); };
    EXPECT_TRUE(customer.Sell("End"));
    EXPECT_FALSE(customer.shop);

    // The events of others may come while it is being opened.
    Shop::whileAsked = [&] { customer.shop.reset(); };
    // The former object was deleted by the handler above. This one is deleted while its Create
    // asks for the class information, which Create has to notice and answer with failure.
    customer.shop = std::make_unique<VOleProgrammableObject>();
    EXPECT_FALSE(customer.shop->Create(kShopText));
    EXPECT_FALSE(customer.shop);
}

TEST_F(VOleProgrammableObjectTest, IsLeftAloneByWhoKeepsItsSinks) {
    const Held<Shop> shop(new Shop);
    Customer customer;
    ASSERT_TRUE(customer.shop->Create(static_cast<IDispatch*>(shop.Get()), false));
    // Copies the references too, so the sink outlives its connection.
    const auto kept = shop->sales->sinks;
    ASSERT_EQ(kept.size(), 1);
    const Held<IDispatch> sink = kept.begin()->second;
    DISPPARAMS none = {};
    // A sink wants a method call and IID_NULL; both other calls must be turned away before they
    // reach a handler. HearSale would fail here, as it expects three arguments and gets none.
    EXPECT_EQ(sink->Invoke(1, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, nullptr, nullptr, nullptr),
              DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(sink->Invoke(1, IID_IUnknown, 0, DISPATCH_METHOD, &none, nullptr, nullptr, nullptr),
              E_INVALIDARG);
    customer.shop.reset();
    EXPECT_TRUE(shop->sales->sinks.empty());
    EXPECT_EQ(sink->Invoke(1, IID_NULL, 0, DISPATCH_METHOD, &none, nullptr, nullptr, nullptr),
              S_OK);
    EXPECT_EQ(customer.heard, "");
}

TEST_F(VOleProgrammableObjectTest, FindsEventsByWhateverTellsThem) {
    const auto expectEvents = [] {
        Customer customer;
        ASSERT_TRUE(customer.shop->Create(kShopText));
        EXPECT_TRUE(customer.Sell("Ann"));
        EXPECT_EQ(customer.heard, "Ann 1;9 left;");
    };
    // GetClassInfo now hands out the interface kOrders in place of the class kShop.
    Shop::telling = Telling::Interface;
    expectEvents();
    Customer other;
    // The temporary reference ends with this statement, so Create, told false, must take one of
    // its own for the sale that follows.
    ASSERT_TRUE(other.shop->Create(Held<IDispatch>(new Shop).Get(), false)) << "of any class";
    EXPECT_TRUE(other.Sell("Bob"));
    EXPECT_EQ(other.heard, "Bob 1;9 left;");
    other.shop->Destroy();

    // Only the registry knows, and the library is far away.
    Shop::telling = Telling::Nothing;
    std::string folder = getenv("HOME");
    // Adds 4 * 101 = 404 characters, which makes the path longer than MAX_PATH, 260.
    for (int i = 0; i < 4; ++i)
        folder += "/" + std::string(100, 'x');
    std::filesystem::create_directories(folder);
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    // Copying throws if the file is already there, so HOME must not hold one from an earlier run.
    std::filesystem::copy(program.string() + ".tlb", folder + "/shops.tlb");
    SetKey(std::string("CLSID\\") + kShopText + "\\TypeLib",
           "{5A0B6C50-1111-4222-8333-010203040506}");
    SetKey(std::string("CLSID\\") + kShopText + "\\Version", "1.0");
    // The registered path names shops.exe, which doesn't exist. The library lies beside it under
    // the same name with the ending tlb, and has to be found there.
    SetKey("TypeLib\\{5A0B6C50-1111-4222-8333-010203040506}\\1.0\\0\\win32", folder + "/shops.exe");
    expectEvents();

    // Then the class also tells how an object is driven that doesn't answer IDispatch.
    Shop::hidesDispatch = true;
    expectEvents();
}

TEST_F(VOleProgrammableObjectTest, NamesItsClassAsItWasCreated) {
    SetKey("Test.Shop\\CLSID", kShopText);
    SetKey(std::string("CLSID\\") + kShopText + "\\ProgID", "Test.Shop");
    VOleProgrammableObject shop;
    EXPECT_FALSE(shop.Create()) << "no class of its own";
    EXPECT_FALSE(shop.Create("Test.None"));
    EXPECT_FALSE(shop.Create("{5A0B6C54}"));
    EXPECT_FALSE(shop.Create(static_cast<IDispatch*>(nullptr), true));
    EXPECT_EQ(shop.GetObjectClassID(), "");
    EXPECT_EQ(shop.GetLastResultType(), 0);
    EXPECT_EQ(shop.GetErrorInfo().GetCode(), VOleAutomationErrorInfo::NoObject);

    // The class is named by the text that was given to Create, first the ProgID and then the id,
    // although the registry could translate either into the other.
    ASSERT_TRUE(shop.Create("Test.Shop"));
    EXPECT_EQ(shop.GetObjectClassID(), "Test.Shop");
    ASSERT_TRUE(shop.Create(kShopText));
    // A second Create lets go of the shop from the first.
    EXPECT_EQ(Shop::shops, 1);
    EXPECT_EQ(shop.GetObjectClassID(), kShopText);
    long id = 0;
    EXPECT_TRUE(shop.IDofName("sell", id));
    EXPECT_EQ(id, kSell);
    EXPECT_FALSE(shop.GetHasICursor() || shop.GetModified() || shop.UpdateLink());

    // An object that was taken over is released in the end.
    IUnknown* object = shop;
    // The object gets its own shop back. The references have to balance: the shop must still
    // answer after this call, and be gone after Destroy.
    ASSERT_TRUE(shop.Create(object, true));
    int count = -1;
    EXPECT_TRUE(shop.PropertyGet(kCount, VT_I4, &count));
    EXPECT_FALSE(shop.PropertyGet(99, VT_I4, &count));
    EXPECT_EQ(shop.GetErrorInfo().GetCode(), VOleAutomationErrorInfo::UnknownMember);
    shop.Destroy();
    EXPECT_EQ(Shop::shops, 0);
}

TEST_F(VOleProgrammableObjectTest, TellsWhyObjectsCantBeCreated) {
    std::vector<std::string> texts;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        texts.push_back(dialog.caption + ": " + dialog.text);
        return IDOK;
    });
    VOleProgrammableObject object;
    EXPECT_FALSE(object.Create("{5A0B6C5F-1111-4222-8333-010203040506}"));
    EXPECT_TRUE(object.SetHotLink(false));
    EXPECT_FALSE(object.GetHotLink());
    EXPECT_FALSE(object.CreateLink("C:\\none.doc"));
    // Comparing the whole list proves that there were just these two messages, in this order, and
    // none for the hot link.
    EXPECT_EQ(
        texts,
        (std::vector<std::string>{
            "Vantrel Create OLE Object: Could not get the class factory for the object.\n"
            "ProgID: <<unknown>>\n"
            "CLSID: {5A0B6C5F-1111-4222-8333-010203040506}\n"
            "HRESULT: 0x80040154\n"
            "The class was not properly registered.",
            "Vantrel Create OLE Link To File: Could not create a moniker for the link "
            "source.\n\"C:\\none.doc\" of the link source \"C:\\none.doc\" was not parsed."}));
}

void InstallDistantShop() {
    // Starts this program again as the server, with the disabled test that serves the class.
    SetKey(std::string("CLSID\\") + kDistantShopText + "\\LocalServer32", ChildCommand("Serves"));
}

struct VOleDistantObjectTest : testing::Test {
    VOleDistantObjectTest() {
        // The key must be there before Create, which has the server started by it.
        InstallDistantShop();
        EXPECT_TRUE(customer.shop->Create(kDistantShopText));
    }
    Customer customer;
};

TEST_F(VOleDistantObjectTest, CallsAndFiresEvents) {
    customer.onSale = [](VVariant* arguments) {
        *static_cast<VBString*>(arguments[1]) = VBString("Bob");
    };
    VBString answer;
    EXPECT_TRUE(customer.Sell("Ann", &answer));
    EXPECT_EQ(customer.heard, "Ann 1;9 left;");
    EXPECT_EQ(VString(answer), "Bob");
    customer.onSale = [&](VVariant*) { customer.shop.reset(); };
    EXPECT_TRUE(customer.Sell("End"));
}

TEST_F(VOleDistantObjectTest, HasThePersonToldThatItDoesntRespond) {
    VForm form;
    ASSERT_TRUE(form.Create(nullptr));
    // The key press below needs a window in front to go to, and the messages of showing it must be
    // handled first.
    form.Show(SW_SHOW);
    ::SetForegroundWindow(form.GetHandle());
    HandleMessages();
    auto& application = *VOleApplicationObject::GetOleApplicationObject();
    // In milliseconds. The shop sleeps for 500, so the call outlasts this, and one box has to be
    // enough for the whole wait.
    application.SetNotRespondingTimeout(100);
    int boxes = 0;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog&) {
        return ++boxes, 0;  // it closes by itself when the answer comes
    });
    // Only a person who does something is told.
    testing_platform::PressKey('A');
    testing_platform::ReleaseKey('A');
    EXPECT_TRUE(customer.shop->Method(kClose, 0, nullptr, 0, nullptr));
    EXPECT_EQ(boxes, 1);
    // The answering function refers to boxes, which ends with this test.
    testing_platform::AnswerDialogs({});
}

// Customers who come, go, buy and change their shop at random, also while they hear of a sale.
class Market {
public:
    void Step() {
        const unsigned what = fRandom() % 12;
        // Of the numbers 0 to 11, 0 brings a new visitor while there are fewer than 8, 1 removes
        // one, 2 and 3 enter a new shop, 4 and 5 follow another visitor, and 6 to 11 buy. With 8
        // visitors, 0 counts as entering.
        if (fVisitors.empty() || (!what && fVisitors.size() < 8)) {
            fVisitors.push_back(std::make_shared<Visitor>());
            fVisitors.back()->customer.onSale = [this](VVariant*) {
                // Buy raises the depth before it sells, so at most four sales are under way inside
                // each other.
                if (fDepth < 4 && fRandom() % 2)
                    Step();
            };
            return;
        }
        Visitor& visitor = Any();
        if (what == 1)
            std::erase_if(fVisitors, [&](const auto& each) { return each.get() == &visitor; });
        else if (what < 4)
            Enter(visitor);
        else if (what < 6)
            Follow(visitor, Any());
        else if (visitor.shop)
            Buy(visitor);
    }

    int heard = 0;

private:
    struct Visitor {
        Customer customer;
        // Visitors with the same number share one shop object, not just the class.
        int shop = 0;   // none
        int visit = 0;  // another number for each
    };

    Visitor& Any() { return *fVisitors[fRandom() % fVisitors.size()]; }

    void Enter(Visitor& visitor) {
        // One counter serves shops, visits and buyers, so no number comes twice.
        visitor.shop = visitor.visit = ++fLast;
        EXPECT_TRUE(visitor.customer.shop->Create(fRandom() % 2 ? kShopText : kDistantShopText));
    }
    void Follow(Visitor& visitor, const Visitor& other) {
        if (!other.shop)
            return;
        // Both visitors may be the same one. It then takes its own shop over again, which counts
        // as a new visit.
        visitor.shop = other.shop;
        visitor.visit = ++fLast;
        IDispatch* const shop = *other.customer.shop;
        EXPECT_TRUE(visitor.customer.shop->Create(shop, true));
    }

    // All who are in the shop from the beginning to the end hear of it once.
    void Buy(Visitor& visitor) {
        // Weak pointers, so that visitors who leave during the sale really end and are skipped
        // afterwards. The visit number sorts out those who have changed shops meanwhile, or left
        // and come back.
        std::vector<std::pair<std::weak_ptr<Visitor>, int>> others;
        for (const auto& each : fVisitors)
            if (each->shop == visitor.shop)
                others.emplace_back(each, each->visit);
        const std::string name = "Buyer" + std::to_string(++fLast);
        VBString answer;
        ++fDepth;
        EXPECT_TRUE(visitor.customer.Sell(name.c_str(), &answer));
        // From here on visitor must not be used: a step during the sale may have removed it.
        --fDepth;
        EXPECT_EQ(VString(answer), name.c_str());
        for (const auto& [other, visit] : others) {
            const auto there = other.lock();
            if (!there || there->visit != visit)
                continue;
            const std::string& sales = there->customer.heard;
            // The blank ends the number, so that "Buyer1" isn't found in "Buyer12". The same place
            // from both ends means that the sale was heard once.
            const size_t place = sales.find(name + " ");
            EXPECT_NE(place, sales.npos);
            EXPECT_EQ(place, sales.rfind(name + " "));
            ++heard;
        }
    }

    // Has the default seed, so each run goes through the same series of numbers.
    std::minstd_rand fRandom;
    std::vector<std::shared_ptr<Visitor>> fVisitors;
    int fLast = 0;
    int fDepth = 0;
};

TEST_F(VOleProgrammableObjectTest, HearsAllOfItsOwnInARandomSeries) {
    InstallDistantShop();
    Market market;
    for (int i = 0; i < 300; ++i)
        market.Step();
    // Makes sure that the series has really checked something and didn't just skip everybody.
    EXPECT_GT(market.heard, 100);
}

}  // namespace
