// The numbers of the commands in the menu.
#pragma once

constexpr int kSave = 100;
constexpr int kExit = 101;
constexpr int kCut = 110;
constexpr int kCopy = 111;
constexpr int kPaste = 112;
constexpr int kDelete = 113;
constexpr int kInsertNote = 120;
constexpr int kInsertCalendar = 121;
constexpr int kInsertFile = 122;
constexpr int kInsertOther = 123;
constexpr int kConvert = 130;
constexpr int kArrange = 131;
constexpr int kNext = 132;
