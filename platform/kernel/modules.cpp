#include "kernel/modules.h"

#include <dlfcn.h>
#include <link.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <optional>
#include <utility>

#include "kernel/paths.h"
#include "kernel/text.h"

namespace platform {
namespace {

// The libraries of the platform that this layer stands for.
constexpr const char* kOwnLibraries[] = {
    "KERNEL32", "USER32",   "GDI32",    "ADVAPI32", "COMCTL32", "COMDLG32", "SHELL32",
    "OLE32",    "OLEAUT32", "OLEPRO32", "ODBC32",   "RICHED32", "IMM32",
};

struct ModuleTable {
    std::recursive_mutex mutex;  // loading a module announces it
    std::vector<Ref<Module>> modules;
    Ref<Module> program;
};

ModuleTable& GetTable() {
    static ModuleTable& table = *new ModuleTable;
    return table;
}

std::string GetProgramPath() {
    char path[4096];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    return std::string(path, std::max<ssize_t>(length, 0));
}

// What the system's loader has loaded there; null when it was nothing. Unlike dladdr, this looks
// for no name, for which it would read all that the object has.
link_map* FindObjectAt(const void* address) {
    dl_find_object found;
    return _dl_find_object(const_cast<void*>(address), &found) ? nullptr : found.dlfo_link_map;
}

link_map* GetLayer() {
    return FindObjectAt(reinterpret_cast<void*>(&::AnnounceModule));
}

std::string FullPath(const std::string& name) {
    const std::string path = HostPath(name);
    return path.empty() ? path : std::filesystem::absolute(path).string();
}

// "libName.so", "name.dll" and "NAME" are the same module.
std::string BaseName(std::string name) {
    name = name.substr(name.find_last_of("/\\") + 1);
    std::ranges::transform(name, name.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; });
    for (const char* extension : {".DLL", ".SO", ".EXE"})
        if (name.ends_with(extension))
            name.resize(name.size() - std::strlen(extension));
    return name.starts_with("LIB") ? name.substr(3) : name;
}

Ref<Module> Add(std::string path) {  // with the table locked
    Ref<Module> module(new Module(std::move(path)));
    module->handle = static_cast<HINSTANCE>(MakeHandle(module));
    GetTable().modules.push_back(module);
    return module;
}

void Remove(const Ref<Module>& module) {  // with the table locked
    std::erase(GetTable().modules, module);
    TakeHandle(module->handle);
}

// The program is known from the first question on, before it announces itself.
Ref<Module> GetProgram() {  // with the table locked
    ModuleTable& table = GetTable();
    if (!table.program) {
        table.program = Add(GetProgramPath());
        table.program->code = dlopen(nullptr, RTLD_NOW);
    }
    return table.program;
}

Ref<Module> FindByName(const std::string& name) {  // with the table locked
    const std::string wanted = BaseName(name);
    const bool hasPath = name.find_first_of("/\\") != name.npos;
    const std::string path = hasPath ? FullPath(AnsiFromUtf8(name)) : "";
    for (const Ref<Module>& module : GetTable().modules)
        if (module->code &&
            (path.empty() ? BaseName(module->path) == wanted : module->path == path))
            return module;
    for (const char* own : kOwnLibraries)
        if (wanted == own) {
            Ref<Module> module = Add(own);
            module->code = GetLayer();
            return module;
        }
    return {};
}

std::string FolderOf(const std::string& path) {
    return OutwardPath(path.substr(0, path.find_last_of('/')));
}

// Where a library may lie, by the name that was asked for. Without a folder that is beside the
// program or this layer, but never the current folder, where anybody may have left a file of that
// name. What isn't there the system's loader looks for.
std::string FindFile(const std::string& name) {
    auto isFile = [](const std::string& path) {
        return !path.empty() && access(path.c_str(), R_OK) == 0;
    };
    if (name.find_first_of("/\\:") != name.npos) {
        const std::string path = FullPath(name);
        const std::string folder = path.substr(0, path.find_last_of('/') + 1);
        std::string base = path.substr(folder.size());
        if (isFile(path))
            return path;
        base = base.substr(0, base.find_last_of('.'));
        for (const std::string& each : {base + ".so", "lib" + base + ".so"})
            if (isFile(folder + each))
                return folder + each;
        return {};
    }

    const std::string base = name.substr(0, name.find_last_of('.'));
    const std::string folders = FolderOf(GetProgramPath()) + ';' + FolderOf(GetLayer()->l_name);
    for (const std::string& each : {name, base + ".so", "lib" + base + ".so"}) {
        char path[4096];
        const DWORD length =
            ::SearchPath(folders.c_str(), each.c_str(), ".dll", sizeof path, path, nullptr);
        if (length && length < sizeof path)
            return HostPath(path);
    }
    return name.find(".so") == name.npos ? "lib" + base + ".so" : name;
}

// Whether the calling thread is in LoadLibrary or FreeLibrary.
thread_local bool isLoading = false;

class LoadingScope {
public:
    LoadingScope() : fOuter(std::exchange(isLoading, true)) {}
    ~LoadingScope() { isLoading = fOuter; }

private:
    const bool fOuter;
};

// Modules are told whether they come and go through these functions or with the program.
BOOL CallMain(const Ref<Module>& module, DWORD reason) {
    return module->main(module->handle, reason, isLoading ? nullptr : module.Get());
}

}  // namespace

