#include "ole/identifiers.h"

#include <cstring>
#include <sys/random.h>

#include "kernel/text.h"
#include "olectl.h"
#include "winreg.h"

namespace platform {

std::optional<std::string> ClassesText(const std::string& name) {
    HKEY key;
    if (RegOpenKeyEx(HKEY_CLASSES_ROOT, name.c_str(), 0, KEY_READ, &key) != ERROR_SUCCESS)
        return std::nullopt;
    std::string text;
    DWORD size = 0;
    LONG error = RegQueryValueEx(key, nullptr, nullptr, nullptr, nullptr, &size);
    while (error == ERROR_SUCCESS || error == ERROR_MORE_DATA) {  // it may grow meanwhile
        text.resize(size);
        error = RegQueryValueEx(key, nullptr, nullptr, nullptr, text.data(), &size);
        if (error == ERROR_SUCCESS)
            break;
    }
    RegCloseKey(key);
    if (error)
        return std::nullopt;
    text.resize(strnlen(text.data(), size));
    return text;
}

bool SetClassesText(const std::string& name, const std::string& text) {
    HKEY key;
    if (RegCreateKey(HKEY_CLASSES_ROOT, name.c_str(), &key) != ERROR_SUCCESS)
        return false;
    const LONG error = RegSetValueEx(key, nullptr, 0, REG_SZ, text.c_str(), text.size() + 1);
    RegCloseKey(key);
    return error == ERROR_SUCCESS;
}

static std::string ClassKey(REFCLSID clsid, const std::string& subkey) {
    return "CLSID\\" + TextOfGuid(clsid) + (subkey.empty() ? "" : "\\") + subkey;
}

std::optional<std::string> ClassText(REFCLSID clsid, const std::string& subkey) {
    return ClassesText(ClassKey(clsid, subkey));
}

OLECHAR* NewTaskText(std::u16string_view text) {
    auto* copy = static_cast<OLECHAR*>(CoTaskMemAlloc((text.size() + 1) * sizeof(OLECHAR)));
    if (copy)
        copy[text.copy(copy, text.size())] = 0;
    return copy;
}

}  // namespace platform

using namespace platform;

// Classes that are there without the registry.
static constexpr struct {
    const char* progId;
    const CLSID& clsid;
} kStandardClasses[] = {{"StdFont", CLSID_StdFont}, {"StdPicture", CLSID_StdPicture}};

static HRESULT GiveText(const std::string& text, OLECHAR** copy) {
    *copy = NewTaskText(WideFromAnsi(text));
    return *copy ? S_OK : E_OUTOFMEMORY;
}

HRESULT StringFromCLSID(REFCLSID clsid, OLECHAR** text) {
    return GiveText(TextOfGuid(clsid), text);
}

HRESULT CLSIDFromString(const OLECHAR* text, CLSID* clsid) {
    const std::optional<GUID> guid = GuidFromText(AnsiFromWide(text ? text : u""));
    *clsid = guid.value_or(CLSID_NULL);
    return guid ? S_OK : CO_E_CLASSSTRING;
}

HRESULT ProgIDFromCLSID(REFCLSID clsid, OLECHAR** progId) {
    *progId = nullptr;
    std::optional<std::string> text = ClassText(clsid, "ProgID");
    for (const auto& standard : kStandardClasses)
        if (!text && standard.clsid == clsid)
            text = standard.progId;
    return text && !text->empty() ? GiveText(*text, progId) : REGDB_E_CLASSNOTREG;
}

HRESULT CLSIDFromProgID(const OLECHAR* progId, CLSID* clsid) {
    const std::string name = AnsiFromWide(progId ? progId : u"");
    std::optional<GUID> guid;
    if (!name.empty() && name.find('\\') == name.npos)
        guid = GuidFromText(ClassesText(name + "\\CLSID").value_or(""));
    for (const auto& standard : kStandardClasses)
        if (!guid && Folded(standard.progId) == Folded(name))
            guid = standard.clsid;
    *clsid = guid.value_or(CLSID_NULL);
    return guid ? S_OK : CO_E_CLASSSTRING;
}

HRESULT CoCreateGuid(GUID* guid) {
    if (getrandom(guid, sizeof *guid, 0) != sizeof *guid)
        return E_FAIL;
    guid->Data3 = (guid->Data3 & 0x0FFF) | 0x4000;  // a random one
    guid->Data4[0] = (guid->Data4[0] & 0x3F) | 0x80;
    return S_OK;
}

// --- Successors of classes ---

HRESULT OleGetAutoConvert(REFCLSID oldClass, CLSID* newClass) {
    *newClass = CLSID_NULL;
    const std::optional<std::string> text = ClassText(oldClass, "AutoConvertTo");
    const std::optional<GUID> guid = GuidFromText(text.value_or(""));
    if (guid)
        *newClass = *guid;
    return guid ? S_OK : REGDB_E_CLASSNOTREG;
}

HRESULT CoTreatAsClass(REFCLSID oldClass, REFCLSID newClass) {
    HKEY key;
    if (RegOpenKeyEx(HKEY_CLASSES_ROOT, ClassKey(oldClass, "").c_str(), 0, KEY_ALL_ACCESS, &key) !=
        ERROR_SUCCESS)
        return REGDB_E_CLASSNOTREG;
    const bool ends = newClass == CLSID_NULL || newClass == oldClass;
    if (ends)
        RegDeleteKey(key, "TreatAs");
    RegCloseKey(key);
    const bool done = ends || SetClassesText(ClassKey(oldClass, "TreatAs"), TextOfGuid(newClass));
    return done ? S_OK : REGDB_E_WRITEREGDB;
}

BOOL CoIsOle1Class(REFCLSID) {
    return FALSE;
}
