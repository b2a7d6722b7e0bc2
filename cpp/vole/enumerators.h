// Enumerators over copies of what the library lists for others. They begin with a reference for the
// caller.
#pragma once

#include "oleenumerators.h"

// With a copy of the device, which the target's holder frees. False when either is null.
inline bool VOleCopyFormatEtc(FORMATETC* target, const FORMATETC* source) {
    if (!target || !source)
        return false;
    platform::CopyElement(*target, *source);
    return true;
}

using OLESTDENUMFMTETC = platform::Enumerator<IEnumFORMATETC, FORMATETC>;
using OLESTDENUMUNKNOWN = platform::Enumerator<IEnumUnknown, IUnknown*>;
using OLESTDENUMCONNECTIONS = platform::Enumerator<IEnumConnections, CONNECTDATA>;
using OLESTDENUMCONNECTIONPOINTS = platform::Enumerator<IEnumConnectionPoints, IConnectionPoint*>;

template <class Enumerator, class Element, class Interface>
bool VOleCreateEnumerator(unsigned long count, const Element* elements, Interface** result) {
    if (!result)
        return false;
    *result = new Enumerator(elements, count);
    (*result)->AddRef();
    return true;
}

inline bool VOleCreateEnumFORMATETC(unsigned long count, const FORMATETC* elements,
                                    IEnumFORMATETC** result) {
    return VOleCreateEnumerator<OLESTDENUMFMTETC>(count, elements, result);
}

inline bool VOleCreateEnumUnknown(unsigned long count, IUnknown** elements, IEnumUnknown** result) {
    return VOleCreateEnumerator<OLESTDENUMUNKNOWN>(count, elements, result);
}

inline bool VOleCreateEnumConnections(unsigned long count, const CONNECTDATA* elements,
                                      IEnumConnections** result) {
    return VOleCreateEnumerator<OLESTDENUMCONNECTIONS>(count, elements, result);
}

inline bool VOleCreateEnumConnectionPoints(unsigned long count, IConnectionPoint** elements,
                                           IEnumConnectionPoints** result) {
    return VOleCreateEnumerator<OLESTDENUMCONNECTIONPOINTS>(count, elements, result);
}
