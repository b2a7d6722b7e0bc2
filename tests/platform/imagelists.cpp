/*
 * Checks lists of small images: how they are filled, drawn, changed, merged and turned into icons,
 * and how one of them is dragged over the screen. Colours are written as 0xRRGGBB pixels; a Row
 * turns them into a bitmap, the list takes it with one colour as transparent, and Draw() paints an
 * image on a blue ground and gives the pixels back for comparison. The drag test uses the same
 * list above a window at the screen's corner, and has to go through begin, enter, leave and end in
 * that order.
 */
#include "commctrl.h"
#include "pictures.h"
#include "testing.h"

namespace {

using Pixels = std::vector<uint32_t>;

constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kYellow = 0xFFFF00, kBlack = 0x000000,
                   kWhite = 0xFFFFFF, kUnder = 0x0000FF, kClear = 0xFF00FF;

// A COLORREF has its lowest byte for red, so the parts change places: 0xFF0000 becomes 0x0000FF.
COLORREF ColorOf(uint32_t pixel) {
    return RGB(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF);
}

// A row of pixels to add to lists.
class Row : public Drawing {
public:
    explicit Row(const Pixels& pixels) : Drawing(static_cast<int>(pixels.size()), 1) {
        for (int x = 0; uint32_t pixel : pixels)
            SetPixel(*this, x++, 0, ColorOf(pixel));
    }
};

// Images of 4 x 1 pixels, transparent where they are kClear.
class ImageLists : public testing::Test {
protected:
    ~ImageLists() override { EXPECT_TRUE(ImageList_Destroy(fList)); }

    // Gives the index of the first new image; a row of 8 pixels makes two. The bitmap lives until
    // the end of the call, and the list keeps its own copy.
    int Add(const Pixels& pixels) {
        return ImageList_AddMasked(fList, Row(pixels).GetBitmap(), ColorOf(kClear));
    }

    static Pixels Draw(HIMAGELIST list, int index, UINT style = ILD_NORMAL, int width = 0,
                       COLORREF background = CLR_DEFAULT, COLORREF blend = CLR_DEFAULT) {
        // Whatever the image leaves out shows as kUnder. A width of 0 means the whole image.
        Row row(Pixels(4, kUnder));
        ImageList_DrawEx(list, index, row, 0, 0, width, 0, background, blend, style);
        return row.GetPixels();
    }

