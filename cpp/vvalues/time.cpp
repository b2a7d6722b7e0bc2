#include "ole2.h"
#include "vvalues.h"

VTime::VTime(double date) : VTime() {
    ::VariantTimeToSystemTime(date, this);
}

VTime::operator double() const {
    double date = 0;
    ::SystemTimeToVariantTime(this, &date);
    return date;
}
