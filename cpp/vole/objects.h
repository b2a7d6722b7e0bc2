// What objects of others are asked, whether they have a place in a form or not.
#pragma once

#include <memory>

#include "ole2.h"

class VOleInvokeHelper;

// What calls an object's members; null when it can't be driven.
std::shared_ptr<VOleInvokeHelper> VOleDriveObject(IUnknown* object, REFCLSID clsid);

// Whether the picture of a link or another object isn't up to date.
bool VOleIsModified(IUnknown* object);

// Whether a link follows its source by itself.
bool VOleFollowsSource(IUnknown* object);
void VOleSetFollowsSource(IUnknown* object, bool follows);
