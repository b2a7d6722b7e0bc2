#include "ole/storage/sectors.h"

#include <algorithm>

namespace platform {

// The numbers above it mean something else in the tables.
static constexpr size_t kMostSectors = 0xFFFFFFFA;

Space::Space(std::unique_ptr<FileBytes> bytes, unsigned sectorShift)
    : fBytes(std::move(bytes)), fShift(sectorShift) {
    Check(fBytes->GetSize(fSize));
    // The header has the room of a sector before the first one.
    const size_t inAll = CountSectors(fSize);
    fIsUsed.resize(std::min(inAll - std::min<size_t>(inAll, 1), kMostSectors));
}

void Space::Take(size_t count, Sectors& sectors) {
    Sectors taken;
    size_t next = fFirstFree;
    for (; next < fIsUsed.size() && taken.size() < count; ++next)
        if (!fIsUsed[next])
            taken.push_back(static_cast<uint32_t>(next));
    const size_t missing = count - taken.size();
    if (missing) {
        const size_t end = fIsUsed.size() + missing;
        if (end > kMostSectors)
            throw StorageError{STG_E_MEDIUMFULL};
        // Larger steps than needed, since many small ones follow one another.
        const uint64_t size = uint64_t{end + 1} << fShift;
        if (size > fSize) {
            const uint64_t more = size + size / 8;
            Check(fBytes->SetSize(more));
            fSize = more;
        }
        for (size_t sector = fIsUsed.size(); sector < end; ++sector)
            taken.push_back(static_cast<uint32_t>(sector));
        fIsUsed.resize(end);
        next = end;
    }
    sectors.insert(sectors.end(), taken.begin(), taken.end());
    for (const uint32_t sector : taken)
        fIsUsed[sector] = true;
    fFirstFree = next;
}

bool Space::Claim(uint32_t sector) {
    if (sector >= fIsUsed.size() || fIsUsed[sector])
        return false;
    return fIsUsed[sector] = true;
}

void Space::Free(const Sectors& sectors) {
    for (const uint32_t sector : sectors) {
        fIsUsed[sector] = false;
        fFirstFree = std::min<size_t>(fFirstFree, sector);
    }
}

template <class Action>
void Space::ForEachRun(const Sectors& sectors, size_t place, size_t size, Action action) {
    for (size_t done = 0; done < size;) {
        size_t index = (place + done) >> fShift;
        const size_t within = (place + done) & (GetSectorSize() - 1);
        const uint64_t start = (uint64_t{sectors.at(index)} + 1) << fShift;
        size_t length = GetSectorSize() - within;
        for (; length < size - done && sectors.at(index + 1) == sectors[index] + 1; ++index)
            length += GetSectorSize();
        length = std::min(length, size - done);
        action(start + within, done, length);
        done += length;
    }
}

void Space::Read(const Sectors& sectors, size_t place, std::span<unsigned char> bytes) {
    ForEachRun(sectors, place, bytes.size(), [&](uint64_t start, size_t done, size_t length) {
        // Some programs write less than the whole last sector.
        const size_t there = std::min<uint64_t>(length, fSize - std::min(fSize, start));
        Check(fBytes->Read(start, bytes.subspan(done, there)));
        std::ranges::fill(bytes.subspan(done + there, length - there), 0);
    });
}

void Space::Write(const Sectors& sectors, size_t place, std::span<const unsigned char> bytes) {
    ForEachRun(sectors, place, bytes.size(), [&](uint64_t start, size_t done, size_t length) {
        Check(fBytes->Write(start, bytes.subspan(done, length)));
        fSize = std::max(fSize, start + length);
        fIsWritten = true;
    });
}

void Space::Trim() {
    while (!fIsUsed.empty() && !fIsUsed.back())
        fIsUsed.pop_back();
    fFirstFree = std::min(fFirstFree, fIsUsed.size());
    const uint64_t size = uint64_t{fIsUsed.size() + 1} << fShift;
    if (!fIsWritten || size == fSize || FAILED(fBytes->SetSize(size)))
        return;
    fSize = size;
}

void Space::Close() {
    if (fBytes)
        Trim();
    fBytes.reset();
}

void Piece::Write(size_t place, std::span<const unsigned char> bytes) {
    const size_t needed = fSpace.CountSectors(place + bytes.size());
    if (needed > fSectors.size())
        fSpace.Take(needed - fSectors.size(), fSectors);
    fSpace.Write(fSectors, place, bytes);
}

}  // namespace platform
