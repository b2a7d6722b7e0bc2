#include "ole/remote/remote.h"

#include <vector>

#include "ole/automation/typelibraries.h"
#include "ole/remote/parcel.h"

namespace platform {

namespace {

enum Interface : BYTE {
    kFactory = 1,
    kDispatch = 2,
    kEnumerator = 4,
    kContainer = 8,
    kPoint = 16,
    kClassInfo = 32,
};

enum Method : WORD {
    kCreateInstance = kGetClass + 1,
    kLockServer,
    kGetTypeInfoCount,
    kGetTypeInfo,
    kGetIDsOfNames,
    kInvoke,
    kNext,
    kSkip,
    kReset,
    kClone,
    kFindConnectionPoint,
    kGetConnectionInterface,
    kGetConnectionPointContainer,
    kAdvise,
    kUnadvise,
    kGetClassInfo,
};

}  // namespace

// --- Objects of this program ---

LocalInterfaces::LocalInterfaces(IUnknown* any)
    : identity(any), factory(Held<IClassFactory>::From(any)), dispatch(Held<IDispatch>::From(any)),
      enumerator(Held<IEnumVARIANT>::From(any)),
      container(Held<IConnectionPointContainer>::From(any)),
      point(Held<IConnectionPoint>::From(any)), classInfo(Held<IProvideClassInfo>::From(any)) {
    // Otherwise a server could end between finding it and the first object, or never, if none is
    // made.
    if (factory && SUCCEEDED(factory->LockServer(TRUE)))
        ++locks;
}

LocalInterfaces::~LocalInterfaces() {
    // Also those that the other program left behind when it ended.
    for (; locks; --locks)
        factory->LockServer(FALSE);
}

BYTE LocalInterfaces::GetMask() const {
    return (factory ? kFactory : 0) | (dispatch ? kDispatch : 0) | (enumerator ? kEnumerator : 0) |
           (container ? kContainer : 0) | (point ? kPoint : 0) | (classInfo ? kClassInfo : 0);
}

// --- Stand-ins ---

RemoteObject::RemoteObject(Ref<Link> link, DWORD number, BYTE interfaces)
    : link(std::move(link)), number(number), fInterfaces(interfaces) {}

HRESULT RemoteObject::QueryInterface(REFIID iid, void** object) {
    if (!object)
        return E_POINTER;
    const auto has = [&](BYTE interface, REFIID id) {
        return fInterfaces & interface && iid == id;
    };
    *object = nullptr;
    if (iid == IID_IUnknown || has(kDispatch, IID_IDispatch) ||
        (iid == fEventInterface && has(kDispatch, iid)))
        *object = static_cast<IDispatch*>(this);
    else if (has(kFactory, IID_IClassFactory))
        *object = static_cast<IClassFactory*>(this);
    else if (has(kEnumerator, IID_IEnumVARIANT))
        *object = static_cast<IEnumVARIANT*>(this);
    else if (has(kContainer, IID_IConnectionPointContainer))
        *object = static_cast<IConnectionPointContainer*>(this);
    else if (has(kPoint, IID_IConnectionPoint))
        *object = static_cast<IConnectionPoint*>(this);
    else if (has(kClassInfo, IID_IProvideClassInfo))
        *object = static_cast<IProvideClassInfo*>(this);
    else
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

ULONG RemoteObject::AddRef() {
    return ++references;
}

ULONG RemoteObject::Release() {
    ULONG count = references;
    while (count > 1)
        if (references.compare_exchange_weak(count, count - 1))
            return count - 1;
    return link->ReleaseLast(*this);
}

void RemoteObject::SetEventInterface(REFIID iid) {
    fEventInterface = iid;
}

template <class I>
HRESULT RemoteObject::CallForObject(WORD method, const Parcel& parcel, I** object) {
    *object = nullptr;
    Message answer;
    const HRESULT result = Call(method, parcel, answer);
    if (FAILED(result))
        return result;
    *object = Held<I>::From(Unpacker(answer).TakeObject().Get()).Detach();
    return *object ? S_OK : E_NOINTERFACE;
}

// --- IClassFactory ---

HRESULT RemoteObject::CreateInstance(IUnknown* outer, REFIID iid, void** object) {
    *object = nullptr;
    if (outer)
        return CLASS_E_NOAGGREGATION;
    Parcel parcel(*link);
    Message answer;
    const HRESULT result = Call(kCreateInstance, parcel, answer);
    if (FAILED(result))
        return result;
    const Held<IUnknown> made = Unpacker(answer).TakeObject();
    return made ? made->QueryInterface(iid, object) : E_FAIL;
}

static HRESULT ServeCreateInstance(LocalInterfaces& object, Parcel& answer) {
    Held<IUnknown> made;
    const HRESULT result = object.factory->CreateInstance(nullptr, IID_IUnknown, made.ReceiveAny());
    if (SUCCEEDED(result))
        PutObject(answer, made.Get());
    return result;
}

HRESULT RemoteObject::LockServer(BOOL lock) {
    Parcel parcel(*link);
    Put(parcel, lock);
    Message answer;
    return Call(kLockServer, parcel, answer);
}

static HRESULT ServeLockServer(LocalInterfaces& object, Unpacker& arguments) {
    const BOOL lock = arguments.Take<BOOL>();
    if (!lock && object.locks <= 1)
        return S_OK;
    const HRESULT result = object.factory->LockServer(lock);
    if (SUCCEEDED(result))
        object.locks += lock ? 1 : -1;
    return result;
}

// --- IDispatch ---

HRESULT RemoteObject::GetTypeInfoCount(UINT* count) {
    *count = 0;
    Message answer;
    const HRESULT result = Call(kGetTypeInfoCount, Parcel(*link), answer);
    if (SUCCEEDED(result))
        *count = Unpacker(answer).Take<UINT>();
    return result;
}

static HRESULT ServeGetTypeInfoCount(LocalInterfaces& object, Parcel& answer) {
    UINT count = 0;
    const HRESULT result = object.dispatch->GetTypeInfoCount(&count);
    Put(answer, count);
    return result;
}

// Types don't travel, but where they are read.
static HRESULT PutType(Parcel& answer, ITypeInfo* info) {
    const std::optional<TypePlace> place = FindPlace(info);
    if (!place)
        return TYPE_E_CANTLOADLIBRARY;
    Put(answer, place->guid);
    answer.body += place->file;
    return S_OK;
}

static HRESULT TakeType(const Message& answer, ITypeInfo** info) {
    TypePlace place;
    place.guid = Unpacker(answer).Take<GUID>();
    place.file = answer.body.substr(std::min(sizeof place.guid, answer.body.size()));
    *info = ReadType(place).Detach();
    return *info ? S_OK : TYPE_E_CANTLOADLIBRARY;
}

HRESULT RemoteObject::GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) {
    *info = nullptr;
    Parcel parcel(*link);
    Put(parcel, index);
    Put(parcel, locale);
    Message answer;
    const HRESULT result = Call(kGetTypeInfo, parcel, answer);
    return FAILED(result) ? result : TakeType(answer, info);
}

static HRESULT ServeGetTypeInfo(LocalInterfaces& object, Unpacker& arguments, Parcel& answer) {
    const auto index = arguments.Take<UINT>();
    const auto locale = arguments.Take<LCID>();
    Held<ITypeInfo> info;
    const HRESULT result = object.dispatch->GetTypeInfo(index, locale, info.Receive());
    return FAILED(result) ? result : PutType(answer, info.Get());
}

HRESULT RemoteObject::GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID locale, DISPID* ids) {
    Parcel parcel(*link);
    Put(parcel, locale);
    Put(parcel, count);
    for (UINT i = 0; i < count; ++i) {
        const BSTR name = SysAllocString(names[i]);
        PutText(parcel, name);
        SysFreeString(name);
    }
    Message answer;
    const HRESULT result = Call(kGetIDsOfNames, parcel, answer);
    Unpacker unpacker(answer);
    for (UINT i = 0; i < count; ++i) {
        const auto id = unpacker.Take<DISPID>();
        ids[i] = unpacker.HasFailed() ? DISPID_UNKNOWN : id;
    }
    return result;
}

