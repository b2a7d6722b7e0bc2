#include "odbc/login.h"

#include "kernel/paths.h"
#include "kernel/text.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "user/dialogs/dialogs.h"

namespace {

struct Login {
    const std::string& reason;
    std::string& file;
};

INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    auto read = [&] {
        std::string text(GetWindowTextLength(GetDlgItem(dialog, kDatabaseFile)), '\0');
        GetDlgItemText(dialog, kDatabaseFile, text.data(), static_cast<int>(text.size()) + 1);
        return text;
    };
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        const auto& [reason, file] = *reinterpret_cast<const Login*>(lParam);
        SetDlgItemText(dialog, kLoginReason, reason.c_str());
        // As people know it, unless there can't be such a file.
        const std::string path = platform::AnsiFromUtf8(platform::HostPath(file));
        SetDlgItemText(dialog, kDatabaseFile, (path.empty() ? file : path).c_str());
        EnableWindow(GetDlgItem(dialog, IDOK), !read().empty());
        return TRUE;
    }
    if (message != WM_COMMAND)
        return FALSE;
    switch (LOWORD(wParam)) {
    case kDatabaseFile: EnableWindow(GetDlgItem(dialog, IDOK), !read().empty()); return TRUE;
    case IDOK:
        reinterpret_cast<Login*>(GetWindowLong(dialog, DWL_USER))->file = read();
        [[fallthrough]];
    case IDCANCEL: EndDialog(dialog, LOWORD(wParam)); return TRUE;
    default: return FALSE;
    }
}

}  // namespace

bool platform::odbc::AskForFile(HWND owner, const std::string& reason, std::string& file) {
    Login login{reason, file};
    return RunDialog({LoadSystemPattern("OpenDatabase", kOpenDatabaseText), nullptr, owner, Handle,
                      reinterpret_cast<LPARAM>(&login)}) == IDOK;
}
