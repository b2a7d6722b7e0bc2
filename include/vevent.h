// Events. Whatever happens to an object of the library reaches the application as a numbered event,
// for which it registers member functions of its own objects:
//
//     button.SetEventHandler(ClickEvent, this, &OrderForm::Clicked);
//
//     bool OrderForm::Clicked(VObject* source, VEventData* data) {
//         Save();
//         return true;  // nobody else needs to know
//     }
#pragma once

#include "veventid.h"
#include "vforward.h"
#include "vhandler.h"
#include "vlist.h"
#include "vobject.h"

#pragma GCC visibility push(default)

class VLinkBase;

// Its last argument may also point to the record of the event in question, such as a
// VMouseEventData.
using VEventHandler = VMemberFunction<bool(VObject*, VEventData*)>;

// What a handler is told. The records of particular events extend it.
struct VEventData {
    VObject* source = nullptr;  // what the event happened to
    VEventHandler handler;
    VEventID eventID = NullEvent;
    long result = 0;  // the handler's answer, where the event asks for one
    void* userData = nullptr;
    int position = 0;  // among the handlers of the event
};

// An entry of a table of handlers, which ends with an empty one.
struct VEventHandlerList {
    VEventID eventID = NullEvent;
    VEventHandler handler;
    VObject* target = nullptr;  // null for the one that the table is installed with
    void* userData = nullptr;
};

// The base of everything that events happen to. The handlers of an event are called one after the
// other, the latest first, until one returns true.
//
// Handlers may do anything to the generator while it calls them: add and remove handlers, fire
// events, delete it. One that was removed is not called any more. One that was added takes part at
// once only if it stands behind the running one. A generator belongs to one thread; several may
// fire its events as long as none changes its handlers.
class VEventGenerator : public VObject {
    VCLASS(VEventGenerator, VObject)
public:
    // A registered handler.
    struct event_data : VListener {
        event_data(VEventID eventID, VObject* target, VEventHandler handler, void* userData,
                   const event_data* replaced = nullptr)
            : eventID(eventID), target(target), handler(handler), userData(userData),
              replaced(replaced) {}
        static void Dispose(event_data* record) { delete record; }
        static void* operator new(std::size_t size) noexcept;
        static void operator delete(void* record) noexcept;

        const VEventID eventID;
        VObject* const target;  // null for the generator itself, where its class shares the record
        const VEventHandler handler;
        void* const userData;
        const event_data* const replaced;  // the shared record in whose place this one stands
    };

    // Tells whether a generator still exists after calls that may have deleted it. Code that fires
    // an event, or calls what does, and then goes on with the object, asks first:
    //
    //     Guard self(*this);
    //     CallEventHandler(ClickEvent, this);
    //     if (!self)
    //         return;
    //
    // A guard is a local variable on the generator's thread. Any generator can be guarded, a
    // window's parent for example, and several times.
    class Guard;

    enum VEventNotice { NoticeAdded, NoticeRemoved, NoticeAllRemoved };

    VEventGenerator() = default;
    ~VEventGenerator() override;

    // The number of an event by its name, in any letter case. Names that the library doesn't know
    // get a number of their own, the same in the whole process.
    static VEventID EventID(const char* name);

    // Whether the calling thread is running a handler of the generator, or guards it.
    bool IsInUse() const { return fHandlers.IsBeingWalked(); }

    // Install and remove a table of handlers at once. The target, by default the generator itself,
    // stands for those that the table leaves open. Always true.
    bool SetEventHandlerList(const VEventHandlerList* list, VObject* target = nullptr);
    bool RemoveEventHandlerList(const VEventHandlerList* list, VObject* target = nullptr);

    // So many records of removed handlers are kept for new ones.
    static unsigned long GetCacheSize();
    static bool SetCacheSize(unsigned long size);
    static void FlushCache();

    // Fires an event: whether a handler returned true. The record is passed to the handlers, which
    // may change it; without one they get a plain VEventData. A result goes into the record first
    // and is taken from it in the end. So many handlers are passed over at the start.
    virtual bool CallEventHandler(VEventID id, VObject* source, VEventData* data = nullptr,
                                  long* result = nullptr, int start = 0) const;

    virtual bool HasEventHandler(VEventID id) const;

    virtual bool RemoveAllEventHandlers();

    // Removes the first handler of an event or all of them; false when there is none. The position
    // becomes 0 when one was removed, otherwise -1.
    virtual bool RemoveEventHandler(VEventID id, bool all = false, int* position = nullptr);

    // Removes a certain handler and tells where it stood; false and -1 when it isn't there.
    virtual bool RemoveEventHandler(VEventID id, VObject* target, VEventHandler handler,
                                    int* position = nullptr);

    // Registers a member function of the target; false when either is null or there is no memory.
    // Without a position it is called first. With one, as many handlers of the event are called
    // before it; all of them when there are fewer, or for -1.
    virtual bool SetEventHandler(VEventID id, VObject* target, VEventHandler handler,
                                 void* userData = nullptr, const int* position = nullptr);

