// Files copied, moved, renamed and deleted as a person does it on the desktop: with questions, and
// folders with all that is in them.
#include <algorithm>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "kernel/error.h"
#include "kernel/paths.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "kernel/wholefile.h"
#include "res/texts.h"
#include "shell/fileoperations.h"
#include "shellapi.h"

using namespace platform;

namespace {

namespace fs = std::filesystem;

std::vector<std::string> ReadList(const char* list) {
    std::vector<std::string> names;
    while (list && *list) {
        names.emplace_back(list);
        list += names.back().size() + 1;
    }
    return names;
}

// Also for links that lead nowhere.
bool Exists(const fs::path& path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));
}

bool IsFolder(const fs::path& path) {
    std::error_code error;
    return fs::is_directory(fs::symlink_status(path, error));
}

bool IsInside(const fs::path& path, const fs::path& folder) {
    std::error_code error;
    const fs::path inner = fs::weakly_canonical(path, error);
    const fs::path outer = fs::weakly_canonical(folder, error);
    return std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first ==
           outer.end();
}

// The name of a folder may end with a slash or a dot, which are no names in it.
fs::path GetSource(const std::string& name) {
    fs::path path = HostPath(name);
    while (path.has_relative_path() && (!path.has_filename() || path.filename() == "."))
        path = path.parent_path();
    return path;
}

// What a link stands for, since that is what callers want a copy of; links in folders stay links.
fs::path Resolved(const fs::path& path) {
    std::error_code error;
    fs::path resolved = fs::canonical(path, error);
    return error ? path : resolved;
}

std::vector<fs::path> GetEntries(const fs::path& folder, std::error_code& error) {
    std::vector<fs::path> entries;
    for (fs::directory_iterator each(folder, error), end; !error && each != end;
         each.increment(error))
        entries.push_back(each->path());
    return entries;
}

class Operation {
public:
    explicit Operation(SHFILEOPSTRUCT& wanted)
        : fWanted(wanted), fSources(ReadList(wanted.pFrom)), fTargets(ReadList(wanted.pTo)),
          fProgress(wanted) {}

    DWORD Run();

private:
    bool Has(WORD flag) const { return fWanted.fFlags & flag; }
    // What it is about is a path or a number.
    bool Ask(UINT question, const std::string& subject);
    DWORD Delete(const fs::path& file);
    DWORD DeleteAll();
    fs::path ChooseTarget(size_t index, const fs::path& source) const;
    DWORD Send(const fs::path& source, fs::path target);
    DWORD Merge(const fs::path& source, const fs::path& target);
    DWORD Move(const fs::path& source, const fs::path& target);
    DWORD Copy(const fs::path& source, const fs::path& target);

    SHFILEOPSTRUCT& fWanted;
    const std::vector<std::string> fSources, fTargets;
    bool fIsMerging = false;  // a folder with another one, which has been allowed
    FileProgress fProgress;
};

// A refusal is no error by itself, but the caller doesn't get what it wanted.
bool Operation::Ask(UINT question, const std::string& subject) {
    if (Has(FOF_NOCONFIRMATION) ||
        MessageBox(fWanted.hwnd, SystemText(question, {subject}).c_str(),
                   SystemText(kFilesText).c_str(), MB_YESNO | MB_ICONQUESTION) == IDYES)
        return true;
    fWanted.fAnyOperationsAborted = true;
    return false;
}

DWORD Operation::Run() {
    const bool isDeleting = fWanted.wFunc == FO_DELETE;
    if (fSources.empty() || fWanted.wFunc < FO_MOVE || fWanted.wFunc > FO_RENAME ||
        (!isDeleting && fTargets.empty()) || (fWanted.wFunc == FO_RENAME && fSources.size() > 1) ||
        (Has(FOF_MULTIDESTFILES) && fSources.size() != fTargets.size()))
        return ERROR_INVALID_PARAMETER;

    DWORD error = NO_ERROR;
    if (isDeleting) {
        error = DeleteAll();
    } else {
        for (size_t i = 0; i < fSources.size() && !error; ++i) {
            const fs::path source = GetSource(fSources[i]);
            error = Exists(source) ? Send(source, ChooseTarget(i, source)) : ERROR_FILE_NOT_FOUND;
        }
    }
    if (error == ERROR_CANCELLED)
        fWanted.fAnyOperationsAborted = true;
    return !error && fWanted.fAnyOperationsAborted ? ERROR_CANCELLED : error;
}

