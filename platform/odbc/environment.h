#pragma once

#include <mutex>
#include <vector>

#include "kernel/handles.h"
#include "odbc/diagnostics.h"

namespace platform::odbc {

// What the connections of a program have in common.
class Environment : public Object {
public:
    static constexpr Kind kKind = Kind::OdbcEnvironment;

    Environment() : Object(kKind) {}

    std::mutex& GetMutex() { return fMutex; }
    Diagnostics& GetDiagnostics() { return fDiagnostics; }
    bool BeginCall() {
        fDiagnostics.Clear();
        return true;
    }

    // Both are the program's handles.
    HANDLE handle = nullptr;
    std::vector<HANDLE> connections;

    // Which one SQLDataSources tells next.
    DWORD nextSource = 0;

private:
    std::mutex fMutex;
    Diagnostics fDiagnostics;
};

}  // namespace platform::odbc