static HRESULT ServeGetIDsOfNames(LocalInterfaces& object, Unpacker& arguments, Parcel& answer) {
    const auto locale = arguments.Take<LCID>();
    const auto count = arguments.Take<UINT>();
    std::vector<BSTR> names;
    while (names.size() < count && !arguments.HasFailed())
        names.push_back(arguments.TakeText());
    std::vector<DISPID> ids(names.size(), DISPID_UNKNOWN);
    const bool areNames = !arguments.HasFailed() && std::ranges::count(names, nullptr) == 0;
    const HRESULT result = areNames ? object.dispatch->GetIDsOfNames(
                                          IID_NULL, names.data(), names.size(), locale, ids.data())
                                    : E_INVALIDARG;
    for (const DISPID id : ids)
        Put(answer, id);
    for (const BSTR name : names)
        SysFreeString(name);
    return result;
}

// Most objects don't tell which one was wrong, and the caller's variable stays as it is.
static constexpr UINT kNoArgument = UINT32_MAX;

HRESULT RemoteObject::Invoke(DISPID member, REFIID, LCID locale, WORD flags, DISPPARAMS* arguments,
                             VARIANT* value, EXCEPINFO* exception, UINT* wrongArgument) {
    Parcel parcel(*link);
    Put(parcel, member);
    Put(parcel, locale);
    Put(parcel, flags);
    Put(parcel, value != nullptr);
    Put(parcel, arguments->cArgs);
    Put(parcel, arguments->cNamedArgs);
    for (UINT i = 0; i < arguments->cArgs; ++i) {
        const HRESULT result = PutValue(parcel, arguments->rgvarg[i]);
        if (FAILED(result)) {
            if (wrongArgument)
                *wrongArgument = i;
            return result;
        }
    }
    for (UINT i = 0; i < arguments->cNamedArgs; ++i)
        Put(parcel, arguments->rgdispidNamedArgs[i]);

    Message answer;
    const HRESULT result = Call(kInvoke, parcel, answer);
    if (answer.body.empty())
        return result;
    Unpacker unpacker(answer);
    if (value)
        unpacker.TakeValue(*value);
    const auto wrong = unpacker.Take<UINT>();
    if (wrongArgument && wrong != kNoArgument)
        *wrongArgument = wrong;
    if (result == DISP_E_EXCEPTION) {
        EXCEPINFO info = {};
        info.wCode = unpacker.Take<WORD>();
        info.scode = unpacker.Take<SCODE>();
        info.dwHelpContext = unpacker.Take<DWORD>();
        BSTR* texts[] = {&info.bstrSource, &info.bstrDescription, &info.bstrHelpFile};
        for (BSTR* text : texts)
            *text = unpacker.TakeText();
        if (exception)
            *exception = info;
        else
            for (BSTR* text : texts)
                SysFreeString(*text);
    }
    for (UINT i = 0; i < arguments->cArgs; ++i)
        if (arguments->rgvarg[i].vt & VT_BYREF && !unpacker.HasFailed())
            TakeReferenced(unpacker, arguments->rgvarg[i]);
    return result;
}

