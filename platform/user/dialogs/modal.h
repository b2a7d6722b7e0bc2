#pragma once

#include <optional>

#include "testing.h"

namespace platform {

// What a test answers to a message box or modal dialog that is now shown; nothing when persons
// answer. Called without any lock held, since the test may use the dialog.
std::optional<int> AnswerOfTest(const testing_platform::ModalDialog& dialog);

// Whether somebody will press the buttons of a dialog: a person at the screen, or a test or tour
// that has given input in a person's place.
bool CanAnswer();

// The same for dialogs that wait: a test may also have a function for them.
bool CanAnswerDialogs();

void NoteInputOfTest();

}  // namespace platform
