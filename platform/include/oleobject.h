// What objects are made of, and how those of others are held.
#pragma once

#include <atomic>
#include <type_traits>
#include <utility>

#include "objbase.h"

namespace platform {

// A counted pointer to an interface.
template <class I>
class Held {
public:
    Held() = default;
    Held(I* object) : fObject(object) {
        if (fObject)
            fObject->AddRef();
    }
    Held(const Held& other) : Held(other.fObject) {}
    Held(Held&& other) noexcept : fObject(other.Detach()) {}
    template <class Derived>
    requires std::is_convertible_v<Derived*, I*> Held(const Held<Derived>& other)
        : Held(other.Get()) {}
    ~Held() { Clear(); }
    Held& operator=(Held other) noexcept {
        std::swap(fObject, other.fObject);
        return *this;
    }

    // Asks any object for the interface; null when it hasn't got that.
    template <class Any>
    static Held From(Any* object) {
        Held held;
        if (object)
            object->QueryInterface(I::kIid, held.ReceiveAny());
        return held;
    }

    I* Get() const { return fObject; }
    I* operator->() const { return fObject; }
    explicit operator bool() const { return fObject; }
    bool operator==(const Held& other) const { return fObject == other.fObject; }

    // Where a call puts a pointer that is counted already.
    I** Receive() {
        Clear();
        return &fObject;
    }
    void** ReceiveAny() { return reinterpret_cast<void**>(Receive()); }

    // Hands the reference to the caller, and is null then.
    I* Detach() { return std::exchange(fObject, nullptr); }

    void Clear() {
        if (I* object = Detach())
            object->Release();
    }

private:
    I* fObject = nullptr;
};

// The base of an object with certain interfaces, which it answers together with those that they
// extend. It begins without references, so that `Held<T>(new T)` is right, and deletes itself with
// the last one.
template <class First, class... Others>
class Implements : public First, public Others... {
public:
    Implements() = default;
    Implements(const Implements&) = delete;
    Implements& operator=(const Implements&) = delete;

    HRESULT QueryInterface(REFIID iid, void** object) override {
        if (!object)
            return E_POINTER;
        *object = nullptr;
        if (!(Find<First>(iid, object) || ... || Find<Others>(iid, object)))
            return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    ULONG AddRef() override { return ++fReferences; }
    ULONG Release() override {
        const ULONG left = --fReferences;
        if (!left)
            delete this;
        return left;
    }

protected:
    virtual ~Implements() = default;

private:
    template <class I>
    static bool Covers(REFIID iid) {
        if constexpr (std::is_void_v<I>)
            return false;
        else
            return iid == I::kIid || Covers<typename I::Base>(iid);
    }
    template <class I>
    bool Find(REFIID iid, void** object) {
        if (Covers<I>(iid))
            *object = static_cast<I*>(this);
        return *object;
    }

    std::atomic<ULONG> fReferences{0};
};

}  // namespace platform
