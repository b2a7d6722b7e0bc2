// The dialog that shows an error of a database, and the errors that the person wants to see no
// more.
#include <mutex>
#include <utility>

#include "resourceids.h"
#include "sqlext.h"
#include "vapplication.h"
#include "vodbcdriver.h"
#include "winuser.h"

namespace {

struct ShownError {
    const char* caption;  // null for the usual one
    VString text;
    bool isIgnored = false;
};

struct IgnoredErrors {
    bool Has(const VDataError& error) {
        std::lock_guard lock(mutex);
        for (const VDataError& ignored : std::as_const(list))
            if (ignored == error)
                return true;
        return false;
    }
    void Add(const VDataError& error) {
        std::lock_guard lock(mutex);
        const int count = list.GetCount();
        list.SetCount(count + 1);
        list[count] = error;
    }

    std::mutex mutex;
    VArray<VDataError> list;
};

INT_PTR HandleDialog(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        const auto& error = *reinterpret_cast<const ShownError*>(lParam);
        ::SetWindowLong(dialog, DWL_USER, lParam);
        if (error.caption)
            ::SetWindowText(dialog, error.caption);
        ::SetDlgItemText(dialog, kErrorText, error.text.GetAnsiText());
        ::SetFocus(::GetDlgItem(dialog, IDOK));
        return false;
    }
    if (message != WM_COMMAND || wParam != IDOK)
        return false;
    auto& error = *reinterpret_cast<ShownError*>(::GetWindowLong(dialog, DWL_USER));
    error.isIgnored = ::IsDlgButtonChecked(dialog, kIgnoreError);
    ::EndDialog(dialog, IDOK);
    return true;
}

// Whether there is a desktop where somebody will end the dialog.
bool IsAnybodyThere() {
    USEROBJECTFLAGS flags = {};
    ::GetUserObjectInformation(::GetProcessWindowStation(), UOI_FLAGS, &flags, sizeof flags,
                               nullptr);
    return flags.dwFlags & WSF_VISIBLE;
}

}  // namespace

bool VODBCDriver::DisplayErrors(const VArray<VDataError>& errors) {
    static IgnoredErrors& ignored = *new IgnoredErrors;
    int index = 0;
    while (index < errors.GetCount() && errors[index].GetErrorCode() == SQL_SUCCESS)
        index++;
    if (index == errors.GetCount() || ignored.Has(errors[index]))
        return false;

    const VDataError& error = errors[index];
    const auto code = static_cast<short>(error.GetErrorCode());
    const bool isWarning = code == SQL_SUCCESS_WITH_INFO || code == SQL_NO_DATA_FOUND;
    ShownError shown{isWarning ? "ODBC Warning" : nullptr, ""};
    if (code == VDataError::kMessageOnly)
        shown.text = error.GetErrorMessage();
    else
        shown.text.Sprintf("%s returned %s\r\n\r\n State %s Native Code %ld\r\n%s",
                           GetAPIName(static_cast<int>(error.GetFunctionCode())).GetAnsiText(),
                           GetRetcodeName(code).GetAnsiText(), error.GetSQLState().GetAnsiText(),
                           error.GetNativeCode(), error.GetErrorMessage().GetAnsiText());
    if (!IsAnybodyThere()) {
        ::MessageBox(nullptr, shown.text.GetAnsiText(),
                     shown.caption ? shown.caption : "ODBC Error", MB_OK);
        return true;
    }
    const INT_PTR answer =
        ::DialogBoxParam(VApplication::GetLibraryModule().GetHandle(), "VODBCERROR", nullptr,
                         HandleDialog, reinterpret_cast<LPARAM>(&shown));
    if (shown.isIgnored)
        ignored.Add(error);
    return answer == IDOK;
}
