#include "vmodule.h"

#include <utility>

#include "vapplication.h"
#include "vbuffer.h"
#include "vresourceid/reader.h"
#include "vstring.h"
#include "winbase.h"
#include "winuser.h"

bool VModule::Load(const char* name, bool asDataFile) {
    if (!name)
        return Load(VApplication::GetExecutableModule());
    fHandle =
        asDataFile ? ::LoadLibraryEx(name, nullptr, LOAD_LIBRARY_AS_DATAFILE) : ::LoadLibrary(name);
    return fHandle;
}

bool VModule::Load(const VModule& other) {
    return Load(other.fHandle);
}

bool VModule::Unload() {
    const HINSTANCE handle = std::exchange(fHandle, nullptr);
    if (!handle || handle == VApplication::GetExecutableModule().fHandle)
        return true;
    return ::FreeLibrary(handle);
}

FARPROC VModule::FindProcedure(const char* name) const {
    return fHandle ? ::GetProcAddress(fHandle, name) : nullptr;
}

VString VModule::GetName() const {
    if (!fHandle)
        return VString();
    char path[4096] = "";  // longer than MAX_PATH, since a path that was cut is of no use
    ::GetModuleFileName(fHandle, path, sizeof path);
    return path;
}

bool VModule::LoadResourceData(const VResourceID& id, VBuffer* data) const {
    if (!data || !::FindResource(fHandle, id.GetName(), RT_RCDATA))
        return false;
    const auto bytes = FindResourceBytes(fHandle, id, RT_RCDATA);
    if (bytes.empty())
        data->Clear();
    else
        data->Create(bytes.size(), bytes.data());
    return true;
}

HINSTANCE VModule::FindHandle(const char* name) {
    return name ? ::GetModuleHandle(name) : nullptr;
}
