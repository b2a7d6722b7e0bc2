#include "vinputcontext.h"

#include "vinputcontext/methods.h"

constexpr unsigned long kNoConversion = 0x100;

VInputContext::VInputContext(const VInputContext& other) : VObject(other), fHandle(other.fHandle) {}

VInputContext& VInputContext::operator=(const VInputContext& other) {
    fHandle = other.fHandle;
    return *this;
}

bool VInputContext::Create() {
    if (const InputMethods* methods = InputMethods::Get())
        fHandle = methods->createContext();
    fStoredMode = GetInputMode();
    return fHandle;
}

unsigned long VInputContext::GetInputMode() const {
    DWORD conversion = 0, sentence = 0;
    const InputMethods* methods = InputMethods::Get();
    if (!methods || !methods->getConversionStatus(fHandle, &conversion, &sentence))
        return kNoConversion;
    return conversion;
}

bool VInputContext::SetInputMode(unsigned long mode) {
    const InputMethods* methods = InputMethods::Get();
    if (!methods)
        return false;
    DWORD conversion = 0, sentence = 0;
    methods->getConversionStatus(fHandle, &conversion, &sentence);
    methods->setOpenStatus(fHandle, true);
    if (mode & kNoConversion)
        methods->setOpenStatus(fHandle, false);
    fStoredMode = mode;
    return methods->setConversionStatus(fHandle, static_cast<DWORD>(mode), sentence);
}
