#include "vole/events.h"

#include "vbstring.h"

using platform::Held;
using platform::Implements;

// Stands for the handler with one of the source's event interfaces. The source may keep it for
// longer, and then it does nothing.
class VOleEventHandler::Sink final : public Implements<IDispatch> {
public:
    Sink(VOleEventHandler* owner, unsigned int index, REFIID events)
        : fOwner(owner), fIndex(index), fEvents(events) {}

    // False once the owner has let it go, which may happen meanwhile.
    bool Connect(IConnectionPointContainer& source);

    void ForgetOwner() { fOwner = nullptr; }
    void Disconnect();

    HRESULT QueryInterface(REFIID iid, void** object) override {
        return Implements::QueryInterface(iid == fEvents ? IID_IDispatch : iid, object);
    }
    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, E_NOTIMPL; }
    HRESULT GetTypeInfo(UINT index, LCID, ITypeInfo** info) override {
        *info = nullptr;
        return index ? DISP_E_BADINDEX : E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID reserved, OLECHAR**, UINT, LCID, DISPID*) override {
        return reserved == IID_NULL ? E_NOTIMPL : DISP_E_UNKNOWNINTERFACE;
    }
    HRESULT Invoke(DISPID member, REFIID reserved, LCID, WORD flags, DISPPARAMS* parameters,
                   VARIANT* result, EXCEPINFO*, UINT*) override;

private:
    VOleEventHandler* fOwner;
    const unsigned int fIndex;
    const IID fEvents;
    Held<IConnectionPoint> fPoint;
    DWORD fCookie = 0;
};

bool VOleEventHandler::Sink::Connect(IConnectionPointContainer& source) {
    Held<IConnectionPoint> point;
    DWORD cookie = 0;
    if (FAILED(source.FindConnectionPoint(fEvents, point.Receive())) ||
        FAILED(point->Advise(this, &cookie)))
        return fOwner;
    fPoint = point;
    fCookie = cookie;
    if (!fOwner)
        Disconnect();
    return fOwner;
}

void VOleEventHandler::Sink::Disconnect() {
    if (const Held<IConnectionPoint> point = std::move(fPoint))
        point->Unadvise(fCookie);
}

// --- Events ---

static bool IsText(const VARIANT& argument) {
    return argument.vt == (VT_BYREF | VT_BSTR);
}

// The arguments stay the source's. Text that is passed by reference is the handler's own meanwhile.
static std::vector<VVariant> GetArguments(const DISPPARAMS& parameters) {
    std::vector<VVariant> arguments(parameters.rgvarg, parameters.rgvarg + parameters.cArgs);
    for (VVariant& argument : arguments)
        if (IsText(argument)) {
            argument = argument.pbstrVal ? VVariant(*argument.pbstrVal) : VVariant();
            argument.BStrToVBString();
        }
    return arguments;
}

static void GiveTextsBack(std::vector<VVariant>& arguments, const DISPPARAMS& parameters) {
    for (UINT i = 0; i < parameters.cArgs; ++i) {
        BSTR* text = IsText(parameters.rgvarg[i]) ? parameters.rgvarg[i].pbstrVal : nullptr;
        if (!text || !arguments[i].ChangeType(VT_BSTR))
            continue;
        const VBString changed = arguments[i];
        ::SysFreeString(*text);
        *text = changed.CopyHandle();
    }
}

HRESULT VOleEventHandler::Sink::Invoke(DISPID member, REFIID reserved, LCID, WORD flags,
                                       DISPPARAMS* parameters, VARIANT* result, EXCEPINFO*, UINT*) {
    if (!(reserved == IID_NULL))
        return E_INVALIDARG;
    if (result)
        ::VariantInit(result);
    if (!(flags & DISPATCH_METHOD))
        return DISP_E_MEMBERNOTFOUND;
    const Handler handler = fOwner ? fOwner->FindHandler(fIndex, member) : Handler();
    if (!handler.target || !handler.function)
        return S_OK;
    std::vector<VVariant> arguments = GetArguments(*parameters);
    handler.function(handler.target, fIndex, member, arguments.data(),
                     static_cast<int>(arguments.size()));
    GiveTextsBack(arguments, *parameters);
    return S_OK;
}

// --- The handler ---

VOleEventHandler::VOleEventHandler() = default;

VOleEventHandler::~VOleEventHandler() {
    Disconnect();
}

void VOleEventHandler::Connect(IUnknown* object, const std::vector<IID>& interfaces) {
    Disconnect();
    std::vector<Held<Sink>> sinks;
    for (const IID& events : interfaces)
        sinks.emplace_back(new Sink(this, static_cast<unsigned int>(sinks.size()), events));
    fSinks = sinks;
    // From here on this handler may be gone, which the sinks know.
    const auto source = Held<IConnectionPointContainer>::From(object);
    for (const Held<Sink>& sink : sinks)
        if (!source || !sink->Connect(*source.Get()))
            return;
}

void VOleEventHandler::Disconnect() {
    const std::vector<Held<Sink>> sinks = std::exchange(fSinks, {});
    for (const Held<Sink>& sink : sinks)
        sink->ForgetOwner();
    for (const Held<Sink>& sink : sinks)
        sink->Disconnect();
}

VOleEventHandler::Handler VOleEventHandler::FindHandler(unsigned int eventInterface,
                                                        DISPID id) const {
    const auto found = fHandlers.find({eventInterface, id});
    return found == fHandlers.end() ? Handler() : found->second;
}

void VOleEventHandler::SetHandler(VObject* target, unsigned int eventInterface, DISPID id,
                                  VOleEventMember handler) {
    fHandlers[{eventInterface, id}] = {target, handler};
}
