#include "vimagelist.h"

#include "commctrl.h"
#include "pictures.h"
#include "testing.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vicon.h"

namespace {

using Pixels = std::vector<uint32_t>;

constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kWhite = 0xFFFFFF;

bool IsAlive(HIMAGELIST handle) {
    int width, height;
    return ImageList_GetIconSize(handle, &width, &height);
}

Pixels Draw(const VImageList& list, int index, VILDrawingStyle style = ILD_NORMAL) {
    Drawing drawing(2, 1);
    list.Draw(index, VCanvas(drawing, false), VPoint(), style);
    return drawing.GetPixels();
}

// Two images of 2 x 1 pixels: red and green, transparent and red.
VImageList LoadPair() {
    return VImageList(VResourceID("PAIR"), 2, 4, VColorValue::Magenta);
}

TEST(VImageList, IsDestroyedWithItsLastOwner) {
    VImageList list(2, 1, ILC_MASK, 0, 4);
    const HIMAGELIST handle = list.GetHandle();
    {
        const VImageList copy = list, borrowed(handle, false);
        EXPECT_FALSE(list.Create(list, false));
        EXPECT_TRUE(list == copy && copy == borrowed);
        list = VImageList();
        EXPECT_TRUE(IsAlive(handle));
    }
    EXPECT_FALSE(IsAlive(handle));

    const HIMAGELIST second = ImageList_Create(2, 1, ILC_COLOR, 0, 0);
    list.Create(second, true);
    EXPECT_TRUE(list.Clear(false));
    EXPECT_TRUE(IsAlive(second));
    list.Create(second, false);
    EXPECT_TRUE(list.Clear(true));
    EXPECT_FALSE(IsAlive(second));
    EXPECT_FALSE(list.GetHandle());
}

TEST(VImageList, IsLoadedAndDuplicated) {
    const VImageList pair = LoadPair();
    EXPECT_EQ(pair.GetCount(), 2);
    EXPECT_EQ(Draw(pair, 0), (Pixels{kRed, kGreen}));
    EXPECT_EQ(Draw(pair, 1), (Pixels{kWhite, kRed}));
    EXPECT_FALSE(VImageList(VResourceID("MISSING"), 2, 4, VColorValue::Magenta).GetHandle());

    VImageList copy(pair, true);
    EXPECT_NE(copy, pair);
    EXPECT_EQ(copy.GetCount(), 2);
    EXPECT_EQ(Draw(copy, 1), (Pixels{kWhite, kRed}));
    EXPECT_TRUE(copy.SetHeight(3));
    EXPECT_EQ(copy.GetWidth(), 2);
    EXPECT_EQ(copy.GetHeight(), 3);
    EXPECT_EQ(copy.GetCount(), 0);
    EXPECT_EQ(pair.GetCount(), 2);
    EXPECT_FALSE(VImageList(VImageList(), true).GetHandle());
}

TEST(VImageList, HoldsAndCombinesImages) {
    VImageList list = LoadPair();
    VImageInformation pair;
    ASSERT_TRUE(list.ExtractImageInformation(1, &pair));
    EXPECT_EQ(pair.rect, VRect(2, 0, 2, 1));
    EXPECT_EQ(pair.image.GetWidth(), 4u);
    EXPECT_EQ(pair.mask.GetWidth(), 4u);

    VImageList other(2, 1, ILC_MASK, 0, 4);
    EXPECT_EQ(other.AddBitmap(pair.image), 0);
    EXPECT_EQ(other.AddBitmap(pair.image, pair.mask), 2);
    EXPECT_EQ(other.AddMaskedBitmap(pair.image, VColorValue::Green), 4);
    EXPECT_EQ(Draw(other, 1), (Pixels{0, kRed}));
    EXPECT_EQ(Draw(other, 3), (Pixels{kWhite, kRed}));
    EXPECT_EQ(Draw(other, 4), (Pixels{kRed, kWhite}));
    EXPECT_EQ(other.AddIcon(list.ExtractIcon(1, ILD_NORMAL)), 6);
    EXPECT_TRUE(other.Replace(0, list.ExtractIcon(1, ILD_NORMAL)));
    EXPECT_FALSE(other.Replace(7, list.ExtractIcon(1, ILD_NORMAL)));
    EXPECT_EQ(Draw(other, 0), Draw(other, 6));
    EXPECT_TRUE(other.Replace(1, pair.image, VBitmap()));
    EXPECT_EQ(Draw(other, 1), (Pixels{kRed, kGreen}));

    EXPECT_FALSE(list.Overlay(1, 0));
    EXPECT_FALSE(list.Overlay(1, 5));
    EXPECT_TRUE(list.Overlay(1, 4));
    EXPECT_EQ(Draw(list, 0, INDEXTOOVERLAYMASK(4)), (Pixels{kRed, kRed}));
    EXPECT_EQ(other.Merge(list, 0, list, 1, 2, 0).GetWidth(), 4);
    EXPECT_FALSE(other.Merge(list, 0, VImageList(), 1, 2, 0).GetHandle());

    EXPECT_TRUE(other.Delete(0));
    EXPECT_EQ(other.GetCount(), 6);
    EXPECT_TRUE(other.DeleteAll());
    EXPECT_FALSE(other.Delete(0));
    EXPECT_FALSE(other.ExtractImageInformation(0, &pair));
    EXPECT_FALSE(pair.image.GetValid());
}

TEST(VImageList, DrawsOverAColour) {
    VImageList list = LoadPair();
    EXPECT_EQ(list.GetBackColor().GetRGB(), CLR_NONE);
    EXPECT_EQ(list.GetBackColor().GetColorValue(), VColorValue::Explicit);
    list.SetBackColor(VColorValue::Green);
    EXPECT_EQ(Draw(list, 1), (Pixels{kGreen, kRed}));

    Drawing drawing(2, 1);
    const VCanvas canvas(drawing, false);
    EXPECT_TRUE(list.Draw(1, canvas, VPoint(), VSize(1, 1), VColorValue::Red, VColorValue::None,
                          ILD_NORMAL));
    EXPECT_EQ(drawing.GetPixels(), (Pixels{kRed, kWhite}));
    EXPECT_FALSE(list.Draw(-1, canvas, VPoint(), ILD_NORMAL));
}

TEST(VImageList, DragsAnImage) {
    const COLORREF under = testing_platform::GetSeenPixel({5, 5}), red = RGB(255, 0, 0);
    const VPoint place(5, 5), hotSpot(1, 0);
    {
        const VImageList list = LoadPair(), other = LoadPair();
        EXPECT_FALSE(list.DragEnter(nullptr, &place, true));
        EXPECT_TRUE(list.BeginDrag(1, &hotSpot));
        EXPECT_FALSE(list.BeginDrag(1, &hotSpot));
        EXPECT_FALSE(other.BeginDrag(1));
        EXPECT_FALSE(list.DragMove(&place, true));
        EXPECT_TRUE(list.DragEnter(nullptr, &place, true));
        EXPECT_EQ(testing_platform::GetSeenPixel({5, 5}), red);
        EXPECT_EQ(other.GetDragPosition(), place);
        EXPECT_EQ(other.GetDragOffset(), hotSpot);
        EXPECT_EQ(other.GetDragImageList().GetCount(), 1);

        EXPECT_TRUE(VImageList(list).DragShow(false));
        EXPECT_EQ(testing_platform::GetSeenPixel({5, 5}), under);
        EXPECT_TRUE(list.DragShow(true));
        EXPECT_TRUE(list.DragLeave(nullptr));
        EXPECT_FALSE(list.DragMove(&place, true));

        // Without a point, the image goes to the pointer.
        SetCursorPos(5, 5);
        EXPECT_TRUE(list.DragEnter(GetDesktopWindow(), nullptr, false));
        EXPECT_EQ(testing_platform::GetSeenPixel({5, 5}), red);
        EXPECT_TRUE(list.EndDrag());
        EXPECT_EQ(testing_platform::GetSeenPixel({5, 5}), under);
        EXPECT_FALSE(list.EndDrag());

        EXPECT_TRUE(other.BeginDrag(1, &hotSpot));
        EXPECT_TRUE(other.DragEnter(nullptr, &place, true));
    }
    EXPECT_EQ(testing_platform::GetSeenPixel({5, 5}), under) << "a drag ends with its list";
}

}  // namespace
