// How the standard objects answer to calls by name and number.
#pragma once

#include <span>

#include "ole/automation/variants.h"

namespace platform {

struct StandardMember {
    const char* name;
    DISPID id;
};

// Finds a member's number, in any letter case; arguments have no names.
HRESULT FindStandardMember(std::span<const StandardMember> members, OLECHAR** names, UINT count,
                           DISPID* ids);

// `Disp` is an interface without methods of its own, such as IFontDisp. The object tells no type.
template <class Disp>
class StandardDispatch : public Disp {
public:
    HRESULT GetTypeInfoCount(UINT* count) override {
        *count = 0;
        return S_OK;
    }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        *info = nullptr;
        return E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID, DISPID* ids) override {
        return FindStandardMember(GetMembers(), names, count, ids);
    }
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO*, UINT*) override {
        if (flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF))
            return arguments->cArgs == 1 ? Put(member, arguments->rgvarg[0]) : DISP_E_BADPARAMCOUNT;
        if (arguments->cArgs)
            return CallMethod(member, *arguments);
        Variant value;
        const HRESULT got = Get(member, value);
        if (SUCCEEDED(got) && result)
            value.MoveTo(*result);
        return got;
    }

protected:
    virtual std::span<const StandardMember> GetMembers() const = 0;
    virtual HRESULT Get(DISPID member, VARIANT& value) = 0;
    virtual HRESULT Put(DISPID member, const VARIANT& value) = 0;
    virtual HRESULT CallMethod(DISPID, const DISPPARAMS&) { return DISP_E_MEMBERNOTFOUND; }
};

}  // namespace platform
