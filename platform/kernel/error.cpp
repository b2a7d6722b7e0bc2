#include "kernel/error.h"

#include <cerrno>

#include "kernel/resources.h"
#include "res/texts.h"

static thread_local DWORD lastError;

DWORD GetLastError() {
    return lastError;
}

void SetLastError(DWORD code) {
    lastError = code;
}

namespace platform {

DWORD ErrorFromErrno(int number) {
    switch (number) {
    case 0: return NO_ERROR;
    case ENOENT: return ERROR_FILE_NOT_FOUND;
    case ENOTDIR: return ERROR_PATH_NOT_FOUND;
    case EMFILE:
    case ENFILE: return ERROR_TOO_MANY_OPEN_FILES;
    case EACCES:
    case EPERM:
    case EISDIR: return ERROR_ACCESS_DENIED;
    case EBADF: return ERROR_INVALID_HANDLE;
    case EAGAIN:
    case ENOMEM: return ERROR_NOT_ENOUGH_MEMORY;
    case EROFS: return ERROR_WRITE_PROTECT;
    case EBUSY:
    case ETXTBSY: return ERROR_SHARING_VIOLATION;
    case EEXIST: return ERROR_FILE_EXISTS;
    case ENOSPC:
    case EDQUOT: return ERROR_DISK_FULL;
    case ENAMETOOLONG: return ERROR_INVALID_NAME;
    case ENOEXEC: return ERROR_BAD_FORMAT;
    case EIO: return ERROR_WRITE_FAULT;
    default: return ERROR_INVALID_PARAMETER;
    }
}

std::string ErrorText(DWORD code, LANGID language) {
    constexpr DWORD kLast = 0xFFFF - kFirstErrorText;
    return code > kLast ? "" : GetSystemResources().GetText(kFirstErrorText + code, language);
}

}  // namespace platform
