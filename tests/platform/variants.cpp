#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "ole2.h"
#include "winnls.h"

namespace {

constexpr LCID kEnglish = 0x0409;
constexpr LCID kBritish = 0x0809;
constexpr LCID kGerman = 0x0407;

// A value that frees itself.
struct Value : VARIANT {
    Value() : VARIANT{} {}
    Value(VARTYPE type, double number) : Value() {
        dblVal = number;
        vt = VT_R8;
        EXPECT_EQ(VariantChangeType(this, this, 0, type), S_OK) << number << " as " << type;
    }
    Value(const std::u16string& text) : Value() {
        vt = VT_BSTR;
        bstrVal = SysAllocStringLen(text.data(), text.size());
    }
    Value(Value&& other) : VARIANT(other) { other.vt = VT_EMPTY; }
    ~Value() { EXPECT_EQ(VariantClear(this), S_OK); }
};

// A converted value as text in English, or the code of the failure.
std::string Converted(const VARIANT& source, VARTYPE type, LCID locale = kEnglish, WORD flags = 0) {
    Value value, text;
    const HRESULT result = VariantChangeTypeEx(&value, &source, locale, flags, type);
    if (FAILED(result)) {
        EXPECT_EQ(value.vt, VT_EMPTY);
        return result == DISP_E_OVERFLOW       ? "overflow"
               : result == DISP_E_TYPEMISMATCH ? "mismatch"
               : result == DISP_E_BADVARTYPE   ? "bad type"
                                               : std::to_string(result);
    }
    EXPECT_EQ(value.vt, type);
    EXPECT_EQ(VariantChangeTypeEx(&text, &value, kEnglish, 0, VT_BSTR), S_OK);
    return std::string(text.bstrVal, text.bstrVal + SysStringLen(text.bstrVal));
}

TEST(Variants, RoundHalvesToTheEvenNumberAndReportOverflow) {
    const struct {
        double number;
        VARTYPE type;
        const char* result;
    } cases[] = {
        {0.5, VT_I2, "0"},
        {1.5, VT_I2, "2"},
        {-2.5, VT_I4, "-2"},
        {-3.5, VT_INT, "-4"},
        {255.4, VT_UI1, "255"},
        {255.5, VT_UI1, "overflow"},
        {-0.5, VT_UI4, "0"},
        {-0.6, VT_UI4, "overflow"},
        {127.5, VT_I1, "overflow"},
        {-128, VT_I1, "-128"},
        {32767.5, VT_I2, "overflow"},
        {4294967295.0, VT_UINT, "4294967295"},
        {2147483648.0, VT_I4, "overflow"},
        {1e15, VT_CY, "overflow"},
        {12.34565, VT_CY, "12.3456"},
        {1e39, VT_R4, "overflow"},
        {0.1, VT_R4, "0.1"},
        {3e6, VT_DATE, "overflow"},
        {1e19, VT_I8, "overflow"},
        {1e19, VT_UI8, "10000000000000000000"},
        {1e300, VT_I8, "overflow"},
        {2, VT_BOOL, "-1"},
        {1, VT_SAFEARRAY, "bad type"},
        {1, VT_CF, "bad type"},
        {1, VT_VARIANT, "bad type"},
        {1, VT_DISPATCH, "mismatch"},
        {1, VT_ERROR, "mismatch"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(Converted(Value(VT_R8, test.number), test.type), test.result)
            << test.number << " as " << test.type;
    Value nan(VT_R8, std::nan(""));
    EXPECT_EQ(Converted(nan, VT_I4), "overflow");
}

// 42 and what it becomes in all types and from all types.
TEST(Variants, ConvertEachTypeIntoEachOther) {
    constexpr VARTYPE kNumbers[] = {VT_I1,  VT_I2,   VT_I4, VT_I8, VT_INT, VT_UI1,  VT_UI2, VT_UI4,
                                    VT_UI8, VT_UINT, VT_R4, VT_R8, VT_CY,  VT_DATE, VT_BSTR};
    for (const VARTYPE from : kNumbers) {
        for (const VARTYPE to : kNumbers) {
            if (from == VT_DATE && to == VT_BSTR)
                continue;
            Value source(from == VT_BSTR ? VT_I4 : from, 42);
            if (from == VT_BSTR) {
                EXPECT_EQ(VariantChangeTypeEx(&source, &source, kEnglish, 0, VT_BSTR), S_OK);
            }
            const std::string result = Converted(source, to);
            if (from == VT_BSTR && to == VT_DATE)
                EXPECT_EQ(result, "mismatch");
            else
                EXPECT_EQ(result, to == VT_DATE ? "2/10/1900" : "42") << from << " to " << to;
        }
        Value truth(VT_BOOL, 1);
        const std::string all = Converted(truth, from);
        const bool isUnsigned =
            from == VT_UI1 || from == VT_UI2 || from == VT_UI4 || from == VT_UINT || from == VT_UI8;
        if (from != VT_DATE) {
            EXPECT_EQ(all[0] == '-', !isUnsigned) << from;
        }
        EXPECT_EQ(Converted(VARIANT{}, from), from == VT_BSTR   ? ""
                                              : from == VT_DATE ? "12:00:00 AM"
                                                                : "0");
        VARIANT null = {};
        null.vt = VT_NULL;
        EXPECT_EQ(Converted(null, from), "mismatch");
    }
}

TEST(Variants, ReadNumbersAsTheLocaleWritesThem) {
    const struct {
        const char16_t* text;
        VARTYPE type;
        LCID locale;
        const char* result;
    } cases[] = {
        {u" 1,234.5 ", VT_R8, kEnglish, "1234.5"},
        {u"1.234,5", VT_R8, kGerman, "1234.5"},
        {u"-$1,234.56", VT_CY, kEnglish, "-1234.56"},
        {u"(12)", VT_I4, kEnglish, "-12"},
        {u"12-", VT_I4, kEnglish, "-12"},
        {u"--12", VT_I4, kEnglish, "mismatch"},
        {u"2.5", VT_I4, kEnglish, "2"},
        {u"3.5000", VT_I4, kEnglish, "4"},
        {u"2.50001", VT_I4, kEnglish, "3"},
        {u"0.00005", VT_CY, kEnglish, "0"},
        {u"0.00015", VT_CY, kEnglish, "0.0002"},
        {u"922337203685477.5807", VT_CY, kEnglish, "922337203685477.5807"},
        {u"922337203685477.5808", VT_CY, kEnglish, "overflow"},
        {u"9007199254740993", VT_I8, kEnglish, "9007199254740993"},
        {u"1.5E2", VT_I2, kEnglish, "150"},
        {u"1e400", VT_R8, kEnglish, "overflow"},
        {u"&HFF", VT_I4, kEnglish, "255"},
        {u"&hFFFFFFFF", VT_I4, kEnglish, "-1"},
        {u"", VT_I4, kEnglish, "mismatch"},
        {u"12 apples", VT_I4, kEnglish, "mismatch"},
        {u"true", VT_BOOL, kEnglish, "-1"},
        {u"0.4", VT_BOOL, kEnglish, "-1"},
        {u"yes", VT_BOOL, kEnglish, "mismatch"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(Converted(Value(test.text), test.type, test.locale), test.result)
            << std::string(test.text, test.text + std::char_traits<char16_t>::length(test.text));
}

TEST(Variants, ReadDatesAsTheLocaleWritesThem) {
    const struct {
        const char16_t* text;
        LCID locale;
        const char* result;
    } cases[] = {
        {u"12/24/1999", kEnglish, "12/24/1999"},
        {u"4/3/1999", kEnglish, "4/3/1999"},
        {u"4/3/1999", kBritish, "3/4/1999"},
        {u"24/12/1999", kEnglish, "12/24/1999"},
        {u"24.12.99 18:30", kGerman, "12/24/1999 6:30:00 PM"},
        {u"1999-12-24", kGerman, "12/24/1999"},
        {u"24. M\u00E4rz 2001", kGerman, "3/24/2001"},
        {u"Friday, December 24, 1999 6:30:05 pm", kEnglish, "12/24/1999 6:30:05 PM"},
        {u"1-Feb-29", kEnglish, "2/1/2029"},
        {u"1-Feb-30", kEnglish, "2/1/1930"},
        {u"12:15 AM", kEnglish, "12:15:00 AM"},
        {u"3 PM", kEnglish, "3:00:00 PM"},
        {u"2/30/1999", kEnglish, "mismatch"},
        {u"25:00", kEnglish, "mismatch"},
        {u"12/24/1999 soon", kEnglish, "mismatch"},
        {u"", kEnglish, "mismatch"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(Converted(Value(test.text), VT_DATE, test.locale), test.result)
            << std::string(test.text, test.text + std::char_traits<char16_t>::length(test.text));
}

TEST(Variants, WriteNumbersAndDatesAsTheLocaleDoes) {
    // What each locale writes it reads again.
    for (const LCID locale : {0x0409, 0x0407, 0x0809, 0x040C, 0x040B, 0x0405, 0x0411, 0x041D,
                              0x0408, 0x0402, 0x0412, 0x0404, 0x041C, 0x0C0C, 0x1009, 0x240A}) {
        Value text, again;
        for (const double moment : {36518.75, 0.34375}) {
            Value date(VT_DATE, moment);
            EXPECT_EQ(VariantChangeTypeEx(&text, &date, locale, 0, VT_BSTR), S_OK);
            EXPECT_EQ(VariantChangeTypeEx(&again, &text, locale, 0, VT_DATE), S_OK) << locale;
            EXPECT_EQ(again.date, moment) << locale;
        }
        Value number(VT_CY, -1234.5);
        EXPECT_EQ(VariantChangeTypeEx(&text, &number, locale, 0, VT_BSTR), S_OK);
        EXPECT_EQ(VariantChangeTypeEx(&again, &text, locale, 0, VT_R8), S_OK) << locale;
        EXPECT_EQ(again.dblVal, -1234.5) << locale;
    }
    Value sum(VT_R8, 0.1 + 0.2), german;
    EXPECT_EQ(VariantChangeTypeEx(&german, &sum, kGerman, 0, VT_BSTR), S_OK);
    EXPECT_EQ(std::u16string(german.bstrVal), u"0,3");
    EXPECT_EQ(Converted(Value(VT_BOOL, 1), VT_BSTR, kGerman, VARIANT_ALPHABOOL), "True");
}

TEST(Variants, ChangeInPlaceOrNotAtAll) {
    Value value(u"42");
    EXPECT_EQ(VariantChangeType(&value, &value, 0, VT_I4), S_OK);
    EXPECT_EQ(value.lVal, 42);
    Value text(u"many");
    const BSTR before = text.bstrVal;
    EXPECT_EQ(VariantChangeType(&text, &text, 0, VT_I4), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(text.bstrVal, before);

    // References are followed, also those to another VARIANT.
    SHORT number = 7;
    VARIANT reference = {}, outer = {};
    reference.vt = VT_BYREF | VT_I2;
    reference.piVal = &number;
    outer.vt = VT_BYREF | VT_VARIANT;
    outer.pvarVal = &reference;
    EXPECT_EQ(Converted(outer, VT_R8), "7");
    outer.pvarVal = &outer;
    EXPECT_EQ(Converted(outer, VT_R8), std::to_string(E_INVALIDARG));
}

// --- Objects and arrays in variants ---

// Tells how often it is referred to, and that its value is 5.
struct Counted : IDispatch {
    HRESULT QueryInterface(REFIID iid, void** object) override {
        *object = iid == IID_IUnknown || iid == IID_IDispatch ? this : nullptr;
        return *object ? AddRef(), S_OK : E_NOINTERFACE;
    }
    ULONG AddRef() override { return ++references; }
    ULONG Release() override { return --references; }
    HRESULT GetTypeInfoCount(UINT*) override { return E_NOTIMPL; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(REFIID, OLECHAR**, UINT, LCID, DISPID*) override { return E_NOTIMPL; }
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
                   UINT*) override {
        if (member != DISPID_VALUE)
            return DISP_E_MEMBERNOTFOUND;
        result->vt = VT_I4;
        result->lVal = 5;
        return S_OK;
    }
    ULONG references = 0;
};

TEST(Variants, OwnTheirObjects) {
    Counted object;
    {
        Value value, copy, unknown;
        value.vt = VT_DISPATCH;
        value.pdispVal = &object;
        object.AddRef();
        EXPECT_EQ(VariantCopy(&copy, &value), S_OK);
        EXPECT_EQ(VariantCopy(&copy, &copy), S_OK);
        EXPECT_EQ(object.references, 2);
        EXPECT_EQ(VariantChangeType(&unknown, &value, 0, VT_UNKNOWN), S_OK);
        EXPECT_EQ(unknown.punkVal, &object);
        EXPECT_EQ(Converted(value, VT_BSTR), "5");
        EXPECT_EQ(Converted(unknown, VT_BSTR), "mismatch");
    }
    EXPECT_EQ(object.references, 0);
}

TEST(SafeArrays, CopyAndFreeWhatTheyHold) {
    Counted object;
    SAFEARRAYBOUND bounds[] = {{2, 1}, {3, 0}};
    Value value;
    value.vt = VT_ARRAY | VT_VARIANT;
    value.parray = SafeArrayCreate(VT_VARIANT, 2, bounds);
    EXPECT_EQ(value.parray->rgsabound[0].cElements, 3) << "the last dimension first";
    EXPECT_EQ(SafeArrayLock(value.parray), S_OK);
    auto* elements = static_cast<VARIANT*>(value.parray->pvData);
    elements[0].vt = VT_DISPATCH;
    elements[0].pdispVal = &object;
    object.AddRef();
    elements[5].vt = VT_BSTR;
    elements[5].bstrVal = SysAllocString(u"last");
    {
        Value copy;
        EXPECT_EQ(VariantCopy(&copy, &value), S_OK);
        EXPECT_EQ(object.references, 2);
        EXPECT_EQ(std::u16string(static_cast<VARIANT*>(copy.parray->pvData)[5].bstrVal), u"last");
    }
    EXPECT_EQ(object.references, 1);
    EXPECT_EQ(VariantClear(&value), DISP_E_ARRAYISLOCKED);
    EXPECT_EQ(value.vt, VT_ARRAY | VT_VARIANT);
    EXPECT_EQ(SafeArrayUnlock(value.parray), S_OK);
    EXPECT_EQ(SafeArrayUnlock(value.parray), E_UNEXPECTED);
    EXPECT_EQ(VariantClear(&value), S_OK);
    EXPECT_EQ(object.references, 0);

    SAFEARRAYBOUND huge[] = {{0xFFFFFFFF, 0}, {0xFFFFFFFF, 0}, {16, 0}};
    EXPECT_EQ(SafeArrayCreate(VT_UI1, 3, huge), nullptr);
    EXPECT_EQ(SafeArrayCreate(VT_EMPTY, 1, bounds), nullptr);
}

TEST(ErrorInfo, IsHandedOverOnce) {
    ICreateErrorInfo* made;
    ASSERT_EQ(CreateErrorInfo(&made), S_OK);
    OLECHAR text[] = u"No such order";
    EXPECT_EQ(made->SetDescription(text), S_OK);
    IErrorInfo* info;
    ASSERT_EQ(made->QueryInterface(IID_IErrorInfo, reinterpret_cast<void**>(&info)), S_OK);
    made->Release();
    EXPECT_EQ(SetErrorInfo(0, info), S_OK);
    info->Release();
    ASSERT_EQ(GetErrorInfo(0, &info), S_OK);
    BSTR description;
    EXPECT_EQ(info->GetDescription(&description), S_OK);
    EXPECT_EQ(std::u16string(description), text);
    SysFreeString(description);
    EXPECT_EQ(info->Release(), 0);
    EXPECT_EQ(GetErrorInfo(0, &info), S_FALSE);
    EXPECT_EQ(info, nullptr);
}

}  // namespace