    // The first handler of an event, or the one behind another. When there is none, the result is
    // false and everything becomes null.
    virtual bool GetEventHandler(VEventID id, VObject** target, VEventHandler* handler,
                                 void** userData = nullptr, VEventHandler after = nullptr) const;

    // For code that fires an event often: the first handler's record, null when there is none, and
    // the call that starts there.
    virtual event_data* FindEvent(VEventID id) const;
    virtual bool FastCallEventHandler(event_data* first, VObject* source,
                                      VEventData* data = nullptr, long* result = nullptr,
                                      int start = 0) const;

    // Told after handlers of an event were added or removed. The event is NullEvent when all were.
    virtual void EventNotice(VEventID id, VEventNotice notice);

protected:
    // For constructors: installs a table for all objects of a class at once. They share it, so each
    // pays only for handlers that it adds or removes itself. The table has neither targets nor an
    // end before that of the process.
    void ShareEventHandlerList(const VEventHandlerList* table);

    // Removes the handlers that are member functions of the generator itself. A destructor calls it
    // before it does what fires events: they may belong to a derived class, which is gone.
    void RemoveOwnEventHandlers();

private:
    friend class VLinkBase;
    struct Defaults;

    using Handlers = VListenerList<event_data>;
    static constexpr int kMostDefaults = 64;

    event_data* FindFirst(VEventID id) const {
        event_data* record = fHandlers.First();
        while (record && record->eventID < id)
            record = Handlers::After(record);
        if (record && record->eventID == id)
            return record;
        return fDefaults ? FindDefault(id) : nullptr;
    }
    event_data* FindDefault(VEventID id) const;
    void ReplaceDefaults(VEventID id);  // by records of the generator's own
    void ReplaceAllDefaults();
    event_data* FindReplacement(event_data* shared) const;  // itself as long as there is none
    event_data* Renew(event_data* first) const;
    bool Fire(event_data* first, VEventID id, VObject* source, VEventData* data, long* result,
              int start) const;
    bool CallSpied(event_data* first, VObject* source, VEventData& data, int start) const;
    bool CallHandlers(event_data* first, VObject* source, VEventData& data, int start) const;

    mutable Handlers fHandlers;  // by event; those of one event in the order of their calls
    uint32_t fEventMask = 0;     // a bit for each event that ever had a handler, modulo 32
    const Defaults* fDefaults = nullptr;
    uint64_t fReplacedDefaults = 0;  // a bit for each
    mutable VLinkBase* fLinks = nullptr;
};

class VEventGenerator::Guard {
public:
    explicit Guard(const VEventGenerator& generator) : fWalk(generator.fHandlers) {}
    explicit operator bool() const { return fWalk.IsAlive(); }

    static void* operator new(std::size_t) = delete;

private:
    Handlers::Walk fWalk;
};

class VLinkBase {
protected:
    VLinkBase() = default;
    ~VLinkBase() { LinkTo(nullptr); }
    void LinkTo(const VEventGenerator* target);

    const VEventGenerator* fTarget = nullptr;

private:
    friend class VEventGenerator;

    VLinkBase* fNext = nullptr;
    VLinkBase** fPrevious = nullptr;  // what points to this one
};

// A pointer to a generator that doesn't own it, and becomes null when it is deleted. It belongs to
// the generator's thread.
template <class T>
class VLink : VLinkBase {
public:
    VLink() = default;
    VLink(T* target) { LinkTo(target); }
    VLink(const VLink& other) { LinkTo(other.fTarget); }
    VLink& operator=(const VLink& other) {
        LinkTo(other.fTarget);
        return *this;
    }

    operator T*() const { return static_cast<T*>(const_cast<VEventGenerator*>(fTarget)); }
    T* operator->() const { return *this; }
};

// The record of a NotifyEvent of the spy.
struct VSpyEventData : VEventData {
    explicit VSpyEventData(VEventData* event) : event(event) {}

    bool before = true;    // the event's handlers have yet to run
    bool handled = false;  // afterwards: whether one of them returned true
    bool skip = false;     // set beforehand to keep them from running
    VEventData* const event;
};

// Watches all events of the process. A handler for NotifyEvent that is registered with GetSpy() is
// told of each one before and after its handlers run, on the thread that it happens on.
class VEventGeneratorSpy : public VEventGenerator {
public:
    static VEventGeneratorSpy* GetSpy();

    // Whether somebody is told of the object's events.
    static bool CanSpy(const VObject* object) {
        return _canSpy.load(std::memory_order_relaxed) && object != GetSpy();
    }

    // The name behind an event's number, or else the default. A name that the application made up
    // is valid until the thread's next call.
    static const char* EventName(VEventID id, const char* defaultName = "");

    void EventNotice(VEventID id, VEventNotice notice) override;

private:
    static std::atomic<bool> _canSpy;
};

#pragma GCC visibility pop
