// The parts of the dialog in which people arrange a toolbar.
#pragma once

constexpr int kAvailableButtons = 101;
constexpr int kCurrentButtons = 102;
constexpr int kAddButton = 103;
constexpr int kRemoveButton = 104;
constexpr int kMoveButtonUp = 105;
constexpr int kMoveButtonDown = 106;
constexpr int kResetToolbar = 107;
