#pragma once

#include "oleauto.h"

namespace platform {

// A VARIANT that frees what it holds.
struct Variant : VARIANT {
    Variant() : VARIANT{} {}
    Variant(const Variant&) = delete;
    Variant& operator=(const Variant&) = delete;
    ~Variant() { VariantClear(this); }

    // Hands the value to a caller's variable, which is overwritten.
    void MoveTo(VARIANT& target) {
        target = *this;
        vt = VT_EMPTY;
    }
};

// Whether a VARIANT can hold a value of the type itself; arrays and references aside.
bool IsValueType(VARTYPE type);

// A value of its own from what may be a reference to somebody else's variable.
HRESULT CopyReferenced(VARIANT& target, const VARIANT& source);

}  // namespace platform
