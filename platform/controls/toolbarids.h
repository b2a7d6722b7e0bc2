// The numbers of what the dialog has that changes toolbars.
#pragma once

constexpr int kAvailable = 100;
constexpr int kChosen = 101;
constexpr int kAdd = 102;
constexpr int kRemove = 103;
constexpr int kMoveUp = 104;
constexpr int kMoveDown = 105;
constexpr int kReset = 106;
