#pragma once

#include <atomic>
#include <cstdint>

class VOleClassManager;

// What keeps a program or shared object: its objects, the locks of clients that want it to run, and
// for shared objects also the factories that clients hold. Several threads count them, perhaps
// after the manager has gone.
struct VOleServerUsers {
    std::atomic<VOleClassManager*> manager;
    std::atomic<uint32_t> objects = 0;
    std::atomic<uint32_t> locks = 0;
    std::atomic<uint32_t> factories = 0;
};
