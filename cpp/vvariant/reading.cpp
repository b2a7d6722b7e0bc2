#include <cstring>
#include <utility>

#include "ole2.h"
#include "vaxstring.h"
#include "vbstring.h"
#include "vbuffer.h"
#include "vvariant.h"

// --- Numbers ---

static bool IsNumber(const VARIANT& value) {
    switch (value.vt) {
    case VT_I1:
    case VT_I2:
    case VT_I4:
    case VT_I8:
    case VT_INT:
    case VT_UI1:
    case VT_UI2:
    case VT_UI4:
    case VT_UI8:
    case VT_UINT:
    case VT_BOOL:
    case VT_R4:
    case VT_R8:
    case VT_DATE: return true;
    default: return false;
    }
}

static int64_t ToWhole(const VARIANT& value) {
    VARIANT whole = {};
    if (IsNumber(value))
        ::VariantChangeType(&whole, &value, 0, value.vt == VT_UI8 ? VT_UI8 : VT_I8);
    return whole.llVal;
}

VVariant::operator unsigned char() const {
    return static_cast<unsigned char>(ToWhole(*this));
}

VVariant::operator char() const {
    return static_cast<char>(ToWhole(*this));
}

VVariant::operator short() const {
    return static_cast<short>(ToWhole(*this));
}

VVariant::operator unsigned short() const {
    return static_cast<unsigned short>(ToWhole(*this));
}

VVariant::operator int() const {
    return static_cast<int>(ToWhole(*this));
}

VVariant::operator unsigned int() const {
    return static_cast<unsigned int>(ToWhole(*this));
}

VVariant::operator long() const {
    return ToWhole(*this);
}

VVariant::operator unsigned long() const {
    return static_cast<unsigned long>(ToWhole(*this));
}

VVariant::operator float() const {
    return static_cast<float>(static_cast<double>(*this));
}

VVariant::operator double() const {
    VARIANT number = {};
    if (IsNumber(*this))
        ::VariantChangeType(&number, this, 0, VT_R8);
    return number.dblVal;
}

// --- Other values ---

VVariant::operator VCurrency() const {
    return {vt == VT_CY ? llVal : 0};
}

VVariant::operator VString() const {
    return VString(vt == VT_BSTR ? GetShared().bstrVal : nullptr);
}

VVariant::operator VBString() const {
    return VBString(vt == VT_BSTR ? GetShared().bstrVal : nullptr);
}

VVariant::operator VBuffer() const {
    const VBString text = *this;
    return text;
}

VVariant::operator IUnknown*() const {
    return vt == VT_UNKNOWN ? punkVal : nullptr;
}

VVariant::operator IDispatch*() const {
    return vt == VT_DISPATCH ? pdispVal : nullptr;
}

VVariant::operator SAFEARRAY*() const {
    return (vt & VT_ARRAY) && !(vt & VT_BYREF) ? parray : nullptr;
}

// The one that VVariableType has for variables of the same kind.
static VARTYPE GetVariableType(VARTYPE type) {
    switch (type) {
    case VT_BOOL: return VT_I2;
    case VT_I4:
    case VT_ERROR: return VT_INT;
    case VT_UI4: return VT_UINT;
    case VT_DATE: return VT_R8;
    default: return type & VT_ARRAY ? VT_ARRAY : type;
    }
}

void* VVariant::GetVariable(VARTYPE type) const {
    return vt & VT_BYREF && GetVariableType(vt & ~VT_BYREF) == type ? byref : nullptr;
}

VARIANT VVariant::GetShared() const {
    VARIANT shared = *this;
    if (fIsVBString)
        shared.bstrVal = GetText()->GetHandle();
    return shared;
}

// --- Passing values on ---

// How many bytes a variable of the caller's has for a value that is copied as it is; 0 for others.
static size_t GetWidth(VARTYPE type) {
    switch (type) {
    case VT_I1: return 1;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL: return 2;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_ERROR:
    case VT_R4: return 4;
    case VT_R8:
    case VT_DATE:
    case VT_CY:
    case VT_DISPATCH:
    case VT_UNKNOWN: return 8;
    default: return type & VT_BYREF && GetWidth(type & ~VT_BYREF) ? sizeof(void*) : 0;
    }
}

bool VVariant::Assign(void* target, VARTYPE type) {
    if (!type)
        type = vt;
    if (!target)
        return false;
    if (type == VT_VARIANT) {
        auto& variant = *static_cast<VVariant*>(target);
        variant = *this;
        if (HoldsInterface())
            variant.fIsShared = std::exchange(fIsShared, true);
        return true;
    }
    const bool isNothing = vt == VT_EMPTY || vt == VT_NULL;
    if (vt != type && !isNothing) {
        VVariant converted;
        return (GetWidth(type) || type == VT_BSTR) && ChangeType(converted, type) &&
               converted.Assign(target, type);
    }
    const VARIANT value = isNothing ? VARIANT{} : GetShared();
    switch (type) {
    case VT_BSTR: return static_cast<VBString*>(target)->SetHandle(VAXString::Copy(value.bstrVal));
    case VT_BYREF | VT_BSTR:
        *static_cast<VBString**>(target) = new VBString(value.pbstrVal ? *value.pbstrVal : nullptr);
        return true;
    case VT_BYREF | VT_VARIANT:
        *static_cast<VVariant**>(target) =
            value.pvarVal ? new VVariant(*value.pvarVal) : new VVariant;
        return true;
    default: std::memcpy(target, &value.llVal, GetWidth(type));
    }
    if (HoldsInterface())
        fIsShared = true;
    return GetWidth(type);
}

bool VVariant::Set(VARTYPE type, va_list& arguments) {
    *this = VVariant(VARIANT{.vt = type});
    const VARTYPE plain = type & ~VT_BYREF;
    if (GetWidth(plain) < 2 && plain != VT_BSTR && plain != VT_VARIANT && type != VT_NULL &&
        type != (VT_BYREF | VT_VOID))
        return false;
    if (type & VT_BYREF) {
        byref = va_arg(arguments, void*);
        return true;
    }
    switch (type) {
    case VT_R4: fltVal = static_cast<float>(va_arg(arguments, double)); break;
    case VT_R8:
    case VT_DATE: dblVal = va_arg(arguments, double); break;
    case VT_CY: llVal = va_arg(arguments, int64_t); break;  // a VCurrency lies there just so
    case VT_BOOL:  // what C++ calls true isn't what others compare with
        boolVal = static_cast<VARIANT_BOOL>(va_arg(arguments, int)) ? VARIANT_TRUE : VARIANT_FALSE;
        break;
    case VT_DISPATCH:
    case VT_UNKNOWN: punkVal = va_arg(arguments, IUnknown*); break;
    case VT_BSTR:
        if (const auto* text = va_arg(arguments, VBString*))
            bstrVal = text->GetHandle();
        break;
    case VT_NULL:
    case VT_VARIANT:
        if (const auto* variant = va_arg(arguments, VVariant*))
            *this = VVariant(variant->GetShared());
        else
            *this = VVariant();
        break;
    default: lVal = va_arg(arguments, int);
    }
    return true;
}
