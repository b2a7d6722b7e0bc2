/*
 * Exercises VVariant as a value that COM code also reads as a plain VARIANT. The tests follow a
 * value from construction, where the C++ type picks the VARTYPE, through numeric and text
 * conversion to the ways out: pointers to the held variable, Assign into a typed target, and
 * arrays. Much of it concerns ownership, since a variant may borrow what it points to or own it,
 * and the two must behave differently on copy, change and clear. The last test fills variants from
 * a C argument list, where every type has to consume exactly its own argument.
 */
#include "vvariant.h"

#include <cstdarg>
#include <gtest/gtest.h>
#include <limits>
#include <string>

#include "ole2.h"
#include "oleobject.h"
#include "vbstring.h"
#include "vbuffer.h"
#include "vstring.h"

namespace {

struct Object final : platform::Implements<IUnknown> {
    // AddRef and Release cancel out, and Release returns what is left, so this reads the current
    // count without changing it.
    ULONG CountReferences() { return AddRef(), Release(); }
};

// It would tell whether there is text, and not what the value is.
static_assert(!std::is_constructible_v<bool, VVariant&>);

TEST(VVariant, KnowsTheTypesOfValuesAndVariables) {
    short small = 0;
    int number = 0;
    long large = 0;
    VCurrency amount;
    char16_t* text = nullptr;
    IDispatch* object = nullptr;
    // A value and a pointer of the same C++ type may get different codes: an int is VT_I4, but an
    // int* is VT_BYREF | VT_INT. A long is stored by its size: -1 fits 32 signed bits and becomes
    // VT_I4, while 1l << 31 is 2147483648, one too many, and becomes VT_I8. Unsigned values move
    // up one bit later, at 1ul << 32.
    const struct {
        VVariant value;
        int type;
    } cases[] = {
        {{}, VT_ERROR},
        {static_cast<unsigned char>(1), VT_UI1},
        {'a', VT_I1},
        {small, VT_I2},
        {static_cast<unsigned short>(1), VT_UI2},
        {number, VT_I4},
        {1u, VT_UINT},
        {-1l, VT_I4},
        {1ul << 31, VT_UI4},
        {1l << 31, VT_I8},
        {1ul << 32, VT_UI8},
        {1.f, VT_R4},
        {1., VT_R8},
        {amount, VT_CY},
        {object, VT_DISPATCH},
        {"", VT_BSTR},
        {VVariant(VArray<VVariant>()), VT_ARRAY | VT_VARIANT},
        {&small, VT_BYREF | VT_I2},
        {&number, VT_BYREF | VT_INT},
        {&large, VT_BYREF | VT_I8},
        {&amount, VT_BYREF | VT_CY},
        {&text, VT_BYREF | VT_BSTR},
        {&object, VT_BYREF | VT_DISPATCH},
    };
    for (const auto& [value, type] : cases)
        EXPECT_EQ(value.vt, type);
    // DISP_E_PARAMNOTFOUND in a VT_ERROR variant is how COM marks an optional argument that was
    // left out, so a default variant reads as "not given".
    EXPECT_EQ(VVariant().scode, DISP_E_PARAMNOTFOUND);
    EXPECT_EQ(static_cast<short*>(VVariant(&small)), &small);
    // The pointer comes back only for the type it was stored with; otherwise the caller gets null
    // instead of a pointer of the wrong width.
    EXPECT_EQ(static_cast<int*>(VVariant(&small)), nullptr);
}

TEST(VVariant, GivesTheVariablesOfEvents) {
    VARIANT_BOOL cancel = VARIANT_FALSE;
    LONG count = 3;
    SAFEARRAY* array = nullptr;
    const VVariant arguments[] = {
        VARIANT{.vt = VT_BYREF | VT_BOOL, .pboolVal = &cancel},
        VARIANT{.vt = VT_BYREF | VT_I4, .plVal = &count},
        VARIANT{.vt = VT_BYREF | VT_ARRAY | VT_UI1, .pparray = &array},
    };
    // VARIANT_BOOL is a 16-bit integer, so the variable of a VT_BOOL event argument is reached as
    // a short.
    EXPECT_EQ(static_cast<short*>(arguments[0]), &cancel);
    EXPECT_EQ(static_cast<int*>(arguments[1]), &count);
    // A long has 64 bits here and LONG only 32. Writing through a long* would overwrite what
    // follows count, so the conversion must refuse.
    EXPECT_EQ(static_cast<long*>(arguments[1]), nullptr);
    EXPECT_EQ(static_cast<SAFEARRAY**>(arguments[2]), &array);
}

TEST(VVariant, ConvertsNumbersOnly) {
    // Fractions go to the nearest whole number, so 12.7f gives 13, and the tie 12.5 gives the even
    // 12. A number too large for a long, such as 1e300, gives 0 as a whole but stays intact as a
    // double. Text and currency give 0 even when they look numeric.
    const struct {
        VVariant value;
        long whole;
        double real;
    } cases[] = {
        {12.5, 12, 12.5}, {12.7f, 13, 12.7f},           {-3, -3, -3},
        {'\x41', 65, 65}, {1l << 40, 1l << 40, 0x1p40}, {1e300, 0, 1e300},
        {"12", 0, 0},     {VCurrency{120000}, 0, 0},    {{}, 0, 0},
    };
    for (const auto& [value, whole, real] : cases) {
        EXPECT_EQ(static_cast<long>(value), whole);
        // The narrower conversion keeps the low bits: 1l << 40 becomes 0 as an int.
        EXPECT_EQ(static_cast<int>(value), static_cast<int>(whole));
        EXPECT_EQ(static_cast<double>(value), real);
    }

    // Colours and masks come as either kind of number.
    EXPECT_EQ(static_cast<unsigned int>(VVariant(-2)), 0xFFFFFFFE);
    // The bit pattern is kept rather than the amount: 0x80000005 does not fit an int as a number,
    // and comes out as the lowest int plus 5.
    EXPECT_EQ(static_cast<int>(VVariant(0x80000005u)), std::numeric_limits<int>::min() + 5);
    EXPECT_EQ(static_cast<unsigned short>(VVariant(static_cast<short>(-1))), 0xFFFF);
    EXPECT_EQ(static_cast<unsigned long>(VVariant(~0ul)), ~0ul);
}

TEST(VVariant, HoldsTextInBothForms) {
    VVariant text = VBString("42");
    EXPECT_FALSE(text.IsVBString());
    // Asking for a VBString* switches the content to that form in place. The pointer leads into
    // the variant itself, so the change to "43" below is a change of text.
    VBString* held = text;
    ASSERT_TRUE(held && text.IsVBString());
    *held = VBString("43");
    VVariant copy = text;
    EXPECT_TRUE(copy.IsVBString());
    // Emptying the original shows that the copy has characters of its own.
    held->Clear();
    // The first pass reads the VBString form and ends by turning it into a BSTR, so the second
    // pass repeats the same reads on the other form. Converting what is already a BSTR must
    // succeed too.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(VString(copy), "43");
        EXPECT_EQ(VString(VBString(copy)), "43");
        EXPECT_EQ(VBuffer(copy).GetSize(), 2);
        EXPECT_EQ(VString(copy.GetShared().bstrVal), "43");
        EXPECT_TRUE(copy.VBStringToBStr());
        EXPECT_FALSE(copy.IsVBString());
    }
    copy.BStrToVBString();
    copy = VVariant(std::move(copy));
    EXPECT_TRUE(copy.ChangeType(VT_I4));
    EXPECT_EQ(copy.lVal, 43);
    // Once the value is a number there is no text to convert, so this fails and the pointer below
    // is null.
    EXPECT_FALSE(copy.BStrToVBString());
    EXPECT_EQ(static_cast<VBString*>(copy), nullptr);
}

