// What the common dialogs share. The program's hook sees each message before they do, and its
// template may take the place of theirs.
#pragma once

#include <optional>
#include <string>

#include "commdlg.h"
#include "user/dialogs/templates.h"

namespace platform {

class CommonDialog {
public:
    virtual ~CommonDialog() = default;

protected:
    // What the program gives along with every dialog.
    struct Program {
        HWND owner = nullptr;
        HINSTANCE module = nullptr;
        const char* pattern = nullptr;  // without one, the system's
        COMMDLGHOOK hook = nullptr;
        LPARAM structure = 0;  // comes with the hook's WM_INITDIALOG
    };

    explicit CommonDialog(const Program& program) : fProgram(program) {}

    // Shows the system's dialog of that name until End is called; whether that was with success.
    // The title is the number of a text.
    bool Run(const char* name, UINT title);
    // The same for one that stays open. The caller deletes the object when its window has gone.
    HWND Open(const char* name, UINT title);
    void End(bool success);

    virtual void Begin() = 0;
    // True for what needs nothing else to be done. What cancels the dialog doesn't come here.
    virtual bool Handle(UINT message, WPARAM wParam, LPARAM lParam) = 0;
    virtual void Forget() {}

    HWND GetPart(int id) const { return GetDlgItem(fWindow, id); }
    std::string GetTextOf(int id) const;
    LRESULT Ask(int id, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(GetPart(id), message, wParam, lParam);
    }
    // Tells the person what is wrong in a part, and leads there. False, as the answer of checks.
    bool Refuse(int part, const std::string& reason) const;

    HWND fWindow = nullptr;
    bool fHasFocus = false;  // chosen by Begin; else the first control gets it
    const Program fProgram;

private:
    std::optional<DialogTemplate> FindPattern(const char* name, UINT title) const;
    static INT_PTR Follow(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    bool fIsModal = true;
};

// Why the thread's last dialog failed; 0 for the next one.
void SetDialogError(DWORD error);

}  // namespace platform
