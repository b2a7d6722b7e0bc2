// The resources of the tariff.
#pragma once

constexpr int kUnit = 1;
constexpr int kPrices = 2;