static void PutException(Parcel& answer, EXCEPINFO& info) {
    if (info.pfnDeferredFillIn)
        info.pfnDeferredFillIn(&info);
    Put(answer, info.wCode);
    Put(answer, info.scode);
    Put(answer, info.dwHelpContext);
    for (const BSTR text : {info.bstrSource, info.bstrDescription, info.bstrHelpFile}) {
        PutText(answer, text);
        SysFreeString(text);
    }
}

static HRESULT ServeInvoke(LocalInterfaces& object, Unpacker& arguments, Parcel& answer) {
    const auto member = arguments.Take<DISPID>();
    const auto locale = arguments.Take<LCID>();
    const auto flags = arguments.Take<WORD>();
    const bool wantsValue = arguments.Take<BYTE>();
    const auto count = arguments.Take<UINT>();
    const auto namedCount = arguments.Take<UINT>();
    std::deque<Variant> values;
    std::vector<VARIANT> list;
    while (list.size() < count && !arguments.HasFailed()) {
        arguments.TakeValue(values.emplace_back());
        list.push_back(values.back());
    }
    std::vector<DISPID> named;
    while (named.size() < namedCount && !arguments.HasFailed())
        named.push_back(arguments.Take<DISPID>());
    if (arguments.HasFailed())
        return E_UNEXPECTED;

    DISPPARAMS parameters = {list.data(), named.data(), count, namedCount};
    Variant value;
    EXCEPINFO exception = {};
    UINT wrongArgument = kNoArgument;
    HRESULT result =
        object.dispatch->Invoke(member, IID_NULL, locale, flags, &parameters,
                                wantsValue ? &value : nullptr, &exception, &wrongArgument);
    if (wantsValue && FAILED(PutValue(answer, value))) {
        answer.body.clear();
        Put(answer, VARTYPE{VT_EMPTY});
        result = FAILED(result) ? result : DISP_E_BADVARTYPE;
    }
    Put(answer, wrongArgument);
    if (result == DISP_E_EXCEPTION)
        PutException(answer, exception);
    for (const VARIANT& each : list)
        if (each.vt & VT_BYREF)
            PutReferenced(answer, each);
    return result;
}

