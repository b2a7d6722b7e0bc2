/*
 * Checks region objects against shapes small enough to work out by hand: single rectangles, the
 * overlap of two, and a pair of triangles. Answers are read back as bounds, hit tests or equality.
 * The combining test depends on its order, because the result must exist before it can receive
 * anything.
 */
#include "vregion.h"

#include <gtest/gtest.h>

#include "varray.h"
#include "vvalues.h"
#include "wingdi.h"

namespace {

TEST(VRegion, TellsItsBoundsAndWhetherItIsMoreThanARectangle) {
    bool complex = true;
    EXPECT_EQ(VRegion(VRect(1, 2, 10, 20)).GetBoundingRectangle(&complex), VRect(1, 2, 10, 20));
    EXPECT_FALSE(complex);
    EXPECT_EQ(VRegion(VRect(1, 2, 10, 20), true).GetBoundingRectangle(&complex),
              VRect(1, 2, 10, 20));
    EXPECT_TRUE(complex);
    EXPECT_EQ(VRegion().GetBoundingRectangle(), VRect());
}

TEST(VRegion, CombinesIntoOneThatExists) {
    const VRegion left(VRect(0, 0, 10, 10)), right(VRect(5, 0, 10, 10));
    VRegion result;
    EXPECT_FALSE(result.Combine(left, right, RGN_AND));
    ASSERT_TRUE(result.Create(VRect()));
    EXPECT_FALSE(result.Offset({1, 1})) << "empty";
    EXPECT_TRUE(result.Combine(left, right, RGN_AND));
    // Rectangles are x, y, width and height: columns 0 to 9 and 5 to 14 share 5 to 9, five wide.
    // Moved by one they are 6 to 10, so 10 hits and 11 misses.
    EXPECT_EQ(result, VRegion(VRect(5, 0, 5, 10)));
    EXPECT_TRUE(result.Offset({1, 0}));
    EXPECT_TRUE(result.Intersects(VPoint(10, 0)));
    EXPECT_FALSE(result.Intersects(VPoint(11, 0)));
    EXPECT_FALSE(result.Intersects(VRect(0, 0, 6, 10)));
    EXPECT_TRUE(VRegion::IsValidHandle(result.GetHandle(), false));
}

TEST(VRegion, IsMadeOfPolygonsThatHaveTheirPoints) {
    VArray<VPoint> points;
    points.SetCount(6);
    const VPoint triangles[] = {{0, 0}, {10, 0}, {0, 10}, {20, 0}, {30, 0}, {20, 10}};
    for (int i = 0; i < 6; i++)
        points[i] = triangles[i];
    VArray<int> counts;
    counts.SetCount(2);
    counts[0] = counts[1] = 3;
    VRegion region(points, counts, ALTERNATE);
    EXPECT_TRUE(region.Intersects(VPoint(1, 1)));
    EXPECT_FALSE(region.Intersects(VPoint(15, 1)));
    EXPECT_TRUE(region.Intersects(VPoint(21, 1)));
    // Three and four make seven points where the array has six, so creation has to refuse.
    counts[1] = 4;
    EXPECT_FALSE(region.Create(points, counts, ALTERNATE));
    counts[1] = -1;
    EXPECT_FALSE(region.Create(points, counts, ALTERNATE));
}

}  // namespace
