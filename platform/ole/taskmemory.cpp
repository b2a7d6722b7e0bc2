#include <cstdlib>
#include <malloc.h>

#include "objbase.h"

namespace {

// One allocator for the whole process, which nobody's references end.
class TaskMemory final : public IMalloc {
public:
    HRESULT QueryInterface(REFIID iid, void** object) override {
        *object = iid == IID_IUnknown || iid == IID_IMalloc ? this : nullptr;
        return *object ? S_OK : E_NOINTERFACE;
    }
    ULONG AddRef() override { return 1; }
    ULONG Release() override { return 1; }

    void* Alloc(SIZE_T size) override { return std::malloc(size); }
    void* Realloc(void* block, SIZE_T size) override {
        if (size)
            return std::realloc(block, size);
        std::free(block);
        return nullptr;
    }
    void Free(void* block) override { std::free(block); }
    SIZE_T GetSize(void* block) override { return block ? malloc_usable_size(block) : SIZE_T(-1); }
    int DidAlloc(void*) override { return -1; }  // it can't tell
    void HeapMinimize() override {}
};

constinit TaskMemory taskMemory;

}  // namespace

void* CoTaskMemAlloc(SIZE_T size) {
    return taskMemory.Alloc(size);
}

void CoTaskMemFree(void* block) {
    taskMemory.Free(block);
}

HRESULT CoGetMalloc(DWORD context, IMalloc** allocator) {
    *allocator = context == MEMCTX_TASK ? &taskMemory : nullptr;
    return *allocator ? S_OK : E_INVALIDARG;
}
