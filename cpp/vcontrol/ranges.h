// How controls that stand at a position of a range exchange it with variables of the application:
// one for the position alone, and a record of both. Either may be null.
#pragma once

#include "vcontrol.h"

template <class Record, class Number, class SetRange, class SetPosition>
bool ReadVariables(const Record* record, const Number* position, SetRange setRange,
                   SetPosition setPosition) {
    if (record && !(setRange(record->range) && setPosition(record->position)))
        return false;
    return !position || setPosition(*position);
}

template <class Record, class Number>
bool WriteVariables(VControl& control, Record* record, Number* position, const VRange& range,
                    Number value) {
    auto write = [&](auto& variable, auto current) {
        if (variable != current)
            control.SetFDXModified(true);
        variable = current;
    };
    if (position)
        write(*position, value);
    if (record) {
        write(record->range.min, range.min);
        write(record->range.max, range.max);
        write(record->position, value);
    }
    return true;
}
