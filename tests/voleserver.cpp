/*
 * Checks COM servers at three levels: objects and class factories inside this process, the program
 * object that registers and offers them, and whole programs and libraries that are started through
 * the registry. Item is the class served here; global entries make it known to class managers and
 * describe it for the registry, and a static hook prepares new items. Factories, objects and locks
 * count as use of a server, and the tests follow how it is kept and released. The later ones start
 * processes, write files below HOME and need the keys that they registered before.
 */
#include "voleautomation.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

#include "child-test.h"
#include "events.h"
#include "ole2.h"
#include "oleobject.h"
#include "vregistry.h"
#include "windows.h"
#include "winreg.h"

using platform::Held;

namespace {

constexpr VGUID kItem{0x5A0B6C40, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
// No class is registered for this id, so it serves for failed lookups and as a second interface.
constexpr VGUID kOther{0x5A0B6C42, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

// --- Objects in this process ---

// Tells how many there are, and lets a test prepare each new one.
class Item : public VOleServerObject {
public:
    Item() { ++count; }
    ~Item() override { --count; }

    // The hook runs before the item is created as a server object, so handlers that it sets
    // already hear CreateEvent.
    static VOleServerObject* Make(const IUnknown*) {
        auto* item = new Item;
        if (prepare)
            prepare(*item);
        return item;
    }

    // Atomic, because one test makes items on four threads at once.
    static inline std::atomic<int> count = 0;
    static inline std::function<void(Item&)> prepare;
};

// Being global, it makes Item known under kItem before the first test asks a manager for it.
const VOleServerObjectListEntry entry(&Item::Make, kItem);

struct Servers : testing::Test {
    // The hooks refer to variables of the test that has just ended.
    ~Servers() override { Item::prepare = nullptr; }

    Held<IClassFactory> FindFactory(const VGUID& classID = kItem) {
        Held<IClassFactory> factory;
        EXPECT_EQ(manager.GetClassObject(classID, IID_IClassFactory, factory.ReceiveAny()), S_OK);
        return factory;
    }

    HRESULT Make(Held<IUnknown>& object) {
        return FindFactory()->CreateInstance(nullptr, IID_IUnknown, object.ReceiveAny());
    }

    Events events;
    VOleClassManager manager{false};
};

// An interface with a count of its own.
class Own final : public platform::Implements<IPersist> {
public:
    HRESULT GetClassID(CLSID*) override { return E_NOTIMPL; }
};

// Release returns the count that is left, so the pair leaves it as it was: an object with a single
// holder gives 1.
ULONG CountOf(IUnknown* object) {
    object->AddRef();
    return object->Release();
}

TEST_F(Servers, AreNeededAsLongAsClientsHoldAnythingOfTheirs) {
    // Starts with something other than null, so that the check below proves that the failed call
    // has cleared it.
    void* none = &none;
    EXPECT_EQ(manager.GetClassObject(kOther, IID_IClassFactory, &none), E_FAIL);
    EXPECT_EQ(none, nullptr);
    EXPECT_EQ(manager.CanUnloadNow(), S_OK);

    Held<IClassFactory> factory = FindFactory();
    EXPECT_EQ(manager.CanUnloadNow(), S_FALSE);
    Held<IUnknown> item;
    ASSERT_EQ(factory->CreateInstance(nullptr, IID_IUnknown, item.ReceiveAny()), S_OK);
    // The failed request must leave no item behind, so the count stays at 1.
    EXPECT_EQ(factory->CreateInstance(nullptr, IID_IDispatch, &none), E_NOINTERFACE);
    EXPECT_EQ(Item::count, 1);
    // Unlocking without a lock must do nothing. If it counted to -1, the lock after it would lead
    // to 0, and the manager would seem unused below although it is locked.
    factory->LockServer(FALSE);
    factory->LockServer(TRUE);
    factory.Clear();
    EXPECT_EQ(manager.CanUnloadNow(), S_FALSE);
    item.Clear();
    EXPECT_EQ(Item::count, 0);
    EXPECT_EQ(manager.CanUnloadNow(), S_FALSE) << "it is locked";
    // The lock belongs to the manager and not to the factory that set it, so a new factory can
    // take it away.
    FindFactory()->LockServer(FALSE);
    EXPECT_EQ(manager.CanUnloadNow(), S_OK);
}

TEST_F(Servers, AreUsedByAllThreadsOfAClient) {
    std::vector<std::thread> threads;
    // Makes and releases 4 * 1000 = 4000 items; a count that isn't kept for several threads would
    // hardly end at 0.
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([this] {
            for (int j = 0; j < 1000; ++j) {
                Held<IUnknown> item;
                EXPECT_EQ(Make(item), S_OK);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(Item::count, 0);
    EXPECT_EQ(manager.CanUnloadNow(), S_OK);
}

TEST_F(Servers, MayRefuseToMakeAnObject) {
    Item::prepare = [&](Item& item) {
        // Returning true with the result 0 refuses the creation. The item has to be deleted again,
        // and the client gets no pointer.
        events.Name(item, "item");
        events.On(item, VEvents::CreateEvent,
                  [](VEventData& data) { return data.result = 0, true; });
    };
    Held<IUnknown> item;
    EXPECT_EQ(Make(item), E_OUTOFMEMORY);
    EXPECT_FALSE(item);
    EXPECT_EQ(Item::count, 0);
    EXPECT_EQ(events.Take(), "item.CreateEvent");
    EXPECT_EQ(manager.CanUnloadNow(), S_OK);
}

TEST_F(Servers, CountEachObjectOnce) {
    Item item;
    EXPECT_TRUE(item.Create(&manager));
    // The second Create must fail without counting. Otherwise the one call with nullptr, which
    // takes the item away from the manager, would leave a count of 1 and S_FALSE.
    EXPECT_FALSE(item.Create(&manager));
    EXPECT_EQ(manager.CanUnloadNow(), S_FALSE);
    EXPECT_TRUE(item.Create(nullptr));
    EXPECT_EQ(manager.CanUnloadNow(), S_OK);
}

TEST_F(Servers, StandHandlersThatTakeInterfaces) {
    Held<IUnknown> kept;
    bool keeps = true;
    Item::prepare = [&](Item& item) {
        events.Name(item, "item");
        for (const VEventID id : {VEvents::CreateEvent, DestroyEvent})
            events.On(item, id, [&, id](VEventData&) {
                // Takes a reference and gives it back while the item is just being made or ended.
                // Giving it back must not delete the item a second time.
                const Held<IUnknown> taken(item.GetIUnknown(false));
                if (id == DestroyEvent && keeps)
                    kept = taken;
                return false;
            });
    };
    Held<IUnknown> object;
    ASSERT_EQ(Make(object), S_OK);
    EXPECT_EQ(CountOf(object.Get()), 1);
    object.Clear();
    // The reference kept during DestroyEvent calls the deletion off. Releasing it starts the end
    // anew, which is why DestroyEvent appears twice in the list.
    EXPECT_EQ(Item::count, 1) << "a handler has kept it";
    keeps = false;
    kept.Clear();
    EXPECT_EQ(Item::count, 0);
    EXPECT_EQ(events.Take(), "item.CreateEvent item.QueryInterfaceEvent item.DestroyEvent "
                             "item.DestroyEvent");
}

TEST_F(Servers, AnswerWithTheLatestFamily) {
    Item item;
    const Held<IUnknown> object(item.GetIUnknown(false));
    item.AddRef();  // the item is a variable, and so never the last one's to delete
    const Held<Own> first(new Own), second(new Own);
    VGUID persist;
    VOleWGUIDManager::GUIDToVGUID(IID_IPersist, persist);
    VOleGenericInterfaceFamily family(&item);
    // The second call replaces the pointer for the same id and gives up the old one: first is held
    // by the test and the family, 2, and second by the test alone, 1.
    family.AddInterface(persist, second.Get());
    family.AddInterface(persist, first.Get());
    EXPECT_EQ(CountOf(first.Get()), 2);
    EXPECT_EQ(CountOf(second.Get()), 1);
    EXPECT_EQ(Held<IPersist>::From(object.Get()).Get(), first.Get());
    {
        // The family that was made last is asked first. When it ends, the earlier one answers
        // again.
        VOleGenericInterfaceFamily latest(&item);
        latest.AddInterface(persist, second.Get());
        EXPECT_EQ(Held<IPersist>::From(object.Get()).Get(), second.Get());
    }
    EXPECT_EQ(Held<IPersist>::From(object.Get()).Get(), first.Get());

    // Handlers come before all families.
    void* answer = second.Get();
    events.On<VQueryInterfaceEventData>(item, QueryInterfaceEvent, [&](auto& data) {
        // Returning true settles the question with whatever pointer is set, so null means that the
        // interface is refused, although the family has it. Other ids return false and go the
        // usual way.
        if (data.interfaceID == persist)
            data.interfacePointer = answer;
        return data.interfaceID == persist;
    });
    EXPECT_EQ(Held<IPersist>::From(object.Get()).Get(), second.Get());
    answer = nullptr;
    EXPECT_FALSE(Held<IPersist>::From(object.Get()));
    EXPECT_EQ(Held<IUnknown>::From(object.Get()), object);
    EXPECT_EQ(CountOf(second.Get()), 1);
}

TEST_F(Servers, MakePartsOfOtherObjects) {
    // The outer object, which counts for the interfaces of its part.
    const Held<IUnknown> outer(new Own);
    VOleInterfaceFamily* family = nullptr;
    // Made on the heap, since the family has to outlive its item for the last check.
    Item::prepare = [&](Item& item) { family = new VOleInterfaceFamily(&item); };
    void* none;
    // Someone who makes a part may ask for nothing but its IUnknown, by which the part is held.
    // Another interface is refused.
    EXPECT_EQ(FindFactory()->CreateInstance(outer.Get(), IID_IDispatch, &none),
              CLASS_E_NOAGGREGATION);
    Held<IUnknown> part;
    ASSERT_EQ(FindFactory()->CreateInstance(outer.Get(), IID_IUnknown, part.ReceiveAny()), S_OK);
    EXPECT_EQ(family->GetDelegateUnknown(), outer.Get());
    EXPECT_EQ(CountOf(part.Get()), 1);
    // The part uses the outer object without counting it, or the two would keep each other alive.
    EXPECT_EQ(CountOf(outer.Get()), 1);
    part.Clear();
    EXPECT_EQ(Item::count, 0);
    EXPECT_EQ(family->GetDelegateUnknown(), nullptr) << "its object has gone";
    delete family;
}

TEST_F(Servers, HandOutTheirMembersAsToldTo) {
    struct Members final : platform::Implements<IDispatch> {
        HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, S_OK; }
        HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
        HRESULT GetIDsOfNames(REFIID, OLECHAR**, UINT, LCID, DISPID*) override {
            return DISP_E_UNKNOWNNAME;
        }
        HRESULT Invoke(DISPID, REFIID, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*,
                       UINT*) override {
            return DISP_E_MEMBERNOTFOUND;
        }
    };
    const Held<IDispatch> members(new Members);
    // The other item is never handed out; its automation object shows that errors are supported
    // for the whole thread.
    Item item, other;
    const Held<IUnknown> object(item.GetIUnknown(false));
    item.AddRef();
    VOleAutomationObject automation(&item), otherAutomation(&other);
    automation.SetDispatchInterface(members.Get());
    automation.SetIID(kItem);
    otherAutomation.SetIID(kOther);

    Held<IDispatch> found;
    EXPECT_EQ(object->QueryInterface(kItem, found.ReceiveAny()), S_OK);
    EXPECT_EQ(found, members);
    // Setting an id makes the members known under that id alone. IDispatch and the class
    // information follow when they are declared to be the IDispatch, further down.
    EXPECT_FALSE(Held<IDispatch>::From(object.Get()));
    EXPECT_FALSE(Held<IProvideClassInfo2>::From(object.Get()));
    const auto errors = Held<ISupportErrorInfo>::From(object.Get());
    ASSERT_TRUE(errors);
    EXPECT_EQ(errors->InterfaceSupportsErrorInfo(kItem), S_OK);
    EXPECT_EQ(errors->InterfaceSupportsErrorInfo(kOther), S_OK) << "of an object of the thread";
    EXPECT_EQ(errors->InterfaceSupportsErrorInfo(IID_IDispatch), S_FALSE);

    automation.SetIsIDispatch(true);
    EXPECT_EQ(errors->InterfaceSupportsErrorInfo(IID_IDispatch), S_OK);
    EXPECT_EQ(Held<IDispatch>::From(object.Get()), members);
    Held<ITypeInfo> type;
    EXPECT_EQ(Held<IProvideClassInfo2>::From(object.Get())->GetClassInfo(type.Receive()), E_FAIL);
}

// --- Programs ---

std::string ReadKey(const std::string& name, const char* value = "") {
    VRegistryKey key;
    return key.Open(HKEY_CLASSES_ROOT, name.c_str(), KEY_READ)
               ? key.GetStringValue(value).GetAnsiText()
               : "none";
}

// The list of expected keys below shows where these go: true writes Insertable, false leaves out
// Control, and 2 and 10 become the version "2.10".
const VOleServerObjectRegistryDataBlock block{"Test.Item.1", "Test.Item", "An item", "Item",
                                              true,          false,       2,         10};
VOleServerObjectRegistryData data(kItem, &block);

struct Program : VOleExeApplication {
    Program() { events.Name(*this, "program"); }
    Events events;
};

// Asks as a client would. The reference is given back on return, so the question itself doesn't
// keep the program.
bool IsOffered() {
    Held<IUnknown> factory;
    return SUCCEEDED(CoGetClassObject(kItem, CLSCTX_LOCAL_SERVER, nullptr, IID_IClassFactory,
                                      factory.ReceiveAny()));
}

TEST(Programs, UnderstandTheirSwitches) {
    const std::string key = "CLSID\\{5A0B6C40-1111-4222-8333-010203040506}";
    Program program;
    // Takes the line by value, because EntryPoint wants a buffer that can be written to.
    const auto start = [&](std::string line) {
        return program.EntryPoint(nullptr, nullptr, line.data(), 0);
    };
    // Dash or slash, any case and further text are accepted. The program registers and returns
    // without starting, so no event is heard.
    for (const char* line : {"-RegServer", "/regserver", "/REGSERVERx -v"}) {
        EXPECT_EQ(start(line), 0);
        EXPECT_EQ(ReadKey(key), "An item") << line;
        EXPECT_EQ(start("-UnregServer"), 0);
        EXPECT_EQ(ReadKey(key), "none");
        EXPECT_EQ(program.events.Take(), "");
    }
    // None of these is the switch: a blank comes first, a path merely begins like it, or it is
    // another word. The program then runs as usual.
    for (const char* line : {"", " /RegServer", "/regserver/orders.doc", "-Embedding"}) {
        start(line);
        EXPECT_EQ(ReadKey(key), "none");
        EXPECT_EQ(program.events.Take(), "program.StartEvent program.RunEvent program.EndEvent")
            << line;
    }

    EXPECT_TRUE(program.SetAllowUserMode(false));
    EXPECT_FALSE(program.SetUserMode(true));
    bool wasOffered = false;
    // Has to ask during RunEvent: the class is offered while the program runs, and withdrawn when
    // EntryPoint returns.
    program.events.On(program, RunEvent, [&](VEventData&) { return wasOffered = IsOffered(); });
    EXPECT_EQ(start("-Embedding"), 0);
    EXPECT_TRUE(wasOffered);
    EXPECT_FALSE(IsOffered());
}

TEST(Programs, WriteWhatTheRegistryNeeds) {
    Program program;
    EXPECT_EQ(program.ExeRegisterServer(), 0);
    const std::string id = "{5A0B6C40-1111-4222-8333-010203040506}", key = "CLSID\\" + id + "\\";
    // "none" marks keys that must not be written for a program. After the removal each of the keys
    // has to read so, also those that had an empty value.
    const std::pair<std::string, std::string> expected[] = {
        {"Test.Item", "An item"},
        {"Test.Item\\CLSID", id},
        {"Test.Item\\CurVer", "Test.Item.1"},
        {"Test.Item.1\\CLSID", id},
        {"Test.Item.1\\Insertable", ""},
        {"Test.Item.1\\Control", "none"},
        {key + "AuxUserType\\2", "Item"},
        {key + "AuxUserType\\3", "An item"},
        {key + "SelkanOleComponent", ""},
        {key + "InprocHandler32", "ole32.dll"},
        {key + "InprocServer32", "none"},
        {key + "LocalServer32", VApplication::GetExecutableModule().GetName().GetAnsiText()},
        {key + "ProgID", "Test.Item.1"},
        {key + "Version", "2.10"}};
    for (const auto& [name, value] : expected)
        EXPECT_EQ(ReadKey(name), value) << name;
    EXPECT_EQ(program.ExeUnregisterServer(), 0);
    for (const auto& [name, value] : expected)
        EXPECT_EQ(ReadKey(name), "none") << name;
    // Removing what is no longer there counts as success.
    EXPECT_EQ(program.ExeUnregisterServer(), 0);
}

TEST(Programs, EndWithTheirLastObject) {
    Program program;
    ASSERT_EQ(program.ExeRegisterClassObjects(), 1);
    Held<IClassFactory> factory;
    ASSERT_EQ(CoGetClassObject(kItem, CLSCTX_LOCAL_SERVER, nullptr, IID_IClassFactory,
                               factory.ReceiveAny()),
              S_OK);
    const auto make = [&] {
        Held<IUnknown> item;
        EXPECT_EQ(factory->CreateInstance(nullptr, IID_IUnknown, item.ReceiveAny()), S_OK);
        return item;
    };

    EXPECT_TRUE(program.SetUserMode(true));
    // The item is released at once, so the program has no object again, and its user mode alone
    // must keep it.
    make();
    EXPECT_TRUE(IsOffered()) << "a person uses it";
    program.SetUserMode(false);

    // Others come and go while an object is made.
    Item::prepare = [&](Item& item) {
        Item::prepare = nullptr;
        // The inner item ends while the outer one isn't finished. The number of objects may fall
        // back there, but the program must not take this for its last object.
        program.events.On(item, VEvents::CreateEvent, [&](VEventData&) { return make(), false; });
    };
    Held<IUnknown> item = make();
    EXPECT_TRUE(IsOffered());

    // What it uses itself of a shared object keeps only that.
    VOleClassManager library{false};
    Held<IClassFactory> used;
    ASSERT_EQ(library.GetClassObject(kItem, IID_IClassFactory, used.ReceiveAny()), S_OK);
    Held<IUnknown> part;
    ASSERT_EQ(used->CreateInstance(nullptr, IID_IUnknown, part.ReceiveAny()), S_OK);
    // The lock alone keeps the program once the item is gone. When it is taken away the offer
    // ends, although used and part are still held: they belong to the other manager.
    factory->LockServer(TRUE);
    item.Clear();
    EXPECT_TRUE(IsOffered());
    factory->LockServer(FALSE);
    EXPECT_FALSE(IsOffered());
}

// --- Servers of their own ---

constexpr VGUID kShopMembers{0x5A0B6C31, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

// Takes a server in this process or one of its own, whichever is registered for the class.
Held<IDispatch> NewShop(const CLSID& classID) {
    MULTI_QI wanted = {&IID_IDispatch, nullptr, S_OK};
    EXPECT_EQ(CoCreateInstanceEx(classID, nullptr, CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER,
                                 nullptr, 1, &wanted),
              S_OK);
    Held<IDispatch> shop;
    *shop.Receive() = static_cast<IDispatch*>(wanted.pItf);
    return shop;
}

// Calls the property by name, as a script would. The answer tells which process runs the shop, and
// so whether two clients share a server.
DWORD ProcessOf(const Held<IDispatch>& shop) {
    char16_t name[] = u"Process";
    char16_t* names[] = {name};
    DISPID member;
    EXPECT_EQ(shop->GetIDsOfNames(IID_NULL, names, 1, 0, &member), S_OK);
    DISPPARAMS none = {};
    VARIANT result = {};
    EXPECT_EQ(
        shop->Invoke(member, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, &result, nullptr, nullptr),
        S_OK);
    return result.lVal;
}

GUID TypeOf(const Held<IDispatch>& shop) {
    Held<ITypeInfo> info;
    TYPEATTR* attributes;
    if (FAILED(Held<IProvideClassInfo>::From(shop.Get())->GetClassInfo(info.Receive())) ||
        FAILED(info->GetTypeAttr(&attributes)))
        return GUID_NULL;
    // Copied first, as the attributes end with the next line.
    const GUID id = attributes->guid;
    info->ReleaseTypeAttr(attributes);
    return id;
}

// The program in a folder of the test's, as part of a shell's command.
std::string InstallShop() {
    const std::filesystem::path program(SHOP_PROGRAM);
    // The blank in the name tests that the path is quoted wherever it is passed on.
    const std::filesystem::path folder = std::string(getenv("HOME")) + "/a shop";
    std::filesystem::create_directories(folder);
    // The type library goes along, since it is looked for beside the program. Files that an
    // earlier test has put there are left as they are.
    for (const auto& file : {program, std::filesystem::path(program).replace_extension("tlb")})
        std::filesystem::copy_file(file, folder / file.filename(),
                                   std::filesystem::copy_options::skip_existing);
    // Quoted for the shell, and with a blank at the end so that callers can append a switch.
    return "'" + (folder / program.filename()).string() + "' ";
}

TEST(ServerPrograms, ServeClientsAndPersons) {
    const std::string program = InstallShop();
    ASSERT_EQ(std::system((program + "-RegServer").c_str()), 0);
    const std::string key = "CLSID\\{5A0B6C33-1111-4222-8333-010203040506}\\";
    EXPECT_TRUE(ReadKey(key + "LocalServer32").ends_with("\\a shop\\shopprogram\""));
    EXPECT_EQ(ReadKey(key + "TypeLib"), "{5A0B6C30-1111-4222-8333-010203040506}");
    EXPECT_EQ(ReadKey(key + "Programmable"), "");
    EXPECT_NE(ReadKey(key + "ToolboxBitmap32").find(",5"), std::string::npos);
    CLSID classID;
    ASSERT_EQ(CLSIDFromProgID(u"Shop.Application", &classID), S_OK);

    Held<IDispatch> shop = NewShop(classID);
    ASSERT_TRUE(shop);
    const DWORD process = ProcessOf(shop);
    // A second client must be served by the process that already runs.
    EXPECT_EQ(ProcessOf(NewShop(classID)), process);
    EXPECT_TRUE(TypeOf(shop) == classID) << "which tells the events as well";

    // Started by a person, it stays, and is found when the first one has gone.
    FILE* person = popen((program + "/home/orders.doc").c_str(), "r");
    DWORD started = 0;
    // Waits until the program has written its process number, and so has started.
    ASSERT_EQ(std::fscanf(person, "%u", &started), 1);
    EXPECT_EQ(ProcessOf(NewShop(classID)), process);
    shop.Clear();
    // This was the last reference to the first program, which ends although the other one goes on.
    EXPECT_TRUE(HasEnded(process));
    EXPECT_EQ(ProcessOf(NewShop(classID)), started);
    // The shop of the line above has been released already, so the same answer shows that the
    // program stays without clients.
    EXPECT_EQ(ProcessOf(NewShop(classID)), started);
    // Must come before pclose, which waits for the end of a program that wouldn't end by itself.
    kill(started, SIGTERM);
    pclose(person);

    EXPECT_EQ(std::system((program + "-UnregServer").c_str()), 0);
    EXPECT_EQ(ReadKey(key), "none");
    EXPECT_EQ(ReadKey("TypeLib\\{5A0B6C30-1111-4222-8333-010203040506}"), "none");
}

// Skipped in a plain run; the next test starts it as a child.
TEST(Client, DISABLED_FindsAShopAndDies) {
    CLSID classID;
    ASSERT_EQ(CLSIDFromProgID(u"Shop.Application", &classID), S_OK);
    const DWORD process = ProcessOf(NewShop(classID));
    Held<IClassFactory> factory;
    ASSERT_EQ(CoGetClassObject(classID, CLSCTX_LOCAL_SERVER, nullptr, IID_IClassFactory,
                               factory.ReceiveAny()),
              S_OK);
    // The temporary file is closed at the end of this statement, so the number is written before
    // the process dies. SIGKILL runs no destructors, and the factory is never released by its
    // client.
    std::ofstream(std::string(getenv("HOME")) + "/server") << process;
    kill(getpid(), SIGKILL);
}

TEST(ServerPrograms, EndWithKilledClients) {
    ASSERT_EQ(std::system((InstallShop() + "-RegServer").c_str()), 0);
    // The child was killed, so its result can't be 0.
    EXPECT_NE(std::system(ChildCommand("FindsAShopAndDies").c_str()), 0);
    DWORD server = 0;
    std::ifstream(std::string(getenv("HOME")) + "/server") >> server;
    // Stays 0 if the child failed before it wrote the number.
    ASSERT_NE(server, 0);
    EXPECT_TRUE(HasEnded(server));
}

TEST(ServerPrograms, TellWhenTheyCantBeRegistered) {
    const std::string home = std::string(getenv("HOME")) + "/broken";
    // Makes a folder where the registry's file should be, so that it can't be opened as one.
    std::filesystem::create_directories(home + "/.config/vantrel/registry.db");
    // The changed HOME holds for the started program alone; InstallShop still uses that of the
    // test.
    EXPECT_NE(std::system(("HOME=" + home + " " + InstallShop() + "-RegServer").c_str()), 0);
}

TEST(SharedObjects, StayWhileTheyAreNeeded) {
    // The neighboring texts are joined into one command that registers two servers.
    ASSERT_EQ(std::system(REGISTER " " SHOP_LIBRARY " " OTHER_SHOP), 0);
    const std::string key = "CLSID\\{5A0B6C34-1111-4222-8333-010203040506}\\";
    EXPECT_TRUE(ReadKey(key + "InprocServer32").ends_with("libshoplibrary.so"));
    EXPECT_EQ(ReadKey(key + "InprocServer32", "ThreadingModel"), "Apartment");
    CLSID classID;
    ASSERT_EQ(CLSIDFromString(u"{5A0B6C34-1111-4222-8333-010203040506}", &classID), S_OK);

    Held<IDispatch> shop = NewShop(classID);
    ASSERT_TRUE(shop);
    // The library is loaded into the client, so the shop runs in the test's own process.
    EXPECT_EQ(ProcessOf(shop), getpid());
    EXPECT_TRUE(TypeOf(shop) == kShopMembers)
        << "the type library lacks this class, but has its members";
    // Finds the library that NewShop has loaded, without loading it again.
    const auto canUnload = reinterpret_cast<HRESULT (*)()>(
        GetProcAddress(GetModuleHandle(SHOP_LIBRARY), "DllCanUnloadNow"));
    ASSERT_TRUE(canUnload);
    EXPECT_EQ(canUnload(), S_FALSE);

    // A program that uses them leaves their registration alone.
    EXPECT_EQ(Program().ExeRegisterServer(), 0);
    EXPECT_EQ(ReadKey("Test.Item"), "An item");
    EXPECT_EQ(Program().ExeUnregisterServer(), 0);
    EXPECT_TRUE(ReadKey(key + "InprocServer32").ends_with("libshoplibrary.so"));
    EXPECT_EQ(ReadKey(key + "LocalServer32"), "none");
    shop.Clear();
    // With the shop its last object is gone, so the library may be unloaded.
    EXPECT_EQ(canUnload(), S_OK);
    EXPECT_EQ(std::system(REGISTER " -u " SHOP_LIBRARY), 0);
    EXPECT_EQ(ReadKey(key), "none");
}

}  // namespace
