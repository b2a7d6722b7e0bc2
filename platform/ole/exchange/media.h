// Data in any medium that objects exchange, the same as bytes, and pictures of any kind as one.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "gdi/metafile.h"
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

    // Takes what a data object has in a format.
    HRESULT Get(IDataObject* data, FORMATETC format) {
        const HRESULT result = data->GetData(&format, Receive());
        if (FAILED(result))
            Detach();  // it may say anything then
        return result;
    }

    // Hands what it holds to the caller.
    STGMEDIUM Detach() { return std::exchange(static_cast<STGMEDIUM&>(*this), STGMEDIUM{}); }
};

// The rest of a stream, or so much of it. Nothing when it can't be read.
std::optional<std::string> ReadStream(IStream* stream, size_t most = SIZE_MAX);

// The medium in which a clipboard format comes as a handle.
DWORD HandleMediumOf(CLIPFORMAT format);

// What a medium holds, as documents and other programs can have it: the contents of blocks and
// streams, storages as compound files, bitmaps and metafiles. Nothing for what can't be read.
std::optional<std::string> BytesOf(const FORMATETC& format, const STGMEDIUM& medium);

// The other way round, in the first medium that the format asks for and that such data can have:
// DV_E_TYMED when there is none, DV_E_FORMATETC for bytes that are no such data.
HRESULT MediumOf(const FORMATETC& format, std::string_view bytes, STGMEDIUM& medium);

// --- Pictures ---

// Sizes of objects are in hundredths of a millimetre.
SIZE PixelsOf(SIZE himetric);
SIZE HimetricOf(SIZE pixels);
SIZE HimetricOf(const Metafile& picture);

// Bitmaps and metafiles of both kinds can stand for each other. An enhanced metafile with a frame
// is what all of them are turned into, since it plays anywhere.
std::span<const CLIPFORMAT> GetPictureFormats();  // first those that keep most of a picture
bool IsPicture(CLIPFORMAT format);

// A picture of that size, which is drawn in pixels of the screen.
Ref<Metafile> RecordPicture(SIZE himetric, const std::function<void(HDC, SIZE pixels)>& draw);

// Null for what can't be read.
Ref<Metafile> PictureOf(const FORMATETC& format, const STGMEDIUM& medium);
Ref<Metafile> PictureOf(const METAFILEPICT& older);

HRESULT MediumOf(const FORMATETC& format, const Ref<Metafile>& picture, STGMEDIUM& medium);

}  // namespace platform
