#pragma once

#include <string>

#include "winbase.h"
#include "winerror.h"

namespace platform {

// Sets the thread's last-error code and returns the result, for `return Fail(ERROR_...);`.
template <class Result = BOOL>
Result Fail(DWORD error, Result result = {}) {
    SetLastError(error);
    return result;
}

// The platform's number for an errno value.
DWORD ErrorFromErrno(int number);

// What an error code means, in a sentence; empty for an unknown one. Without a language, in that of
// the calling thread.
std::string ErrorText(DWORD code, LANGID language = 0);

}  // namespace platform
