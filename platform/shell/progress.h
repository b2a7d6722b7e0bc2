#pragma once

#include <atomic>
#include <filesystem>
#include <mutex>
#include <string>

#include "shellapi.h"

namespace platform {

// Tells the person about work on files that takes long, and lets them stop it. The window has a
// thread of its own, since the caller's is at work.
class FileProgress {
public:
    explicit FileProgress(const SHFILEOPSTRUCT& work);
    FileProgress(const FileProgress&) = delete;
    FileProgress& operator=(const FileProgress&) = delete;
    ~FileProgress();

    // Notes which file is next; false when the person has had enough.
    bool GoesOn(const std::filesystem::path& file);

private:
    static DWORD Run(void* progress);
    static INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
    std::string GetText();

    const std::string fTitle;
    HANDLE fEnd = nullptr;
    HANDLE fThread = nullptr;
    std::atomic<bool> fIsStopped = false;
    std::mutex fMutex;
    std::filesystem::path fFile;
};

}  // namespace platform
