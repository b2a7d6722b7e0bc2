#include <cerrno>
#include <climits>
#include <cstdlib>
#include <pwd.h>
#include <string>
#include <unistd.h>

#include "kernel/error.h"
#include "kernel/paths.h"
#include "kernel/text.h"
#include "kernel/wholefile.h"

using namespace platform;

// --- Variables ---

// The name of a variable as it is spelled here, where letter case matters.
static std::string FindVariable(const char* name) {
    const std::string wanted = Utf8FromAnsi(name ? name : "");
    if (std::getenv(wanted.c_str()))
        return wanted;
    const std::u16string folded = Folded(name ? name : "");
    for (char** variable = environ; *variable; ++variable) {
        const std::string_view entry = *variable;
        const std::string_view spelled = entry.substr(0, entry.find('='));
        if (Folded(AnsiFromUtf8(spelled)) == folded)
            return std::string(spelled);
    }
    return wanted;
}

DWORD GetEnvironmentVariable(const char* name, char* buffer, DWORD size) {
    const char* value = std::getenv(FindVariable(name).c_str());
    return value ? CopyToCaller(AnsiFromUtf8(value), buffer, size)
                 : Fail<DWORD>(ERROR_ENVVAR_NOT_FOUND);
}

BOOL SetEnvironmentVariable(const char* name, const char* value) {
    const std::string variable = FindVariable(name);
    const int result = value ? setenv(variable.c_str(), Utf8FromAnsi(value).c_str(), 1)
                             : unsetenv(variable.c_str());
    return result == 0 || Fail(ErrorFromErrno(errno));
}

// --- The command line ---

static std::string MakeCommandLine() {
    char program[PATH_MAX] = "";
    GetModuleFileName(nullptr, program, sizeof program);
    std::string line = program;
    if (line.find(' ') != line.npos)
        line = '"' + line + '"';

    const std::string arguments = ReadWholeFile("/proc/self/cmdline").value_or("");
    for (size_t start = arguments.find('\0') + 1; start && start < arguments.size();) {
        const std::string argument = AnsiFromUtf8(arguments.c_str() + start);
        start += std::string_view(arguments.c_str() + start).size() + 1;
        const bool isQuoted = argument.empty() || argument.find_first_of(" \t") != argument.npos;
        line += isQuoted ? " \"" : " ";
        size_t backslashes = 0;
        for (char c : argument) {
            if (c == '"')
                line.append(backslashes + 1, '\\');
            backslashes = c == '\\' ? backslashes + 1 : 0;
            line += c;
        }
        if (isQuoted)
            line.append(backslashes, '\\') += '"';
    }
    return line;
}

const char* GetCommandLine() {
    static const std::string& line = *new std::string(MakeCommandLine());
    return line.c_str();
}

// --- Folders ---

DWORD GetCurrentDirectory(DWORD size, char* buffer) {
    char folder[PATH_MAX];
    if (!getcwd(folder, sizeof folder))
        return Fail<DWORD>(ErrorFromErrno(errno));
    return CopyToCaller(OutwardPath(folder), buffer, size);
}

UINT GetWindowsDirectory(char* buffer, UINT size) {
    return CopyToCaller(OutwardPath(SettingsFolder()), buffer, size);
}

UINT GetSystemDirectory(char* buffer, UINT size) {
    char layer[PATH_MAX] = "";
    GetModuleFileName(GetModuleHandle("KERNEL32"), layer, sizeof layer);
    const std::string_view path = layer;
    return CopyToCaller(path.substr(0, path.rfind('\\')), buffer, size);
}

// --- Names ---

static BOOL CopyName(const std::string& name, char* buffer, DWORD* size) {
    const DWORD room = *size;
    *size = static_cast<DWORD>(name.size() + 1);
    if (room < *size)
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    buffer[name.copy(buffer, room)] = '\0';
    return TRUE;
}

BOOL GetUserName(char* buffer, DWORD* size) {
    const passwd* user = getpwuid(geteuid());
    return CopyName(user ? AnsiFromUtf8(user->pw_name) : std::to_string(geteuid()), buffer, size);
}

BOOL GetComputerName(char* buffer, DWORD* size) {
    char name[HOST_NAME_MAX + 1] = "";
    gethostname(name, sizeof name);
    return CopyName(AnsiFromUtf8(name), buffer, size);
}

// --- Shutting down ---

BOOL InitiateSystemShutdown(const char*, const char*, DWORD, BOOL, BOOL) {
    return Fail(ERROR_ACCESS_DENIED);
}

BOOL AbortSystemShutdown(const char*) {
    return Fail(ERROR_ACCESS_DENIED);
}
