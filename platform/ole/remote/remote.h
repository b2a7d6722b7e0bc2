// Objects of other programs: the stand-ins that are called here, and the calls that come for
// objects of this program.
#pragma once

#include "ole/remote/link.h"
#include "oleauto.h"
#include "olectl.h"

namespace platform {

// An object under all interfaces that travel, as far as it has them.
struct LocalInterfaces {
    explicit LocalInterfaces(IUnknown* identity);
    ~LocalInterfaces();

    // A bit for each interface.
    BYTE GetMask() const;

    Held<IUnknown> identity;
    Held<IClassFactory> factory;
    Held<IDispatch> dispatch;
    Held<IEnumVARIANT> enumerator;
    Held<IConnectionPointContainer> container;
    Held<IConnectionPoint> point;
    Held<IProvideClassInfo> classInfo;
    int locks = 0;  // of the factory: one for having it, and those that were asked for
};

// Calls a method that another program asked for, on the object's own thread.
HRESULT CallLocal(LocalInterfaces& object, const Message& message, Parcel& answer);

// The factory that this program has registered for a class; its thread answers.
constexpr WORD kGetClass = 0;

// The stand-in for an object of another program, whatever it is asked for.
class RemoteObject final : public IDispatch,
                           public IClassFactory,
                           public IEnumVARIANT,
                           public IConnectionPointContainer,
                           public IConnectionPoint,
                           public IProvideClassInfo {
public:
    RemoteObject(Ref<Link> link, DWORD number, BYTE interfaces);

    // The interface of events, to which their receiver must answer.
    void SetEventInterface(REFIID iid);
    IUnknown* GetIdentity() { return static_cast<IDispatch*>(this); }

    HRESULT QueryInterface(REFIID iid, void** object) override;
    ULONG AddRef() override;
    ULONG Release() override;

    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) override;
    HRESULT LockServer(BOOL lock) override;

    HRESULT GetTypeInfoCount(UINT* count) override;
    HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) override;
    HRESULT GetIDsOfNames(REFIID reserved, OLECHAR** names, UINT count, LCID locale,
                          DISPID* ids) override;
    HRESULT Invoke(DISPID member, REFIID reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) override;

    HRESULT Next(ULONG count, VARIANT* elements, ULONG* fetched) override;
    HRESULT Skip(ULONG count) override;
    HRESULT Reset() override;
    HRESULT Clone(IEnumVARIANT** clone) override;

    HRESULT EnumConnectionPoints(IEnumConnectionPoints** enumerator) override;
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override;

    HRESULT GetConnectionInterface(IID* iid) override;
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override;
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override;
    HRESULT Unadvise(DWORD cookie) override;
    HRESULT EnumConnections(IEnumConnections** enumerator) override;

    HRESULT GetClassInfo(ITypeInfo** info) override;

    const Ref<Link> link;
    const DWORD number;

    // The link's lock guards the first, and the last step of the other.
    DWORD received = 0;
    std::atomic<ULONG> references{0};

private:
    HRESULT Call(WORD method, const Parcel& parcel, Message& answer) {
        return link->Call(number, method, parcel, answer);
    }
    // Gives the caller the object that the answer holds, under one of its interfaces.
    template <class I>
    HRESULT CallForObject(WORD method, const Parcel& parcel, I** object);

    const BYTE fInterfaces;
    IID fEventInterface = IID_NULL;
};

}  // namespace platform
