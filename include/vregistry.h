// Keys of the registry, where programs keep their settings:
//
//     VRegistryKey key;
//     if (key.Create(HKEY_CURRENT_USER, "Software\\Orders"))
//         key.SetStringValue("Printer", printer.GetName());
//
// Names are compared without regard to case. An empty name stands for the key's unnamed value. The
// constants that begin with HKEY_, KEY_ and REG_ are those of winreg.h.
#pragma once

#include "vforward.h"
#include "vobject.h"
#include "vstring.h"

#pragma GCC visibility push(default)

// The type of a value: REG_SZ, REG_BINARY and so on.
using VRegistryDataType = unsigned long;

// Where a key lies: below a predefined key or one that is open, named by its handle, also as a
// number.
class VRegistryParent {
public:
    VRegistryParent(HKEY handle) : fHandle(handle) {}
    VRegistryParent(unsigned long handle) : fHandle(reinterpret_cast<HKEY>(handle)) {}
    operator HKEY() const { return fHandle; }

private:
    HKEY fHandle;
};

// One open key, or none. Operations that return bool answer false when they failed. When a query
// for a value fails, the thread's last-error code says so.
class VRegistryKey : public VObject {
    VCLASS(VRegistryKey, VObject)
public:
    VRegistryKey() = default;
    VRegistryKey(const VRegistryKey&) = delete;
    VRegistryKey& operator=(const VRegistryKey&) = delete;
    ~VRegistryKey() override { Close(); }

    // Open a key below another one, which may be predefined; Create makes it when it's missing. The
    // key that was open before is closed, even if this fails.
    bool Open(VRegistryParent parent, const VString& subkey, unsigned long access);
    bool Create(VRegistryParent parent, const VString& subkey);

    // Opens a predefined key of this machine, whose name is null. No other one can be reached.
    bool Open(const char* machine, VRegistryParent predefinedKey);

    // Without an open key there is nothing to do, and the answer is true.
    bool Close(bool flush = false);

    // Has all changes written to the disk.
    bool Flush();

    // The open key; null without one.
    HKEY GetHandle() const { return fKey; }

    // --- Subkeys ---

    // Gives the name of one of the subkeys, counted from 0; false after the last one.
    bool EnumerateSubkey(int index, VString& name) const;

    // Deletes a subkey with its values. It may have no subkeys of its own.
    bool Delete(const VString& subkey);

    // --- Values ---

    bool SetValue(const VString& name, VRegistryDataType type, const VBuffer& data);
    bool SetStringValue(const VString& name, const VString& value);

    // With a type, only a value of that type counts.
    bool HasValue(const VString& name) const;
    bool HasValue(const VString& name, VRegistryDataType type) const;
    bool HasStringValue(const VString& name) const;

    // The data of a value, whatever its type is: null, or of size 0, when there is none.
    unsigned long GetValueSize(const VString& name, VRegistryDataType type) const;
    VBuffer GetValue(const VString& name, VRegistryDataType type) const;
    VString GetStringValue(const VString& name) const;

    // Gives one of the values, counted from 0; false after the last one.
    bool EnumerateValue(int index, VString& name, VString& data) const;
    bool EnumerateValue(int index, VString& name, VString& data, VRegistryDataType& type) const;
    bool EnumerateValue(int index, VString& name, VRegistryDataType& type, VBuffer& data) const;

    bool DeleteValue(const VString& name);

    // --- Files ---

    // Write all that the key holds to a new file, and replace it by what such a file holds. There
    // are no volatile hives.
    bool Save(const VString& file) const;
    bool Restore(const VString& file, bool volatileHive = false);

    // Would attach and detach a file as a subkey, but nobody may do that here: always false.
    bool Load(const VString& subkey, const VString& file);
    bool Unload(const VString& subkey);

private:
    HKEY fKey = nullptr;
};

#pragma GCC visibility pop
