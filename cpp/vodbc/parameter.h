#pragma once

#include "vquery.h"

// A "?" of a query's statement. Its value is one of its own, or in the program's memory.
struct VQueryParameter {
    short number;
    short place;  // in the text that runs, where a search has put its own ones between the others
    VQueryParameterType type = VQueryParameterType::Input;
    int valueType = VDataType::Default;
    int sqlType = 0;  // 0 for the one that suits the value
    uint32_t columnSize = 0;
    short decimalDigits = 0;
    void* data = nullptr;  // the program's
    int32_t size = 0;
    int32_t* length = nullptr;
    int32_t ownLength = 0;
    VDataValue value;
};
