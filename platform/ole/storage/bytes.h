#pragma once

#include <cstdint>
#include <span>

#include "objbase.h"

namespace platform {

// The bytes that a compound file lives in: those of a file, or an ILockBytes of the caller's.
class FileBytes {
public:
    virtual ~FileBytes() = default;

    virtual HRESULT GetSize(uint64_t& size) = 0;
    virtual HRESULT SetSize(uint64_t size) = 0;

    // All of it or a failure; what lies beyond the end can't be read.
    virtual HRESULT Read(uint64_t place, std::span<unsigned char> bytes) = 0;

    // Beyond the end the bytes grow.
    virtual HRESULT Write(uint64_t place, std::span<const unsigned char> bytes) = 0;

    // Returns when all that was written is safe.
    virtual HRESULT Flush() = 0;

    // Called when the bytes are a whole document: a new file takes its name with the first call.
    virtual HRESULT Publish() { return S_OK; }
};

}  // namespace platform
