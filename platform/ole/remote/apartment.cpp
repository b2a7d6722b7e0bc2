#include "ole/remote/apartment.h"

#include "oleidl.h"

namespace platform {

Apartment& CurrentApartment() {
    static thread_local Apartment apartment;
    return apartment;
}

}  // namespace platform

using namespace platform;

DWORD OleBuildVersion() {
    return 23 << 16;
}

HRESULT OleInitialize(void* reserved) {
    if (reserved)
        return E_INVALIDARG;
    return CurrentApartment().uses++ ? S_FALSE : S_OK;
}

void OleUninitialize() {
    Apartment& apartment = CurrentApartment();
    if (!apartment.uses || --apartment.uses)
        return;
    apartment.filter.Clear();
    apartment.error.Clear();
}

HRESULT CoRegisterMessageFilter(IMessageFilter* filter, IMessageFilter** previous) {
    Held<IMessageFilter> old = std::exchange(CurrentApartment().filter, filter);
    if (previous)
        *previous = old.Detach();
    return S_OK;
}
