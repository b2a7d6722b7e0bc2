#include "vguid.h"

#include <algorithm>
#include <vector>

#include "oleauto.h"
#include "vstring.h"

namespace {

// Takes a text in task memory, which the system made.
bool Take(HRESULT result, OLECHAR* const& made, VString& text) {
    if (FAILED(result) || !made)
        return false;
    text = made;
    CoTaskMemFree(made);
    return true;
}

bool Store(bool isThere, const GUID& id, VGUID& result) {
    if (isThere)
        VOleWGUIDManager::GUIDToVGUID(id, result);
    return isThere;
}

}  // namespace

bool VOleWGUIDManager::GUIDToVString(const GUID& id, VString& text) {
    OLECHAR* made = nullptr;
    return Take(StringFromCLSID(id, &made), made, text);
}

bool VOleWGUIDManager::VGUIDToVString(const VGUID& id, VString& text) {
    return GUIDToVString(id, text);
}

bool VOleWGUIDManager::VStringToGUID(const VString& text, GUID& id) {
    GUID read;
    if (FAILED(CLSIDFromString(text.GetUnicodeText(), &read)))
        return false;
    id = read;
    return true;
}

bool VOleWGUIDManager::VStringToVGUID(const VString& text, VGUID& id) {
    GUID read;
    return Store(VStringToGUID(text, read), read, id);
}

bool VOleWGUIDManager::GUIDToProgID(const GUID& id, VString& progID) {
    OLECHAR* made = nullptr;
    return Take(ProgIDFromCLSID(id, &made), made, progID);
}

bool VOleWGUIDManager::VGUIDToProgID(const VGUID& id, VString& progID) {
    return GUIDToProgID(id, progID);
}

bool VOleWGUIDManager::ProgIDToGUID(const VString& progID, GUID& id) {
    GUID found;
    if (CLSIDFromProgID(progID.GetUnicodeText(), &found) != S_OK)
        return false;
    id = found;
    return true;
}

bool VOleWGUIDManager::ProgIDToVGUID(const VString& progID, VGUID& id) {
    GUID found;
    return Store(ProgIDToGUID(progID, found), found, id);
}

bool VOleWGUIDManager::GenerateGUID(GUID& id) {
    return SUCCEEDED(CoCreateGuid(&id));
}

bool VOleWGUIDManager::GenerateVGUID(VGUID& id) {
    GUID made;
    return Store(GenerateGUID(made), made, id);
}

long VOleLoadRegTypeLib(const GUID& id, unsigned short major, unsigned short minor,
                        unsigned long locale, ITypeLib** library) {
    return ::LoadRegTypeLib(id, major, minor, static_cast<LCID>(locale), library);
}

long VOleDispGetIDsOfNames(ITypeInfo* type, char16_t** names, unsigned int count, long* dispids) {
    std::vector<DISPID> found(count);
    const HRESULT result = ::DispGetIDsOfNames(type, names, count, found.data());
    std::ranges::copy(found, dispids);
    return result;
}
