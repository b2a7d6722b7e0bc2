#include "ole/storage/elements.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <ctime>

#include "kernel/reader.h"

namespace platform {

size_t Contents::Read(uint64_t place, std::span<unsigned char> bytes) const {
    if (place >= fSize)
        return 0;
    const size_t size = std::min<uint64_t>(bytes.size(), fSize - place);
    if (fSize < kSmall) {
        if (place + size > fSmall.size())
            throw StorageError{STG_E_DOCFILECORRUPT};
        std::memcpy(bytes.data(), fSmall.data() + place, size);
        return size;
    }
    for (size_t done = 0; done < size;) {
        const uint64_t index = (place + done) / Piece::kSize;
        const size_t within = (place + done) % Piece::kSize;
        const size_t part = std::min(size - done, Piece::kSize - within);
        if (index >= fPieces.size() || within + part > fPieces[index]->GetRoom())
            throw StorageError{STG_E_DOCFILECORRUPT};
        fPieces[index]->Read(within, bytes.subspan(done, part));
        done += part;
    }
    return size;
}

void Contents::CheckWhole() const {
    const uint64_t room = fSize < kSmall ? fSmall.size()
                          : fPieces.empty()
                              ? 0
                              : (fPieces.size() - 1) * Piece::kSize + fPieces.back()->GetRoom();
    if (room < fSize)
        throw StorageError{STG_E_DOCFILECORRUPT};
}

void Contents::Put(Space& space, Pieces& pieces, uint64_t place,
                   std::span<const unsigned char> bytes) {
    while (!bytes.empty()) {
        const size_t index = place / Piece::kSize;
        const size_t within = place % Piece::kSize;
        const auto part = bytes.first(std::min(bytes.size(), Piece::kSize - within));
        if (index == pieces.size())
            pieces.push_back(std::make_shared<Piece>(space));
        std::shared_ptr<Piece>& piece = pieces.at(index);
        if (piece.use_count() > 1) {
            auto copy = std::make_shared<Piece>(space);
            if (within || part.size() < piece->GetRoom()) {
                std::vector<unsigned char> old(piece->GetRoom());
                piece->Read(0, old);
                copy->Write(0, old);
            }
            copy->Write(within, part);
            piece = std::move(copy);
        } else {
            piece->Write(within, part);
        }
        place += part.size();
        bytes = bytes.subspan(part.size());
    }
}

// With small sectors the format has 32 bits for sizes, and some programs take them as signed.
static uint64_t LongestStream(const Space& space) {
    return space.GetSectorSize() == 512 ? INT32_MAX : INT64_MAX;
}

void Contents::Write(Space& space, uint64_t place, std::span<const unsigned char> bytes) {
    if (bytes.empty())
        return;
    const uint64_t longest = LongestStream(space);
    if (place > longest || bytes.size() > longest - place)
        throw StorageError{STG_E_MEDIUMFULL};
    CheckWhole();
    if (place > fSize)
        Resize(space, place);
    const uint64_t size = std::max(fSize, place + bytes.size());
    if (size < kSmall) {
        fSmall.resize(size);
        std::memcpy(fSmall.data() + place, bytes.data(), bytes.size());
    } else if (fSize < kSmall) {
        Pieces pieces;
        Put(space, pieces, 0, AsBytes(fSmall));
        Put(space, pieces, place, bytes);
        fPieces = std::move(pieces);
        fSmall = {};
    } else {
        Put(space, fPieces, place, bytes);
    }
    fSize = size;
}

void Contents::Resize(Space& space, uint64_t size) {
    if (!size) {
        *this = {};
        return;
    }
    if (size > LongestStream(space))
        throw StorageError{STG_E_MEDIUMFULL};
    CheckWhole();
    if (size > fSize) {
        const std::vector<unsigned char> zeros(std::min<uint64_t>(size - fSize, Piece::kSize));
        const uint64_t oldSize = fSize;
        try {
            while (fSize < size)
                Write(space, fSize,
                      std::span(zeros).first(std::min<uint64_t>(size - fSize, zeros.size())));
        } catch (const StorageError&) {
            Resize(space, oldSize);
            throw;
        }
        return;
    }
    if (size < kSmall) {
        std::string small(size, '\0');
        Read(0, {reinterpret_cast<unsigned char*>(small.data()), size});
        fSmall = std::move(small);
        fPieces.clear();
    } else {
        fPieces.resize((size + Piece::kSize - 1) / Piece::kSize);
    }
    fSize = size;
}

uint64_t Element::NewId() {
    static std::atomic<uint64_t> last;
    return ++last;
}

Element& Own(ElementRef& element) {
    if (element.use_count() > 1)
        element = std::make_shared<Element>(*element);
    return *element;
}

FILETIME FileTimeOf(const timespec& time) {
    const uint64_t count = (time.tv_sec + kSecondsSince1601) * 10'000'000 + time.tv_nsec / 100;
    return {static_cast<DWORD>(count), static_cast<DWORD>(count >> 32)};
}

FILETIME CurrentFileTime() {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return FileTimeOf(now);
}

}  // namespace platform
