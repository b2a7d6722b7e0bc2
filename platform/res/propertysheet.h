// The parts of property sheets and wizards.
#pragma once

constexpr int kSheetTabs = 0x3020;
constexpr int kApplyNow = 0x3021;
constexpr int kWizardBack = 0x3023;
constexpr int kWizardNext = 0x3024;
constexpr int kWizardFinish = 0x3025;
constexpr int kWizardLine = 0x3026;
