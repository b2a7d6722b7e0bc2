#pragma once

#include <mutex>
#include <new>

#include "kernel/handles.h"
#include "odbc/diagnostics.h"
#include "odbc/trace.h"

namespace platform::odbc {

// Runs a call of the program on what a handle stands for: under its lock, and with the records of
// the call before gone.
template <class T, class Function>
RETCODE Call(HANDLE handle, Function function, const char* name = __builtin_FUNCTION()) {
    Ref<T> object = FromHandle<T>(handle);
    if (!object)
        return SQL_INVALID_HANDLE;
    std::lock_guard lock(object->GetMutex());
    if (!object->BeginCall())
        return SQL_INVALID_HANDLE;
    RETCODE result;
    try {
        result = function(*object);
    } catch (const std::bad_alloc&) {
        result = object->GetDiagnostics().Fail("S1001", "There is not enough memory.");
    }
    if (Trace::Get().IsOn())
        Trace::Get().Write(name, handle, result);
    return result;
}

// A text as calls take it: a length of SQL_NTS means up to its terminator. Null is empty.
std::string TextOf(const UCHAR* text, SDWORD length);

}  // namespace platform::odbc
