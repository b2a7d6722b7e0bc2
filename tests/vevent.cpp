#include "vevent.h"

#include <algorithm>
#include <deque>
#include <gtest/gtest.h>
#include <list>
#include <memory>
#include <random>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "vmodule.h"
#include "vperthread.h"
#include "vspydll.h"
#include "vstring.h"
#include "vwindow.h"

namespace {

// Writes down its calls: the name that it was registered with, and its position.
struct Listener : VObject {
    bool Listen(VObject*, VEventData* data) {
        calls += static_cast<const char*>(data->userData) + std::to_string(data->position) + ' ';
        return false;
    }
    bool ListenAndTake(VObject* source, VEventData* data) {
        Listen(source, data);
        return true;
    }

    std::string calls;
};

struct VEventGeneratorTest : testing::Test {
    void Add(const char* name, int position) {
        generator.SetEventHandler(ClickEvent, &listener, &Listener::Listen, const_cast<char*>(name),
                                  &position);
    }
    std::string Fire(int start = 0) {
        listener.calls.clear();
        generator.CallEventHandler(ClickEvent, &generator, nullptr, nullptr, start);
        return listener.calls;
    }

    VEventGenerator generator;
    Listener listener;
};

TEST_F(VEventGeneratorTest, CallsHandlersInTheirOrderUntilOneTakesTheEvent) {
    Add("a", 0);
    Add("b", 0);
    Add("c", 1);
    Add("d", -1);
    Add("e", 9);
    EXPECT_EQ(Fire(), "b0 c1 a2 d3 e4 ");
    EXPECT_EQ(Fire(3), "d3 e4 ");

    char name[] = "t";
    generator.SetEventHandler(ClickEvent, &listener, &Listener::ListenAndTake, name);
    EXPECT_EQ(Fire(), "t0 ");
    EXPECT_FALSE(generator.SetEventHandler(ClickEvent, nullptr, &Listener::Listen));
    EXPECT_FALSE(generator.CallEventHandler(PageUnselectEvent, &generator));  // shares a bit
}

TEST_F(VEventGeneratorTest, FindsAndRemovesHandlers) {
    int position = 5;
    EXPECT_FALSE(generator.RemoveEventHandler(ClickEvent, false, &position));
    EXPECT_EQ(position, -1);

    Add("a", -1);
    generator.SetEventHandler(ClickEvent, &listener, &Listener::ListenAndTake, this);
    generator.SetEventHandler(CloseEvent, &listener, &Listener::Listen);
    VObject* target;
    VEventHandler handler;
    void* userData;
    EXPECT_TRUE(generator.GetEventHandler(ClickEvent, &target, &handler, &userData));
    EXPECT_TRUE(handler == &Listener::ListenAndTake && target == &listener && userData == this);
    EXPECT_TRUE(generator.GetEventHandler(ClickEvent, &target, &handler, nullptr, handler));
    EXPECT_TRUE(handler == &Listener::Listen);
    EXPECT_FALSE(generator.GetEventHandler(ClickEvent, &target, &handler, nullptr, handler));
    EXPECT_TRUE(!handler && !target);

    EXPECT_FALSE(generator.RemoveEventHandler(ClickEvent, &generator, &Listener::Listen));
    EXPECT_TRUE(generator.RemoveEventHandler(ClickEvent, &listener, &Listener::Listen, &position));
    EXPECT_EQ(position, 1);
    EXPECT_TRUE(generator.RemoveEventHandler(ClickEvent, true));
    EXPECT_FALSE(generator.HasEventHandler(ClickEvent));
    EXPECT_TRUE(generator.RemoveAllEventHandlers());
    EXPECT_FALSE(generator.HasEventHandler(CloseEvent));
}

// Programs keep what FindEvent found, and call it from handlers, too.
TEST_F(VEventGeneratorTest, SkipsAHandlerThatWasRemovedDuringTheEvent) {
    struct Remover : VObject {
        bool Remove(VObject*, VEventData*) {
            if (std::exchange(isDone, true))
                return false;
            test.generator.RemoveEventHandler(ClickEvent, &test.listener, &Listener::Listen);
            test.generator.FastCallEventHandler(found, &test.generator);
            return false;
        }
        explicit Remover(VEventGeneratorTest& test) : test(test) {}
        VEventGeneratorTest& test;
        decltype(generator.FindEvent(0)) found = nullptr;
        bool isDone = false;
    } remover(*this);
    Add("removed", 0);
    remover.found = generator.FindEvent(ClickEvent);
    Add("kept", 1);
    generator.SetEventHandler(ClickEvent, &remover, &Remover::Remove);
    EXPECT_EQ(Fire(), "kept0 kept1 ");
}

TEST_F(VEventGeneratorTest, InstallsTablesOfHandlers) {
    struct Counter : VEventGenerator {
        bool Count(VObject*, VEventData* data) {
            count += *static_cast<int*>(data->userData);
            return false;
        }
        int count = 0;
    };
    Counter counter, other;
    int one = 1, ten = 10;
    const VEventHandlerList table[] = {
        {ClickEvent, &Counter::Count, nullptr, &one},
        {ClickEvent, &Counter::Count, &other, &ten},
        {},
    };
    counter.SetEventHandlerList(table);
    counter.CallEventHandler(ClickEvent, &counter);
    EXPECT_EQ(counter.count, 1);
    EXPECT_EQ(other.count, 10);
    counter.RemoveEventHandlerList(table);
    EXPECT_FALSE(counter.HasEventHandler(ClickEvent));
}

TEST(VEventGenerator, GivesHandlersTheRecordOfTheEvent) {
    struct ChoiceData : VEventData {
        int choice = 0;
    };
    struct Chooser : VObject {
        bool Choose(VObject* source, ChoiceData* data) {
            EXPECT_EQ(source, data->source);
            data->choice = data->eventID;
            data->result *= 2;
            return true;
        }
        bool Nested(VObject*, VEventData*) {
            nesting = VGetClassPerThreadData(false)->eventNesting;
            return false;
        }
        int nesting = 0;
    };
    VEventGenerator generator;
    Chooser chooser;
    generator.SetEventHandler(SelectEvent, &chooser, &Chooser::Choose);
    ChoiceData data;
    long result = 7;
    EXPECT_TRUE(generator.CallEventHandler(SelectEvent, &chooser, &data, &result));
    EXPECT_EQ(data.choice, SelectEvent);
    EXPECT_EQ(result, 14);

    generator.SetEventHandler(ChangeEvent, &chooser, &Chooser::Nested);
    EXPECT_FALSE(generator.FastCallEventHandler(generator.FindEvent(ChangeEvent), nullptr, nullptr,
                                                &result));
    EXPECT_EQ(result, 14);
    EXPECT_EQ(chooser.nesting, 1);
    EXPECT_EQ(VGetClassPerThreadData(false)->eventNesting, 0);
    EXPECT_FALSE(generator.FastCallEventHandler(nullptr, nullptr));
}

// Random series of whatever handlers may do while they are called, beside a plain list of who has
// to be called next.
class RandomActions : public testing::TestWithParam<unsigned> {
protected:
    struct Actor : VObject {
        explicit Actor(RandomActions& test) : test(test) {}
        bool Act(VObject*, VEventData*) { return test.Called(this, &Actor::Act); }
        bool PassOn(VObject*, VEventData*) {
            test.Act();
            return true;
        }
        RandomActions& test;
    };

