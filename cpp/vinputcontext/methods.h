// The system's input methods. They are a module of its own, which is only there where characters
// are composed.
#pragma once

#include "windef.h"

using HIMC = unsigned long;  // an input context of the system

struct InputMethods {
    HIMC (*associateContext)(HWND window, HIMC context);
    BOOL (*destroyContext)(HIMC context);
    HIMC (*getContext)(HWND window);
    BOOL (*getConversionStatus)(HIMC context, DWORD* conversion, DWORD* sentence);
    BOOL (*setConversionStatus)(HIMC context, DWORD conversion, DWORD sentence);
    BOOL (*getOpenStatus)(HIMC context);
    BOOL (*setOpenStatus)(HIMC context, BOOL open);
    BOOL (*releaseContext)(HWND window, HIMC context);
    HWND (*getDefaultWindow)(HWND window);
    HIMC (*createContext)();

    // Null when there are none.
    static const InputMethods* Get() { return _methods; }

private:
    static const InputMethods* const _methods;
};
