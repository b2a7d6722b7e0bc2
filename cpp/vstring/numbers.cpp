#include "vstring/numbers.h"

#include "vstring.h"

long VString::GetLong(bool* ok) const {
    return ReadNumber(GetAnsiText(), ReadLong, ok);
}

unsigned long VString::GetULong(bool* ok) const {
    return ReadNumber(GetAnsiText(), ReadULong, ok);
}

double VString::GetDouble(bool* ok) const {
    return ReadNumber(GetAnsiText(), ReadDouble, ok);
}

int VString::ConvertToInteger() const {
    return static_cast<int>(GetLong());
}

long VString::ConvertToLong() const {
    return GetLong();
}
