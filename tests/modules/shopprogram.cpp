// A program that persons and clients start. It runs until its last client has gone. When a person
// has started it, it tells its process, and stays.
#include <cstdio>

#include "shop.h"
#include "vthread.h"

const VGUID kShopClass{0x5A0B6C33, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

static const VOleServerObjectListEntry entry(&Shop::Make, kShopClass);
static const VOleServerObjectRegistryDataBlock block{
    "Shop.Application.2", "Shop.Application", "Shop of the tests", "Shop", false, false, 2, 10};
static VOleServerObjectRegistryData data(kShopClass, &block);
static VOleAutomationObjectRegistryDataBlock typesBlock{&kShopLibrary, 5};
static VOleAutomationObjectRegistryData types(kShopClass, &typesBlock);

class ShopApplication : public VOleExeApplication {
public:
    ShopApplication() { SetEventHandler(RunEvent, this, &ShopApplication::Serve); }

private:
    bool Serve(VObject*, VEventData*) {
        const bool isForPerson = GetCommandLine() != "-Embedding";
        SetUserMode(isForPerson);
        ExeRegisterClassObjects();
        if (isForPerson) {
            std::printf("%u\n", GetCurrentProcessId());
            std::fflush(stdout);
        }
        return VCurrentThread::ProcessMessages();
    }
};

VApplication& GetShopApplication() {
    return *VApplication::GetApplicationObject();
}

int main() {
    ShopApplication application;
    return application.EntryPoint();
}
