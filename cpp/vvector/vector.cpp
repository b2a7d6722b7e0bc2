#include "vvector.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "vmemory.h"

VVectorBase::~VVectorBase() {
    VVectorBase::Clear(fOwns);
}

bool VVectorBase::Grow(int slots) {
    if (slots == 0)
        slots = fGrowBy;
    if (slots == 0)
        return false;
    if (slots < 0)
        slots = fCapacity > 0 ? fCapacity : 10;

    unsigned long capacity = 0ul + fCapacity + slots;
    void* storage = VMemory::Reallocate(fElements, capacity * sizeof(VObject*), true);
    if (!storage)
        return false;
    fElements = static_cast<VObject**>(storage);
    fCapacity = capacity;
    return true;
}

void VVectorBase::Copy(const VVectorBase& other) {
    if (this == &other || other.fCount == 0)
        return;
    if (fCapacity < other.fCount && !Grow(other.fCount - fCapacity))
        return;
    std::copy_n(other.fElements, other.fCount, fElements);
    fCount = other.fCount;
}

bool VVectorBase::operator==(const VVectorBase& other) const {
    if (this == &other)
        return true;
    return std::equal(fElements, fElements + fCount, other.fElements,
                      other.fElements + other.fCount,
                      [this](VObject* a, VObject* b) { return Equal(a, b); });
}

int VVectorBase::Append(VObject* object) {
    return VVectorBase::Insert(fCount, object);
}

void VVectorBase::Clear(bool destroy) {
    // An element that asks the vector about itself while it ends must not be found any more.
    for (int i = 0; destroy && i < fCount; ++i)
        delete std::exchange(fElements[i], nullptr);
    VMemory::Deallocate(std::exchange(fElements, nullptr), true);
    fCount = fCapacity = 0;
}

int VVectorBase::Index(VObject* object) const {
    if (!object)
        return -1;
    for (int i = 0; i < fCount; ++i)
        if (Equal(fElements[i], object))
            return i;
    return -1;
}

int VVectorBase::Insert(int index, VObject* object) {
    if (index < 0 || index > fCount)
        return -1;
    if (fCount == fCapacity && !Grow(0))
        return -1;
    std::copy_backward(fElements + index, fElements + fCount, fElements + fCount + 1);
    fElements[index] = object;
    ++fCount;
    return index;
}

VObject* VVectorBase::BaseRemove(VObject* object) {
    int index = VVectorBase::Index(object);
    return index < 0 ? nullptr : VVectorBase::BaseRemoveAt(index);
}

VObject* VVectorBase::BaseRemoveAt(int index) {
    if (index < 0)
        index += fCount;
    if (index < 0 || index >= fCount)
        return nullptr;
    VObject* removed = fElements[index];
    std::copy(fElements + index + 1, fElements + fCount, fElements + index);
    --fCount;
    return removed;
}

void VVectorBase::DoSort(int (*compare)(const void* a, const void* b)) {
    if (!compare)
        return;
    // Runs of growing length are merged. Unlike the standard algorithms this one stays within the
    // vector, and loses no element, also with functions that contradict themselves.
    std::vector<VObject*> merged(fCount);
    for (long length = 1; length < fCount; length *= 2) {
        for (long start = 0; start < fCount; start += 2 * length) {
            const long middle = std::min<long>(start + length, fCount);
            const long end = std::min<long>(start + 2 * length, fCount);
            std::merge(fElements + start, fElements + middle, fElements + middle, fElements + end,
                       merged.begin() + start,
                       [compare](VObject* a, VObject* b) { return compare(a, b) < 0; });
        }
        std::copy(merged.begin(), merged.end(), fElements);
    }
}

void VVectorBase::DoIterate(bool (*function)(const VObject* element, void* data), void* data) {
    for (int i = 0; function && i < fCount; ++i)
        if (!function(fElements[i], data))
            return;
}

VObject* VVectorBase::DoBSearch(int (*compare)(const VObject* element, void* key), void* key) {
    int first = 0;
    int end = compare ? fCount : 0;
    while (first < end) {
        int middle = first + (end - first) / 2;
        int order = compare(fElements[middle], key);
        if (order == 0)
            return fElements[middle];
        if (order < 0)
            end = middle;
        else
            first = middle + 1;
    }
    return nullptr;
}

bool VVectorBase::Equal(const VObject* a, const VObject* b) const {
    return a == b;
}
