#include <fcntl.h>
#include <string_view>
#include <unistd.h>

#include "io.h"
#include "kernel/console.h"
#include "kernel/paths.h"

static_assert(_O_RDONLY == O_RDONLY && _O_WRONLY == O_WRONLY);

int _open(const char* path, int mode) {
    const std::string_view name = path;
    if (name == "CONIN$" || name == "CONOUT$")
        return platform::OpenConsole(name == "CONIN$");
    return open(platform::HostPath(path).c_str(), mode | O_CLOEXEC);
}

int _close(int file) {
    return close(file);
}

int _dup(int file) {
    return dup(file);
}

int _dup2(int file, int number) {
    return dup2(file, number);
}