    // Has handlers from the beginning.
    struct Generator : VEventGenerator {
        explicit Generator(RandomActions& test) : test(test) {
            for (auto table : {kFirst, kSecond}) {
                ShareEventHandlerList(table);
                for (auto entry = table; entry->handler; ++entry)
                    test.fModel->handlers.insert(test.Find(entry->eventID),
                                                 {entry->eventID, this, entry->handler});
            }
        }
        template <int number>
        bool Act(VObject*, VEventData*) {
            return test.Called(this, &Generator::Act<number>);
        }
        RandomActions& test;

        static inline const VEventHandlerList kFirst[] = {
            {32, &Generator::Act<0>}, {0, &Generator::Act<1>}, {0, &Generator::Act<2>}, {}};
        static inline const VEventHandlerList kSecond[] = {
            {0, &Generator::Act<3>}, {33, &Generator::Act<4>}, {}};
    };

    struct Handler {
        VEventID event;
        VObject* target;
        VEventHandler function;
        bool isRemoved = false;
    };
    using Handlers = std::list<Handler>;

    // A generator as it should be. Removed handlers keep their places while events are fired.
    struct Model {
        std::list<Handler> handlers;
        int running = 0;
        bool isDeleted = false;
    };

    struct Firing {
        std::shared_ptr<Model> model;
        VEventID event;
        Handlers::iterator next;  // or the handler that is running
        bool isRunning = false;
        bool isHandled = false;
    };

    int Random(int count) { return fRandom() % count; }
    VEventID RandomEvent() { return 32 * Random(2) + Random(2); }  // some share a bit of the mask

    // The place of the first handler of an event or a later one.
    Handlers::iterator Find(VEventID event) {
        return std::ranges::find_if(fModel->handlers,
                                    [=](const Handler& handler) { return handler.event >= event; });
    }

    Handler* NextToBeCalled(Firing& firing) {
        if (firing.isRunning)
            ++firing.next;
        firing.isRunning = false;
        while (firing.next != firing.model->handlers.end() && firing.next->isRemoved)
            ++firing.next;
        bool isFound =
            firing.next != firing.model->handlers.end() && firing.next->event == firing.event;
        return isFound ? &*firing.next : nullptr;
    }

