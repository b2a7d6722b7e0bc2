#include "ole/automation/interfacetext.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <functional>
#include <map>

#include "ole/guidtext.h"

namespace platform {

namespace {

constexpr std::string_view kNameCharacters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";

const std::map<std::string_view, VARTYPE> kTypes = {
    {"void", VT_VOID},
    {"char", VT_I1},
    {"byte", VT_UI1},
    {"short", VT_I2},
    {"int", VT_INT},
    {"long", VT_I4},
    {"hyper", VT_I8},
    {"int64", VT_I8},
    {"float", VT_R4},
    {"double", VT_R8},
    {"boolean", VT_BOOL},
    {"VARIANT_BOOL", VT_BOOL},
    {"CURRENCY", VT_CY},
    {"CY", VT_CY},
    {"DATE", VT_DATE},
    {"BSTR", VT_BSTR},
    {"VARIANT", VT_VARIANT},
    {"SCODE", VT_ERROR},
    {"HRESULT", VT_ERROR},
    {"IDispatch", VT_DISPATCH},
    {"IUnknown", VT_UNKNOWN},
    {"OLE_COLOR", VT_UI4},
    {"IFontDisp", VT_DISPATCH},
    {"IPictureDisp", VT_DISPATCH},
};

VARTYPE Unsigned(VARTYPE type) {
    switch (type) {
    case VT_I1: return VT_UI1;
    case VT_I2: return VT_UI2;
    case VT_I8: return VT_UI8;
    case VT_INT: return VT_UINT;
    default: return VT_UI4;
    }
}

// What stands in brackets before a thing.
struct Attributes {
    bool Has(std::string_view name) const { return values.count(name); }
    std::string Get(std::string_view name) const {
        const auto found = values.find(name);
        return found == values.end() ? "" : found->second;
    }
    std::map<std::string, std::string, std::less<>> values;
};

class Parser {
public:
    explicit Parser(std::string_view text) : fText(text) {
        if (fText.starts_with("\xEF\xBB\xBF"))
            fPlace = 3;
        Advance();
    }

    InterfaceLibrary Read() {
        const Attributes attributes = TakeAttributes();
        Expect("library");
        fLibrary.name = TakeName();
        fLibrary.guid = GuidOf(attributes);
        fLibrary.help = attributes.Get("helpstring");
        if (attributes.Has("lcid"))
            fLibrary.locale = Number(attributes.Get("lcid"));
        const std::string version = attributes.Has("version") ? attributes.Get("version") : "0.0";
        const size_t point = std::min(version.find('.'), version.size());
        fLibrary.majorVersion = Number(version.substr(0, point));
        fLibrary.minorVersion = point < version.size() ? Number(version.substr(point + 1)) : 0;
        Expect("{");
        while (!TakeIf("}"))
            ReadType();
        TakeIf(";");
        if (!fToken.empty())
            Refuse("the end");
        ResolveNames();
        return std::move(fLibrary);
    }

private:
    // --- Words ---

    void SkipBlanks() {
        for (; fPlace < fText.size(); ++fPlace) {
            const std::string_view rest = fText.substr(fPlace);
            if (rest.starts_with("//")) {
                fPlace = std::min(fText.find('\n', fPlace), fText.size());
            } else if (rest.starts_with("/*")) {
                const size_t end = fText.find("*/", fPlace + 2);
                fLine += std::count(rest.begin(),
                                    rest.begin() + std::min(end - fPlace, rest.size()), '\n');
                fPlace = end == fText.npos ? fText.size() : end + 1;
                continue;
            } else if (!std::strchr(" \t\r\n", rest[0])) {
                return;
            }
            if (fPlace < fText.size() && fText[fPlace] == '\n')
                ++fLine;
        }
    }

    void Advance() {
        SkipBlanks();
        fPlace = std::min(fPlace, fText.size());
        const size_t start = fPlace;
        fTokenLine = fLine;
        if (fPlace == fText.size()) {
            fToken = {};
        } else if (fText[fPlace] == '"') {
            fPlace = fText.find('"', fPlace + 1);
            if (fPlace == fText.npos ||
                fText.substr(start, fPlace - start).find('\n') != fText.npos)
                throw InterfaceMistake(fLine, "A text has no end");
            ++fPlace;
        } else {
            fPlace = std::min(fText.find_first_not_of(kNameCharacters, fPlace), fText.size());
            fPlace = std::max(fPlace, start + 1);
        }
        fToken = fText.substr(start, fPlace - start);
    }

    [[noreturn]] void Refuse(const std::string& expected) const {
        throw InterfaceMistake(fTokenLine,
                               "Expected " + expected + " before \"" + std::string(fToken) + '"');
    }

    bool TakeIf(std::string_view word) {
        if (fToken != word)
            return false;
        Advance();
        return true;
    }
    void Expect(std::string_view word) {
        if (!TakeIf(word))
            Refuse('"' + std::string(word) + '"');
    }
    std::string TakeName() {
        if (fToken.empty() || kNameCharacters.find(fToken[0]) == kNameCharacters.npos ||
            (fToken[0] >= '0' && fToken[0] <= '9'))
            Refuse("a name");
        const std::string name(fToken);
        Advance();
        return name;
    }

