// Hears the events of an object, and calls the member functions that were registered for them.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "ole2.h"
#include "oleobject.h"
#include "voleprogrammable.h"

// Handlers may let the source go, connect with another one, or delete whatever owns this object.
class VOleEventHandler {
public:
    VOleEventHandler();
    VOleEventHandler(const VOleEventHandler&) = delete;
    VOleEventHandler& operator=(const VOleEventHandler&) = delete;
    ~VOleEventHandler();

    // Hears the object's event interfaces, which may call at once, also before the last one is
    // connected.
    void Connect(IUnknown* object, const std::vector<IID>& interfaces);

    // The registered functions stay for the next object.
    void Disconnect();

    // As that of VOleProgrammableObject.
    void SetHandler(VObject* target, unsigned int eventInterface, DISPID id,
                    VOleEventMember handler);

private:
    class Sink;
    struct Handler {
        VObject* target = nullptr;
        VOleEventMember function;
    };

    Handler FindHandler(unsigned int eventInterface, DISPID id) const;

    std::map<std::pair<unsigned int, DISPID>, Handler> fHandlers;
    std::vector<platform::Held<Sink>> fSinks;
};
