#include "kernel/error.h"

#include <cerrno>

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

const char* ErrorText(DWORD code) {
    switch (code) {
    case NO_ERROR: return "There was no error.";
    case ERROR_INVALID_FUNCTION: return "This function does not exist here.";
    case ERROR_FILE_NOT_FOUND: return "The file was not found.";
    case ERROR_PATH_NOT_FOUND: return "The folder was not found.";
    case ERROR_TOO_MANY_OPEN_FILES: return "Too many files are open.";
    case ERROR_ACCESS_DENIED: return "Access was denied.";
    case ERROR_INVALID_HANDLE: return "The handle is not valid.";
    case ERROR_NOT_ENOUGH_MEMORY: return "There is not enough memory.";
    case ERROR_BAD_FORMAT: return "The file is not a program for this system.";
    case ERROR_INVALID_DATA: return "The data is damaged.";
    case ERROR_NO_MORE_FILES: return "There are no more files.";
    case ERROR_WRITE_PROTECT: return "The disk is write-protected.";
    case ERROR_WRITE_FAULT: return "The device could not be written to.";
    case ERROR_READ_FAULT: return "The device could not be read.";
    case ERROR_SHARING_VIOLATION: return "Another program is using the file.";
    case ERROR_HANDLE_EOF: return "The end of the file was reached.";
    case ERROR_NOT_SUPPORTED: return "This is not supported.";
    case ERROR_BAD_NETPATH: return "The other machine cannot be reached.";
    case ERROR_FILE_EXISTS: return "The file exists already.";
    case ERROR_INVALID_PARAMETER: return "A parameter is not valid.";
    case ERROR_DISK_FULL: return "The disk is full.";
    case ERROR_CALL_NOT_IMPLEMENTED: return "This call is not available here.";
    case ERROR_INSUFFICIENT_BUFFER: return "The buffer is too small.";
    case ERROR_INVALID_NAME: return "The name is not valid.";
    case ERROR_MOD_NOT_FOUND: return "The module was not found.";
    case ERROR_PROC_NOT_FOUND: return "The module has no such function.";
    case ERROR_BUSY: return "Another program is still busy with it.";
    case ERROR_NOT_LOCKED: return "It is not locked.";
    case ERROR_ALREADY_EXISTS: return "It exists already.";
    case ERROR_MORE_DATA: return "There is more data.";
    case ERROR_NO_MORE_ITEMS: return "There are no more items.";
    case ERROR_NOT_OWNER: return "The caller does not own this lock.";
    case ERROR_TOO_MANY_POSTS: return "The semaphore cannot be released so often.";
    case ERROR_MR_MID_NOT_FOUND: return "There is no message with this number.";
    case ERROR_INVALID_FLAGS: return "The flags are not valid.";
    case ERROR_REGISTRY_CORRUPT: return "The file of the registry is damaged.";
    case ERROR_REGISTRY_IO_FAILED: return "The file of the registry could not be read or written.";
    case ERROR_KEY_DELETED: return "The registry key was deleted.";
    case ERROR_NO_UNICODE_TRANSLATION: return "The text is not valid in the code page.";
    case ERROR_DLL_INIT_FAILED: return "The module refused to start.";
    case ERROR_CANCELLED: return "The user has stopped it.";
    case ERROR_PRIVILEGE_NOT_HELD: return "The caller lacks the right to do this.";
    case ERROR_INVALID_WINDOW_HANDLE: return "The window handle is not valid.";
    case ERROR_INVALID_MENU_HANDLE: return "The menu handle is not valid.";
    case ERROR_INVALID_HOOK_HANDLE: return "The hook handle is not valid.";
    case ERROR_TLW_WITH_WSCHILD: return "A child window needs a window around it.";
    case ERROR_CLASS_ALREADY_EXISTS: return "The window class exists already.";
    case ERROR_CLASS_DOES_NOT_EXIST: return "There is no such window class.";
    case ERROR_INVALID_INDEX: return "The index is not valid.";
    case ERROR_CLIPBOARD_NOT_OPEN: return "The thread has not opened the clipboard.";
    case ERROR_CONTROL_ID_NOT_FOUND: return "The window has no control of that number.";
    case ERROR_INVALID_THREAD_ID: return "There is no such thread.";
    case ERROR_RESOURCE_DATA_NOT_FOUND: return "The module has no resources.";
    case ERROR_RESOURCE_TYPE_NOT_FOUND: return "The module has no resources of this type.";
    case ERROR_RESOURCE_NAME_NOT_FOUND: return "The module has no resource of this name.";
    case ERROR_RESOURCE_LANG_NOT_FOUND: return "There is no text in this language.";
    default: return nullptr;
    }
}

}  // namespace platform
