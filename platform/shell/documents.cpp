#include "shell/documents.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string_view>

#include "kernel/paths.h"
#include "kernel/processes.h"
#include "kernel/wholefile.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

// The folders that a variable lists, or the usual ones.
std::vector<std::string> GetFolders(const char* own, const std::string& usualOwn,
                                    const char* shared, const char* usualShared) {
    auto get = [](const char* name, const std::string& usual) {
        const char* value = std::getenv(name);
        return value && *value ? std::string(value) : usual;
    };
    std::vector<std::string> folders = {get(own, usualOwn)};
    std::istringstream list(get(shared, usualShared));
    for (std::string folder; std::getline(list, folder, ':');)
        folders.push_back(folder);
    return folders;
}

std::vector<std::string> GetDataFolders() {
    return GetFolders("XDG_DATA_HOME", HomeFolder() + "/.local/share", "XDG_DATA_DIRS",
                      "/usr/local/share:/usr/share");
}

std::vector<std::string> GetSettingsFolders() {
    return GetFolders("XDG_CONFIG_HOME", HomeFolder() + "/.config", "XDG_CONFIG_DIRS", "/etc/xdg");
}

// The value of a name in a group of a file; empty when there is none.
std::string ReadValue(const std::string& file, std::string_view group, std::string_view name) {
    std::ifstream lines(file);
    bool isInGroup = false;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with('['))
            isInGroup = line == group;
        else if (isInGroup && line.starts_with(name) && line.substr(name.size()).starts_with('='))
            return line.substr(name.size() + 1);
    }
    return {};
}

// Types by the ends of file names, in lower case and without the dot.
const std::map<std::string, std::string>& GetTypes() {
    static const auto& types = *[] {
        auto* found = new std::map<std::string, std::string>;
        for (const std::string& folder : GetDataFolders()) {
            // Lines like "50:text/plain:*.txt", the most important first.
            std::ifstream lines(folder + "/mime/globs2");
            for (std::string line; std::getline(lines, line);) {
                const size_t type = line.find(':') + 1, pattern = line.find(':', type) + 1;
                if (type && pattern && line.compare(pattern, 2, "*.") == 0)
                    found->emplace(line.substr(pattern + 2), line.substr(type, pattern - 1 - type));
            }
        }
        return found;
    }();
    return types;
}

// Finds the description of a program that opens a type.
std::string FindApplication(const std::string& type) {
    const auto data = GetDataFolders();
    std::vector<std::string> lists;
    for (const std::string& folder : GetSettingsFolders())
        lists.push_back(folder + "/mimeapps.list");
    for (const std::string& folder : data)
        lists.push_back(folder + "/applications/mimeapps.list");
    for (const std::string& folder : data)
        lists.push_back(folder + "/applications/mimeinfo.cache");
    for (const char* group : {"[Default Applications]", "[Added Associations]", "[MIME Cache]"})
        for (const std::string& list : lists) {
            std::istringstream names(ReadValue(list, group, type));
            for (std::string name; std::getline(names, name, ';');)
                for (const std::string& folder : data)
                    if (std::string file = folder + "/applications/" + name; fs::exists(file))
                        return file;
        }
    return {};
}

// The words of a command, whose codes beginning with % stand for the file or for nothing.
std::vector<std::string> ExpandCommand(std::string_view command, const std::string& path) {
    std::vector<std::string> words;
    bool isInWord = false, isQuoted = false;
    for (size_t i = 0; i < command.size(); ++i) {
        char c = command[i];
        if (c == ' ' && !isQuoted) {
            isInWord = false;
            continue;
        }
        const bool isCode = c == '%' && i + 1 < command.size();
        if (isCode && !isInWord &&
            std::string_view("icdDnNvmk").find(command[i + 1]) != std::string_view::npos) {
            ++i;
            continue;
        }
        if (!std::exchange(isInWord, true))
            words.emplace_back();
        if (isCode) {
            c = command[++i];
            words.back() += c == '%'                                                     ? "%"
                            : std::string_view("fFuU").find(c) != std::string_view::npos ? path
                                                                                         : "";
        } else if (c == '"') {
            isQuoted = !isQuoted;
        } else {
            if (c == '\\' && i + 1 < command.size())
                c = command[++i];
            words.back() += c;
        }
    }
    return words;
}

}  // namespace

bool IsProgram(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode) ||
        access(path.c_str(), X_OK) != 0)
        return false;
    // Disks of other systems and archives give that right to all files, so that a document might be
    // a program in disguise: what its name says comes first.
    if (!GetTypeOf(fs::path(path).filename()).empty())
        return false;
    char start[4] = "";
    std::ifstream(path).read(start, sizeof start);
    const std::string_view text(start, sizeof start);
    return text == "\177ELF" || text.starts_with("#!");
}

std::string GetTypeOf(std::string name) {
    for (char& c : name)
        c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c;
    // The longest end counts: ".tar.gz" before ".gz".
    for (size_t dot = 0; (dot = name.find('.', dot)) != name.npos;)
        if (auto found = GetTypes().find(name.substr(++dot)); found != GetTypes().end())
            return found->second;
    return {};
}

std::string DescribeType(const std::string& type) {
    constexpr std::string_view kStart = "<comment>", kEnd = "</comment>";
    for (const std::string& folder : GetDataFolders()) {
        const std::string text = ReadWholeFile(folder + "/mime/" + type + ".xml").value_or("");
        const size_t start = text.find(kStart), end = text.find(kEnd, start);
        if (end != text.npos)
            return text.substr(start + kStart.size(), end - start - kStart.size());
    }
    return {};
}

std::optional<Opener> FindOpener(const std::string& path) {
    std::error_code error;
    const std::string type =
        fs::is_directory(path, error) ? "inode/directory" : GetTypeOf(fs::path(path).filename());
    if (type.empty())
        return {};
    std::string application = FindApplication(type);
    if (application.empty() && type.starts_with("text/"))
        application = FindApplication("text/plain");
    constexpr const char* kGroup = "[Desktop Entry]";
    const std::string place = fs::absolute(path).lexically_normal();
    Opener opener;
    opener.words = ExpandCommand(ReadValue(application, kGroup, "Exec"), place);
    if (opener.words.empty())
        return {};
    opener.program = FindProgram(opener.words[0]);
    if (ReadValue(application, kGroup, "Terminal") == "true")
        opener.words.insert(opener.words.begin(), {"x-terminal-emulator", "-e"});
    return FindProgram(opener.words[0]).empty() ? std::nullopt : std::optional(opener);
}

}  // namespace platform