    const HIMAGELIST fList = ImageList_Create(4, 1, ILC_MASK | ILC_COLOR24, 0, 4);
};

TEST_F(ImageLists, DrawInManyStyles) {
    EXPECT_EQ(Add({kRed, kBlack, kClear, kClear}), 0);
    EXPECT_EQ(Add({kClear, kClear, kClear, kGreen}), 1);
    // There are four places for overlays, so 5 is refused, and so is image 2, which doesn't exist.
    EXPECT_TRUE(ImageList_SetOverlayImage(fList, 1, 4));
    EXPECT_FALSE(ImageList_SetOverlayImage(fList, 1, 5));
    EXPECT_FALSE(ImageList_SetOverlayImage(fList, 2, 1));

    const COLORREF yellow = ColorOf(kYellow), white = ColorOf(kWhite);
    // Transparent pixels show the background within the drawn width: with 3, the third is yellow
    // and the fourth untouched. ILD_IMAGE shows the black stored under them. A blend with white
    // adds a quarter or half of 0xFF, so black becomes 0x3F or 0x7F. ILD_SELECTED mixes in half of
    // the default blend colour. With CLR_NONE as blend, every second pixel of the image is left
    // out, here the black one.
    const struct {
        UINT style;
        int width;
        COLORREF background;
        COLORREF blend;
        Pixels pixels;
    } cases[] = {
        {ILD_NORMAL, 0, CLR_DEFAULT, CLR_DEFAULT, {kRed, kBlack, kUnder, kUnder}},
        {ILD_NORMAL, 1, CLR_DEFAULT, CLR_DEFAULT, {kRed, kUnder, kUnder, kUnder}},
        {ILD_NORMAL, 3, yellow, CLR_DEFAULT, {kRed, kBlack, kYellow, kUnder}},
        {ILD_TRANSPARENT, 0, yellow, CLR_DEFAULT, {kRed, kBlack, kUnder, kUnder}},
        {ILD_MASK, 0, CLR_DEFAULT, CLR_DEFAULT, {kBlack, kBlack, kWhite, kWhite}},
        {ILD_IMAGE, 0, yellow, CLR_DEFAULT, {kRed, kBlack, kBlack, kBlack}},
        {INDEXTOOVERLAYMASK(4), 0, yellow, CLR_DEFAULT, {kRed, kBlack, kYellow, kGreen}},
        {INDEXTOOVERLAYMASK(3), 0, CLR_NONE, CLR_DEFAULT, {kRed, kBlack, kUnder, kUnder}},
        {ILD_BLEND25, 0, CLR_NONE, white, {0xFF3F3F, 0x3F3F3F, kUnder, kUnder}},
        {ILD_BLEND50, 0, CLR_NONE, white, {0xFF7F7F, 0x7F7F7F, kUnder, kUnder}},
        {ILD_SELECTED, 0, CLR_NONE, CLR_DEFAULT, {0x8F2A4B, 0x0F2A4B, kUnder, kUnder}},
        {ILD_BLEND50, 0, CLR_NONE, CLR_NONE, {kRed, kUnder, kUnder, kUnder}},
    };
    for (auto& c : cases)
        EXPECT_EQ(Draw(fList, 0, c.style, c.width, c.background, c.blend), c.pixels) << c.style;

    // The list's colour is what CLR_DEFAULT means from here on, so transparent pixels turn yellow.
    EXPECT_EQ(ImageList_SetBkColor(fList, yellow), CLR_NONE);
    EXPECT_EQ(ImageList_GetBkColor(fList), yellow);
    EXPECT_EQ(Draw(fList, 1), (Pixels{kYellow, kYellow, kYellow, kGreen}));
    EXPECT_FALSE(ImageList_Draw(fList, 2, Drawing(4, 1), 0, 0, ILD_NORMAL));
}

TEST_F(ImageLists, GiveAllImagesInOneBitmap) {
    // Nine pixels make 9 / 4 = 2 images, and the last pixel is dropped.
    EXPECT_EQ(Add({kRed, kClear, kRed, kRed, kGreen, kGreen, kGreen, kClear, kBlack}), 0);
    EXPECT_EQ(ImageList_GetImageCount(fList), 2);
    IMAGEINFO info;
    ASSERT_TRUE(ImageList_GetImageInfo(fList, 1, &info));
    EXPECT_EQ(info.rcImage.left, 4);
    EXPECT_EQ(info.rcImage.right, 8);

    // With them, a copy has as many images. It needs no mask, and then has black in its place.
    const HIMAGELIST copy = ImageList_Create(4, 1, ILC_MASK, 0, 0);
    const HIMAGELIST plain = ImageList_Create(4, 1, ILC_COLOR, 0, 0);
    for (HIMAGELIST list : {copy, plain}) {
        EXPECT_EQ(ImageList_Add(list, info.hbmImage, info.hbmMask), 0);
        EXPECT_EQ(ImageList_GetImageCount(list), 2);
    }
    EXPECT_EQ(Draw(copy, 1), (Pixels{kGreen, kGreen, kGreen, kUnder}));
    EXPECT_EQ(Draw(plain, 1), (Pixels{kGreen, kGreen, kGreen, kBlack}));
    // Without a mask the new image is opaque: its transparent pixel comes out as the black stored
    // there. The first 4 pixels of the bitmap are taken.
    EXPECT_TRUE(ImageList_Replace(copy, 1, info.hbmImage, nullptr));
    EXPECT_EQ(Draw(copy, 1), (Pixels{kRed, kBlack, kRed, kRed}));

    ASSERT_TRUE(ImageList_GetImageInfo(plain, 0, &info));
    EXPECT_FALSE(info.hbmMask);
    EXPECT_FALSE(ImageList_GetImageInfo(plain, 2, &info));
    EXPECT_FALSE(ImageList_Replace(copy, 2, info.hbmImage, nullptr));
    EXPECT_EQ(ImageList_Add(copy, Drawing(3, 9).GetBitmap(), nullptr), -1) << "too narrow";
    EXPECT_EQ(ImageList_Add(copy, nullptr, nullptr), -1);
    ImageList_Destroy(copy);
    ImageList_Destroy(plain);
}

TEST_F(ImageLists, LoseImages) {
    const Pixels red(4, kRed), green(4, kGreen), overlay{kBlack, kClear, kClear, kClear};
    for (auto& image : {red, green, overlay})
        Add(image);
    ImageList_SetOverlayImage(fList, 2, 1);
    // The later images move down by one, and the overlay follows its image from 2 to 1. Removing
    // that one too empties the overlay's place.
    EXPECT_TRUE(ImageList_Remove(fList, 0));
    EXPECT_FALSE(ImageList_Remove(fList, 2));
    EXPECT_EQ(Draw(fList, 0, INDEXTOOVERLAYMASK(1)), (Pixels{kBlack, kGreen, kGreen, kGreen}));
    EXPECT_TRUE(ImageList_Remove(fList, 1));
    EXPECT_EQ(Draw(fList, 0, INDEXTOOVERLAYMASK(1)), green);
    EXPECT_TRUE(ImageList_Remove(fList, -1));
    EXPECT_EQ(ImageList_GetImageCount(fList), 0);

    Add(red);
    EXPECT_FALSE(ImageList_SetIconSize(fList, 0, 1));
    // A new size empties the list. The same row of 4 pixels then makes two images of 2.
    EXPECT_TRUE(ImageList_SetIconSize(fList, 2, 1));
    EXPECT_EQ(ImageList_GetImageCount(fList), 0);
    Add(red);
    EXPECT_EQ(ImageList_GetImageCount(fList), 2);
}

TEST_F(ImageLists, MergeTwoImagesIntoOne) {
    Add({kRed, kRed, kClear, kClear});
    Add({kGreen, kGreen, kClear, kGreen});
    // The second image begins one pixel to the left and one row below, so the columns run from -1
    // to 3 and the width is 5. The first image moves right by one in the result.
    const HIMAGELIST merged = ImageList_Merge(fList, 0, fList, 1, -1, 1);
    int width, height;
    ASSERT_TRUE(ImageList_GetIconSize(merged, &width, &height));
    EXPECT_EQ(width, 5);
    EXPECT_EQ(height, 2);
    Drawing drawing(5, 2);
    EXPECT_TRUE(ImageList_Draw(merged, 0, drawing, 0, 0, ILD_NORMAL));
    EXPECT_EQ(drawing.GetPixels(),
              (Pixels{kWhite, kRed, kRed, kWhite, kWhite, kGreen, kGreen, kWhite, kGreen, kWhite}));
    ImageList_Destroy(merged);
    EXPECT_FALSE(ImageList_Merge(fList, 0, fList, 2, 0, 0));
}

TEST_F(ImageLists, TakeAndGiveIcons) {
    Add({kRed, kClear, kRed, kClear});
    Add({kClear, kClear, kClear, kGreen});
    ImageList_SetOverlayImage(fList, 1, 1);
    const HICON icon = ImageList_GetIcon(fList, 0, INDEXTOOVERLAYMASK(1));
    // -1 appends and gives the new index; an index equal to the count is refused, as with 3 below.
    EXPECT_EQ(ImageList_ReplaceIcon(fList, -1, icon), 2);
    EXPECT_EQ(ImageList_ReplaceIcon(fList, 0, icon), 0);
    EXPECT_EQ(ImageList_ReplaceIcon(fList, 3, icon), -1);
    EXPECT_EQ(Draw(fList, 2), (Pixels{kRed, kUnder, kRed, kGreen}));
    EXPECT_EQ(Draw(fList, 0), Draw(fList, 2));

    const HIMAGELIST small = ImageList_Create(2, 1, ILC_MASK, 0, 0);
    EXPECT_EQ(ImageList_ReplaceIcon(small, -1, icon), 0);
    constexpr uint32_t kBetweenRedAndGreen = 0x808000;
    // Halving the icon mixes pixels in pairs: red with a transparent one stays red, red with green
    // gives 0x808000.
    EXPECT_EQ(Draw(small, 0), (Pixels{kRed, kBetweenRedAndGreen, kUnder, kUnder}));
    ImageList_Destroy(small);
    EXPECT_TRUE(DestroyIcon(icon));
    EXPECT_EQ(ImageList_ReplaceIcon(fList, -1, icon), -1);
}

// A bare window at the corner of the screen, to drag over.
class Sheet {
public:
    Sheet() {
        WNDCLASS type{};
        type.lpfnWndProc = DefWindowProc;
        type.lpszClassName = "sheet";
        RegisterClass(&type);
        fWindow = CreateWindowEx(0, "sheet", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, nullptr,
                                 nullptr, nullptr, nullptr);
    }
    ~Sheet() { DestroyWindow(fWindow); }

private:
    HWND fWindow;
};

// The first pixels of the screen.
class DragImages : public ImageLists {
protected:
    DragImages() {
        // Eight colours from 0 to 7 tell the pixels apart, so one that shows the wrong neighbour
        // is noticed.
        for (int x = 0; x < 8; ++x)
            SetPixel(fScreen, x, 0, ColorOf(x));
        Add({kRed, kClear, kRed, kRed});
    }
    ~DragImages() override { ReleaseDC(nullptr, fScreen); }

