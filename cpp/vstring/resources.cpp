#include "vresourceid.h"
#include "vstring.h"
#include "winuser.h"

bool VString::LoadString(const VResourceID& id, char* buffer, unsigned long size,
                         HINSTANCE module) {
    if (!buffer || !size)
        return false;
    buffer[0] = '\0';
    return id.GetNumber() && ::LoadString(module, id.GetNumber(), buffer, static_cast<int>(size));
}

bool VString::Create(const VResourceID& id, HINSTANCE module) {
    char text[4096];
    LoadString(id, text, sizeof text, module);
    return CreateAnsi(text);
}

VResourceString::VResourceString(const VResourceID& id, HINSTANCE module)
    : fNumber(id.GetNumber()), fModule(module) {
    LoadLater();
}

VResourceString& VResourceString::operator=(const VResourceString& other) {
    if (other.IsLoaded()) {
        VString::operator=(other);
    } else if (this != &other) {
        LoadLater();
        fNumber = other.fNumber;
        fModule = other.fModule;
    }
    return *this;
}

bool VResourceString::PrepareForRead() const {
    auto* self = const_cast<VResourceString*>(this);
    if (IsLoaded() || self->Create(VResourceID(fNumber), fModule))
        return true;
    self->LoadLater();
    return false;
}
