// A shared object with a class.
#include "shop.h"

const VGUID kShopClass{CLASS, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

static const VOleServerObjectListEntry entry(&Shop::Make, kShopClass);
static const VOleServerObjectRegistryDataBlock block{
    "", "", "Shop of a shared object", "Shop", true, true, 1, 0};
static VOleServerObjectRegistryData data(kShopClass, &block);
static VOleDLLApplication application;

VApplication& GetShopApplication() {
    return application;
}

BOOL DllMain(HINSTANCE instance, DWORD reason, void* reserved) {
    return application.EntryPoint(instance, reason, reserved);
}

extern "C" {

HRESULT DllRegisterServer() {
    return application.DllRegisterServer();
}

HRESULT DllUnregisterServer() {
    return application.DllUnregisterServer();
}

HRESULT DllGetClassObject(REFCLSID classID, REFIID iid, void** object) {
    return application.DllGetClassObject(classID, iid, object);
}

HRESULT DllCanUnloadNow() {
    return application.DllCanUnloadNow();
}
}
