// The space of a compound file, and the pieces of it that its contents lie in.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "ole/storage/bytes.h"

namespace platform {

// Ends a call within the storages, whose interfaces answer the result.
struct StorageError {
    HRESULT result;
};

inline void Check(HRESULT result) {
    if (FAILED(result))
        throw StorageError{result};
}

using Sectors = std::vector<uint32_t>;

// Which sectors of the file are in use, by whatever version of its contents.
class Space {
public:
    // All sectors that the file has are free at first.
    Space(std::unique_ptr<FileBytes> bytes, unsigned sectorShift);

    FileBytes& GetBytes() { return *fBytes; }
    size_t GetSectorSize() const { return size_t{1} << fShift; }
    size_t GetSectorCount() const { return fIsUsed.size(); }
    size_t CountSectors(uint64_t size) const { return (size + GetSectorSize() - 1) >> fShift; }

    // Adds free sectors, next to one another where that is possible. The file grows as needed.
    void Take(size_t count, Sectors& sectors);

    // Takes a certain one; false when it isn't free or not there.
    bool Claim(uint32_t sector);
    void Free(const Sectors& sectors);

    // Within the bytes of these sectors.
    void Read(const Sectors& sectors, size_t place, std::span<unsigned char> bytes);
    void Write(const Sectors& sectors, size_t place, std::span<const unsigned char> bytes);

    // Gives back what the file has grown by and doesn't need.
    void Trim();

    // Lets the bytes go. Sectors can still be freed.
    void Close();

private:
    template <class Action>
    void ForEachRun(const Sectors& sectors, size_t place, size_t size, Action action);

    std::unique_ptr<FileBytes> fBytes;
    const unsigned fShift;
    std::vector<bool> fIsUsed;
    size_t fFirstFree = 0;  // none is free before it
    uint64_t fSize = 0;     // of the file
    bool fIsWritten = false;
};

// Sectors that are free again when no version uses them any more.
class Piece {
public:
    static constexpr size_t kSize = 1 << 16;  // for contents; tables have one piece of any size

    explicit Piece(Space& space, Sectors sectors = {})
        : fSpace(space), fSectors(std::move(sectors)) {}
    Piece(const Piece&) = delete;
    Piece& operator=(const Piece&) = delete;
    ~Piece() { fSpace.Free(fSectors); }

    const Sectors& GetSectors() const { return fSectors; }
    size_t GetRoom() const { return fSectors.size() * fSpace.GetSectorSize(); }

    void Read(size_t place, std::span<unsigned char> bytes) const {
        fSpace.Read(fSectors, place, bytes);
    }

    // Takes more sectors when the bytes need them.
    void Write(size_t place, std::span<const unsigned char> bytes);

private:
    Space& fSpace;
    Sectors fSectors;
};

}  // namespace platform
