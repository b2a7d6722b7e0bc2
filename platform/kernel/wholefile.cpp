#include "kernel/wholefile.h"

#include <cerrno>
#include <fstream>
#include <iterator>

#include "kernel/error.h"
#include "kernel/paths.h"
#include "kernel/replacement.h"
#include "winbase.h"

namespace platform {

std::optional<std::string> ReadWholeFile(const std::string& hostPath) {
    std::ifstream file(hostPath, std::ios::binary);
    // Folders can be opened, but not read; only this first step tells so without an exception.
    file.peek();
    if (!file.is_open() || file.bad())
        return Fail<std::optional<std::string>>(ErrorFromErrno(errno));
    return std::string(std::istreambuf_iterator<char>(file), {});
}

bool WriteWholeFile(const std::string& hostPath, std::string_view bytes) {
    Replacement file(hostPath);
    return file.IsOpen() && file.Write(bytes) && file.Finish();
}

}  // namespace platform

using namespace platform;

BOOL SaveFile(const char* path, const void* bytes, size_t size) {
    return WriteWholeFile(HostPath(path ? path : ""), {static_cast<const char*>(bytes), size});
}
