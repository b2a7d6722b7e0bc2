#include <algorithm>
#include <climits>
#include <utility>

#include "voledispatch.h"

// Makes room for one more at a place; false, and nothing changes, when there is none.
template <class T>
static bool Reach(VArray<T>& array, unsigned int position) {
    if (position < static_cast<unsigned int>(array.GetCount()))
        return true;
    if (position >= INT_MAX)
        return false;
    const int count = static_cast<int>(position) + 1;
    VArray<T> grown = array;
    grown.SetCount(count);
    if (grown.GetCount() != count)
        return false;
    array = std::move(grown);
    return true;
}

bool VOleParmList::Add(unsigned int position, const VVariant& value) {
    VVariant copy = value;
    if (!Reach(fPositional, position))
        return false;
    fPositional[static_cast<int>(position)] = std::move(copy);
    return true;
}

bool VOleParmList::Add(const VString& name, const VVariant& value) {
    VVariant copy = value;
    const int place = fNamed.GetCount();
    if (!Reach(fNames, place) || !Reach(fNamed, place))
        return false;
    fNames[place] = name;
    fNamed[place] = std::move(copy);
    return true;
}

bool VOleParmList::SetParmCount(int count) {
    if (count > 0 && !Reach(fPositional, count - 1))
        return false;
    fParmCount = std::max(count, -1);
    return true;
}
