// The numbers of the menu's commands, and those of the first control in each dialog. The others
// follow in the order in which they lie there.
#pragma once

constexpr int kNewOrder = 100;
constexpr int kCopyOrder = 101;
constexpr int kSaveOrder = 102;
constexpr int kUndoOrder = 103;
constexpr int kDeleteOrder = 104;
constexpr int kFindOrders = 105;
constexpr int kShowAll = 106;
constexpr int kRefresh = 107;
constexpr int kPrint = 108;
constexpr int kExit = 109;
constexpr int kAbout = 110;

constexpr int kOrderFields = 200;
constexpr int kOrderLines = 220;
constexpr int kSearchFields = 240;
