// The text that a type library is. `vantrel-rc` checks it with the same functions.
//
//     [uuid(6C2D...), version(1.0), helpstring("Orders of a small trader")]
//     library Orders {
//         [uuid(6C2E...)] dispinterface IOrders {
//         properties:
//             [id(1), readonly] long Count;
//         methods:
//             [id(2)] long Add([in] BSTR customer, [in, optional] VARIANT amount);
//         };
//         [uuid(6C2F...)] coclass Application {
//             [default] dispinterface IOrders;
//             [default, source] dispinterface IOrdersEvents;
//         };
//     };
//
// Comments are those of C++. Attributes that aren't known here say nothing.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "oleauto.h"

namespace platform {

struct InterfaceParameter {
    std::string name;
    VARTYPE type = VT_VARIANT;
    WORD flags = PARAMFLAG_FIN;
};

struct InterfaceMember {
    // Properties without arguments are variables.
    bool IsVariable() const { return kind != INVOKE_FUNC && parameters.empty(); }

    std::string name;
    std::string help;
    DISPID id = DISPID_UNKNOWN;
    DWORD kind = INVOKE_FUNC;
    bool isReadOnly = false;
    VARTYPE type = VT_VOID;  // of the property or the result
    std::vector<InterfaceParameter> parameters;
};

struct InterfaceType {
    struct Implemented {
        size_t type;  // in the library
        INT flags;
    };

    std::string name;
    std::string help;
    GUID guid = GUID_NULL;
    TYPEKIND kind = TKIND_DISPATCH;
    std::vector<InterfaceMember> members;  // of interfaces
    std::vector<Implemented> implemented;  // by classes
};

struct InterfaceLibrary {
    std::string name;
    std::string help;
    GUID guid = GUID_NULL;
    LCID locale = 0;
    WORD majorVersion = 0;
    WORD minorVersion = 0;
    std::vector<InterfaceType> types;
};

class InterfaceMistake : public std::runtime_error {
public:
    InterfaceMistake(int line, const std::string& text) : runtime_error(text), line(line) {}
    const int line;
};

// Throws an InterfaceMistake for what can't be understood. All texts are in UTF-8.
InterfaceLibrary ReadInterfaceText(std::string_view text);

}  // namespace platform
