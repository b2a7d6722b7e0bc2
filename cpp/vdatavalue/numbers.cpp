/*
 * Stores one number of a fixed width and converts it to and from the other number types and text.
 * The getters and setters made by the macro go through Get and Set, and these rest on Convert,
 * which does the cast and tells whether the number fitted. They work on *fData, which is the
 * object's own number until SetData points it at the caller's memory. A number that doesn't fit is
 * still stored or handed out, with NotConverted reported beside it.
 */
#include "vdatavalue/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "vdatavalue/numbertext.h"

namespace {

// NaN fails both comparisons and so is in no range. The bounds are exact as doubles for whole
// types of up to 32 bits, the widest used here.
template <class To>
bool IsWithin(double number) {
    return number >= std::numeric_limits<To>::min() && number <= std::numeric_limits<To>::max();
}

// Converts a number, and answers whether it fits.
template <class To, class From>
bool Convert(From from, To& to) {
    // Lost digits are no misfit for a floating target: 0.1 as a float is rounded, and the answer
    // is true.
    if constexpr (std::is_floating_point_v<To>) {
        to = static_cast<To>(from);
        return true;
    } else if constexpr (std::is_floating_point_v<From>) {
        const double whole = std::trunc(from);
        // For unsigned targets the sign counts too: -0.5 is cut to -0, which is in range, yet it
        // doesn't fit. 3.7 becomes 3 and fits.
        const bool fits = IsWithin<To>(whole) && (std::is_signed_v<To> || !std::signbit(from));
        // Casting a floating number from outside the target's range is undefined, so 0 is taken
        // instead.
        to = IsWithin<To>(whole) ? static_cast<To>(whole) : 0;
        return fits;
    } else {
        // Keeps the low bits: 70000 as int16_t is 70000 - 65536 = 4464, and the answer is false.
        to = static_cast<To>(from);
        return std::in_range<To>(from);
    }
}

}  // namespace

// Converts to Exact before widening to Result, as long has 64 bits while SLONG means 32. A ULONG
// of 4294967295 read as SLONG gives -1 and NotConverted.
template <int Type, class Number>
template <class Exact, class Result>
bool VDVNumberRef<Type, Number>::Get(Result& result, VDataValue* value) const {
    Exact exact;
    const bool fits = Convert(*fData, exact);
    result = exact;
    return Report(value, fits ? VDataValue::NoError : VDataValue::NotConverted);
}

// With fractions the range test is stricter than the one in Convert: 255.5 put into a uint8_t
// stores 255, but it is above the maximum and so reported.
template <int Type, class Number>
template <class Given>
bool VDVNumberRef<Type, Number>::Set(Given number, VDataValue* value) {
    bool fits = Convert(number, *fData);
    // Whether a fraction fits is decided before it is cut off.
    if constexpr (std::is_floating_point_v<Given> && std::is_integral_v<Number>)
        fits = IsWithin<Number>(number);
    Report(value, fits ? VDataValue::NoError : VDataValue::NotConverted);
    // False only for a float or double that an SLONG can't hold; other misfits show in the
    // reported error alone.
    return fits || !(std::is_floating_point_v<Given> && Type == VDataType::SLONG);
}

// Null data goes back to the object's own number. With copy the present number moves along;
// without it the number already at the target counts from now on. Bound memory stays the caller's,
// must be aligned for Number and must outlive the binding.
template <int Type, class Number>
bool VDVNumberRef<Type, Number>::SetData(void* data, bool copy) {
    auto* target = data ? static_cast<Number*>(data) : &fOwn;
    if (copy)
        *target = *fData;
    fData = target;
    return true;
}

// Zeroes bound memory too, and keeps the binding.
template <int Type, class Number>
bool VDVNumberRef<Type, Number>::Clear() {
    *fData = 0;
    return true;
}

template <int Type, class Number>
VDataValueReference* VDVNumberRef<Type, Number>::Clone(const VDataValueReference* source,
                                                       VDataValue* value) const {
    return CloneAs<VDVNumberRef>(*this, source, value);
}

