#include "kernel/replacement.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/random.h>
#include <unistd.h>
#include <utility>

#include "kernel/error.h"

namespace platform {

std::string NewNameBeside(const std::string& path) {
    uint64_t number = 0;
    getrandom(&number, sizeof number, 0);
    return std::filesystem::path(path).parent_path() / (".new-" + std::to_string(number));
}

int MakeFileBeside(const std::string& path, mode_t mode, std::string& made) {
    made = NewNameBeside(path);
    return open(made.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
}

void TakeRights(int file, const struct stat& old) {
    // A person may not give files away, but still do so within their groups.
    static_cast<void>(fchown(file, old.st_uid, old.st_gid) && fchown(file, -1, old.st_gid));
    fchmod(file, old.st_mode & 07777);
}

Replacement::Replacement(const std::string& path) : fPath(path) {
    if (path.empty()) {
        fError = ENOENT;
        return;
    }
    struct stat old;
    const bool isThere = stat(path.c_str(), &old) == 0;
    if (isThere && access(path.c_str(), W_OK) != 0) {
        fError = errno;
        return;
    }
    if (!isThere || S_ISREG(old.st_mode)) {
        std::error_code error;
        if (const auto file = std::filesystem::canonical(path, error); !error)
            fPath = file;
        fFile = MakeFileBeside(fPath, isThere ? 0600 : 0666, fMade);
        fError = errno;
    }
    if (fFile >= 0 && isThere)
        TakeRights(fFile, old);
    if (fFile >= 0)
        return;
    fMade.clear();
    if (isThere) {
        fFile = open(path.c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
        fError = errno;
    }
}

Replacement::~Replacement() {
    if (fFile >= 0)
        close(fFile);
    if (!fMade.empty())
        unlink(fMade.c_str());
}

bool Replacement::IsOpen() const {
    return fFile >= 0 || Fail<bool>(ErrorFromErrno(fError));
}

bool Replacement::Write(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = TEMP_FAILURE_RETRY(write(fFile, bytes.data(), bytes.size()));
        if (count < 0)
            return Fail<bool>(ErrorFromErrno(errno));
        bytes.remove_prefix(count);
    }
    return true;
}

bool Replacement::Finish() {
    // Disks of other machines may tell only now that they are full.
    if (close(std::exchange(fFile, -1)) != 0 ||
        (!fMade.empty() && rename(fMade.c_str(), fPath.c_str()) != 0))
        return Fail<bool>(ErrorFromErrno(errno));
    fMade.clear();
    return true;
}

}  // namespace platform
