#include "vbitmap.h"

#include "pictures.h"
#include "vcanvas.h"
#include "vcolor.h"

namespace {

TEST(VBitmap, SharesItsPictureUnlessItIsCopied) {
    VBitmap bitmap(5, 3, 1, 32);
    EXPECT_EQ(bitmap.GetWidth(), 5u);
    EXPECT_EQ(bitmap.GetHeight(), 3u);
    struct {
        unsigned int width, height;
        bool copy;
        VSize size;
        bool isShared;
    } cases[] = {
        {0, 0, false, {5, 3}, true}, {10, 0, false, {5, 3}, true},  {5, 3, false, {5, 3}, true},
        {0, 0, true, {5, 3}, false}, {10, 0, true, {10, 3}, false}, {10, 9, false, {10, 9}, false},
    };
    for (auto& c : cases) {
        VBitmap other(bitmap, c.width, c.height, c.copy);
        EXPECT_EQ(VSize(other.GetWidth(), other.GetHeight()), c.size);
        EXPECT_EQ(other == bitmap, c.isShared);
    }
    bitmap = VBitmap(bitmap, 7, 7);
    EXPECT_EQ(bitmap.GetWidth(), 7u);
}

TEST(VBitmap, LeavesADetachedHandleToTheCaller) {
    VBitmap bitmap(5, 3, 1, 32);
    const VBitmap copy = bitmap;
    EXPECT_FALSE(bitmap.GetHandleDetached());
    EXPECT_TRUE(bitmap.DetachHandle());
    EXPECT_TRUE(bitmap.GetHandleDetached());
    const HBITMAP handle = bitmap.GetHandle();
    EXPECT_NE(handle, copy.GetHandle());
    bitmap.Clear();
    EXPECT_TRUE(VBitmap::IsValidHandle(handle, false));
    EXPECT_TRUE(DeleteObject(handle));
    EXPECT_FALSE(VBitmap::IsValidHandle(handle, false));
    EXPECT_FALSE(bitmap.DetachHandle());
}

TEST(VBitmap, ReplacesAColourForAllCopies) {
    Drawing drawing(3, 1);
    SetPixel(drawing, 0, 0, RGB(255, 0, 0));
    SetPixel(drawing, 1, 0, RGB(254, 0, 0));
    VBitmap bitmap(drawing.GetBitmap(), false);
    EXPECT_TRUE(VBitmap(bitmap).MapColor(VColorValue::Red, VColorValue::Gray));
    EXPECT_EQ(drawing.GetPixels(), (std::vector<uint32_t>{0x808080, 0xFE0000, 0xFFFFFF}));

    EXPECT_FALSE(VBitmap(3, 1, 1, 1).MapColor(VColorValue::White, VColorValue::Black));
    EXPECT_FALSE(VBitmap().MapColor(VColorValue::White, VColorValue::Black));
}

}  // namespace
