// A value of any type, as calls of objects pass and return it.
#pragma once

#include <concepts>
#include <cstdarg>
#include <type_traits>

#include "oleauto.h"
#include "varray.h"
#include "vforward.h"

#pragma GCC visibility push(default)

class VBString;

// An amount of money, or another number with exactly four decimals.
struct VCurrency {
    int64_t tenThousandths = 0;

    friend bool operator==(const VCurrency&, const VCurrency&) = default;
};

// The type that a variable has when it is passed by reference; VT_EMPTY for those that can't be.
template <class T>
constexpr VARTYPE VVariableType = std::is_same_v<T, unsigned char>    ? VT_UI1
                                  : std::is_same_v<T, short>          ? VT_I2
                                  : std::is_same_v<T, unsigned short> ? VT_UI2
                                  : std::is_same_v<T, int>            ? VT_INT
                                  : std::is_same_v<T, unsigned int>   ? VT_UINT
                                  : std::is_same_v<T, long>           ? VT_I8
                                  : std::is_same_v<T, unsigned long>  ? VT_UI8
                                  : std::is_same_v<T, float>          ? VT_R4
                                  : std::is_same_v<T, double>         ? VT_R8
                                  : std::is_same_v<T, VCurrency>      ? VT_CY
                                  : std::is_same_v<T, char16_t*>      ? VT_BSTR
                                  : std::is_same_v<T, IDispatch*>     ? VT_DISPATCH
                                  : std::is_same_v<T, IUnknown*>      ? VT_UNKNOWN
                                  : std::is_same_v<T, SAFEARRAY*>     ? VT_ARRAY
                                  : std::is_same_v<T, VARIANT>        ? VT_VARIANT
                                                                      : VT_EMPTY;

// A VARIANT that frees its text or array at its end, unless these belong to somebody else. A
// pointer to one can be passed as a VARIANT*, but an array of them can't.
//
// Interfaces are neither counted when they are put in or taken out, nor released at the end. One
// that a call has returned comes with a reference for the caller, which he releases himself or by
// Clear.
//
// A new one stands for an argument that is left out: VT_ERROR with DISP_E_PARAMNOTFOUND.
class VVariant : public VARIANT {
public:
    VVariant();
    VVariant(unsigned char value);
    VVariant(char value);
    VVariant(short value);
    VVariant(unsigned short value);
    VVariant(int value);
    VVariant(unsigned int value);
    VVariant(float value);
    VVariant(double value);
    VVariant(VCurrency value);

    // VT_I4 and VT_UI4, as long as 32 bits hold the value; otherwise VT_I8 and VT_UI8.
    VVariant(long value);
    VVariant(unsigned long value);

    // These stay the caller's.
    VVariant(const IUnknown* object);
    VVariant(const IDispatch* object);
    VVariant(const SAFEARRAY* array);

    // A copy of the text; the last one is a system string.
    VVariant(const char* text);
    VVariant(const VString& text);
    VVariant(const VBString& text);
    VVariant(const VBuffer& bytes);
    VVariant(char16_t* text);

    // An array with copies of the elements.
    explicit VVariant(const VArray<VVariant>& array);

    // A variable of the caller's, which the called object may change. Its type is VT_BYREF with one
    // of the above.
    template <class T>
    requires(VVariableType<T> != VT_EMPTY) VVariant(T* variable)
        : VVariant(VT_BYREF | VVariableType<T>, variable) {}
    VVariant(VVariant* variable);

    // Shares what the source holds.
    VVariant(const VARIANT& source);

    // Takes over what the source holds.
    static VVariant Take(const VARIANT& source);

    // Copies have texts and arrays of their own, unless the other one shares them.
    VVariant(const VVariant& other);
    VVariant(VVariant&& other) noexcept;
    ~VVariant();
    VVariant& operator=(VVariant other) noexcept;

    // Numbers are converted, and lose the upper bits that the type has no room for. All that is no
    // number gives 0, also text.
    operator unsigned char() const;
    operator char() const;
    operator short() const;
    operator unsigned short() const;
    operator int() const;
    operator unsigned int() const;
    operator long() const;
    operator unsigned long() const;
    operator float() const;
    operator double() const;

    // Empty, or null, unless the value is of that type.
    operator VCurrency() const;
    operator VString() const;
    operator VBString() const;
    operator VBuffer() const;
    operator IUnknown*() const;
    operator IDispatch*() const;
    operator SAFEARRAY*() const;

    // The variable that was passed by reference; null unless it is of that type. Those of VT_I4 are
    // int, of VT_BOOL short, and of VT_DATE double.
    template <class T>
    requires(VVariableType<T> != VT_EMPTY) operator T*() const {
        return static_cast<T*>(GetVariable(VVariableType<T>));
    }

    // The value's bits, whatever it is.
    operator void*() const { return byref; }

    // Has the text held as a VBString, which stays the variant's; null without text.
    template <std::same_as<VBString*> Text>
    operator Text() {
        return BStrToVBString() ? GetText() : nullptr;
    }

    // The value as the system knows it, which shares all that this one holds.
    VARIANT GetShared() const;

    // Clears the words that the system reserves, as all new values have them.
    void SetReserved() { wReserved1 = wReserved2 = wReserved3 = 0; }

    // Forgets the value without freeing it, and makes it VT_EMPTY.
    void Init();

    // Frees the value, also the reference to an interface, unless it belongs to somebody else, and
    // stands for an argument that is left out. False, and nothing changes, for a locked array.
    bool Clear();

    // Make it a value of another type; false, and nothing changes, when there is none. An interface
    // then comes with a reference.
    bool ChangeType(VARTYPE type);
    bool ChangeType(VVariant& target, VARTYPE type) const;

    // The two forms in which text is held: a system string, or a pointer to a VBString. Only the
    // first can be read by others.
    bool BStrToVBString();
    bool VBStringToBStr();
    bool IsVBString() const { return fIsVBString; }

    // Stores the value into a variable of the caller's of that type; 0 is the value's own. It is
    // converted if it must be; VT_EMPTY and VT_NULL are 0 and null. False, and nothing is stored,
    // when it can't be, and for types that can't be passed so, as VT_UI1. VT_I4 goes into 32 bits,
    // an int and not a long; VT_BSTR goes into a VBString, VT_VARIANT into a VVariant, interfaces
    // into a pointer, together with the reference that they came with. References to texts and
    // variants are new objects of these classes, which the caller deletes.
    bool Assign(void* target, VARTYPE type);

    // Takes the next of a function's open arguments as a value of that type: numbers as such,
    // VT_BSTR as a VBString*, VT_VARIANT and VT_NULL as a VVariant*. What the arguments point to is
    // shared. False for types that can't be passed so, which are those of one byte among others.
    bool Set(VARTYPE type, va_list& arguments);

private:
    VVariant(int type, void* variable);

    bool HoldsInterface() const { return vt == VT_UNKNOWN || vt == VT_DISPATCH; }
    void* GetVariable(VARTYPE type) const;
    VBString* GetText() const { return static_cast<VBString*>(byref); }

    bool fIsShared = false;  // The value belongs to somebody else.
    bool fIsVBString = false;
};

// Where a variant is expected, these would pass the first element alone.
template <>
VArray<VVariant>::operator const VVariant&() const = delete;
template <>
VArray<VVariant>::operator VVariant&() = delete;

#pragma GCC visibility pop
