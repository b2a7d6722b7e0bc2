// Values that are kept for each thread.
#pragma once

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

    // Frees all slots, the library's own as well, and makes no new values meanwhile. This happens
    // when the process ends.
    static void DeallocateAll();
};