TEST(VVariant, LeavesWhatItSharesToItsOwner) {
    VARIANT source = {.vt = VT_BSTR, .bstrVal = SysAllocString(u"7")};
    // A variant made from a raw VARIANT borrows its string, and copies of it borrow the same
    // pointer. Converting, switching the form, clearing or overwriting a borrower must therefore
    // never free source.bstrVal.
    VVariant shared = source, copy = shared, converted = shared, held = shared, cleared = shared;
    EXPECT_EQ(copy.bstrVal, source.bstrVal);
    EXPECT_TRUE(converted.ChangeType(VT_I2));
    EXPECT_TRUE(held.BStrToVBString());
    EXPECT_TRUE(cleared.Clear());
    EXPECT_EQ(cleared.scode, DISP_E_PARAMNOTFOUND);
    // The first assignment replaces a borrowed string with an owned one, the second replaces the
    // owned one with a number; neither may touch "7".
    copy = VVariant("other");
    copy = 1;
    EXPECT_EQ(VString(shared), "7");

    // What is made of it lives on its own, and only when it could be made.
    VVariant own = 5;
    // A conversion that fails must leave its target as it was, here 5.
    EXPECT_FALSE(VVariant("no amount").ChangeType(own, VT_CY));
    EXPECT_EQ(own.lVal, 5);
    EXPECT_TRUE(shared.ChangeType(own, VT_BSTR));
    EXPECT_NE(own.bstrVal, source.bstrVal);
    EXPECT_EQ(VString(own), "7");

    // Take makes the variant the owner, so the string is not freed separately here. Copying an
    // owner has to duplicate the text, or two variants would free one string. The borrowers above
    // are destroyed after this owner and must not use their pointer then.
    const VVariant taken = VVariant::Take(source);
    EXPECT_NE(VVariant(taken).bstrVal, source.bstrVal);
}

