#include "shop.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

#include "company.h"
#include "vapplication.h"
#include "vquery.h"
#include "vtransaction.h"
#include "vvariant.h"

using platform::Held;

namespace {

constexpr VGUID kLibrary{
    0x8C144F22, 0xD3D6, 0x4165, {0x9B, 0x3E, 0xE8, 0xBD, 0x27, 0xDB, 0x9D, 0x19}};
constexpr VGUID kMembers{
    0x9D038836, 0x5A2E, 0x4C48, {0xB8, 0x5D, 0xE6, 0x09, 0x68, 0x8B, 0x9F, 0xB3}};
constexpr VGUID kEvents{
    0x7FA6FB3F, 0xDE43, 0x4E9E, {0x9B, 0xE0, 0x6D, 0x84, 0x4E, 0x5A, 0x29, 0x12}};
constexpr VGUID kShop{0x91F58C48, 0xCE58, 0x4BAF, {0xA0, 0x51, 0x57, 0x45, 0x7A, 0xBE, 0x18, 0x1C}};

constexpr DISPID kCount = 1;
constexpr DISPID kAdd = 2;
constexpr DISPID kAdded = 1;

// What the registry has of it.
VOleServerObjectListEntry entry(&Shop::Make, kShop);
const VOleServerObjectRegistryDataBlock block{
    "Orders.Shop.1", "Orders.Shop", "Harbour Garden Supplies", "Orders", false, false, 1, 0};
VOleServerObjectRegistryData data(kShop, &block);
VOleAutomationObjectRegistryDataBlock typesBlock{&kLibrary, 0};
VOleAutomationObjectRegistryData types(kShop, &typesBlock);

VTransaction* company;
std::function<void()> clientAdded;
int lastOrder;  // that clients know of
std::vector<Shop*> shops;

int GetNewestOrder() {
    return Ask(*company, "select max(number) from orders");
}

// 0 when it can't be stored.
int AddOrder(const VString& customer, double amount) {
    VQuery orders(company);
    orders.SetSQL("select * from orders");
    orders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    if (customer.GetEmpty() || !orders.Open() || !orders.Add())
        return 0;
    const VString known = FindName(*company, customer);
    orders["Customer"].SetValue(known.GetEmpty() ? customer : known);
    orders["Day"].SetValue(GetToday());
    orders["Amount"].SetValue(amount);
    return orders.Update() ? GetNewestOrder() : 0;
}

// For a client. Arguments come with the last one first.
HRESULT AddOrder(const DISPPARAMS& arguments, int& number, EXCEPINFO* exception,
                 UINT* wrongArgument) {
    if (arguments.cArgs != 2)
        return DISP_E_BADPARAMCOUNT;
    VVariant amount, customer;
    const std::pair<VVariant&, VARTYPE> wanted[] = {{amount, VT_R8}, {customer, VT_BSTR}};
    for (UINT i = 0; i < 2; ++i) {
        const auto& [value, type] = wanted[i];
        if (VVariant(arguments.rgvarg[i]).ChangeType(value, type))
            continue;
        if (wrongArgument)
            *wrongArgument = i;
        return DISP_E_TYPEMISMATCH;
    }
    number = AddOrder(VString(customer).Strip(), amount);
    if (number)
        return S_OK;
    if (exception) {
        exception->bstrSource = SysAllocString(u"Orders");
        exception->bstrDescription = SysAllocString(u"The order can't be stored.");
    }
    return DISP_E_EXCEPTION;
}

}  // namespace

// A client that wants to hear of new orders. It does so on a thread of its own, which lives as long
// as there is something to tell: one that stands still keeps nobody else waiting.
class Shop::Listener : public std::enable_shared_from_this<Listener> {
public:
    explicit Listener(IUnknown* client) : fClient(Held<IDispatch>::From(client)) {}

    bool CanHear() const { return static_cast<bool>(fClient); }

