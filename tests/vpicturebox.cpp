/*
 * Tests a picture box on a form by reading back its pixels and size. The first fixture makes the
 * form and the box; the bound one adds a source in memory with two rows, the first with a picture
 * and the second with a null and the name of a missing file. Moving between rows changes what the
 * box shows, and setting a bitmap edits the current row if the column holds pictures.
 */
#include "vpicturebox.h"

#include <cstdlib>
#include <gtest/gtest.h>

#include "events.h"
#include "memorysource.h"
#include "on-system.h"
#include "shown.h"
#include "vbuffer.h"
#include "vfilepath.h"
#include "vform.h"
#include "windows.h"

namespace {

struct PictureBoxTest : testing::Test {
    PictureBoxTest() {
        form.Create(nullptr, VRect(100, 80, 300, 250), "form");
        box.Create(&form, VRect(10, 20, 50, 40));
        HandleMessages();
    }
    VSize GetSize() const { return {box.GetWidth(), box.GetHeight()}; }

    VForm form;
    VPictureBox box;
};

TEST_F(PictureBoxTest, ShowsTheLatestPictureInItsSize) {
    EXPECT_FALSE(box.GetBitmap().GetValid());
    box.SetBitmap(MakeSquare(10, kRed));
    EXPECT_EQ(GetSize(), VSize(10, 10));
    EXPECT_EQ(ColorAt(box, 9, 9), kRed);
    ASSERT_TRUE(box.ChangeStyle(WS_BORDER, true, true));
    // (9, 9) is the last pixel of the picture, so the new border mustn't cover any of it.
    EXPECT_EQ(ColorAt(box, 9, 9), kRed);

    box.SetIcon(VIcon(VStockIcon::Hand));
    // The border is still on, so a client area of exactly 32 by 32 means that the frame was added
    // around the icon's size.
    EXPECT_EQ(box.GetClientRectangle(), VRect(0, 0, 32, 32));
    EXPECT_NE(ColorAt(box, 16, 5), kRed);
    EXPECT_TRUE(box.GetBitmap().GetValid());
    box.SetCursor(VCursor(VStockCursor::Arrow));
    EXPECT_TRUE(box.GetCursor().GetValid());

    VMetafile drawing;
    VCanvas* canvas = drawing.Create(nullptr, nullptr, nullptr, nullptr, nullptr);
    const VBrush brush = MakeBrush(kBlue);
    canvas->FillRectangle(VRect(0, 0, 500, 500), &brush);
    // Recording has to end before the metafile can be shown.
    drawing.Close(true);
    box.SetMetafile(drawing);
    EXPECT_EQ(ColorAt(box, 16, 16), kBlue);
    box.SetMetafile(VMetafile(nullptr, false));
    EXPECT_NE(ColorAt(box, 16, 16), kBlue);
    // The size can't be parted from the picture here: the call returns false and changes nothing.
    EXPECT_FALSE(box.SetAutoSize(false));
    EXPECT_TRUE(box.GetAutoSize());
}

TEST_F(PictureBoxTest, PaintsItselfWhereTheSystemDoesNot) {
    ON_SYSTEM({.majorVersion = 3, .minorVersion = 51});
    box.SetBitmap(MakeSquare(10, kRed));
    // Two pixels on every side are added to the picture's size, so 10 becomes 14, and no picture
    // at all gives 4.
    EXPECT_EQ(GetSize(), VSize(14, 14));
    EXPECT_EQ(ColorAt(box, 13, 13), kRed) << "stretched";
    box.SetBitmap(VBitmap());
    EXPECT_EQ(GetSize(), VSize(4, 4));
    box.SetAutoSize(false);
    box.SetStyle(box.GetStyle() | SS_CENTERIMAGE);
    box.Move(VRect(10, 20, 50, 40));
    box.SetBitmap(MakeSquare(10, kRed));
    // The box is 50 by 40, so the centred picture starts at (50 - 10) / 2 = 20 and (40 - 10) / 2 =
    // 15. One pixel up and to the left is outside it.
    EXPECT_EQ(ColorAt(box, 20, 15), kRed);
    EXPECT_NE(ColorAt(box, 19, 14), kRed);
    box.SetBitmap(MakeSquare(100, kBlue));
    EXPECT_EQ(ColorAt(box, 0, 0), kBlue);
    box.SetIcon(VIcon(VStockIcon::Hand));
    EXPECT_NE(ColorAt(box, 25, 8), kBlue);
}

// --- Data ---

struct BoundPictureBoxTest : PictureBoxTest {
    BoundPictureBoxTest() {
        VBuffer image;
        MakeSquare(10, kRed).Save(image, 0);
        articles.AppendRow({image, "square.bmp"});
        articles.AppendRow({VDataValue(), "no such file"});
        box.SetDataSource(&articles);
    }
    void Show(const char* column) {
        // The source is closed while the column changes, and moving to the first row after opening
        // gives the box its picture.
        articles.Close();
        box.SetDataColumns(column);
        articles.Open();
        articles.MoveFirst();
    }

    MemorySource articles{{"Photograph", SQL_LONGVARBINARY}, {"File"}};
};

TEST_F(BoundPictureBoxTest, ShowsAndStoresBitmaps) {
    Show("Photograph");
    EXPECT_EQ(ColorAt(box, 5, 5), kRed);
    // Showing a row's picture must not count as an edit.
    EXPECT_FALSE(articles.GetRowChanged());
    articles.MoveNext();
    EXPECT_FALSE(box.GetBitmap().GetValid());
    box.SetBitmap(MakeSquare(12, kBlue));
    EXPECT_TRUE(articles.GetRowChanged());
    // An icon is only shown: the row still stores the bitmap 12 wide that was set before it.
    box.SetIcon(VIcon(VStockIcon::Hand));
    articles.MoveFirst();
    EXPECT_EQ(ColorAt(box, 5, 5), kRed);
    const VBitmap stored(articles.GetRows()[1].values[0].GetBINARY());
    EXPECT_EQ(stored.GetWidth(), 12u);
    box.SetBitmap(VBitmap());
    articles.Close();
    EXPECT_FALSE(articles.GetRows()[0].values[0].GetBINARY().GetNull())
        << "closing a source gives up what was edited";
}

TEST_F(BoundPictureBoxTest, ShowsFilesAndKeepsTheirNames) {
    // The file must exist before Show, which loads it by the name in the first row.
    MakeSquare(10, kRed).Save("square.bmp", 0);
    Show("File");
    EXPECT_EQ(ColorAt(box, 5, 5), kRed);
    box.SetBitmap(MakeSquare(12, kBlue));
    articles.MoveNext();
    EXPECT_FALSE(box.GetBitmap().GetValid());
    // The column holds a name, so setting another bitmap leaves it as it was.
    EXPECT_EQ(articles.GetRows()[0].values[1].GetCHAR(), "square.bmp");
    ::DeleteFile("square.bmp");
}

}  // namespace
