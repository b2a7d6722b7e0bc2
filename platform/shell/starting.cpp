// Files opened as by a double click on them.
#include <filesystem>
#include <strings.h>

#include "kernel/paths.h"
#include "kernel/processes.h"
#include "kernel/text.h"
#include "shell/documents.h"
#include "shellapi.h"

using namespace platform;

namespace {

// What callers take for errors is at most 32.
constexpr UINT_PTR kDone = 33, kNoFile = 2, kNoFolder = 3, kNotDone = 5, kNoProgram = 31;

HINSTANCE Answer(UINT_PTR code) {
    return reinterpret_cast<HINSTANCE>(code);
}

HINSTANCE FailWith(UINT_PTR code) {
    return Fail(code == kNoProgram ? ERROR_CALL_NOT_IMPLEMENTED : static_cast<DWORD>(code),
                Answer(code));
}

// A document's bare name is looked for in the folder given and the current one, a program's among
// all programs.
std::string FindFile(const std::string& name, const std::string& folder) {
    if (name.empty())
        return {};
    const bool isBare = name.find_first_of("/\\:") == name.npos;
    std::error_code error;
    for (const std::string& path :
         {folder.empty() ? "" : HostPath(folder + "\\" + name), HostPath(name)})
        if (std::filesystem::exists(path, error) && !(isBare && IsProgram(path)))
            return path;
    return isBare ? FindProgram(name) : "";
}

}  // namespace

HINSTANCE ShellExecute(HWND, const char* operation, const char* file, const char* parameters,
                       const char* directory, int show) {
    const std::string folder = directory ? directory : "";
    const std::string path = FindFile(file ? file : "", folder);
    if (path.empty())
        return FailWith(kNoFile);
    std::error_code error;
    if (!folder.empty() && !std::filesystem::is_directory(HostPath(folder), error))
        return FailWith(kNoFolder);
    if (operation && *operation && strcasecmp(operation, "open") != 0)
        return FailWith(kNoProgram);

    Opener opener;
    if (IsProgram(path)) {
        opener.words = SplitCommandLine("program " + std::string(parameters ? parameters : ""));
        for (std::string& word : opener.words)
            word = Utf8FromAnsi(word);
        opener.words[0] = opener.program = std::filesystem::absolute(path);
    } else if (std::optional<Opener> found = FindOpener(path)) {
        opener = *found;
        opener.program = FindProgram(opener.words[0]);
    } else {
        return FailWith(kNoProgram);
    }
    STARTUPINFO startup{};
    startup.dwFlags = STARTF_USESHOWWINDOW;
    startup.wShowWindow = static_cast<WORD>(show);
    return Answer(StartProgram(opener.program, opener.words, HostPath(folder), startup) ? kDone
                                                                                        : kNotDone);
}

HINSTANCE FindExecutable(const char* file, const char* directory, char* program) {
    *program = '\0';
    const std::string path = FindFile(file ? file : "", directory ? directory : "");
    if (path.empty())
        return FailWith(kNoFile);
    std::string found = path;
    if (!IsProgram(path)) {
        const std::optional<Opener> opener = FindOpener(path);
        if (!opener)
            return FailWith(kNoProgram);
        found = opener->program;
    }
    const std::string outward = OutwardPath(std::filesystem::absolute(found).native());
    return CopyToCaller(outward, program, MAX_PATH) == outward.size() ? Answer(kDone)
                                                                      : FailWith(kNoFile);
}
