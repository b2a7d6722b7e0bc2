#include "kernel/replacement.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/file.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "kernel/descriptor.h"
#include "kernel/error.h"

namespace platform {
namespace {

constexpr std::string_view kStart = ".vantrel-new-";
constexpr char kAccessList[] = "system.posix_acl_access";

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

// Devices and pipes stay what they are. In folders that many share, such as /tmp, only the owner of
// a file may replace it.
bool MayReplace(const std::filesystem::path& path) {
    struct stat old, folder;
    const uid_t self = geteuid();
    return stat(path.c_str(), &old) == 0 && S_ISREG(old.st_mode) &&
           (!self || old.st_uid == self || stat(path.parent_path().c_str(), &folder) != 0 ||
            !(folder.st_mode & S_ISVTX) || folder.st_uid == self);
}

// An access list whose owner is somebody else from now on. The former one keeps the same rights.
std::string PassOn(const std::string& list, uid_t former) {
    constexpr uint16_t kUser = 2;
    struct Entry {
        uint16_t kind, rights;
        uint32_t number;
        auto GetPlace() const { return std::pair(kind, number); }
    };
    const std::string_view version(list.data(), sizeof(uint32_t));
    std::vector<Entry> entries((list.size() - version.size()) / sizeof(Entry));
    std::memcpy(entries.data(), list.data() + version.size(), entries.size() * sizeof(Entry));
    const Entry own = {kUser, entries.front().rights, former};
    const auto place = std::ranges::lower_bound(entries, own.GetPlace(), {}, &Entry::GetPlace);
    if (place->GetPlace() == own.GetPlace())
        *place = own;
    else
        entries.insert(place, own);
    return std::string(version).append(reinterpret_cast<const char*>(entries.data()),
                                       entries.size() * sizeof(Entry));
}

// Whether a folder takes no new files from the person, or from anybody, as those of /proc. Then one
// that is there can only be written in place.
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

bool MoveToFreeName(const std::string& path, const std::string& name) {
    if (renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, name.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    // Disks of other machines can't look and move in one step.
    struct stat taken;
    if (errno != EINVAL)
        return false;
    if (lstat(name.c_str(), &taken) == 0)
        return errno = EEXIST, false;
    return rename(path.c_str(), name.c_str()) == 0;
}

std::string GetAccessList(const std::string& path) {
    std::string list(XATTR_SIZE_MAX, 0);
    list.resize(
        std::max<ssize_t>(getxattr(path.c_str(), kAccessList, list.data(), list.size()), 0));
    return list;
}

void SetAccessList(int file, const std::string& list) {
    fsetxattr(file, kAccessList, list.data(), list.size(), 0);
}

void TakeRights(int file, const std::string& old) {
    struct stat status;
    if (stat(old.c_str(), &status) != 0)
        return;
    // A person may not give files away, but still do so within their groups.
    static_cast<void>(fchown(file, status.st_uid, status.st_gid) &&
                      fchown(file, -1, status.st_gid));
    fremovexattr(file, kAccessList);  // which the folder gives to new files
    const std::string list = GetAccessList(old);
    fchmod(file, status.st_mode & (list.empty() ? 07777 : 07707));
    struct stat made;
    if (!list.empty())
        SetAccessList(file, fstat(file, &made) == 0 && made.st_uid != status.st_uid
                                ? PassOn(list, status.st_uid)
                                : list);
}

Replacement::Replacement(const std::string& path) : fPath(FollowLinks(path)) {
    const bool isThere = access(path.c_str(), W_OK) == 0;
    if (!isThere && (errno != ENOENT || path.empty())) {
        fError = errno;
        return;
    }
    if (!isThere || MayReplace(fPath)) {
        fFile = MakeFileBeside(fPath, isThere ? 0600 : 0666, fMade);
        fError = errno;
        if (fFile >= 0 && isThere)
            TakeRights(fFile, fPath);
        if (fFile >= 0)
            return;
        fMade.clear();
        if (!isThere || !IsRefusal(fError))
            return;
    }
    fFile = open(fPath.c_str(), O_WRONLY | O_CLOEXEC);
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

// What is written in place needs its room first, or a full disk would keep neither the old nor the
// new. Pipes and some disks can't tell.
bool Replacement::MakeRoom(off_t size) {
    const off_t place = lseek(fFile, 0, SEEK_CUR);
    if (fallocate(fFile, FALLOC_FL_KEEP_SIZE, place, size) == 0 ||
        (errno != ENOSPC && errno != EDQUOT && errno != EFBIG))
        return true;
    const DWORD error = ErrorFromErrno(errno);
    // Some disks have given the file all that was left. To set its old size gives that back.
    static_cast<void>(ftruncate(fFile, lseek(fFile, 0, SEEK_END)));
    return Fail<bool>(error);
}

bool Replacement::Write(std::string_view bytes) {
    if (fMade.empty() && !MakeRoom(bytes.size()))
        return false;
    while (!bytes.empty()) {
        const ssize_t count = TEMP_FAILURE_RETRY(write(fFile, bytes.data(), bytes.size()));
        if (count < 0)
            return Fail<bool>(ErrorFromErrno(errno));
        bytes.remove_prefix(count);
    }
    // Some disks need room for what takes the place of old bytes, too, and may have refused it.
    if (fMade.empty())
        static_cast<void>(ftruncate(fFile, lseek(fFile, 0, SEEK_CUR)));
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
