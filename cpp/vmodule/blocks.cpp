#include "vmodule/blocks.h"

#include <cstring>

#include "winbase.h"

HGLOBAL MakeBlock(std::string_view bytes) {
    const HGLOBAL block = bytes.empty() ? nullptr : ::GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    if (void* copy = block ? ::GlobalLock(block) : nullptr) {
        std::memcpy(copy, bytes.data(), bytes.size());
        ::GlobalUnlock(block);
    }
    return block;
}

std::string ReadBlock(HGLOBAL block) {
    const auto* data = block ? static_cast<const char*>(::GlobalLock(block)) : nullptr;
    if (!data)
        return {};
    const std::string bytes(data, ::GlobalSize(block));
    ::GlobalUnlock(block);
    return bytes;
}
