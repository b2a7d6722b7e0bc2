#include "vmodule.h"
#include "vtransaction.h"

// The library's modules for other database systems, by its version.
static constexpr const char* kModules[] = {"VANDBX26.DLL", "VANDBY26.DLL"};

VTransaction* VTransactionFactory::Allocate(const VString& name, VTransaction* facade) {
    if (VTransaction* made = VFactory::Allocate(name, facade))
        return made;
    static bool areLoaded;
    if (std::exchange(areLoaded, true))
        return nullptr;
    // They register what they bring, and stay.
    const size_t count = GetAllocators().size();
    for (const char* module : kModules)
        VModule().Load(module, false);
    return GetAllocators().size() > count ? VFactory::Allocate(name, facade) : nullptr;
}
