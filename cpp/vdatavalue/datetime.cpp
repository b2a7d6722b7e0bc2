#include "vdatavalue/datetime.h"

#include <tuple>

#include "vdatavalue/datetext.h"

namespace {

// The parts that the types have, in the order in which they count.
auto PartsOf(const DATE_STRUCT& date) {
    return std::tie(date.year, date.month, date.day);
}
auto PartsOf(const TIME_STRUCT& time) {
    return std::tie(time.hour, time.minute, time.second);
}
auto PartsOf(const TIMESTAMP_STRUCT& time) {
    return std::tie(time.year, time.month, time.day, time.hour, time.minute, time.second,
                    time.fraction);
}

template <class Time>
constexpr bool kHasDate = requires(Time time) {
    time.year;
};
template <class Time>
constexpr bool kHasTime = requires(Time time) {
    time.hour;
};

// Takes over what both types have; false when that is nothing.
template <class From, class To>
bool Transfer(const From& from, To& to) {
    if constexpr (kHasDate<From> && kHasDate<To>) {
        to.year = from.year;
        to.month = from.month;
        to.day = from.day;
    }
    if constexpr (kHasTime<From> && kHasTime<To>) {
        to.hour = from.hour;
        to.minute = from.minute;
        to.second = from.second;
    }
    if constexpr (requires { to.fraction = from.fraction; })
        to.fraction = from.fraction;
    return (kHasDate<From> && kHasDate<To>) || (kHasTime<From> && kHasTime<To>);
}

}  // namespace

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::SetData(void* data, bool copy) {
    auto* target = data ? static_cast<Time*>(data) : &fOwn;
    if (copy)
        *target = *fData;
    fData = target;
    return true;
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::Clear() {
    *fData = {};
    return true;
}

template <int Type, class Time>
VDataValueReference* VDVTimeBaseRef<Type, Time>::Clone(const VDataValueReference* source,
                                                       VDataValue* value) const {
    return CloneAs<VDVTimeBaseRef>(*this, source, value);
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::Read(const VDataValueReference& other, Time& time) {
    if constexpr (Type == VDataType::DATE)
        return other.GetDATE(time, nullptr);
    else if constexpr (Type == VDataType::TIME)
        return other.GetTIME(time, nullptr);
    else
        return other.GetTIMESTAMP(time, nullptr);
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::CopyInto(const VDataValueReference& other) {
    return &other != this && Read(other, *fData);
}

// --- Comparing ---

template <int Type, class Time>
template <class Compare>
bool VDVTimeBaseRef<Type, Time>::CompareWith(const VDataValueReference& other,
                                             Compare compare) const {
    Time time;
    return Read(other, time) && compare(PartsOf(*fData), PartsOf(time));
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::operator==(const VDataValueReference& other) const {
    return CompareWith(other, [](auto a, auto b) { return a == b; });
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::operator<(const VDataValueReference& other) const {
    return CompareWith(other, [](auto a, auto b) { return a < b; });
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::operator<=(const VDataValueReference& other) const {
    return CompareWith(other, [](auto a, auto b) { return a <= b; });
}

// --- Converting ---

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::GetCHAR(VString& result, VDataValue* value) const {
    VDVWriteText(result, *fData);
    return Report(value, VDataValue::NoError);
}

template <int Type, class Time>
bool VDVTimeBaseRef<Type, Time>::SetCHAR(const VString& text, VDataValue* value) {
    const bool isRead = VDVReadText(text.GetAnsiText(), *fData);
    return Report(value, isRead ? VDataValue::NoError : VDataValue::NotConverted);
}

#define VDATA_TIME_ACCESS(Name, Value)                                                             \
    template <int Type, class Time>                                                                \
    bool VDVTimeBaseRef<Type, Time>::Get##Name(Value& result, VDataValue* value) const {           \
        result = {};                                                                               \
        Report(value, VDataValue::NoError);                                                        \
        return Transfer(*fData, result);                                                           \
    }                                                                                              \
    template <int Type, class Time>                                                                \
    bool VDVTimeBaseRef<Type, Time>::Set##Name(const Value& time, VDataValue* value) {             \
        Report(value, VDataValue::NoError);                                                        \
        return Transfer(time, *fData);                                                             \
    }

VDATA_TIME_ACCESS(DATE, DATE_STRUCT)
VDATA_TIME_ACCESS(TIME, TIME_STRUCT)
VDATA_TIME_ACCESS(TIMESTAMP, TIMESTAMP_STRUCT)

template class VDVTimeBaseRef<VDataType::DATE, DATE_STRUCT>;
template class VDVTimeBaseRef<VDataType::TIME, TIME_STRUCT>;
template class VDVTimeBaseRef<VDataType::TIMESTAMP, TIMESTAMP_STRUCT>;