// --- Deleting ---

DWORD Operation::DeleteAll() {
    std::vector<fs::path> files;
    for (const std::string& name : fSources) {
        files.push_back(GetSource(name));
        if (!Exists(files.back()))
            return ERROR_FILE_NOT_FOUND;
    }
    const bool isUndoable = Has(FOF_ALLOWUNDO), areSeveral = files.size() > 1;
    const UINT question = areSeveral ? isUndoable ? kAskTrashFilesText : kAskDeleteFilesText
                          : IsFolder(files[0])
                              ? isUndoable ? kAskTrashFolderText : kAskDeleteFolderText
                          : isUndoable ? kAskTrashText
                                       : kAskDeleteText;
    if (!Ask(question, areSeveral ? std::to_string(files.size()) : OutwardPath(files[0].native())))
        return ERROR_CANCELLED;
    for (const fs::path& file : files)
        if (const DWORD error = Has(FOF_ALLOWUNDO) ? MoveToTrash(file) : Delete(file))
            return error;
    return NO_ERROR;
}

DWORD Operation::Delete(const fs::path& file) {
    if (!fProgress.GoesOn(file))
        return ERROR_CANCELLED;
    std::error_code error;
    if (IsFolder(file))
        for (const fs::path& entry : GetEntries(file, error))
            if (const DWORD failure = Delete(entry))
                return failure;
    if (!error)
        fs::remove(file, error);
    return ErrorFromErrno(error.value());
}

// --- Copying and moving ---

fs::path Operation::ChooseTarget(size_t index, const fs::path& source) const {
    const std::string& name = fTargets[Has(FOF_MULTIDESTFILES) ? index : 0];
    const std::string whole = Utf8FromAnsi(name);
    const size_t end = whole.find_last_of("\\/:");
    const std::string folder = AnsiFromUtf8(whole.substr(0, end + 1)), last = whole.substr(end + 1);
    if (fWanted.wFunc == FO_RENAME) {
        // The new name may differ in letter case only, and stays in the folder.
        const fs::path place = folder.empty() ? source.parent_path() : fs::path(HostPath(folder));
        return place / last;
    }
    const fs::path target = HostPath(name);
    std::error_code error;
    const bool isIntoFolder = last.empty() || fs::is_directory(target, error) ||
                              (fSources.size() > 1 && !Has(FOF_MULTIDESTFILES));
    return isIntoFolder && !Has(FOF_MULTIDESTFILES) ? target / source.filename() : target;
}

fs::path FindFreeName(const fs::path& taken) {
    for (int number = 1;; ++number) {
        const std::string copy = SystemText(number == 1 ? kCopyOfText : kNextCopyOfText,
                                            {taken.filename().native(), std::to_string(number)});
        fs::path name = taken.parent_path() / copy;
        if (!Exists(name))
            return name;
    }
}

