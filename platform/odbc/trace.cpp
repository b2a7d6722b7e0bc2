#include "odbc/trace.h"

#include <cstdio>
#include <fstream>

#include "kernel/paths.h"

namespace platform::odbc {

Trace& Trace::Get() {
    static Trace& trace = *new Trace;
    return trace;
}

bool Trace::Set(bool isOn) {
    fIsOn = isOn && std::ofstream(HostPath(GetFile()), std::ios::app).good();
    return fIsOn == isOn;
}

void Trace::SetFile(const std::string& path) {
    std::lock_guard lock(fMutex);
    fPath = path;
}

std::string Trace::GetFile() {
    std::lock_guard lock(fMutex);
    return fPath;
}

void Trace::Write(const char* function, HANDLE handle, RETCODE result) {
    char line[80];
    std::snprintf(line, sizeof line, "%s(%08X) = %d", function,
                  static_cast<unsigned>(reinterpret_cast<uintptr_t>(handle)), result);
    Append(line);
}

void Trace::Write(const std::string& sql) {
    Append("    " + sql);
}

void Trace::Append(const std::string& line) {
    std::lock_guard lock(fMutex);
    std::ofstream(HostPath(fPath), std::ios::app) << line << '\n';
}

}  // namespace platform::odbc