Ref<Module> FindModule(HMODULE handle) {
    if (handle)
        return FromHandle<Module>(handle);
    std::lock_guard lock(GetTable().mutex);
    return GetProgram();
}

void TellModules(DWORD reason) {
    std::vector<Ref<Module>> modules;
    {
        std::lock_guard lock(GetTable().mutex);
        modules = GetTable().modules;
    }
    if (reason == DLL_THREAD_DETACH)
        std::ranges::reverse(modules);
    for (const Ref<Module>& module : modules)
        if (module->isAttached)
            module->main(module->handle, reason, nullptr);
}

}  // namespace platform

using namespace platform;

// --- Announcements by the modules themselves ---

HINSTANCE AnnounceModule(const MODULE_START* start) {
    link_map* map = FindObjectAt(start->address);
    // The program has no name among the loaded objects.
    const bool isProgram = !map || !*map->l_name;

    std::lock_guard lock(GetTable().mutex);
    const Ref<Module> module = isProgram ? GetProgram() : Add(map->l_name);
    if (!isProgram)
        module->code = map;  // which is what dlopen returns, too
    module->resources = ResourceTable({start->resources, start->resourcesEnd});
    module->main = start->main;
    return module->handle;
}

void AttachModule(HINSTANCE handle) {
    const Ref<Module> module = FromHandle<Module>(handle);
    if (!module || !module->main)
        return;
    module->isAttached = CallMain(module, DLL_PROCESS_ATTACH);
    if (module->isAttached)
        return;
    CallMain(module, DLL_PROCESS_DETACH);
    if (!isLoading) {
        std::fprintf(stderr, "%s cannot start\n", module->path.c_str());
        _exit(1);
    }
}

void DetachModule(HINSTANCE handle) {
    const Ref<Module> module = FromHandle<Module>(handle);
    if (!module)
        return;
    if (module->isAttached.exchange(false))
        CallMain(module, DLL_PROCESS_DETACH);
    std::lock_guard lock(GetTable().mutex);
    // The program's resources serve until the process is gone.
    if (module != GetTable().program)
        Remove(module);
}

// --- Modules ---

HMODULE GetModuleHandle(const char* name) {
    std::lock_guard lock(GetTable().mutex);
    const Ref<Module> module = name ? FindByName(Utf8FromAnsi(name)) : GetProgram();
    return module ? module->handle : Fail<HMODULE>(ERROR_MOD_NOT_FOUND);
}

BOOL GetModuleHandleEx(DWORD flags, const char* address, HMODULE* found) {
    if (flags !=
        (GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT | GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS))
        return Fail(ERROR_INVALID_PARAMETER);
    const link_map* map = FindObjectAt(address);
    std::lock_guard lock(GetTable().mutex);
    const Ref<Module> program = GetProgram();
    for (const Ref<Module>& module : GetTable().modules)
        if (map && (*map->l_name ? module->code == map : module == program))
            return *found = module->handle, TRUE;
    return Fail(ERROR_MOD_NOT_FOUND);
}

