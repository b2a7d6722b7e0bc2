// What stands behind each of the system's own dialogs.
#pragma once

#include <memory>
#include <string>

#include "user/dialogs/dialogs.h"

namespace platform {

// One that is made as a shared object lives at least as long as its window.
class SystemDialog : public std::enable_shared_from_this<SystemDialog> {
public:
    virtual ~SystemDialog() = default;

    // Shows it until End is called, with the result of that, or -1 when it can't be made. The plan
    // needs no procedure.
    INT_PTR Run(DialogPlan plan);
    // The same for one that stays open.
    HWND Open(DialogPlan plan);

protected:
    void End(INT_PTR result);

    virtual void Begin() {}
    // As a dialog procedure answers.
    virtual INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) = 0;
    virtual void Cancel() { End(0); }
    // The window has gone.
    virtual void Forget() {}
    // Whether the program has dealt with a message. It gets each one before the dialog does, but
    // the first one after Begin.
    virtual bool IsTaken(UINT, WPARAM, LPARAM) { return false; }

    // The one behind a window; null before its first message and after its last one.
    static SystemDialog* Find(HWND window);

    HWND GetPart(int id) const { return GetDlgItem(fWindow, id); }
    std::string GetTextOf(int id) const;
    LRESULT Ask(int id, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(GetPart(id), message, wParam, lParam);
    }

    HWND fWindow = nullptr;
    bool fHasFocus = false;  // chosen by Begin; else the first control gets it

private:
    static INT_PTR Follow(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    bool fIsModal = true;
    std::shared_ptr<SystemDialog> fSelf;  // while there is a window
};

}  // namespace platform
