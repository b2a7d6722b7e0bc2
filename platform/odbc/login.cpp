#include "odbc/login.h"

#include "kernel/paths.h"
#include "kernel/text.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "user/dialogs/systemdialog.h"

namespace platform::odbc {
namespace {

class FileDialog final : public SystemDialog {
public:
    FileDialog(const std::string& reason, std::string& file) : fReason(reason), fFile(file) {}

private:
    void Begin() override {
        SetWindowText(GetPart(kLoginReason), fReason.c_str());
        // As people know it, unless there can't be such a file.
        const std::string path = AnsiFromUtf8(HostPath(fFile));
        SetWindowText(GetPart(kDatabaseFile), (path.empty() ? fFile : path).c_str());
        EnableOK();
    }

    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM) override {
        if (message != WM_COMMAND)
            return FALSE;
        switch (LOWORD(wParam)) {
        case kDatabaseFile: EnableOK(); return TRUE;
        case IDOK:
            fFile = GetTextOf(kDatabaseFile);
            End(IDOK);
            return TRUE;
        default: return FALSE;
        }
    }

    void EnableOK() const {
        EnableWindow(GetPart(IDOK), GetWindowTextLength(GetPart(kDatabaseFile)) > 0);
    }

    const std::string& fReason;
    std::string& fFile;
};

class ServerDialog final : public SystemDialog {
public:
    ServerDialog(const std::string& reason, ConnectText& items) : fReason(reason), fItems(items) {}

private:
    void Begin() override {
        SetWindowText(GetPart(kLoginReason), fReason.c_str());
        const std::string& user = fItems.Get("UID");
        SetWindowText(GetPart(kUserName), user.c_str());
        SetFocus(GetPart(user.empty() ? kUserName : kPassword));
        fHasFocus = true;
    }

    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM) override {
        if (message != WM_COMMAND || LOWORD(wParam) != IDOK)
            return FALSE;
        fItems.Set("UID", GetTextOf(kUserName));
        fItems.Set("PWD", GetTextOf(kPassword));
        End(IDOK);
        return TRUE;
    }

    const std::string& fReason;
    ConnectText& fItems;
};

}  // namespace

bool AskForFile(HWND owner, const std::string& reason, std::string& file) {
    return FileDialog(reason, file)
               .Run({LoadSystemTemplate("OpenDatabase", kOpenDatabaseText), nullptr, owner}) ==
           IDOK;
}

bool AskForLogin(HWND owner, const std::string& reason, ConnectText& items) {
    return ServerDialog(reason, items)
               .Run({LoadSystemTemplate("LogIn", kOpenDatabaseText), nullptr, owner}) == IDOK;
}

}  // namespace platform::odbc
