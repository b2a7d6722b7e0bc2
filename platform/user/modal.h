#pragma once

#include <optional>

#include "testing.h"

namespace platform {

// What a test answers to a message box or modal dialog that is now shown; nothing when persons
// answer. Called without any lock held, since the test may use the dialog.
std::optional<int> AnswerOfTest(const testing_platform::ModalDialog& dialog);

}  // namespace platform
