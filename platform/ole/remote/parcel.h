// Values in messages between programs. They are taken out in the order in which they were put in.
#pragma once

#include <cstring>
#include <deque>

#include "kernel/reader.h"
#include "ole/automation/variants.h"
#include "ole/remote/link.h"

namespace platform {

// Numbers and IDs.
template <class T>
void Put(Parcel& parcel, const T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    parcel.body.append(reinterpret_cast<const char*>(&value), sizeof value);
}

void PutText(Parcel& parcel, BSTR text);
void PutObject(Parcel& parcel, IUnknown* object);

// A reference travels as what it refers to. DISP_E_BADVARTYPE for what can't leave the program.
HRESULT PutValue(Parcel& parcel, const VARIANT& value);

class Unpacker {
public:
    explicit Unpacker(const Message& message) : fMessage(message), fReader(AsBytes(message.body)) {}

    bool HasFailed() const { return fReader.HasFailed(); }

    template <class T>
    T Take() {
        T value = {};
        if (const Bytes bytes = fReader.Read(sizeof value); !bytes.empty())
            std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }

    // For SysFreeString.
    BSTR TakeText();
    Held<IUnknown> TakeObject();

    // Overwrites the target; after a failure it stays empty. What references refer to lives as long
    // as this; from answers it is taken in their place.
    void TakeValue(VARIANT& target);

private:
    void TakeSoundValue(VARIANT& target);
    void TakeArray(VARTYPE claimed, VARIANT& target);

    const Message& fMessage;
    Reader fReader;
    std::deque<Variant> fReferenced;
    int fDepth = 0;
};

// Sends what references refer to, after a call, and puts it in the place of what was there.
HRESULT PutReferenced(Parcel& parcel, const VARIANT& reference);
void TakeReferenced(Unpacker& unpacker, const VARIANT& reference);

}  // namespace platform
