#include "kernel/processes.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <future>
#include <memory>
#include <spawn.h>
#include <string>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "kernel/helperthreads.h"
#include "kernel/objects.h"
#include "kernel/paths.h"
#include "kernel/text.h"

namespace platform {
namespace {

// A new process finds its start-up information in this variable, behind the ID of the one that
// started it: a shell in between would hand the variable on. Where it leaves its exit code, of
// which the system keeps only 8 bits, is open under the number below.
constexpr char kVariable[] = "VANTREL_STARTUP";
constexpr int kCodeFile = 3;

STARTUPINFO startupInfo;
pid_t codeOwner = 0;  // its forked children have codes of their own

// The program may have closed the file and have one of its own under that number.
bool IsCodeFile() {
    char kind[64] = "";
    const std::string link = "/proc/self/fd/" + std::to_string(kCodeFile);
    return readlink(link.c_str(), kind, sizeof kind - 1) > 0 &&
           std::string_view(kind) == "anon_inode:[eventfd]";
}

void LeaveExitCode(int code, void* = nullptr) {
    if (codeOwner == getpid() && IsCodeFile())
        eventfd_write(kCodeFile, uint64_t{static_cast<DWORD>(code)} + 1);  // 0 can't be left
}

[[gnu::constructor]] void ReadStartup() {
    const char* text = getenv(kVariable);
    int parent;
    STARTUPINFO info = {};
    if (text &&
        sscanf(text, "%d,%u,%u,%u,%u,%u,%hu", &parent, &info.dwFlags, &info.dwX, &info.dwY,
               &info.dwXSize, &info.dwYSize, &info.wShowWindow) == 7 &&
        parent == getppid()) {
        startupInfo = info;
        codeOwner = getpid();
        on_exit(LeaveExitCode, nullptr);
    }
    unsetenv(kVariable);
}

std::string DescribeStartup(const STARTUPINFO& info) {
    char text[100];
    snprintf(text, sizeof text, "%s=%d,%u,%u,%u,%u,%u,%hu", kVariable, getpid(), info.dwFlags,
             info.dwX, info.dwY, info.dwXSize, info.dwYSize, info.wShowWindow);
    return text;
}

}  // namespace

// Backslashes before a quote count half, and an odd one takes the quote for itself; not so in the
// first word, which is a path.
std::vector<std::string> SplitCommandLine(std::string_view line) {
    std::vector<std::string> words;
    bool inWord = false, inQuotes = false;
    size_t backslashes = 0;
    for (char c : line) {
        bool isBlank = (c == ' ' || c == '\t') && !inQuotes;
        if (!inWord && !isBlank)
            words.emplace_back();
        inWord = !isBlank;
        if (c == '"') {
            words.back().resize(words.back().size() - (backslashes + 1) / 2);
            if (backslashes % 2)
                words.back() += c;
            else
                inQuotes = !inQuotes;
        } else if (inWord) {
            words.back() += c;
        }
        backslashes = c == '\\' && words.size() > 1 ? backslashes + 1 : 0;
    }
    return words;
}

std::string FindProgram(const std::string& name) {
    if (name.find_first_of("/\\:") != name.npos)
        return HostPath(name);
    // Not the current folder: it may be one where others can leave a program of that name.
    auto isProgram = [](const std::string& path) {
        struct stat status;
        return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
               access(path.c_str(), X_OK) == 0;
    };
    const char* list = getenv("PATH");
    const std::string folders = ProgramFolder() + ":" + (list ? list : "/usr/bin:/bin");
    for (size_t start = 0; start < folders.size();) {
        const size_t end = std::min(folders.find(':', start), folders.size());
        const std::string folder = OutwardPath(folders.substr(start, end - start));
        char path[PATH_MAX];
        const DWORD length =
            SearchPath(folder.c_str(), name.c_str(), nullptr, sizeof path, path, nullptr);
        if (end > start && length && length < sizeof path && isProgram(HostPath(path)))
            return HostPath(path);
        start = end + 1;
    }
    return "";
}

// Returns 0 or an errno value.
static int Spawn(const std::string& program, std::vector<std::string>& words, std::string startup,
                 const std::string& folder, int codeFile, int givenFile, pid_t& id) {
    std::vector<char*> arguments;
    for (std::string& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // Neither file may lie where the other one goes.
    const int code = fcntl(codeFile, F_DUPFD_CLOEXEC, kGivenFile + 1);
    const int given = givenFile < 0 ? -1 : fcntl(givenFile, F_DUPFD_CLOEXEC, kGivenFile + 1);
    posix_spawn_file_actions_adddup2(&files, code, kCodeFile);
    if (given >= 0)
        posix_spawn_file_actions_adddup2(&files, given, kGivenFile);
    posix_spawn_file_actions_addclosefrom_np(&files, (given < 0 ? kCodeFile : kGivenFile) + 1);
    if (!folder.empty())
        posix_spawn_file_actions_addchdir_np(&files, folder.c_str());
    // Programs with a display ignore this signal, which others count on.
    sigset_t defaults;
    sigemptyset(&defaults);
    sigaddset(&defaults, SIGPIPE);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setsigdefault(&attributes, &defaults);
    short flags = POSIX_SPAWN_SETSIGDEF;
    if (given >= 0) {
        // A server is there for other programs, too: it has nothing to do with the terminal of this
        // one, and keeps nobody waiting for the end of its output.
        flags |= POSIX_SPAWN_SETSID;
        posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    }
    posix_spawnattr_setflags(&attributes, flags);
    int error = posix_spawn(&id, program.c_str(), &files, &attributes, arguments.data(),
                            EnvironmentWith(startup).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    close(code);
    if (given >= 0)
        close(given);
    return error;
}

void Process::WaitForEnd(int codeFile) {
    // The ID stays the child's until it is taken off the system's list, which comes last.
    siginfo_t end = {};
    while (waitid(P_PID, id, &end, WEXITED | WNOWAIT) < 0 && errno == EINTR)
        ;
    eventfd_t code;
    bool hasCode = eventfd_read(codeFile, &code) == 0;
    {
        std::lock_guard lock(waitLock);
        if (end.si_code != CLD_EXITED)
            SetEnded(fTerminationCode.value_or(128 + end.si_status));
        else
            SetEnded(hasCode ? code - 1 : end.si_status);
    }
    waitpid(id, nullptr, 0);
}

bool Process::Terminate(DWORD code) {
    if (this == &CurrentProcess()) {
        LeaveExitCode(code);
        _exit(code);
    }
    std::lock_guard lock(waitLock);
    if (HasEnded())
        return Fail(ERROR_ACCESS_DENIED);
    fTerminationCode = code;
    kill(id, SIGKILL);
    return true;
}

Process& CurrentProcess() {
    static const Ref<Process>& process = *new Ref(new Process(getpid()));
    return *process;
}

std::vector<char*> EnvironmentWith(std::string& variable) {
    std::string_view name(variable.data(), variable.find('=') + 1);
    std::vector<char*> environment = {variable.data()};
    for (char** other = environ; *other; ++other)
        if (!std::string_view(*other).starts_with(name))
            environment.push_back(*other);
    environment.push_back(nullptr);
    return environment;
}

Ref<Process> StartProgram(const std::string& program, std::vector<std::string> words,
                          const std::string& folder, const STARTUPINFO& startup, int file) {
    // The thread that will wait for the program's end comes first: without one, none is started.
    auto started = std::make_shared<std::promise<Ref<Process>>>();
    const int codeFile = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    const bool isWatched = StartThread([started, codeFile] {
        if (Ref<Process> process = started->get_future().get())
            process->WaitForEnd(codeFile);
        close(codeFile);
    });
    if (!isWatched) {
        close(codeFile);
        return Fail<Ref<Process>>(ERROR_NOT_ENOUGH_MEMORY);
    }
    pid_t id;
    const std::string path = std::filesystem::absolute(program);
    if (int error = Spawn(path, words, DescribeStartup(startup), folder, codeFile, file, id)) {
        started->set_value(nullptr);
        return Fail<Ref<Process>>(ErrorFromErrno(error));
    }
    Ref process = new Process(id);
    started->set_value(process);
    return process;
}

}  // namespace platform

using namespace platform;

BOOL CreateProcess(const char* program, char* commandLine, SECURITY_ATTRIBUTES*,
                   SECURITY_ATTRIBUTES*, BOOL inheritHandles, DWORD flags, void* environment,
                   const char* folder, STARTUPINFO* startup, PROCESS_INFORMATION* information) {
    if (program || inheritHandles || environment || flags & CREATE_SUSPENDED)
        return Fail(ERROR_NOT_SUPPORTED);
    std::vector<std::string> words = SplitCommandLine(commandLine ? commandLine : "");
    std::string path = words.empty() ? "" : FindProgram(words[0]);
    if (path.empty())
        return Fail(ERROR_FILE_NOT_FOUND);
    for (std::string& word : words)
        word = Utf8FromAnsi(word);

    const std::string place = folder ? HostPath(folder) : "";
    if (folder && place.empty())
        return Fail(ERROR_PATH_NOT_FOUND);
    const Ref<Process> process = StartProgram(path, std::move(words), place, *startup);
    if (!process)
        return FALSE;
    *information = {MakeHandle(process), MakeHandle(process), process->id, process->id};
    return TRUE;
}

void GetStartupInfo(STARTUPINFO* startup) {
    *startup = startupInfo;
    startup->cb = sizeof *startup;
}

HANDLE GetCurrentProcess() {
    return reinterpret_cast<HANDLE>(-1l);
}

DWORD GetCurrentProcessId() {
    return getpid();
}

BOOL GetExitCodeProcess(HANDLE handle, DWORD* code) {
    Ref<Task> task = KernelObject<Task>(handle);
    if (!task)
        return FALSE;
    *code = task->GetExitCode();
    return TRUE;
}

BOOL TerminateProcess(HANDLE handle, DWORD code) {
    Ref<Task> task = KernelObject<Task>(handle);
    return task && task->Terminate(code);
}

void ExitProcess(DWORD code) {
    exit(code);
}
