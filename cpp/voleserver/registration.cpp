// What the registry holds of the program's classes:
//
//     Orders.Application                 the class in its newest version: CLSID, CurVer
//     Orders.Application.1               this version: CLSID, and what it can be used as
//     CLSID\{...}                        the class itself, and where its server is
#include "voleserver.h"
#include "voleserver/joining.h"
#include "voleserver/registrytree.h"
#include "winbase.h"
#include "winerror.h"
#include "winreg.h"

// Says yes in three cases: no module is found for the record, it lies in the given module, or it
// lies in a library other than the main program that doesn't export DllGetClassObject. A plain
// helper library thus counts for a server that uses it, while a second server library doesn't.
bool VOleIsFor(HMODULE module, const void* record) {
    // The second argument is then read as an address, not a name, and the module's count stays as
    // it is, so there is nothing to free.
    constexpr DWORD kByAddress =
        GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT | GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS;
    HMODULE own;
    return !::GetModuleHandleEx(kByAddress, static_cast<const char*>(record), &own) ||
           own == module ||
           (own != ::GetModuleHandle(nullptr) && !::GetProcAddress(own, "DllGetClassObject"));
}

// --- Keys ---

bool VOleDeleteRegistryTree(VRegistryParent parent, const VString& name) {
    VRegistryKey key;
    // An empty name would open the parent itself, and its whole content would be deleted.
    // Unregister relies on this check for classes without a ProgID.
    if (name.GetEmpty() || !key.Open(parent, name, KEY_ALL_ACCESS))
        return false;
    VString subkey;
    // The index stays 0, because the remaining subkeys move up after each deletion. A subkey that
    // can't be deleted has to end the loop, or it would come up again without end.
    while (key.EnumerateSubkey(0, subkey))
        if (!VOleDeleteRegistryTree(key.GetHandle(), subkey))
            return false;
    // RegDeleteKey refuses a key that has subkeys, so it is called last, with our own handle
    // closed before.
    key.Close();
    return ::RegDeleteKey(parent, name.GetAnsiText()) == ERROR_SUCCESS;
}

bool VOleSetRegistryText(VRegistryParent parent, const VString& name, const VString& text) {
    VRegistryKey key;
    // The empty name stands for the key's default value. Create opens a key that exists already,
    // so this also replaces older text.
    return key.Create(parent, name) && key.SetStringValue("", text);
}

// --- One class ---

static constinit VOleServerObjectRegistryData* classes = nullptr;
static constinit VOleInterfaceFamilyRegistryData* families = nullptr;

VOleServerObjectRegistryData::VOleServerObjectRegistryData(
    const VGUID& classID, const VOleServerObjectRegistryDataBlock* block)
    : clsid(classID), block(block) {
    VOleJoin(classes, this);
}

VOleServerObjectRegistryData::~VOleServerObjectRegistryData() {
    VOleLeave(classes, this);
}

// What containers look for before they offer a class to the person.
static void WriteUses(const VRegistryKey& key, const VOleServerObjectRegistryDataBlock& block) {
    // The presence of these keys is what counts, so their text is empty.
    if (block.insertable)
        VOleSetRegistryText(key.GetHandle(), "Insertable", "");
    if (block.oleControl)
        VOleSetRegistryText(key.GetHandle(), "Control", "");
}

static void WriteServer(const VRegistryKey& key, VApplication& application) {
    const VString file = application.GetLocalModule().GetName();
    // A library is loaded into the client and needs its path alone. The apartment model keeps an
    // object on the thread that made it, which state kept per thread depends on. The return leaves
    // LocalServer32 to programs.
    if (application.IsDerivedFrom(VDLLApplication::ClassID())) {
        VRegistryKey server;
        if (server.Create(key.GetHandle(), "InprocServer32")) {
            server.SetStringValue("", file);
            server.SetStringValue("ThreadingModel", "Apartment");
        }
        return;
    }
    // A command line, unlike the other one.
    VString command;
    // A path with a space needs quotes, or the command would end at the space: C:\My
    // Apps\orders.exe is written as "C:\My Apps\orders.exe", while C:\orders.exe stays plain.
    command.Sprintf(file.Position(' ') == VString::kNotFound ? "%s" : "\"%s\"", file.GetAnsiText());
    VOleSetRegistryText(key.GetHandle(), "LocalServer32", command);
}

