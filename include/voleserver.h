// Objects that a program or a shared object offers to others.
//
//     class Shop : public VOleServerObject { ... };
//
//     VOleServerObjectListEntry entry(&Shop::Make, kShopClass);
//     VOleServerObjectRegistryDataBlock block{"Orders.Application.1", "Orders.Application",
//                                             "Orders", "Orders", false, false, 1, 0};
//     VOleServerObjectRegistryData data(kShopClass, &block);
//
// A program is a VOleExeApplication then, and all of this belongs to the thread that made that
// object. It serves its clients while that processes messages, as its handler of RunEvent does.
//
// A shared object has a VOleDLLApplication. Each of its objects belongs to the thread that made it,
// of which a client may have several.
#pragma once

#include <memory>
#include <vector>

#include "objbase.h"
#include "vapplication.h"
#include "vevent.h"
#include "vguid.h"
#include "volepointer.h"
#include "vstring.h"

#pragma GCC visibility push(default)

class VOleClassManager;
class VOleInterfaceFamily;
class VOleServerObject;
struct VOleServerUsers;

// QueryInterfaceEvent: a client asks for an interface. A handler that has it stores its pointer
// here without a reference; one that returns true without a pointer refuses it.
struct VQueryInterfaceEventData : VEventData {
    VGUID interfaceID{};
    void* interfacePointer = nullptr;
};

// --- The classes, as static objects of the application ---

// A class that clients can create objects of. The function gets the object that the new one becomes
// a part of, or null, and answers null when it can't make one.
class VOleServerObjectListEntry {
public:
    using Creator = VOleServerObject* (*)(const IUnknown* outer);

    VOleServerObjectListEntry(Creator create, const VGUID& classID);
    ~VOleServerObjectListEntry();
    VOleServerObjectListEntry(const VOleServerObjectListEntry&) = delete;
    VOleServerObjectListEntry& operator=(const VOleServerObjectListEntry&) = delete;

    const Creator createFunction;
    const VGUID clsid;
    VOleServerObjectListEntry* next;
};

// How the registry describes a class.
struct VOleServerObjectRegistryDataBlock {
    const char* progID;
    const char* versionIndependentProgID;
    const char* applicationFullName;
    const char* applicationShortName;
    bool insertable;
    bool oleControl;
    int versionMajor;
    int versionMinor;
};

// A class that is registered with the program. The block stays the application's.
class VOleServerObjectRegistryData {
public:
    VOleServerObjectRegistryData(const VGUID& classID,
                                 const VOleServerObjectRegistryDataBlock* block);
    ~VOleServerObjectRegistryData();
    VOleServerObjectRegistryData(const VOleServerObjectRegistryData&) = delete;
    VOleServerObjectRegistryData& operator=(const VOleServerObjectRegistryData&) = delete;

    // Write and remove the class's keys; false when one of them can't be made.
    bool Register(VApplication* application);
    bool Unregister(VApplication* application);

    const VGUID clsid;
    const VOleServerObjectRegistryDataBlock* const block;
    VOleServerObjectRegistryData* next;
};

// What an interface family has in the registry besides; nothing here.
class VOleInterfaceFamilyRegistryData {
public:
    VOleInterfaceFamilyRegistryData(const VGUID& id, void* block);
    virtual ~VOleInterfaceFamilyRegistryData();
    VOleInterfaceFamilyRegistryData(const VOleInterfaceFamilyRegistryData&) = delete;
    VOleInterfaceFamilyRegistryData& operator=(const VOleInterfaceFamilyRegistryData&) = delete;

    virtual bool Register(VApplication*) { return true; }
    virtual bool Unregister(VApplication*) { return true; }

    bool SetRegistryDataBlock(void* block) { return fBlock = block, true; }
    void* GetRegistryDataBlock() const { return fBlock; }

    const VGUID iid;
    VOleInterfaceFamilyRegistryData* next;

private:
    void* fBlock;
};

// --- The objects ---

