#include <utility>

#include "ole2.h"
#include "vaxstring.h"

bool VAXString::Create() {
    return Create(nullptr, false, true);
}

bool VAXString::Create(char16_t* handle, bool copy, bool owns) {
    if (handle && handle == fHandle && !copy) {
        fOwns = owns;
        return true;
    }
    char16_t* taken = copy ? Copy(handle) : handle;
    LoadLater();
    fHandle = taken;
    fOwns = copy || owns;
    return taken || !handle;
}

char16_t* VAXString::GetHandle(bool copy) const {
    if (!fHandle && IsLoaded()) {
        fHandle = ::SysAllocStringLen(GetUnicodeText(), static_cast<UINT>(GetUnicodeLength()));
        fOwns = true;
    }
    return copy ? Copy(fHandle) : fHandle;
}

char16_t* VAXString::RelinquishHandle() {
    char16_t* handle = GetHandle(!fOwns);
    fHandle = nullptr;
    fOwns = true;
    return handle;
}

char16_t* VAXString::Copy(char16_t* handle) {
    return handle ? ::SysAllocStringLen(handle, ::SysStringLen(handle)) : nullptr;
}

void VAXString::Free(char16_t* handle) {
    ::SysFreeString(handle);
}

bool VAXString::SetDirty(bool dirty) {
    if (dirty)
        DropHandle();
    return VString::SetDirty(dirty);
}

bool VAXString::PrepareForRead() const {
    if (IsLoaded())
        return true;
    // The text that is made from the handle is no change that the handle must be dropped for.
    char16_t* handle = std::exchange(fHandle, nullptr);
    const bool owns = fOwns;
    const bool loaded =
        const_cast<VAXString*>(this)->CreateUnicode(handle ? handle : u"", ::SysStringLen(handle));
    fHandle = handle;
    fOwns = owns;
    return loaded;
}

void VAXString::DropHandle() {
    if (fOwns)
        Free(fHandle);
    fHandle = nullptr;
    fOwns = true;
}
