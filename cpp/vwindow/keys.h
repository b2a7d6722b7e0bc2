#pragma once

#include "vwindowevent.h"

// What the flags of a key's message tell, and which other keys and buttons are held.
template <class Record>
void FillKeyPressEventData(const VMessage& message, Record& data);

extern template void FillKeyPressEventData(const VMessage&, VKeyPressEventData&);
extern template void FillKeyPressEventData(const VMessage&, VCharacterPressEventData&);
