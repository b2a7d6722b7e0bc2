#include "ole/documents/objectclasses.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "kernel/text.h"
#include "ole/identifiers.h"
#include "oleenumerators.h"
#include "winreg.h"

namespace platform {
namespace {

LONG NumberOf(std::string_view text) {
    LONG number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// The subkeys of a class's key that are numbers, with their texts.
std::map<LONG, std::string> NumberedTexts(REFCLSID clsid, const std::string& subkey) {
    std::map<LONG, std::string> texts;
    HKEY key;
    const std::string name = "CLSID\\" + TextOfGuid(clsid) + "\\" + subkey;
    if (RegOpenKeyEx(HKEY_CLASSES_ROOT, name.c_str(), 0, KEY_READ, &key) != ERROR_SUCCESS)
        return texts;
    char number[64];
    for (DWORD i = 0; RegEnumKey(key, i, number, sizeof number) == ERROR_SUCCESS; ++i)
        texts[NumberOf(number)] = ClassText(clsid, subkey + "\\" + number).value_or("");
    RegCloseKey(key);
    return texts;
}

// A verb's text is "&Edit,0,2": its name, menu flags and attributes.
Verb ReadVerb(LONG number, std::string_view text) {
    const auto next = [&] {
        const std::string_view part = text.substr(0, text.find(','));
        text.remove_prefix(std::min(part.size() + 1, text.size()));
        return part;
    };
    Verb verb = {number, std::string(next()), 0, 0};
    verb.menuFlags = static_cast<DWORD>(NumberOf(next()));
    verb.attributes = static_cast<DWORD>(NumberOf(next()));
    return verb;
}

}  // namespace

std::vector<Verb> VerbsOf(REFCLSID clsid) {
    std::vector<Verb> verbs;
    for (const auto& [number, text] : NumberedTexts(clsid, "Verb"))
        verbs.push_back(ReadVerb(number, text));
    std::stable_partition(verbs.begin(), verbs.end(),
                          [](const Verb& verb) { return verb.number >= 0; });
    return verbs;
}

std::string UserTypeOf(REFCLSID clsid, DWORD form) {
    std::string type;
    if (form != USERCLASSTYPE_FULL)
        type = ClassText(clsid, "AuxUserType\\" + std::to_string(form)).value_or("");
    return type.empty() ? ClassText(clsid, "").value_or("") : type;
}

}  // namespace platform

using namespace platform;

HRESULT OleRegGetUserType(REFCLSID clsid, DWORD form, OLECHAR** userType) {
    const std::string type = UserTypeOf(clsid, form);
    *userType = type.empty() ? nullptr : NewTaskText(WideFromAnsi(type));
    return *userType ? S_OK : REGDB_E_CLASSNOTREG;
}

HRESULT OleRegEnumVerbs(REFCLSID clsid, IEnumOLEVERB** enumerator) {
    *enumerator = nullptr;
    const std::vector<Verb> verbs = VerbsOf(clsid);
    if (verbs.empty())
        return OLEOBJ_E_NOVERBS;
    std::vector<std::u16string> names;
    for (const Verb& verb : verbs)
        names.push_back(WideFromAnsi(verb.name));
    std::vector<OLEVERB> all;
    for (size_t i = 0; i < verbs.size(); ++i)
        all.push_back({verbs[i].number, names[i].data(), verbs[i].menuFlags, verbs[i].attributes});
    return Enumerate(all, enumerator);
}
