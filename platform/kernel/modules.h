#pragma once

#include <atomic>
#include <string>

#include "kernel/handles.h"
#include "kernel/resources.h"
#include "startup.h"

namespace platform {

class Module : public Object {
public:
    static constexpr Kind kKind = Kind::Module;

    explicit Module(std::string path) : Object(kKind), path(std::move(path)) {}

    // One of those that the layer stands for; it has a name, but no file.
    bool IsOwnLibrary() const { return path.find('/') == std::string::npos; }

    const std::string path;  // of the file system
    HINSTANCE handle = nullptr;
    void* code = nullptr;  // the loader's record of it; null for a file that only has resources
    BOOL (*main)(HINSTANCE, DWORD, void*) = nullptr;
    std::atomic<bool> isAttached = false;  // whether its main function has agreed to start
    ResourceTable resources;
};

// The module behind a handle, the program's for null.
Ref<Module> FindModule(HMODULE handle);

// Calls every module's DllMain, for a thread that starts or ends.
void TellModules(DWORD reason);

}  // namespace platform
