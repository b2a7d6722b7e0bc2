// The allocator behind every object of the library. Each block remembers the heap that made it.
#pragma once

#include "vlist.h"

#pragma GCC visibility push(default)

// A heap that an application brings along. A missing function is done by the C runtime.
struct VMemoryHeap {
    unsigned long reserved[2] = {};
    const char* name = nullptr;
    void* handle = nullptr;  // made by create at the first use
    unsigned long firstArgument = 0;
    unsigned long secondArgument = 0;
    void* (*allocate)(void* handle, unsigned long size) = nullptr;
    bool (*free)(void* handle, void* storage) = nullptr;
    void* (*reallocate)(void* handle, void* storage, unsigned long size) = nullptr;
    bool (*validate)(void* handle, void* storage) = nullptr;
    void* (*create)(unsigned long firstArgument, unsigned long secondArgument) = nullptr;
};

class VMemory {
public:
    using NewHandler = void (*)();

    // A block aligned for any type. When there is no memory, the thread's new-handler or else the
    // global one is called and the allocation tried again; without a handler the result is null.
    // Without a heap the calling thread's serves, for arrays its array heap.
    static void* Allocate(unsigned long size, bool array, VMemoryHeap* heap = nullptr);
    static void* Allocate(unsigned long size, bool array, const char* file, const char* function,
                          unsigned long line, VMemoryHeap* heap = nullptr);

    // Frees a block of any thread and heap; null is accepted.
    static bool Deallocate(void* block, bool array);
    static bool Deallocate(void* block, bool array, const char* file, const char* function,
                           unsigned long line);

    // Moves the block where it finds room for the new size. On failure, null, it stays as it was.
    static void* Reallocate(void* block, unsigned long size, bool array);
    static void* Reallocate(void* block, unsigned long size, bool array, const char* file,
                            const char* function, unsigned long line);

    // The heaps that serve the calling thread; null goes back to the default one. Only a thread
    // that has used VTrace, VDebug or the library's events and messages has heaps of its own; for
    // others, setting one is false.
    static VMemoryHeap* GetHeap();
    static bool SetHeap(VMemoryHeap* heap);
    static VMemoryHeap* GetArrayHeap();
    static bool SetArrayHeap(VMemoryHeap* heap);

    // Both return the handler that was installed before.
    static NewHandler SetNewHandler(NewHandler handler);
    static NewHandler SetGlobalNewHandler(NewHandler handler);

    // Usage is not counted and blocks are not checked: these answer 0, true, true, false, true.
    static unsigned long GetPeakMemoryUsage();
    static unsigned long GetCurrentMemoryUsage();
    static bool AttachDumpRoutine(void* context,
                                  bool (*dump)(void*, const char**, char*, unsigned long));
    static bool FreeDeleteLog();
    static bool LogNextDelete(void* block, const char* file, const char* function,
                              unsigned long line);
    static bool Validate(void* block, VMemoryHeap* heap);
};

// A place in the source, as a static object of the function there.
struct VTraceMarker {
    VTraceMarker(const char* file, const char* function, unsigned long line)
        : file(file), function(function), line(line) {}

    const char* const file;
    const char* const function;
    const unsigned long line;
};

// Shows a debugger where the thread is: the living ones form a list, the innermost first.
class VTrace : vllist_node {
public:
    explicit VTrace(const VTraceMarker& marker);
    VTrace(const VTrace&) = delete;
    VTrace& operator=(const VTrace&) = delete;
    ~VTrace();

private:
    const VTraceMarker& fMarker;
};

#pragma GCC visibility pop
