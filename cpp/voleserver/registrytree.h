#pragma once

#include "vregistry.h"

// Deletes a subkey with all that is below it; false when something stays.
bool VOleDeleteRegistryTree(VRegistryParent parent, const VString& name);

// Makes a subkey whose unnamed value is a text.
bool VOleSetRegistryText(VRegistryParent parent, const VString& name, const VString& text);