TEST(VVariant, ReleasesInterfacesOfResultsWhenAsked) {
    const platform::Held<Object> object(new Object);
    // Get lends the pointer without a reference, so Clear must not release one: the count stays at
    // the 1 that belongs to object.
    VVariant mine = object.Get();
    EXPECT_TRUE(mine.Clear());
    EXPECT_EQ(object->CountReferences(), 1);

    // The temporary Held adds a reference and Detach gives it away without releasing it, so the
    // count is 2 and result carries one of them.
    const VARIANT result = {.vt = VT_UNKNOWN, .punkVal = platform::Held(object).Detach()};
    VVariant returned = VVariant::Take(result), variable;
    { const VVariant copy = returned; }
    EXPECT_TRUE(returned.Assign(&variable, VT_VARIANT));
    returned.Clear();
    // One reference belongs to object and one to the variant that received the pointer. The same
    // sum must hold after the next handover, where pointer ends up with the reference that the
    // last line returns.
    EXPECT_EQ(object->CountReferences(), 2);
    IUnknown* pointer = nullptr;
    EXPECT_TRUE(variable.Assign(&pointer, VT_UNKNOWN));
    variable.Clear();
    EXPECT_EQ(pointer, object.Get());
    EXPECT_EQ(object->CountReferences(), 2);
    pointer->Release();
}

TEST(VVariant, MakesArraysOfValues) {
    VArray<VVariant> values;
    values.SetCount(2);
    values[0] = "one";
    // The element is put in the VBString form on purpose: inside the SAFEARRAY it must still be
    // readable as a plain BSTR, which is how the check on element[0] reads it.
    values[0].BStrToVBString();
    values[1] = 2;
    VVariant array(values);
    // Dropping the source values and then clearing the first array leaves the copy as the only one
    // that can still supply the elements.
    values = VArray<VVariant>();
    VVariant copy = array;
    EXPECT_TRUE(array.Clear());
    const SAFEARRAY* elements = copy;
    ASSERT_TRUE(elements);
    EXPECT_EQ(elements->rgsabound[0].cElements, 2);
    const auto* element = static_cast<const VARIANT*>(elements->pvData);
    EXPECT_EQ(VString(element[0].bstrVal), "one");
    EXPECT_EQ(element[1].lVal, 2);
}

TEST(VVariant, IsAVariableForOthers) {
    VVariant text = "before", number;
    // One variable starts with text in the VBString form, the other with a number. VariantClear
    // knows only the standard layout, so the content must be in a form it can free by the time the
    // VARIANT* is handed out.
    text.BStrToVBString();
    for (VVariant* variable : {&text, &number}) {
        const VVariant argument = variable;
        VARIANT* changed = argument;
        ASSERT_EQ(changed, variable);
        VariantClear(changed);
        *changed = {.vt = VT_BSTR, .bstrVal = SysAllocString(u"after")};
        EXPECT_EQ(VString(*variable), "after");
    }
}