    DWORD Number(const std::string& text) const {
        const bool isNegative = text.starts_with('-');
        const bool isHex = text.find("0x") == (isNegative ? 1 : 0);
        const char* begin = text.data() + isNegative + (isHex ? 2 : 0);
        DWORD number = 0;
        const auto end = std::from_chars(begin, text.data() + text.size(), number, isHex ? 16 : 10);
        if (end.ec != std::errc() || end.ptr != text.data() + text.size())
            throw InterfaceMistake(fTokenLine, "\"" + text + "\" is no number");
        return isNegative ? -number : number;
    }

    // --- Attributes ---

    Attributes TakeAttributes() {
        Attributes attributes;
        while (TakeIf("[")) {
            do {
                const std::string name = TakeName();
                std::string& value = attributes.values[name];
                if (fToken != "(")
                    continue;
                // IDs and versions are no words, so all is taken up to the bracket.
                Advance();
                while (fToken != ")") {
                    if (fToken.empty())
                        Refuse("\")\"");
                    value += fToken.starts_with('"') ? fToken.substr(1, fToken.size() - 2) : fToken;
                    Advance();
                }
                Advance();
            } while (TakeIf(","));
            Expect("]");
        }
        return attributes;
    }

    GUID GuidOf(const Attributes& attributes) const {
        const std::optional<GUID> guid = GuidFromText("{" + attributes.Get("uuid") + "}");
        if (!guid)
            throw InterfaceMistake(fTokenLine, "An uuid is missing, or isn't written as "
                                               "00000000-0000-0000-0000-000000000000");
        return *guid;
    }

    // --- Types ---

    void ReadType() {
        if (TakeIf("importlib")) {
            while (!TakeIf(";")) {
                if (fToken.empty())
                    Refuse("\";\"");
                Advance();
            }
            return;
        }
        const Attributes attributes = TakeAttributes();
        const bool isClass = fToken == "coclass";
        if (!isClass && fToken != "dispinterface")
            Refuse("\"dispinterface\" or \"coclass\"");
        Advance();
        const std::string name = TakeName();
        if (!isClass && attributes.values.empty() && TakeIf(";"))
            return;  // only says that it will come
        InterfaceType type;
        type.name = name;
        type.help = attributes.Get("helpstring");
        type.guid = GuidOf(attributes);
        type.kind = isClass ? TKIND_COCLASS : TKIND_DISPATCH;
        Expect("{");
        if (isClass)
            ReadClass(type);
        else
            ReadInterface(type);
        TakeIf(";");
        fLibrary.types.push_back(std::move(type));
    }

    void ReadClass(InterfaceType& type) {
        while (!TakeIf("}")) {
            const Attributes attributes = TakeAttributes();
            if (!TakeIf("interface"))
                Expect("dispinterface");
            fUsed.push_back(
                {fLibrary.types.size(), type.implemented.size(), fTokenLine, TakeName()});
            type.implemented.push_back(
                {0, (attributes.Has("default") ? IMPLTYPEFLAG_FDEFAULT : 0) |
                        (attributes.Has("source") ? IMPLTYPEFLAG_FSOURCE : 0) |
                        (attributes.Has("restricted") ? IMPLTYPEFLAG_FRESTRICTED : 0)});
            Expect(";");
        }
    }

    void ReadInterface(InterfaceType& type) {
        fMembers.clear();
        fNames.clear();
        fIDs.clear();
        bool areProperties = false;
        while (!TakeIf("}")) {
            if (fToken == "properties" || fToken == "methods") {
                areProperties = fToken == "properties";
                Advance();
                Expect(":");
                continue;
            }
            AddMember(type, areProperties ? ReadProperty() : ReadMethod());
        }
    }

    // A property that is read and written by methods is one variable.
    void AddMember(InterfaceType& type, InterfaceMember&& member) {
        const bool isVariable = member.IsVariable();
        const auto [place, isNew] =
            fMembers.try_emplace({member.id, isVariable ? 0 : member.kind}, type.members.size());
        const auto [name, isNewId] = fNames.try_emplace(member.id, member.name);
        if (name->second != member.name)
            throw InterfaceMistake(fTokenLine, name->second + " has the same id as " + member.name);
        if (fIDs.try_emplace(member.name, member.id).first->second != member.id)
            throw InterfaceMistake(fTokenLine, "There are two members " + member.name);
        if (isNew) {
            type.members.push_back(std::move(member));
            return;
        }
        InterfaceMember& other = type.members[place->second];
        if (!isVariable || other.kind == member.kind)
            throw InterfaceMistake(fTokenLine, "There are two members " + member.name);
        other.isReadOnly = false;
    }

