#include "vresourceid/reader.h"

#include "winbase.h"

std::span<const uint8_t> FindResourceBytes(HINSTANCE module, const VResourceID& id,
                                           const char* type) {
    const HRSRC resource = ::FindResource(module, id.GetName(), type);
    const HGLOBAL loaded = resource ? ::LoadResource(module, resource) : nullptr;
    const void* bytes = loaded ? ::LockResource(loaded) : nullptr;
    if (!bytes)
        return {};
    return {static_cast<const uint8_t*>(bytes), ::SizeofResource(module, resource)};
}
