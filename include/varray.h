// Arrays of values, as the library takes and returns them wherever a list of values crosses an
// interface. Copying an array shares its elements; they are copied when one of the arrays is
// written.
#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>

#include "vmemory.h"
#include "vobject.h"

#pragma GCC visibility push(default)

// The elements that arrays share, behind the object itself. All of its capacity exists from the
// first moment to the last; the count only says how many are in use.
template <class T>
class alignas(std::max_align_t) VArrayReference final : public VReferenceObject {
public:
    ~VArrayReference() override { std::destroy_n(GetElements(), fCapacity); }

    // Elements for the caller, who holds the one reference to them; null when there is no memory.
    static VArrayReference* Allocate(unsigned int capacity) {
        void* storage = VMemory::Allocate(sizeof(VArrayReference) + capacity * sizeof(T), true);
        if (!storage)
            return nullptr;
        auto* made = new (storage) VArrayReference(capacity);
        made->Reference();
        return made;
    }

    // A copy with room for exactly that many elements, whether or not they were in use here; with
    // the same count and room when the count is negative. Null when there is no memory.
    VArrayReference* MakeCopy(int count) const {
        VArrayReference* copy = Allocate(count < 0 ? fCapacity : count);
        if (!copy)
            return nullptr;
        std::copy_n(GetElements(), std::min(copy->fCapacity, fCapacity), copy->GetElements());
        copy->fCount = count < 0 ? fCount : count;
        return copy;
    }

    T* GetElements() const { return reinterpret_cast<T*>(const_cast<VArrayReference*>(this) + 1); }
    int GetCount() const { return fCount; }
    int GetRealCount() const { return fCapacity; }

    // Not above the capacity.
    bool SetCount(int count) {
        fCount = count;
        return true;
    }

private:
    explicit VArrayReference(unsigned int capacity) : fCount(capacity), fCapacity(capacity) {
        static_assert(alignof(T) <= alignof(std::max_align_t));
        std::uninitialized_default_construct_n(GetElements(), capacity);
    }

    int fCount;
    int fCapacity;
};

// Indexes are checked: reading outside the array yields a fixed value, writing there goes to a
// scratch element. An array for which there is no memory is empty. New elements of built-in types
// hold no particular value.
template <class T>
class VArray {
public:
    VArray() = default;
    VArray(const T& value) : fShared(VArrayReference<T>::Allocate(1)) {
        if (fShared)
            *fShared->GetElements() = value;
    }
    VArray(const VArray& other) : fShared(other.fShared) {
        if (fShared)
            fShared->Reference();
    }
    VArray(VArray&& other) noexcept : fShared(std::exchange(other.fShared, nullptr)) {}
    ~VArray() {
        if (fShared)
            fShared->Unreference();
    }

    VArray& operator=(VArray other) noexcept {
        std::swap(fShared, other.fShared);
        return *this;
    }
    // Makes the value the only element.
    VArray& operator=(const T& value) { return *this = VArray(value); }

    int GetCount() const { return fShared ? fShared->GetCount() : 0; }

    // Elements that a smaller count leaves behind keep their values for a later, larger one, for
    // as long as the array isn't shared. A count above the capacity copies all elements, so set it
    // once rather than in steps. Always true.
    bool SetCount(int count) {
        if (fShared && count <= fShared->GetRealCount() && !fShared->IsShared())
            return fShared->SetCount(count);
        *this = VArray(fShared ? fShared->MakeCopy(count)
                               : VArrayReference<T>::Allocate(std::max(count, 0)));
        return true;
    }

    // The capacity, by both names.
    int GetRealCount() const { return fShared ? fShared->GetRealCount() : 0; }
    int GetSize() const { return GetRealCount(); }

    const T& operator[](int index) const {
        if (Holds(index)) [[likely]]
            return fShared->GetElements()[index];
        return GetOutOfBoundsValue();
    }
    T& operator[](int index) {
        if (Holds(index) && Unshare()) [[likely]]
            return fShared->GetElements()[index];
        return GetDummyValue();
    }

    // The first element.
    operator const T&() const { return (*this)[0]; }
    operator T&() { return (*this)[0]; }

    // For reading all elements in a range-based loop.
    const T* begin() const { return fShared ? fShared->GetElements() : nullptr; }
    const T* end() const { return begin() + std::max(GetCount(), 0); }

    // Sets the count (a negative one leaves it, but at least to 1) and returns the elements, to be
    // read and written until the array is copied or changed; null when there is no memory.
    T* Lock(int count) {
        SetCount(std::max(count < 0 ? GetCount() : count, 1));
        return fShared ? fShared->GetElements() : nullptr;
    }
    void Unlock() {}

    // What reads and writes outside of any array of this type get. Static objects may use arrays
    // until the end, so neither is destroyed.
    static const T& GetOutOfBoundsValue() {
        static const T& value = *new T{};
        return value;
    }
    static T& GetDummyValue() {
        static T& value = *new T{};
        return value;
    }

private:
    explicit VArray(VArrayReference<T>* shared) : fShared(shared) {}

    bool Holds(int index) const { return index < GetCount() && index >= 0; }

    bool Unshare() {
        if (fShared->IsShared())
            *this = VArray(fShared->MakeCopy(-1));
        return fShared;
    }

    VArrayReference<T>* fShared = nullptr;
};

#pragma GCC visibility pop
