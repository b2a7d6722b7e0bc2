// What objects of others tell of themselves, and how they are driven.
#pragma once

#include <memory>
#include <vector>

#include "ole2.h"
#include "oleobject.h"

class VOleInvokeHelper;

// What calls an object's members; null when it can't be driven.
std::shared_ptr<VOleInvokeHelper> VOleDriveObject(IUnknown* object, REFCLSID clsid);

// Whether the picture of a link or another object isn't up to date.
bool VOleIsModified(IUnknown* object);

// Whether a link follows its source by itself.
bool VOleFollowsSource(IUnknown* object);
void VOleSetFollowsSource(IUnknown* object, bool follows);

// The class that an object says it is of.
bool VOleGetObjectClassID(IUnknown* object, CLSID& clsid);

// The type with the members that an object is driven by; null when it tells none.
platform::Held<ITypeInfo> VOleGetMembers(IDispatch* object);

// What an object is driven by: its IDispatch, or the default interface of its class, which may be
// null if the object tells it itself. Null when it can't be driven.
platform::Held<IDispatch> VOleGetDispatchInterface(IUnknown* object, REFCLSID clsid);

// The interfaces that the class calls, for its events.
std::vector<IID> VOleGetEventInterfaces(IUnknown* object, REFCLSID clsid);
