#include "commctrl.h"

// The classes of all controls are there before the first window is.
void InitCommonControls() {}

HRESULT DllGetVersion(DLLVERSIONINFO* version) {
    *version = {sizeof *version, 4, 70, 0, 2};
    return 0;
}
