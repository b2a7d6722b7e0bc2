#include "dialogs/filenames.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <filesystem>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "res/texts.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr char kRemembered[] = "Last folders";

bool IsReadable(const std::string& folder) {
    return IsFolder(folder) && access(folder.c_str(), R_OK | X_OK) == 0;
}

std::string GetProgramName() {
    char path[PATH_MAX] = "";
    GetModuleFileName(nullptr, path, sizeof path);
    return std::string(path).substr(std::string(path).find_last_of('\\') + 1);
}

}  // namespace

std::vector<FileType> ReadFileTypes(const char* filter) {
    std::vector<FileType> types;
    while (filter && *filter) {
        const std::string text = filter;
        filter += text.size() + 1;
        const std::string patterns = filter;
        filter += patterns.size() + 1;
        types.push_back({text, Utf8FromAnsi(patterns)});
    }
    return types;
}

std::string NameOf(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

std::string FolderOf(const std::string& path) {
    return path.substr(0, std::max<size_t>(path.rfind('/'), 1));
}

std::string JoinPath(const std::string& folder, const std::string& name) {
    if (name.starts_with('/'))
        return name;
    return folder + (folder.ends_with('/') ? "" : "/") + name;
}

std::string FindParent(const std::string& folder) {
    std::string path = folder;
    do
        path = FolderOf(path);
    while (!IsFolder(path));
    return path;
}

bool Exists(const std::string& path) {
    struct stat about;
    return stat(path.c_str(), &about) == 0;
}

bool IsFolder(const std::string& path) {
    struct stat about;
    return stat(path.c_str(), &about) == 0 && S_ISDIR(about.st_mode);
}

std::string FindFirstFolder(const OPENFILENAME& request) {
    const std::string proposed = Utf8FromAnsi(request.lpstrFile);
    const size_t end = proposed.find_last_of("\\/:");
    if (end != proposed.npos) {
        const std::string folder = HostPath(AnsiFromUtf8(proposed.substr(0, end + 1)));
        if (IsReadable(folder))
            return folder;
    }
    if (request.lpstrInitialDir && *request.lpstrInitialDir)
        if (const std::string folder = HostPath(request.lpstrInitialDir); IsReadable(folder))
            return folder;
    char remembered[1024] = "";
    GetProfileString(kRemembered, GetProgramName().c_str(), "", remembered, sizeof remembered);
    if (const std::string folder = *remembered ? HostPath(remembered) : ""; IsReadable(folder))
        return folder;
    return IsReadable(HomeFolder()) ? HomeFolder() : "/";
}

void RememberFolder(const std::string& folder) {
    WriteProfileString(kRemembered, GetProgramName().c_str(), OutwardPath(folder).c_str());
}

std::string JoinNames(const std::vector<std::string>& names) {
    std::string text;
    for (const std::string& name : names)
        text += names.size() == 1 ? name : (text.empty() ? "\"" : " \"") + name + '"';
    return text;
}

std::vector<std::string> SplitNames(const std::string& typed) {
    std::string text = typed;
    text.erase(0, text.find_first_not_of(' '));
    text.erase(text.find_last_not_of(' ') + 1);
    if (!text.starts_with('"'))
        return text.empty() ? std::vector<std::string>() : std::vector{text};
    std::vector<std::string> names;
    for (size_t start = 1; start < text.size();) {
        const size_t end = std::min(text.find('"', start), text.size());
        names.push_back(text.substr(start, end - start));
        start = std::min(text.find('"', end + 1), text.size()) + 1;
    }
    return names;
}

std::optional<std::string> CompletePath(std::string typed, const std::string& folder,
                                        const std::string& extension) {
    std::string path;
    if (typed == "..")
        path = FindParent(folder);
    else if (typed == "~" || typed.starts_with("~/"))
        path = typed.replace(0, 1, HomeFolder());
    else if (typed.size() > 1 && typed[1] == ':')
        path = HostPath(AnsiFromUtf8(typed));
    else
        path = JoinPath(folder, typed);
    const std::string name = NameOf(path);
    std::error_code error;
    const std::string parent = std::filesystem::canonical(FolderOf(path), error);
    if (!error)
        path = JoinPath(parent, name);
    if (path.empty() || name.size() > NAME_MAX)
        return std::nullopt;
    if (!extension.empty() && name.find('.') == name.npos && !Exists(path))
        path += "." + extension;
    return path;
}

std::optional<Objection> FindObjection(const std::string& path, DWORD flags, bool isSaving) {
    if (flags & OFN_NOVALIDATE)
        return std::nullopt;
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    const bool exists = Exists(path);
    if (Utf8FromAnsi(AnsiFromUtf8(path)) != path || path.find('\\') != path.npos)
        return Objection{kUnknownCharactersText, path};
    if (!IsFolder(folder) && (flags & OFN_PATHMUSTEXIST || isSaving))
        return Objection{kNotThereText, folder};
    if (!exists && flags & OFN_FILEMUSTEXIST)
        return Objection{kNotThereText, path};
    const std::string& written = exists ? path : folder;
    if (isSaving && !(flags & OFN_NOTESTFILECREATE) && access(written.c_str(), W_OK) != 0)
        return Objection{kNotWritableText, written};
    if (exists && isSaving && flags & OFN_OVERWRITEPROMPT)
        return Objection{kAskReplaceText, NameOf(path), true};
    if (!exists && flags & OFN_CREATEPROMPT)
        return Objection{kAskCreateText, NameOf(path), true};
    return std::nullopt;
}

bool StoreFiles(const std::vector<std::string>& paths, OPENFILENAME& request) {
    const bool isOne = paths.size() == 1;
    std::string text = OutwardPath(isOne ? paths[0] : FolderOf(paths[0]));
    const size_t name =
        isOne ? text.size() - AnsiFromUtf8(NameOf(paths[0])).size() : text.size() + 1;
    if (!isOne) {
        for (const std::string& path : paths)
            text += '\0' + AnsiFromUtf8(NameOf(path));
        text += '\0';
    }
    if (text.size() >= request.nMaxFile)
        return false;
    request.lpstrFile[text.copy(request.lpstrFile, text.size())] = '\0';
    const size_t point = text.rfind('.');
    request.nFileOffset = static_cast<WORD>(name);
    request.nFileExtension =
        static_cast<WORD>(isOne && point != text.npos && point > name ? point + 1 : 0);
    if (request.lpstrFileTitle && request.nMaxFileTitle)
        CopyToCaller(text.c_str() + name, request.lpstrFileTitle, request.nMaxFileTitle);
    request.Flags &= ~OFN_EXTENSIONDIFFERENT;
    if (request.lpstrDefExt && request.nFileExtension &&
        text.substr(request.nFileExtension) != request.lpstrDefExt)
        request.Flags |= OFN_EXTENSIONDIFFERENT;
    return true;
}

}  // namespace platform
