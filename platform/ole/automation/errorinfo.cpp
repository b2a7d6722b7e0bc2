#include <string>

#include "ole/remote/apartment.h"

using namespace platform;

namespace {

class ErrorInfo final : public Implements<ICreateErrorInfo, IErrorInfo> {
public:
    HRESULT SetGUID(REFGUID guid) override {
        fGuid = guid;
        return S_OK;
    }
    HRESULT SetSource(OLECHAR* source) override { return Set(fSource, source); }
    HRESULT SetDescription(OLECHAR* description) override { return Set(fDescription, description); }
    HRESULT SetHelpFile(OLECHAR* file) override { return Set(fHelpFile, file); }
    HRESULT SetHelpContext(DWORD context) override {
        fHelpContext = context;
        return S_OK;
    }

    HRESULT GetGUID(GUID* guid) override {
        *guid = fGuid;
        return S_OK;
    }
    HRESULT GetSource(BSTR* source) override { return Get(fSource, source); }
    HRESULT GetDescription(BSTR* description) override { return Get(fDescription, description); }
    HRESULT GetHelpFile(BSTR* file) override { return Get(fHelpFile, file); }
    HRESULT GetHelpContext(DWORD* context) override {
        *context = fHelpContext;
        return S_OK;
    }

private:
    static HRESULT Set(std::u16string& to, const OLECHAR* text) {
        to = text ? text : u"";
        return S_OK;
    }
    static HRESULT Get(const std::u16string& text, BSTR* copy) {
        *copy = SysAllocStringLen(text.data(), text.size());
        return *copy ? S_OK : E_OUTOFMEMORY;
    }

    GUID fGuid = GUID_NULL;
    std::u16string fSource;
    std::u16string fDescription;
    std::u16string fHelpFile;
    DWORD fHelpContext = 0;
};

}  // namespace

HRESULT CreateErrorInfo(ICreateErrorInfo** info) {
    *info = Held<ICreateErrorInfo>(new ErrorInfo).Detach();
    return S_OK;
}

HRESULT SetErrorInfo(ULONG, IErrorInfo* info) {
    CurrentApartment().error = info;
    return S_OK;
}

HRESULT GetErrorInfo(ULONG, IErrorInfo** info) {
    *info = CurrentApartment().error.Detach();
    return *info ? S_OK : S_FALSE;
}