// An object for clients. It counts their references and deletes itself with the last one. Its
// interfaces come from its families.
//
// CreateEvent comes before a client gets it, and a result of 0 refuses that; QueryInterfaceEvent
// with each question for an interface; DestroyEvent before it is deleted.
class VOleServerObject : public VEventGenerator {
    VCLASS(VOleServerObject, VEventGenerator)
public:
    VOleServerObject();
    ~VOleServerObject() override;
    VOleServerObject(const VOleServerObject&) = delete;
    VOleServerObject& operator=(const VOleServerObject&) = delete;

    // Fires the event, and makes the object one of those that keep a program running; null takes it
    // out of them. False when a handler refuses, and when it is one already.
    bool Create(VOleClassManager* manager);

    // Fires the event.
    bool Destroy();

    // By default that of its registry data; null without them.
    virtual VGUID OleClassID();

    // The object as clients see it, with a reference for the caller if that is wanted.
    IUnknown* GetIUnknown(bool addReference);
    unsigned long AddRef();
    unsigned long Release();

    // The family that was added last is asked first. It stays the caller's, and leaves the object
    // when it is deleted.
    bool AddInterfaceFamily(VOleInterfaceFamily* family);
    bool QueryInterfaceFamilies(const VGUID& id, void** object);

    // What the object is a part of, and which isn't counted. Its class's factory sets it.
    bool SetUnkOuter(const IUnknown* outer);
    IUnknown* GetUnkOuter() const { return fOuter; }

    // Its class in the registry. The texts are empty without one.
    bool SetRegistryData(VOleServerObjectRegistryData* data) { return fRegistryData = data, true; }
    VOleServerObjectRegistryData* GetRegistryData() const { return fRegistryData; }
    VString GetProgID() const;
    VString GetVersionIndependentProgID() const;
    VString GetApplicationFullName() const;
    VString GetApplicationShortName() const;
    bool GetIsInsertable() const;
    bool GetIsOleControl() const;
    int GetVersionMajor() const;
    int GetVersionMinor() const;

    // All classes that have registry data; false when one of them failed.
    static bool Register(VApplication* application);
    static bool Unregister(VApplication* application);

private:
    class Unknown;

    const std::unique_ptr<Unknown> fUnknown;
    std::vector<VLink<VOleInterfaceFamily>> fFamilies;
    IUnknown* fOuter = nullptr;
    std::shared_ptr<VOleServerUsers> fUsers;  // that it is one of
    VOleServerObjectRegistryData* fRegistryData = nullptr;
    uint32_t fReferences = 0;
};

// Some interfaces of a server object. They pass on their questions and their counting to
// GetDelegateUnknown(): the object, or what that is a part of.
class VOleInterfaceFamily : public VEventGenerator {
    VCLASS(VOleInterfaceFamily, VEventGenerator)
public:
    // Adds itself to the object. Without one it belongs to the first that it is added to.
    explicit VOleInterfaceFamily(VOleServerObject* owner);
    VOleInterfaceFamily(const VOleInterfaceFamily&) = delete;
    VOleInterfaceFamily& operator=(const VOleInterfaceFamily&) = delete;

    VOleServerObject* GetOwner() const { return fOwner; }
    IUnknown* GetDelegateUnknown() const;

    // The interface without a reference for the caller; false and null when it has none.
    virtual bool QueryInterface(const VGUID& id, void** object);

    // All that have registry data; false when one of them failed.
    static bool Register(VApplication* application);
    static bool Unregister(VApplication* application);

private:
    friend class VOleServerObject;

    VLink<VOleServerObject> fOwner;
};

// A family that answers from a table. It holds the interfaces, so they belong to objects with a
// count of their own: one that passes its counting on to the owner would never let that end.
class VOleGenericInterfaceFamily : public VOleInterfaceFamily {
    VCLASS(VOleGenericInterfaceFamily, VOleInterfaceFamily)
public:
    explicit VOleGenericInterfaceFamily(VOleServerObject* owner) : VOleInterfaceFamily(owner) {}

    // Takes the place of the one with the same ID.
    bool AddInterface(const VGUID& id, IUnknown* object);
    bool QueryInterface(const VGUID& id, void** object) override;

private:
    struct Entry {
        VGUID id;
        VOlePointer<IUnknown> object;
    };
    std::vector<Entry> fInterfaces;
};

