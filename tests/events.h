// Writes down what happens to the objects of a test, and handles it:
//
//     Events events;
//     events.Name(form, "form");
//     events.On<VMouseEventData>(form, MouseMoveEvent, [&](auto& mouse) { return mouse.x > 5; });
//     form.Create(nullptr);
//     EXPECT_EQ(events.Take(), "form.CreateEvent form.ResizeEvent");
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <type_traits>
#include <utility>

#include "testing.h"
#include "vevent.h"
#include "vmessage.h"
#include "vthread.h"

// Handles the messages that wait, as a program does, and has the person see the result.
inline void HandleMessages() {
    VMessage message;
    while (VCurrentThread::FetchMessage(message, false, false, nullptr, 0, 0, false) > 0) {
        bool dispatch = false;
        VCurrentThread::FetchMessage(message, true, true, nullptr, 0, 0, true, &dispatch);
        if (dispatch)
            VCurrentThread::DispatchMessage(message);
    }
    testing_platform::Settle();
}

class Events : public VObject {
public:
    Events() { VEventGeneratorSpy::GetSpy()->SetEventHandler(NotifyEvent, this, &Events::Hear); }
    ~Events() override { VEventGeneratorSpy::GetSpy()->RemoveAllEventHandlers(); }

    // Names the source of events; those of other objects aren't heard, nor is every message.
    void Name(const VObject& object, std::string name) { fNames[&object] = std::move(name); }

    std::string Take() { return std::exchange(fHeard, {}); }

    // The object must outlive its last event, or else end before this one does.
    template <class Record = VEventData>
    void On(VEventGenerator& source, VEventID id,
            std::type_identity_t<std::function<bool(Record&)>> handler) {
        fHandlers.push_back([handler = std::move(handler)](VEventData* data) {
            return handler(*static_cast<Record*>(data));
        });
        source.SetEventHandler(id, this, &Events::Handle, &fHandlers.back());
    }

private:
    using Handler = std::function<bool(VEventData*)>;

    bool Hear(VObject* source, VSpyEventData* notice) {
        const auto found = fNames.find(source);
        const VEventID id = notice->event->eventID;
        const bool isMessage = id == BeforeProcessingEvent || id == AfterProcessingEvent;
        if (notice->before && found != fNames.end() && !isMessage)
            fHeard += (fHeard.empty() ? "" : " ") + found->second + '.' +
                      VEventGeneratorSpy::EventName(id);
        return false;
    }
    bool Handle(VObject*, VEventData* data) {
        return (*static_cast<Handler*>(data->userData))(data);
    }

    std::map<const VObject*, std::string> fNames;
    std::deque<Handler> fHandlers;
    std::string fHeard;
};
