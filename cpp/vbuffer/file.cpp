#include "vbuffer/file.h"

#include <filesystem>
#include <string>

#include "winbase.h"
#include "winerror.h"

VBuffer ReadFile(const char* path) {
    VBuffer data;
    const HANDLE file = ::CreateFile(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING,
                                     FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return data;
    LONG high = 0;
    const DWORD size = ::SetFilePointer(file, 0, &high, FILE_END);
    ::SetFilePointer(file, 0, nullptr, FILE_BEGIN);
    DWORD read = 0;
    unsigned char* bytes = high ? nullptr : data.Lock(size);
    if (!bytes || !::ReadFile(file, bytes, size, &read, nullptr))
        data.Clear();
    else if (!read)
        data.Create();
    else if (read < size)
        data.ReallocateRef(read);
    ::CloseHandle(file);
    return data;
}

static bool Write(const char* path, const VBuffer& data) {
    const HANDLE file = ::CreateFile(path, GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS,
                                     FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    DWORD written = 0;
    const bool isWhole = ::WriteFile(file, data.GetBuffer(), data.GetSize(), &written, nullptr) &&
                         written == data.GetSize();
    ::CloseHandle(file);
    return isWhole;
}

// The new contents are written to a copy, which has the rights of the old file, and take its place
// once they are whole.
bool WriteFile(const char* path, const VBuffer& data) {
    if (::GetFileAttributes(path) == INVALID_FILE_ATTRIBUTES)
        return Write(path, data) || (::DeleteFile(path), false);
    const std::string copy = std::string(path) + "~new";
    if (!::CopyFile(path, copy.c_str(), false)) {
        const bool isFull = ::GetLastError() == ERROR_DISK_FULL;
        const bool hasBegun = ::DeleteFile(copy.c_str());
        // Devices, and files in folders that can't be changed, are written in place.
        return !isFull && !hasBegun && Write(path, data);
    }
    // Where the path is a link, that stays, and the file behind it is replaced.
    std::error_code error;
    if (Write(copy.c_str(), data)) {
        const std::filesystem::path source = ::GetHostPath(copy.c_str());
        const std::filesystem::path target = std::filesystem::canonical(::GetHostPath(path), error);
        if (!error)
            std::filesystem::rename(source, target, error);
        if (!error)
            return true;
    }
    ::DeleteFile(copy.c_str());
    return false;
}