// --- IEnumVARIANT ---

HRESULT RemoteObject::Next(ULONG count, VARIANT* elements, ULONG* fetched) {
    if (fetched)
        *fetched = 0;
    Parcel parcel(*link);
    Put(parcel, count);
    Message answer;
    const HRESULT result = Call(kNext, parcel, answer);
    Unpacker unpacker(answer);
    const ULONG got = std::min(unpacker.Take<ULONG>(), count);
    for (ULONG i = 0; i < got; ++i)
        unpacker.TakeValue(elements[i]);
    if (fetched)
        *fetched = got;
    return result;
}

static HRESULT ServeNext(LocalInterfaces& object, Unpacker& arguments, Parcel& answer) {
    // One after the other, so that no number asked for takes memory in advance.
    const auto count = arguments.Take<ULONG>();
    std::deque<Variant> elements;
    HRESULT result = S_OK;
    while (elements.size() < count && result == S_OK) {
        ULONG fetched = 0;
        result = object.enumerator->Next(1, &elements.emplace_back(), &fetched);
        if (!fetched)
            elements.pop_back();
    }
    Put(answer, static_cast<ULONG>(elements.size()));
    for (const Variant& element : elements)
        if (const HRESULT failure = PutValue(answer, element); FAILED(failure))
            return failure;
    return result;
}

HRESULT RemoteObject::Skip(ULONG count) {
    Parcel parcel(*link);
    Put(parcel, count);
    Message answer;
    return Call(kSkip, parcel, answer);
}

HRESULT RemoteObject::Reset() {
    Message answer;
    return Call(kReset, Parcel(*link), answer);
}

HRESULT RemoteObject::Clone(IEnumVARIANT** clone) {
    return CallForObject(kClone, Parcel(*link), clone);
}

static HRESULT ServeClone(LocalInterfaces& object, Parcel& answer) {
    Held<IEnumVARIANT> clone;
    const HRESULT result = object.enumerator->Clone(clone.Receive());
    PutObject(answer, clone.Get());
    return result;
}

// --- IConnectionPointContainer and IConnectionPoint ---

// Lists of connections are for their own program.
HRESULT RemoteObject::EnumConnectionPoints(IEnumConnectionPoints** enumerator) {
    *enumerator = nullptr;
    return E_NOTIMPL;
}

HRESULT RemoteObject::EnumConnections(IEnumConnections** enumerator) {
    *enumerator = nullptr;
    return E_NOTIMPL;
}

HRESULT RemoteObject::FindConnectionPoint(REFIID iid, IConnectionPoint** point) {
    Parcel parcel(*link);
    Put(parcel, iid);
    return CallForObject(kFindConnectionPoint, parcel, point);
}

static HRESULT ServeFindConnectionPoint(LocalInterfaces& object, Unpacker& arguments,
                                        Parcel& answer) {
    Held<IConnectionPoint> point;
    const HRESULT result =
        object.container->FindConnectionPoint(arguments.Take<IID>(), point.Receive());
    PutObject(answer, point.Get());
    return result;
}

HRESULT RemoteObject::GetConnectionInterface(IID* iid) {
    Message answer;
    const HRESULT result = Call(kGetConnectionInterface, Parcel(*link), answer);
    *iid = Unpacker(answer).Take<IID>();
    return result;
}

static HRESULT ServeGetConnectionInterface(LocalInterfaces& object, Parcel& answer) {
    IID iid = IID_NULL;
    const HRESULT result = object.point->GetConnectionInterface(&iid);
    Put(answer, iid);
    return result;
}

