#pragma once

#include "oleauto.h"
#include "oleobject.h"

namespace platform {

class Awaited;
class Link;

// What each thread that uses objects has for itself.
struct Apartment {
    int uses = 0;  // calls of OleInitialize that weren't undone yet
    Held<IMessageFilter> filter;
    Held<IErrorInfo> error;
    const Link* awaited = nullptr;  // whose answer the thread waits for
    bool isPainting = false;        // during such a wait
    Awaited* questioned = nullptr;  // the wait that the filter is asked about
};

// The calling thread's.
Apartment& CurrentApartment();

}  // namespace platform
