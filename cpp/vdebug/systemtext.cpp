#include "vdebug/systemtext.h"

#include "winbase.h"

VString GetSystemText(unsigned long code, unsigned long languageID) {
    constexpr DWORD kFlags =
        FORMAT_MESSAGE_ALLOCATE_BUFFER | FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS;
    const DWORD present = ::GetLastError();
    char* text = nullptr;
    ::FormatMessage(kFlags, nullptr, code, languageID, reinterpret_cast<char*>(&text), 0, nullptr);
    VString result = text;
    ::LocalFree(text);
    ::SetLastError(present);
    return result;
}