TEST(VVariant, AssignsToVariablesOfTheirOwnWidths) {
    // next sits directly behind number, so a write of eight bytes instead of four would change the
    // 77.
    struct {
        int number, next;
    } pair = {0, 77};
    EXPECT_TRUE(VVariant(-5l).Assign(&pair.number, VT_I4));
    EXPECT_EQ(pair.number, -5);
    EXPECT_EQ(pair.next, 77);
    short small = 1;
    EXPECT_TRUE(VVariant(static_cast<short>(-1)).Assign(&pair.number, VT_I4));
    EXPECT_EQ(pair.number, -1);
    // 70000 is above the 32767 a short can hold. As with text that is no number, the target keeps
    // its old value.
    EXPECT_FALSE(VVariant(70000).Assign(&small, VT_I2));
    EXPECT_FALSE(VVariant("many").Assign(&small, VT_I2));
    EXPECT_EQ(small, 1);

    double real = 0;
    // Type 0 asks for no conversion, so the value is written as the type it already has, a double.
    EXPECT_TRUE(VVariant(1.5).Assign(&real, 0));
    EXPECT_EQ(real, 1.5);
    VBString text = "old";
    // For VT_BSTR the target is a VBString object, not a bare character pointer.
    EXPECT_TRUE(VVariant("new").Assign(&text, VT_BSTR));
    EXPECT_EQ(VString(text), "new");
    VVariant variant = "old";
    EXPECT_TRUE(VVariant("new").Assign(&variant, VT_VARIANT));
    EXPECT_EQ(VString(variant), "new");
    short* pointer = nullptr;
    EXPECT_TRUE(VVariant(&small).Assign(&pointer, VT_BYREF | VT_I2));
    EXPECT_EQ(pointer, &small);

    char16_t* characters = text.GetHandle();
    // A BSTR variable has no VBString to point at, so Assign allocates a new one, and the caller
    // has to delete it. The same goes for the VVariant below.
    VBString* newText = nullptr;
    EXPECT_TRUE(VVariant(&characters).Assign(&newText, VT_BYREF | VT_BSTR));
    EXPECT_EQ(VString(*newText), "new");
    delete newText;
    VVariant* newVariant = nullptr;
    EXPECT_TRUE(VVariant(&variant).Assign(&newVariant, VT_BYREF | VT_VARIANT));
    EXPECT_EQ(VString(*newVariant), "new");
    delete newVariant;

    unsigned char byte = 9;
    EXPECT_FALSE(VVariant(byte).Assign(&byte, VT_UI1));
    EXPECT_FALSE(VVariant(1).Assign(nullptr, VT_I4));
}

void Read(VVariant* values, const VARTYPE* types, int count, ...) {
    va_list arguments;
    va_start(arguments, count);
    for (int i = 0; i < count; ++i)
        EXPECT_EQ(values[i].Set(types[i], arguments), types[i] != VT_UI1) << types[i];
    va_end(arguments);
}

TEST(VVariant, ReadsOpenArguments) {
    VBString text = "text";
    VVariant held = "held";
    held.BStrToVBString();
    int number = 0;
    constexpr VARTYPE kTypes[] = {VT_R4,   VT_I2,      VT_UI1,     VT_BSTR,          VT_CY,
                                  VT_BSTR, VT_VARIANT, VT_VARIANT, VT_BYREF | VT_I4, VT_I4,
                                  VT_BOOL};
    constexpr int kCount = std::size(kTypes);
    VVariant values[kCount];
    // Through the ellipsis a float travels as a double, and a short or bool as an int, so Set has
    // to fetch the promoted type and narrow it.
    Read(values, kTypes, kCount, 1.5f, static_cast<short>(-2), &text, VCurrency{3}, nullptr, &held,
         nullptr, &number, 4, true);
    EXPECT_EQ(values[0].fltVal, 1.5f);
    EXPECT_EQ(values[1].iVal, -2);
    // The variant shares the handle of text rather than copying the characters.
    EXPECT_EQ(values[3].bstrVal, text.GetHandle());
    EXPECT_EQ(values[4], (VCurrency{3}));
    EXPECT_EQ(values[5].bstrVal, nullptr);
    EXPECT_EQ(VString(values[6]), "held");
    // A null VBString argument gives a null string, but a null variant argument counts as one that
    // was left out.
    EXPECT_EQ(values[7].scode, DISP_E_PARAMNOTFOUND);
    EXPECT_EQ(values[8].byref, &number);
    EXPECT_EQ(values[9].lVal, 4);
    EXPECT_EQ(values[10].boolVal, VARIANT_TRUE);
}

}  // namespace
