// What DefWindowProc does. It asks the sources of each topic in turn; the first that answers a
// message has handled it.
#pragma once

#include <optional>

#include "window.h"

namespace platform {

using Answer = std::optional<LRESULT>;

Answer AnswerForGeometry(Window& window, UINT message, WPARAM wParam, LPARAM lParam);
Answer AnswerForFrame(Window& window, UINT message, WPARAM wParam, LPARAM lParam);
Answer AnswerForPainting(Window& window, UINT message, WPARAM wParam, LPARAM lParam);
Answer AnswerForInput(Window& window, UINT message, WPARAM wParam, LPARAM lParam);
Answer AnswerForMenus(Window& window, UINT message, WPARAM wParam, LPARAM lParam);
Answer AnswerForScrolling(Window& window, UINT message, WPARAM wParam, LPARAM lParam);

}  // namespace platform
