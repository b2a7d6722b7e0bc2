#include "kernel/objects.h"

#include <unordered_map>

#include "kernel/processes.h"
#include "kernel/threads.h"

namespace platform {
namespace {

struct Names {
    std::recursive_mutex mutex;  // since the last reference to an object may end under it
    std::unordered_map<std::string, Named*> objects;

    Ref<Named> Find(const char* name) {
        auto found = objects.find(name ? name : "");
        if (found == objects.end() || !found->second->RetainIfAlive())
            return {};
        Ref<Named> object = found->second;
        object->Release();
        return object;
    }
};

Names& GetNames() {
    static Names& names = *new Names;
    return names;
}

HANDLE Open(Kind kind, const Ref<Named>& object) {
    return object->GetKind() == kind ? MakeHandle(object) : Fail<HANDLE>(ERROR_INVALID_HANDLE);
}

}  // namespace

Ref<Object> KernelObjectFromHandle(HANDLE handle) {
    if (handle == GetCurrentThread())
        return &CurrentThread();
    if (handle == GetCurrentProcess())
        return &CurrentProcess();
    Ref<Object> object = ObjectFromHandle(handle);
    if (object && object->GetKind() > Kind::LastKernelObject)
        return Fail<Ref<Object>>(ERROR_INVALID_HANDLE);
    return object;
}

Named::~Named() {
    if (fName.empty())
        return;
    Names& names = GetNames();
    std::lock_guard lock(names.mutex);
    // An object that was made meanwhile may have taken the name over.
    if (auto found = names.objects.find(fName);
        found != names.objects.end() && found->second == this)
        names.objects.erase(found);
}

HANDLE CreateNamed(Kind kind, const char* name, const std::function<Named*()>& make) {
    Names& names = GetNames();
    std::lock_guard lock(names.mutex);
    if (Ref<Named> existing = names.Find(name)) {
        HANDLE handle = Open(kind, existing);
        if (handle)
            SetLastError(ERROR_ALREADY_EXISTS);
        return handle;
    }

    SetLastError(NO_ERROR);
    Ref<Named> object = make();
    if (!object)
        return nullptr;
    if (name && *name)
        names.objects[object->fName = name] = object.Get();
    return MakeHandle(object);
}

HANDLE OpenNamed(Kind kind, const char* name) {
    Names& names = GetNames();
    std::lock_guard lock(names.mutex);
    Ref<Named> object = names.Find(name);
    return object ? Open(kind, object) : Fail<HANDLE>(ERROR_FILE_NOT_FOUND);
}

void WithNamed(const std::string& name, const std::function<void(Named&)>& function) {
    Names& names = GetNames();
    std::lock_guard lock(names.mutex);
    if (Ref<Named> object = names.Find(name.c_str()))
        function(*object);
}

}  // namespace platform

using namespace platform;

BOOL CloseHandle(HANDLE handle) {
    if (handle == GetCurrentThread() || handle == GetCurrentProcess())
        return TRUE;
    return KernelObjectFromHandle(handle) && TakeHandle(handle);
}

BOOL DuplicateHandle(HANDLE fromProcess, HANDLE handle, HANDLE toProcess, HANDLE* duplicate, DWORD,
                     BOOL, DWORD options) {
    if (fromProcess != GetCurrentProcess() || toProcess != GetCurrentProcess())
        return Fail(ERROR_NOT_SUPPORTED);
    Ref<Object> object = KernelObjectFromHandle(handle);
    if (!object)
        return FALSE;
    HANDLE made = MakeHandle(object);
    if (!made)
        return FALSE;
    *duplicate = made;
    if (options & DUPLICATE_CLOSE_SOURCE)
        CloseHandle(handle);
    return TRUE;
}
