// Forms call these around their change to another window, as when they are docked. Objects that are
// active in the former one would stay with it.
#pragma once

#include "vforward.h"

void LeaveFormWindow(const VForm& form);
void EnterFormWindow(const VForm& form);
