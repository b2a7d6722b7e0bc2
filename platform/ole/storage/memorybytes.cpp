#include <algorithm>
#include <cstdint>
#include <cstring>
#include <memory>

#include "ole/storage/bytestream.h"
#include "oleidl.h"
#include "winbase.h"

using namespace platform;

namespace {

constexpr uint64_t kMaxSize = PTRDIFF_MAX;

// The global block that a stream and its clones share.
class GlobalBytes {
public:
    GlobalBytes(HGLOBAL memory, bool endsWithUsers)
        : fMemory(memory), fEndsWithUsers(endsWithUsers) {}
    GlobalBytes(const GlobalBytes&) = delete;
    GlobalBytes& operator=(const GlobalBytes&) = delete;
    ~GlobalBytes() {
        if (fEndsWithUsers)
            GlobalFree(fMemory);
    }

    HGLOBAL GetMemory() const { return fMemory; }
    uint64_t GetSize() const { return GlobalSize(fMemory); }

    HRESULT Resize(uint64_t size) {
        const uint64_t oldSize = GetSize();
        if (size == oldSize)
            return S_OK;
        // A block that somebody has locked must stay where it is.
        const HGLOBAL memory =
            size > kMaxSize ? nullptr : GlobalReAlloc(fMemory, size, GMEM_ZEROINIT);
        if (!memory)
            return STG_E_MEDIUMFULL;
        fMemory = memory;
        return S_OK;
    }

    HRESULT Read(uint64_t place, void* buffer, ULONG size, ULONG& read) const {
        const uint64_t end = GetSize();
        read = std::min<uint64_t>(size, end - std::min(end, place));
        if (!read)
            return S_OK;
        const auto* data = static_cast<const char*>(GlobalLock(fMemory));
        if (!data)
            return read = 0, STG_E_READFAULT;
        std::memcpy(buffer, data + place, read);
        GlobalUnlock(fMemory);
        return S_OK;
    }

    HRESULT Write(uint64_t place, const void* source, ULONG size) {
        if (!size)
            return S_OK;
        if (place > kMaxSize - size)
            return STG_E_MEDIUMFULL;
        if (const HRESULT result = Resize(std::max(GetSize(), place + size)); FAILED(result))
            return result;
        auto* data = static_cast<char*>(GlobalLock(fMemory));
        if (!data)
            return STG_E_WRITEFAULT;
        std::memcpy(data + place, source, size);
        GlobalUnlock(fMemory);
        return S_OK;
    }

    HRESULT Stat(STATSTG* info, DWORD type) const {
        if (!info)
            return STG_E_INVALIDPOINTER;
        *info = {};
        info->type = type;
        info->cbSize.QuadPart = GetSize();
        info->grfMode = STGM_READWRITE;
        return S_OK;
    }

private:
    HGLOBAL fMemory;
    const bool fEndsWithUsers;
};

class MemoryStream final : public ByteStream {
public:
    // Asked of a stream, it tells whether the stream is one of these.
    static constexpr IID kOwn = {
        0x6E0D1B52, 0x3C1F, 0x4D57, {0x9A, 0x41, 0x0B, 0x27, 0xE5, 0x9C, 0x18, 0x63}};

    explicit MemoryStream(std::shared_ptr<GlobalBytes> bytes, uint64_t position = 0)
        : ByteStream(position), fBytes(std::move(bytes)) {}

    HGLOBAL GetMemory() const { return fBytes->GetMemory(); }

    HRESULT QueryInterface(REFIID iid, void** object) override {
        if (!object || iid != kOwn)
            return ByteStream::QueryInterface(iid, object);
        *object = this;
        AddRef();
        return S_OK;
    }
    HRESULT Commit(DWORD) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }
    HRESULT Stat(STATSTG* info, DWORD) override { return fBytes->Stat(info, STGTY_STREAM); }
    HRESULT Clone(IStream** clone) override {
        if (!clone)
            return STG_E_INVALIDPOINTER;
        *clone = Held<IStream>(new MemoryStream(fBytes, GetPosition())).Detach();
        return S_OK;
    }

private:
    HRESULT GetSize(uint64_t& size) override {
        size = fBytes->GetSize();
        return S_OK;
    }
    HRESULT Resize(uint64_t size) override { return fBytes->Resize(size); }
    HRESULT ReadAt(uint64_t place, void* buffer, ULONG size, ULONG& read) override {
        return fBytes->Read(place, buffer, size, read);
    }
    HRESULT WriteAt(uint64_t place, const void* data, ULONG size) override {
        return fBytes->Write(place, data, size);
    }

    const std::shared_ptr<GlobalBytes> fBytes;
};

class MemoryLockBytes final : public Implements<ILockBytes> {
public:
    explicit MemoryLockBytes(std::shared_ptr<GlobalBytes> bytes) : fBytes(std::move(bytes)) {}

    HRESULT ReadAt(ULARGE_INTEGER offset, void* buffer, ULONG size, ULONG* read) override {
        ULONG done = 0;
        const HRESULT result =
            buffer ? fBytes->Read(offset.QuadPart, buffer, size, done) : STG_E_INVALIDPOINTER;
        if (read)
            *read = done;
        return result;
    }
    HRESULT WriteAt(ULARGE_INTEGER offset, const void* data, ULONG size, ULONG* written) override {
        const HRESULT result =
            data ? fBytes->Write(offset.QuadPart, data, size) : STG_E_INVALIDPOINTER;
        if (written)
            *written = SUCCEEDED(result) ? size : 0;
        return result;
    }
    HRESULT Flush() override { return S_OK; }
    HRESULT SetSize(ULARGE_INTEGER size) override { return fBytes->Resize(size.QuadPart); }
    HRESULT LockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override {
        return STG_E_INVALIDFUNCTION;
    }
    HRESULT UnlockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override {
        return STG_E_INVALIDFUNCTION;
    }
    HRESULT Stat(STATSTG* info, DWORD) override { return fBytes->Stat(info, STGTY_LOCKBYTES); }

private:
    const std::shared_ptr<GlobalBytes> fBytes;
};

template <class Object, class I>
HRESULT CreateOnGlobal(HGLOBAL memory, BOOL deleteOnRelease, I** object) {
    if (!object)
        return E_INVALIDARG;
    *object = nullptr;
    if (memory && GlobalFlags(memory) == GMEM_INVALID_HANDLE)
        return E_INVALIDARG;
    const HGLOBAL block = memory ? memory : GlobalAlloc(GMEM_MOVEABLE, 0);
    if (!block)
        return E_OUTOFMEMORY;
    *object = Held<I>(new Object(std::make_shared<GlobalBytes>(block, deleteOnRelease))).Detach();
    return S_OK;
}

}  // namespace

HRESULT CreateILockBytesOnHGlobal(HGLOBAL memory, BOOL deleteOnRelease, ILockBytes** bytes) {
    return CreateOnGlobal<MemoryLockBytes>(memory, deleteOnRelease, bytes);
}

HRESULT CreateStreamOnHGlobal(HGLOBAL memory, BOOL deleteOnRelease, IStream** stream) {
    return CreateOnGlobal<MemoryStream>(memory, deleteOnRelease, stream);
}

HRESULT GetHGlobalFromStream(IStream* stream, HGLOBAL* memory) {
    if (!memory)
        return E_INVALIDARG;
    *memory = nullptr;
    void* own = nullptr;
    if (!stream || FAILED(stream->QueryInterface(MemoryStream::kOwn, &own)))
        return E_INVALIDARG;
    *memory = static_cast<MemoryStream*>(own)->GetMemory();
    stream->Release();
    return S_OK;
}
