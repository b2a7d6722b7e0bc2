#include "kernel/replacement.h"

#include <cerrno>
#include <ctime>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/file.h>
#include <sys/random.h>
#include <unistd.h>
#include <utility>

#include "kernel/descriptor.h"
#include "kernel/error.h"

namespace platform {
namespace {

constexpr std::string_view kStart = ".new-";

bool IsAbandoned(const std::filesystem::path& path) {
    constexpr time_t kDay = 24 * 60 * 60;
    const std::string name = path.filename();
    if (!name.starts_with(kStart) ||
        name.find_first_not_of("0123456789", kStart.size()) != name.npos)
        return false;
    // What is being written is locked, but locks don't always reach other machines.
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK));
    struct stat status;
    return file >= 0 && fstat(file, &status) == 0 && status.st_ctime + kDay < time(nullptr) &&
           flock(file, LOCK_EX | LOCK_NB) == 0;
}

// Removes what programs left that were killed while they wrote. To look once is enough.
void CleanFolder(const std::filesystem::path& folder) {
    static std::mutex& mutex = *new std::mutex;
    static auto& cleaned = *new std::set<std::filesystem::path>;
    {
        std::lock_guard lock(mutex);
        if (!cleaned.insert(folder).second)
            return;
    }
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        if (IsAbandoned(entry->path()))
            unlink(entry->path().c_str());
}

// In folders that many share, such as /tmp, only the owner of a file may replace it.
bool MayReplace(const std::string& path, const struct stat& old) {
    struct stat folder;
    const uid_t self = geteuid();
    return !self || old.st_uid == self ||
           stat(std::filesystem::path(path).parent_path().c_str(), &folder) != 0 ||
           !(folder.st_mode & S_ISVTX) || folder.st_uid == self;
}

// Whether a folder takes no new files from the person, or from anybody, as those of /proc. Then one
// that is there can only be written in place, which on a full disk would empty it.
bool IsRefusal(int error) {
    return error == EACCES || error == EPERM || error == EROFS || error == ENOENT;
}

}  // namespace

std::filesystem::path FollowLinks(const std::filesystem::path& path) {
    constexpr int kMost = 40;  // which the system follows
    std::error_code error;
    std::filesystem::path file = std::filesystem::absolute(path, error);
    for (int i = 0; i < kMost && std::filesystem::is_symlink(file, error); ++i)
        file = file.parent_path() / std::filesystem::read_symlink(file, error);
    // Links to what is merely open in a program lead there, but tell no name of it.
    const bool isOther =
        std::filesystem::exists(path, error) && !std::filesystem::equivalent(path, file, error);
    return isOther ? path : file;
}

std::string NewNameBeside(const std::string& path) {
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    CleanFolder(folder.empty() ? "." : folder);
    uint64_t number = 0;
    getrandom(&number, sizeof number, 0);
    return folder / (std::string(kStart) + std::to_string(number));
}

int MakeFileBeside(const std::string& path, mode_t mode, std::string& made) {
    made = NewNameBeside(path);
    const int file = open(made.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file >= 0)
        flock(file, LOCK_SH | LOCK_NB);
    return file;
}

void TakeRights(int file, const struct stat& old) {
    // A person may not give files away, but still do so within their groups.
    static_cast<void>(fchown(file, old.st_uid, old.st_gid) && fchown(file, -1, old.st_gid));
    fchmod(file, old.st_mode & 07777);
}

Replacement::Replacement(const std::string& path) : fPath(path) {
    struct stat old;
    const bool isThere = stat(path.c_str(), &old) == 0;
    if (isThere ? access(path.c_str(), W_OK) != 0 : errno != ENOENT || path.empty()) {
        fError = errno;
        return;
    }
    const bool isFile = !isThere || S_ISREG(old.st_mode);
    if (isFile)
        fPath = FollowLinks(path);
    if (isFile && (!isThere || MayReplace(fPath, old))) {
        fFile = MakeFileBeside(fPath, isThere ? 0600 : 0666, fMade);
        fError = errno;
        if (fFile >= 0 && isThere)
            TakeRights(fFile, old);
        if (fFile >= 0)
            return;
        fMade.clear();
        if (!isThere || !IsRefusal(fError))
            return;
    }
    fFile = open(path.c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
    fError = errno;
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
