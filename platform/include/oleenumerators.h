// Enumerators over copies of what somebody lists for others.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "olectl.h"
#include "oleobject.h"

namespace platform {

// --- Elements, as each of their holders has them ---

template <class Interface>
void CopyElement(Interface*& target, Interface* source) {
    target = Held(source).Detach();
}

inline void CopyElement(CONNECTDATA& target, const CONNECTDATA& source) {
    target.dwCookie = source.dwCookie;
    CopyElement(target.pUnk, source.pUnk);
}

// With a copy of the device, which the target's holder frees.
inline void CopyElement(FORMATETC& target, const FORMATETC& source) {
    target = source;
    if (source.ptd) {
        target.ptd = static_cast<DVTARGETDEVICE*>(CoTaskMemAlloc(source.ptd->tdSize));
        std::memcpy(target.ptd, source.ptd, source.ptd->tdSize);
    }
}

inline void CopyElement(STATDATA& target, const STATDATA& source) {
    target = source;
    CopyElement(target.formatetc, source.formatetc);
    CopyElement(target.pAdvSink, source.pAdvSink);
}

inline void CopyElement(OLEVERB& target, const OLEVERB& source) {
    target = source;
    const size_t size = (std::char_traits<OLECHAR>::length(source.lpszVerbName) + 1) * 2;
    target.lpszVerbName = static_cast<OLECHAR*>(CoTaskMemAlloc(size));
    std::memcpy(target.lpszVerbName, source.lpszVerbName, size);
}

inline void FreeElement(IUnknown* object) {
    if (object)
        object->Release();
}

inline void FreeElement(const CONNECTDATA& connection) {
    FreeElement(connection.pUnk);
}

inline void FreeElement(const FORMATETC& format) {
    CoTaskMemFree(format.ptd);
}

inline void FreeElement(const STATDATA& connection) {
    FreeElement(connection.formatetc);
    FreeElement(connection.pAdvSink);
}

inline void FreeElement(const OLEVERB& verb) {
    CoTaskMemFree(verb.lpszVerbName);
}

// --- The enumerators ---

template <class Interface, class Element>
class Enumerator final : public Implements<Interface> {
public:
    Enumerator(const Element* elements, size_t count, size_t position = 0)
        : fElements(count), fPosition(position) {
        for (size_t i = 0; i < count; ++i)
            CopyElement(fElements[i], elements[i]);
    }

    HRESULT Next(ULONG count, Element* elements, ULONG* fetched) override {
        if (!elements)
            return E_INVALIDARG;
        const size_t start = fPosition;
        const HRESULT result = Skip(count);
        for (size_t i = start; i < fPosition; ++i)
            CopyElement(elements[i - start], fElements[i]);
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
        *clone = new Enumerator(fElements.data(), fElements.size(), fPosition);
        (*clone)->AddRef();
        return S_OK;
    }

private:
    ~Enumerator() override {
        for (const Element& element : fElements)
            FreeElement(element);
    }

    std::vector<Element> fElements;
    size_t fPosition;
};

// One that begins with a reference for the caller.
template <class Interface, class Element>
HRESULT Enumerate(const std::vector<Element>& elements, Interface** result) {
    if (!result)
        return E_POINTER;
    *result = new Enumerator<Interface, Element>(elements.data(), elements.size());
    (*result)->AddRef();
    return S_OK;
}

}  // namespace platform
