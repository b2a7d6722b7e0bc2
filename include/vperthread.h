// Values that are kept for each thread, and the library's own record of it.
#pragma once

#include <vector>

#include "vforward.h"
#include "vhandler.h"
#include "vlist.h"
#include "vmessage.h"
#include "vstring.h"
#include "vvector.h"

#pragma GCC visibility push(default)

class VOleApplicationObject;

// A slot holds one value for every thread that asks for it. What a thread has is released when it
// ends, from the highest slot down, so that values may use those of slots made before theirs.
class VPerThreadData {
public:
    using Creator = void* (*)(int id, unsigned long threadID);
    using Destroyer = void (*)(int id, unsigned long threadID, void* value);

    // The ID of a new slot, whose values the functions make and destroy; both may be null.
    static int AllocateID(Creator create, Destroyer destroy);

    // Frees a slot and destroys its values, those of other threads, too.
    static void DeallocateID(int id);

    // The calling thread's value, made at the first request with `create`. A null that was made
    // stays.
    static void* Find(int id, bool create);

    // Puts another value in the place of the calling thread's and returns the old one. A thread
    // without a value keeps none, and the result is null.
    static void* Replace(int id, void* value);

    // Destroys the calling thread's value in a slot; in all slots when the ID is negative.
    static void Release(int id);

    // Frees all slots and makes no new values meanwhile. The library's own slots are among them, so
    // it can't be used any more.
    static void DeallocateAll();
};

// A message filter that a thread has installed: a member function of the target, or a function.
struct VMessageFilter : VListener {
    static void Dispose(VMessageFilter* filter) { delete filter; }

    VObject* target = nullptr;
    VMemberFunction<bool(VMessageFilterData*)> handler;
    bool (*function)(VMessageFilterData*) = nullptr;
    void* userData = nullptr;
    unsigned long priority = 0;
};

// What the library keeps for a thread. Only the thread itself uses its record.
class VClassPerThreadData {
public:
    VClassPerThreadData() = default;
    VClassPerThreadData(const VClassPerThreadData&) = delete;
    VClassPerThreadData& operator=(const VClassPerThreadData&) = delete;
    ~VClassPerThreadData();

    // Threads
    void* userData = nullptr;
    VString threadName;

    // Events: how many handlers are running, one inside the other, and the objects that wait to be
    // deleted until they have returned. Handlers may release the thread's record, which these two
    // outlast.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local unsigned int eventNesting;
    [[gnu::tls_model("initial-exec")]] static constinit thread_local bool deletesPending;
    VVector<VObject> deferredDeletions;

    // Messages: the filters for every message that leaves the queue, and those for messages that
    // the library fetches itself
    HHOOK messageHook = nullptr;
    VListenerList<VMessageFilter> hookFilters;
    VListenerList<VMessageFilter> fetchFilters;
    bool filtersReady = false;
    bool filteringOn = true;

    // The press of a single mouse button, which a move can make a drag; no window when there is
    // none
    VMessage press;
    unsigned long pressedButton = 0;

    // Windows
    VWindow* windowUnderCreation = nullptr;
    unsigned short nextMenuID = 100;
    std::vector<VModelessDialog*> dialogsUnderCreation;

    // OLE
    int oleInitializations = 0;
    vllist_header lockedServers;
    int oleApplicationInitializations = 0;
    VOleApplicationObject* oleApplication = nullptr;

    // The calling thread's record, if it has one.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local VClassPerThreadData* current;

    // Makes one for a thread that has none; null at the end of the process.
    static VClassPerThreadData* Create();
};

// The calling thread's record. Null when it has none and `create` is false, or when none can be
// made.
inline VClassPerThreadData* VGetClassPerThreadData(bool create) {
    return create && !VClassPerThreadData::current ? VClassPerThreadData::Create()
                                                   : VClassPerThreadData::current;
}

#pragma GCC visibility pop
