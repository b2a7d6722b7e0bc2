#include "kernel/paths.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <filesystem>
#include <memory>
#include <pthread.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "kernel/error.h"
#include "kernel/text.h"

namespace platform {
namespace {

bool Exists(const std::filesystem::path& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

// The folder's entry whose name differs in letter case only; the name itself when there is none.
std::filesystem::path FindEntry(const std::filesystem::path& folder,
                                const std::filesystem::path& name) {
    std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.empty() ? "." : folder.c_str()),
                                                closedir);
    if (!entries)
        return name;
    const std::u16string wanted = Folded(AnsiFromUtf8(name.native()));
    while (const dirent* entry = readdir(entries.get()))
        if (Folded(AnsiFromUtf8(entry->d_name)) == wanted)
            return entry->d_name;
    return name;
}

// The file system's spelling of a path as callers write it, but in UTF-8; empty for what cannot
// exist here.
std::filesystem::path Translated(std::string host) {
    std::replace(host.begin(), host.end(), '\\', '/');
    if (host.starts_with("//"))
        return {};  // no other machine can be reached
    if (host.size() < 2 || host[1] != ':')
        return host;
    if (host[0] != 'C' && host[0] != 'c')
        return {};
    return host.size() == 2 ? "." : host.substr(2);
}

// The path itself when it exists, otherwise one that differs in letter case only, if there is one.
std::string FindInAnyCase(const std::filesystem::path& path) {
    if (path.empty() || Exists(path))
        return path;
    std::filesystem::path found;
    for (const std::filesystem::path& name : path.lexically_normal())
        found /= Exists(found / name) ? name : FindEntry(found, name);
    return found;
}

// The folders of a list, separated by ";" or, as the environment has them, by ":".
std::vector<std::string_view> SplitFolders(std::string_view list) {
    std::vector<std::string_view> folders;
    while (!list.empty()) {
        bool hasDrive = list.size() > 1 && list[1] == ':';
        size_t end = std::min(list.find_first_of(";:", hasDrive ? 2 : 0), list.size());
        folders.push_back(list.substr(0, end));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return folders;
}

std::string DefaultSearchList() {
    const char* folders = std::getenv("PATH");
    return OutwardPath(ProgramFolder()) + ";.;" + AnsiFromUtf8(folders ? folders : "");
}

}  // namespace

std::string HostPath(std::string_view path) {
    return FindInAnyCase(Translated(Utf8FromAnsi(path)));
}

std::string HostPath(std::u16string_view path) {
    return FindInAnyCase(Translated(Utf8FromWide(path)));
}

std::string OutwardPath(std::string_view hostPath) {
    std::string path(hostPath);
    std::replace(path.begin(), path.end(), '/', '\\');
    if (path.starts_with('\\'))
        path.insert(0, "C:");
    return AnsiFromUtf8(path);
}

std::string ProgramFolder() {
    std::error_code ignored;
    return std::filesystem::read_symlink("/proc/self/exe", ignored).parent_path();
}

std::string HomeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home)
        return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "";
}

std::string SettingsFolder() {
    const char* configured = std::getenv("XDG_CONFIG_HOME");
    std::filesystem::path folder = configured && *configured
                                       ? std::filesystem::path(configured)
                                       : std::filesystem::path(HomeFolder()) / ".config";
    folder /= "vantrel";
    std::error_code ignored;
    if (std::filesystem::create_directories(folder, ignored))
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all, ignored);
    return folder;
}

std::string MeetingFolder() {
    // Programs that weren't started from the desktop don't hear of it, but belong to the same user.
    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    const std::string folder =
        (runtime ? runtime : "/run/user/" + std::to_string(geteuid())) + "/vantrel";
    mkdir(folder.c_str(), 0700);
    struct stat status;
    const bool isOwn = lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) &&
                       status.st_uid == geteuid() && !(status.st_mode & 077);
    return isOwn ? folder : "";
}

}  // namespace platform

using namespace platform;

// A buffer of the calling thread. A thread-local array would take so much of the room that the
// system's loader keeps for such data that programs couldn't load the library later on.
static char* GetThreadBuffer() {
    static const pthread_key_t key = [] {
        pthread_key_t made = 0;
        pthread_key_create(&made, std::free);
        return made;
    }();
    void* buffer = pthread_getspecific(key);
    if (!buffer) {
        buffer = std::malloc(PATH_MAX);
        pthread_setspecific(key, buffer);
    }
    return static_cast<char*>(buffer);
}

const char* GetHostPath(const char* path) {
    const std::string host = HostPath(path ? path : "");
    char* buffer = GetThreadBuffer();
    if (!buffer || host.size() >= PATH_MAX)
        return Fail(ERROR_INVALID_NAME, "");
    return std::strcpy(buffer, host.c_str());
}

DWORD SearchPath(const char* folders, const char* name, const char* extension, DWORD size,
                 char* buffer, char** filePart) {
    std::filesystem::path file = Translated(Utf8FromAnsi(name ? name : ""));
    if (file.empty())
        return Fail<DWORD>(ERROR_INVALID_PARAMETER);
    if (extension && !file.has_extension())
        file += Utf8FromAnsi(extension);

    std::string list = folders ? folders : DefaultSearchList();
    for (std::string_view folder : SplitFolders(list)) {
        std::filesystem::path place = Translated(Utf8FromAnsi(folder));
        std::filesystem::path found = FindInAnyCase(place / file);
        std::error_code ignored;
        if (place.empty() || !std::filesystem::is_regular_file(found, ignored))
            continue;
        std::string path =
            OutwardPath(std::filesystem::absolute(found).lexically_normal().native());
        if (filePart && path.size() < size)
            *filePart = buffer + path.size() - OutwardPath(found.filename().native()).size();
        return CopyToCaller(path, buffer, size);
    }
    return Fail<DWORD>(ERROR_FILE_NOT_FOUND);
}
