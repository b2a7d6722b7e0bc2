// The classes that this program offers, and how those of others are found.
#pragma once

#include "kernel/handles.h"
#include "oleobject.h"

namespace platform {

class Queue;

// The factory of a class that this program has registered; null when there is none.
Held<IClassFactory> FindOwnClass(REFCLSID clsid);

// The thread that has registered it; null when there is none.
Ref<Queue> FindThreadOfClass(REFCLSID clsid);

}  // namespace platform
