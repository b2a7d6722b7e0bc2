#include "vgrid/axis.h"

uint32_t VGrid::Axis::Limit(uint32_t index) const {
    return !IsBounded() || index == kNone || index < count ? index : std::max(count, 1u) - 1;
}

int VGrid::Axis::GetPlace(uint32_t index) const {
    constexpr int64_t kFar = 1 << 29;  // out of every window, and sizes can be added to it
    const int64_t distance = index >= GetFirst() ? lines.GetExtent(GetFirst(), index)
                                                 : -lines.GetExtent(index, GetFirst());
    return static_cast<int>(std::clamp(distance, -kFar, kFar)) + GetHeaderSize();
}

uint32_t VGrid::Axis::FindNext(uint32_t index) const {
    const uint32_t found = lines.FindNext(index);
    return Has(found) ? found : kNone;
}

uint32_t VGrid::Axis::CountVisible() const {
    const int end = GetEnd();
    uint32_t behind = GetFirst();
    int place = GetHeaderSize();
    for (uint32_t i = FindNext(behind); i != kNone && place < end; i = FindNext(behind)) {
        place += GetSize(i);
        behind = i + 1;
    }
    return behind - GetFirst();
}

bool VGrid::Axis::IsVisible(uint32_t index) const {
    return index >= GetFirst() && index - GetFirst() < CountVisible();
}

std::vector<VGrid::Axis::Shown> VGrid::Axis::FindShown(int from, int to) const {
    std::vector<Shown> shown;
    to = std::min(to, GetEnd());
    if (GetHeaderSize() > std::max(from, 0))
        shown.push_back({GetFirst() - 1, 0, headerSize});
    int place = GetHeaderSize();
    for (uint32_t i = FindNext(GetFirst()); i != kNone && place < to; i = FindNext(i + 1)) {
        const int size = GetSize(i);
        if (place + size > from)
            shown.push_back({i, place, size});
        place += size;
    }
    return shown;
}

// A place between two belongs to the first one.
uint32_t VGrid::Axis::Find(int place) const {
    const int end = GetEnd();
    if (place < 0 || place >= end)
        return kOutside;
    if (showsHeader && place <= headerSize)
        return GetFirst() - 1;
    int edge = GetHeaderSize();
    for (uint32_t i = FindNext(GetFirst()); i != kNone && edge < end; i = FindNext(i + 1)) {
        edge += GetSize(i);
        if (place <= edge)
            return i;
    }
    return kOutside;
}

uint32_t VGrid::Axis::FindEdge(int place) const {
    constexpr int kReach = 2;
    uint32_t found = GetFirst() - 1;
    int edge = GetHeaderSize();
    while (edge + kReach < place) {
        found = FindNext(found + 1);
        if (found == kNone)
            return kOutside;
        edge += GetSize(found);
    }
    return edge - kReach <= place ? found : kOutside;
}

uint32_t VGrid::Axis::GetLastFirst() const {
    if (!IsBounded())
        return kNone - 1;
    if (count == 0)
        return 0;
    int64_t room = GetEnd() - GetHeaderSize();
    uint32_t last = count - 1;
    for (uint32_t i = lines.FindPrevious(last); i != kNone; i = lines.FindPrevious(i - 1)) {
        room -= GetSize(i);
        if (room < 0)
            return last;
        last = i;
        if (i == 0)
            break;
    }
    return 0;
}

uint32_t VGrid::Axis::FindFirstFor(uint32_t index) const {
    if (index <= GetFirst())
        return index;
    int64_t room = GetEnd() - GetHeaderSize() - GetSize(index);
    if (room >= lines.GetExtent(GetFirst(), index))
        return GetFirst();
    uint32_t first = index;
    for (uint32_t i = lines.FindPrevious(index - 1); i != kNone; i = lines.FindPrevious(i - 1)) {
        room -= GetSize(i);
        if (room < 0)
            break;
        first = i;
        if (i == 0)
            break;
    }
    return first;
}

void VGrid::Axis::ScrollTo(uint32_t index) {
    if (index != kNone)
        lines.first = std::min(FindFirstFor(index), GetLastFirst());
}

// Rows and columns that can't be seen are passed over, as far as there are others.
uint32_t VGrid::Axis::FindFrom(uint32_t index, int64_t distance) const {
    if (index == kNone || count == 0)
        return kNone;
    const int64_t last = IsBounded() ? int64_t{count} - 1 : kNone - 1;
    const auto wanted = static_cast<uint32_t>(std::clamp<int64_t>(index + distance, 0, last));
    const uint32_t ahead = distance < 0 ? lines.FindPrevious(wanted) : FindNext(wanted);
    if (ahead != kNone)
        return ahead;
    const uint32_t behind = distance < 0 ? FindNext(wanted) : lines.FindPrevious(wanted);
    return behind == kNone || (behind > index) != (distance > 0) ? index : behind;
}
