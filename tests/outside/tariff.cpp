#include "tariff.h"

#include "vbuffer.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "winbase.h"

static HINSTANCE thisModule;

BOOL DllMain(HINSTANCE module, DWORD reason, void*) {
    if (reason == DLL_PROCESS_ATTACH)
        thisModule = module;
    return TRUE;
}

// The price in a row of the tariff; 0 beyond its end.
extern "C" int GetPrice(unsigned int row) {
    VBuffer prices;
    VModule(thisModule).LoadResourceData(kPrices, &prices);
    return prices.GetByte(2 * row) + 256 * prices.GetByte(2 * row + 1);
}
