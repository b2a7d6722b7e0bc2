/*
 * Checks picture objects by drawing them into a small canvas and reading a pixel back. Tests make
 * a square, an icon or a drawing of 24 pixels, wrap it in a picture and then clear the source, so
 * that what still shows must belong to the picture itself. The last tests reach such an object by
 * name through IDispatch and compare its answers with those of the direct interface.
 */
#include "volepicture.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>
#include <vector>

#include "ole2.h"
#include "oleobject.h"
#include "shown.h"
#include "vbuffer.h"
#include "vicon.h"
#include "vmetafile.h"
#include "vpalette.h"

using platform::Held;

namespace {

// What a picture shows, drawn into 24 x 24 pixels.
struct Canvas {
    // All is painted white first, so a picture that draws nothing fails the color check.
    Canvas() {
        ::SelectObject(dc, bitmap.GetHandle());
        ::PatBlt(dc, 0, 0, 24, 24, WHITENESS);
    }
    // Runs before the members are destroyed, so the context lets go of the bitmap before that
    // ends.
    ~Canvas() { ::DeleteDC(dc); }

    const VBitmap bitmap{24, 24, 1, 32};
    const HDC dc = ::CreateCompatibleDC(nullptr);
};

template <class Picture>
void ExpectToShow(Picture& picture, COLORREF color) {
    Canvas canvas;
    VRect bounds(1, 2, 3, 4);
    const long width = picture.GetWidth(), height = picture.GetHeight();
    // Sizes are in hundredths of a millimeter: at 96 pixels per inch, 24 pixels are 24 * 2540 / 96
    // = 635.
    EXPECT_NEAR(width, 635, 30) << "24 pixels";
    EXPECT_EQ(width, height);
    // The source starts at its full height and runs by a negative one, because the y axis of a
    // picture points up.
    EXPECT_TRUE(picture.Render(canvas.dc, 0, 0, 24, 24, 0, height, width, -height, bounds));
    EXPECT_EQ(::GetPixel(canvas.dc, 12, 12), color);
    EXPECT_EQ(bounds, VRect(1, 2, 3, 4));
}

TEST(VIPicture, ShowsCopiesOfLibraryPictures) {
    VBitmap bitmap = MakeSquare(24, kRed);
    VIcon icon(MakeSquare(24, kBlue), VPoint(), true);
    VMetafile metafile;
    VCanvas* drawing = metafile.Create(nullptr, nullptr, nullptr, nullptr, nullptr);
    const VBrush brush = MakeBrush(kRed);
    drawing->FillRectangle(VRect(0, 0, 100, 100), &brush);
    metafile.Close(true);

    VIPicture ofBitmap(bitmap), ofIcon(icon), ofMetafile(metafile, 24, 24);
    for (const auto& [picture, handle] :
         {std::pair<VIPicture&, void*>(ofBitmap, bitmap.GetHandle()),
          {ofIcon, icon.GetHandle()},
          {ofMetafile, metafile.GetHandle()}}) {
        EXPECT_NE(picture.GetHandle(), 0);
        // A handle other than the source's shows that the picture has made a copy.
        EXPECT_NE(picture.GetHandle(), reinterpret_cast<uintptr_t>(handle));
    }
    bitmap.Clear();
    icon.Clear();
    metafile.Clear();
    EXPECT_EQ(ofBitmap.GetType(), PICTYPE_BITMAP);
    ExpectToShow(ofBitmap, kRed);
    EXPECT_EQ(ofIcon.GetType(), PICTYPE_ICON);
    EXPECT_EQ(ofMetafile.GetType(), PICTYPE_ENHMETAFILE);
    ExpectToShow(ofMetafile, kRed);
}

TEST(VIPicture, HasTheColorsOfABitmapsPalette) {
    VBuffer image;
    ASSERT_TRUE(MakeSquare(24, kRed).Save(image, 8));
    VBitmap bitmap(image);
    const VIPicture picture(bitmap);
    bitmap.Clear();
    const auto palette = reinterpret_cast<HPALETTE>(uintptr_t{picture.GetHPal()});
    // Without a buffer the call returns the number of entries, which gives the vector its size.
    std::vector<PALETTEENTRY> colors(::GetPaletteEntries(palette, 0, 0, nullptr));
    ASSERT_FALSE(colors.empty());
    EXPECT_EQ(::GetPaletteEntries(palette, 0, 999, colors.data()), colors.size());
    EXPECT_EQ(::GetPaletteEntries(palette, 999, 1, colors.data()), 0);
    EXPECT_TRUE(std::ranges::any_of(colors, [](const PALETTEENTRY& color) {
        return RGB(color.peRed, color.peGreen, color.peBlue) == kRed;
    }));
}

TEST(VIPicture, OwnsItsHandlesIfToldSo) {
    for (const bool own : {false, true}) {
        const HBITMAP bitmap = ::CreateBitmap(4, 4, 1, 32, nullptr);
        VPictDesc description;
        description.type = VPictureType::Bitmap;
        description.handle = bitmap;
        delete VIPicture::CreatePictureIndirect(description, own);
        // DeleteObject fails for a handle that is already gone, so its result tells whether the
        // picture has deleted the bitmap.
        EXPECT_EQ(::DeleteObject(bitmap), !own);
    }
    VPictDesc strange;
    strange.type = static_cast<VPictureType>(9);
    EXPECT_EQ(VIPicture(strange, true).GetType(), PICTYPE_NONE);
}

Held<IStream> NewStream() {
    Held<IStream> stream;
    EXPECT_EQ(::CreateStreamOnHGlobal(nullptr, TRUE, stream.Receive()), S_OK);
    return stream;
}

TEST(VIPicture, IsSavedAndLoaded) {
    VIPicture picture(MakeSquare(24, kBlue));
    const Held<IStream> stream = NewStream();
    long size = 0;
    EXPECT_TRUE(picture.SaveAsFile(stream.Get(), true, size));
    // The pixels alone take 24 * 24 * 3 = 1728 bytes, and headers come on top.
    EXPECT_GT(size, 24 * 24 * 3);
    // Saving leaves the stream behind the last byte, so nothing can be read before the Seek.
    EXPECT_EQ(VIPicture::LoadPicture(stream.Get(), 0, false), nullptr) << "at its end";
    stream->Seek({}, STREAM_SEEK_SET, nullptr);
    const std::unique_ptr<VIPicture> loaded(VIPicture::LoadPicture(stream.Get(), size, false));
    ASSERT_TRUE(loaded);
    ExpectToShow(*loaded, kBlue);

    VIPicture shared;
    // Assignment shares one object, so a change through either picture is seen by the other.
    shared = *loaded;
    EXPECT_TRUE(shared.SetKeepOriginalFormat(false));
    EXPECT_FALSE(loaded->GetKeepOriginalFormat());
}

TEST(VIPicture, AnswersNothingWithoutAnObject) {
    VIPicture none(static_cast<IPicture*>(nullptr));
    // The combined bits are 0 just when all three answers are.
    EXPECT_EQ(none.GetType() | none.GetWidth() | none.GetHandle(), 0);
    EXPECT_FALSE(none.GetIPicture());
    EXPECT_FALSE(none.GetIDispatch());
    EXPECT_EQ(none.GetPictureDisp().GetType(), 0);
    long size = 5;
    EXPECT_FALSE(none.SaveAsFile(NewStream().Get(), true, size));
    EXPECT_EQ(size, 5);
    HDC dc = nullptr;
    unsigned int bitmap = 7;
    EXPECT_FALSE(none.SelectPicture(nullptr, dc, bitmap));
    EXPECT_EQ(bitmap, 7);
}

// --- Pictures driven by name ---

TEST(VPictureDisp, DrivesTheObjectOfAPicture) {
    VIPicture picture(MakeSquare(24, kRed));
    VPictureDisp driver = picture.GetPictureDisp();
    EXPECT_EQ(driver.GetHandle(), static_cast<int>(picture.GetHandle()));
    EXPECT_EQ(driver.GetType(), PICTYPE_BITMAP);
    ExpectToShow(driver, kRed);
    // The chain stops at the first success, so false means that all three setters failed.
    EXPECT_FALSE(driver.SetWidth(5) || driver.SetType(3) || driver.SetHandle(0));
    EXPECT_TRUE(driver.SetHPal(0));

    _Picture other;
    // A number holds no object, so the driver is left empty.
    other = VVariant(3);
    EXPECT_EQ(other.GetType(), 0);
    other = picture.GetIDispatch();
    EXPECT_EQ(other.GetHandle(), driver.GetHandle());
}

TEST(StdPicture, IsCreatedByItsName) {
    StdPicture picture;
    ASSERT_TRUE(picture.Create());
    EXPECT_EQ(picture.GetObjectClassID(), "StdPicture");
    EXPECT_EQ(picture.GetType(), PICTYPE_NONE);
    EXPECT_EQ(picture.GetErrorInfo().GetCode(), VOleAutomationErrorInfo::Success);
}

}  // namespace
