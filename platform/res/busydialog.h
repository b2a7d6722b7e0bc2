// The parts of the box that tells of a busy program.
#pragma once

constexpr int kBusyText = 101;
