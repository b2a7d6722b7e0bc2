/*
 * Exercises VVector, a growable list of object pointers, and VMTVector, its counterpart for use by
 * several threads. The elements are mostly counted or local objects, so the tests can tell when a
 * list deletes what it holds and when it must not. Positions, growth, comparison and copying come
 * first, then sorting and searching with callbacks, and finally two threads that work on the same
 * pair of lists. Null is a legal element throughout, which makes some results ambiguous to a
 * caller.
 */
#include "vvector.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <thread>
#include <vector>

namespace {

struct Item : VObject {
    // deleted may be null; when given, it must outlive the item, because the destructor counts
    // through it.
    explicit Item(int number, int* deleted = nullptr) : number(number), deleted(deleted) {}
    ~Item() override {
        if (deleted)
            ++*deleted;
    }

    int number;
    int* deleted;
};

struct Word : Item {
    using Item::Item;
};

// This overload is what makes a VVector<Word> compare by number. Item has none, so a VVector<Item>
// holding the same words compares by address.
bool VIsSameElement(const Word& a, const Word& b) {
    return a.number == b.number;
}

std::string Listed(const VVector<Item>& vector) {
    std::string list;
    for (Item* item : vector)
        list += item ? std::to_string(item->number) + ' ' : "- ";
    return list;
}

struct VVectorTest : testing::Test {
    // The items are members and not on the heap, so vector must never own them.
    Item one{1}, two{2}, three{3};
    VVector<Item> vector;
};

TEST_F(VVectorTest, InsertsAndRemovesByPosition) {
    EXPECT_EQ(vector.Append(&one), 0);
    EXPECT_EQ(vector.Insert(1, &three), 1);
    // Inserting at 1 moves three up to 2. A position equal to the count is allowed and appends, as
    // the line before shows; -1 and 5 lie outside of four elements and change nothing.
    EXPECT_EQ(vector.InsertAt(1, &two), 1);
    EXPECT_EQ(vector.Append(nullptr), 3);
    EXPECT_EQ(vector.Insert(-1, &one), -1);
    EXPECT_EQ(vector.Insert(5, &one), -1);
    EXPECT_EQ(Listed(vector), "1 2 3 - ");
    EXPECT_EQ(vector[-1], nullptr);
    EXPECT_EQ(vector[4], nullptr);

    // Negative positions count from the end: with four elements -4 is the first and -5 is outside.
    EXPECT_EQ(vector.RemoveAt(-5), nullptr);
    EXPECT_EQ(vector.RemoveAt(4), nullptr);
    EXPECT_EQ(vector.RemoveAt(-4), &one);
    // This succeeds, because the last element is itself null. The return value alone cannot tell
    // that from a failure; the list below does.
    EXPECT_EQ(vector.RemoveAt(-1), nullptr);
    EXPECT_EQ(vector.Remove(&two), &two);
    EXPECT_EQ(vector.Remove(&two), nullptr);
    EXPECT_EQ(Listed(vector), "3 ");
}

TEST_F(VVectorTest, GrowsByItsStep) {
    // A positive step is added each time, -1 doubles the capacity from 10 to 20 to 40, and 0
    // forbids growth.
    struct {
        int growBy;
        std::vector<int> capacities;
    } cases[] = {{10, {10, 20, 30, 40}}, {-1, {10, 20, 40}}, {0, {}}, {7, {7, 14, 21, 28, 35}}};
    for (auto& c : cases) {
        VVector<Item> grown(false, c.growBy);
        std::vector<int> capacities;
        // Append returns the new position, or -1 when it cannot grow, so with a step of 0 the loop
        // ends at once and no capacity is noted.
        for (int i = 0; i < 35 && grown.Append(&one) == i; ++i)
            if (capacities.empty() || capacities.back() != grown.GetCapacity())
                capacities.push_back(grown.GetCapacity());
        EXPECT_EQ(capacities, c.capacities) << c.growBy;
    }
}

TEST(VVector, FindsElementsAsTheirClassComparesThem) {
    Word stored(1), same(1), other(2);
    VVector<Word> words;
    words.Append(nullptr);
    words.Append(&stored);
    // Searching for null finds nothing, although the list holds one. Comparing whole lists does
    // match null with null.
    EXPECT_EQ(words.Index(nullptr), -1);
    EXPECT_EQ(words.Index(&other), -1);

    VVector<Word> equal;
    equal.Append(nullptr);
    equal.Append(&same);
    EXPECT_TRUE(words == equal);
    equal.Append(&other);
    EXPECT_TRUE(words != equal);

    // The argument only describes what to look for; the element that was stored comes back.
    EXPECT_EQ(words.Remove(&same), &stored);
    words.Clear(false);
    EXPECT_TRUE(words == VVector<Word>());

    VVector<Item> items;
    items.Append(&stored);
    EXPECT_EQ(items.Index(&same), -1);
}

TEST_F(VVectorTest, DeletesWhatItOwns) {
    int deleted = 0;
    {
        VVector<Item> owner(true);
        for (int i = 0; i < 3; ++i)
            owner.Append(new Item(i, &deleted));
        VVector<Item> copy = owner;
        // False clears the list without deleting, and the copy did not inherit ownership anyway.
        copy.Clear(false);
        EXPECT_EQ(deleted, 0);
        owner.Append(nullptr);
        // Removing hands the element back to the caller, even from an owner. The owner's end then
        // deletes the other two, giving 3, and has to skip the null.
        delete owner.RemoveAt(0);
        EXPECT_EQ(deleted, 1);
    }
    EXPECT_EQ(deleted, 3);
}

TEST_F(VVectorTest, LetsElementsRemoveThemselvesAsTheyEnd) {
    struct Member : VObject {
        explicit Member(VVectorBase& members) : members(members) { members.Append(this); }
        // Each destructor takes its element out of the list while ClearAndDestroy is still working
        // through it, so the clearing must not depend on a count or position read beforehand.
        ~Member() override { members.BaseRemove(this); }
        VVectorBase& members;
    };
    for (int i = 0; i < 3; ++i)
        new Member(vector);
    vector.ClearAndDestroy();
    EXPECT_EQ(vector.GetCount(), 0);
}

TEST_F(VVectorTest, CopiesPointersButNotFromAnEmptyOne) {
    vector.Append(&one);
    // Assigning an empty list is ignored and does not clear the target.
    vector = VVector<Item>();
    EXPECT_EQ(Listed(vector), "1 ");

    VVector<Item> fixed(false, 0);
    // Assignment makes the room it needs even where the step is 0, but the step itself stays, so
    // the Append that follows fails.
    fixed = vector;
    EXPECT_EQ(Listed(fixed), "1 ");
    EXPECT_EQ(fixed.Append(&two), -1);
}

TEST_F(VVectorTest, SortsSearchesAndWalks) {
    for (Item* item : {&two, &three, &one})
        vector.Append(item);
    // The callback receives the element pointers themselves, not pointers to them as with qsort.
    vector.DoSort([](const void* a, const void* b) {
        return static_cast<const Item*>(a)->number - static_cast<const Item*>(b)->number;
    });
    EXPECT_EQ(Listed(vector), "1 2 3 ");

    auto compare = [](const VObject* element, void* key) {
        // The search passes the element first and the key second, and expects a positive result
        // when the key belongs further on.
        return *static_cast<int*>(key) - static_cast<const Item*>(element)->number;
    };
    // Keys 0 and 4 are not in the list; vector[-1] and vector[3] are null as well, so they check
    // the result of a failed search.
    for (int key = 0; key < 5; ++key)
        EXPECT_EQ(vector.DoBSearch(compare, &key), vector[key - 1]) << key;

    int calls = 0;
    // The walk goes on while the callback returns true. The second call counts to 2 and returns
    // false, so three is not visited.
    auto stopAtSecond = [](const VObject*, void* calls) { return ++*static_cast<int*>(calls) < 2; };
    vector.DoIterate(stopAtSecond, &calls);
    EXPECT_EQ(calls, 2);
}

// Programs shuffle by it, and some compare wrongly.
TEST_F(VVectorTest, KeepsAllElementsWhenTheirComparisonContradictsItself) {
    std::vector<Item*> items;
    for (int i = 0; i < 500; ++i) {
        items.push_back(new Item(i));
        vector.Append(items.back());
    }
    for (auto compare : {+[](const void*, const void*) { return -1; },
                         +[](const void*, const void*) { return std::rand() % 3 - 1; }}) {
        vector.DoSort(compare);
        std::vector<Item*> sorted;
        for (Item* item : vector)
            sorted.push_back(item);
        // Any order is acceptable after such a sort. Ordering by number restores the original
        // sequence exactly when no pointer was lost or stored twice.
        std::ranges::sort(sorted, {}, &Item::number);
        EXPECT_EQ(sorted, items);
    }
    for (Item* item : items)
        delete item;
}

TEST(VMTVector, IsSharedByThreads) {
    constexpr int kSteps = 2000;
    VMTVector<Item> a, b;
    Item item(1);
    auto work = [&item](VMTVector<Item>& mine, VMTVector<Item>& other) {
        for (int i = 0; i < kSteps; ++i) {
            mine.Append(&item);
            other.Append(&item);
            // Should each assignment lock its target and then wait for its source, the two threads
            // could block each other forever.
            mine = other;  // the other thread does it the other way round
            // The count and the removal must see the same list. Without the lock, the other thread
            // could shorten it in between and make the position invalid.
            mine.Lock();
            EXPECT_EQ(mine.RemoveAt(mine.GetCount() - 1), &item);
            mine.Unlock();
        }
    };
    std::thread thread(work, std::ref(a), std::ref(b));
    work(b, a);
    thread.join();

    a = b;
    EXPECT_TRUE(a == b);
    a.Append(nullptr);
    EXPECT_TRUE(a != b);
}

TEST(VMTVector, OwnsElementsUnlessItIsACopy) {
    int deleted = 0;
    {
        VMTVector<Item> owner(true);
        owner.Append(new Item(1, &deleted));
        VMTVector<Item> copy = owner;
        // The copy goes first and must leave the item alone, or it would be deleted twice.
        copy.Append(nullptr);
    }
    EXPECT_EQ(deleted, 1);
}

}  // namespace
