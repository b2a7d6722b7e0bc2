#include "shell/fileoperations.h"

#include "kernel/paths.h"
#include "kernel/resources.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "user/dialogs/modal.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr DWORD kPause = 1000;  // before a window is worth it, in milliseconds

UINT GetTitle(UINT operation) {
    switch (operation) {
    case FO_MOVE: return kMovingText;
    case FO_COPY: return kCopyingText;
    case FO_DELETE: return kDeletingText;
    default: return kRenamingText;
    }
}

}  // namespace

FileProgress::FileProgress(const SHFILEOPSTRUCT& work)
    : fTitle(work.fFlags & FOF_SIMPLEPROGRESS && work.lpszProgressTitle
                 ? work.lpszProgressTitle
                 : SystemText(GetTitle(work.wFunc))) {
    if (work.fFlags & FOF_SILENT || !CanAnswer())
        return;
    fEnd = CreateEvent(nullptr, true, false, nullptr);
    fThread = CreateThread(nullptr, 0, RunThread, this, 0, nullptr);
}

FileProgress::~FileProgress() {
    if (!fThread)
        return;
    SetEvent(fEnd);
    // The window may want something of this thread's windows before it goes.
    MSG message;
    while (MsgWaitForMultipleObjects(1, &fThread, false, INFINITE, QS_SENDMESSAGE) != WAIT_OBJECT_0)
        PeekMessage(&message, nullptr, 0, 0, PM_NOREMOVE);
    CloseHandle(fThread);
    CloseHandle(fEnd);
}

bool FileProgress::GoesOn(const std::filesystem::path& file) {
    if (fThread) {
        std::lock_guard lock(fMutex);
        fFile = file;
    }
    return !fIsStopped;
}

DWORD FileProgress::RunThread(void* context) {
    auto& progress = *static_cast<FileProgress*>(context);
    if (WaitForSingleObject(progress.fEnd, kPause) != WAIT_TIMEOUT)
        return 0;
    DialogTemplate pattern = LoadSystemTemplate("FileProgress");
    pattern.title = progress.fTitle;
    progress.Run({pattern});
    return 0;
}

void FileProgress::Begin() {
    constexpr UINT kInterval = 100;
    SetTimer(fWindow, 1, kInterval, nullptr);
    ShowFile();
}

void FileProgress::ShowFile() {
    std::unique_lock lock(fMutex);
    const std::string file = OutwardPath(fFile.native());
    lock.unlock();
    SetWindowText(GetPart(kMovedFile), file.c_str());
    if (WaitForSingleObject(fEnd, 0) == WAIT_OBJECT_0)
        End(0);
}

INT_PTR FileProgress::Handle(UINT message, WPARAM, LPARAM) {
    if (message == WM_TIMER)
        ShowFile();
    return message == WM_TIMER;
}

void FileProgress::Cancel() {
    fIsStopped = true;
    SystemDialog::Cancel();
}

}  // namespace platform