// Asks the other object for this object's type through a virtual getter, so the other class does
// the conversion. What the getter leaves is stored even when it fails: a ULONG of 70000 copied
// into an SSHORT stores 4464 and answers false.
template <int Type, class Number>
bool VDVNumberRef<Type, Number>::CopyInto(const VDataValueReference& other) {
    if (&other == this)
        return false;
    auto take = [&]<class Result>(bool (VDataValueReference::*get)(Result&, VDataValue*) const) {
        Result result{};
        const bool isRead = (other.*get)(result, nullptr);
        *fData = static_cast<Number>(result);
        return isRead;
    };
    switch (Type) {
    case VDataType::SSHORT: return take(&VDataValueReference::GetSSHORT);
    case VDataType::USHORT: return take(&VDataValueReference::GetUSHORT);
    case VDataType::SLONG: return take(&VDataValueReference::GetSLONG);
    case VDataType::ULONG: return take(&VDataValueReference::GetULONG);
    case VDataType::STINYINT: return take(&VDataValueReference::GetSTINYINT);
    case VDataType::FLOAT: return take(&VDataValueReference::GetFLOAT);
    case VDataType::DOUBLE: return take(&VDataValueReference::GetDOUBLE);
    // UTINYINT and BIT, which share uint8_t.
    default: return take(&VDataValueReference::GetUTINYINT);
    }
}

template <int Type, class Number>
bool VDVNumberRef<Type, Number>::GetCHAR(VString& result, VDataValue* value) const {
    VDVWriteNumber(result, *fData);
    return Report(value, VDataValue::NoError);
}

// Whole numbers are read with 64 bits, brought into the 32-bit range and then cut to Number.
// "5000000000" put into an SLONG stores 2147483647 and "70000" put into an SSHORT stores 4464,
// both with NotConverted.
template <int Type, class Number>
bool VDVNumberRef<Type, Number>::SetCHAR(const VString& text, VDataValue* value) {
    bool isRead;
    if constexpr (std::is_floating_point_v<Number>) {
        double number;
        isRead = VDVReadTypedNumber(text.GetAnsiText(), number);
        *fData = static_cast<Number>(number);
        return Report(value, isRead ? VDataValue::NoError : VDataValue::NotConverted);
    } else {
        // Unsigned texts wrap below 0, as they do in the C library.
        constexpr long kMost = Type == VDataType::ULONG ? UINT32_MAX : INT32_MAX;
        long read;
        isRead = VDVReadTypedNumber(text.GetAnsiText(), read);
        const long number = std::clamp<long>(read, INT32_MIN, kMost);
        // For ULONG a negative number is no misfit: "-1" stores 4294967295 without an error.
        const bool fits = Convert(number, *fData) || Type == VDataType::ULONG;
        Report(value,
               isRead && fits && number == read ? VDataValue::NoError : VDataValue::NotConverted);
        // Unlike the floating branch, this answers true even for a text that can't be read; only
        // the error tells.
        return true;
    }
}

// Exact is the width that the name means, and serves getting only. A setter passes its long uncut,
// so a DOUBLE takes 5000000000 from SetSLONG in full.
#define VDATA_NUMBER_ACCESS(Name, Value, Exact)                                                    \
    template <int Type, class Number>                                                              \
    bool VDVNumberRef<Type, Number>::Get##Name(Value& result, VDataValue* value) const {           \
        return Get<Exact>(result, value);                                                          \
    }                                                                                              \
    template <int Type, class Number>                                                              \
    bool VDVNumberRef<Type, Number>::Set##Name(Value number, VDataValue* value) {                  \
        return Set(number, value);                                                                 \
    }

VDATA_NUMBER_ACCESS(SSHORT, short, int16_t)
VDATA_NUMBER_ACCESS(USHORT, unsigned short, uint16_t)
VDATA_NUMBER_ACCESS(SLONG, long, int32_t)
VDATA_NUMBER_ACCESS(ULONG, unsigned long, uint32_t)
VDATA_NUMBER_ACCESS(FLOAT, float, float)
VDATA_NUMBER_ACCESS(DOUBLE, double, double)
VDATA_NUMBER_ACCESS(STINYINT, signed char, int8_t)
VDATA_NUMBER_ACCESS(UTINYINT, unsigned char, uint8_t)

template class VDVNumberRef<VDataType::SSHORT, int16_t>;
// The member bodies are in this file only, so a new combination needs its own line here or it
// won't link.
template class VDVNumberRef<VDataType::USHORT, uint16_t>;
template class VDVNumberRef<VDataType::SLONG, int32_t>;
template class VDVNumberRef<VDataType::ULONG, uint32_t>;
template class VDVNumberRef<VDataType::STINYINT, int8_t>;
template class VDVNumberRef<VDataType::UTINYINT, uint8_t>;
template class VDVNumberRef<VDataType::BIT, uint8_t>;
template class VDVNumberRef<VDataType::FLOAT, float>;
template class VDVNumberRef<VDataType::DOUBLE, double>;
