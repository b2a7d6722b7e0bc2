#include "vvariant.h"

#include <utility>

#include "ole2.h"
#include "vaxstring.h"
#include "vbstring.h"
#include "vbuffer.h"

// --- Values put in ---

VVariant::VVariant() : VARIANT{.vt = VT_ERROR, .scode = DISP_E_PARAMNOTFOUND} {}

VVariant::VVariant(unsigned char value) : VARIANT{.vt = VT_UI1, .bVal = value} {}

VVariant::VVariant(char value) : VARIANT{.vt = VT_I1, .cVal = value} {}

VVariant::VVariant(short value) : VARIANT{.vt = VT_I2, .iVal = value} {}

VVariant::VVariant(unsigned short value) : VARIANT{.vt = VT_UI2, .uiVal = value} {}

VVariant::VVariant(int value) : VARIANT{.vt = VT_I4, .lVal = value} {}

VVariant::VVariant(unsigned int value) : VARIANT{.vt = VT_UINT, .uintVal = value} {}

VVariant::VVariant(float value) : VARIANT{.vt = VT_R4, .fltVal = value} {}

VVariant::VVariant(double value) : VARIANT{.vt = VT_R8, .dblVal = value} {}

VVariant::VVariant(VCurrency value) : VARIANT{.vt = VT_CY, .llVal = value.tenThousandths} {}

VVariant::VVariant(long value)
    : VARIANT{.vt = value == static_cast<int32_t>(value) ? VT_I4 : VT_I8, .llVal = value} {}

VVariant::VVariant(unsigned long value)
    : VARIANT{.vt = value == static_cast<uint32_t>(value) ? VT_UI4 : VT_UI8, .ullVal = value} {}

VVariant::VVariant(const IUnknown* object)
    : VARIANT{.vt = VT_UNKNOWN, .punkVal = const_cast<IUnknown*>(object)}, fIsShared(true) {}

VVariant::VVariant(const IDispatch* object)
    : VARIANT{.vt = VT_DISPATCH, .pdispVal = const_cast<IDispatch*>(object)}, fIsShared(true) {}

VVariant::VVariant(const SAFEARRAY* array)
    : VARIANT{.vt = VT_ARRAY, .parray = const_cast<SAFEARRAY*>(array)}, fIsShared(true) {}

VVariant::VVariant(const char* text) : VVariant(VString(text)) {}

VVariant::VVariant(const VString& text)
    : VARIANT{.vt = VT_BSTR, .bstrVal = ::SysAllocString(text.GetUnicodeText())} {}

VVariant::VVariant(const VBString& text) : VVariant(text.GetHandle()) {}

VVariant::VVariant(const VBuffer& bytes) : VVariant(VBString(bytes)) {}

VVariant::VVariant(char16_t* text) : VARIANT{.vt = VT_BSTR, .bstrVal = VAXString::Copy(text)} {}

VVariant::VVariant(const VArray<VVariant>& array) : VARIANT{.vt = VT_ARRAY | VT_VARIANT} {
    SAFEARRAYBOUND bounds = {static_cast<ULONG>(array.GetCount()), 0};
    parray = ::SafeArrayCreate(VT_VARIANT, 1, &bounds);
    if (!parray)
        return;
    auto* element = static_cast<VARIANT*>(parray->pvData);
    for (const VVariant& value : array) {
        const VARIANT shared = value.GetShared();
        ::VariantCopy(element++, &shared);
    }
}

VVariant::VVariant(int type, void* variable)
    : VARIANT{.vt = static_cast<VARTYPE>(type), .byref = variable} {}

// The called object may free the variable's text, which therefore becomes one of the system's.
VVariant::VVariant(VVariant* variable) : VVariant(VT_BYREF | VT_VARIANT, variable) {
    if (variable)
        variable->VBStringToBStr();
}

VVariant::VVariant(const VARIANT& source) : VARIANT(source), fIsShared(true) {}

VVariant VVariant::Take(const VARIANT& source) {
    VVariant taken(source);
    taken.fIsShared = false;
    return taken;
}

// --- Copies ---

VVariant::VVariant(const VVariant& other) : VARIANT(other), fIsShared(true) {
    if (other.fIsShared || other.HoldsInterface())
        return;
    const VARIANT source = other.GetShared();
    vt = VT_EMPTY;
    fIsShared = false;
    ::VariantCopy(this, &source);
    if (other.fIsVBString)
        BStrToVBString();
}

VVariant::VVariant(VVariant&& other) noexcept
    : VARIANT(other), fIsShared(other.fIsShared), fIsVBString(other.fIsVBString) {
    other.Init();
}

VVariant::~VVariant() {
    if (!HoldsInterface())
        Clear();
}

VVariant& VVariant::operator=(VVariant other) noexcept {
    std::swap<VARIANT>(*this, other);
    std::swap(fIsShared, other.fIsShared);
    std::swap(fIsVBString, other.fIsVBString);
    return *this;
}

// --- Changing ---

void VVariant::Init() {
    ::VariantInit(this);
    fIsShared = fIsVBString = false;
}

bool VVariant::Clear() {
    if (fIsVBString)
        delete GetText();
    else if (!fIsShared && FAILED(::VariantClear(this)))
        return false;
    static_cast<VARIANT&>(*this) = {.vt = VT_ERROR, .scode = DISP_E_PARAMNOTFOUND};
    fIsShared = fIsVBString = false;
    return true;
}

bool VVariant::ChangeType(VARTYPE type) {
    if (type == vt)
        return !fIsVBString || VBStringToBStr();
    const VARIANT source = GetShared();
    VARIANT changed = {};
    if (FAILED(::VariantChangeType(&changed, &source, 0, type)))
        return false;
    Clear();
    *this = Take(changed);
    return true;
}

bool VVariant::ChangeType(VVariant& target, VARTYPE type) const {
    const VARIANT source = GetShared();
    VARIANT changed = {};
    if (FAILED(type == vt ? ::VariantCopy(&changed, &source)
                          : ::VariantChangeType(&changed, &source, 0, type)))
        return false;
    target = Take(changed);
    return true;
}

bool VVariant::BStrToVBString() {
    if (vt != VT_BSTR || fIsVBString)
        return fIsVBString;
    auto* text = new VBString;
    text->SetHandle(fIsShared ? VAXString::Copy(bstrVal) : bstrVal);
    byref = text;
    fIsVBString = true;
    fIsShared = false;
    return true;
}

bool VVariant::VBStringToBStr() {
    if (fIsVBString) {
        const VBString* text = GetText();
        bstrVal = text->CopyHandle();
        delete text;
        fIsVBString = false;
    }
    return vt == VT_BSTR;
}
