// The orders as other programs see them: an object that they drive by the names in orders.tlb, and
// that tells them of new orders.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "ole2.h"
#include "oleobject.h"
#include "voleautomation.h"

class VTransaction;

class Shop final : public VOleServerObject,
                   public IDispatch,
                   public IConnectionPointContainer,
                   public IConnectionPoint {
public:
    // Where the orders are. The function is called when a client has added one.
    static void Open(VTransaction& company, std::function<void()> added);

    // Has all clients hear of the orders that are new since the last time.
    static void TellNewOrders();

    static VOleServerObject* Make(const IUnknown*) { return new Shop; }
    Shop();
    ~Shop() override;

    // What all interfaces have in common is the object's own.
    HRESULT QueryInterface(REFIID iid, void** object) override {
        return fAutomation.GetDelegateUnknown()->QueryInterface(iid, object);
    }
    ULONG AddRef() override { return fAutomation.GetDelegateUnknown()->AddRef(); }
    ULONG Release() override { return fAutomation.GetDelegateUnknown()->Release(); }

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 1, S_OK; }
    HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) override;
    HRESULT GetIDsOfNames(REFIID reserved, OLECHAR** names, UINT count, LCID locale,
                          DISPID* ids) override;
    HRESULT Invoke(DISPID member, REFIID reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) override;

    // There is one interface for events, so the object is the place to connect to, as well.
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override;
    HRESULT Advise(IUnknown* listener, DWORD* cookie) override;
    HRESULT Unadvise(DWORD cookie) override;
    HRESULT GetConnectionInterface(IID* iid) override;
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override;
    HRESULT EnumConnectionPoints(IEnumConnectionPoints**) override { return E_NOTIMPL; }
    HRESULT EnumConnections(IEnumConnections**) override { return E_NOTIMPL; }

private:
    class Listener;

    bool AskedFor(VObject*, VQueryInterfaceEventData* data);

    VOleAutomationObject fAutomation{this};
    std::map<DWORD, std::shared_ptr<Listener>> fListeners;
    DWORD fLastCookie = 0;
};
