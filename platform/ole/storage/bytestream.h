#pragma once

#include "objidl.h"
#include "oleobject.h"

namespace platform {

// What all streams have in common: a position on bytes that can be reached at any place.
class ByteStream : public Implements<IStream> {
public:
    HRESULT Read(void* buffer, ULONG size, ULONG* read) override;
    HRESULT Write(const void* data, ULONG size, ULONG* written) override;
    HRESULT Seek(LARGE_INTEGER distance, DWORD origin, ULARGE_INTEGER* position) override;
    HRESULT SetSize(ULARGE_INTEGER size) override { return Resize(size.QuadPart); }

    // Stops at the end of this stream. The target may be any other one, or a clone of this.
    HRESULT CopyTo(IStream* target, ULARGE_INTEGER size, ULARGE_INTEGER* read,
                   ULARGE_INTEGER* written) override;

    HRESULT LockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override {
        return STG_E_INVALIDFUNCTION;
    }
    HRESULT UnlockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override {
        return STG_E_INVALIDFUNCTION;
    }

protected:
    explicit ByteStream(uint64_t position = 0) : fPosition(position) {}

    uint64_t GetPosition() const { return fPosition; }

private:
    virtual HRESULT GetSize(uint64_t& size) = 0;
    virtual HRESULT Resize(uint64_t size) = 0;

    // What lies beyond the end is left out.
    virtual HRESULT ReadAt(uint64_t place, void* buffer, ULONG size, ULONG& read) = 0;

    // All of it or a failure. Beyond the end the bytes grow, with zeros before the place.
    virtual HRESULT WriteAt(uint64_t place, const void* data, ULONG size) = 0;

    uint64_t fPosition;
};

}  // namespace platform
