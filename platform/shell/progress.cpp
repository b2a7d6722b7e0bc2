#include "shell/fileoperations.h"

#include "kernel/paths.h"
#include "kernel/resources.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "user/dialogs/dialogs.h"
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
    fThread = CreateThread(nullptr, 0, Run, this, 0, nullptr);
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

std::string FileProgress::GetText() {
    std::lock_guard lock(fMutex);
    return OutwardPath(fFile.native());
}

DWORD FileProgress::Run(void* context) {
    auto& progress = *static_cast<FileProgress*>(context);
    if (WaitForSingleObject(progress.fEnd, kPause) != WAIT_TIMEOUT)
        return 0;
    DialogTemplate pattern = LoadSystemPattern("FileProgress");
    pattern.title = progress.fTitle;
    RunDialog({pattern, nullptr, nullptr, Handle, reinterpret_cast<LPARAM>(&progress)});
    return 0;
}

INT_PTR FileProgress::Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr UINT kInterval = 100;
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        SetTimer(dialog, 1, kInterval, nullptr);
    }
    auto* progress = reinterpret_cast<FileProgress*>(GetWindowLong(dialog, DWL_USER));
    switch (message) {
    case WM_INITDIALOG:
    case WM_TIMER:
        SetDlgItemText(dialog, kMovedFile, progress->GetText().c_str());
        if (WaitForSingleObject(progress->fEnd, 0) == WAIT_OBJECT_0)
            EndDialog(dialog, 0);
        return TRUE;
    case WM_COMMAND:
        if (LOWORD(wParam) == IDCANCEL) {
            progress->fIsStopped = true;
            EndDialog(dialog, 0);
        }
        return TRUE;
    default: return FALSE;
    }
}

}  // namespace platform
