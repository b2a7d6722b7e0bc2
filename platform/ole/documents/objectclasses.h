// What the registry says of classes whose objects can stand in documents.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "oleidl.h"

namespace platform {

// Something that objects of a class can be told to do.
struct Verb {
    LONG number;
    std::string name;
    DWORD menuFlags;   // MF_ flags
    DWORD attributes;  // OLEVERBATTRIB_ flags
};

// By their numbers, the primary one first.
std::vector<Verb> VerbsOf(REFCLSID clsid);

// The class's name for the user in one of the USERCLASSTYPE_ forms, or in full when it hasn't got
// that one; empty for a class that isn't registered.
std::string UserTypeOf(REFCLSID clsid, DWORD form);

}  // namespace platform
