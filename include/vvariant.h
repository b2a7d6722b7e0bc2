// A value of any type, as calls of objects pass and return it.
#pragma once

#include "oleauto.h"
#include "varray.h"
#include "vforward.h"

class VBString;

#pragma GCC visibility push(default)

// An amount of money, or another number with exactly four decimals.
struct VCurrency {
    int64_t tenThousandths = 0;

    friend bool operator==(const VCurrency&, const VCurrency&) = default;
};

// A VARIANT that knows whether its value belongs to it. Text and arrays that it was made from are
// its own; interfaces never are, so it neither counts nor releases them.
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

    VVariant(const IUnknown* object);
    VVariant(const IDispatch* object);
    VVariant(const SAFEARRAY* array);

    VVariant(const char* text);
    VVariant(const VString& text);
    VVariant(const VBString& text);
    VVariant(const VBuffer& bytes);

    // A copy of a system string.
    VVariant(char16_t* text);

    // The elements share their values with those of the array.
    VVariant(const VArray<VVariant>& array);

    // Variables of the caller's, VT_BYREF, which whoever is called may change. Pointers to long are
    // VT_I8 and VT_UI8.
    VVariant(unsigned char* variable);
    VVariant(short* variable);
    VVariant(unsigned short* variable);
    VVariant(int* variable);
    VVariant(unsigned int* variable);
    VVariant(long* variable);
    VVariant(unsigned long* variable);
    VVariant(float* variable);
    VVariant(double* variable);
    VVariant(VCurrency* variable);
    VVariant(char16_t** variable);
    VVariant(IDispatch** variable);
    VVariant(IUnknown** variable);
    VVariant(SAFEARRAY** variable);
    VVariant(VVariant* variable);

    // Shares what the source holds.
    VVariant(const VARIANT& source);
    VVariant(const VVariant& other);
    ~VVariant();
    VVariant& operator=(const VVariant& other);

    // Numbers are converted to the type asked for; text isn't, nor what else is no number: that
    // gives 0, as do numbers that the type can't hold.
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
    operator VCurrency() const;

    // Empty, or null, unless the value is of that very type. Interfaces aren't counted for the
    // caller.
    operator VString() const;
    operator VBString() const;
    operator VBuffer() const;
    operator IUnknown*() const;
    operator IDispatch*() const;
    operator SAFEARRAY*() const;

    // The variable that a VT_BYREF value stands for; null unless it is of that type.
    template <class T>
    T* GetReference() const;

    // Has the text held as a VBString, which stays the variant's; null without text.
    operator VBString*();

    // Forgets the value, and makes it VT_EMPTY.
    void Init();

    // Frees the value, also one that was only shared, and leaves an argument that is left out.
    bool Clear();

    // Make it a value of another type; false, and nothing changes, when there is none.
    bool ChangeType(VARTYPE type);
    bool ChangeType(VVariant& target, VARTYPE type) const;

    // The two forms in which text is held: a system string, or a pointer to a VBString.
    bool BStrToVBString();
    bool VBStringToBStr();
    bool IsVBString() const { return fIsVBString; }

    // Stores the value, as it is, into a variable of the caller's of that type; 0 is the value's
    // own. False for types that can't be passed so. VT_I4 goes into 32 bits, an int and not a long;
    // VT_BSTR goes into a VBString, VT_VARIANT into a VVariant, interfaces into a pointer.
    bool Assign(void* target, VARTYPE type);

    // Takes the next of a function's open arguments as a value of that type: numbers as such,
    // VT_BSTR as a VBString*, VT_VARIANT and VT_NULL as a VVariant*. What the arguments point to is
    // shared.
    bool Set(VARTYPE type, va_list& arguments);

private:
    bool fIsOwned = false;
    bool fIsVBString = false;
};

#pragma GCC visibility pop
