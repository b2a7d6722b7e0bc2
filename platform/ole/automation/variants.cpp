#include "ole/automation/variants.h"

#include <cstring>

#include "ole/automation/safearrays.h"

using namespace platform;

bool platform::IsValueType(VARTYPE type) {
    return type <= VT_NULL || (type != VT_VARIANT && ElementSize(type));
}

HRESULT platform::CopyReferenced(VARIANT& target, const VARIANT& source) {
    const VARTYPE type = source.vt & ~VT_BYREF;
    if (type == source.vt)
        return VariantCopy(&target, &source);
    if (!source.byref)
        return E_INVALIDARG;
    if (type == VT_VARIANT)
        return source.pvarVal->vt == (VT_BYREF | VT_VARIANT)
                   ? E_INVALIDARG
                   : CopyReferenced(target, *source.pvarVal);
    const ULONG size = type & VT_ARRAY ? sizeof(SAFEARRAY*) : ElementSize(type);
    if (!size)
        return DISP_E_BADVARTYPE;
    VARIANT value = {};
    value.vt = type;
    std::memcpy(&value.llVal, source.byref, size);
    return VariantCopy(&target, &value);
}

void VariantInit(VARIANT* variant) {
    *variant = {};
}

HRESULT VariantClear(VARIANT* variant) {
    if (!(variant->vt & VT_BYREF)) {
        if (variant->vt & VT_ARRAY) {
            const HRESULT result = SafeArrayDestroy(variant->parray);
            if (FAILED(result))
                return result;
        } else if (!IsValueType(variant->vt)) {
            return DISP_E_BADVARTYPE;
        } else if (variant->vt == VT_BSTR) {
            SysFreeString(variant->bstrVal);
        } else if ((variant->vt == VT_DISPATCH || variant->vt == VT_UNKNOWN) && variant->punkVal) {
            variant->punkVal->Release();
        }
    }
    variant->vt = VT_EMPTY;
    return S_OK;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (target == source)
        return S_OK;
    VARIANT copy = *source;
    if (!(source->vt & VT_BYREF)) {
        if (source->vt & VT_ARRAY) {
            const HRESULT result = SafeArrayCopy(source->parray, &copy.parray);
            if (FAILED(result))
                return result;
        } else if (!IsValueType(source->vt)) {
            return DISP_E_BADVARTYPE;
        } else if (source->vt == VT_BSTR && source->bstrVal) {
            copy.bstrVal = SysAllocStringLen(source->bstrVal, SysStringLen(source->bstrVal));
            if (!copy.bstrVal)
                return E_OUTOFMEMORY;
        } else if ((source->vt == VT_DISPATCH || source->vt == VT_UNKNOWN) && source->punkVal) {
            source->punkVal->AddRef();
        }
    }
    const HRESULT result = VariantClear(target);
    if (FAILED(result))
        VariantClear(&copy);
    else
        *target = copy;
    return result;
}
