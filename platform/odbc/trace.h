// A log of the program's calls, switched on by the options SQL_OPT_TRACE and SQL_OPT_TRACEFILE for
// all connections. It has the SQL that runs, but no connect strings and no values.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "sqlext.h"

namespace platform::odbc {

class Trace {
public:
    static Trace& Get();

    bool IsOn() const { return fIsOn.load(std::memory_order_relaxed); }
    // False when the file can't be written.
    bool Set(bool isOn);
    void SetFile(const std::string& path);
    std::string GetFile();

    void Write(const char* function, HANDLE handle, RETCODE result);
    void Write(const std::string& sql);

private:
    void Append(const std::string& line);

    std::atomic<bool> fIsOn = false;
    std::mutex fMutex;
    std::string fPath = "SQL.LOG";
};

}  // namespace platform::odbc
