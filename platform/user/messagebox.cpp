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
#include "user/modal.h"
#include "winuser.h"

using namespace platform;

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

}  // namespace

int MessageBox(HWND, const char* text, const char* caption, UINT style) {
    const UINT type = style & 0xF;
    if (type >= std::size(kButtons))
        return Fail(ERROR_INVALID_PARAMETER);
    const auto& buttons = kButtons[type];
    const Button* byDefault = &buttons[std::min<UINT>(style >> 8 & 0xF, 2)];
    if (!byDefault->id)
        byDefault = &buttons[0];

    testing_platform::ModalDialog box = {
        .caption = caption ? caption : "Error", .text = text ? text : "", .style = style};
    if (std::optional<int> answer = AnswerOfTest(box))
        return *answer ? *answer : byDefault->id;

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
