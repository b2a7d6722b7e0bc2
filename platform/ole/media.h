// Data in any medium that objects exchange, and the same as bytes.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "objidl.h"

namespace platform {

// A medium that releases itself.
class Medium : public STGMEDIUM {
public:
    Medium() : STGMEDIUM{} {}
    ~Medium() { ReleaseStgMedium(this); }
    Medium(Medium&& other) noexcept : STGMEDIUM(other.Detach()) {}
    Medium& operator=(Medium&& other) noexcept {
        std::swap(static_cast<STGMEDIUM&>(*this), static_cast<STGMEDIUM&>(other));
        return *this;
    }

    // Where a call puts one.
    STGMEDIUM* Receive() {
        ReleaseStgMedium(this);
        return this;
    }

    // Hands what it holds to the caller.
    STGMEDIUM Detach() { return std::exchange(static_cast<STGMEDIUM&>(*this), STGMEDIUM{}); }
};

// What a medium holds, as documents and other programs can have it: the contents of blocks and
// streams, storages as compound files, bitmaps and metafiles. Nothing for what can't be read.
std::optional<std::string> BytesOf(const FORMATETC& format, const STGMEDIUM& medium);

// The other way round, in the first medium that the format asks for and that such data can have:
// DV_E_TYMED when there is none, DV_E_FORMATETC for bytes that are no such data.
HRESULT MediumOf(const FORMATETC& format, std::string_view bytes, STGMEDIUM& medium);

}  // namespace platform
