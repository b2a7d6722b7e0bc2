// Handles of every kind are made, looked up and closed here. A handle is an index into one table
// together with a generation count, so that a stale one fails cleanly instead of meeting whatever
// took its place, and it stays below 2^31, so that callers may print it or keep it in 32 bits. It
// is never below 0x10000, where callers expect resource numbers.
#pragma once

#include <atomic>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "kernel/error.h"

namespace platform {

enum class Kind : uint8_t {
    // Kernel objects: CloseHandle closes them, DuplicateHandle makes further handles.
    Event,
    Mutex,
    Semaphore,
    Thread,
    Process,
    File,
    LastKernelObject = File,

    Console,
    Module,
    Memory,
    RegistryKey,
    Hook,

    Window,
    DeferredMoves,
    Menu,
    Accelerators,
    Icon,

    DeviceContext,
    Bitmap,
    Brush,
    Pen,
    Font,
    Palette,
    Region,
    Metafile,
    ImageList,
    SheetPage,

    OdbcEnvironment,
    OdbcConnection,
    OdbcStatement,

    Queue,  // these have no handles
    SentMessage,
    WindowClass,
    TopLevel,
};

// The base of everything that handles stand for. It lives as long as anybody refers to it: its
// handles, or a call that is still running on it.
class Object {
public:
    explicit Object(Kind kind) : fKind(kind) {}
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object() = default;

    Kind GetKind() const { return fKind; }

    void Retain() const { fReferences.fetch_add(1, std::memory_order_relaxed); }

    // For tables that list objects without keeping them: false when the object is about to end.
    bool RetainIfAlive() const {
        int32_t count = fReferences.load(std::memory_order_relaxed);
        while (count && !fReferences.compare_exchange_weak(count, count + 1))
            ;
        return count;
    }

    void Release() const {
        if (fReferences.fetch_sub(1, std::memory_order_acq_rel) == 1)
            delete this;
    }

private:
    mutable std::atomic<int32_t> fReferences{0};
    const Kind fKind;
};

// A reference to an Object.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(T* object) : fObject(object) {
        if (fObject)
            fObject->Retain();
    }
    Ref(const Ref& other) : Ref(other.fObject) {}
    Ref(Ref&& other) noexcept : fObject(std::exchange(other.fObject, nullptr)) {}
    template <class Derived>
    requires std::is_convertible_v<Derived*, T*> Ref(const Ref<Derived>& other)
        : Ref(other.Get()) {}
    ~Ref() {
        if (fObject)
            fObject->Release();
    }
    Ref& operator=(Ref other) noexcept {
        std::swap(fObject, other.fObject);
        return *this;
    }

    // The same reference where it is known what the object is; this one becomes null.
    template <class Derived>
    Ref<Derived> As() && {
        Ref<Derived> derived;
        derived.fObject = static_cast<Derived*>(std::exchange(fObject, nullptr));
        return derived;
    }

    T* Get() const { return fObject; }
    T* operator->() const { return fObject; }
    T& operator*() const { return *fObject; }
    explicit operator bool() const { return fObject; }
    bool operator==(const Ref& other) const { return fObject == other.fObject; }

private:
    template <class Other>
    friend class Ref;

    T* fObject = nullptr;
};

// A new handle for the object; null with ERROR_NOT_ENOUGH_MEMORY when the table is full.
HANDLE MakeHandle(const Ref<Object>& object);

// What the handle stands for; null with ERROR_INVALID_HANDLE when it is stale or was never made.
Ref<Object> ObjectFromHandle(HANDLE handle);

// Takes the handle out of the table and returns what it stood for; null as above. To close a handle
// of a certain kind, look it up first.
Ref<Object> TakeHandle(HANDLE handle);

// The object behind a handle, when it is a T: its class names its kind as kKind, or accepts
// several as a base class does.
template <class T>
Ref<T> FromHandle(HANDLE handle) {
    Ref<Object> object = ObjectFromHandle(handle);
    if (!object)
        return {};
    if constexpr (requires { T::kKind; }) {
        if (object->GetKind() == T::kKind)
            return std::move(object).template As<T>();
    } else {
        if (auto* found = dynamic_cast<T*>(object.Get()))
            return found;
    }
    return Fail<Ref<T>>(ERROR_INVALID_HANDLE);
}

}  // namespace platform
