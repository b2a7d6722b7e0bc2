// Small values that are passed by value: points, sizes, rectangles, ranges and times. Their fields
// may be read and written directly.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)

class VPoint {
public:
    constexpr VPoint() = default;
    constexpr VPoint(int x, int y) : x(x), y(y) {}
    constexpr VPoint(const POINT& point) : x(point.x), y(point.y) {}
    constexpr VPoint(const POINTS& point) : x(point.x), y(point.y) {}

    constexpr void Create(const VPoint& point) { *this = point; }
    constexpr void SetPOINT(const POINT& point) { *this = point; }
    constexpr void SetPOINTL(const POINTL& point) { *this = point; }
    constexpr void SetPOINTS(const POINTS& point) { *this = point; }
    constexpr POINT GetPOINT() const { return {x, y}; }
    constexpr POINTL GetPOINTL() const { return {x, y}; }
    // Keeps the low 16 bits of each coordinate.
    constexpr POINTS GetPOINTS() const { return {static_cast<SHORT>(x), static_cast<SHORT>(y)}; }

    constexpr void Offset(int dx, int dy) { *this += {dx, dy}; }
    constexpr void Offset(const VPoint& distance) { *this += distance; }
    constexpr VPoint& operator+=(const VPoint& other) { return *this = *this + other; }
    constexpr VPoint& operator-=(const VPoint& other) { return *this = *this - other; }
    constexpr VPoint operator+(const VPoint& other) const { return {x + other.x, y + other.y}; }
    constexpr VPoint operator-(const VPoint& other) const { return {x - other.x, y - other.y}; }
    constexpr bool operator==(const VPoint&) const = default;

    // The length of the straight line to the other point.
    double CalculateDistance(const VPoint& other) const;

    int x = 0;
    int y = 0;
};

class VSize {
public:
    constexpr VSize() = default;
    constexpr VSize(int width, int height) : width(width), height(height) {}
    constexpr VSize(const SIZE& size) : width(size.cx), height(size.cy) {}

    constexpr void Create(const VSize& size) { *this = size; }
    constexpr void SetSIZE(const SIZE& size) { *this = size; }
    constexpr SIZE GetSIZE() const { return {width, height}; }

    constexpr void Offset(int dw, int dh) { *this += {dw, dh}; }
    constexpr void Offset(const VSize& change) { *this += change; }
    constexpr VSize& operator+=(const VSize& other) { return *this = *this + other; }
    constexpr VSize& operator-=(const VSize& other) { return *this = *this - other; }
    constexpr VSize operator+(const VSize& other) const {
        return {width + other.width, height + other.height};
    }
    constexpr VSize operator-(const VSize& other) const {
        return {width - other.width, height - other.height};
    }
    constexpr bool operator==(const VSize&) const = default;

    int width = 0;
    int height = 0;
};

// A rectangle by its origin and extent, which may be negative. Its right and bottom edges belong to
// it, so rectangles that only touch do intersect.
class VRect {
public:
    constexpr VRect() = default;
    constexpr VRect(int x, int y, int width, int height)
        : x(x), y(y), width(width), height(height) {}
    constexpr VRect(const RECT& rect)
        : VRect(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top) {}

    constexpr void Create(const VRect& rect) { *this = rect; }
    constexpr void SetRECT(const RECT& rect) { *this = rect; }
    constexpr void SetRECTL(const RECTL& rect) { *this = rect; }
    constexpr RECT GetRECT() const { return {x, y, x + width, y + height}; }
    constexpr RECTL GetRECTL() const { return GetRECT(); }

    constexpr bool operator==(const VRect&) const = default;

    // False for every point while the width or height is negative.
    bool Contains(const VPoint& point) const;
    bool Intersects(const VRect& other) const;

    // Becomes what both rectangles cover; empty at (0, 0), with the result false, when that is
    // nothing.
    bool IntersectWith(const VRect& other);

    // Becomes the smallest rectangle that covers both.
    void UnionWith(const VRect& other);

    // Adds to the extent; the origin stays.
    bool Inflate(const VSize& growth);

    void Translate(const VPoint& distance);

    // Makes width and height positive; the origin stays. Always true.
    bool Normalize();

    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// The numbers from min to max, both included; none when max lies below min.
class VRange {
public:
    constexpr VRange() = default;
    constexpr VRange(int min, int max) : min(min), max(max) {}

    constexpr int GetDistance() const { return max - min; }
    constexpr bool AboveRange(int value) const { return value > max; }
    constexpr bool BelowRange(int value) const { return value < min; }
    constexpr bool InsideRange(int value) const { return min <= value && value <= max; }

    int min = 0;
    int max = -1;
};

// A date with its time of day; all zero when there is none.
class VTime : public SYSTEMTIME {
public:
    VTime() : SYSTEMTIME{} {}
    VTime(const SYSTEMTIME& time) : SYSTEMTIME(time) {}

    // From and to an automation date: days since 30 December 1899, with the time as the fraction.
    // What is no date of the years 100 to 9999 becomes all zero or 0.
    VTime(double date);
    operator double() const;
};

#pragma GCC visibility pop
