#include "vdatavalue/binary.h"
#include "vdatavalue/character.h"
#include "vdatavalue/datetime.h"
#include "vdatavalue/numbers.h"

static VDVFactory* factoryObject;

VDVFactory::VDVFactory() {
    if (!factoryObject)
        factoryObject = this;
}

VDVFactory::~VDVFactory() {
    if (factoryObject == this)
        factoryObject = nullptr;
}

VDVFactory* VDVFactory::GetFactoryObject() {
    // The values of static objects need it to the very end, so it is never destroyed.
    static VDVFactory* const ownFactory = new VDVFactory;
    return factoryObject ? factoryObject : ownFactory;
}

void VDVFactory::Init() {
    std::call_once(fInitialised, [this] {
        auto add = [&](auto*... prototypes) { (fPrototypes.Append(prototypes), ...); };
        add(new VDVCharRef, new VDVSLongRef, new VDVULongRef, new VDVSShortRef, new VDVUShortRef,
            new VDVDoubleRef, new VDVFloatRef, new VDVSTinyIntRef, new VDVUTinyIntRef,
            new VDVBitRef, new VDVBinaryRef, new VDVDateRef, new VDVTimeRef, new VDVTimeStampRef);
    });
}

VVector<VDataValueReference>* VDVFactory::GetPrototypeList() {
    VDVFactory* factory = GetFactoryObject();
    if (!factory)
        return nullptr;
    factory->Init();
    return &factory->fPrototypes;
}

bool VDVFactory::AddPrototype(VDataValueReference* prototype) {
    VVector<VDataValueReference>* prototypes = GetPrototypeList();
    return prototypes && prototypes->Append(prototype) >= 0;
}

VDataValueReference* VDVFactory::Allocate(int type, const VDataValueReference* source,
                                          VDataValue* value) {
    if (VVector<VDataValueReference>* prototypes = GetPrototypeList())
        for (const VDataValueReference* prototype : *prototypes)
            if (prototype && prototype->GetType() == type)
                return prototype->Clone(source, value);
    return nullptr;
}
