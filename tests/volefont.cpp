/*
 * Checks font objects from two sides: through VIFont, which works on IFont directly, and through
 * VFontDisp, _Font and StdFont, which drive such an object by IDispatch. Most tests change a font
 * through one holder and read it through another, which shows whether the two share an object.
 * Reference counts then show that holders let go of what they held. ExpectToBeDriven is the common
 * check for the driven fonts and leaves them with a weight of 400.
 */
#include "volefont.h"

#include <gtest/gtest.h>
#include <memory>

#include "ole2.h"
#include "vfont.h"
#include "wingdi.h"

namespace {

// Currency counts in ten-thousandths, so 10 points are 10 * 10000.
constexpr VCurrency kTenPoints = {100'000};

VFont Heading() {
    return VFont("10.Arial.Bold.Italic");
}

// GetIFont adds a reference for its caller. Releasing it here returns the count of the remaining
// holders, 1 for a font that isn't shared.
ULONG CountReferences(const VIFont& font) {
    auto* object = const_cast<IFont*>(font.GetIFont());
    return object->Release();
}

TEST(VIFont, IsMadeOfFontsAndDescriptions) {
    VOleFontDesc description;
    description.name = "Arial";
    description.size = kTenPoints;
    description.weight = FW_BOLD;
    description.italic = true;
    // The caller owns the font that is returned.
    const std::unique_ptr<VIFont> described(VIFont::CreateFontIndirect(description));
    ASSERT_TRUE(described);
    for (const VIFont& font : {VIFont(Heading()), *described}) {
        EXPECT_EQ(font.GetName(), "Arial");
        EXPECT_EQ(font.GetSize(), kTenPoints);
        EXPECT_EQ(font.GetWeight(), 700);
        EXPECT_TRUE(font.GetBold());
        EXPECT_TRUE(font.GetItalic());
        EXPECT_FALSE(font.GetUnderline());
        EXPECT_FALSE(font.GetStrikethrough());
    }
    VIFont font;
    EXPECT_FALSE(font.GetName().GetEmpty()) << "the default font";
    // Far longer than the face name a LOGFONT can hold, and it must come back uncut.
    const VString name = std::string(300, 'x').c_str();
    EXPECT_TRUE(font.SetName(name) && font.SetSize(kTenPoints) && font.SetBold(true) &&
                font.SetItalic(true) && font.SetUnderline(true) && font.SetStrikethrough(true) &&
                font.SetCharset(2));
    EXPECT_EQ(font.GetName(), name);
    EXPECT_EQ(font.GetSize(), kTenPoints);
    EXPECT_TRUE(font.GetUnderline() && font.GetStrikethrough());
    // Setting bold is seen as a weight of 700.
    EXPECT_EQ(font.GetWeight(), 700);
    EXPECT_EQ(font.GetCharset(), 2);
}

TEST(VIFont, CopiesItsObjectAndSharesItWhenAssigned) {
    // Copying makes an object of its own, so renaming copy leaves font alone.
    VIFont font(Heading()), copy(font), shared;
    EXPECT_TRUE(font.IsEqual(copy));
    EXPECT_TRUE(copy.SetName("Courier New"));
    EXPECT_EQ(font.GetName(), "Arial");
    EXPECT_FALSE(font.IsEqual(copy));

    // Assigning shares the object, so a name set through one is read through the other.
    shared = font;
    EXPECT_TRUE(shared.SetName("Times New Roman"));
    EXPECT_EQ(font.GetName(), "Times New Roman");
    EXPECT_TRUE(font.Clone(copy));
    EXPECT_TRUE(copy.SetUnderline(true));
    EXPECT_FALSE(font.GetUnderline());
    // font and shared hold the same object. Assigning copy to shared below gives one reference
    // back.
    EXPECT_EQ(CountReferences(font), 2);
    shared = copy;
    EXPECT_EQ(CountReferences(font), 1);
}

TEST(VIFont, GivesFontsToDrawWith) {
    VIFont font(Heading());
    HFONT handle;
    ASSERT_TRUE(font.GethFont(handle));
    LOGFONT made;
    // GetObject gives 0 for a handle that no longer exists, which is how this test tells whether
    // the font is alive.
    ASSERT_NE(::GetObject(handle, sizeof made, &made), 0);
    EXPECT_STREQ(made.lfFaceName, "Arial");
    // The lock keeps this handle alive although the new ratio makes the object move on to another.
    // Releasing it ends the handle.
    EXPECT_TRUE(font.AddRefHfont(handle));
    EXPECT_TRUE(font.SetRatio(192, 2540));
    EXPECT_NE(::GetObject(handle, sizeof made, &made), 0);
    EXPECT_TRUE(font.ReleaseHfont(handle));
    EXPECT_EQ(::GetObject(handle, sizeof made, &made), 0);

    VTextMetricOLE metrics = {};
    EXPECT_TRUE(font.QueryTextMetrics(metrics));
    EXPECT_EQ(metrics.weight, 700);
    EXPECT_NE(metrics.italic, 0);
    EXPECT_EQ(metrics.height, metrics.ascent + metrics.descent);
}

TEST(VIFont, AnswersNothingWithoutAnObject) {
    VIFont none(static_cast<IFont*>(nullptr)), other{VFont()}, font;
    EXPECT_EQ(none.GetName(), "");
    EXPECT_EQ(none.GetWeight(), 0);
    EXPECT_FALSE(none.SetBold(true) || none.GetBold());
    // A made-up handle that is just compared, to show that a failing call doesn't write to it.
    auto* untouched = reinterpret_cast<HFONT>(1);
    EXPECT_FALSE(none.GethFont(untouched));
    EXPECT_EQ(untouched, reinterpret_cast<HFONT>(1));
    EXPECT_FALSE(none.GetIFont());
    EXPECT_FALSE(none.GetIDispatch());
    EXPECT_EQ(none.GetFontDisp().GetWeight(), 0);
    EXPECT_TRUE(none.IsEqual(other)) << "the null font has no object";
    EXPECT_FALSE(none.IsEqual(font));
    // A Clone that fails leaves its target usable.
    EXPECT_FALSE(none.Clone(font));
    EXPECT_TRUE(font.GetWeight());
}

// --- Fonts driven by name ---

template <class Font>
void ExpectToBeDriven(Font& font) {
    // Automation's true is -1, not 1.
    EXPECT_TRUE(font.SetName("Courier New") && font.SetSize(kTenPoints) && font.SetBold(-1) &&
                font.SetItalic(-1) && font.SetUnderline(-1) && font.SetStrikethrough(-1) &&
                font.SetCharset(2));
    EXPECT_EQ(VString(font.GetName()), "Courier New");
    EXPECT_EQ(font.GetSize(), kTenPoints);
    // The result is -1 when each of the four is exactly -1; a 1 or 0 among them would change it.
    EXPECT_EQ(font.GetBold() & font.GetItalic() & font.GetUnderline() & font.GetStrikethrough(),
              -1);
    EXPECT_EQ(font.GetWeight(), 700);
    // Weight and bold are one setting: 400 turns bold off again.
    EXPECT_TRUE(font.SetWeight(400));
    EXPECT_EQ(font.GetBold(), 0);
    EXPECT_EQ(font.GetCharset(), 2);
}

TEST(VFontDisp, DrivesTheObjectOfAFont) {
    VIFont font(Heading());
    {
        VFontDisp driver = font.GetFontDisp(), copy(driver);
        ExpectToBeDriven(copy);
        EXPECT_EQ(font.GetName(), "Courier New");
        // Held by font, driver and copy. Giving driver another object leaves two.
        EXPECT_EQ(CountReferences(font), 3);
        driver = VIFont().GetFontDisp();
        EXPECT_EQ(CountReferences(font), 2);
        // A driver without an object answers 0 instead of failing.
        copy = VFontDisp(static_cast<IDispatch*>(nullptr), false, false);
        EXPECT_EQ(copy.GetWeight(), 0);
    }
    EXPECT_EQ(CountReferences(font), 1);
}

TEST(_Font, TakesObjectsOver) {
    VIFont font(Heading());
    {
        _Font driver;
        EXPECT_EQ(VString(driver.GetName()), "");
        EXPECT_FALSE(driver.SetBold(-1));
        // The driver takes over the reference that GetIDispatch added.
        driver = font.GetIDispatch();
        ExpectToBeDriven(driver);
        // Neither a number nor a null pointer replaces the object: the 400 set before is still
        // read, where a driver without one would give 0.
        driver = VVariant(5);
        driver = static_cast<IDispatch*>(nullptr);
        EXPECT_EQ(driver.GetWeight(), 400);
        {
            // The variant ends with this block, so the driver needs a reference of its own, which
            // makes two with font's.
            const VVariant value(font.GetIDispatch());
            driver = value;
        }
        EXPECT_EQ(CountReferences(font), 2);
    }
    EXPECT_EQ(CountReferences(font), 1);
}

TEST(StdFont, IsCreatedByItsName) {
    static StdFont font;  // ends after its thread has ended its use of objects
    // Until Create has run there is no object, and the weight reads as 0.
    EXPECT_EQ(font.GetWeight(), 0);
    ASSERT_TRUE(font.Create());
    EXPECT_EQ(font.GetObjectClassID(), "StdFont");
    ExpectToBeDriven(font);
}

}  // namespace
