#include "vbuffer/file.h"

#include "winbase.h"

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

bool WriteFile(const char* path, const VBuffer& data) {
    return ::SaveFile(path, data.GetBuffer(), data.GetSize());
}
