// What kernel objects have in common: pseudo handles, and the names that events, mutexes and
// semaphores may have.
#pragma once

#include <functional>
#include <string>

#include "kernel/waits.h"

namespace platform {

// What a handle stands for, where the pseudo handles are the calling thread and the process; null
// with ERROR_INVALID_HANDLE when it is no kernel object.
Ref<Object> KernelObjectFromHandle(HANDLE handle);

template <class T>
Ref<T> KernelObject(HANDLE handle) {
    Ref<Object> object = KernelObjectFromHandle(handle);
    if (auto* found = dynamic_cast<T*>(object.Get()))
        return found;
    return Fail<Ref<T>>(ERROR_INVALID_HANDLE);
}

class Named : public Waitable {
public:
    using Waitable::Waitable;
    ~Named() override;

    const std::string& GetName() const { return fName; }

private:
    friend HANDLE CreateNamed(Kind, const char*, const std::function<Named*()>&);
    std::string fName;
};

// A handle of the object with that name, or of a new one that the function makes; a null or empty
// name belongs to nobody. The last error tells which: ERROR_ALREADY_EXISTS or NO_ERROR, unless the
// function sets another.
HANDLE CreateNamed(Kind kind, const char* name, const std::function<Named*()>& make);

// ERROR_FILE_NOT_FOUND when there is no such name.
HANDLE OpenNamed(Kind kind, const char* name);

// Calls the function with the object of that name, if there is one. Nobody opens it meanwhile.
void WithNamed(const std::string& name, const std::function<void(Named&)>& function);

}  // namespace platform
