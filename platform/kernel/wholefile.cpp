#include "kernel/wholefile.h"

#include <cerrno>
#include <fcntl.h>
#include <fstream>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/descriptor.h"
#include "kernel/error.h"
#include "kernel/paths.h"
#include "kernel/replacement.h"
#include "winbase.h"

namespace platform {

std::optional<std::string> ReadWholeFile(const std::string& hostPath) {
    std::ifstream file(hostPath, std::ios::binary);
    std::string bytes;
    // Folders can be opened, but not read, and disks may fail anywhere. This tells it without an
    // exception.
    for (char part[0x4000]; file; bytes.append(part, file.gcount()))
        file.read(part, sizeof part);
    if (!file.is_open() || file.bad())
        return Fail<std::optional<std::string>>(ErrorFromErrno(errno));
    return bytes;
}

bool WriteWholeFile(const std::string& hostPath, std::string_view bytes) {
    Replacement file(hostPath);
    return file.IsOpen() && file.Write(bytes) && file.Finish();
}

static DWORD CopyContents(int source, int target, const std::function<bool()>& goesOn) {
    constexpr size_t kPart = 8 << 20;
    for (;;) {
        if (!goesOn())
            return ERROR_CANCELLED;
        const ssize_t count = sendfile(target, source, nullptr, kPart);
        if (count == 0)
            return NO_ERROR;
        if (count < 0 && errno != EINTR)
            return ErrorFromErrno(errno);
    }
}

DWORD CopyWholeFile(const std::filesystem::path& source, const std::filesystem::path& target,
                    const std::function<bool()>& goesOn) {
    struct stat status;
    if (stat(source.c_str(), &status) != 0)
        return ErrorFromErrno(errno);
    if (!S_ISREG(status.st_mode))
        return ERROR_NOT_SUPPORTED;  // a pipe opens only when somebody writes to it
    const Descriptor from(open(source.c_str(), O_RDONLY | O_CLOEXEC));
    if (from < 0)
        return ErrorFromErrno(errno);

    const std::string list = GetAccessList(source);
    std::string written;
    const Descriptor to(
        MakeFileBeside(target, status.st_mode & (list.empty() ? 0777 : 0707), written));
    if (to < 0)
        return ErrorFromErrno(errno);
    if (!list.empty())
        SetAccessList(to, list);
    DWORD error = CopyContents(from, to, goesOn);
    // Some disks know no exact times.
    const timespec times[] = {status.st_atim, status.st_mtim};
    futimens(to, times);
    // Disks of other machines may tell only when a file is closed that they are full.
    if (!error && close(dup(to)) != 0)
        error = ErrorFromErrno(errno);
    if (!error && rename(written.c_str(), target.c_str()) != 0)
        error = ErrorFromErrno(errno);
    if (error)
        unlink(written.c_str());
    return error;
}

}  // namespace platform

using namespace platform;

BOOL SaveFile(const char* path, const void* bytes, size_t size) {
    return WriteWholeFile(HostPath(path ? path : ""), {static_cast<const char*>(bytes), size});
}
