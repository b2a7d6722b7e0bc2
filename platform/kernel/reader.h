#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "windef.h"

namespace platform {

using Bytes = std::span<const unsigned char>;

inline Bytes AsBytes(std::string_view text) {
    return {reinterpret_cast<const unsigned char*>(text.data()), text.size()};
}

// Reads the little-endian numbers of a file or resource, field by field. Beyond the end everything
// is 0, and the reader has failed.
class Reader {
public:
    explicit Reader(Bytes bytes) : fBytes(bytes) {}

    bool HasFailed() const { return fFailed; }
    size_t GetPlace() const { return fPlace; }

    Bytes Read(size_t size) {
        if (size > fBytes.size() - fPlace) {
            fFailed = true;
            return {};
        }
        fPlace += size;
        return fBytes.subspan(fPlace - size, size);
    }
    WORD ReadWord() {
        const Bytes bytes = Read(2);
        return bytes.empty() ? 0 : bytes[0] | bytes[1] << 8;
    }
    DWORD ReadDword() {
        const Bytes bytes = Read(4);
        return bytes.empty() ? 0
                             : bytes[0] | bytes[1] << 8 | bytes[2] << 16 | DWORD{bytes[3]} << 24;
    }

    // Skips to the next place that is a multiple of 4.
    void Align() { Read(std::min(-fPlace & 3, fBytes.size() - fPlace)); }

private:
    const Bytes fBytes;
    size_t fPlace = 0;
    bool fFailed = false;
};

}  // namespace platform
