#include "commctrl.h"
#include "vcontrol.h"
#include "winbase.h"

// Asked of the system's own library; one that can't tell is as old as 4.0.
static DLLVERSIONINFO StartCommonControls() {
    DLLVERSIONINFO version = {};
    version.cbSize = sizeof version;
    if (const HINSTANCE library = ::LoadLibrary("comctl32.dll")) {
        const auto ask = reinterpret_cast<HRESULT (*)(DLLVERSIONINFO*)>(
            ::GetProcAddress(library, "DllGetVersion"));
        if (!ask || ask(&version) < 0)
            version = {};
        ::FreeLibrary(library);
    }
    if (!version.dwMajorVersion)
        version.dwMajorVersion = 4;
    ::InitCommonControls();
    return version;
}

static const DLLVERSIONINFO& GetVersionOfCommonControls() {
    static const DLLVERSIONINFO version = StartCommonControls();
    return version;
}

bool VControl::InitializeCommonControls() {
    GetVersionOfCommonControls();
    return true;
}

unsigned long VControl::GetCommonControlMajorVersion() {
    return GetVersionOfCommonControls().dwMajorVersion;
}

unsigned long VControl::GetCommonControlMinorVersion() {
    return GetVersionOfCommonControls().dwMinorVersion;
}