bool VOleServerObjectRegistryData::Register(VApplication* application) {
    VString id;
    if (!block || !VOleWGUIDManager::VGUIDToVString(clsid, id))
        return false;
    const VString name = block->applicationFullName;
    const VString progID = block->progID, anyVersion = block->versionIndependentProgID;
    VRegistryKey key;
    // Either name may be missing, and its key is then left out; the key under CLSID is written in
    // any case. A key that can't be created ends the work, and those written before it remain.
    if (!anyVersion.GetEmpty()) {
        if (!key.Create(HKEY_CLASSES_ROOT, anyVersion))
            return false;
        key.SetStringValue("", name);
        VOleSetRegistryText(key.GetHandle(), "CLSID", id);
        VOleSetRegistryText(key.GetHandle(), "CurVer", progID);
    }
    if (!progID.GetEmpty()) {
        if (!key.Create(HKEY_CLASSES_ROOT, progID))
            return false;
        key.SetStringValue("", name);
        VOleSetRegistryText(key.GetHandle(), "CLSID", id);
        // Written under the ProgID and again under the CLSID, but not under the name without a
        // version, which just points on to the others.
        WriteUses(key, *block);
    }

    if (!key.Create(HKEY_CLASSES_ROOT, "CLSID\\" + id))
        return false;
    key.SetStringValue("", name);
    VOleSetRegistryText(key.GetHandle(), "AuxUserType\\2", block->applicationShortName);
    VOleSetRegistryText(key.GetHandle(), "AuxUserType\\3", name);
    VOleSetRegistryText(key.GetHandle(), "SelkanOleComponent", "");
    WriteUses(key, *block);
    // Names the default handler of OLE, which stands for the object within the client's process.
    VOleSetRegistryText(key.GetHandle(), "InprocHandler32", "ole32.dll");
    WriteServer(key, *application);
    VOleSetRegistryText(key.GetHandle(), "ProgID", progID);
    VString version;
    // Major 1 and minor 0 give "1.0".
    version.Sprintf("%d.%d", block->versionMajor, block->versionMinor);
    VOleSetRegistryText(key.GetHandle(), "Version", version);
    return true;
}

bool VOleServerObjectRegistryData::Unregister(VApplication*) {
    VString id;
    if (!block || !VOleWGUIDManager::VGUIDToVString(clsid, id))
        return false;
    // Results aren't looked at, since a key that is missing already is no failure: RegisterServer
    // calls this on a clean registry, too. Once the ID has been made into text, the answer is
    // true.
    VOleDeleteRegistryTree(HKEY_CLASSES_ROOT, block->versionIndependentProgID);
    VOleDeleteRegistryTree(HKEY_CLASSES_ROOT, block->progID);
    VOleDeleteRegistryTree(HKEY_CLASSES_ROOT, "CLSID\\" + id);
    return true;
}

// --- All of them ---

VOleInterfaceFamilyRegistryData::VOleInterfaceFamilyRegistryData(const VGUID& id, void* block)
    : iid(id), fBlock(block) {
    VOleJoin(families, this);
}

VOleInterfaceFamilyRegistryData::~VOleInterfaceFamilyRegistryData() {
    VOleLeave(families, this);
}

// Serves both lists: the member pointer says whether to register or unregister, and Record is
// taken from the list.
template <class Record>
static bool CallAll(Record* first, bool (Record::*call)(VApplication*), VApplication* application) {
    // The application's own module decides which records are its concern, so servers in one
    // process don't register each other's classes.
    const HMODULE module = application->GetLocalModule().GetHandle();
    // Gathered with &=, which calls the function for the remaining records even after a failure. A
    // list with no matching record gives true.
    bool isDone = true;
    for (Record* each = first; each; each = each->next)
        if (VOleIsFor(module, each))
            isDone &= (each->*call)(application);
    return isDone;
}

bool VOleServerObject::Register(VApplication* application) {
    return CallAll(classes, &VOleServerObjectRegistryData::Register, application);
}

bool VOleServerObject::Unregister(VApplication* application) {
    return CallAll(classes, &VOleServerObjectRegistryData::Unregister, application);
}

bool VOleInterfaceFamily::Register(VApplication* application) {
    return CallAll(families, &VOleInterfaceFamilyRegistryData::Register, application);
}

bool VOleInterfaceFamily::Unregister(VApplication* application) {
    return CallAll(families, &VOleInterfaceFamilyRegistryData::Unregister, application);
}

// --- What an object knows of its class ---

static const VOleServerObjectRegistryDataBlock& BlockOf(const VOleServerObjectRegistryData* data) {
    // Stands in for a missing block, so the getters below need no checks of their own. It is
    // static, as a reference to it is returned.
    static constexpr VOleServerObjectRegistryDataBlock kNone{};
    // Both steps can be null: an object without registry data, and data without a block.
    return data && data->block ? *data->block : kNone;
}

VString VOleServerObject::GetProgID() const {
    return BlockOf(fRegistryData).progID;
}

VString VOleServerObject::GetVersionIndependentProgID() const {
    return BlockOf(fRegistryData).versionIndependentProgID;
}

VString VOleServerObject::GetApplicationFullName() const {
    return BlockOf(fRegistryData).applicationFullName;
}

VString VOleServerObject::GetApplicationShortName() const {
    return BlockOf(fRegistryData).applicationShortName;
}

// Without a block this is false, as is GetIsOleControl, and both version numbers are 0.
bool VOleServerObject::GetIsInsertable() const {
    return BlockOf(fRegistryData).insertable;
}

bool VOleServerObject::GetIsOleControl() const {
    return BlockOf(fRegistryData).oleControl;
}

int VOleServerObject::GetVersionMajor() const {
    return BlockOf(fRegistryData).versionMajor;
}

int VOleServerObject::GetVersionMinor() const {
    return BlockOf(fRegistryData).versionMinor;
}
