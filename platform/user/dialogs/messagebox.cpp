#include <algorithm>
#include <iostream>
#include <iterator>
#include <mutex>
#include <string>
#include <strings.h>
#include <unistd.h>
#include <utility>

#include "dialogs.h"
#include "kernel/error.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "modal.h"
#include "res/texts.h"
#include "user/painting/look.h"
#include "winuser.h"

using namespace platform;
using testing_platform::ModalDialog;

namespace {

struct Button {
    int id;
    UINT text;
};

// By the last digit of the style.
constexpr Button kButtons[][3] = {
    {{IDOK, kOKText}},
    {{IDOK, kOKText}, {IDCANCEL, kCancelText}},
    {{IDABORT, kAbortText}, {IDRETRY, kRetryText}, {IDIGNORE, kIgnoreText}},
    {{IDYES, kYesText}, {IDNO, kNoText}, {IDCANCEL, kCancelText}},
    {{IDYES, kYesText}, {IDNO, kNoText}},
    {{IDRETRY, kRetryText}, {IDCANCEL, kCancelText}},
};

std::string NameOf(const Button& button) {
    std::string name = SystemText(button.text);
    std::erase(name, '&');
    return name;
}

// The button whose name begins with what was typed; the default one for an empty line or none.
int AskOnTerminal(const Button (&buttons)[3], const Button& byDefault) {
    for (;;) {
        const char* separator = "";
        for (const Button& button : buttons)
            if (button.id)
                std::cerr << std::exchange(separator, " / ") << Utf8FromAnsi(NameOf(button));
        std::cerr << " [" << Utf8FromAnsi(NameOf(byDefault)) << "]: ";
        std::string line;
        if (!std::getline(std::cin, line) || line.empty())
            return byDefault.id;
        for (const Button& button : buttons)
            if (button.id &&
                strncasecmp(Utf8FromAnsi(NameOf(button)).c_str(), line.c_str(), line.size()) == 0)
                return button.id;
    }
}

constexpr int kIconSize = 32;

// The sizes of the parts, in pixels.
constexpr int kMargin = 16, kGap = 8, kButtonWidth = 76, kButtonHeight = 23, kFooter = 12;
constexpr int kAboveButtons = 24, kAboveDetails = 5;
constexpr int kCaptionMarks = 60;  // what a caption needs beside its text

constexpr DWORD kTextId = 0xFFFF, kDetailsId = 0xFFFE;

const char* IconOf(UINT style) {
    switch (style & 0xF0) {
    case MB_ICONHAND: return IDI_HAND;
    case MB_ICONQUESTION: return IDI_QUESTION;
    case MB_ICONEXCLAMATION: return IDI_EXCLAMATION;
    case MB_ICONASTERISK: return IDI_ASTERISK;
    default: return nullptr;
    }
}

SIZE Measure(const std::string& text, HFONT font, int widest) {
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, font);
    RECT area{0, 0, widest, 0};
    DrawText(dc, text.c_str(), -1, &area, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX | DT_EXPANDTABS);
    DeleteDC(dc);
    return {area.right, text.empty() ? 0 : area.bottom};
}

// The first line says it, and what follows explains.
struct Texts {
    explicit Texts(const std::string& text) {
        const size_t end = std::min(text.find('\n'), text.size());
        first = text.substr(0, end);
        details = text.substr(std::min(text.find_first_not_of("\r\n", end), text.size()));
        RECT screen;
        SystemParametersInfo(SPI_GETWORKAREA, 0, &screen, 0);
        const int across = screen.right - screen.left, down = screen.bottom - screen.top;
        // Some get wider: long ones, since the buttons have to be on the screen, and names of
        // files, which can't be broken.
        for (const int widest : {480, across * 5 / 8, across - 100}) {
            firstSize = Measure(first, look::GetFont(), widest);
            detailsSize = Measure(details, look::GetFont(), widest);
            if (GetHeight() <= down * 2 / 3 && GetWidth() <= widest)
                break;
        }
        firstSize.cx = std::min<LONG>(firstSize.cx, across - 100);
        detailsSize.cx = std::min<LONG>(detailsSize.cx, across - 100);
        const int highest = down - 130;
        firstSize.cy = std::min<LONG>(firstSize.cy, highest);
        detailsSize.cy = std::min<LONG>(detailsSize.cy,
                                        std::max<LONG>(0, highest - firstSize.cy - kAboveDetails));
    }

    int GetWidth() const { return std::max(firstSize.cx, detailsSize.cx); }
    int GetHeight() const {
        return firstSize.cy + (details.empty() ? 0 : kAboveDetails + detailsSize.cy);
    }

