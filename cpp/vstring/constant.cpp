#include "vstring.h"

VConstantString& VConstantString::operator=(const VConstantString& other) {
    if (other.fReference)
        VString::operator=(other);
    else if (this != &other)
        SetAnsiText(other.fText, false);
    return *this;
}
