// What the common dialogs share. The program's hook sees each message before they do, and its
// template may take the place of theirs.
#pragma once

#include <optional>
#include <string>

#include "commdlg.h"
#include "user/dialogs/systemdialog.h"

namespace platform {

class CommonDialog : public SystemDialog {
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
    // The same for one that stays open.
    HWND Open(const char* name, UINT title);

    // Tells the person what is wrong in a part, and leads there. False, as the answer of checks.
    bool Refuse(int part, const std::string& reason) const;

    const Program fProgram;

private:
    std::optional<DialogTemplate> FindTemplate(const char* name, UINT title) const;
    bool IsTaken(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// Why the thread's last dialog failed; 0 for the next one.
void SetDialogError(DWORD error);

}  // namespace platform