    std::string first, details;
    SIZE firstSize, detailsSize;
};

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
    case WM_CTLCOLORSTATIC: {
        if (GetDlgCtrlID(reinterpret_cast<HWND>(lParam)) != kDetailsId)
            return FALSE;
        const HDC dc = reinterpret_cast<HDC>(wParam);
        SetTextColor(dc, look::kSecondaryText);
        SetBkColor(dc, GetSysColor(COLOR_BTNFACE));
        return reinterpret_cast<INT_PTR>(GetSysColorBrush(COLOR_BTNFACE));
    }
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
    const Texts texts(box.text);
    const int count = static_cast<int>(
        std::ranges::count_if(buttons, [](const Button& button) { return button.id != 0; }));
    const int textLeft = icon ? kMargin + kIconSize + 13 : kMargin;
    const int row = count * kButtonWidth + (count - 1) * kGap;
    const int caption = Measure(box.caption, look::GetBoldFont(), 480).cx + kCaptionMarks;
    const int width =
        std::max<int>({textLeft + texts.GetWidth() + kMargin, row + 2 * kMargin, caption, 220});
    const int bodyHeight = std::max<int>(texts.GetHeight(), icon ? kIconSize : 0);
    const int buttonTop = kMargin + bodyHeight + kAboveButtons;
    const bool canClose = std::ranges::any_of(
        buttons, [](const Button& button) { return button.id == IDOK || button.id == IDCANCEL; });

    DialogTemplate pattern;
    pattern.title = box.caption;
    pattern.style = WS_POPUP | WS_CAPTION | WS_VISIBLE | DS_MODALFRAME | DS_CENTER |
                    (canClose ? WS_SYSMENU : 0) | (box.style & MB_SYSTEMMODAL ? DS_SYSMODAL : 0);
    pattern.area = {0, 0, static_cast<SHORT>(width),
                    static_cast<SHORT>(buttonTop + kButtonHeight + kFooter)};
    if (icon)
        pattern.controls.push_back(
            MakeControl("STATIC", {.number = static_cast<WORD>(reinterpret_cast<uintptr_t>(icon))},
                        SS_ICON, {kMargin, kMargin, kMargin + kIconSize, kMargin + kIconSize}, 0));
    int top = kMargin + (bodyHeight - texts.GetHeight()) / 2;
    auto addText = [&](const std::string& text, SIZE size, DWORD id) {
        pattern.controls.push_back(MakeControl("STATIC", {.text = text}, SS_NOPREFIX,
                                               {textLeft, top, textLeft + size.cx, top + size.cy},
                                               id));
        top += size.cy + kAboveDetails;
    };
    addText(texts.first, texts.firstSize, kTextId);
    if (!texts.details.empty())
        addText(texts.details, texts.detailsSize, kDetailsId);
    int left = width - kFooter - row;
    for (const Button& button : buttons) {
        if (!button.id)
            continue;
        pattern.controls.push_back(MakeControl(
            "BUTTON", {.text = SystemText(button.text)},
            WS_TABSTOP | (button.id == byDefault ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON),
            {left, buttonTop, left + kButtonWidth, buttonTop + kButtonHeight}, button.id));
        left += kButtonWidth + kGap;
    }
    const bool holdsThread = box.style & MB_TASKMODAL;
    const INT_PTR answer =
        RunDialog({pattern, nullptr, owner, HandleBox, byDefault, SIZE{4, 8}, holdsThread});
    // Where the box ends with the person's session, nobody has agreed to anything.
    if (!answer)
        return buttons[0].id == IDABORT ? IDABORT : buttons[count - 1].id;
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

    const ModalDialog box = {.caption = caption ? caption : SystemText(kErrorText),
                             .text = text ? text : "",
                             .style = style};
    if (std::optional<int> answer = AnswerOfTest(box))
        return *answer ? *answer : byDefault->id;

    if (CanAnswer())
        return ShowBox(owner, box, buttons, byDefault->id);

    static std::mutex& oneAtATime = *new std::mutex;
    std::lock_guard lock(oneAtATime);
    std::cerr << Utf8FromAnsi(box.caption) << "\n\n" << Utf8FromAnsi(box.text) << "\n\n";
    if (isatty(STDIN_FILENO) && isatty(STDERR_FILENO))
        return AskOnTerminal(buttons, *byDefault);
    std::cerr << "There is nobody to answer: " << Utf8FromAnsi(NameOf(*byDefault))
              << " was chosen.\n";
    return byDefault->id;
}