    void Tell(int number) {
        std::lock_guard lock(fMutex);
        fNumbers.push_back(number);
        if (fNumbers.size() == 1)
            std::thread([self = shared_from_this()] { self->TellAll(); }).detach();
    }

private:
    void TellAll() {
        std::unique_lock lock(fMutex);
        for (; !fNumbers.empty(); fNumbers.pop_front()) {
            VVariant argument(fNumbers.front());
            DISPPARAMS arguments{&argument, nullptr, 1, 0};
            lock.unlock();
            fClient->Invoke(kAdded, IID_NULL, 0, DISPATCH_METHOD, &arguments, nullptr, nullptr,
                            nullptr);
            lock.lock();
        }
    }

    const Held<IDispatch> fClient;
    std::mutex fMutex;
    std::deque<int> fNumbers;  // the first is being told
};

void Shop::Open(VTransaction& transaction, std::function<void()> added) {
    company = &transaction;
    clientAdded = std::move(added);
    lastOrder = GetNewestOrder();
}

Shop::Shop() {
    fAutomation.SetDispatchInterface(this);
    fAutomation.SetIsIDispatch(true);
    fAutomation.SetIID(kMembers);
    SetEventHandler(QueryInterfaceEvent, this, &Shop::AskedFor);
    shops.push_back(this);
}

Shop::~Shop() {
    std::erase(shops, this);
}

bool Shop::AskedFor(VObject*, VQueryInterfaceEventData* data) {
    if (data->interfaceID == IID_IConnectionPointContainer)
        data->interfacePointer = static_cast<IConnectionPointContainer*>(this);
    if (data->interfaceID == IID_IConnectionPoint)
        data->interfacePointer = static_cast<IConnectionPoint*>(this);
    return data->interfacePointer;
}

// --- Its members ---

HRESULT Shop::GetTypeInfo(UINT, LCID, ITypeInfo** info) {
    const VString program = VApplication::GetExecutableModule().GetName();
    Held<ITypeLib> library;
    const HRESULT result = LoadTypeLib(program.GetUnicodeText(), library.Receive());
    return FAILED(result) ? result : library->GetTypeInfoOfGuid(kMembers, info);
}

HRESULT Shop::GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID locale, DISPID* ids) {
    Held<ITypeInfo> info;
    const HRESULT result = GetTypeInfo(0, locale, info.Receive());
    return FAILED(result) ? result : DispGetIDsOfNames(info.Get(), names, count, ids);
}

HRESULT Shop::Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments,
                     VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) {
    int answer = 0;
    if (member == kCount && flags & DISPATCH_PROPERTYGET) {
        answer = Ask(*company, "select count(*) from orders");
    } else if (member == kAdd && flags & DISPATCH_METHOD) {
        const HRESULT outcome = AddOrder(*arguments, answer, exception, wrongArgument);
        if (FAILED(outcome))
            return outcome;
        clientAdded();
        TellNewOrders();
    } else {
        return DISP_E_MEMBERNOTFOUND;
    }
    if (result) {
        result->vt = VT_I4;
        result->lVal = answer;
    }
    return S_OK;
}

// --- Its events ---

HRESULT Shop::FindConnectionPoint(REFIID iid, IConnectionPoint** point) {
    *point = nullptr;
    if (kEvents != iid)
        return CONNECT_E_NOCONNECTION;
    AddRef();
    *point = this;
    return S_OK;
}

HRESULT Shop::Advise(IUnknown* client, DWORD* cookie) {
    auto listener = std::make_shared<Listener>(client);
    if (!listener->CanHear())
        return CONNECT_E_CANNOTCONNECT;
    fListeners[*cookie = ++fLastCookie] = std::move(listener);
    return S_OK;
}

HRESULT Shop::Unadvise(DWORD cookie) {
    return fListeners.erase(cookie) ? S_OK : CONNECT_E_NOCONNECTION;
}

HRESULT Shop::GetConnectionInterface(IID* iid) {
    return *iid = kEvents, S_OK;
}

HRESULT Shop::GetConnectionPointContainer(IConnectionPointContainer** container) {
    AddRef();
    *container = this;
    return S_OK;
}

void Shop::TellNewOrders() {
    const int newest = GetNewestOrder();
    lastOrder = std::min(lastOrder, newest);  // numbers of deleted ones are free again
    while (lastOrder < newest) {
        ++lastOrder;
        for (const Shop* shop : shops)
            for (const auto& [cookie, listener] : shop->fListeners)
                listener->Tell(lastOrder);
    }
}
