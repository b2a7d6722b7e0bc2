#include "kernel/processes.h"

#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <spawn.h>
#include <string>
#include <sys/eventfd.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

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
bool isCodeWanted = false;

void LeaveExitCode(int code, void* = nullptr) {
    if (isCodeWanted)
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
        isCodeWanted = true;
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

// The program's file as the system names it; empty when there is none.
std::string FindProgram(const std::string& name) {
    if (name.find_first_of("/\\:") != name.npos)
        return HostPath(name);
    char path[PATH_MAX];
    DWORD length = SearchPath(nullptr, name.c_str(), nullptr, sizeof path, path, nullptr);
    return length && length < sizeof path ? HostPath(path) : "";
}

// Returns 0 or an errno value.
int Spawn(const std::string& program, std::vector<std::string>& words, std::string startup,
          int codeFile, pid_t& id) {
    std::vector<char*> arguments;
    for (std::string& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, codeFile, kCodeFile);
    posix_spawn_file_actions_addclosefrom_np(&files, kCodeFile + 1);
    int error = posix_spawn(&id, program.c_str(), &files, nullptr, arguments.data(),
                            EnvironmentWith(startup).data());
    posix_spawn_file_actions_destroy(&files);
    return error;
}

}  // namespace

void Process::Watch(int codeFile) {
    std::thread([process = Ref(this), codeFile] { process->WaitForEnd(codeFile); }).detach();
}

void Process::WaitForEnd(int codeFile) {
    // The ID stays the child's until it is taken off the system's list, which comes last.
    siginfo_t end = {};
    while (waitid(P_PID, id, &end, WEXITED | WNOWAIT) < 0 && errno == EINTR)
        ;
    eventfd_t code;
    bool hasCode = eventfd_read(codeFile, &code) == 0;
    close(codeFile);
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

}  // namespace platform

using namespace platform;

BOOL CreateProcess(const char* program, char* commandLine, SECURITY_ATTRIBUTES*,
                   SECURITY_ATTRIBUTES*, BOOL inheritHandles, DWORD flags, void* environment,
                   const char* folder, STARTUPINFO* startup, PROCESS_INFORMATION* information) {
    if (program || inheritHandles || environment || folder || flags & CREATE_SUSPENDED)
        return Fail(ERROR_NOT_SUPPORTED);
    std::vector<std::string> words = SplitCommandLine(commandLine ? commandLine : "");
    std::string path = words.empty() ? "" : FindProgram(words[0]);
    if (path.empty())
        return Fail(ERROR_FILE_NOT_FOUND);
    for (std::string& word : words)
        word = Utf8FromAnsi(word);

    int codeFile = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    pid_t id;
    if (int error = Spawn(path, words, DescribeStartup(*startup), codeFile, id)) {
        close(codeFile);
        return Fail(ErrorFromErrno(error));
    }
    Ref process = new Process(id);
    process->Watch(codeFile);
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
