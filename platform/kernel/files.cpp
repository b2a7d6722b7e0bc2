#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/descriptor.h"
#include "kernel/handles.h"
#include "kernel/paths.h"
#include "kernel/replacement.h"
#include "kernel/wholefile.h"

using namespace platform;

namespace {

class File : public Object {
public:
    static constexpr Kind kKind = Kind::File;

    explicit File(int descriptor) : Object(kKind), fDescriptor(descriptor) {}
    ~File() override { close(fDescriptor); }

    int GetDescriptor() const { return fDescriptor; }

private:
    const int fDescriptor;
};

int FlagsForOpen(DWORD access, DWORD disposition) {
    int flags = !(access & GENERIC_WRITE) ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY;
    return disposition == CREATE_ALWAYS ? flags | O_CREAT | O_TRUNC : flags;
}

bool IsFolder(int descriptor) {
    struct stat status;
    return fstat(descriptor, &status) == 0 && S_ISDIR(status.st_mode);
}

}  // namespace

HANDLE CreateFile(const char* path, DWORD access, DWORD, SECURITY_ATTRIBUTES*, DWORD disposition,
                  DWORD, HANDLE) {
    if (!path || (disposition != CREATE_ALWAYS && disposition != OPEN_EXISTING))
        return Fail(ERROR_INVALID_PARAMETER, INVALID_HANDLE_VALUE);
    int descriptor =
        open(HostPath(path).c_str(), FlagsForOpen(access, disposition) | O_CLOEXEC, 0666);
    if (descriptor < 0)
        return Fail(ErrorFromErrno(errno), INVALID_HANDLE_VALUE);
    Ref<File> file = new File(descriptor);
    if (IsFolder(descriptor))
        return Fail(ERROR_ACCESS_DENIED, INVALID_HANDLE_VALUE);
    HANDLE handle = MakeHandle(file);
    return handle ? handle : INVALID_HANDLE_VALUE;
}

BOOL ReadFile(HANDLE handle, void* buffer, DWORD size, DWORD* bytesRead, OVERLAPPED*) {
    if (bytesRead)
        *bytesRead = 0;
    Ref<File> file = FromHandle<File>(handle);
    if (!file)
        return FALSE;
    // The system reads so much at once. Pipes may have less, which callers want to see at once.
    constexpr ssize_t kMost = 0x7FFFF000;
    DWORD done = 0;
    ssize_t count;
    do {
        count = TEMP_FAILURE_RETRY(
            read(file->GetDescriptor(), static_cast<char*>(buffer) + done, size - done));
        if (count < 0)
            return Fail(errno == EIO ? ERROR_READ_FAULT : ErrorFromErrno(errno));
        done += static_cast<DWORD>(count);
    } while (count == kMost);
    if (bytesRead)
        *bytesRead = done;
    return TRUE;
}

BOOL WriteFile(HANDLE handle, const void* data, DWORD size, DWORD* bytesWritten, OVERLAPPED*) {
    if (bytesWritten)
        *bytesWritten = 0;
    Ref<File> file = FromHandle<File>(handle);
    if (!file)
        return FALSE;
    for (DWORD done = 0; done < size;) {
        ssize_t count = TEMP_FAILURE_RETRY(
            write(file->GetDescriptor(), static_cast<const char*>(data) + done, size - done));
        if (count < 0)
            return Fail(ErrorFromErrno(errno));
        done += static_cast<DWORD>(count);
        if (bytesWritten)
            *bytesWritten = done;
    }
    return TRUE;
}

DWORD SetFilePointer(HANDLE handle, LONG distance, LONG* distanceHigh, DWORD from) {
    static_assert(FILE_BEGIN == SEEK_SET && FILE_CURRENT == SEEK_CUR && FILE_END == SEEK_END);
    Ref<File> file = FromHandle<File>(handle);
    if (!file)
        return INVALID_SET_FILE_POINTER;
    off_t offset = distance;
    if (distanceHigh)
        offset = static_cast<off_t>(*distanceHigh) << 32 | static_cast<DWORD>(distance);
    off_t position = lseek(file->GetDescriptor(), offset, static_cast<int>(from));
    if (position < 0)
        return Fail(ErrorFromErrno(errno), INVALID_SET_FILE_POINTER);
    if (distanceHigh)
        *distanceHigh = static_cast<LONG>(position >> 32);
    return static_cast<DWORD>(position);
}

DWORD GetFileAttributes(const char* path) {
    struct stat status;
    if (stat(HostPath(path ? path : "").c_str(), &status) != 0)
        return Fail(ErrorFromErrno(errno), INVALID_FILE_ATTRIBUTES);
    DWORD attributes = 0;
    if (S_ISDIR(status.st_mode))
        attributes |= FILE_ATTRIBUTE_DIRECTORY;
    if (!(status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)))
        attributes |= FILE_ATTRIBUTE_READONLY;
    return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}

BOOL SetFileAttributes(const char* path, DWORD attributes) {
    const std::string host = HostPath(path ? path : "");
    struct stat status;
    if (stat(host.c_str(), &status) != 0)
        return Fail(ErrorFromErrno(errno));
    const mode_t writing = S_IWUSR | S_IWGRP | S_IWOTH;
    const mode_t mode = attributes & FILE_ATTRIBUTE_READONLY ? status.st_mode & ~writing
                        : status.st_mode & writing           ? status.st_mode
                                                             : status.st_mode | S_IWUSR;
    return chmod(host.c_str(), mode & 07777) == 0 || Fail(ErrorFromErrno(errno));
}

BOOL CopyFile(const char* from, const char* to, BOOL failIfExists) {
    const std::filesystem::path target = FollowLinks(HostPath(to));
    std::error_code ignored;
    const std::filesystem::file_status old = std::filesystem::status(target, ignored);
    if (failIfExists) {
        // An empty file keeps the name until the copy is there.
        const Descriptor place(
            open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
        if (place < 0)
            return Fail(ErrorFromErrno(errno));
    } else if (exists(old) && (!is_regular_file(old) || access(target.c_str(), W_OK) != 0)) {
        return Fail(ERROR_ACCESS_DENIED);
    }
    DWORD error = CopyWholeFile(HostPath(from), target, [] { return true; });
    // What the person may write to, but not replace, is written in place.
    if (error == ERROR_ACCESS_DENIED && exists(old))
        if (const std::optional<std::string> bytes = ReadWholeFile(HostPath(from)))
            error = WriteWholeFile(target, *bytes) ? NO_ERROR : GetLastError();
    if (error && failIfExists)
        unlink(target.c_str());
    return !error || Fail(error);
}

BOOL MoveFile(const char* from, const char* to) {
    if (MoveToFreeName(HostPath(from), HostPath(to)))
        return TRUE;
    if (errno != EXDEV)
        return Fail(ErrorFromErrno(errno));
    return CopyFile(from, to, TRUE) && DeleteFile(from);  // to another file system
}

BOOL DeleteFile(const char* path) {
    return unlink(HostPath(path ? path : "").c_str()) == 0 || Fail(ErrorFromErrno(errno));
}
