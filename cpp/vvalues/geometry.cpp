#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "vvalues.h"

double VPoint::CalculateDistance(const VPoint& other) const {
    return std::hypot(static_cast<double>(other.x) - x, static_cast<double>(other.y) - y);
}

bool VRect::Contains(const VPoint& point) const {
    return x <= point.x && point.x <= x + width && y <= point.y && point.y <= y + height;
}

bool VRect::Intersects(const VRect& other) const {
    return VRect(*this).IntersectWith(other);
}

bool VRect::IntersectWith(const VRect& other) {
    VRect a = *this, b = other;
    a.Normalize();
    b.Normalize();
    int left = std::max(a.x, b.x), right = std::min(a.x + a.width, b.x + b.width);
    int top = std::max(a.y, b.y), bottom = std::min(a.y + a.height, b.y + b.height);
    bool found = left <= right && top <= bottom;
    *this = found ? VRect(left, top, right - left, bottom - top) : VRect();
    return found;
}

void VRect::UnionWith(const VRect& other) {
    VRect a = *this, b = other;
    a.Normalize();
    b.Normalize();
    x = std::min(a.x, b.x);
    y = std::min(a.y, b.y);
    width = std::max(a.x + a.width, b.x + b.width) - x;
    height = std::max(a.y + a.height, b.y + b.height) - y;
}

bool VRect::Inflate(const VSize& growth) {
    width += growth.width;
    height += growth.height;
    return true;
}

void VRect::Translate(const VPoint& distance) {
    x += distance.x;
    y += distance.y;
}

bool VRect::Normalize() {
    width = std::abs(width);
    height = std::abs(height);
    return true;
}