    DISPID IdOf(const Attributes& attributes) const {
        if (!attributes.Has("id"))
            throw InterfaceMistake(fTokenLine, "A member has no id");
        const std::string text = attributes.Get("id");
        if (text == "DISPID_VALUE")
            return DISPID_VALUE;
        return text == "DISPID_NEWENUM" ? DISPID_NEWENUM : static_cast<DISPID>(Number(text));
    }

    InterfaceMember ReadProperty() {
        const Attributes attributes = TakeAttributes();
        InterfaceMember member;
        member.id = IdOf(attributes);
        member.help = attributes.Get("helpstring");
        member.kind = INVOKE_PROPERTYGET;
        member.isReadOnly = attributes.Has("readonly");
        member.type = TakeType();
        member.name = TakeName();
        Expect(";");
        return member;
    }

    InterfaceMember ReadMethod() {
        const Attributes attributes = TakeAttributes();
        InterfaceMember member;
        member.id = IdOf(attributes);
        member.help = attributes.Get("helpstring");
        member.kind = attributes.Has("propget")      ? INVOKE_PROPERTYGET
                      : attributes.Has("propput")    ? INVOKE_PROPERTYPUT
                      : attributes.Has("propputref") ? INVOKE_PROPERTYPUTREF
                                                     : INVOKE_FUNC;
        member.type = TakeType();
        member.name = TakeName();
        Expect("(");
        if (!TakeIf(")")) {
            do {
                if (fToken == "void" && fText.substr(fPlace).starts_with(')')) {
                    Advance();
                    break;
                }
                member.parameters.push_back(TakeParameter());
            } while (TakeIf(","));
            Expect(")");
        }
        Expect(";");
        if (!member.parameters.empty() && member.parameters.back().flags & PARAMFLAG_FRETVAL) {
            member.type = member.parameters.back().type & ~VT_BYREF;
            member.parameters.pop_back();
        }
        // What a property is set to is no argument of it.
        if (member.kind & (INVOKE_PROPERTYPUT | INVOKE_PROPERTYPUTREF)) {
            if (member.parameters.empty())
                throw InterfaceMistake(fTokenLine, member.name + " is set to nothing");
            member.type = member.parameters.back().type;
            if (member.parameters.size() == 1)
                member.parameters.clear();
        }
        member.isReadOnly = member.kind == INVOKE_PROPERTYGET;
        return member;
    }

    InterfaceParameter TakeParameter() {
        const Attributes attributes = TakeAttributes();
        InterfaceParameter parameter;
        parameter.type = TakeType();
        parameter.name = TakeName();
        parameter.flags = (attributes.Has("in") ? PARAMFLAG_FIN : 0) |
                          (attributes.Has("out") ? PARAMFLAG_FOUT : 0) |
                          (attributes.Has("retval") ? PARAMFLAG_FRETVAL : 0) |
                          (attributes.Has("optional") ? PARAMFLAG_FOPT : 0);
        return parameter;
    }

    VARTYPE TakeType(bool isElement = false) {
        if (!isElement && TakeIf("SAFEARRAY")) {
            Expect("(");
            const VARTYPE element = TakeType(true);
            Expect(")");
            return VT_ARRAY | element;
        }
        const bool isUnsigned = TakeIf("unsigned");
        const std::string name = TakeName();
        const auto found = kTypes.find(name);
        VARTYPE type = found == kTypes.end() ? VARTYPE{VT_DISPATCH} : found->second;
        if (found == kTypes.end())
            fNamed.push_back({0, 0, fTokenLine, name});
        if (isUnsigned)
            type = Unsigned(type);
        // Objects are pointers anyway.
        if (type == VT_DISPATCH || type == VT_UNKNOWN)
            Expect("*");
        return TakeIf("*") ? VARTYPE(VT_BYREF | type) : type;
    }

    // --- Names of types, which may come before the types ---

    struct Use {
        size_t type;
        size_t place;
        int line;
        std::string name;
    };

    size_t Resolve(const Use& use) const {
        const auto& types = fLibrary.types;
        const auto found = std::find_if(types.begin(), types.end(),
                                        [&](const auto& type) { return type.name == use.name; });
        if (found == types.end())
            throw InterfaceMistake(use.line, "There is no type " + use.name);
        return found - types.begin();
    }

    void ResolveNames() {
        for (const Use& use : fUsed)
            fLibrary.types[use.type].implemented[use.place].type = Resolve(use);
        for (const Use& use : fNamed)
            Resolve(use);
    }

    const std::string_view fText;
    size_t fPlace = 0;
    int fLine = 1;
    std::string_view fToken;
    int fTokenLine = 1;
    InterfaceLibrary fLibrary;
    std::vector<Use> fUsed;   // by classes
    std::vector<Use> fNamed;  // as types of members

    // Of the interface that is being read: members by ID and kind, 0 for variables, and names.
    std::map<std::pair<DISPID, DWORD>, size_t> fMembers;
    std::map<DISPID, std::string> fNames;
    std::map<std::string, DISPID> fIDs;
};

}  // namespace

InterfaceLibrary ReadInterfaceText(std::string_view text) {
    return Parser(text).Read();
}

}  // namespace platform
