#pragma once

#include <optional>
#include <string>

#include "oleauto.h"
#include "oleobject.h"

namespace platform {

// What another program needs to find the same type.
struct TypePlace {
    std::string file;  // of the library, as the file system names it
    GUID guid;
};

// Nothing for types that this layer hasn't read from a file.
std::optional<TypePlace> FindPlace(ITypeInfo* info);

// Null when it isn't there.
Held<ITypeInfo> ReadType(const TypePlace& place);

}  // namespace platform
