#include "testing.h"

#include <cstdio>
#include <cstdlib>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

#include "kernel/processes.h"

namespace testing_platform {

static constexpr char kVariable[] = "VANTREL_SYSTEM";

const System& GetSystem() {
    static const System system = [] {
        System chosen;
        if (const char* text = getenv(kVariable))
            sscanf(text, "%u,%u,%u,%u,%u,%u", &chosen.platform, &chosen.majorVersion,
                   &chosen.minorVersion, &chosen.codePage, &chosen.locale, &chosen.percent);
        return chosen;
    }();
    return system;
}

int RunProgramOn(const System& system, const std::vector<std::string>& arguments) {
    char choice[100];
    snprintf(choice, sizeof choice, "%s=%u,%u,%u,%u,%u,%u", kVariable, system.platform,
             system.majorVersion, system.minorVersion, system.codePage, system.locale,
             system.percent);
    std::string variable = choice;

    char program[] = "/proc/self/exe";
    std::vector<char*> words = {program};
    for (const std::string& argument : arguments)
        words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    pid_t process;
    int status;
    if (posix_spawn(&process, program, nullptr, nullptr, words.data(),
                    platform::EnvironmentWith(variable).data()) != 0 ||
        waitpid(process, &status, 0) != process || !WIFEXITED(status))
        return -1;
    return WEXITSTATUS(status);
}

}  // namespace testing_platform
