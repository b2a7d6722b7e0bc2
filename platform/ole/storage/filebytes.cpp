#include "ole/storage/filebytes.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/descriptor.h"
#include "kernel/replacement.h"
#include "ole/storage/sectors.h"
#include "oleobject.h"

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

    // Whether it still has the name that it was opened by.
    bool IsNamed(const std::string& name) const {
        struct stat own, named;
        return !fstat(fFile, &own) && !stat(name.c_str(), &named) && own.st_ino == named.st_ino &&
               own.st_dev == named.st_dev;
    }

    // The name that it takes when it is published, and the one that it has so far, if any. A file
    // that it replaces is nobody else's until then.
    void SetNames(std::string name, std::string growing, std::unique_ptr<FileBytes> old) {
        fName = std::move(name);
        fGrowing = std::move(growing);
        fOld = std::move(old);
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
        if (fName.empty())
            return S_OK;
        if (fGrowing.empty()) {
            // Only a name can replace another one.
            const std::string self = "/proc/self/fd/" + std::to_string(fFile);
            const std::string growing = NewNameBeside(fName);
            if (linkat(AT_FDCWD, self.c_str(), AT_FDCWD, growing.c_str(), AT_SYMLINK_FOLLOW))
                return ResultFromErrno(STG_E_WRITEFAULT);
            fGrowing = growing;
        }
        // Somebody else may have taken the name of a new file meanwhile.
        if (fOld ? rename(fGrowing.c_str(), fName.c_str()) != 0 : !MoveToFreeName(fGrowing, fName))
            return errno == EEXIST ? STG_E_FILEALREADYEXISTS : ResultFromErrno(STG_E_WRITEFAULT);
        SetNames({}, {}, nullptr);
        return S_OK;
    }

private:
    const Descriptor fFile;
    std::string fName;
    std::string fGrowing;
    std::unique_ptr<FileBytes> fOld;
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
    // Whoever opens a pipe waits for others, and what replaced a device would break the system.
    std::error_code error;
    if (std::filesystem::is_other(path, error))
        throw StorageError{STG_E_ACCESSDENIED};
    for (;;) {
        const int file = open(path.c_str(), (forWriting ? O_RDWR : O_RDONLY) | O_CLOEXEC);
        if (file < 0)
            throw StorageError{ResultFromErrno(STG_E_ACCESSDENIED)};
        auto bytes = std::make_unique<DiskBytes>(file);
        bytes->Lock(forWriting);
        if (bytes->IsNamed(path))  // nobody has replaced it before it was locked
            return bytes;
    }
}

std::unique_ptr<FileBytes> CreateFileBytes(const std::string& path, bool replaces) {
    std::error_code error;
    const std::filesystem::path name =
        path.empty() ? std::filesystem::temp_directory_path(error) / "storage" : FollowLinks(path);
    std::unique_ptr<FileBytes> old;
    if (!path.empty() && std::filesystem::exists(name, error)) {
        if (!replaces)
            throw StorageError{STG_E_FILEALREADYEXISTS};
        old = OpenFileBytes(path, true);
    }
    // Without a name nothing is left behind if the program is killed. Not every file system can.
    std::string growing;
    const mode_t mode = path.empty() || old ? 0600 : 0666;
    int file = open(name.parent_path().c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
    if (file < 0)
        file = MakeFileBeside(name, mode, growing);
    if (file < 0)
        throw StorageError{ResultFromErrno(STG_E_ACCESSDENIED)};
    auto bytes = std::make_unique<DiskBytes>(file);
    if (path.empty()) {
        unlink(growing.c_str());
        return bytes;
    }
    if (old)
        TakeRights(file, name);
    bytes->SetNames(name, std::move(growing), std::move(old));
    bytes->Lock(true);
    return bytes;
}

std::unique_ptr<FileBytes> UseLockBytes(ILockBytes* bytes) {
    return std::make_unique<CallersBytes>(bytes);
}

}  // namespace platform
