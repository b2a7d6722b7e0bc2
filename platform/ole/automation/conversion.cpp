#include <cfloat>
#include <cmath>
#include <limits>
#include <variant>

#include "kernel/text.h"
#include "ole/automation/valuetexts.h"
#include "ole/automation/variants.h"
#include "oleobject.h"
#include "winnls.h"

using namespace platform;

namespace {

// The value of 1 January 100, and the first one that is too late.
constexpr DATE kFirstDate = -657434;
constexpr DATE kEndOfDates = 2958466;

// A number as it was found. Amounts are whole numbers with four decimals, so that all that can be
// exact stays so.
struct Exact {
    __int128 value;
    int decimals;
};
using Number = std::variant<Exact, double, WrittenNumber>;

constexpr double kAmounts = 10000;

double ToDouble(const Number& number) {
    if (const auto* exact = std::get_if<Exact>(&number))
        return static_cast<double>(exact->value) / (exact->decimals ? kAmounts : 1);
    if (const auto* written = std::get_if<WrittenNumber>(&number))
        return written->ToDouble();
    return std::get<double>(number);
}

// The nearest whole number of units, which are ones or amounts; halves become even ones. Nothing
// when it is far too large.
std::optional<__int128> ToWhole(const Number& number, int decimals) {
    if (const auto* exact = std::get_if<Exact>(&number)) {
        if (exact->decimals == decimals)
            return exact->value;
        if (decimals)
            return exact->value * 10000;
        const __int128 whole = exact->value / 10000;
        const int rest = static_cast<int>(exact->value % 10000);
        const bool away = std::abs(rest) > 5000 || (std::abs(rest) == 5000 && whole % 2);
        return away ? whole + (rest < 0 ? -1 : 1) : whole;
    }
    if (const auto* written = std::get_if<WrittenNumber>(&number))
        return written->ToWhole(decimals);
    const double whole = std::nearbyint(std::get<double>(number) * (decimals ? kAmounts : 1));
    if (!(std::abs(whole) < 1e20))
        return std::nullopt;
    return static_cast<__int128>(whole);
}

template <class T>
HRESULT StoreWhole(const Number& number, int decimals, T& target) {
    const std::optional<__int128> whole = ToWhole(number, decimals);
    if (!whole || *whole < std::numeric_limits<T>::min() || *whole > std::numeric_limits<T>::max())
        return DISP_E_OVERFLOW;
    target = static_cast<T>(*whole);
    return S_OK;
}

HRESULT NumberOf(const VARIANT& source, LCID locale, Number& number) {
    switch (source.vt) {
    case VT_EMPTY: number = Exact{0, 0}; break;
    case VT_I1: number = Exact{static_cast<signed char>(source.cVal), 0}; break;
    case VT_I2:
    case VT_BOOL: number = Exact{source.iVal, 0}; break;
    case VT_I4:
    case VT_INT: number = Exact{source.lVal, 0}; break;
    case VT_I8: number = Exact{source.llVal, 0}; break;
    case VT_UI1: number = Exact{source.bVal, 0}; break;
    case VT_UI2: number = Exact{source.uiVal, 0}; break;
    case VT_UI4:
    case VT_UINT: number = Exact{source.ulVal, 0}; break;
    case VT_UI8: number = Exact{source.ullVal, 0}; break;
    case VT_CY: number = Exact{source.cyVal.int64, 4}; break;
    case VT_R4: number = double{source.fltVal}; break;
    case VT_R8: number = source.dblVal; break;
    case VT_DATE: number = source.date; break;
    case VT_BSTR: {
        std::optional<WrittenNumber> written =
            ReadNumber({source.bstrVal, SysStringLen(source.bstrVal)}, locale);
        if (!written)
            return DISP_E_TYPEMISMATCH;
        number = std::move(*written);
        break;
    }
    default: return DISP_E_TYPEMISMATCH;
    }
    return S_OK;
}

HRESULT StoreNumber(const Number& number, VARTYPE type, VARIANT& target) {
    switch (type) {
    case VT_I1: {
        int8_t value = 0;
        const HRESULT result = StoreWhole(number, 0, value);
        target.cVal = value;
        return result;
    }
    case VT_I2: return StoreWhole(number, 0, target.iVal);
    case VT_I4:
    case VT_INT: return StoreWhole(number, 0, target.lVal);
    case VT_I8: return StoreWhole(number, 0, target.llVal);
    case VT_UI1: return StoreWhole(number, 0, target.bVal);
    case VT_UI2: return StoreWhole(number, 0, target.uiVal);
    case VT_UI4:
    case VT_UINT: return StoreWhole(number, 0, target.ulVal);
    case VT_UI8: return StoreWhole(number, 0, target.ullVal);
    case VT_CY: return StoreWhole(number, 4, target.cyVal.int64);
    default: break;
    }
    const double value = ToDouble(number);
    switch (type) {
    case VT_BOOL: target.boolVal = value ? VARIANT_TRUE : VARIANT_FALSE; return S_OK;
    case VT_R4:
        target.fltVal = static_cast<float>(value);
        return std::isfinite(value) && std::abs(value) > FLT_MAX ? DISP_E_OVERFLOW : S_OK;
    case VT_R8: target.dblVal = value; return std::isinf(value) ? DISP_E_OVERFLOW : S_OK;
    case VT_DATE:
        target.date = value;
        return value > kFirstDate - 1 && value < kEndOfDates ? S_OK : DISP_E_OVERFLOW;
    default: return DISP_E_TYPEMISMATCH;
    }
}

// A truth is all ones in numbers of any width.
bool StoreTruth(const VARIANT& source, VARTYPE type, VARIANT& target) {
    if (source.vt != VT_BOOL || !source.boolVal)
        return false;
    switch (type) {
    case VT_UI1: target.bVal = UINT8_MAX; return true;
    case VT_UI2: target.uiVal = UINT16_MAX; return true;
    case VT_UI4:
    case VT_UINT: target.ulVal = UINT32_MAX; return true;
    case VT_UI8: target.ullVal = UINT64_MAX; return true;
    default: return false;
    }
}

HRESULT StoreText(const VARIANT& source, LCID locale, WORD flags, VARIANT& target) {
    std::u16string text;
    switch (source.vt) {
    case VT_EMPTY: break;
    case VT_BOOL:
        text = flags & VARIANT_ALPHABOOL ? source.boolVal ? u"True" : u"False"
               : source.boolVal          ? u"-1"
                                         : u"0";
        break;
    case VT_R4:
    case VT_R8: {
        const double value = source.vt == VT_R4 ? source.fltVal : source.dblVal;
        if (!std::isfinite(value))
            return DISP_E_OVERFLOW;
        text = TextOfNumber(value, source.vt == VT_R4 ? FLT_DIG + 1 : DBL_DIG, locale);
        break;
    }
    case VT_CY: text = TextOfCurrency(source.cyVal, locale); break;
    case VT_DATE:
        text = TextOfDate(source.date, locale);
        if (text.empty())
            return DISP_E_OVERFLOW;
        break;
    default: {
        Number number;
        const HRESULT result = NumberOf(source, locale, number);
        if (FAILED(result))
            return result;
        const __int128 value = std::get<Exact>(number).value;
        const uint64_t size = static_cast<uint64_t>(value < 0 ? -value : value);
        text = WideFromAnsi((value < 0 ? "-" : "") + std::to_string(size));
    }
    }
    target.bstrVal = SysAllocStringLen(text.data(), text.size());
    return target.bstrVal ? S_OK : E_OUTOFMEMORY;
}

// "True" and "False"; nothing for other texts.
std::optional<VARIANT_BOOL> ReadTruth(BSTR text) {
    const std::u16string word = Folded(AnsiFromWide({text, SysStringLen(text)}));
    if (word == u"true" || word == u"#true#")
        return VARIANT_TRUE;
    if (word == u"false" || word == u"#false#")
        return VARIANT_FALSE;
    return std::nullopt;
}

HRESULT ConvertObject(const VARIANT& source, LCID locale, WORD flags, VARTYPE type,
                      VARIANT& target) {
    if (type == VT_UNKNOWN || type == VT_DISPATCH) {
        const IID& iid = type == VT_UNKNOWN ? IID_IUnknown : IID_IDispatch;
        const bool answers = source.punkVal && SUCCEEDED(source.punkVal->QueryInterface(
                                                   iid, reinterpret_cast<void**>(&target.punkVal)));
        return answers ? S_OK : DISP_E_TYPEMISMATCH;
    }
    // An object stands for its value.
    if (source.vt != VT_DISPATCH || !source.pdispVal)
        return DISP_E_TYPEMISMATCH;
    Variant value;
    DISPPARAMS none = {};
    const HRESULT result = source.pdispVal->Invoke(
        DISPID_VALUE, IID_NULL, locale, DISPATCH_PROPERTYGET, &none, &value, nullptr, nullptr);
    if (FAILED(result) || value.vt == VT_DISPATCH || value.vt == VT_UNKNOWN)
        return DISP_E_TYPEMISMATCH;
    return VariantChangeTypeEx(&target, &value, locale, flags, type);
}

// Source and target are values of their own, and of different types.
HRESULT Convert(const VARIANT& source, LCID locale, WORD flags, VARTYPE type, VARIANT& target) {
    if (source.vt & VT_ARRAY || type & VT_ARRAY)
        return DISP_E_TYPEMISMATCH;
    if (source.vt == VT_DISPATCH || source.vt == VT_UNKNOWN)
        return ConvertObject(source, locale, flags, type, target);
    if (type == VT_BSTR)
        return StoreText(source, locale, flags, target);
    if (StoreTruth(source, type, target))
        return S_OK;
    if (source.vt == VT_BSTR && type == VT_BOOL) {
        if (const std::optional<VARIANT_BOOL> truth = ReadTruth(source.bstrVal)) {
            target.boolVal = *truth;
            return S_OK;
        }
    }
    if (source.vt == VT_BSTR && type == VT_DATE) {
        const std::optional<DATE> date =
            ReadDate({source.bstrVal, SysStringLen(source.bstrVal)}, locale);
        target.date = date.value_or(0);
        return date ? S_OK : DISP_E_TYPEMISMATCH;
    }
    Number number;
    const HRESULT result = NumberOf(source, locale, number);
    return FAILED(result) ? result : StoreNumber(number, type, target);
}

}  // namespace

HRESULT VariantChangeTypeEx(VARIANT* target, const VARIANT* source, LCID locale, WORD flags,
                            VARTYPE type) {
    if (!IsValueType(type & ~VT_ARRAY))
        return DISP_E_BADVARTYPE;
    Variant value;
    HRESULT result = CopyReferenced(value, *source);
    if (FAILED(result))
        return result;
    VARIANT converted = {};
    if (value.vt == type) {
        value.MoveTo(converted);
    } else {
        result = Convert(value, locale, flags, type, converted);
        if (FAILED(result))
            return result;
        converted.vt = type;
    }
    result = VariantClear(target);
    if (FAILED(result))
        VariantClear(&converted);
    else
        *target = converted;
    return result;
}

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, WORD flags, VARTYPE type) {
    return VariantChangeTypeEx(target, source, LOCALE_USER_DEFAULT, flags, type);
}
