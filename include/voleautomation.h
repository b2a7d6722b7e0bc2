// Server objects that clients can drive by name. What a member does is the application's own
// IDispatch; this family hands it out together with what tells its class and its errors.
//
//     class Shop : public VOleServerObject, public IDispatch { ... };
//
//     Shop::Shop() : fAutomation(this) {
//         fAutomation.SetDispatchInterface(this);
//         fAutomation.SetIsIDispatch(true);
//         fAutomation.SetIID(kShopInterface);
//     }
//     ULONG Shop::AddRef() {  // and so Release and QueryInterface
//         return fAutomation.GetDelegateUnknown()->AddRef();
//     }
//
// Its members and events are told by a text beside the program, which the build checks. The object
// answers it as the ITypeInfo of its IDispatch:
//
//     [uuid(8c144f22-d3d6-4165-9b3e-e8bd27db9d19), version(1.0)]
//     library Orders {
//         [uuid(9d038836-5a2e-4c48-b85d-e609688b9fb3)]
//         dispinterface _Shop {
//         properties:
//             [id(1), readonly] long Count;
//         methods:
//             [id(2)] long Add([in] BSTR customer, [in, optional] VARIANT amount);
//         };
//         [uuid(7fa6fb3f-de43-4e9e-9be0-6d844e5a2912)]
//         dispinterface _ShopEvents {
//         methods:
//             [id(1)] void Added([in] long number);
//         };
//         [uuid(91f58c48-ce58-4baf-a051-57457abe181c)]
//         coclass Shop {
//             [default] dispinterface _Shop;
//             [default, source] dispinterface _ShopEvents;
//         };
//     };
//
// Clients find it where the registry names it, for which the class has a second static object:
//
//     VOleAutomationObjectRegistryDataBlock typesBlock{&kOrdersLibrary, 0};
//     VOleAutomationObjectRegistryData types(kShopClass, &typesBlock);
#pragma once

#include "voleserver.h"

#pragma GCC visibility push(default)

struct IDispatch;

class VOleAutomationObject : public VOleInterfaceFamily {
    VCLASS(VOleAutomationObject, VOleInterfaceFamily)
public:
    explicit VOleAutomationObject(VOleServerObject* server);
    ~VOleAutomationObject() override;

    // The application's object, which isn't counted here, but is for the caller of the second one.
    bool SetDispatchInterface(IDispatch* object) { return fDispatch = object, true; }
    IDispatch* GetDispatchInterface() const;

    // The ID of its own interface.
    bool SetIID(const VGUID& id) { return fIID = id, true; }
    VGUID GetIID() const { return fIID; }

    // Whether the family also answers IDispatch and tells the object's class, which one family of
    // an object does. The class is found by OleClassID() in the type library of that IDispatch.
    bool SetIsIDispatch(bool is) { return fIsIDispatch = is, true; }
    bool GetIsIDispatch() const { return fIsIDispatch; }

    bool QueryInterface(const VGUID& id, void** object) override;

private:
    class Description;

    const std::unique_ptr<Description> fDescription;
    IDispatch* fDispatch = nullptr;
    VGUID fIID{};
    bool fIsIDispatch = false;
};

struct VOleAutomationObjectRegistryDataBlock {
    const VGUID* typeLibrary;  // the ID of the one that lies beside the program
    int toolboxBitmap;         // the number of a resource; 0 for none
};

// Registers a class's type library, and the class as one that can be driven by name.
class VOleAutomationObjectRegistryData : public VOleInterfaceFamilyRegistryData {
public:
    VOleAutomationObjectRegistryData(const VGUID& classID, void* block)
        : VOleInterfaceFamilyRegistryData(classID, block) {}

    bool Register(VApplication* application) override;
    bool Unregister(VApplication* application) override;

    bool SetRegistryDataBlock(VOleAutomationObjectRegistryDataBlock* block) {
        return VOleInterfaceFamilyRegistryData::SetRegistryDataBlock(block);
    }
    VOleAutomationObjectRegistryDataBlock* GetRegistryDataBlock() const {
        return static_cast<VOleAutomationObjectRegistryDataBlock*>(
            VOleInterfaceFamilyRegistryData::GetRegistryDataBlock());
    }
};

#pragma GCC visibility pop
