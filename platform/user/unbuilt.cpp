// Calls that nobody has built yet. They fail, and give way to the real ones by themselves, so that
// whoever builds one only takes its name from here.
#include "kernel/error.h"

#define UNBUILT(name, result)                                                                      \
    extern "C" [[gnu::weak, gnu::visibility("default")]] LRESULT name() {                          \
        return platform::Fail<LRESULT>(ERROR_CALL_NOT_IMPLEMENTED, result);                        \
    }

UNBUILT(PrintDlg, 0)
UNBUILT(PageSetupDlg, 0)
