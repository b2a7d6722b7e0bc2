#include "vregistry.h"

#include <string>

#include "vbuffer.h"
#include "vdebug.h"
#include "winerror.h"
#include "winreg.h"

bool VRegistryKey::Open(VRegistryParent parent, const VString& subkey, unsigned long access) {
    Close();
    return ::RegOpenKeyEx(parent, subkey.GetAnsiText(), 0, access, &fKey) == ERROR_SUCCESS;
}

bool VRegistryKey::Create(VRegistryParent parent, const VString& subkey) {
    Close();
    return ::RegCreateKey(parent, subkey.GetAnsiText(), &fKey) == ERROR_SUCCESS;
}

bool VRegistryKey::Open(const char* machine, VRegistryParent predefinedKey) {
    Close();
    return ::RegConnectRegistry(machine, predefinedKey, &fKey) == ERROR_SUCCESS;
}

bool VRegistryKey::Close(bool flush) {
    if (!fKey)
        return true;
    if (flush)
        Flush();
    if (::RegCloseKey(fKey) != ERROR_SUCCESS)
        return false;
    fKey = nullptr;
    return true;
}

bool VRegistryKey::Flush() {
    return ::RegFlushKey(fKey) == ERROR_SUCCESS;
}

bool VRegistryKey::EnumerateSubkey(int index, VString& name) const {
    char buffer[261];
    return ::RegEnumKey(fKey, index, buffer, sizeof buffer) == ERROR_SUCCESS &&
           name.CreateAnsi(buffer);
}

bool VRegistryKey::Delete(const VString& subkey) {
    return !subkey.GetNull() && ::RegDeleteKey(fKey, subkey.GetAnsiText()) == ERROR_SUCCESS;
}

// Asks for a value; the results are those of ::RegQueryValueEx.
static LONG Query(HKEY key, const VString& name, DWORD* type, void* data, DWORD* size) {
    const LONG error = ::RegQueryValueEx(key, name.GetAnsiText(), nullptr, type, data, size);
    if (error != ERROR_SUCCESS && error != ERROR_MORE_DATA)
        VError::SetLastError(VError::kRegistryQueryFailed);
    return error;
}

// Other programs may change the value at any time, so it is read until it fits.
static bool ReadValue(HKEY key, const VString& name, std::string& data) {
    DWORD size = 0;
    LONG error;
    do {
        data.resize(size);
        error = Query(key, name, nullptr, data.data(), &size);
    } while (error == ERROR_MORE_DATA);
    data.resize(error ? 0 : size);
    return error == ERROR_SUCCESS;
}

bool VRegistryKey::SetValue(const VString& name, VRegistryDataType type, const VBuffer& data) {
    return ::RegSetValueEx(fKey, name.GetAnsiText(), 0, type, data.GetBuffer(), data.GetSize()) ==
           ERROR_SUCCESS;
}

bool VRegistryKey::SetStringValue(const VString& name, const VString& value) {
    return ::RegSetValueEx(fKey, name.GetAnsiText(), 0, REG_SZ, value.GetAnsiText(),
                           value.GetAnsiSize() + 1) == ERROR_SUCCESS;
}

bool VRegistryKey::HasValue(const VString& name) const {
    return Query(fKey, name, nullptr, nullptr, nullptr) == ERROR_SUCCESS;
}

bool VRegistryKey::HasValue(const VString& name, VRegistryDataType type) const {
    DWORD found;
    return Query(fKey, name, &found, nullptr, nullptr) == ERROR_SUCCESS && found == type;
}

bool VRegistryKey::HasStringValue(const VString& name) const {
    return HasValue(name, REG_SZ);
}

unsigned long VRegistryKey::GetValueSize(const VString& name, VRegistryDataType) const {
    DWORD size = 0;
    Query(fKey, name, nullptr, nullptr, &size);
    return size;
}

VBuffer VRegistryKey::GetValue(const VString& name, VRegistryDataType) const {
    std::string data;
    ReadValue(fKey, name, data);
    return VBuffer(data.size(), data.data());
}

VString VRegistryKey::GetStringValue(const VString& name) const {
    std::string data;
    return ReadValue(fKey, name, data) ? VString(data.c_str()) : VString();
}

// One of the values. Only when it is larger than usual are all of them measured, which takes as
// long as there are many.
static bool EnumerateValue(HKEY key, int index, std::string& name, DWORD& type, std::string& data) {
    DWORD nameSize = 255, size = 500;
    for (;;) {
        name.resize(++nameSize);
        data.resize(size);
        const LONG error =
            ::RegEnumValue(key, index, name.data(), &nameSize, nullptr, &type, data.data(), &size);
        if (error == ERROR_SUCCESS)
            break;
        if (error != ERROR_MORE_DATA ||
            ::RegQueryInfoKey(key, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                              &nameSize, &size, nullptr, nullptr) != ERROR_SUCCESS)
            return false;
    }
    data.resize(size);
    return true;
}

bool VRegistryKey::EnumerateValue(int index, VString& name, VString& data) const {
    VRegistryDataType type;
    return EnumerateValue(index, name, data, type);
}

bool VRegistryKey::EnumerateValue(int index, VString& name, VString& data,
                                  VRegistryDataType& type) const {
    std::string foundName, foundData;
    DWORD foundType;
    if (!::EnumerateValue(fKey, index, foundName, foundType, foundData))
        return false;
    type = foundType;
    return name.CreateAnsi(foundName.c_str()) && data.CreateAnsi(foundData.c_str());
}

bool VRegistryKey::EnumerateValue(int index, VString& name, VRegistryDataType& type,
                                  VBuffer& data) const {
    std::string foundName, foundData;
    DWORD foundType;
    if (!::EnumerateValue(fKey, index, foundName, foundType, foundData))
        return false;
    type = foundType;
    return name.CreateAnsi(foundName.c_str()) && data.Create(foundData.size(), foundData.data());
}

bool VRegistryKey::DeleteValue(const VString& name) {
    return ::RegDeleteValue(fKey, name.GetAnsiText()) == ERROR_SUCCESS;
}

bool VRegistryKey::Save(const VString& file) const {
    return ::RegSaveKey(fKey, file.GetAnsiText(), nullptr) == ERROR_SUCCESS;
}

bool VRegistryKey::Restore(const VString& file, bool volatileHive) {
    return ::RegRestoreKey(fKey, file.GetAnsiText(), volatileHive ? REG_WHOLE_HIVE_VOLATILE : 0) ==
           ERROR_SUCCESS;
}

bool VRegistryKey::Load(const VString& subkey, const VString& file) {
    return ::RegLoadKey(fKey, subkey.GetAnsiText(), file.GetAnsiText()) == ERROR_SUCCESS;
}

bool VRegistryKey::Unload(const VString& subkey) {
    return ::RegUnLoadKey(fKey, subkey.GetAnsiText()) == ERROR_SUCCESS;
}
