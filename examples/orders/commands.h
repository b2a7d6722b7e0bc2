// The numbers of the menu's commands and the dialog's fields.
#pragma once

constexpr int kNewOrder = 100;
constexpr int kEditOrder = 101;
constexpr int kDeleteOrder = 102;
constexpr int kPrint = 103;
constexpr int kExit = 104;
constexpr int kAbout = 105;

// In the order of the dialog.
constexpr int kCustomer = 200;
constexpr int kDay = 201;
constexpr int kAmount = 202;
