// The steps of SHFileOperation, and what the person sees of them.
#pragma once

#include <atomic>
#include <filesystem>
#include <mutex>
#include <string>

#include "shellapi.h"
#include "user/dialogs/systemdialog.h"
#include "windef.h"

namespace platform {

// Moves a file or folder to the trash of the disk that it is on, from where the desktop's programs
// bring it back. The result is an error code.
DWORD MoveToTrash(const std::filesystem::path& file);

// Tells the person about work on files that takes long, and lets them stop it. The window has a
// thread of its own, since the caller's is at work.
class FileProgress final : SystemDialog {
public:
    explicit FileProgress(const SHFILEOPSTRUCT& work);
    FileProgress(const FileProgress&) = delete;
    FileProgress& operator=(const FileProgress&) = delete;
    ~FileProgress() override;

    // Notes which file is next; false when the person has had enough.
    bool GoesOn(const std::filesystem::path& file);

private:
    static DWORD RunThread(void* progress);
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Cancel() override;
    void ShowFile();

    const std::string fTitle;
    HANDLE fEnd = nullptr;
    HANDLE fThread = nullptr;
    std::atomic<bool> fIsStopped = false;
    std::mutex fMutex;
    std::filesystem::path fFile;
};

}  // namespace platform
