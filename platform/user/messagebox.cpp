#include <algorithm>
#include <iostream>
#include <iterator>
#include <mutex>
#include <string>
#include <strings.h>
#include <unistd.h>
#include <utility>

#include "kernel/error.h"
#include "kernel/text.h"
#include "user/dialogs.h"
#include "user/look.h"
#include "user/modal.h"
#include "winuser.h"

using namespace platform;
using testing_platform::ModalDialog;

namespace {

struct Button {
    int id;
    const char* name;
};

// By the last digit of the style.
constexpr Button kButtons[][3] = {
    {{IDOK, "OK"}},
    {{IDOK, "OK"}, {IDCANCEL, "Cancel"}},
    {{IDABORT, "Abort"}, {IDRETRY, "Retry"}, {IDIGNORE, "Ignore"}},
    {{IDYES, "Yes"}, {IDNO, "No"}, {IDCANCEL, "Cancel"}},
    {{IDYES, "Yes"}, {IDNO, "No"}},
    {{IDRETRY, "Retry"}, {IDCANCEL, "Cancel"}},
};

// The button whose name begins with what was typed; the default one for an empty line or none.
int AskOnTerminal(const Button (&buttons)[3], const Button& byDefault) {
    for (;;) {
        const char* separator = "";
        for (const Button& button : buttons)
            if (button.id)
                std::cerr << std::exchange(separator, " / ") << button.name;
        std::cerr << " [" << byDefault.name << "]: ";
        std::string line;
        if (!std::getline(std::cin, line) || line.empty())
            return byDefault.id;
        for (const Button& button : buttons)
            if (button.id && strncasecmp(button.name, line.c_str(), line.size()) == 0)
                return button.id;
    }
}

constexpr int kIconSize = 32;

// The sizes of the parts, in pixels.
constexpr int kMargin = 16, kGap = 8, kButtonWidth = 76, kButtonHeight = 23, kFooter = 12;
constexpr int kWidestText = 480;

const char* IconOf(UINT style) {
    switch (style & 0xF0) {
    case MB_ICONHAND: return IDI_HAND;
    case MB_ICONQUESTION: return IDI_QUESTION;
    case MB_ICONEXCLAMATION: return IDI_EXCLAMATION;
    case MB_ICONASTERISK: return IDI_ASTERISK;
    default: return nullptr;
    }
}

SIZE MeasureText(const char* text) {
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, look::GetFont());
    RECT area{0, 0, kWidestText, 0};
    DrawText(dc, text, -1, &area, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX | DT_EXPANDTABS);
    DeleteDC(dc);
    return {area.right, area.bottom};
}

ControlTemplate MakeControl(const char* type, TemplateName title, DWORD style, const RECT& place,
                            DWORD id) {
    ControlTemplate control;
    control.type.text = type;
    control.title = std::move(title);
    control.style = style | WS_CHILD | WS_VISIBLE;
    control.area = {static_cast<SHORT>(place.left), static_cast<SHORT>(place.top),
                    static_cast<SHORT>(place.right - place.left),
                    static_cast<SHORT>(place.bottom - place.top)};
    control.id = id;
    return control;
}

INT_PTR HandleBox(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_INITDIALOG: SetFocus(GetDlgItem(dialog, static_cast<int>(lParam))); return FALSE;
    case WM_COMMAND:
        // Escape works where a button says the same: Cancel, or the only one.
        if (LOWORD(wParam) == IDCANCEL && !GetDlgItem(dialog, IDCANCEL) &&
            !GetDlgItem(dialog, IDOK))
            return TRUE;
        EndDialog(dialog, LOWORD(wParam) == IDCANCEL && !GetDlgItem(dialog, IDCANCEL)
                              ? IDOK
                              : LOWORD(wParam));
        return TRUE;
    default: return FALSE;
    }
}

int ShowBox(HWND owner, const ModalDialog& box, const Button (&buttons)[3], int byDefault) {
    const char* icon = IconOf(box.style);
    const SIZE text = MeasureText(box.text.c_str());
    const int count = static_cast<int>(
        std::ranges::count_if(buttons, [](const Button& button) { return button.id != 0; }));
    const int textLeft = icon ? kMargin + kIconSize + 13 : kMargin;
    const int row = count * kButtonWidth + (count - 1) * kGap;
    const int width = std::max<int>({textLeft + text.cx + kMargin, row + 2 * kMargin, 220});
    const int bodyHeight = std::max<int>(text.cy, icon ? kIconSize : 0);
    const int buttonTop = kMargin + bodyHeight + 24;

    DialogTemplate pattern;
    pattern.title = box.caption;
    pattern.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_VISIBLE | DS_MODALFRAME | DS_CENTER |
                    (box.style & MB_SYSTEMMODAL ? DS_SYSMODAL : 0);
    pattern.area = {0, 0, static_cast<SHORT>(width),
                    static_cast<SHORT>(buttonTop + kButtonHeight + kFooter)};
    if (icon)
        pattern.controls.push_back(
            MakeControl("STATIC", {.number = static_cast<WORD>(reinterpret_cast<uintptr_t>(icon))},
                        SS_ICON, {kMargin, kMargin, kMargin + kIconSize, kMargin + kIconSize}, 0));
    const int textTop = kMargin + std::max<int>(0, (bodyHeight - text.cy) / 2);
    pattern.controls.push_back(MakeControl("STATIC", {.text = box.text}, SS_NOPREFIX,
                                           {textLeft, textTop, textLeft + static_cast<int>(text.cx),
                                            textTop + static_cast<int>(text.cy)},
                                           0));
    int left = width - kFooter - row;
    for (const Button& button : buttons) {
        if (!button.id)
            continue;
        const std::string name =
            (button.id == IDOK || button.id == IDCANCEL ? "" : "&") + std::string(button.name);
        pattern.controls.push_back(MakeControl(
            "BUTTON", {.text = name},
            WS_TABSTOP | (button.id == byDefault ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON),
            {left, buttonTop, left + kButtonWidth, buttonTop + kButtonHeight}, button.id));
        left += kButtonWidth + kGap;
    }
    const bool holdsThread = box.style & MB_TASKMODAL;
    const INT_PTR answer =
        RunDialog({pattern, nullptr, owner, HandleBox, byDefault, SIZE{4, 8}, holdsThread});
    return std::max(0, static_cast<int>(answer));
}

}  // namespace

int MessageBox(HWND owner, const char* text, const char* caption, UINT style) {
    const UINT type = style & 0xF;
    if (type >= std::size(kButtons))
        return Fail(ERROR_INVALID_PARAMETER);
    const auto& buttons = kButtons[type];
    const Button* byDefault = &buttons[std::min<UINT>(style >> 8 & 0xF, 2)];
    if (!byDefault->id)
        byDefault = &buttons[0];

    const ModalDialog box = {
        .caption = caption ? caption : "Error", .text = text ? text : "", .style = style};
    if (std::optional<int> answer = AnswerOfTest(box))
        return *answer ? *answer : byDefault->id;

    if (CanAnswer())
        return ShowBox(owner, box, buttons, byDefault->id);

    static std::mutex& oneAtATime = *new std::mutex;
    std::lock_guard lock(oneAtATime);
    std::cerr << Utf8FromAnsi(box.caption) << "\n\n" << Utf8FromAnsi(box.text) << "\n\n";
    if (isatty(STDIN_FILENO) && isatty(STDERR_FILENO))
        return AskOnTerminal(buttons, *byDefault);
    std::cerr << "There is nobody to answer: " << byDefault->name << " was chosen.\n";
    return byDefault->id;
}

BOOL MessageBeep(UINT) {
    return TRUE;
}
