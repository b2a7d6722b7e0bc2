#include <gtest/gtest.h>

#include <string>

#include "ole/interfaces.h"
#include "ole2.h"
#include "windows.h"

using namespace platform;

namespace {

Held<IFont> NewFont(const char16_t* name, LONG points) {
    std::u16string text = name;
    FONTDESC description = {.cbSizeofstruct = sizeof(FONTDESC),
                            .lpstrName = text.data(),
                            .cySize = {.int64 = points * 10'000},
                            .sWeight = FW_BOLD,
                            .sCharset = 0,
                            .fItalic = FALSE,
                            .fUnderline = TRUE,
                            .fStrikethrough = FALSE};
    Held<IFont> font;
    EXPECT_EQ(OleCreateFontIndirect(&description, IID_IFont, font.ReceiveAny()), S_OK);
    return font;
}

TEST(StandardFonts, DrawAsTheyAreDescribed) {
    const Held<IFont> font = NewFont(u"Arial", 12);
    HFONT handle;
    ASSERT_EQ(font->get_hFont(&handle), S_OK);
    LOGFONT made;
    ASSERT_NE(GetObject(handle, sizeof made, &made), 0);
    EXPECT_EQ(made.lfHeight, -16) << "at 96 pixels for an inch";
    EXPECT_EQ(made.lfWeight, FW_BOLD);
    EXPECT_TRUE(made.lfUnderline);
    EXPECT_STREQ(made.lfFaceName, "Arial");
    TEXTMETRICOLE metrics;
    EXPECT_EQ(font->QueryTextMetrics(&metrics), S_OK);
    EXPECT_EQ(metrics.tmHeight - metrics.tmInternalLeading, 16);

    // A font that somebody uses stays when the object has got another one.
    EXPECT_EQ(font->AddRefHfont(handle), S_OK);
    EXPECT_EQ(font->SetRatio(192, 2540), S_OK);
    HFONT larger;
    ASSERT_EQ(font->get_hFont(&larger), S_OK);
    EXPECT_NE(larger, handle);
    EXPECT_NE(GetObject(handle, sizeof made, &made), 0);
    EXPECT_EQ(font->ReleaseHfont(handle), S_OK);
    EXPECT_EQ(GetObject(handle, sizeof made, &made), 0);
    ASSERT_NE(GetObject(larger, sizeof made, &made), 0);
    EXPECT_EQ(made.lfHeight, -32);
}

TEST(StandardFonts, HaveCopiesOfTheirOwn) {
    const Held<IFont> font = NewFont(u"Arial", 12);
    Held<IFont> clone;
    ASSERT_EQ(font->Clone(clone.Receive()), S_OK);
    EXPECT_EQ(font->IsEqual(clone.Get()), S_OK);
    EXPECT_EQ(clone->put_Bold(FALSE), S_OK);
    EXPECT_EQ(font->IsEqual(clone.Get()), S_FALSE);
    SHORT weight;
    EXPECT_EQ(font->get_Weight(&weight), S_OK);
    EXPECT_EQ(weight, FW_BOLD);
}

TEST(StandardFonts, AreMadeByNameAndCalledByNumber) {
    CLSID clsid;
    ASSERT_EQ(CLSIDFromProgID(u"StdFont", &clsid), S_OK);
    MULTI_QI wanted = {&IID_IDispatch, nullptr, S_OK};
    ASSERT_EQ(CoCreateInstanceEx(clsid, nullptr, CLSCTX_INPROC_SERVER, nullptr, 1, &wanted), S_OK);
    auto* font = static_cast<IDispatch*>(wanted.pItf);
    OLECHAR name[] = u"size";
    OLECHAR* names[] = {name};
    DISPID id;
    EXPECT_EQ(font->GetIDsOfNames(IID_NULL, names, 1, 0, &id), S_OK);
    EXPECT_EQ(id, DISPID_FONT_SIZE);

    VARIANT value = {};
    value.vt = VT_I4;
    value.lVal = 10;
    DISPID put = DISPID_PROPERTYPUT;
    DISPPARAMS arguments = {&value, &put, 1, 1}, none = {};
    EXPECT_EQ(
        font->Invoke(id, IID_NULL, 0, DISPATCH_PROPERTYPUT, &arguments, nullptr, nullptr, nullptr),
        S_OK);
    VARIANT result = {};
    EXPECT_EQ(font->Invoke(id, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, &result, nullptr, nullptr),
              S_OK);
    EXPECT_EQ(result.vt, VT_CY);
    EXPECT_EQ(result.cyVal.int64, 100'000);
    EXPECT_EQ(font->Invoke(99, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, &result, nullptr, nullptr),
              DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(font->Release(), 0);
}

}  // namespace
