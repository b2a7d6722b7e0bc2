// What the desktop does with files.
#include <algorithm>
#include <string>

#include "shellapi.h"
#include "vapplication/system.h"
#include "vfilepath.h"
#include "vicon.h"
#include "vwindow.h"
#include "winbase.h"
#include "winuser.h"

namespace {

HWND HandleOf(const VWindow* window) {
    return window ? window->GetHandle() : nullptr;
}

// A list of one name, which ends with an empty one.
std::string MakeList(const VFilePath& file) {
    return file.GetAnsiText() + std::string(2, '\0');
}

bool Operate(UINT operation, const VFilePath& source, const VFilePath* destination,
             const VWindow* owner, unsigned long flags, const char* title, bool* aborted) {
    const std::string from = MakeList(source);
    const std::string to = destination ? MakeList(*destination) : "";
    SHFILEOPSTRUCT wanted = {};
    wanted.hwnd = HandleOf(owner);
    wanted.wFunc = operation;
    wanted.pFrom = from.c_str();
    wanted.pTo = destination ? to.c_str() : nullptr;
    wanted.fFlags = static_cast<WORD>(flags);
    wanted.lpszProgressTitle = title;
    const bool isDone = ::SHFileOperation(&wanted) == 0;
    if (aborted)
        *aborted = wanted.fAnyOperationsAborted;
    return isDone;
}

// Where a file goes whose destination may be a folder.
VFilePath Complete(const VFilePath& destination, const VFilePath& source) {
    VFilePath completed(destination);
    if (completed.GetFileName().GetEmpty() && completed.GetExtension().GetEmpty()) {
        completed.SetFileName(VFilePath(source).GetFileName());
        completed.SetExtension(VFilePath(source).GetExtension());
    }
    return completed;
}

}  // namespace

// Old systems have no desktop for this, but functions that do the same without asking.

bool VApplication::CopyFile(const VFilePath& source, const VFilePath& destination, VWindow* owner,
                            unsigned long flags, const char* title, bool* aborted) {
    if (System::HasExplorer())
        return Operate(FO_COPY, source, &destination, owner, flags, title, aborted);
    return ::CopyFile(source.GetAnsiText(), Complete(destination, source).GetAnsiText(), false);
}

bool VApplication::MoveFile(const VFilePath& source, const VFilePath& destination, VWindow* owner,
                            unsigned long flags, const char* title, bool* aborted) {
    if (System::HasExplorer())
        return Operate(FO_MOVE, source, &destination, owner, flags, title, aborted);
    return ::MoveFile(source.GetAnsiText(), destination.GetAnsiText());
}

bool VApplication::RenameFile(const VFilePath& source, const VFilePath& destination, VWindow* owner,
                              unsigned long flags, const char* title, bool* aborted) {
    if (System::HasExplorer())
        return Operate(FO_RENAME, source, &destination, owner, flags, title, aborted);
    return ::MoveFile(source.GetAnsiText(), Complete(destination, source).GetAnsiText());
}

bool VApplication::DeleteFile(const VFilePath& file, VWindow* owner, unsigned long flags,
                              const char* title, bool* aborted) {
    if (System::HasExplorer())
        return Operate(FO_DELETE, file, nullptr, owner, flags, title, aborted);
    return ::DeleteFile(file.GetAnsiText());
}

// --- Programs ---

constexpr INT_PTR kLastFailure = 32;

static VString GetFolderOf(VFilePath file) {
    return file.GetDrive() + file.GetDirectory();
}

bool VApplication::FindExecutable(const VFilePath& document, VString& program) {
    char found[MAX_PATH] = "";
    const auto answer = reinterpret_cast<INT_PTR>(
        ::FindExecutable(document.GetAnsiText(), GetFolderOf(document).GetAnsiText(), found));
    program = found;
    return answer > kLastFailure;
}

bool VApplication::Execute(const VFilePath& file, const VString& operation,
                           const VString& parameters, int show, VWindow* owner) {
    constexpr int kCommands[] = {SW_HIDE, SW_SHOW, SW_SHOWNORMAL, SW_SHOWMINIMIZED,
                                 SW_SHOWMAXIMIZED};
    if (show < 0 || show >= static_cast<int>(std::size(kCommands)))
        return false;
    return reinterpret_cast<INT_PTR>(::ShellExecute(
               HandleOf(owner), operation.GetEmpty() ? nullptr : operation.GetAnsiText(),
               file.GetAnsiText(), parameters.GetNull() ? nullptr : parameters.GetAnsiText(),
               GetFolderOf(file).GetAnsiText(), kCommands[show])) > kLastFailure;
}

VIcon VApplication::ExtractIcon(const VFilePath& file, bool associated, unsigned int index) {
    const HINSTANCE module = GetExecutableModule().GetHandle();
    if (!associated)
        return VIcon(::ExtractIcon(module, file.GetAnsiText(), index), false);
    std::string path = file.GetAnsiText();
    path.resize(std::max<size_t>(path.size() + 1, MAX_PATH));  // another path may come there
    auto chosen = static_cast<WORD>(index);
    return VIcon(::ExtractAssociatedIcon(module, path.data(), &chosen), false);
}

// --- What a file is ---

VExecutableFileType VApplication::GetExecutableType(const VFilePath& file) {
    const DWORD_PTR type = ::SHGetFileInfo(file.GetAnsiText(), 0, nullptr, 0, SHGFI_EXETYPE);
    constexpr WORD kDOS = 'M' | 'Z' << 8, kPortable = 'P' | 'E' << 8, kNew = 'N' | 'E' << 8;
    const WORD signature = LOWORD(type), version = HIWORD(type);
    if (!version && signature == kDOS)
        return VExecutableFileType::DOS;
    if (!version && signature == kPortable)
        return VExecutableFileType::Console;
    const bool isWindows = version == 0x0300 || version == 0x0350 || version == 0x0400;
    return isWindows && (signature == kPortable || signature == kNew) ? VExecutableFileType::Windows
                                                                      : VExecutableFileType::None;
}

static SHFILEINFO Ask(const VFilePath& file, UINT what, bool useAttributes,
                      unsigned long attributes) {
    SHFILEINFO info = {};
    if (useAttributes)
        what |= SHGFI_USEFILEATTRIBUTES;
    if (!::SHGetFileInfo(file.GetAnsiText(), static_cast<DWORD>(attributes), &info, sizeof info,
                         what))
        info = {};
    return info;
}

VString VApplication::GetFileType(const VFilePath& file, bool useAttributes,
                                  unsigned long attributes) {
    return Ask(file, SHGFI_TYPENAME, useAttributes, attributes).szTypeName;
}

VString VApplication::GetFileDisplayName(const VFilePath& file, bool useAttributes,
                                         unsigned long attributes) {
    return Ask(file, SHGFI_DISPLAYNAME, useAttributes, attributes).szDisplayName;
}

unsigned long VApplication::GetFileAttributes(const VFilePath& file) {
    return ::GetFileAttributes(file.GetAnsiText());
}

bool VApplication::SetFileAttributes(const VFilePath& file, unsigned long attributes) {
    return ::SetFileAttributes(file.GetAnsiText(), static_cast<DWORD>(attributes));
}

void VApplication::AddToRecentDocumentList(const VFilePath& file) {
    ::SHAddToRecentDocs(SHARD_PATH, file.GetAnsiText());
}

void VApplication::ClearRecentDocumentList() {
    ::SHAddToRecentDocs(SHARD_PATH, nullptr);
}
