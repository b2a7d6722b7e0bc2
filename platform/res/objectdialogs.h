// The parts of the dialogs about objects.
#pragma once

constexpr int kShowAsIcon = 521;
constexpr int kObjectIcon = 522;
constexpr int kObjectTypes = 523;

constexpr int kCreateNew = 531;
constexpr int kCreateFromFile = 532;
constexpr int kObjectTypesTitle = 533;
constexpr int kObjectFileTitle = 534;
constexpr int kObjectFile = 535;
constexpr int kBrowseFiles = 536;
constexpr int kLinkToFile = 537;

constexpr int kPasteSource = 541;
constexpr int kPaste = 542;
constexpr int kPasteLink = 543;
constexpr int kPasteForms = 544;
constexpr int kPasteResult = 545;

constexpr int kConvertTo = 551;
constexpr int kOpenAs = 552;
constexpr int kPresentType = 553;

constexpr int kLinkList = 561;
constexpr int kUpdateAlways = 562;
constexpr int kUpdateOnCall = 563;
constexpr int kUpdateNow = 564;
constexpr int kOpenSource = 565;
constexpr int kChangeSource = 566;
constexpr int kBreakLink = 567;
constexpr int kUpdateProgress = 568;