    void Fire() {
        VEventID event = RandomEvent();
        std::shared_ptr<Model> model = fModel;
        fFirings.push_back({model, event, Find(event)});
        ++model->running;
        VEventGenerator::Guard guard(*fGenerator);
        bool isHandled = fGenerator->CallEventHandler(event, fGenerator.get());
        --model->running;
        EXPECT_EQ(bool(guard), !model->isDeleted);
        Firing firing = fFirings.back();
        fFirings.pop_back();

        EXPECT_EQ(isHandled, firing.isHandled);
        EXPECT_TRUE(isHandled || model->isDeleted || !NextToBeCalled(firing));
        if (model->running == 0)
            model->handlers.remove_if([](const Handler& handler) { return handler.isRemoved; });
    }

    bool Called(VObject* target, VEventHandler function) {
        Firing& firing = fFirings.back();
        EXPECT_FALSE(firing.model->isDeleted);
        Handler* expected = NextToBeCalled(firing);
        EXPECT_TRUE(expected && expected->target == target && expected->function == function);
        firing.isRunning = true;
        bool isHandled = firing.isHandled = Random(8) == 0;
        for (int actions = Random(4); actions > 0 && fActions < 500; --actions)
            Act();
        return isHandled;
    }

    void Act() {
        ++fActions;
        switch (Random(13)) {
        case 0:
        case 1:
        case 2:
        case 3: return Add();
        case 4:
        case 5:
        case 6: return Remove();
        case 7: return RemoveSome(RandomEvent(), Random(2));
        case 8: return RemoveEverything();
        case 9: return Random(4) ? Fire() : Replace();
        case 10: return ActThroughAnother();
        default: return Fire();
        }
    }

    void Add() {
        fActors.emplace_back(*this);
        VEventID event = RandomEvent();
        int last = -1;
        bool isFirst = Random(2);
        fGenerator->SetEventHandler(event, &fActors.back(), &Actor::Act, nullptr,
                                    isFirst ? nullptr : &last);
        fModel->handlers.insert(Find(isFirst ? event : event + 1),
                                {event, &fActors.back(), &Actor::Act});
    }

    void Remove() {
        if (fModel->handlers.empty())
            return;
        Handler& handler = *std::next(fModel->handlers.begin(), Random(fModel->handlers.size()));
        EXPECT_EQ(fGenerator->RemoveEventHandler(handler.event, handler.target, handler.function),
                  !handler.isRemoved);
        handler.isRemoved = true;
    }

    void RemoveSome(VEventID event, bool all) {
        bool isFound = false;
        for (Handler& handler : fModel->handlers)
            if (handler.event == event && !handler.isRemoved && (all || !isFound))
                isFound = handler.isRemoved = true;
        EXPECT_EQ(fGenerator->RemoveEventHandler(event, all), isFound);
        EXPECT_TRUE(!all || !fGenerator->HasEventHandler(event));
    }

    void RemoveEverything() {
        fGenerator->RemoveAllEventHandlers();
        for (Handler& handler : fModel->handlers)
            handler.isRemoved = true;
    }

    void Replace() {
        fModel->isDeleted = true;
        fModel = std::make_shared<Model>();
        fGenerator = std::make_unique<Generator>(*this);
    }

    // The next action happens while another generator calls its handler.
    void ActThroughAnother() {
        Actor actor(*this);
        VEventGenerator other;
        other.SetEventHandler(NotifyEvent, &actor, &Actor::PassOn);
        EXPECT_TRUE(other.CallEventHandler(NotifyEvent, &other));
    }

