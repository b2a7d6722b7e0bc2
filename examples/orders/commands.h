// The numbers of the commands in menu and toolbars, and those of the first control in each dialog.
// The others follow in the order in which they lie there. What a command does is told by the string
// with its number.
#pragma once

// The frame does these itself.
constexpr int kOpenOrders = 100;
constexpr int kOpenCustomers = 101;
constexpr int kCloseDocument = 102;
constexpr int kPrint = 103;
constexpr int kExit = 104;
constexpr int kCascade = 105;
constexpr int kTileAcross = 106;
constexpr int kTileDown = 107;
constexpr int kArrange = 108;
constexpr int kAbout = 109;
constexpr int kExport = 110;
constexpr int kPageSetup = 111;
constexpr int kOptions = 112;
constexpr int kNewCustomer = 113;

// The active document does these.
constexpr int kNew = 150;
constexpr int kCopy = 151;
constexpr int kSave = 152;
constexpr int kUndo = 153;
constexpr int kDelete = 154;
constexpr int kFind = 155;
constexpr int kShowAll = 156;
constexpr int kShowOrders = 157;
constexpr int kRefresh = 158;
constexpr int kFirst = 159;
constexpr int kPrevious = 160;
constexpr int kNext = 161;
constexpr int kLast = 162;
constexpr int kFindInNotes = 163;

constexpr int kOrderFields = 200;
constexpr int kOrderLines = 220;
constexpr int kSearchFields = 240;
constexpr int kCustomerFields = 260;
