#include "ole/storage/bytestream.h"

#include <algorithm>
#include <vector>

namespace platform {

HRESULT ByteStream::Read(void* buffer, ULONG size, ULONG* read) {
    ULONG done = 0;
    const HRESULT result = buffer ? ReadAt(fPosition, buffer, size, done) : STG_E_INVALIDPOINTER;
    fPosition += done;
    if (read)
        *read = done;
    return result;
}

HRESULT ByteStream::Write(const void* data, ULONG size, ULONG* written) {
    const HRESULT result = data ? WriteAt(fPosition, data, size) : STG_E_INVALIDPOINTER;
    const ULONG done = SUCCEEDED(result) ? size : 0;
    fPosition += done;
    if (written)
        *written = done;
    return result;
}

HRESULT ByteStream::Seek(LARGE_INTEGER distance, DWORD origin, ULARGE_INTEGER* position) {
    uint64_t base = 0;
    if (origin == STREAM_SEEK_CUR)
        base = fPosition;
    else if (origin == STREAM_SEEK_END) {
        if (const HRESULT result = GetSize(base); FAILED(result))
            return result;
    } else if (origin != STREAM_SEEK_SET)
        return STG_E_INVALIDFUNCTION;
    int64_t place;
    if (__builtin_add_overflow(base, distance.QuadPart, &place) || place < 0)
        return STG_E_INVALIDFUNCTION;
    fPosition = place;
    if (position)
        position->QuadPart = fPosition;
    return S_OK;
}

HRESULT ByteStream::CopyTo(IStream* target, ULARGE_INTEGER size, ULARGE_INTEGER* read,
                           ULARGE_INTEGER* written) {
    if (!target)
        return STG_E_INVALIDPOINTER;
    uint64_t end;
    HRESULT result = GetSize(end);
    // The end is that of now: a clone as the target moves it on.
    uint64_t left = std::min(size.QuadPart, end - std::min(end, fPosition));
    uint64_t readInAll = 0;
    uint64_t writtenInAll = 0;
    std::vector<unsigned char> part(std::min<uint64_t>(left, 1 << 18));
    while (SUCCEEDED(result) && left) {
        ULONG got = 0;
        result = Read(part.data(), std::min<uint64_t>(left, part.size()), &got);
        readInAll += got;
        left -= got;
        if (FAILED(result) || !got)
            break;
        ULONG put = 0;
        result = target->Write(part.data(), got, &put);
        writtenInAll += put;
        if (SUCCEEDED(result) && put < got)
            result = STG_E_MEDIUMFULL;
    }
    if (read)
        read->QuadPart = readInAll;
    if (written)
        written->QuadPart = writtenInAll;
    return result;
}

}  // namespace platform