HMODULE LoadLibrary(const char* name) {
    return LoadLibraryEx(name, nullptr, 0);
}

HMODULE LoadLibraryEx(const char* name, HANDLE, DWORD flags) {
    if (!name || !*name)
        return Fail<HMODULE>(ERROR_INVALID_PARAMETER);
    ModuleTable& table = GetTable();
    std::unique_lock lock(table.mutex);
    Ref<Module> module = FindByName(Utf8FromAnsi(name));
    const bool justReads = flags & (LOAD_LIBRARY_AS_DATAFILE | DONT_RESOLVE_DLL_REFERENCES);
    if (module && (module->IsOwnLibrary() || (module == table.program && !justReads)))
        return module->handle;
    const std::string path = module ? module->path : FindFile(name);
    if (path.empty())
        return Fail<HMODULE>(ERROR_MOD_NOT_FOUND);

    if (justReads) {
        std::optional<ResourceTable> resources = ResourceTable::FromFile(path);
        if (!resources)
            return Fail<HMODULE>(ERROR_BAD_FORMAT);
        module = Add(path);
        module->resources = std::move(*resources);
        return module->handle;
    }

    // The object's own code runs meanwhile. Loaded once more, it only counts.
    lock.unlock();
    LoadingScope scope;
    void* code = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!code)
        return Fail<HMODULE>(path.find('/') == path.npos ? ERROR_MOD_NOT_FOUND : ERROR_BAD_FORMAT);
    lock.lock();
    auto found = std::ranges::find(table.modules, code, [](auto& each) { return each->code; });
    if (found == table.modules.end()) {
        // One that was made without the start-up object has not announced itself.
        module = Add(static_cast<link_map*>(code)->l_name);
        module->code = code;
        return module->handle;
    }
    module = *found;
    if (!module->main || module->isAttached)
        return module->handle;
    lock.unlock();
    dlclose(code);
    return Fail<HMODULE>(ERROR_DLL_INIT_FAILED);
}

BOOL FreeLibrary(HMODULE handle) {
    const Ref<Module> module = FromHandle<Module>(handle);
    if (!module)
        return FALSE;
    if (module->IsOwnLibrary() || module == GetTable().program)
        return TRUE;
    if (module->code) {
        LoadingScope scope;
        dlclose(module->code);
        if (void* still = dlopen(module->path.c_str(), RTLD_NOW | RTLD_NOLOAD)) {
            dlclose(still);
            return TRUE;
        }
    }
    std::lock_guard lock(GetTable().mutex);
    if (FromHandle<Module>(handle))
        Remove(module);
    return TRUE;
}

// Compilers for 32 bits decorate some names, as _Start@4, and callers may still ask for those.
static std::string Undecorated(const std::string& name) {
    const size_t mark = name.find('@');
    return name.starts_with('_') && mark != name.npos ? name.substr(1, mark - 1) : name;
}

static void* FindSymbol(const Module& module, const std::string& name) {
    if (!module.code)
        return nullptr;
    // What was loaded along with the program or another module can't be searched before it is
    // opened itself.
    const char* path = static_cast<link_map*>(module.code)->l_name;
    void* opened = dlopen(path, RTLD_NOW | RTLD_NOLOAD);
    if (!opened)
        return nullptr;
    void* address = dlsym(opened, name.c_str());
    dlclose(opened);
    return address;
}

FARPROC GetProcAddress(HMODULE handle, const char* decorated) {
    const Ref<Module> module = FindModule(handle);
    if (!module)
        return nullptr;
    const std::string name = Undecorated(decorated);
    void* address = FindSymbol(*module, name);
    // Functions whose names others have as well are called otherwise here.
    if (!address && module->IsOwnLibrary())
        address = FindSymbol(*module, "vantrel_" + name);
    // Only the module's own functions count, not those of the objects that it uses.
    if (!address || FindObjectAt(address) != module->code)
        return Fail<FARPROC>(ERROR_PROC_NOT_FOUND);
    return reinterpret_cast<FARPROC>(address);
}

DWORD GetModuleFileName(HMODULE handle, char* buffer, DWORD size) {
    const Ref<Module> module = FindModule(handle);
    return module ? static_cast<DWORD>(CopyWhatFits(OutwardPath(module->path), buffer, size)) : 0;
}
