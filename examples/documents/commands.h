// The numbers of the menu's commands.
#pragma once

constexpr int kNewDocument = 100;
constexpr int kExit = 101;
constexpr int kCascade = 102;
constexpr int kTileAcross = 103;
constexpr int kTileDown = 104;
constexpr int kArrange = 105;
