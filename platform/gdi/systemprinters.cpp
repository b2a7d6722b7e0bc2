#include "gdi/systemprinters.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <optional>
#include <poll.h>
#include <spawn.h>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

#include "kernel/processes.h"

namespace platform {
namespace {

using Clock = std::chrono::steady_clock;

// What a program writes until it closes its output; nothing when that takes too long.
std::optional<std::string> ReadAll(int file, Clock::time_point end) {
    std::string text;
    for (;;) {
        const auto left =
            std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now()).count();
        pollfd waiting{file, POLLIN, 0};
        const int ready = poll(&waiting, 1, static_cast<int>(std::max<long>(left, 0)));
        if (ready < 0 && errno == EINTR)
            continue;
        if (ready <= 0)
            return std::nullopt;
        char part[4096];
        const ssize_t size = read(file, part, sizeof part);
        if (size <= 0)
            return size == 0 ? std::optional(text) : std::nullopt;
        text.append(part, size);
    }
}

// Runs one of the system's programs, in English, and returns what it writes. Nothing when there is
// no such program, when it fails, and when it takes too long: the printers may be on a machine that
// doesn't answer.
std::optional<std::string> Run(std::vector<std::string> words, std::chrono::seconds limit) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) < 0)
        return std::nullopt;
    std::vector<char*> arguments;
    for (std::string& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    std::string language = "LC_ALL=C";
    pid_t id;
    const int error = posix_spawnp(&id, words[0].c_str(), &files, nullptr, arguments.data(),
                                   EnvironmentWith(language).data());
    posix_spawn_file_actions_destroy(&files);
    close(ends[1]);
    std::optional<std::string> output;
    if (!error) {
        output = ReadAll(ends[0], Clock::now() + limit);
        if (!output)
            kill(id, SIGKILL);
        int status = 0;
        while (waitpid(id, &status, 0) < 0 && errno == EINTR)
            ;
        if (!WIFEXITED(status) || WEXITSTATUS(status) != 0)
            output.reset();
    }
    close(ends[0]);
    return output;
}

}  // namespace

SystemPrinters ListSystemPrinters() {
    SystemPrinters printers;
    std::istringstream lines(Run({"lpstat", "-p", "-d"}, std::chrono::seconds(3)).value_or(""));
    // "printer Office is idle. ..."; what follows a printer is indented. The usual one may have a
    // set of options behind its name: "system default destination: Office/quick".
    constexpr std::string_view kUsual = "system default destination: ";
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string kind, name;
        if (line.starts_with("printer ") && words >> kind >> name)
            printers.names.push_back(name);
        else if (line.starts_with(kUsual))
            printers.usual = line.substr(kUsual.size(), line.find('/') - kUsual.size());
    }
    return printers;
}

bool SendToPrinter(const PrintJob& job, const std::string& path) {
    std::vector<std::string> words = {
        "lp", "-d", job.printer, "-t", job.title, "-n", std::to_string(job.copies)};
    if (job.copies > 1)
        words.insert(words.end(), {"-o", job.isCollated ? "collate=true" : "collate=false"});
    if (!job.paper.empty())
        words.insert(words.end(), {"-o", "media=" + job.paper});
    words.push_back(path);
    return Run(words, std::chrono::seconds(60)).has_value();
}

}  // namespace platform