    std::minstd_rand fRandom{GetParam()};
    std::shared_ptr<Model> fModel = std::make_shared<Model>();
    std::unique_ptr<VEventGenerator> fGenerator = std::make_unique<Generator>(*this);
    std::deque<Actor> fActors;
    std::vector<Firing> fFirings;
    int fActions = 0;
};

TEST_P(RandomActions, AgreeWithASimpleModel) {
    VEventGenerator::SetCacheSize(0);  // so that the sanitizer sees each record's end
    for (int round = 0; round < 200; ++round) {
        fActions = 0;
        while (fActions < 100)
            Act();
        EXPECT_EQ(VGetClassPerThreadData(true)->eventNesting, 0);
    }
    VEventGenerator::SetCacheSize(50);
}

INSTANTIATE_TEST_SUITE_P(VEventGenerator, RandomActions, testing::Range(1u, 9u));

TEST(VEventGenerator, CanDropItsOwnHandlers) {
    struct Own : VEventGenerator {
        using VEventGenerator::RemoveOwnEventHandlers;
        bool Count(VObject*, VEventData*) {
            ++count;
            return false;
        }
        int count = 0;
    } own, other;
    for (Own* target : {&own, &other, &own})
        own.SetEventHandler(ClickEvent, target, &Own::Count);
    own.RemoveOwnEventHandlers();
    own.CallEventHandler(ClickEvent, &own);
    EXPECT_EQ(own.count, 0);
    EXPECT_EQ(other.count, 1);
}

TEST(VLink, BecomesNullWithItsTarget) {
    auto generator = std::make_unique<VEventGenerator>();
    VLink<VEventGenerator> links[4];
    links[0] = generator.get();
    {
        VLink<VEventGenerator> passing = links[0];
        links[1] = passing;
        links[2] = passing;
    }
    links[1] = nullptr;
    EXPECT_EQ(links[0], generator.get());
    EXPECT_EQ(links[1], nullptr);
    EXPECT_EQ(links[2], generator.get());
    generator.reset();
    for (auto& link : links)
        EXPECT_EQ(link, nullptr);
}

TEST(VEventGenerator, MayBeFiredByManyThreads) {
    struct Counter : VObject {
        bool Count(VObject*, VEventData*) {
            ++count;
            return false;
        }
        std::atomic<int> count = 0;
    } counter;
    VEventGenerator generator;
    for (int i = 0; i < 3; ++i)
        generator.SetEventHandler(BeforeProcessingEvent, &counter, &Counter::Count);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 1000; ++n)
                generator.CallEventHandler(BeforeProcessingEvent, &generator);
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(counter.count, 12000);
}

TEST(VEventGenerator, NumbersEventsByTheirNames) {
    EXPECT_EQ(VEventGenerator::EventID("clickevent"), ClickEvent);
    EXPECT_EQ(VEventGenerator::EventID("DatabaseErrorEvent"), 189);
    EXPECT_STREQ(VEventGeneratorSpy::EventName(ClickEvent), "ClickEvent");
    EXPECT_STREQ(VEventGeneratorSpy::EventName(BeforeProcessingEvent), "BeforeProcessingEvent");

    VEventID own = VEventGenerator::EventID("OrderArrivedEvent");
    EXPECT_GE(own, 0xC000);
    EXPECT_EQ(VEventGenerator::EventID("orderarrivedevent"), own);
    EXPECT_STREQ(VEventGeneratorSpy::EventName(own), "OrderArrivedEvent");
    for (VEventID unknown : {-1, 0x1000, 0xFFFF})
        EXPECT_STREQ(VEventGeneratorSpy::EventName(unknown, "?"), "?");
}

TEST(VEventGeneratorSpy, SeesAllEventsAndMayStopThem) {
    struct Spy : VObject {
        bool Notice(VObject*, VSpyEventData* notice) {
            seen += VEventGeneratorSpy::EventName(notice->event->eventID);
            seen += notice->before ? "? " : notice->handled ? "! " : ". ";
            notice->skip = skip;
            return false;
        }
        std::string seen;
        bool skip = false;
    } spy;
    VEventGenerator generator;
    Listener listener;
    char name[] = "x";
    generator.SetEventHandler(OKEvent, &listener, &Listener::ListenAndTake, name);
    VEventGeneratorSpy::GetSpy()->SetEventHandler(NotifyEvent, &spy, &Spy::Notice);

    EXPECT_TRUE(generator.CallEventHandler(OKEvent, &generator));
    EXPECT_FALSE(generator.CallEventHandler(HelpEvent, &generator));
    spy.skip = true;
    EXPECT_FALSE(generator.CallEventHandler(OKEvent, &generator));
    EXPECT_EQ(listener.calls, "x0 ");
    EXPECT_EQ(spy.seen, "OKEvent? OKEvent! HelpEvent? HelpEvent. OKEvent? OKEvent. ");

    VEventGeneratorSpy::GetSpy()->RemoveAllEventHandlers();
    EXPECT_TRUE(generator.CallEventHandler(OKEvent, &generator));
    EXPECT_FALSE(VEventGeneratorSpy::CanSpy(&generator));
}

TEST(VSpyDLL, ComesIntoProgramsThatAllowIt) {
    VWindow window;
    ASSERT_TRUE(window.Create(nullptr));
    auto ask = [&](const char* name) {
        return VSpyDLL::SendSpyLoadDLLMessage(window.GetHandle(), name);
    };
    EXPECT_EQ(ask("Spy.dll"), 0);
    EXPECT_EQ(VModule::FindHandle("spy"), nullptr);
    VSpyDLL::SetAllowSpyDLLLoad(true);
    EXPECT_EQ(ask("Spy.dll"), 42);
    EXPECT_EQ(ask("no such module"), 0);
    EXPECT_EQ(ask("ODBC32"), 0);  // a module without the entry point
    VSpyDLL::SetAllowSpyDLLLoad(false);
    EXPECT_EQ(ask("Spy.dll"), 0);
}

}  // namespace
