#pragma once

#include "vapplication.h"

// The system as it was when the library started, for the choice between functions that not every
// system has.
extern VOSVersionInfo recordedSystem;
