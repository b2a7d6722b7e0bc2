// Storages and streams as values. Versions of a document share all that they have in common: before
// one changes an element or a piece that others hold as well, it makes a copy.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "objidl.h"
#include "ole/storage/sectors.h"

namespace platform {

// The bytes of a stream. Small ones are in memory, others in the file.
class Contents {
public:
    static constexpr uint64_t kSmall = 4096;

    Contents() = default;

    // What a file has of them; when that is less than the size, reading the rest fails.
    Contents(uint64_t size, std::string small) : fSize(size), fSmall(std::move(small)) {}
    Contents(uint64_t size, std::vector<std::shared_ptr<Piece>> pieces)
        : fSize(size), fPieces(std::move(pieces)) {}

    uint64_t GetSize() const { return fSize; }
    const std::string& GetSmall() const { return fSmall; }
    const std::vector<std::shared_ptr<Piece>>& GetPieces() const { return fPieces; }

    // Answers how many bytes there were.
    size_t Read(uint64_t place, std::span<unsigned char> bytes) const;
    void Write(Space& space, uint64_t place, std::span<const unsigned char> bytes);
    void Resize(Space& space, uint64_t size);

private:
    using Pieces = std::vector<std::shared_ptr<Piece>>;

    static void Put(Space& space, Pieces& pieces, uint64_t place,
                    std::span<const unsigned char> bytes);
    void CheckWhole() const;

    uint64_t fSize = 0;
    std::string fSmall;
    Pieces fPieces;
};

// The order that the format asks for: shorter names first. The names are in upper case.
struct NameOrder {
    bool operator()(const std::u16string& a, const std::u16string& b) const {
        return a.size() != b.size() ? a.size() < b.size() : a < b;
    }
};

struct Element {
    std::u16string name;
    DWORD type = STGTY_STREAM;
    uint64_t id = NewId();  // the same in all versions
    CLSID clsid{};
    DWORD stateBits = 0;
    FILETIME created{};
    FILETIME modified{};
    Contents contents;
    std::map<std::u16string, std::shared_ptr<Element>, NameOrder> children;

    static uint64_t NewId();
};

using ElementRef = std::shared_ptr<Element>;

// The element for its only holder, who may change it.
Element& Own(ElementRef& element);

// FILETIMEs begin so much earlier than the times of the system beneath.
constexpr int64_t kSecondsSince1601 = 11'644'473'600;
FILETIME FileTimeOf(const timespec& time);
FILETIME CurrentFileTime();

}  // namespace platform