DWORD Operation::Send(const fs::path& source, fs::path target) {
    std::error_code error;
    if (target.empty() || !target.has_filename())
        return ERROR_INVALID_NAME;
    const bool isRenaming = fWanted.wFunc == FO_RENAME;
    if (IsFolder(source) && IsInside(target, source) && !isRenaming)
        return ERROR_INVALID_PARAMETER;

    const fs::path folder = target.parent_path();
    if (!folder.empty() && !Exists(folder)) {
        if (!Has(FOF_NOCONFIRMMKDIR) && !Ask(kAskMakeFolderText, OutwardPath(folder.native())))
            return NO_ERROR;
        fs::create_directories(folder, error);
        if (error)
            return ErrorFromErrno(error.value());
    }

    // Names that differ in letter case only are one to the callers.
    const fs::path taken = HostPath(OutwardPath(target.native()));
    if (Exists(taken)) {
        if (Has(FOF_RENAMEONCOLLISION)) {
            target = FindFreeName(target);
        } else if (source == taken || fs::equivalent(source, taken, error)) {
            if (!isRenaming)
                return ERROR_FILE_EXISTS;
        } else if (isRenaming || IsFolder(source) != IsFolder(taken) ||
                   fs::is_other(taken, error)) {  // a device or a pipe
            return ERROR_ALREADY_EXISTS;
        } else if (IsFolder(source)) {
            return Merge(source, taken);
        } else if (!fIsMerging && !Ask(kAskReplaceFileText, OutwardPath(taken.native()))) {
            return NO_ERROR;
        } else {
            target = taken;
        }
    }
    return fWanted.wFunc == FO_COPY ? Copy(fIsMerging ? source : Resolved(source), target)
                                    : Move(source, target);
}

DWORD Operation::Merge(const fs::path& source, const fs::path& target) {
    if (!fIsMerging && !Ask(kAskMergeText, OutwardPath(target.native())))
        return NO_ERROR;
    const bool wasMerging = std::exchange(fIsMerging, true);
    std::error_code error;
    DWORD failure = NO_ERROR;
    for (const fs::path& entry : GetEntries(source, error))
        if (!failure)
            failure = Send(entry, target / entry.filename());
    fIsMerging = wasMerging;
    if (!error && !failure && fWanted.wFunc == FO_MOVE)
        fs::remove(source, error);
    return failure ? failure : ErrorFromErrno(error.value());
}

DWORD Operation::Move(const fs::path& source, const fs::path& target) {
    if (!fProgress.GoesOn(source))
        return ERROR_CANCELLED;
    std::error_code error;
    fs::rename(source, target, error);
    if (error != std::errc::cross_device_link)
        return ErrorFromErrno(error.value());
    const DWORD failure = Copy(source, target);
    return failure ? failure : Delete(source);
}

DWORD Operation::Copy(const fs::path& source, const fs::path& target) {
    auto goesOn = [&] { return fProgress.GoesOn(source); };
    std::error_code error;
    if (fs::is_symlink(source, error)) {
        if (Exists(target))
            fs::remove(target, error);
        fs::copy_symlink(source, target, error);
        return ErrorFromErrno(error.value());
    }
    if (!IsFolder(source))
        return CopyWholeFile(source, target, goesOn);

    // From the beginning nobody else can do more with it than with the source. What the person
    // can't do there has to wait for the end.
    const fs::perms missing = fs::perms::owner_all & ~fs::status(source, error).permissions();
    fs::create_directory(target, source, error);
    if (!error && missing != fs::perms::none)
        fs::permissions(target, missing, fs::perm_options::add, error);
    if (error)
        return ErrorFromErrno(error.value());
    for (const fs::path& entry : GetEntries(source, error))
        if (const DWORD failure = Copy(entry, target / entry.filename()))
            return failure;
    if (!error && missing != fs::perms::none)
        fs::permissions(target, missing, fs::perm_options::remove, error);
    return ErrorFromErrno(error.value());
}

UINT GetFailure(UINT operation) {
    switch (operation) {
    case FO_MOVE: return kNotMovedText;
    case FO_COPY: return kNotCopiedText;
    case FO_DELETE: return kNotDeletedText;
    default: return kNotRenamedText;
    }
}

}  // namespace

int SHFileOperation(SHFILEOPSTRUCT* wanted) {
    wanted->fAnyOperationsAborted = false;
    const DWORD error = Operation(*wanted).Run();
    if (error && error != ERROR_CANCELLED && !(wanted->fFlags & FOF_NOERRORUI)) {
        const std::string name = wanted->pFrom ? wanted->pFrom : "";
        MessageBox(wanted->hwnd,
                   (SystemText(GetFailure(wanted->wFunc), {name}) + ' ' + ErrorText(error)).c_str(),
                   SystemText(kFilesText).c_str(), MB_ICONHAND);
    }
    return static_cast<int>(error);
}
