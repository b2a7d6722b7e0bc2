#pragma once

#include <vector>

#include "objbase.h"

namespace platform {

// Appends little-endian numbers.
class Writer {
public:
    Writer& Word(uint16_t value) { return Number(value, 2); }
    Writer& Dword(uint32_t value) { return Number(value, 4); }
    Writer& Qword(uint64_t value) { return Number(value, 8); }
    Writer& Byte(unsigned char value) { return Number(value, 1); }
    Writer& Time(const FILETIME& time) {
        return Dword(time.dwLowDateTime).Dword(time.dwHighDateTime);
    }
    Writer& Guid(const GUID& guid) {
        Dword(guid.Data1).Word(guid.Data2).Word(guid.Data3);
        bytes.insert(bytes.end(), guid.Data4, guid.Data4 + 8);
        return *this;
    }
    void FillTo(size_t size, unsigned char value = 0) { bytes.resize(size, value); }

    std::vector<unsigned char> bytes;

private:
    Writer& Number(uint64_t value, int size) {
        for (int i = 0; i < size; ++i)
            bytes.push_back(static_cast<unsigned char>(value >> 8 * i));
        return *this;
    }
};

}  // namespace platform
