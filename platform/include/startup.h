// How a module makes itself known to the layer. Its start-up object does this, which
// vantrel_module() links into every program and shared object.
#pragma once

#include "windef.h"

struct MODULE_START {
    const void* address;  // anything in the module
    const unsigned char* resources;
    const unsigned char* resourcesEnd;
    BOOL (*main)(HINSTANCE module, DWORD reason, void* reserved);  // its DllMain
};

#pragma GCC visibility push(default)
extern "C" {

// Before any static object of the module is built.
HINSTANCE AnnounceModule(const MODULE_START* start);

// After its static objects have been built, and before they are destroyed.
void AttachModule(HINSTANCE module);
void DetachModule(HINSTANCE module);
}
#pragma GCC visibility pop