HRESULT RemoteObject::GetConnectionPointContainer(IConnectionPointContainer** container) {
    return CallForObject(kGetConnectionPointContainer, Parcel(*link), container);
}

static HRESULT ServeGetConnectionPointContainer(LocalInterfaces& object, Parcel& answer) {
    Held<IConnectionPointContainer> container;
    const HRESULT result = object.point->GetConnectionPointContainer(container.Receive());
    PutObject(answer, container.Get());
    return result;
}

HRESULT RemoteObject::Advise(IUnknown* sink, DWORD* cookie) {
    *cookie = 0;
    Parcel parcel(*link);
    PutObject(parcel, sink);
    Message answer;
    const HRESULT result = Call(kAdvise, parcel, answer);
    *cookie = Unpacker(answer).Take<DWORD>();
    return result;
}

static HRESULT ServeAdvise(LocalInterfaces& object, const Message& message, Unpacker& arguments,
                           Parcel& answer) {
    const Held<IUnknown> sink = arguments.TakeObject();
    IID iid;
    if (sink && sink == message.passengers[0].remote &&
        SUCCEEDED(object.point->GetConnectionInterface(&iid)))
        static_cast<RemoteObject*>(static_cast<IDispatch*>(sink.Get()))->SetEventInterface(iid);
    DWORD cookie = 0;
    const HRESULT result = object.point->Advise(sink.Get(), &cookie);
    Put(answer, cookie);
    return result;
}

HRESULT RemoteObject::Unadvise(DWORD cookie) {
    Parcel parcel(*link);
    Put(parcel, cookie);
    Message answer;
    return Call(kUnadvise, parcel, answer);
}

// --- IProvideClassInfo ---

HRESULT RemoteObject::GetClassInfo(ITypeInfo** info) {
    *info = nullptr;
    Message answer;
    const HRESULT result = Call(kGetClassInfo, Parcel(*link), answer);
    return FAILED(result) ? result : TakeType(answer, info);
}

static HRESULT ServeGetClassInfo(LocalInterfaces& object, Parcel& answer) {
    Held<ITypeInfo> info;
    const HRESULT result = object.classInfo->GetClassInfo(info.Receive());
    return FAILED(result) ? result : PutType(answer, info.Get());
}

// --- All of them ---

// Whether the object has the interface that the method belongs to.
static bool Has(const LocalInterfaces& object, WORD method) {
    if (method <= kLockServer)
        return object.factory.Get();
    if (method <= kInvoke)
        return object.dispatch.Get();
    if (method <= kClone)
        return object.enumerator.Get();
    if (method <= kFindConnectionPoint)
        return object.container.Get();
    if (method <= kUnadvise)
        return object.point.Get();
    return object.classInfo.Get();
}

HRESULT CallLocal(LocalInterfaces& object, const Message& message, Parcel& answer) {
    const WORD method = message.header.method;
    if (!Has(object, method))
        return E_NOINTERFACE;
    Unpacker arguments(message);
    switch (method) {
    case kCreateInstance: return ServeCreateInstance(object, answer);
    case kLockServer: return ServeLockServer(object, arguments);
    case kGetTypeInfoCount: return ServeGetTypeInfoCount(object, answer);
    case kGetTypeInfo: return ServeGetTypeInfo(object, arguments, answer);
    case kGetIDsOfNames: return ServeGetIDsOfNames(object, arguments, answer);
    case kInvoke: return ServeInvoke(object, arguments, answer);
    case kNext: return ServeNext(object, arguments, answer);
    case kSkip: return object.enumerator->Skip(arguments.Take<ULONG>());
    case kReset: return object.enumerator->Reset();
    case kClone: return ServeClone(object, answer);
    case kFindConnectionPoint: return ServeFindConnectionPoint(object, arguments, answer);
    case kGetConnectionInterface: return ServeGetConnectionInterface(object, answer);
    case kGetConnectionPointContainer: return ServeGetConnectionPointContainer(object, answer);
    case kAdvise: return ServeAdvise(object, message, arguments, answer);
    case kUnadvise: return object.point->Unadvise(arguments.Take<DWORD>());
    case kGetClassInfo: return ServeGetClassInfo(object, answer);
    default: return E_NOTIMPL;
    }
}

}  // namespace platform
