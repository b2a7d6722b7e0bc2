/*
 * Checks the small value types for points, rectangles, ranges and times at their limits:
 * conversion to and from the platform's structures, edges, negative extents and values out of
 * range. The tests need no window and share no state.
 */
#include "vvalues.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

TEST(VPoint, ConvertsToAndFromThePlatformsPoints) {
    EXPECT_EQ(VPoint(POINTS{-1, -2}), VPoint(-1, -2));
    // Only the low 16 bits of each coordinate are kept: 70000 - 65536 = 4464.
    POINTS cut = VPoint(70000, -70000).GetPOINTS();
    EXPECT_EQ(VPoint(cut), VPoint(4464, -4464));
    // The squares add up to 250000000000, more than 32 bits hold.
    EXPECT_EQ(VPoint(0, 0).CalculateDistance({-300000, 400000}), 500000);
}

TEST(VRect, HoldsOriginAndExtent) {
    VRect rect(RECT{10, 20, 30, 60});
    EXPECT_EQ(rect, VRect(10, 20, 20, 40));
    EXPECT_EQ(VRect(rect.GetRECT()), rect);

    // The right and bottom edges belong to the rectangle: 10 + 20 = 30 and 20 + 40 = 60.
    EXPECT_TRUE(rect.Contains({30, 60}));
    EXPECT_FALSE(rect.Contains({9, 60}));
    EXPECT_FALSE(VRect(10, 20, -5, 5).Contains({8, 22}));

    VRect turned(10, 20, -5, 5);
    turned.Normalize();
    EXPECT_EQ(turned, VRect(10, 20, 5, 5));
}

TEST(VRect, IntersectsAndUnites) {
    // Rectangles that merely touch do intersect, with a width of 0. A width of -10 counts as 10,
    // and an empty rectangle still draws the union to (0, 0).
    struct {
        VRect a, b, both, either;
        bool intersect;
    } cases[] = {
        {{0, 0, 10, 10}, {5, 2, 10, 3}, {5, 2, 5, 3}, {0, 0, 15, 10}, true},
        {{0, 0, 10, 10}, {10, 0, 5, 5}, {10, 0, 0, 5}, {0, 0, 15, 10}, true},
        {{0, 0, 10, 10}, {11, 0, 5, 5}, {}, {0, 0, 16, 10}, false},
        {{0, 0, 10, 10}, {5, 2, -10, 3}, {5, 2, 5, 3}, {0, 0, 15, 10}, true},
        {{}, {10, 10, 5, 5}, {}, {0, 0, 15, 15}, false},
    };
    for (auto& c : cases) {
        EXPECT_EQ(c.a.Intersects(c.b), c.intersect);
        VRect both = c.a, either = c.a;
        EXPECT_EQ(both.IntersectWith(c.b), c.intersect);
        EXPECT_EQ(both, c.both);
        either.UnionWith(c.b);
        EXPECT_EQ(either, c.either);
    }
}

TEST(VRange, IsEmptyAtFirst) {
    VRange range;
    EXPECT_FALSE(range.InsideRange(0));
    EXPECT_TRUE(range.AboveRange(0));
    EXPECT_FALSE(range.BelowRange(0));
    EXPECT_EQ(range.GetDistance(), -1);
    EXPECT_TRUE(VRange(3, 3).InsideRange(3));
}

TEST(VTime, ConvertsToAndFromAutomationDates) {
    struct {
        double date;
        // The third field is the day of the week. In -1.25 the whole part goes back a day from 30
        // December 1899, but the fraction counts forward: 29 December, 6:00.
        SYSTEMTIME time;
    } cases[] = {
        {0, {1899, 12, 6, 30, 0, 0, 0, 0}},
        {2.5, {1900, 1, 1, 1, 12, 0, 0, 0}},
        {-1.25, {1899, 12, 5, 29, 6, 0, 0, 0}},
        {36526 + 86399.999 / 86400, {2000, 1, 6, 1, 23, 59, 59, 999}},
        {-657434, {100, 1, 5, 1, 0, 0, 0, 0}},
        {2958465, {9999, 12, 5, 31, 0, 0, 0, 0}},
    };
    for (auto& c : cases) {
        VTime time(c.date);
        EXPECT_EQ(std::memcmp(&time, &c.time, sizeof c.time), 0) << c.date;
        EXPECT_DOUBLE_EQ(VTime(c.time), c.date);
    }
    // As a double 2958465.9999999999 rounds to 2958466.0, so it is past the last day too.
    for (double date : {-657435.0, 2958466.0, 2958465.9999999999, 1e300, 0.0 / 0.0})
        EXPECT_EQ(VTime(date).wYear, 0) << date;
    EXPECT_EQ(VTime(), 0.0);
    EXPECT_EQ(VTime(SYSTEMTIME{2001, 2, 0, 29, 0, 0, 0, 0}), 0.0);
}

}  // namespace
