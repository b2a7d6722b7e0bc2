#include "kernel/blocks.h"

#include "winbase.h"

namespace platform {

HGLOBAL MakeBlock(std::string_view bytes) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    if (!block)
        return nullptr;
    bytes.copy(static_cast<char*>(GlobalLock(block)), bytes.size());
    GlobalUnlock(block);
    return block;
}

std::string ReadBlock(HGLOBAL block) {
    const auto* start = static_cast<const char*>(GlobalLock(block));
    if (!start)
        return {};
    std::string bytes(start, GlobalSize(block));
    GlobalUnlock(block);
    return bytes;
}

}  // namespace platform
