// The numbers of the controls in tasks.rc: those of the first one in each dialog. The others follow
// in the order in which they lie there.
#pragma once

constexpr int kOrderOptions = 300;
constexpr int kTextOptions = 320;
constexpr int kPaymentControls = 340;
constexpr int kAddressControls = 360;
constexpr int kLastControls = 380;
constexpr int kProgressControls = 400;
