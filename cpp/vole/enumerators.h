// Enumerators over copies of what the library lists for others. They begin with a reference for the
// caller.
#pragma once

#include <algorithm>
#include <cstring>
#include <vector>

#include "olectl.h"
#include "oleobject.h"

// --- Elements, as each of their holders has them ---

template <class Interface>
void VOleCopyElement(Interface*& target, Interface* source) {
    target = platform::Held(source).Detach();
}

inline void VOleCopyElement(CONNECTDATA& target, const CONNECTDATA& source) {
    target.dwCookie = source.dwCookie;
    VOleCopyElement(target.pUnk, source.pUnk);
}

// With a copy of the device, which the target's holder frees. False when either is null.
inline bool VOleCopyFormatEtc(FORMATETC* target, const FORMATETC* source) {
    if (!target || !source)
        return false;
    *target = *source;
    if (source->ptd) {
        target->ptd = static_cast<DVTARGETDEVICE*>(::CoTaskMemAlloc(source->ptd->tdSize));
        std::memcpy(target->ptd, source->ptd, source->ptd->tdSize);
    }
    return true;
}

inline void VOleCopyElement(FORMATETC& target, const FORMATETC& source) {
    VOleCopyFormatEtc(&target, &source);
}

inline void VOleFreeElement(IUnknown* object) {
    if (object)
        object->Release();
}

inline void VOleFreeElement(const CONNECTDATA& connection) {
    VOleFreeElement(connection.pUnk);
}

inline void VOleFreeElement(const FORMATETC& format) {
    ::CoTaskMemFree(format.ptd);
}

// --- The enumerators ---

template <class Interface, class Element>
class VOleEnumerator final : public platform::Implements<Interface> {
public:
    VOleEnumerator(const Element* elements, size_t count, size_t position = 0)
        : fElements(count), fPosition(position) {
        for (size_t i = 0; i < count; ++i)
            VOleCopyElement(fElements[i], elements[i]);
    }

    HRESULT Next(ULONG count, Element* elements, ULONG* fetched) override {
        if (!elements)
            return E_INVALIDARG;
        const size_t start = fPosition;
        const HRESULT result = Skip(count);
        for (size_t i = start; i < fPosition; ++i)
            VOleCopyElement(elements[i - start], fElements[i]);
        if (fetched)
            *fetched = fPosition - start;
        return result;
    }
    HRESULT Skip(ULONG count) override {
        const size_t left = fElements.size() - fPosition;
        fPosition += std::min<size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override { return fPosition = 0, S_OK; }
    HRESULT Clone(Interface** clone) override {
        if (!clone)
            return E_INVALIDARG;
        *clone = new VOleEnumerator(fElements.data(), fElements.size(), fPosition);
        (*clone)->AddRef();
        return S_OK;
    }

private:
    ~VOleEnumerator() override {
        for (const Element& element : fElements)
            VOleFreeElement(element);
    }

    std::vector<Element> fElements;
    size_t fPosition;
};

using OLESTDENUMFMTETC = VOleEnumerator<IEnumFORMATETC, FORMATETC>;
using OLESTDENUMUNKNOWN = VOleEnumerator<IEnumUnknown, IUnknown*>;
using OLESTDENUMCONNECTIONS = VOleEnumerator<IEnumConnections, CONNECTDATA>;
using OLESTDENUMCONNECTIONPOINTS = VOleEnumerator<IEnumConnectionPoints, IConnectionPoint*>;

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
