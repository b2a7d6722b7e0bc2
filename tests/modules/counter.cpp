// A shared object that offers a class: objects whose value counts how often it was asked for.
#include "ole2.h"
#include "oleobject.h"
#include "windows.h"

using namespace platform;

namespace {

constexpr char kKey[] = "CLSID\\{5A0B6C20-1111-4222-8333-010203040506}\\InprocServer32";

int objects = 0;
HINSTANCE module;

class Counter final : public Implements<IDispatch> {
public:
    Counter() { ++objects; }

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, S_OK; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        return *info = nullptr, E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR**, UINT, LCID, DISPID*) override {
        return DISP_E_UNKNOWNNAME;
    }
    HRESULT Invoke(DISPID, REFIID, LCID, WORD, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
                   UINT*) override {
        result->vt = VT_I4;
        result->lVal = ++fCount;
        return S_OK;
    }

private:
    ~Counter() override { --objects; }

    LONG fCount = 0;
};

class Factory final : public Implements<IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) override {
        return outer ? CLASS_E_NOAGGREGATION
                     : Held<IDispatch>(new Counter)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL) override { return S_OK; }
};

}  // namespace

BOOL DllMain(HINSTANCE instance, DWORD, void*) {
    module = instance;
    return TRUE;
}

extern "C" {

HRESULT DllGetClassObject(REFCLSID, REFIID iid, void** object) {
    return Held<IClassFactory>(new Factory)->QueryInterface(iid, object);
}

HRESULT DllCanUnloadNow() {
    return objects ? S_FALSE : S_OK;
}

HRESULT DllRegisterServer() {
    char path[4096];
    const DWORD length = GetModuleFileName(module, path, sizeof path);
    HKEY key;
    if (RegCreateKey(HKEY_CLASSES_ROOT, kKey, &key) != ERROR_SUCCESS)
        return E_FAIL;
    const LONG error = RegSetValueEx(key, nullptr, 0, REG_SZ, path, length + 1);
    RegCloseKey(key);
    return error ? E_FAIL : S_OK;
}

HRESULT DllUnregisterServer() {
    return RegDeleteKey(HKEY_CLASSES_ROOT, kKey) == ERROR_SUCCESS ? S_OK : E_FAIL;
}
}
