#include "ole/automation/safearrays.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>
#include <utility>
#include <vector>

using namespace platform;

ULONG platform::ElementSize(VARTYPE type) {
    switch (type) {
    case VT_I1:
    case VT_UI1: return 1;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL: return 2;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_R4:
    case VT_ERROR: return 4;
    case VT_I8:
    case VT_UI8:
    case VT_R8:
    case VT_CY:
    case VT_DATE:
    case VT_BSTR:
    case VT_DISPATCH:
    case VT_UNKNOWN: return 8;
    case VT_VARIANT: return sizeof(VARIANT);
    default: return 0;
    }
}

size_t platform::CountElements(const SAFEARRAY& array) {
    size_t count = 1;
    for (WORD i = 0; i < array.cDims; ++i)
        count *= array.rgsabound[i].cElements;
    return count;
}

static std::span<const SAFEARRAYBOUND> BoundsOf(const SAFEARRAY& array) {
    return {array.rgsabound, array.cDims};
}

// An array with room for its elements, which are all zero; null without memory.
static SAFEARRAY* Allocate(WORD features, ULONG elementSize,
                           std::span<const SAFEARRAYBOUND> bounds) {
    const size_t more = (bounds.size() - 1) * sizeof(SAFEARRAYBOUND);
    auto* array = static_cast<SAFEARRAY*>(std::calloc(1, sizeof(SAFEARRAY) + more));
    if (!array)
        return nullptr;
    array->cDims = bounds.size();
    array->fFeatures = features;
    array->cbElements = elementSize;
    size_t size = elementSize;
    bool fits = true;
    for (size_t i = 0; i < bounds.size(); ++i) {
        array->rgsabound[i] = bounds[i];
        fits = fits && !__builtin_mul_overflow(size, bounds[i].cElements, &size);
    }
    array->pvData = fits ? std::calloc(size ? size : 1, 1) : nullptr;
    if (array->pvData)
        return array;
    std::free(array);
    return nullptr;
}

// What the elements hold is freed, and they are all zero then.
static void ClearElements(SAFEARRAY& array) {
    const size_t count = CountElements(array);
    if (array.fFeatures & FADF_VARIANT)
        for (VARIANT& element : std::span(static_cast<VARIANT*>(array.pvData), count))
            VariantClear(&element);
    if (array.fFeatures & FADF_BSTR)
        for (BSTR& element : std::span(static_cast<BSTR*>(array.pvData), count))
            SysFreeString(std::exchange(element, nullptr));
    if (array.fFeatures & (FADF_UNKNOWN | FADF_DISPATCH))
        for (IUnknown*& element : std::span(static_cast<IUnknown**>(array.pvData), count))
            if (IUnknown* object = std::exchange(element, nullptr))
                object->Release();
}

static HRESULT CopyElements(const SAFEARRAY& from, SAFEARRAY& to) {
    const size_t count = CountElements(from);
    if (from.fFeatures & FADF_VARIANT) {
        for (size_t i = 0; i < count; ++i) {
            const HRESULT result = VariantCopy(static_cast<VARIANT*>(to.pvData) + i,
                                               static_cast<const VARIANT*>(from.pvData) + i);
            if (FAILED(result))
                return result;
        }
    } else if (from.fFeatures & FADF_BSTR) {
        for (size_t i = 0; i < count; ++i) {
            const BSTR text = static_cast<BSTR*>(from.pvData)[i];
            BSTR& copy = static_cast<BSTR*>(to.pvData)[i];
            if (text && !(copy = SysAllocStringLen(text, SysStringLen(text))))
                return E_OUTOFMEMORY;
        }
    } else {
        std::memcpy(to.pvData, from.pvData, count * from.cbElements);
        if (from.fFeatures & (FADF_UNKNOWN | FADF_DISPATCH))
            for (IUnknown* object : std::span(static_cast<IUnknown**>(to.pvData), count))
                if (object)
                    object->AddRef();
    }
    return S_OK;
}

SAFEARRAY* SafeArrayCreate(VARTYPE type, UINT dimensions, SAFEARRAYBOUND* bounds) {
    const ULONG size = ElementSize(type);
    if (!size || !dimensions || dimensions > UINT16_MAX || !bounds)
        return nullptr;
    const WORD features = type == VT_BSTR       ? FADF_BSTR
                          : type == VT_VARIANT  ? FADF_VARIANT
                          : type == VT_UNKNOWN  ? FADF_UNKNOWN
                          : type == VT_DISPATCH ? FADF_DISPATCH
                                                : 0;
    std::vector<SAFEARRAYBOUND> lastFirst(bounds, bounds + dimensions);
    std::reverse(lastFirst.begin(), lastFirst.end());
    return Allocate(features, size, lastFirst);
}

HRESULT SafeArrayDestroyDescriptor(SAFEARRAY* array) {
    if (array && array->cLocks)
        return DISP_E_ARRAYISLOCKED;
    std::free(array);
    return S_OK;
}

HRESULT SafeArrayDestroy(SAFEARRAY* array) {
    if (array && array->cLocks)
        return DISP_E_ARRAYISLOCKED;
    if (array && array->pvData) {
        ClearElements(*array);
        std::free(array->pvData);
    }
    return SafeArrayDestroyDescriptor(array);
}

HRESULT SafeArrayCopy(SAFEARRAY* array, SAFEARRAY** copy) {
    if (!copy)
        return E_INVALIDARG;
    *copy = nullptr;
    if (!array)
        return S_OK;
    SAFEARRAY* made = Allocate(array->fFeatures, array->cbElements, BoundsOf(*array));
    if (!made)
        return E_OUTOFMEMORY;
    const HRESULT result = CopyElements(*array, *made);
    if (FAILED(result))
        SafeArrayDestroy(made);
    else
        *copy = made;
    return result;
}

HRESULT SafeArrayLock(SAFEARRAY* array) {
    if (!array)
        return E_INVALIDARG;
    ++array->cLocks;
    return S_OK;
}

HRESULT SafeArrayUnlock(SAFEARRAY* array) {
    if (!array || !array->cLocks)
        return E_UNEXPECTED;
    --array->cLocks;
    return S_OK;
}
