// What the program shows of itself where there is no display.
#pragma once

#include "tour.h"

std::vector<Tour::Step> GetOrderTour();
