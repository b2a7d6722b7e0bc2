#include "shell/fileoperations.h"

#include <cctype>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <ctime>

#include "kernel/error.h"
#include "kernel/localtime.h"
#include "kernel/paths.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

// Where many may write, another user could have made the folder, to get what is thrown away. Disks
// without owners show the system's.
bool IsOfOther(const fs::path& folder) {
    struct stat status {};
    return lstat(folder.c_str(), &status) == 0 &&
           (!S_ISDIR(status.st_mode) || (status.st_uid && status.st_uid != getuid()));
}

dev_t GetDisk(const fs::path& file) {
    struct stat status {};
    lstat(file.c_str(), &status);
    return status.st_dev;
}

// The uppermost folder of the disk that a folder is on.
fs::path GetTop(fs::path folder) {
    while (folder.has_relative_path() && GetDisk(folder.parent_path()) == GetDisk(folder))
        folder = folder.parent_path();
    return folder;
}

fs::path GetTrashOfHome() {
    const char* data = std::getenv("XDG_DATA_HOME");
    const fs::path folder =
        data && *data ? fs::path(data) : fs::path(HomeFolder()) / ".local/share";
    return folder / "Trash";
}

// As in addresses: all but the plainest characters by their number.
std::string Encode(const std::string& path) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string text;
    for (const unsigned char c : path)
        if (std::isalnum(c) || std::string_view("/-_.~").find(c) != std::string_view::npos)
            text += static_cast<char>(c);
        else
            text += {'%', kDigits[c >> 4], kDigits[c & 15]};
    return text;
}

std::string Describe(const std::string& path) {
    char time[32];
    const std::tm now = SplitLocalTime(std::time(nullptr));
    std::strftime(time, sizeof time, "%Y-%m-%dT%H:%M:%S", &now);
    return "[Trash Info]\nPath=" + Encode(path) + "\nDeletionDate=" + time + "\n";
}

}  // namespace

DWORD MoveToTrash(const fs::path& file) {
    std::error_code error;
    const fs::path place = fs::absolute(file, error).lexically_normal();
    fs::path trash = GetTrashOfHome();
    std::string named = place;
    fs::create_directories(trash, error);
    if (error || GetDisk(trash) != GetDisk(place)) {
        const fs::path top = GetTop(place.parent_path());
        trash = top / (".Trash-" + std::to_string(getuid()));
        named = place.lexically_relative(top);
        fs::create_directory(trash, error);  // before anybody else can, once it was looked at
        if (IsOfOther(trash))
            return ERROR_ACCESS_DENIED;
    }
    for (const char* part : {"files", "info"}) {
        fs::create_directories(trash / part, error);
        if (error)
            return ErrorFromErrno(error.value());
        chmod(trash.c_str(), S_IRWXU);
    }

    // The description takes a name for both, which nobody else has then.
    const std::string wanted = place.filename();
    for (int number = 1;; ++number) {
        const std::string name = number == 1 ? wanted : wanted + "." + std::to_string(number);
        const fs::path info = trash / "info" / (name + ".trashinfo");
        const int description = open(info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (description < 0 && errno == EEXIST)
            continue;
        if (description < 0)
            return ErrorFromErrno(errno);
        const std::string text = Describe(named);
        const bool isWritten =
            write(description, text.data(), text.size()) == static_cast<ssize_t>(text.size());
        close(description);
        if (isWritten)
            fs::rename(place, trash / "files" / name, error);
        if (isWritten && !error)
            return NO_ERROR;
        unlink(info.c_str());
        return isWritten ? ErrorFromErrno(error.value()) : ERROR_DISK_FULL;
    }
}

}  // namespace platform
