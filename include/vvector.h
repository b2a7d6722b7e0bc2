// Vectors of pointers to objects: VVector for one thread at a time, VMTVector for several. They
// never copy the objects; an owning vector deletes those that it holds at its end.
#pragma once

#include <iterator>

#include "vobject.h"
#include "vsemaphore.h"

#pragma GCC visibility push(default)

// Whether a VVector takes two elements for the same one when it searches and compares: identity,
// unless the header of the element's class overloads this for it, as strings do to compare their
// text.
inline bool VIsSameElement(const VObject& a, const VObject& b) {
    return &a == &b;
}

// What vectors of all types have in common. Failures change nothing: positions are -1 then and
// elements null. Elements may be null themselves.
class VVectorBase {
public:
    // Growing adds room for growBy elements at a time; a negative number doubles the room, and a
    // vector with 0 never grows by itself.
    explicit VVectorBase(bool owns = false, int growBy = 10) : fOwns(owns), fGrowBy(growBy) {}
    VVectorBase(const VVectorBase&) = delete;
    VVectorBase& operator=(const VVectorBase&) = delete;

    int GetCount() const { return fCount; }
    int GetCapacity() const { return fCapacity; }
    VObject* AtIndex(int index) const {
        return index >= 0 && index < fCount ? fElements[index] : nullptr;
    }

    // Makes room for more elements; 0 takes the vector's own step.
    bool Grow(int slots);

    int InsertAt(int index, VObject* object) { return Insert(index, object); }

    // Takes over the pointers of another vector, unless that one is empty. Elements that were here
    // before are not deleted, even by an owning vector.
    void Copy(const VVectorBase& other);

    void ClearAndDestroy() { Clear(true); }

    bool operator==(const VVectorBase& other) const;

    virtual ~VVectorBase();

    // The position of the new element.
    virtual int Append(VObject* object);

    // Frees the room, and deletes the elements only when told to.
    virtual void Clear(bool destroy);

    // The position of the first element that is the same as the object.
    virtual int Index(VObject* object) const;

    // The new element comes to stand at the index, at most at the end.
    virtual int Insert(int index, VObject* object);

    // Takes out the first element that is the same as the object, or the one at an index; -1 is the
    // last one. The result is the element, which now belongs to the caller.
    virtual VObject* BaseRemove(VObject* object);
    virtual VObject* BaseRemoveAt(int index);

    // Sorts by a function that orders two elements: negative, 0 or positive. It gets the elements
    // themselves, not pointers to them as for qsort.
    virtual void DoSort(int (*compare)(const void* a, const void* b));

    // Calls the function for each element until it returns false.
    virtual void DoIterate(bool (*function)(const VObject* element, void* data), void* data);

    // Searches a sorted vector. The function tells how the key is ordered against the element:
    // negative when it lies before, positive when it lies behind.
    virtual VObject* DoBSearch(int (*compare)(const VObject* element, void* key), void* key);

    // Whether two elements count as the same.
    virtual bool Equal(const VObject* a, const VObject* b) const;

protected:
    bool OwnsElements() const { return fOwns; }

private:
    VObject** fElements = nullptr;
    int fCount = 0;
    int fCapacity = 0;
    const bool fOwns;
    const int fGrowBy;
};

template <class T>
class VVector : public VVectorBase {
public:
    using VVectorBase::VVectorBase;

    // A copy doesn't own the elements. Assigning an empty vector changes nothing, as with Copy.
    VVector(const VVector& other) : VVectorBase() { Copy(other); }
    VVector& operator=(const VVector& other) {
        Copy(other);
        return *this;
    }

    T* operator[](int index) const { return static_cast<T*>(AtIndex(index)); }
    T* Remove(VObject* object) { return static_cast<T*>(BaseRemove(object)); }
    T* RemoveAt(int index) { return static_cast<T*>(BaseRemoveAt(index)); }

    bool Equal(const VObject* a, const VObject* b) const override {
        return a == b ||
               (a && b && VIsSameElement(static_cast<const T&>(*a), static_cast<const T&>(*b)));
    }

    // For range-based loops, during which the vector may change: the loop goes by position.
    class Iterator {
    public:
        explicit Iterator(const VVector& vector) : fVector(vector) {}
        T* operator*() const { return fVector[fIndex]; }
        Iterator& operator++() {
            ++fIndex;
            return *this;
        }
        bool operator==(std::default_sentinel_t) const { return fIndex >= fVector.GetCount(); }

    private:
        const VVector& fVector;
        int fIndex = 0;
    };
    Iterator begin() const { return Iterator(*this); }
    std::default_sentinel_t end() const { return {}; }
};

// A vector that locks itself for each operation but sorting, searching and walking. Hold its lock
// for several steps that belong together, and for as long as an element found must stay.
class VMTVectorBase : public VVectorBase {
public:
    explicit VMTVectorBase(bool owns = false, int growBy = 10) : VVectorBase(owns, growBy) {}
    ~VMTVectorBase() override;

    bool Lock() const { return fLock.Lock(); }
    bool Unlock() const { return fLock.Unlock(); }

    VObject* AtIndex(int index) const;
    void Copy(const VVectorBase& other);
    void Copy(const VMTVectorBase& other);
    bool operator==(const VVectorBase& other) const;
    bool operator==(const VMTVectorBase& other) const;

    int Append(VObject* object) override;
    void Clear(bool destroy) override;
    int Index(VObject* object) const override;
    int Insert(int index, VObject* object) override;
    VObject* BaseRemove(VObject* object) override;
    VObject* BaseRemoveAt(int index) override;

private:
    mutable VInlineCriticalSection fLock;
};

// Its elements are the same only when they are the same object.
template <class T>
class VMTVector : public VMTVectorBase {
public:
    using VMTVectorBase::VMTVectorBase;

    // A copy doesn't own the elements. Assigning an empty vector changes nothing, as with Copy.
    VMTVector(const VMTVector& other) : VMTVectorBase() { Copy(other); }
    VMTVector(const VVector<T>& other) : VMTVectorBase() { Copy(other); }
    VMTVector& operator=(const VMTVector& other) {
        Copy(other);
        return *this;
    }
    VMTVector& operator=(const VVector<T>& other) {
        Copy(other);
        return *this;
    }

    T* operator[](int index) const { return static_cast<T*>(AtIndex(index)); }
    T* Remove(VObject* object) { return static_cast<T*>(BaseRemove(object)); }
    T* RemoveAt(int index) { return static_cast<T*>(BaseRemoveAt(index)); }
};

#pragma GCC visibility pop
