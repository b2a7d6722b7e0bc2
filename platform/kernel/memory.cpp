#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <mutex>
#include <string>
#include <unordered_map>

#include "kernel/handles.h"

using namespace platform;

namespace {

// A movable or a fixed block. Its fields are guarded by the table's lock.
class Block final : public Object {
public:
    static constexpr Kind kKind = Kind::Memory;

    Block(bool movable, void* data, size_t size)
        : Object(kKind), isMovable(movable), data(data), size(size) {}
    ~Block() override { free(data); }

    const bool isMovable;
    void* data;
    size_t size;
    UINT locks = 0;
};

struct Table {
    std::mutex mutex;
    std::unordered_map<void*, Ref<Block>> fixed;  // by address
};

Table& GetTable() {
    static Table& table = *new Table;
    return table;
}

// The block behind a handle, null with an error when there is none, and the lock with it.
class Access {
public:
    explicit Access(HGLOBAL memory) : fLock(GetTable().mutex) {
        auto found = GetTable().fixed.find(memory);
        fBlock = found != GetTable().fixed.end() ? found->second : FromHandle<Block>(memory);
    }
    explicit operator bool() const { return static_cast<bool>(fBlock); }
    Block* operator->() const { return fBlock.Get(); }

private:
    std::lock_guard<std::mutex> fLock;
    Ref<Block> fBlock;
};

}  // namespace

HGLOBAL GlobalAlloc(UINT flags, SIZE_T size) {
    size_t room = std::max(size, SIZE_T{1});  // an empty block has an address, too
    void* data = flags & GMEM_ZEROINIT ? calloc(room, 1) : malloc(room);
    if (!data)
        return Fail<HGLOBAL>(ERROR_NOT_ENOUGH_MEMORY);
    Ref block = new Block(flags & GMEM_MOVEABLE, data, size);
    if (block->isMovable)
        return MakeHandle(block);
    Table& table = GetTable();
    std::lock_guard lock(table.mutex);
    table.fixed[data] = block;
    return data;
}

HGLOBAL GlobalReAlloc(HGLOBAL memory, SIZE_T size, UINT flags) {
    Access block(memory);
    if (!block)
        return nullptr;
    size_t oldSize = block->size;
    if (flags & GMEM_MOVEABLE || (block->isMovable && !block->locks)) {
        void* data = realloc(block->data, std::max(size, SIZE_T{1}));
        if (!data)
            return Fail<HGLOBAL>(ERROR_NOT_ENOUGH_MEMORY);
        block->data = data;
    } else if (size > oldSize) {
        return Fail<HGLOBAL>(ERROR_NOT_ENOUGH_MEMORY);
    }
    block->size = size;
    if (flags & GMEM_ZEROINIT && size > oldSize)
        memset(static_cast<char*>(block->data) + oldSize, 0, size - oldSize);
    if (block->isMovable)
        return memory;
    auto& fixed = GetTable().fixed;
    auto entry = fixed.extract(memory);
    entry.key() = block->data;
    fixed.insert(std::move(entry));
    return block->data;
}

HGLOBAL GlobalFree(HGLOBAL memory) {
    if (!memory)
        return nullptr;
    Access block(memory);
    if (!block)
        return memory;
    if (block->isMovable)
        TakeHandle(memory);
    else
        GetTable().fixed.erase(memory);
    return nullptr;
}

void* GlobalLock(HGLOBAL memory) {
    Access block(memory);
    if (!block)
        return nullptr;
    if (block->isMovable)
        ++block->locks;
    return block->data;
}

BOOL GlobalUnlock(HGLOBAL memory) {
    Access block(memory);
    if (!block)
        return FALSE;
    if (!block->isMovable)
        return TRUE;
    if (!block->locks)
        return Fail(ERROR_NOT_LOCKED);
    return --block->locks || Fail(NO_ERROR);
}

SIZE_T GlobalSize(HGLOBAL memory) {
    Access block(memory);
    return block ? block->size : 0;
}

UINT GlobalFlags(HGLOBAL memory) {
    Access block(memory);
    return block ? std::min(block->locks, GMEM_LOCKCOUNT) : GMEM_INVALID_HANDLE;
}

// The system's list of what is mapped, in ascending order, tells without touching the memory.
static bool IsMapped(const void* address, size_t size, char access) {
    auto next = reinterpret_cast<uintptr_t>(address);
    uintptr_t end = next + size;
    std::ifstream maps("/proc/self/maps");
    for (std::string line; next < end && std::getline(maps, line);) {
        uintptr_t from, to;
        char rights[5];
        if (sscanf(line.c_str(), "%lx-%lx %4s", &from, &to, rights) == 3 && from <= next &&
            next < to && strchr(rights, access))
            next = to;
    }
    return next >= end && end >= reinterpret_cast<uintptr_t>(address);
}

BOOL IsBadReadPtr(const void* address, SIZE_T size) {
    return !IsMapped(address, size, 'r');
}

BOOL IsBadWritePtr(void* address, SIZE_T size) {
    return !IsMapped(address, size, 'w');
}
