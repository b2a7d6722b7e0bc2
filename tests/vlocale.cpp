#include "vlocale.h"

#include <gtest/gtest.h>

#include "winbase.h"
#include "winerror.h"
#include "winnls.h"

namespace {

TEST(VLanguageID, HasTwoParts) {
    VLanguageID english(LANG_ENGLISH, SUBLANG_ENGLISH_US);
    EXPECT_EQ(english.GetID(), 0x0409);
    EXPECT_EQ(english.GetID(VLanguageIDPart::Primary), 9);
    EXPECT_EQ(english.GetID(VLanguageIDPart::Sub), 1);
    EXPECT_EQ(VLanguageID().GetID(), 0x0409);

    VLocaleID german(VLanguageID(0x0407), 1);
    EXPECT_EQ(german.GetID(), 0x10407);
    EXPECT_EQ(german.GetLanguageID(), 0x0407);
}

TEST(VLocaleID, TellsWhatIsUsualThere) {
    VLocaleID german(0x0407);
    EXPECT_EQ(german.GetInfo(LOCALE_SLONGDATE), "dddd, d. MMMM yyyy");
    EXPECT_TRUE(german.GetInfo(0xFFFF).GetNull());
    EXPECT_TRUE(VLocaleID(0x1234).GetFormatDate().GetNull());
    EXPECT_FALSE(VLocaleID(0x1234).SetThread());
    EXPECT_EQ(::GetLastError(), ERROR_INVALID_PARAMETER);

    // The user's default locale, as it is asked for when nothing more is known.
    VLocaleID users(VLanguageID(LANG_NEUTRAL, SUBLANG_DEFAULT), SORT_DEFAULT);
    EXPECT_TRUE(users.SetInfo(LOCALE_STIME, "."));
    EXPECT_EQ(users.GetInfo(LOCALE_STIME), ".");
}

TEST(VLocaleID, FormatsTheCurrentDateAndTime) {
    VLocaleID german(0x0407);
    SYSTEMTIME now;
    ::GetLocalTime(&now);
    const VString date = german.GetFormatDate();
    EXPECT_EQ(date.GetLength(), 10);
    EXPECT_EQ(date.Right(4).GetLong(), now.wYear);
    EXPECT_EQ(german.GetFormatTime(TIME_NOSECONDS).GetLength(), 5);
}

TEST(VKeyboardLayoutID, IsEightDigits) {
    VKeyboardLayoutID layout;
    EXPECT_EQ(layout.GetID(), "00000409");
    layout.Clean();
    EXPECT_TRUE(layout.GetID().GetEmpty());
}

}  // namespace
