#include <mutex>

#include "kernel/error.h"
#include "testing.h"

using testing_platform::HelpRequest;

namespace {

struct Last {
    std::mutex mutex;
    HelpRequest request;
};

Last& GetLast() {
    static Last& last = *new Last;
    return last;
}

}  // namespace

// Nothing here shows the files that help comes in.
BOOL WinHelp(HWND window, const char* file, UINT command, ULONG_PTR data) {
    HelpRequest request{window, file ? file : "", command, data, {}};
    if (command == HELP_CONTEXTMENU || command == HELP_WM_HELP)
        for (auto* pair = reinterpret_cast<const DWORD*>(data); pair && pair[0]; pair += 2)
            request.topics.emplace_back(pair[0], pair[1]);
    std::lock_guard lock(GetLast().mutex);
    GetLast().request = std::move(request);
    return platform::Fail(ERROR_NOT_SUPPORTED);
}

HelpRequest testing_platform::GetLastHelpRequest() {
    std::lock_guard lock(GetLast().mutex);
    return GetLast().request;
}
