#pragma once

#include "ole/storage/elements.h"

namespace platform {

// A document in the published format of compound files. Its last commit stays readable until the
// next one is complete, so whatever happens to the program, the file holds one or the other.
class CompoundFile {
public:
    // Reads what is there. Damage to the tables ends in a StorageError; a stream whose own sectors
    // are damaged can be read as far as they are sound.
    static std::unique_ptr<CompoundFile> Open(std::unique_ptr<FileBytes> bytes);

    // Empty, and nothing is written before the first commit. That of a scratch file never is.
    static std::unique_ptr<CompoundFile> Create(std::unique_ptr<FileBytes> bytes, bool isScratch);

    CompoundFile(const CompoundFile&) = delete;
    CompoundFile& operator=(const CompoundFile&) = delete;
    ~CompoundFile() { Close(); }

    // Lets the bytes go; nothing can be read or written any more.
    void Close() { fSpace.Close(); }

    static bool HasSignature(FileBytes& bytes);

    Space& GetSpace() { return fSpace; }

    // The root of the version that was committed last.
    const ElementRef& GetCommitted() const { return fCommitted; }
    void Commit(ElementRef root);

    // Storages within one another.
    static constexpr int kDeepest = 500;

private:
    class Reading;
    class Writing;

    CompoundFile(std::unique_ptr<FileBytes> bytes, unsigned sectorShift, bool isScratch)
        : fSpace(std::move(bytes), sectorShift), fIsScratch(isScratch) {}

    Space fSpace;
    const bool fIsScratch;
    ElementRef fCommitted;
    std::vector<std::unique_ptr<Piece>> fTables;  // of that version
};

}  // namespace platform
