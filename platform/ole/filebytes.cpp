#include "ole/filebytes.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/descriptor.h"
#include "oleobject.h"
#include "ole/sectors.h"

namespace platform {
namespace {

HRESULT ResultFromErrno(HRESULT other) {
    switch (errno) {
    case ENOENT: return STG_E_FILENOTFOUND;
    case ENOTDIR: return STG_E_PATHNOTFOUND;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR: return STG_E_ACCESSDENIED;
    case EWOULDBLOCK: return STG_E_SHAREVIOLATION;
    case ENOSPC:
    case EFBIG:
    case EDQUOT: return STG_E_MEDIUMFULL;
    default: return other;
    }
}

class DiskBytes final : public FileBytes {
public:
    explicit DiskBytes(int descriptor) : fFile(descriptor) {}
    ~DiskBytes() override {
        if (!fGrowing.empty())
            unlink(fGrowing.c_str());
    }

    void Lock(bool forWriting) {
        if (flock(fFile, (forWriting ? LOCK_EX : LOCK_SH) | LOCK_NB))
            throw StorageError{ResultFromErrno(STG_E_ACCESSDENIED)};
    }

    // Moves the file from one name to another when it is published.
    void SetNames(std::string growing, std::string name, bool replaces) {
        fGrowing = std::move(growing);
        fName = std::move(name);
        fReplaces = replaces;
    }

    HRESULT GetSize(uint64_t& size) override {
        struct stat status;
        if (fstat(fFile, &status))
            return ResultFromErrno(STG_E_READFAULT);
        size = status.st_size;
        return S_OK;
    }
    HRESULT SetSize(uint64_t size) override {
        return ftruncate(fFile, size) ? ResultFromErrno(STG_E_WRITEFAULT) : S_OK;
    }
    HRESULT Read(uint64_t place, std::span<unsigned char> bytes) override {
        while (!bytes.empty()) {
            const ssize_t count =
                TEMP_FAILURE_RETRY(pread(fFile, bytes.data(), bytes.size(), place));
            if (count <= 0)
                return STG_E_READFAULT;
            place += count;
            bytes = bytes.subspan(count);
        }
        return S_OK;
    }
    HRESULT Write(uint64_t place, std::span<const unsigned char> bytes) override {
        while (!bytes.empty()) {
            const ssize_t count =
                TEMP_FAILURE_RETRY(pwrite(fFile, bytes.data(), bytes.size(), place));
            if (count < 0)
                return ResultFromErrno(STG_E_WRITEFAULT);
            place += count;
            bytes = bytes.subspan(count);
        }
        return S_OK;
    }
    HRESULT Flush() override { return fdatasync(fFile) ? ResultFromErrno(STG_E_WRITEFAULT) : S_OK; }
    HRESULT Publish() override {
        if (fGrowing.empty())
            return S_OK;
        // A link refuses a name that somebody else has taken meanwhile.
        if (fReplaces ? rename(fGrowing.c_str(), fName.c_str())
                      : link(fGrowing.c_str(), fName.c_str()))
            return errno == EEXIST ? STG_E_FILEALREADYEXISTS : ResultFromErrno(STG_E_WRITEFAULT);
        if (!fReplaces)
            unlink(fGrowing.c_str());
        fGrowing.clear();
        return S_OK;
    }

private:
    const Descriptor fFile;
    std::string fGrowing;
    std::string fName;
    bool fReplaces = false;
};

class CallersBytes final : public FileBytes {
public:
    explicit CallersBytes(ILockBytes* bytes) : fBytes(bytes) {}

    HRESULT GetSize(uint64_t& size) override {
        STATSTG info{};
        const HRESULT result = fBytes->Stat(&info, STATFLAG_NONAME);
        size = info.cbSize.QuadPart;
        return result;
    }
    HRESULT SetSize(uint64_t size) override { return fBytes->SetSize(Wide(size)); }
    HRESULT Read(uint64_t place, std::span<unsigned char> bytes) override {
        ULONG read = 0;
        const HRESULT result = fBytes->ReadAt(Wide(place), bytes.data(), bytes.size(), &read);
        return SUCCEEDED(result) && read != bytes.size() ? STG_E_READFAULT : result;
    }
    HRESULT Write(uint64_t place, std::span<const unsigned char> bytes) override {
        ULONG written = 0;
        const HRESULT result = fBytes->WriteAt(Wide(place), bytes.data(), bytes.size(), &written);
        return SUCCEEDED(result) && written != bytes.size() ? STG_E_MEDIUMFULL : result;
    }
    HRESULT Flush() override { return fBytes->Flush(); }

private:
    static ULARGE_INTEGER Wide(uint64_t value) {
        ULARGE_INTEGER wide;
        wide.QuadPart = value;
        return wide;
    }

    const Held<ILockBytes> fBytes;
};

}  // namespace

std::unique_ptr<FileBytes> OpenFileBytes(const std::string& path, bool forWriting) {
    const int file = open(path.c_str(), (forWriting ? O_RDWR : O_RDONLY) | O_CLOEXEC);
    if (file < 0)
        throw StorageError{ResultFromErrno(STG_E_ACCESSDENIED)};
    auto bytes = std::make_unique<DiskBytes>(file);
    bytes->Lock(forWriting);
    return bytes;
}

std::unique_ptr<FileBytes> CreateFileBytes(const std::string& path, bool replaces) {
    std::error_code error;
    std::string name = path;
    struct stat old {};
    const bool exists = !path.empty() && stat(path.c_str(), &old) == 0;
    if (exists) {
        if (!replaces)
            throw StorageError{STG_E_FILEALREADYEXISTS};
        OpenFileBytes(path, true);  // fails when it is in use
        name = std::filesystem::canonical(path, error).string();
    }
    if (path.empty())
        name = std::filesystem::temp_directory_path(error) / "storage";
    std::string growing = name + "-XXXXXX";
    const int file = mkostemp(growing.data(), O_CLOEXEC);
    if (file < 0)
        throw StorageError{ResultFromErrno(STG_E_ACCESSDENIED)};
    auto bytes = std::make_unique<DiskBytes>(file);
    bytes->SetNames(growing, name, replaces);
    bytes->Lock(true);
    if (path.empty()) {
        unlink(growing.c_str());
        bytes->SetNames({}, {}, false);
        return bytes;
    }
    mode_t mode = old.st_mode & 07777;
    if (!exists) {
        const mode_t mask = umask(0);
        umask(mask);
        mode = 0666 & ~mask;
    }
    fchmod(file, mode);
    return bytes;
}

std::unique_ptr<FileBytes> UseLockBytes(ILockBytes* bytes) {
    return std::make_unique<CallersBytes>(bytes);
}

}  // namespace platform