    // What the person sees. The window's own pixels never change.
    Pixels GetScreen() const {
        Pixels pixels;
        for (int x = 0; x < 8; ++x) {
            EXPECT_EQ(GetPixel(fScreen, x, 0), ColorOf(x));
            pixels.push_back(ColorOf(testing_platform::GetSeenPixel({x, 0})));
        }
        return pixels;
    }

    const Pixels fEmpty{0, 1, 2, 3, 4, 5, 6, 7};
    const Sheet fSheet;
    const HDC fScreen = GetDC(nullptr);
};

TEST_F(DragImages, FloatOverTheScreen) {
    EXPECT_FALSE(ImageList_DragEnter(nullptr, 0, 0));
    ASSERT_TRUE(ImageList_BeginDrag(fList, 0, 1, 0));
    EXPECT_FALSE(ImageList_BeginDrag(fList, 0, 1, 0)) << "one at a time";
    EXPECT_FALSE(ImageList_DragMove(3, 0));
    EXPECT_EQ(GetScreen(), fEmpty);
    // The drag has its own copy, so it goes on without the list's images.
    ImageList_Remove(fList, -1);

    // The hot spot at 1 is taken off: at 3 the image starts at 2, and its transparent second pixel
    // shows the 3 beneath.
    EXPECT_TRUE(ImageList_DragEnter(nullptr, 3, 0));
    EXPECT_EQ(GetScreen(), (Pixels{0, 1, kRed, 3, kRed, kRed, 6, 7}));
    EXPECT_TRUE(ImageList_DragMove(4, 0));
    EXPECT_EQ(GetScreen(), (Pixels{0, 1, 2, kRed, 4, kRed, kRed, 7}));
    // The image starts at -2 - 1 = -3, so its fourth pixel falls on 0.
    EXPECT_TRUE(ImageList_DragMove(-2, 0)) << "its last pixel shows";
    EXPECT_EQ(GetScreen(), (Pixels{kRed, 1, 2, 3, 4, 5, 6, 7}));
    EXPECT_TRUE(ImageList_DragMove(-9, 0));
    EXPECT_EQ(GetScreen(), fEmpty);
    EXPECT_TRUE(ImageList_DragMove(5, 0));

    EXPECT_TRUE(ImageList_DragShowNolock(false));
    EXPECT_EQ(GetScreen(), fEmpty);
    // A move while hidden is remembered and shows at the next ImageList_DragShowNolock(true).
    EXPECT_TRUE(ImageList_DragMove(1, 0));
    EXPECT_EQ(GetScreen(), fEmpty);
    EXPECT_TRUE(ImageList_DragShowNolock(true));
    const Pixels atTheLeft{kRed, 1, kRed, kRed, 4, 5, 6, 7};
    EXPECT_EQ(GetScreen(), atTheLeft);

    POINT position, hotSpot;
    const HIMAGELIST list = ImageList_GetDragImage(&position, &hotSpot);
    EXPECT_EQ(Draw(list, 0), (Pixels{kRed, kUnder, kRed, kRed}));
    EXPECT_EQ(position.x, 1);
    EXPECT_EQ(hotSpot.x, 1);

    // The window must be the one that was entered; otherwise nothing changes.
    EXPECT_FALSE(ImageList_DragLeave(reinterpret_cast<HWND>(1)));
    EXPECT_EQ(GetScreen(), atTheLeft);
    EXPECT_TRUE(ImageList_DragLeave(nullptr));
    EXPECT_EQ(GetScreen(), fEmpty);
    EXPECT_FALSE(ImageList_DragLeave(nullptr));
    EXPECT_FALSE(ImageList_DragShowNolock(true));
    EXPECT_FALSE(ImageList_DragEnter(reinterpret_cast<HWND>(1), 1, 0));
    EXPECT_FALSE(ImageList_DragMove(2, 0));

    EXPECT_TRUE(ImageList_DragEnter(nullptr, 1, 0));
    EXPECT_EQ(GetScreen(), atTheLeft);
    // Ending also hides the image, and the list from ImageList_GetDragImage is gone with the drag.
    ImageList_EndDrag();
    EXPECT_EQ(GetScreen(), fEmpty);
    EXPECT_FALSE(ImageList_GetDragImage(nullptr, nullptr));
    EXPECT_FALSE(ImageList_GetImageCount(list));
}

}  // namespace
