// The process and the user's settings.
#include <string>

#include "vapplication.h"
#include "vapplication/system.h"
#include "vfilepath.h"
#include "vstring.h"
#include "vvalues.h"
#include "winbase.h"
#include "winuser.h"

// Asks for a text twice: for the size of it with its terminator, or 0, and then for itself.
template <class Ask>
static VString Read(const Ask& ask) {
    const DWORD size = ask(nullptr, 0);
    if (!size)
        return {};
    std::string text(size, '\0');
    ask(text.data(), size);
    return text.c_str();
}

VString VApplication::GetCommandLine() {
    const char* rest = ::GetCommandLine();
    if (*rest == '"')
        for (rest++; *rest && *rest != '"';)
            rest++;
    while (*rest && *rest != ' ')
        rest++;
    return *rest ? rest + 1 : rest;
}

VString VApplication::GetProgramPath() {
    VFilePath path(GetExecutableModule().GetName());
    return path.GetDrive() + path.GetDirectory();
}

VString VApplication::GetSystemDirectory() {
    return Read(::GetSystemDirectory);
}

VString VApplication::GetWindowsDirectory() {
    return Read(::GetWindowsDirectory);
}

VString VApplication::GetWorkingDirectory() {
    return Read([](char* text, DWORD size) { return ::GetCurrentDirectory(size, text); });
}

VString VApplication::GetEnvironmentVariable(const VString& name) {
    return Read([&](char* text, DWORD size) {
        return ::GetEnvironmentVariable(name.GetAnsiText(), text, size);
    });
}

bool VApplication::SetEnvironmentVariable(const VString& name, const VString& value) {
    return ::SetEnvironmentVariable(name.GetAnsiText(), value.GetAnsiText());
}

static VString ReadName(BOOL (*ask)(char* name, DWORD* size)) {
    DWORD size = 0;
    ask(nullptr, &size);
    std::string name(size, '\0');
    return size && ask(name.data(), &size) ? name.c_str() : "";
}

VString VApplication::GetUserName() {
    return ReadName(::GetUserName);
}

VString VApplication::GetComputerName() {
    return ReadName(::GetComputerName);
}

VWaitReturn VApplication::Wait(HANDLE handle, unsigned long timeout, bool infinite) {
    const DWORD result =
        ::WaitForSingleObject(handle, infinite ? INFINITE : static_cast<DWORD>(timeout));
    switch (result) {
    case WAIT_OBJECT_0: return VWaitReturn::Signalled;
    case WAIT_ABANDONED: return VWaitReturn::Abandoned;
    case WAIT_TIMEOUT: return VWaitReturn::TimedOut;
    }
    return VWaitReturn::Failed;
}

bool VApplication::InitiateSystemShutdown(const char* message, long timeout, bool force,
                                          bool reboot, const char* machine) {
    return ::InitiateSystemShutdown(machine, message, static_cast<DWORD>(timeout), force, reboot);
}

bool VApplication::AbortSystemShutdown(const char* machine) {
    return ::AbortSystemShutdown(machine);
}

VTime VApplication::GetSystemTime() {
    SYSTEMTIME time;
    ::GetSystemTime(&time);
    return time;
}

// --- INI files ---

static bool IsUsersFile(const VString& file) {
    return file == "WIN.INI";
}

VString VApplication::GetProfileString(const VString& section, const VString& key,
                                       const VString& defaultText, const VString& file) {
    if (defaultText.GetNull())
        return "";
    char text[8192] = "";
    if (IsUsersFile(file))
        ::GetProfileString(section.GetAnsiText(), key.GetAnsiText(), defaultText.GetAnsiText(),
                           text, sizeof text);
    else
        ::GetPrivateProfileString(section.GetAnsiText(), key.GetAnsiText(),
                                  defaultText.GetAnsiText(), text, sizeof text, file.GetAnsiText());
    return text;
}

static bool Write(const char* section, const char* key, const char* value, const VString& file) {
    return IsUsersFile(file) ? ::WriteProfileString(section, key, value)
                             : ::WritePrivateProfileString(section, key, value, file.GetAnsiText());
}

bool VApplication::SetProfileString(const VString& section, const VString& key,
                                    const VString& value, const VString& file, bool flush) {
    const bool isWritten =
        Write(section.GetAnsiText(), key.GetAnsiText(), value.GetAnsiText(), file);
    if (flush && System::HoldsProfilesBack())
        Write(nullptr, nullptr, nullptr, file);
    return isWritten;
}

bool VApplication::BroadcastProfileChange() {
    ::SendMessage(HWND_BROADCAST, WM_WININICHANGE, 0, 0);
    return true;
}
