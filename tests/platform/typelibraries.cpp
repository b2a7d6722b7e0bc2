/*
 * Loads the type library that belongs to this test program and compares what it tells with tables
 * of expected members, names and types. LoadShop fetches the library, TypeAt picks one of its
 * types, and the other helpers copy what they are given and release it at once, so the tests hold
 * few resources themselves. The rows of the tables must match the library in number and order. One
 * test registers the library and removes it again, and the last one writes short descriptions to a
 * file and checks that faulty ones are refused.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "ole2.h"
#include "oleobject.h"

using namespace platform;

namespace {

// Each char becomes one UTF-16 unit without any decoding, so the text is taken to be ASCII.
std::u16string Wide(const std::string& text) {
    return std::u16string(text.begin(), text.end());
}

// Takes over the string and frees it, so the caller must not use it afterwards. The length comes
// from SysStringLen and not from a terminator.
std::string Taken(BSTR text) {
    const std::string copy(text, text + SysStringLen(text));
    SysFreeString(text);
    return copy;
}

// That of this program, which lies beside it.
Held<ITypeLib> LoadShop() {
    // A failure is only noted here and leaves the result empty, so callers check it with
    // ASSERT_TRUE before they use it.
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    Held<ITypeLib> library;
    EXPECT_EQ(LoadTypeLib(Wide(program).c_str(), library.Receive()), S_OK);
    return library;
}

Held<ITypeInfo> TypeAt(const Held<ITypeLib>& library, UINT index) {
    Held<ITypeInfo> type;
    EXPECT_EQ(library->GetTypeInfo(index, type.Receive()), S_OK);
    return type;
}

TYPEATTR AttributesOf(const Held<ITypeInfo>& type) {
    TYPEATTR* attributes;
    EXPECT_EQ(type->GetTypeAttr(&attributes), S_OK);
    // The attributes belong to the type until they are released, so the plain values are copied
    // before that.
    const TYPEATTR copy = *attributes;
    type->ReleaseTypeAttr(attributes);
    return copy;
}

std::string NamesOf(const Held<ITypeInfo>& type, DISPID member) {
    // The member's own name comes first, then those of its parameters, as in "Add customer amount
    // note". There is room for a name and seven parameters. Taken frees each string.
    BSTR names[8];
    UINT count;
    EXPECT_EQ(type->GetNames(member, names, 8, &count), S_OK);
    std::string all;
    for (UINT i = 0; i < count; ++i)
        all += (i ? " " : "") + Taken(names[i]);
    return all;
}

TEST(TypeLibraries, TellTheMembersOfInterfaces) {
    const Held<ITypeLib> library = LoadShop();
    ASSERT_TRUE(library);
    EXPECT_EQ(library->GetTypeInfoCount(), 3);
    const Held<ITypeInfo> orders = TypeAt(library, 0);
    const TYPEATTR attributes = AttributesOf(orders);
    EXPECT_EQ(attributes.typekind, TKIND_DISPATCH);

    // All that has no arguments is a variable.
    const struct {
        DISPID id;
        VARTYPE type;
        bool isReadOnly;
        const char* name;
    } variables[] = {{1, VT_I4, true, "Count"},
                     {0, VT_BSTR, false, "Name"},
                     {4, VT_BOOL, false, "IsOpen"},
                     {5, VT_ARRAY | VT_BSTR, true, "Customers"}};
    ASSERT_EQ(attributes.cVars, std::size(variables));
    // i is the position in the library, which differs from the id: the variable at 1 has the id 0.
    for (UINT i = 0; i < std::size(variables); ++i) {
        VARDESC* variable;
        ASSERT_EQ(orders->GetVarDesc(i, &variable), S_OK);
        EXPECT_EQ(variable->memid, variables[i].id);
        EXPECT_EQ(variable->elemdescVar.tdesc.vt, variables[i].type) << variables[i].name;
        EXPECT_EQ(variable->wVarFlags == VARFLAG_FREADONLY, variables[i].isReadOnly);
        EXPECT_EQ(NamesOf(orders, variable->memid), variables[i].name);
        orders->ReleaseVarDesc(variable);
    }

    const struct {
        DISPID id;
        DWORD kind;
        VARTYPE type;
        std::vector<VARTYPE> parameters;
        const char* names;
    } functions[] = {{2,
                      INVOKE_FUNC,
                      VT_I4,
                      {VT_BSTR, VT_BYREF | VT_R8, VT_VARIANT},
                      "Add customer amount note"},
                     {3, INVOKE_PROPERTYGET, VT_DISPATCH, {VT_UI2}, "Item number"},
                     {6, INVOKE_FUNC, VT_DATE, {VT_I4}, "Find number"},
                     {DISPID_NEWENUM, INVOKE_FUNC, VT_UNKNOWN, {}, "All"}};
    ASSERT_EQ(attributes.cFuncs, std::size(functions));
    for (UINT i = 0; i < std::size(functions); ++i) {
        FUNCDESC* function;
        ASSERT_EQ(orders->GetFuncDesc(i, &function), S_OK);
        EXPECT_EQ(function->memid, functions[i].id);
        EXPECT_EQ(function->invkind, functions[i].kind);
        EXPECT_EQ(function->elemdescFunc.tdesc.vt, functions[i].type) << functions[i].names;
        std::vector<VARTYPE> parameters;
        for (int j = 0; j < function->cParams; ++j)
            parameters.push_back(function->lprgelemdescParam[j].tdesc.vt);
        EXPECT_EQ(parameters, functions[i].parameters);
        // Only the first function, Add, has an optional parameter, so the comparison gives 1 for
        // it and 0 for the others.
        EXPECT_EQ(function->cParamsOpt, i == 0);
        EXPECT_EQ(NamesOf(orders, function->memid), functions[i].names);
        orders->ReleaseFuncDesc(function);
    }
    FUNCDESC* none;
    // The four functions have the indices 0 to 3, so 4 is the first one beyond the end.
    EXPECT_EQ(orders->GetFuncDesc(4, &none), TYPE_E_ELEMENTNOTFOUND);

    OLECHAR add[] = u"add", amount[] = u"Amount", price[] = u"price";
    OLECHAR* names[] = {add, amount, price};
    DISPID ids[3];
    // The first name is the member, the others are its parameters, counted from 0. "add" is found
    // despite its case and gives 2, and "Amount" gives 1, as customer is 0.
    EXPECT_EQ(DispGetIDsOfNames(orders.Get(), names, 2, ids), S_OK);
    EXPECT_EQ(ids[0], 2);
    EXPECT_EQ(ids[1], 1);
    EXPECT_EQ(DispGetIDsOfNames(orders.Get(), names, 3, ids), DISP_E_UNKNOWNNAME);
    // One unknown name makes the whole call fail, and its own place in ids is marked.
    EXPECT_EQ(ids[2], DISPID_UNKNOWN);
    BSTR help;
    EXPECT_EQ(orders->GetDocumentation(1, nullptr, &help, nullptr, nullptr), S_OK);
    EXPECT_EQ(Taken(help), "How many there are");
}

TEST(TypeLibraries, TellTheInterfacesOfClasses) {
    const Held<ITypeLib> library = LoadShop();
    ASSERT_TRUE(library);
    const Held<ITypeInfo> application = TypeAt(library, 2);
    const TYPEATTR attributes = AttributesOf(application);
    EXPECT_EQ(attributes.typekind, TKIND_COCLASS);
    ASSERT_EQ(attributes.cImplTypes, 2);
    HREFTYPE reference;
    INT flags;
    Held<ITypeInfo> events;
    EXPECT_EQ(application->GetImplTypeFlags(1, &flags), S_OK);
    EXPECT_EQ(flags, IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE);
    // A class names its interfaces by reference. The type itself is then fetched with
    // GetRefTypeInfo, here that of the events at position 1.
    EXPECT_EQ(application->GetRefTypeOfImplType(1, &reference), S_OK);
    ASSERT_EQ(application->GetRefTypeInfo(reference, events.Receive()), S_OK);
    EXPECT_EQ(NamesOf(events, 1), "Added number");
    UINT index;
    Held<ITypeLib> containing;
    EXPECT_EQ(events->GetContainingTypeLib(containing.Receive(), &index), S_OK);
    // The way back leads to the same library object, and to the index at which the type can be
    // fetched from it.
    EXPECT_EQ(containing, library);
    EXPECT_EQ(index, 1);
}

TEST(TypeLibraries, AreRegisteredByVersion) {
    const Held<ITypeLib> library = LoadShop();
    ASSERT_TRUE(library);
    TLIBATTR* attributes;
    ASSERT_EQ(library->GetLibAttr(&attributes), S_OK);
    // Copied before the attributes are released, since the tests below need it longer.
    const GUID guid = attributes->guid;
    library->ReleaseTLibAttr(attributes);
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    Held<ITypeLib> found;
    EXPECT_EQ(LoadRegTypeLib(guid, 2, 0, 0, found.Receive()), TYPE_E_LIBNOTREGISTERED);
    EXPECT_EQ(RegisterTypeLib(library.Get(), Wide(program).c_str(), nullptr), S_OK);
    // The registered version is 2.10. A request for 2.9 is met by it because the major version is
    // equal and the minor one is high enough, while 2.11 asks for too much. The parts count as
    // numbers: as texts, "10" would stand before "9".
    EXPECT_EQ(LoadRegTypeLib(guid, 2, 9, 0, found.Receive()), S_OK);
    EXPECT_EQ(LoadRegTypeLib(guid, 2, 11, 0, found.Receive()), TYPE_E_LIBNOTREGISTERED);
    EXPECT_EQ(LoadRegTypeLib(guid, 1, 0, 0, found.Receive()), TYPE_E_LIBNOTREGISTERED);
    // Removing the entry also lets the next run begin without it, as the first check above
    // expects.
    EXPECT_EQ(UnRegisterTypeLib(guid, 2, 10, 0, SYS_WIN32), S_OK);
    EXPECT_EQ(LoadRegTypeLib(guid, 2, 10, 0, found.Receive()), TYPE_E_LIBNOTREGISTERED);
    EXPECT_EQ(UnRegisterTypeLib(guid, 2, 10, 0, SYS_WIN32), TYPE_E_REGISTRYACCESS);
}

TEST(TypeLibraries, AreRefusedWhenTheyMakeNoSense) {
    const std::string file = std::string(getenv("HOME")) + "/wrong.tlb";
    Held<ITypeLib> library;
    EXPECT_EQ(LoadTypeLib(Wide(file).c_str(), library.Receive()), TYPE_E_CANTLOADLIBRARY);

    const std::string id = "[uuid(5A0B6C10-1111-4222-8333-010203040506)] ";
    const auto inInterface = [&](const std::string& members) {
        return id + "library L { " + id + "dispinterface I { " + members + " } }";
    };
    const auto load = [&](const std::string& text) {
        // The stream is a temporary that closes at the end of this statement, so the whole text is
        // in the file before it is loaded. Each call replaces the text of the last one.
        std::ofstream(file, std::ios::binary) << text;
        return LoadTypeLib(Wide(file).c_str(), library.Receive());
    };
    // A correct description comes first. It shows that the frame made by inInterface is accepted,
    // so the refusals below are due to the members.
    EXPECT_EQ(load(inInterface("methods: [id(1)] void A(); [id(2)] void B(IFontDisp* font);")),
              S_OK);
    // Each text breaks one rule, such as a missing or repeated id, a repeated name, an unknown
    // type, or an end that comes too early or too late. A file that is there but can't be
    // understood gives TYPE_E_INVDATAREAD, unlike one that can't be loaded at all.
    for (const std::string& text :
         {std::string(), std::string("library L { }"), id + "library L {", id + "library L { /*",
          id + "library L { } more", inInterface("methods: void A();"),
          inInterface("methods: [id(1)] void A(); [id(1)] void B();"),
          inInterface("methods: [id(1)] void A(); [id(1)] void A();"),
          inInterface("methods: [id(1)] void A(); [id(2)] void A();"),
          inInterface("methods: [id(1)] Unknown* A();"), inInterface("methods: [id(x)] void A();"),
          inInterface("methods: [id(1)] void A(SAFEARRAY(SAFEARRAY(long)) a);"),
          inInterface("properties: [id(1), helpstring(\"no end)] long A;"),
          inInterface("methods: [id(1"), inInterface("methods: [id(1), propput] void A();"),
          id + "library L { " + id + "coclass C { dispinterface None; } }"})
        EXPECT_EQ(load(text), TYPE_E_INVDATAREAD) << text;
}

}  // namespace
