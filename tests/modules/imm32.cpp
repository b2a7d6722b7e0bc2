// An input method that composes nothing, but keeps what it is told for each context.
#include <map>

#include "windef.h"

namespace {

struct Context {
    DWORD conversion = 0, sentence = 8;
    BOOL isOpen = FALSE;
};

std::map<unsigned long, Context> contexts;
std::map<HWND, unsigned long> contextOf;

}  // namespace

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED unsigned long ImmCreateContext() {
    static unsigned long last = 0;
    contexts[++last];
    return last;
}

EXPORTED BOOL ImmDestroyContext(unsigned long context) {
    return contexts.erase(context) != 0;
}

EXPORTED unsigned long ImmAssociateContext(HWND window, unsigned long context) {
    const unsigned long former = contextOf[window];
    contextOf[window] = context;
    return former;
}

EXPORTED unsigned long ImmGetContext(HWND window) {
    return contextOf[window];
}

EXPORTED BOOL ImmReleaseContext(HWND, unsigned long) {
    return TRUE;
}

EXPORTED HWND ImmGetDefaultIMEWnd(HWND) {
    return nullptr;
}

EXPORTED BOOL ImmGetConversionStatus(unsigned long context, DWORD* conversion, DWORD* sentence) {
    if (!contexts.contains(context))
        return FALSE;
    *conversion = contexts[context].conversion;
    *sentence = contexts[context].sentence;
    return TRUE;
}

EXPORTED BOOL ImmSetConversionStatus(unsigned long context, DWORD conversion, DWORD sentence) {
    if (!contexts.contains(context))
        return FALSE;
    contexts[context].conversion = conversion;
    contexts[context].sentence = sentence;
    return TRUE;
}

EXPORTED BOOL ImmGetOpenStatus(unsigned long context) {
    return contexts.contains(context) && contexts[context].isOpen;
}

EXPORTED BOOL ImmSetOpenStatus(unsigned long context, BOOL isOpen) {
    if (!contexts.contains(context))
        return FALSE;
    contexts[context].isOpen = isOpen;
    return TRUE;
}
