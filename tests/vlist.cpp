#include "vlist.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>

namespace {

struct Guest : VListener {
    explicit Guest(char name, std::function<void()> called = {}) : name(name), called(called) {}
    static void Dispose(Guest* guest) { delete guest; }

    char name;
    std::function<void()> called;
};

using Guests = VListenerList<Guest>;

std::string CallAll(Guests& guests) {
    std::string names;
    Guests::Walk walk(guests);
    for (Guest* guest = guests.First(); guest; guest = walk.After(guest)) {
        names += guest->name;
        if (guest->called)
            guest->called();
    }
    return names;
}

TEST(VLList, LinksAndUnlinksRecordsAnywhere) {
    vllist_header list;
    vllist_node a, b, c;
    VLListInsert(&list, &c, &b);  // into an empty list, whatever stands before
    VLListPrefix(&list, &a);
    VLListSuffix(&list, &c);
    EXPECT_EQ(list.head, &a);
    EXPECT_EQ(a.next, &b);
    EXPECT_EQ(b.next, &c);
    EXPECT_EQ(c.prev, &b);
    EXPECT_EQ(list.tail, &c);

    EXPECT_EQ(VLListDelete(&list, &b), &b);
    EXPECT_EQ(a.next, &c);
    EXPECT_EQ(c.prev, &a);
    VLListDelete(&list, &a);
    VLListDelete(&list, &c);
    EXPECT_EQ(VLListDelete(&list, nullptr), nullptr);
    EXPECT_EQ(list.head, nullptr);
    EXPECT_EQ(list.tail, nullptr);
}

TEST(VListenerList, SurvivesWhatItsListenersDo) {
    Guests guests;
    Guest *b, *c;
    guests.Insert(nullptr, new Guest('a', [&] {
                      // Remove the one being called and the next one, within a walk of another's.
                      guests.Remove(guests.First());
                      EXPECT_EQ(CallAll(guests), "bcd");
                      guests.Remove(b);
                      guests.Insert(nullptr, new Guest('e'));
                  }));
    guests.Insert(nullptr, b = new Guest('b'));
    guests.Insert(nullptr, c = new Guest('c'));
    guests.Insert(nullptr, new Guest('d'));
    EXPECT_EQ(CallAll(guests), "acde");
    EXPECT_EQ(CallAll(guests), "cde");
    EXPECT_EQ(guests.First(), c);
}

TEST(VListenerList, MayBeDestroyedByItsListeners) {
    auto* guests = new Guests;
    guests->Insert(nullptr, new Guest('a', [&] {
                       Guests::Walk inner(*guests);
                       Guest* first = guests->First();
                       delete guests;
                       EXPECT_EQ(inner.After(first), nullptr);
                   }));
    guests->Insert(nullptr, new Guest('b'));
    EXPECT_EQ(CallAll(*guests), "a");
}

}  // namespace
