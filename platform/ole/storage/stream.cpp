#include "ole/storage/bytestream.h"
#include "ole/storage/openedelements.h"

namespace platform {
namespace {

class StorageStream final : public ByteStream {
public:
    StorageStream(std::shared_ptr<OpenedElement> element, Space& space, uint64_t position = 0)
        : ByteStream(position), fElement(std::move(element)), fSpace(space) {}

    // What is written changes the storage at once.
    HRESULT Commit(DWORD) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }

    HRESULT Stat(STATSTG* info, DWORD flags) override {
        if (!info)
            return STG_E_INVALIDPOINTER;
        return Answer([&] {
            Describe(fElement->Look(), fElement->GetMode(), !(flags & STATFLAG_NONAME), *info);
        });
    }
    HRESULT Clone(IStream** clone) override {
        if (!clone)
            return STG_E_INVALIDPOINTER;
        *clone = nullptr;
        return Answer([&] {
            fElement->Look();
            *clone = Held<IStream>(new StorageStream(fElement, fSpace, GetPosition())).Detach();
        });
    }

private:
    HRESULT GetSize(uint64_t& size) override {
        size = 0;
        return Answer([&] { size = fElement->Look().contents.GetSize(); });
    }
    HRESULT Resize(uint64_t size) override {
        return Answer([&] { fElement->Change().contents.Resize(fSpace, size); });
    }
    HRESULT ReadAt(uint64_t place, void* buffer, ULONG size, ULONG& read) override {
        return Answer([&] {
            if ((fElement->GetMode() & kAccess) == STGM_WRITE)
                throw StorageError{STG_E_ACCESSDENIED};
            read =
                fElement->Look().contents.Read(place, {static_cast<unsigned char*>(buffer), size});
        });
    }
    HRESULT WriteAt(uint64_t place, const void* data, ULONG size) override {
        return Answer([&] {
            fElement->Change().contents.Write(fSpace, place,
                                              {static_cast<const unsigned char*>(data), size});
        });
    }

    const std::shared_ptr<OpenedElement> fElement;
    Space& fSpace;  // lives as long as the element's parents
};

}  // namespace

Held<IStream> NewStream(std::shared_ptr<OpenedStorage> parent, const Element& element, DWORD mode) {
    Space& space = parent->GetSpace();
    return new StorageStream(std::make_shared<OpenedElement>(std::move(parent), element, mode),
                             space);
}

}  // namespace platform
