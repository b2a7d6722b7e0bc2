// An object that a program and a shared object of the tests offer. It knows where it runs.
#pragma once

#include "ole2.h"
#include "oleobject.h"
#include "voleautomation.h"
#include "windows.h"

constexpr VGUID kShopLibrary{0x5A0B6C30, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
constexpr VGUID kShopMembers{0x5A0B6C31, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

// The module's own.
VApplication& GetShopApplication();
extern const VGUID kShopClass;

class Shop final : public VOleServerObject, public IDispatch {
public:
    static VOleServerObject* Make(const IUnknown*) { return new Shop; }

    Shop() : fAutomation(this) {
        fAutomation.SetDispatchInterface(this);
        fAutomation.SetIsIDispatch(true);
        fAutomation.SetIID(kShopMembers);
    }
    VGUID OleClassID() override { return kShopClass; }

    HRESULT QueryInterface(REFIID iid, void** object) override {
        return fAutomation.GetDelegateUnknown()->QueryInterface(iid, object);
    }
    ULONG AddRef() override { return fAutomation.GetDelegateUnknown()->AddRef(); }
    ULONG Release() override { return fAutomation.GetDelegateUnknown()->Release(); }

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 1, S_OK; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        platform::Held<ITypeLib> library;
        const VString file = GetShopApplication().GetLocalModule().GetName();
        const HRESULT result = LoadTypeLib(file.GetUnicodeText(), library.Receive());
        return FAILED(result) ? result : library->GetTypeInfoOfGuid(kShopMembers, info);
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID locale, DISPID* ids) override {
        platform::Held<ITypeInfo> info;
        const HRESULT result = GetTypeInfo(0, locale, info.Receive());
        return FAILED(result) ? result : DispGetIDsOfNames(info.Get(), names, count, ids);
    }
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
                   UINT*) override {
        if (member != 1 || !result)
            return DISP_E_MEMBERNOTFOUND;
        result->vt = VT_I4;
        result->lVal = GetCurrentProcessId();
        return S_OK;
    }

private:
    VOleAutomationObject fAutomation;
};
