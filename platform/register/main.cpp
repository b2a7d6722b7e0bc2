// Enters the classes of shared objects into the registry, or takes them out:
//
//     vantrel-register [-u] FILE.so...

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>

#include "objbase.h"
#include "winbase.h"
#include "winnls.h"

// Paths come in UTF-8. Without a folder they would be looked for elsewhere.
static std::string ModuleName(const char* path) {
    const std::u16string full = std::filesystem::absolute(path).u16string();
    std::string name(full.size() * 3, '\0');
    name.resize(WideCharToMultiByte(CP_ACP, 0, full.data(), full.size(), name.data(), name.size(),
                                    nullptr, nullptr));
    return name;
}

static bool CallModule(const char* path, const char* function) {
    const HMODULE module = LoadLibrary(ModuleName(path).c_str());
    if (!module) {
        std::fprintf(stderr, "%s can't be loaded (error %u)\n", path, GetLastError());
        return false;
    }
    const auto call = reinterpret_cast<HRESULT (*)()>(GetProcAddress(module, function));
    if (!call) {
        std::fprintf(stderr, "%s has no function %s\n", path, function);
        return false;
    }
    const HRESULT result = call();
    if (result != S_OK)
        std::fprintf(stderr, "%s has failed in %s (%#x)\n", path, function, result);
    return result == S_OK;
}

int main(int count, char** arguments) {
    const bool takesOut = count > 1 && std::string_view(arguments[1]) == "-u";
    const int first = takesOut ? 2 : 1;
    if (first >= count || arguments[first][0] == '-') {
        std::fputs("vantrel-register [-u] FILE.so...\n", stderr);
        return 2;
    }
    bool isDone = true;
    for (int i = first; i < count; ++i)
        isDone &= CallModule(arguments[i], takesOut ? "DllUnregisterServer" : "DllRegisterServer");
    return isDone ? 0 : 1;
}
