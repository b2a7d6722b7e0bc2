#include "vpicturebutton.h"

#include <gtest/gtest.h>

#include "events.h"
#include "on-system.h"
#include "shown.h"
#include "vdialog.h"
#include "windows.h"

namespace {

struct PictureButtonTest : testing::Test {
    PictureButtonTest() {
        form.Create(nullptr, VRect(100, 80, 300, 250), "form");
        button.SetBitmap(MakeSquare(10, kRed));
        button.Create(&form, VRect(10, 10, 40, 30));
        HandleMessages();
    }

    VForm form;
    VPictureButton button;
};

TEST_F(PictureButtonTest, ShowsTheLatestPicture) {
    EXPECT_EQ(ColorAt(button, 20, 15), kRed);
    EXPECT_NE(ColorAt(button, 20, 5), kRed);
    button.SetIcon(VIcon(VStockIcon::Hand));
    EXPECT_NE(ColorAt(button, 20, 15), kRed);
    button.SetBitmap(VBitmap());
    EXPECT_TRUE(button.GetStyle() & BS_ICON) << "no picture takes the place of none";
    EXPECT_TRUE(button.GetIcon().GetValid());
    button.SetBitmap(MakeSquare(10, kBlue));
    EXPECT_EQ(ColorAt(button, 20, 15), kBlue);

    button.SetDefault(true);
    ASSERT_TRUE(button.ChangeStyle(BS_LEFT, true, true));
    EXPECT_EQ(ColorAt(button, 20, 15), RGB(255, 255, 255));
    EXPECT_EQ(ColorAt(button, 8, 15), kBlue);
}

TEST_F(PictureButtonTest, TakesItsPictureIntoADialog) {
    struct Dialog : VModelessDialog {
        Dialog() {
            print.SetWindowID(101);
            print.SetBitmap(MakeSquare(10, kBlue));
            AddControl(&print);
        }
        VPictureButton print;
    } dialog;
    ASSERT_TRUE(dialog.Create(&form, VResourceID("Order")));
    const VRect client = dialog.print.GetClientRectangle();
    EXPECT_EQ(ColorAt(dialog.print, client.width / 2, client.height / 2), kBlue);
}

TEST_F(PictureButtonTest, TakesTheSizeOfItsPicture) {
    button.SetAutoSize(true);
    EXPECT_EQ(button.GetRectangle(), VRect(10, 10, 14, 14));
    button.SetBitmap(VBitmap());
    button.AutoSize();
    EXPECT_EQ(button.GetRectangle(), VRect(10, 10, 4, 4));
    button.SetIcon(VIcon(VStockIcon::Hand));
    button.AutoSize();
    EXPECT_EQ(button.GetRectangle(), VRect(10, 10, 36, 36));
}

TEST_F(PictureButtonTest, DrawsItselfWhereTheSystemDoesNot) {
    ON_SYSTEM({.majorVersion = 3, .minorVersion = 51});
    EXPECT_EQ(button.GetStyle() & BS_TYPEMASK, BS_OWNERDRAW);
    EXPECT_FALSE(button.GetStyle() & BS_BITMAP);
    // In the middle, which is from 15 to 25 and 10 to 20.
    EXPECT_EQ(ColorAt(button, 15, 10), kRed);
    EXPECT_NE(ColorAt(button, 25, 20), kRed);
    button.SetPressed(true);
    EXPECT_NE(ColorAt(button, 15, 10), kRed);
    EXPECT_EQ(ColorAt(button, 26, 21), kRed);
    button.SetPressed(false);
    EXPECT_NE(ColorAt(button, 26, 21), kRed);
    button.SetDefault(true);
    button.SetStyle(button.GetStyle() | BS_BITMAP | BS_CENTER | BS_BOTTOM);
    button.Invalidate();
    EXPECT_EQ(ColorAt(button, 15, 25), kRed);
    EXPECT_EQ(ColorAt(button, 15, 26), ColorAt(button, 15, 8));
}

}  // namespace
