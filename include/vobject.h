// VObject, the root of the class tree, and VReferenceObject, the base of what objects share.
#pragma once

#include <atomic>
#include <cstddef>
#include <ext/atomicity.h>
#include <new>

#include "windef.h"

// The library's objects have standard containers in them, which are larger with this.
#ifdef _GLIBCXX_DEBUG
#error "Vantrel's headers don't work with _GLIBCXX_DEBUG; use _GLIBCXX_ASSERTIONS"
#endif

#pragma GCC visibility push(default)

// The process's number for a class name, the same for any letter case; 0 for a name that is empty
// or too long. Numbers differ from process to process, so they are never stored.
unsigned long VGetClassID(const char* name);

// Gives a class its name and its place in the tree. It is the first line of every class that names
// itself; one without it answers as its base class does.
//
//     class VFont : public VObject {
//         VCLASS(VFont, VObject)
//     public:
#define VCLASS(Class, Base)                                                                        \
public:                                                                                            \
    static unsigned long ClassID() {                                                               \
        static std::atomic<unsigned long> id;                                                      \
        return id ? id.load() : id = VGetClassID(#Class);                                          \
    }                                                                                              \
    const char* GetClassName() const override {                                                    \
        return #Class;                                                                             \
    }                                                                                              \
    unsigned long GetClassID() const override {                                                    \
        return ClassID();                                                                          \
    }                                                                                              \
    using VObject::IsInstanceOf;                                                                   \
    bool IsInstanceOf(unsigned long id) const override {                                           \
        return id == ClassID();                                                                    \
    }                                                                                              \
    using VObject::IsDerivedFrom;                                                                  \
    bool IsDerivedFrom(unsigned long id) const override {                                          \
        return id == ClassID() || Base::IsDerivedFrom(id);                                         \
    }                                                                                              \
                                                                                                   \
private:

class VObject {
public:
    static constexpr unsigned int kAlive = 0xC0DEAB1E;
    static constexpr unsigned int kDestroyed = 0xDEADBEEF;

    VObject() = default;
    VObject(const VObject&) {}
    VObject& operator=(const VObject&) { return *this; }

    static unsigned long ClassID();
    virtual const char* GetClassName() const;
    virtual unsigned long GetClassID() const;

    // Whether the object is of exactly this class, or of it or one derived from it.
    virtual bool IsInstanceOf(unsigned long id) const;
    virtual bool IsInstanceOf(const char* name) const;
    virtual bool IsDerivedFrom(unsigned long id) const;
    virtual bool IsDerivedFrom(const char* name) const;

    virtual ~VObject() { fVerification = kDestroyed; }

    // The object itself, whatever the name.
    virtual void* GetInterface(const char* name) const;

    // kAlive until the object is destroyed, then kDestroyed.
    __attribute__((no_sanitize("vptr"))) unsigned int GetVerificationFlag() const {
        return fVerification;
    }

    // 0 for the object itself, otherwise -1 or 1 by the order of the addresses.
    int CompareToSelf(const VObject& other) const;

    // All objects come from VMemory; when there is no memory, `new` answers null.
    static void* operator new(std::size_t size) noexcept;
    static void* operator new(std::size_t size, const char* file, const char* function,
                              unsigned long line) noexcept;
    static void* operator new(std::size_t, void* where) noexcept { return where; }
    static void* operator new[](std::size_t size) noexcept;
    static void* operator new[](std::size_t size, const char* file, const char* function,
                                unsigned long line) noexcept;
    static void* operator new[](std::size_t, void* where) noexcept { return where; }
    static void operator delete(void* object) noexcept;
    static void operator delete[](void* objects) noexcept;

    // Classes with members of a stricter alignment than usual.
    static void* operator new(std::size_t size, std::align_val_t alignment) noexcept;
    static void* operator new[](std::size_t size, std::align_val_t alignment) noexcept;
    static void operator delete(void* object, std::align_val_t alignment) noexcept;
    static void operator delete[](void* objects, std::align_val_t alignment) noexcept;

    // The same as without std::nothrow, for code that is used to it.
    static void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
        return operator new(size);
    }
    static void* operator new[](std::size_t size, const std::nothrow_t&) noexcept {
        return operator new[](size);
    }
    static void* operator new(std::size_t size, std::align_val_t alignment,
                              const std::nothrow_t&) noexcept {
        return operator new(size, alignment);
    }
    static void* operator new[](std::size_t size, std::align_val_t alignment,
                                const std::nothrow_t&) noexcept {
        return operator new[](size, alignment);
    }

private:
    // Volatile, since the compiler would drop a store into an object that is about to end.
    volatile unsigned int fVerification = kAlive;
};

// What several objects share, such as the text of strings. Its maker references it at once; it
// deletes itself when the last holder lets go.
class VReferenceObject : public VObject {
    VCLASS(VReferenceObject, VObject)
public:
    VReferenceObject() = default;
    ~VReferenceObject() override { fReferenceCount.store(0, std::memory_order_relaxed); }

    // Whether there are several holders, so that a change by one would show to others.
    bool IsShared() const { return fReferenceCount.load(std::memory_order_acquire) > 1; }

    virtual long GetReferenceCount() const;

    // Both return the new count.
    virtual long Reference() { return Count(1); }
    virtual long Unreference() {
        long count = Count(-1);
        if (count <= 0)
            DeleteSelf();
        return count;
    }

    // Makes an object that was put aside ready to be used again.
    virtual void ReinitSelf();

protected:
    // Called when nobody refers to the object any more; classes may put it aside instead.
    virtual void DeleteSelf();

private:
    // As std::shared_ptr counts: without a locked instruction while the process has one thread.
    int Count(int change) {
        if (!__gnu_cxx::__is_single_threaded())
            return fReferenceCount += change;
        int count = fReferenceCount.load(std::memory_order_relaxed) + change;
        fReferenceCount.store(count, std::memory_order_relaxed);
        return count;
    }

    std::atomic<int> fReferenceCount{0};
};

#pragma GCC visibility pop
