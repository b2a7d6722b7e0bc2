// What type libraries tell of an object's class.
#pragma once

#include <vector>

#include "ole2.h"
#include "oleobject.h"

// The class that an object says it is of.
bool VOleGetObjectClassID(IUnknown* object, CLSID& clsid);

// The type with the members that an object is driven by; null when it tells none.
platform::Held<ITypeInfo> VOleGetMembers(IDispatch* object);

// What an object is driven by: its IDispatch, or the default interface of its class, which may be
// null if the object tells it itself. Null when it can't be driven.
platform::Held<IDispatch> VOleGetDispatchInterface(IUnknown* object, REFCLSID clsid);

// The interfaces that the class calls, for its events.
std::vector<IID> VOleGetEventInterfaces(IUnknown* object, REFCLSID clsid);
