#include "ole/remote/parcel.h"

#include <algorithm>
#include <span>
#include <vector>

#include "ole/automation/safearrays.h"
#include "ole/remote/remote.h"

namespace platform {

namespace {

bool IsObject(VARTYPE type) {
    return type == VT_DISPATCH || type == VT_UNKNOWN;
}

// Numbers have no memory of their own.
bool IsNumber(VARTYPE type) {
    return ElementSize(type) && !IsObject(type) && type != VT_BSTR && type != VT_VARIANT;
}

// Some callers leave an array's elements out of its type.
VARTYPE ElementType(const SAFEARRAY& array, VARTYPE type) {
    if (type & VT_TYPEMASK)
        return type & VT_TYPEMASK;
    return array.fFeatures & FADF_VARIANT ? VT_VARIANT : array.cbElements == 1 ? VT_UI1 : VT_EMPTY;
}

HRESULT PutArray(Parcel& parcel, const SAFEARRAY* array, VARTYPE vt) {
    VARTYPE type = array ? ElementType(*array, vt) : VARTYPE{VT_EMPTY};
    if (array && ElementSize(type) != array->cbElements)
        type = VT_EMPTY;
    Put(parcel, type);
    if (!type)
        return array ? DISP_E_BADVARTYPE : S_OK;
    Put(parcel, array->cDims);
    for (WORD i = 0; i < array->cDims; ++i)
        Put(parcel, array->rgsabound[i]);
    const size_t count = CountElements(*array);
    const char* data = static_cast<const char*>(array->pvData);
    if (IsNumber(type)) {
        parcel.body.append(data, count * array->cbElements);
        return S_OK;
    }
    HRESULT result = S_OK;
    for (size_t i = 0; i < count && SUCCEEDED(result); ++i, data += array->cbElements) {
        if (type == VT_VARIANT) {
            result = PutValue(parcel, *reinterpret_cast<const VARIANT*>(data));
        } else {
            VARIANT element = {};
            element.vt = type;
            std::memcpy(&element.llVal, data, array->cbElements);
            result = PutValue(parcel, element);
        }
    }
    return result;
}

// A value in the place that a reference names.
VARIANT ReferencedValue(const VARIANT& reference) {
    VARIANT value = {};
    value.vt = reference.vt & ~VT_BYREF;
    const size_t size = value.vt & VT_ARRAY ? sizeof(SAFEARRAY*) : ElementSize(value.vt);
    std::memcpy(&value.llVal, reference.byref, size);
    return value;
}

}  // namespace

void PutText(Parcel& parcel, BSTR text) {
    const UINT size = SysStringByteLen(text);
    Put(parcel, text ? size : UINT32_MAX);
    parcel.body.append(reinterpret_cast<const char*>(text), size);
}

void PutObject(Parcel& parcel, IUnknown* object) {
    Put(parcel, static_cast<DWORD>(object ? parcel.tickets.size() : UINT32_MAX));
    if (object)
        parcel.link.Pack(object, parcel);
}

HRESULT PutValue(Parcel& parcel, const VARIANT& value) {
    Put(parcel, value.vt);
    if (value.vt & VT_BYREF)
        return PutReferenced(parcel, value);
    if (value.vt & VT_ARRAY)
        return PutArray(parcel, value.parray, value.vt);
    if (value.vt == VT_BSTR)
        PutText(parcel, value.bstrVal);
    else if (IsObject(value.vt))
        PutObject(parcel, value.punkVal);
    else if (IsNumber(value.vt))
        Put(parcel, value.llVal);
    else if (!IsValueType(value.vt))
        return DISP_E_BADVARTYPE;
    return S_OK;
}

HRESULT PutReferenced(Parcel& parcel, const VARIANT& reference) {
    if (!reference.byref)
        return E_INVALIDARG;
    if (reference.vt == (VT_BYREF | VT_VARIANT))
        return reference.pvarVal->vt & VT_BYREF ? DISP_E_BADVARTYPE
                                                : PutValue(parcel, *reference.pvarVal);
    if (!(reference.vt & VT_ARRAY) && !ElementSize(reference.vt & ~VT_BYREF))
        return DISP_E_BADVARTYPE;
    return PutValue(parcel, ReferencedValue(reference));
}

BSTR Unpacker::TakeText() {
    const auto size = Take<UINT>();
    if (size == UINT32_MAX)
        return nullptr;
    const Bytes bytes = fReader.Read(size);
    const BSTR text = SysAllocStringLen(nullptr, bytes.size() / sizeof(OLECHAR));
    if (text && !bytes.empty())
        std::memcpy(text, bytes.data(), bytes.size() / sizeof(OLECHAR) * sizeof(OLECHAR));
    return text;
}

Held<IUnknown> Unpacker::TakeObject() {
    const auto index = Take<DWORD>();
    if (index >= fMessage.passengers.size())
        return {};
    const Passenger& passenger = fMessage.passengers[index];
    return passenger.own ? passenger.own->interfaces->identity : passenger.remote;
}

void Unpacker::TakeValue(VARIANT& target) {
    // Values can hold others, but a damaged message must not use up the stack with them.
    constexpr int kDeepest = 100;
    target = {};
    if (fDepth == kDeepest)
        fReader.Read(SIZE_MAX);  // fails
    if (HasFailed())
        return;
    ++fDepth;
    TakeSoundValue(target);
    --fDepth;
}

void Unpacker::TakeSoundValue(VARIANT& target) {
    const auto type = Take<VARTYPE>();
    // The caller keeps what an answer brings.
    if (type & VT_BYREF && fMessage.header.kind == Message::Answer)
        return TakeValue(target);
    if (type & VT_BYREF) {
        Variant& referenced = fReferenced.emplace_back();
        TakeValue(referenced);
        // Readers rely on the type.
        if (type != (VT_BYREF | VT_VARIANT) && referenced.vt != (type & ~VT_BYREF))
            return;
        target.vt = type;
        if (type == (VT_BYREF | VT_VARIANT))
            target.pvarVal = &referenced;
        else
            target.byref = &referenced.llVal;
        return;
    }
    if (type & VT_ARRAY) {
        TakeArray(type & VT_TYPEMASK, target);
    } else if (type == VT_BSTR) {
        target.bstrVal = TakeText();
    } else if (IsObject(type)) {
        // Whoever gets the object counts on the functions of the interface that the type names.
        const Held<IUnknown> object = TakeObject();
        if (type == VT_DISPATCH)
            target.pdispVal = Held<IDispatch>::From(object.Get()).Detach();
        else
            target.punkVal = Held<IUnknown>(object).Detach();
    } else if (IsNumber(type)) {
        target.llVal = Take<int64_t>();
    }
    target.vt = IsValueType(type) || type & VT_ARRAY ? type : VARTYPE{VT_EMPTY};
}

void Unpacker::TakeArray(VARTYPE claimed, VARIANT& target) {
    const auto type = Take<VARTYPE>();
    if (!type || (claimed && type != claimed))
        return;
    std::vector<SAFEARRAYBOUND> bounds(Take<WORD>());
    size_t count = 1;
    for (SAFEARRAYBOUND& bound : bounds) {
        bound = Take<SAFEARRAYBOUND>();
        if (__builtin_mul_overflow(count, bound.cElements, &count))
            return;
    }
    // Each element takes at least a byte, so that no message asks for more than it holds.
    if (HasFailed() || count > fMessage.body.size())
        return;
    std::reverse(bounds.begin(), bounds.end());
    SAFEARRAY* array = SafeArrayCreate(type, bounds.size(), bounds.data());
    target.parray = array;
    if (!array)
        return;
    auto* data = static_cast<char*>(array->pvData);
    if (IsNumber(type)) {
        const Bytes bytes = fReader.Read(count * array->cbElements);
        if (!bytes.empty())
            std::memcpy(data, bytes.data(), bytes.size());
        return;
    }
    for (size_t i = 0; i < count; ++i, data += array->cbElements) {
        if (type == VT_VARIANT) {
            TakeValue(*reinterpret_cast<VARIANT*>(data));
        } else {
            VARIANT element;
            TakeValue(element);
            // The array's user believes its type.
            if (element.vt == type)
                std::memcpy(data, &element.llVal, array->cbElements);
            else
                VariantClear(&element);
        }
    }
}

void TakeReferenced(Unpacker& unpacker, const VARIANT& reference) {
    VARIANT value;
    unpacker.TakeValue(value);
    if (reference.vt == (VT_BYREF | VT_VARIANT)) {
        VariantClear(reference.pvarVal);
        *reference.pvarVal = value;
        return;
    }
    VARIANT old = ReferencedValue(reference);
    if (value.vt != old.vt) {
        VariantClear(&value);
        return;
    }
    const size_t size = value.vt & VT_ARRAY ? sizeof(SAFEARRAY*) : ElementSize(value.vt);
    std::memcpy(reference.byref, &value.llVal, size);
    VariantClear(&old);
}

}  // namespace platform
