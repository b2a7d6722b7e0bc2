#include "odbc/login.h"

#include "kernel/paths.h"
#include "kernel/text.h"
#include "user/dialogs/dialogs.h"

namespace {

constexpr int kFile = 100;

INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    auto read = [&] {
        std::string text(GetWindowTextLength(GetDlgItem(dialog, kFile)), '\0');
        GetDlgItemText(dialog, kFile, text.data(), static_cast<int>(text.size()) + 1);
        return text;
    };
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        // As people know it, unless there can't be such a file.
        const std::string& file = *reinterpret_cast<const std::string*>(lParam);
        const std::string path = platform::AnsiFromUtf8(platform::HostPath(file));
        SetDlgItemText(dialog, kFile, (path.empty() ? file : path).c_str());
        EnableWindow(GetDlgItem(dialog, IDOK), !read().empty());
        return TRUE;
    }
    if (message != WM_COMMAND)
        return FALSE;
    switch (LOWORD(wParam)) {
    case kFile: EnableWindow(GetDlgItem(dialog, IDOK), !read().empty()); return TRUE;
    case IDOK:
        *reinterpret_cast<std::string*>(GetWindowLong(dialog, DWL_USER)) = read();
        [[fallthrough]];
    case IDCANCEL: EndDialog(dialog, LOWORD(wParam)); return TRUE;
    default: return FALSE;
    }
}

}  // namespace

bool platform::odbc::AskForFile(HWND owner, const std::string& reason, std::string& file) {
    auto make = [](const char* type, const char* title, DWORD style, TemplateArea area, DWORD id) {
        ControlTemplate control;
        control.type.text = type;
        control.title.text = title;
        control.style = WS_CHILD | WS_VISIBLE | style;
        control.area = area;
        control.id = id;
        return control;
    };
    DialogTemplate pattern;
    pattern.title = "Open Database";
    pattern.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_VISIBLE | DS_MODALFRAME | DS_CENTER;
    pattern.area = {0, 0, 240, 90};
    pattern.controls = {
        make("STATIC", reason.c_str(), SS_NOPREFIX, {10, 8, 220, 24}, 0xFFFF),
        make("STATIC", "&File:", 0, {10, 38, 30, 8}, 0xFFFF),
        make("EDIT", "", WS_TABSTOP | WS_BORDER | ES_AUTOHSCROLL, {40, 35, 190, 14}, kFile),
        make("BUTTON", "OK", WS_TABSTOP | BS_DEFPUSHBUTTON, {126, 68, 50, 14}, IDOK),
        make("BUTTON", "Cancel", WS_TABSTOP, {180, 68, 50, 14}, IDCANCEL)};
    return RunDialog({pattern, nullptr, owner, Handle, reinterpret_cast<LPARAM>(&file), {}}) ==
           IDOK;
}