// --- The program ---

// Hands out a program's classes, and ends the program when nobody needs its objects any more.
class VOleClassManager : public VEventGenerator {
    VCLASS(VOleClassManager, VEventGenerator)
public:
    explicit VOleClassManager(bool isExe);
    VOleClassManager(const VOleClassManager&) = delete;
    VOleClassManager& operator=(const VOleClassManager&) = delete;
    ~VOleClassManager() override;

    // 0, or 1 when any part of it failed.
    unsigned int RegisterServer(VApplication* application);
    unsigned int UnregisterServer(VApplication* application);

    // HRESULTs, as clients of a shared object get them.
    unsigned int GetClassObject(const GUID& classID, const GUID& id, void** object);
    unsigned int CanUnloadNow();

    // Ends the program if it is one that nobody needs, and answers whether it did.
    bool CheckUnloadExe();

    void IncrementObjectCount();
    void DecrementObjectCount();

    // Offer all classes to other programs, and take them back. False when one can't be offered; the
    // others are.
    bool RegisterClassObjects();
    bool RevokeClassObjects();

    // Has it also take back a class that the application offers itself, by the system's cookie.
    bool RegisteredListAdd(uint32_t cookie) { return fCookies.push_back(cookie), true; }

    // With user mode on, the program runs on without clients: a person has started it.
    bool SetUserMode(bool on) { return fUserMode = on, true; }
    bool GetUserMode() const { return fUserMode; }

private:
    friend class VOleServerObject;

    const bool fIsExe;
    bool fUserMode = false;
    std::vector<uint32_t> fCookies;
    const std::shared_ptr<VOleServerUsers> fUsers;
};

// The application's object of a shared object with classes for others. The functions have the names
// of those that it exports, and do their work:
//
//     extern "C" HRESULT DllCanUnloadNow() { return application.DllCanUnloadNow(); }
class VOleDLLApplication : public VDLLApplication {
    VCLASS(VOleDLLApplication, VDLLApplication)
public:
    VOleDLLApplication();
    ~VOleDLLApplication() override;

    VOleClassManager* GetClassManager() const { return fManager.get(); }

    unsigned int DllRegisterServer();
    unsigned int DllUnregisterServer();
    unsigned int DllGetClassObject(const GUID& classID, const GUID& id, void** object);
    unsigned int DllCanUnloadNow();

private:
    std::unique_ptr<VOleClassManager> fManager;
};

// The application's object of a program with classes for others. "-RegServer" and "-UnregServer"
// register it or take that back, without running it. "-Embedding" is how others start it: if user
// mode isn't allowed, it offers its classes then, and ends with its last client.
//
// Where user mode is allowed, as it is to begin with, the program offers its classes itself.
// Before, it turns user mode on if a person has started it, so that no client ends it:
//
//     SetUserMode(GetCommandLine() != "-Embedding");
//     ExeRegisterClassObjects();
class VOleExeApplication : public VExeApplication {
    VCLASS(VOleExeApplication, VExeApplication)
public:
    VOleExeApplication();
    ~VOleExeApplication() override;

    VOleClassManager* GetClassManager() const { return fManager.get(); }

    unsigned int ExeRegisterServer();
    unsigned int ExeUnregisterServer();
    unsigned int ExeRegisterClassObjects();
    unsigned int ExeRevokeClassObjects();

    // False when it isn't allowed.
    bool SetUserMode(bool on);
    bool GetUserMode() const;

    // Also turns it off.
    bool SetAllowUserMode(bool allow);
    bool GetAllowUserMode() const { return fAllowsUserMode; }

    // The exit code; 1 when it couldn't be registered.
    int EntryPoint(HINSTANCE instance = nullptr, HINSTANCE previous = nullptr,
                   char* commandLine = nullptr, int show = 0);

private:
    std::unique_ptr<VOleClassManager> fManager;
    bool fAllowsUserMode = true;
};

#pragma GCC visibility pop
