/*
 * Runs COM objects across process boundaries and checks what a client sees of them. The same test
 * program plays both parts: NewShop writes a child command for the disabled test Serves into the
 * registry, and asking for the class then starts a server process with a message loop. Calls go
 * through the helper Call to Shop::Invoke in that process, and events and callbacks come back to a
 * Listener in the client. The server lives by two counters, one of its objects and one of its
 * locks, and leaves its loop when both are zero. Processes tell each other their ids through files
 * in HOME, so the tests can see which server answered and whether it has ended.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <string>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "../child-test.h"
#include "ole2.h"
#include "oleobject.h"
#include "testing.h"
#include "windows.h"

using namespace platform;

namespace {

constexpr CLSID kShop = {0x5A0B6C01, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
// Tests point this class at whatever server they need, while kShop stands for the server of this
// program.
constexpr CLSID kOther = {0x5A0B6C02, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
constexpr IID kShopEvents = {0x5A0B6C03, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

constexpr DWORD kAnywhere = CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER;

// --- A small server ---

enum Member {
    // Counting starts at 1 because 0 is DISPID_VALUE, which Shop answers with
    // DISP_E_MEMBERNOTFOUND.
    kAdd = 1,
    kEcho,
    kFail,
    kChange,
    kProcess,
    kDie,
    kSleep,
    kRefuse,
    kPartner,
    kCallPartner
};

// Answers the type questions of IDispatch with "none" and leaves Invoke to the derived class, so
// Shop and Listener need to write no more than their own calls.
class NoTypes : public IDispatch {
public:
    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, S_OK; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        return *info = nullptr, E_NOTIMPL;
    }
    // Looks up each name even after a miss, so one unknown name makes the whole result
    // DISP_E_UNKNOWNNAME while the known ones still get their ids: "Add", "None" gives 1 and
    // DISPID_UNKNOWN. The match is case-sensitive.
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID, DISPID* ids) override {
        const std::map<std::u16string, DISPID> known = {{u"Add", kAdd}, {u"Echo", kEcho}};
        HRESULT result = S_OK;
        for (UINT i = 0; i < count; ++i) {
            const auto found = known.find(names[i]);
            ids[i] = found == known.end() ? DISPID_UNKNOWN : found->second;
            result = found == known.end() ? DISP_E_UNKNOWNNAME : result;
        }
        return result;
    }
};

VARIANT Number(LONG number) {
    VARIANT value = {};
    value.vt = VT_I4;
    value.lVal = number;
    return value;
}

// The value owns the new string, so whoever gets it has to call VariantClear or free the string.
VARIANT Text(const char16_t* text) {
    VARIANT value = {};
    value.vt = VT_BSTR;
    value.bstrVal = SysAllocString(text);
    return value;
}

// Held takes a reference of its own and Detach leaves it to the value. The caller's reference
// stays as it was, and VariantClear must give back the new one.
VARIANT ObjectValue(IDispatch* object) {
    VARIANT value = {};
    value.vt = VT_DISPATCH;
    value.pdispVal = Held<IDispatch>(object).Detach();
    return value;
}

// DISPPARAMS lists arguments last first, so the copy is reversed: {numberRef, textRef} arrives as
// rgvarg[0] = textRef and rgvarg[1] = numberRef. The copy is shallow. Strings, arrays and objects
// in the arguments still belong to the caller, who clears them after the call.
HRESULT Call(IDispatch* object, DISPID member, std::vector<VARIANT> arguments,
             VARIANT* result = nullptr, EXCEPINFO* exception = nullptr) {
    std::reverse(arguments.begin(), arguments.end());
    DISPPARAMS parameters = {arguments.data(), nullptr, static_cast<UINT>(arguments.size()), 0};
    return object->Invoke(member, IID_NULL, 0x0409, DISPATCH_METHOD, &parameters, result, exception,
                          nullptr);
}

// Refuses the calls that come as often as it is told, for now or for good.
class Refusal final : public Implements<IMessageFilter> {
public:
    DWORD HandleInComingCall(DWORD, HTASK, DWORD, INTERFACEINFO*) override {
        // At zero the count is left alone, so it can't turn negative and refuse for ever. With
        // times = 2, two calls are refused and the third is handled.
        return times && times-- ? how : SERVERCALL_ISHANDLED;
    }
    DWORD RetryRejectedCall(HTASK, DWORD, DWORD reason) override {
        ++asked;
        // A result of 100 or more is the number of milliseconds to wait before the next try, and
        // UINT32_MAX, which is -1, gives the call up with RPC_E_CALL_REJECTED.
        return reason == SERVERCALL_RETRYLATER ? 100 : UINT32_MAX;
    }
    DWORD MessagePending(HTASK, DWORD, DWORD) override { return pending(); }

    int times = 0;
    DWORD how = SERVERCALL_RETRYLATER;
    int asked = 0;
    // Tests replace this to decide what happens when a message arrives while a call is waiting.
    // Until then the wait goes on.
    std::function<DWORD()> pending = [] { return PENDINGMSG_WAITDEFPROCESS; };
};

// The state of the server process: living Shop objects, locks taken through LockServer, and the
// cookie that takes the factory back.
int shops = 0;
int locks = 0;
DWORD registration = 0;

// Runs after each drop of a counter, so a server that has just started and has made nothing yet
// isn't ended by it. The factory is revoked before the loop is told to quit, so that no new client
// is given a factory whose process is about to leave.
void EndServerIfUnused() {
    if (shops || locks)
        return;
    CoRevokeClassObject(registration);
    PostQuitMessage(0);
}

std::u16string HomeFile(const std::string& name) {
    const std::string path = std::string(getenv("HOME")) + "/" + name;
    // Each byte becomes one UTF-16 unit, which is right for ASCII paths.
    return std::u16string(path.begin(), path.end());
}

// The object is its own connection point, so container and point are one identity and share
// fSinks. Its constructor and destructor keep the count by which the server lives.
class Shop final
    : public Implements<NoTypes, IConnectionPointContainer, IConnectionPoint, IProvideClassInfo> {
public:
    Shop() { ++shops; }

    HRESULT GetClassInfo(ITypeInfo** info) override {
        Held<ITypeLib> library;
        // The library is loaded anew in each call, so a file that is written after the object was
        // made is found by the next call.
        const HRESULT result = LoadTypeLib(HomeFile("shop.tlb").c_str(), library.Receive());
        return FAILED(result) ? result : library->GetTypeInfoOfGuid(kShop, info);
    }

    // The caller gets a reference of its own, or null along with the error when it asks for events
    // other than kShopEvents.
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override {
        *point = iid == kShopEvents ? Held<IConnectionPoint>(this).Detach() : nullptr;
        return *point ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT GetConnectionInterface(IID* iid) override { return *iid = kShopEvents, S_OK; }
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override {
        void* events;
        if (FAILED(sink->QueryInterface(kShopEvents, &events)))
            return CONNECT_E_CANNOTCONNECT;
        // Cookies start at 1 and aren't used again after Unadvise, so an old cookie can't end a
        // later connection.
        fSinks[*cookie = ++fLastCookie] = static_cast<IDispatch*>(events);
        // The map holds its own reference now, and this gives back the one from QueryInterface.
        // Without it the sink would outlive its connection.
        static_cast<IDispatch*>(events)->Release();
        return S_OK;
    }
    HRESULT Unadvise(DWORD cookie) override {
        // The number of erased entries tells whether the cookie was known, so a second Unadvise
        // with the same cookie fails.
        return fSinks.erase(cookie) ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT EnumConnectionPoints(IEnumConnectionPoints**) override { return E_NOTIMPL; }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer**) override { return E_NOTIMPL; }
    HRESULT EnumConnections(IEnumConnections**) override { return E_NOTIMPL; }

    HRESULT Invoke(DISPID member, REFIID, LCID, WORD, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO* exception, UINT*) override {
        // This is the last argument, and last[1] is the one before it. Without arguments there is
        // nothing behind the pointer, so just the members that take some may read it.
        VARIANT* last = arguments->rgvarg;
        switch (member) {
        case kAdd:
            // Goes through a copy, since a sink may call Unadvise from within its event and erase
            // the very entry the loop stands on. The copy also keeps each sink alive until the
            // round is over.
            for (const auto& [cookie, sink] : std::map(fSinks)) {
                VARIANT self = ObjectValue(this);
                // The event tells the number this call is going to return, as the count goes up
                // after all sinks have heard it.
                Call(sink.Get(), 1, {Number(fCount + 1), self});
                VariantClear(&self);
            }
            if (result)
                *result = Number(++fCount);
            return S_OK;
        case kEcho: return VariantCopy(result, last);
        case kFail:
            exception->wCode = 7;
            // The description is left to a function, and its address means nothing in another
            // process. The client still expects the text, so the function has to be run on this
            // side before the answer is sent.
            exception->pfnDeferredFillIn = [](EXCEPINFO* info) {
                info->bstrDescription = SysAllocString(u"sold out");
                return S_OK;
            };
            return DISP_E_EXCEPTION;
        case kChange:
            *last[1].plVal *= 2;
            // A string passed by reference is replaced by the callee, which has to free the old
            // one first.
            SysFreeString(*last[0].pbstrVal);
            *last[0].pbstrVal = SysAllocString(u"changed");
            return S_OK;
        case kProcess: return *result = Number(getpid()), S_OK;
        // Leaves in the middle of the call, without an answer and without destructors, so the
        // client sees the connection break.
        case kDie: _exit(1);
        case kSleep: return Sleep(last->lVal), S_OK;
        case kRefuse: {
            auto* refusal = new Refusal;
            refusal->how = last->lVal;
            // The call that installs the filter has already been let in, so the next two are the
            // ones refused. The registration holds the filter from here on.
            refusal->times = 2;
            return CoRegisterMessageFilter(refusal, nullptr);
        }
        case kPartner: {
            fPartner = last->pdispVal;
            if (result)
                *result = ObjectValue(fPartner.Get());
            return S_OK;
        }
        // Passes two arguments because Listener::Invoke reads rgvarg[1]. What the partner's call
        // returns becomes the result of this one.
        case kCallPartner: return Call(fPartner.Get(), 1, {Number(0), Number(0)});
        default: return DISP_E_MEMBERNOTFOUND;
        }
    }

private:
    ~Shop() override {
        // The count has to drop before the check, or the last object would still find itself
        // alive. The sinks and the partner are released after this body, when the quit message may
        // already be posted.
        --shops;
        EndServerIfUnused();
    }

    LONG fCount = 0;
    DWORD fLastCookie = 0;
    std::map<DWORD, Held<IDispatch>> fSinks;
    Held<IDispatch> fPartner;
};

class ShopFactory final : public Implements<IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) override {
        return outer ? CLASS_E_NOAGGREGATION
                     : Held<IDispatch>(new Shop)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL lock) override {
        // A lock keeps the server going without any object. Letting go of the last one ends it if
        // no Shop lives.
        locks += lock ? 1 : -1;
        EndServerIfUnused();
        return S_OK;
    }
};

void Serve() {
    MSG message;
    // Zero stands for WM_QUIT and -1 for a failure, and either ends the loop.
    while (GetMessage(&message, nullptr, 0, 0) > 0)
        DispatchMessage(&message);
}

// A file that doesn't exist yet counts as zero lines.
size_t CountLines(const std::string& name) {
    std::ifstream file(std::string(getenv("HOME")) + "/" + name);
    size_t count = 0;
    for (std::string line; std::getline(file, line);)
        ++count;
    return count;
}

void AddLine(const std::string& name) {
    // Appending keeps the lines of other processes, so the number of lines is the number of
    // processes that came by here.
    std::ofstream(std::string(getenv("HOME")) + "/" + name, std::ios::app) << getpid() << "\n";
}

TEST(Server, DISABLED_Serves) {
    // Noted before the registration, so the parent can count and find even a server that no client
    // ever reaches.
    AddLine("started");
    ASSERT_EQ(CoRegisterClassObject(kShop, Held<IUnknown>(new ShopFactory).Get(),
                                    CLSCTX_LOCAL_SERVER, REGCLS_MULTIPLEUSE, &registration),
              S_OK);
    Serve();
}

// --- Its clients ---

void SetKey(const std::string& key, const std::string& value) {
    HKEY opened;
    ASSERT_EQ(RegCreateKey(HKEY_CLASSES_ROOT, key.c_str(), &opened), ERROR_SUCCESS);
    // The null name means the key's default value, and the size includes the terminating zero.
    EXPECT_EQ(RegSetValueEx(opened, nullptr, 0, REG_SZ, value.c_str(), value.size() + 1), 0);
    RegCloseKey(opened);
}

std::string KeyOf(REFCLSID clsid) {
    OLECHAR* text;
    EXPECT_EQ(StringFromCLSID(clsid, &text), S_OK);
    // The text form is 38 characters long: 32 digits, four hyphens and two braces. All are ASCII,
    // so narrowing them loses nothing.
    const std::string key = "CLSID\\" + std::string(text, text + 38);
    CoTaskMemFree(text);
    return key;
}

// Gives just the result. The factory is released on return, so a successful look doesn't keep a
// server alive.
HRESULT Find(REFCLSID clsid, DWORD context = kAnywhere, REFIID iid = IID_IClassFactory) {
    Held<IUnknown> factory;
    return CoGetClassObject(clsid, context, nullptr, iid, factory.ReceiveAny());
}

// Makes a Shop in the server process, starting one if none is registered. The result is empty if
// that fails, which callers check before they use it.
Held<IDispatch> NewShop() {
    // Written each time, because another test may have left a different command under the same
    // key.
    SetKey(KeyOf(kShop) + "\\LocalServer32", ChildCommand("Serves"));
    MULTI_QI wanted = {&IID_IDispatch, nullptr, S_OK};
    EXPECT_EQ(CoCreateInstanceEx(kShop, nullptr, kAnywhere, nullptr, 1, &wanted), S_OK);
    Held<IDispatch> shop(static_cast<IDispatch*>(wanted.pItf));
    if (shop)
        shop->Release();
    return shop;
}

LONG AskNumber(IDispatch* shop, DISPID member) {
    // Starts out zeroed, so a call that fails without writing a result yields 0.
    VARIANT result = {};
    EXPECT_EQ(Call(shop, member, {}, &result), S_OK);
    EXPECT_EQ(result.vt, VT_I4);
    return result.lVal;
}

TEST(Classes, AreKnownByTextAndName) {
    EXPECT_EQ(KeyOf(IID_IDispatch), "CLSID\\{00020400-0000-0000-C000-000000000046}");
    CLSID clsid;
    EXPECT_EQ(CLSIDFromString(u"{0be35203-8f91-11ce-9de3-00aa004bb851}", &clsid), S_OK);
    EXPECT_TRUE(clsid == CLSID_StdFont);
    // In turn: nothing, one digit too few, a program's name, and a space after the closing brace.
    for (const char16_t* wrong : {u"", u"{0be35203-8f91-11ce-9de3-00aa004bb85}", u"Shop.Orders",
                                  u"{0be35203-8f91-11ce-9de3-00aa004bb851} "})
        EXPECT_EQ(CLSIDFromString(wrong, &clsid), CO_E_CLASSSTRING);

    EXPECT_EQ(CLSIDFromProgID(u"Shop.Orders", &clsid), CO_E_CLASSSTRING);
    OLECHAR* name;
    EXPECT_EQ(ProgIDFromCLSID(kOther, &name), REGDB_E_CLASSNOTREG);
    // Skips the six characters of "CLSID\", so the value is the bare class id in braces.
    SetKey("Shop.Orders\\CLSID", KeyOf(kOther).substr(6));
    SetKey(KeyOf(kOther) + "\\ProgID", "Shop.Orders");
    // Asked in lower case to show that case doesn't matter here. The way back below gives the
    // spelling that was registered.
    EXPECT_EQ(CLSIDFromProgID(u"shop.orders", &clsid), S_OK);
    EXPECT_TRUE(clsid == kOther);
    ASSERT_EQ(ProgIDFromCLSID(kOther, &name), S_OK);
    EXPECT_EQ(std::u16string(name), u"Shop.Orders");
    CoTaskMemFree(name);
    GUID one, two;
    // S_OK is zero, so the combined value equals it just when both calls succeed.
    EXPECT_EQ(CoCreateGuid(&one) | CoCreateGuid(&two), S_OK);
    EXPECT_FALSE(one == two);
}

// Each step changes the registration of kOther and builds on the one before, so their order
// matters.
TEST(Classes, TellWhyTheyCantBeHad) {
    const std::string home = getenv("HOME");
    std::ofstream(home + "/text") << "no program";
    std::ofstream(home + "/text.so") << "no library";
    const std::string server = KeyOf(kOther) + "\\";
    EXPECT_EQ(Find(kOther), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(CoTreatAsClass(kShop, kOther), REGDB_E_CLASSNOTREG);

    SetKey(server + "LocalServer32", home + "/none");
    // A program is registered, but the context asks for a library alone, so the class counts as
    // not registered.
    EXPECT_EQ(Find(kOther, CLSCTX_INPROC_SERVER), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(Find(kOther), CO_E_APPNOTFOUND);
    SetKey(server + "LocalServer32", home + "/text");
    // The file exists but may not be executed. Once chmod allows that, its content is found to be
    // no program, which is a different error.
    EXPECT_EQ(Find(kOther), E_ACCESSDENIED);
    chmod((home + "/text").c_str(), 0700);
    EXPECT_EQ(Find(kOther), CO_E_ERRORINDLL);
    SetKey(server + "LocalServer32", "/bin/true");
    // The program starts well but exits without registering the class.
    EXPECT_EQ(Find(kOther), CO_E_APPDIDNTREG);

    SetKey(server + "InprocServer32", home + "/none.so");
    // The program from above is still registered, yet the error is the library's: the in-process
    // server goes first, and its failure isn't covered up by trying the other.
    EXPECT_EQ(Find(kOther), CO_E_DLLNOTFOUND);
    SetKey(server + "InprocServer32", home + "/text.so");
    EXPECT_EQ(Find(kOther), CO_E_ERRORINDLL);
    COSERVERINFO elsewhere = {};
    char16_t name[] = u"host";
    elsewhere.pwszName = name;
    void* object;
    EXPECT_EQ(
        CoGetClassObject(kOther, CLSCTX_REMOTE_SERVER, &elsewhere, IID_IClassFactory, &object),
        E_INVALIDARG);
}

TEST(Client, DISABLED_CantReadTheRegistry) {
    EXPECT_EQ(Find(kOther), REGDB_E_READREGDB);
}

TEST(Classes, NeedARegistryThatCanBeRead) {
    const std::string home = std::string(getenv("HOME")) + "/broken";
    // Puts a directory where the registry's file belongs, so it can't be opened as a file.
    std::filesystem::create_directories(home + "/.config/vantrel/registry.db");
    // HOME is changed for the child alone. Its exit status is zero when its own expectation held.
    EXPECT_EQ(std::system(("HOME=" + home + " " + ChildCommand("CantReadTheRegistry")).c_str()), 0);
}

TEST(Classes, OfTheProcessAreGotDirectly) {
    const Held<IUnknown> factory(new ShopFactory);
    DWORD cookie;
    ASSERT_EQ(CoRegisterClassObject(kOther, factory.Get(), CLSCTX_LOCAL_SERVER, REGCLS_MULTIPLEUSE,
                                    &cookie),
              S_OK);
    Held<IUnknown> found;
    ASSERT_EQ(CoGetClassObject(kOther, kAnywhere, nullptr, IID_IClassFactory, found.ReceiveAny()),
              S_OK);
    // Within one process the caller gets the very factory that was registered, not a proxy for it.
    EXPECT_EQ(found, factory);
    EXPECT_EQ(Find(kOther, kAnywhere, IID_IDispatch), E_NOINTERFACE);
    // Has to go before the count is checked below, which would otherwise be 3.
    found.Clear();
    EXPECT_EQ(CoRevokeClassObject(cookie), S_OK);
    EXPECT_EQ(factory->AddRef(), 2) << "the registration has let it go";
    factory->Release();
    EXPECT_EQ(CoRevokeClassObject(cookie), E_INVALIDARG);
}

TEST(RemoteObjects, AreCalledWithValuesOfAllKinds) {
    const Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    const DWORD process = AskNumber(shop.Get(), kProcess);
    EXPECT_NE(process, getpid());
    EXPECT_EQ(getsid(process), process) << "others need it when this terminal is closed";

    OLECHAR add[] = u"Add", none[] = u"None";
    OLECHAR* names[] = {add, none};
    DISPID ids[2];
    EXPECT_EQ(shop->GetIDsOfNames(IID_NULL, names, 2, 0, ids), DISP_E_UNKNOWNNAME);
    EXPECT_EQ(ids[0], kAdd);
    EXPECT_EQ(ids[1], DISPID_UNKNOWN);

    // An array that holds what can be held.
    SAFEARRAYBOUND bounds = {3, 1};
    VARIANT values = {}, echo = {};
    values.vt = VT_ARRAY | VT_VARIANT;
    values.parray = SafeArrayCreate(VT_VARIANT, 1, &bounds);
    auto* elements = static_cast<VARIANT*>(values.parray->pvData);
    elements[0] = Text(u"one\u20AC");
    elements[1] = Number(-5);
    elements[2] = ObjectValue(shop.Get());
    EXPECT_EQ(Call(shop.Get(), kEcho, {values}, &echo), S_OK);
    ASSERT_EQ(echo.vt, VT_ARRAY | VT_VARIANT);
    EXPECT_EQ(echo.parray->rgsabound[0].lLbound, 1);
    auto* echoed = static_cast<VARIANT*>(echo.parray->pvData);
    EXPECT_EQ(std::u16string(echoed[0].bstrVal), u"one\u20AC");
    EXPECT_EQ(echoed[1].lVal, -5);
    EXPECT_EQ(echoed[2].pdispVal, shop.Get()) << "the same object, and so the same stand-in";
    VariantClear(&values);
    VariantClear(&echo);

    // Variables of the caller's.
    LONG number = 21;
    BSTR text = SysAllocString(u"before");
    VARIANT numberRef = {}, textRef = {};
    numberRef.vt = VT_BYREF | VT_I4;
    numberRef.plVal = &number;
    textRef.vt = VT_BYREF | VT_BSTR;
    textRef.pbstrVal = &text;
    EXPECT_EQ(Call(shop.Get(), kChange, {numberRef, textRef}), S_OK);
    EXPECT_EQ(number, 42);
    EXPECT_EQ(std::u16string(text), u"changed");
    EXPECT_EQ(Call(shop.Get(), kEcho, {textRef}, &echo), S_OK);
    // Freed before the echo is read, which shows that the echo has a string of its own.
    SysFreeString(text);
    ASSERT_EQ(echo.vt, VT_BSTR) << "no variable comes back from there";
    EXPECT_EQ(std::u16string(echo.bstrVal), u"changed");
    VariantClear(&echo);

    EXCEPINFO exception = {};
    EXPECT_EQ(Call(shop.Get(), kFail, {}, nullptr, &exception), DISP_E_EXCEPTION);
    EXPECT_EQ(exception.wCode, 7);
    EXPECT_EQ(std::u16string(exception.bstrDescription), u"sold out");
    SysFreeString(exception.bstrDescription);
    DISPPARAMS noArguments = {};
    UINT wrongArgument = 5;
    EXPECT_EQ(shop->Invoke(99, IID_NULL, 0, DISPATCH_METHOD, &noArguments, nullptr, nullptr,
                           &wrongArgument),
              DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(wrongArgument, 5) << "it didn't tell";
    EXPECT_FALSE(Held<IPersist>::From(shop.Get()));
}

TEST(RemoteObjects, AreSparedWhatMakesNoSense) {
    const Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    OLECHAR* nothing = nullptr;
    DISPID id;
    // Shop would make a string out of the null name, so the refusal has to come before its lookup.
    EXPECT_EQ(shop->GetIDsOfNames(IID_NULL, &nothing, 1, 0, &id), E_INVALIDARG);

    VARIANT nested = Number(1);
    // Each round moves the value into a new array of one element, so the outermost array owns all
    // 2000 levels and a single VariantClear frees them.
    for (int i = 0; i < 2000; ++i) {
        VARIANT around = {};
        SAFEARRAYBOUND bounds = {1, 0};
        around.vt = VT_ARRAY | VT_VARIANT;
        around.parray = SafeArrayCreate(VT_VARIANT, 1, &bounds);
        *static_cast<VARIANT*>(around.parray->pvData) = nested;
        nested = around;
    }
    EXPECT_EQ(Call(shop.Get(), kEcho, {nested}), E_UNEXPECTED);
    VariantClear(&nested);
    EXPECT_NE(AskNumber(shop.Get(), kProcess), getpid()) << "it goes on";
}

TEST(RemoteObjects, TellTheirTypes) {
    const Held<IDispatch> shop = NewShop();
    const auto provider = Held<IProvideClassInfo>::From(shop.Get());
    ASSERT_TRUE(provider);
    Held<ITypeInfo> info;
    // No library has been written yet. The second call works on the same object because it loads
    // the file again.
    EXPECT_EQ(provider->GetClassInfo(info.Receive()), TYPE_E_CANTLOADLIBRARY);
    const std::u16string file = HomeFile("shop.tlb");
    std::ofstream(std::string(file.begin(), file.end()))
        << "[uuid(5A0B6C00-1111-4222-8333-010203040506)] library Shops {"
           "[uuid(5A0B6C01-1111-4222-8333-010203040506)] coclass Shop { } }";
    ASSERT_EQ(provider->GetClassInfo(info.Receive()), S_OK);
    TYPEATTR* attributes;
    ASSERT_EQ(info->GetTypeAttr(&attributes), S_OK);
    EXPECT_TRUE(attributes->guid == kShop);
    info->ReleaseTypeAttr(attributes);
}

TEST(Classes, OfSharedObjectsRegisterThemselves) {
    constexpr CLSID kCounter = {0x5A0B6C20, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
    EXPECT_EQ(Find(kCounter), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(std::system(REGISTER " " COUNTER), 0);
    MULTI_QI wanted[] = {{&IID_IDispatch, nullptr, S_OK}, {&IID_IPersist, nullptr, S_OK}};
    ASSERT_EQ(CoCreateInstanceEx(kCounter, nullptr, kAnywhere, nullptr, 2, wanted),
              CO_S_NOTALLINTERFACES);
    EXPECT_EQ(wanted[1].hr, E_NOINTERFACE);
    auto* counter = static_cast<IDispatch*>(wanted[0].pItf);
    EXPECT_EQ(AskNumber(counter, DISPID_VALUE), 1);
    EXPECT_EQ(AskNumber(counter, DISPID_VALUE), 2);
    // The pointer from CoCreateInstanceEx carried the one reference there was.
    EXPECT_EQ(counter->Release(), 0);

    // Another class that is made by it.
    SetKey(KeyOf(kOther), "Other counter");
    EXPECT_EQ(CoTreatAsClass(kOther, kCounter), S_OK);
    EXPECT_EQ(Find(kOther, CLSCTX_INPROC_SERVER), S_OK);
    // The null class takes the redirection away again.
    EXPECT_EQ(CoTreatAsClass(kOther, CLSID_NULL), S_OK);
    EXPECT_EQ(std::system(REGISTER " -u " COUNTER), 0);
    EXPECT_EQ(Find(kCounter), REGDB_E_CLASSNOTREG);
    EXPECT_NE(std::system(REGISTER " /none.so 2>/dev/null"), 0);
}

// Hears events, and calls back meanwhile.
class Listener final : public Implements<NoTypes> {
public:
    HRESULT QueryInterface(REFIID iid, void** object) override {
        // An event interface has no methods besides those of IDispatch, so its id is answered with
        // that. Without this, Shop::Advise would refuse the listener.
        return Implements::QueryInterface(iid == kShopEvents ? IID_IDispatch : iid, object);
    }
    HRESULT Invoke(DISPID, REFIID, LCID, WORD, DISPPARAMS* arguments, VARIANT*, EXCEPINFO*,
                   UINT*) override {
        // Arguments come last first: the number is at 1 and the shop that fires is at 0.
        heard.push_back(arguments->rgvarg[1].lVal);
        if (onEvent)
            onEvent(arguments->rgvarg[0].pdispVal);
        return S_OK;
    }
    std::vector<LONG> heard;
    std::function<void(IDispatch*)> onEvent;
};

TEST(RemoteObjects, FireEventsWithinCalls) {
    const Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    const Held<Listener> listener(new Listener);
    Held<IConnectionPoint> point;
    const auto container = Held<IConnectionPointContainer>::From(shop.Get());
    ASSERT_TRUE(container);
    EXPECT_EQ(container->FindConnectionPoint(IID_IDispatch, point.Receive()),
              CONNECT_E_NOCONNECTION);
    ASSERT_EQ(container->FindConnectionPoint(kShopEvents, point.Receive()), S_OK);
    DWORD cookie;
    ASSERT_EQ(point->Advise(listener.Get(), &cookie), S_OK);

    DWORD server = 0;
    // Calls the server while it still waits for this handler to return, so both sides have to
    // serve calls while their own are pending.
    listener->onEvent = [&](IDispatch* source) { server = AskNumber(source, kProcess); };
    EXPECT_EQ(AskNumber(shop.Get(), kAdd), 1);
    EXPECT_EQ(AskNumber(shop.Get(), kAdd), 2);
    EXPECT_EQ(listener->heard, (std::vector<LONG>{1, 2}));
    EXPECT_EQ(server, AskNumber(shop.Get(), kProcess));
    // The handler ends the connection.
    listener->onEvent = [&](IDispatch*) { EXPECT_EQ(point->Unadvise(cookie), S_OK); };
    // This event is still heard, since the connection ends inside its handler. The next call finds
    // no sink, which leaves three events for four calls.
    EXPECT_EQ(AskNumber(shop.Get(), kAdd), 3);
    EXPECT_EQ(AskNumber(shop.Get(), kAdd), 4);
    EXPECT_EQ(listener->heard.size(), 3);
    EXPECT_EQ(point->Unadvise(cookie), CONNECT_E_NOCONNECTION);

    // What comes home is the object itself.
    VARIANT own = ObjectValue(listener.Get()), back = {};
    EXPECT_EQ(Call(shop.Get(), kPartner, {own}, &back), S_OK);
    EXPECT_EQ(back.pdispVal, listener.Get());
    VariantClear(&own);
    VariantClear(&back);
}

TEST(RemoteObjects, EndWithTheirProgram) {
    Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    const DWORD first = AskNumber(shop.Get(), kProcess);
    EXPECT_EQ(Call(shop.Get(), kDie, {}), RPC_E_DISCONNECTED);
    // The first call ended with the server, and a later one gets the same answer instead of
    // starting a new process.
    EXPECT_EQ(Call(shop.Get(), kProcess, {}), RPC_E_DISCONNECTED);

    // Killed from outside, during a call.
    Held<IDispatch> next = NewShop();
    const DWORD second = AskNumber(next.Get(), kProcess);
    EXPECT_NE(second, first);
    std::thread killer([&] {
        Sleep(50);
        // Comes 50 ms after the thread starts, while the call below is to sleep for 20 seconds, so
        // it is the kill that ends the call.
        kill(second, SIGKILL);
    });
    VARIANT time = Number(20'000);
    EXPECT_EQ(Call(next.Get(), kSleep, {time}), RPC_E_DISCONNECTED);
    killer.join();

    // A server goes with its last client, and comes again for the next one.
    next = NewShop();
    const DWORD third = AskNumber(next.Get(), kProcess);
    next.Clear();
    next = NewShop();
    EXPECT_NE(AskNumber(next.Get(), kProcess), second);
    next.Clear();
    EXPECT_TRUE(HasEnded(third));
}

TEST(RemoteObjects, AreMadeAsLongAsTheirFactoryIsHeld) {
    // Done for the registry entry it writes. The object is dropped at once.
    NewShop();
    Held<IClassFactory> factory;
    ASSERT_EQ(CoGetClassObject(kShop, kAnywhere, nullptr, IID_IClassFactory, factory.ReceiveAny()),
              S_OK);
    const auto makeAndAsk = [&] {
        Held<IDispatch> shop;
        EXPECT_EQ(factory->CreateInstance(nullptr, IID_IDispatch, shop.ReceiveAny()), S_OK);
        return shop ? AskNumber(shop.Get(), kProcess) : 0;
    };
    const DWORD server = makeAndAsk();
    // No Shop lives between the two calls, so the same process can answer twice just because the
    // held factory counts as a lock. Clearing it below ends the server.
    EXPECT_EQ(makeAndAsk(), server);
    factory.Clear();
    EXPECT_TRUE(HasEnded(server));
}

TEST(RemoteObjects, EndWithTheirThread) {
    const Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    const HANDLE thread = CreateThread(
        nullptr, 0,
        [](void* shop) -> DWORD {
            // The temporary holder is gone after this line, and VariantClear drops the last local
            // reference. From then on it is the server's fPartner that holds the listener.
            VARIANT own = ObjectValue(Held<IDispatch>(new Listener).Get());
            Call(static_cast<IDispatch*>(shop), kPartner, {own});
            VariantClear(&own);
            return 0;
        },
        shop.Get(), 0, nullptr);
    EXPECT_EQ(WaitForSingleObject(thread, 10'000), WAIT_OBJECT_0);
    CloseHandle(thread);
    // The shop itself is still there. The error comes from its call to the listener, whose thread
    // has ended, and is handed on as the result.
    EXPECT_EQ(Call(shop.Get(), kCallPartner, {}), RPC_E_DISCONNECTED);
}

TEST(Client, DISABLED_HoldsAndDies) {
    const Held<IDispatch> shop = NewShop();
    Held<IClassFactory> factory;
    CoGetClassObject(kShop, kAnywhere, nullptr, IID_IClassFactory, factory.ReceiveAny());
    factory->LockServer(TRUE);
    // The temporary stream is closed at the end of the statement, so the id is in the file before
    // the kill.
    std::ofstream(std::string(getenv("HOME")) + "/server") << AskNumber(shop.Get(), kProcess);
    // No destructor runs, so neither the object, the factory nor the lock is given back by this
    // process.
    kill(getpid(), SIGKILL);
}

TEST(RemoteObjects, AreLetGoByDeadClients) {
    EXPECT_NE(std::system(ChildCommand("HoldsAndDies").c_str()), 0);
    DWORD server = 0;
    std::ifstream(std::string(getenv("HOME")) + "/server") >> server;
    ASSERT_NE(server, 0);
    EXPECT_TRUE(HasEnded(server));
}

TEST(Client, DISABLED_DiesWhileItStartsAServer) {
    SetKey(KeyOf(kShop) + "\\LocalServer32",
           "/bin/sh -c \"kill -9 $PPID; exec " + ChildCommand("Serves") + "\"");
    Find(kShop);
}

TEST(Servers, EndWhenNobodyComes) {
    const size_t before = CountLines("started");
    EXPECT_NE(std::system(ChildCommand("DiesWhileItStartsAServer").c_str()), 0);
    // The new server writes its line on its own time, after its client is dead, so the test waits
    // for the line to appear.
    while (CountLines("started") == before)
        Sleep(10);
    std::ifstream started(std::string(getenv("HOME")) + "/started");
    DWORD server = 0;
    // The last id read is the newest server's. The file ends with a newline, so the final attempt
    // fails while skipping space and leaves the value as it was.
    while (started >> server) {
    }
    EXPECT_TRUE(HasEnded(server));
}

TEST(Client, DISABLED_Counts) {
    const Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    // A Shop counts for itself, so each client gets 1 although all share one server.
    EXPECT_EQ(AskNumber(shop.Get(), kAdd), 1);
    // They let go when all have come.
    AddLine("clients");
    // Keeps the shop until all five are there, so the server can't end in between and be started
    // twice. After 2000 rounds of 10 ms, about 20 seconds, it goes on regardless.
    for (int i = 0; i < 2000 && CountLines("clients") < 5; ++i)
        Sleep(10);
}

TEST(RemoteObjects, ComeFromOneServerForAllClients) {
    const size_t before = CountLines("started");
    std::string all;
    for (int i = 0; i < 5; ++i)
        all += ChildCommand("Counts") + " & p" + std::to_string(i) + "=$!; ";
    for (int i = 0; i < 5; ++i)
        all += "wait $p" + std::to_string(i) + " || exit 1; ";
    EXPECT_EQ(std::system(all.c_str()), 0);
    EXPECT_EQ(CountLines("started"), before + 1);
}

TEST(MessageFilters, DecideAboutCalls) {
    const Held<IDispatch> shop = NewShop();
    ASSERT_TRUE(shop);
    EXPECT_EQ(Call(shop.Get(), kRefuse, {Number(SERVERCALL_REJECTED)}), S_OK);
    EXPECT_EQ(Call(shop.Get(), kProcess, {}), RPC_E_CALL_REJECTED) << "nobody tries again";

    const Held<Refusal> filter(new Refusal);
    Held<IMessageFilter> previous;
    EXPECT_EQ(CoRegisterMessageFilter(filter.Get(), previous.Receive()), S_OK);
    EXPECT_FALSE(previous);
    // Uses up the second of the two refusals. The filter is asked once and gives up, so the next
    // request to refuse gets through.
    EXPECT_EQ(Call(shop.Get(), kProcess, {}), RPC_E_CALL_REJECTED);
    EXPECT_EQ(filter->asked, 1);
    EXPECT_EQ(Call(shop.Get(), kRefuse, {Number(SERVERCALL_RETRYLATER)}), S_OK);
    EXPECT_NE(AskNumber(shop.Get(), kProcess), 0);
    // One time from the rejected call, and two for the retried one: it was refused twice and
    // handled at the third try.
    EXPECT_EQ(filter->asked, 3);

    // Input during a call asks whether to wait any longer, and stays in the queue.
    const HWND window = CreateWindowEx(0, "STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50,
                                       nullptr, nullptr, nullptr, nullptr);
    SetForegroundWindow(window);
    SetFocus(window);
    testing_platform::Settle();
    filter->pending = [] { return PENDINGMSG_CANCELCALL; };
    std::thread person([] {
        Sleep(100);
        testing_platform::PressKey('A');
    });
    // Neither does the call wait for a program that stands still to read what it is sent.
    const DWORD process = AskNumber(shop.Get(), kProcess);
    kill(process, SIGSTOP);
    // These are 2,000,000 bytes of text, and nobody reads them while the server is stopped.
    VARIANT longText = Text(std::u16string(1'000'000, 'x').c_str()), answer = {};
    EXPECT_EQ(Call(shop.Get(), kEcho, {longText}, &answer), RPC_E_CALL_CANCELED);
    VariantClear(&longText);
    // Lets the server run again, so it can notice later that its shop is released.
    kill(process, SIGCONT);
    person.join();
    MSG message;
    EXPECT_TRUE(PeekMessage(&message, nullptr, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE));
    testing_platform::ReleaseKey('A');
    DestroyWindow(window);
    EXPECT_EQ(CoRegisterMessageFilter(nullptr, nullptr), S_OK);
    // The test's own reference and this new one make 2, so unregistering has let the filter go.
    EXPECT_EQ(filter->AddRef(), 2);
    filter->Release();
}

// Asks another program what to paint.
struct Asking {
    static LRESULT Process(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message != WM_PAINT)
            return DefWindowProc(window, message, wParam, lParam);
        deepest = std::max(deepest, ++depth);
        // Marks the window as unpainted during its own painting, so any message handling within
        // the call below could paint again. The limit of 5 keeps a failure from nesting without
        // end.
        InvalidateRect(window, nullptr, TRUE);
        if (depth < 5) {
            EXPECT_EQ(Call(shop.Get(), kSleep, {Number(20)}), S_OK);
        }
        --depth;
        // Takes back the mark from above, or the window would ask to be painted for ever.
        ValidateRect(window, nullptr);
        return 0;
    }
    static inline Held<IDispatch> shop;
    static inline int depth = 0, deepest = 0;
};

TEST(RemoteObjects, MayBeCalledToPaint) {
    Asking::shop = NewShop();
    const HWND window = CreateWindowEx(0, "STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50,
                                       nullptr, nullptr, nullptr, nullptr);
    SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(Asking::Process));
    InvalidateRect(window, nullptr, TRUE);
    EXPECT_NE(AskNumber(Asking::shop.Get(), kProcess), 0);
    testing_platform::Settle();
    EXPECT_LE(Asking::deepest, 2) << "once more at most, while the thread's own loop paints it";
    DestroyWindow(window);
    // A static holder would otherwise keep the server alive until this process exits.
    Asking::shop.Clear();
}

TEST(RemoteObjects, AreFoundAlthoughOthersLetTheirServerGo) {
    const HWND window = CreateWindowEx(0, "STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50,
                                       nullptr, nullptr, nullptr, nullptr);
    // Another thread is done with the server while this one still waits for its start.
    const WNDPROC paint = [](HWND painted, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message != WM_PAINT)
            return DefWindowProc(painted, message, wParam, lParam);
        ValidateRect(painted, nullptr);
        // Joined here, so the other thread has made and released its shop before the waiting call
        // goes on.
        std::thread([] { EXPECT_TRUE(NewShop()); }).join();
        return 0;
    };
    SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(paint));
    for (int i = 0; i < 8; ++i) {
        InvalidateRect(window, nullptr, TRUE);
        // The shop is released at once, so the next round may have to start a server again. Eight
        // rounds give the two threads several chances to meet at a bad moment.
        EXPECT_TRUE(NewShop());
    }
    DestroyWindow(window);
}

}  // namespace
