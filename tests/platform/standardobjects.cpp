#include <gtest/gtest.h>

#include <string>

#include "ole2.h"
#include "oledlg.h"
#include "oleobject.h"
#include "testing.h"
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

// --- Pictures ---

// As much of a stream as pictures need.
class MemoryStream final : public Implements<IStream> {
public:
    explicit MemoryStream(std::string bytes = {}) : bytes(std::move(bytes)) {}

    HRESULT Read(void* buffer, ULONG size, ULONG* read) override {
        *read = bytes.copy(static_cast<char*>(buffer), size, fPlace);
        fPlace += *read;
        return S_OK;
    }
    HRESULT Write(const void* data, ULONG size, ULONG* written) override {
        bytes.append(static_cast<const char*>(data), *written = size);
        return S_OK;
    }
    HRESULT Seek(LARGE_INTEGER, DWORD, ULARGE_INTEGER*) override { return E_NOTIMPL; }
    HRESULT SetSize(ULARGE_INTEGER) override { return E_NOTIMPL; }
    HRESULT CopyTo(IStream*, ULARGE_INTEGER, ULARGE_INTEGER*, ULARGE_INTEGER*) override {
        return E_NOTIMPL;
    }
    HRESULT Commit(DWORD) override { return E_NOTIMPL; }
    HRESULT Revert() override { return E_NOTIMPL; }
    HRESULT LockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override { return E_NOTIMPL; }
    HRESULT UnlockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override { return E_NOTIMPL; }
    HRESULT Stat(STATSTG*, DWORD) override { return E_NOTIMPL; }
    HRESULT Clone(IStream**) override { return E_NOTIMPL; }

    std::string bytes;

private:
    size_t fPlace = 0;
};

// A context with 96 x 96 white pixels.
struct Canvas {
    Canvas() {
        const HDC screen = GetDC(nullptr);
        bitmap = CreateCompatibleBitmap(screen, 96, 96);
        ReleaseDC(nullptr, screen);
        SelectObject(dc, bitmap);
        PatBlt(dc, 0, 0, 96, 96, WHITENESS);
    }
    ~Canvas() {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP bitmap;
};

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255), kWhite = RGB(255, 255, 255);

// 48 x 24 pixels, red on the left and blue on the right.
void DrawFlag(HDC dc) {
    for (const auto& [left, color] : {std::pair(0, kRed), std::pair(24, kBlue)}) {
        const RECT half = {left, 0, left + 24, 24};
        const HBRUSH brush = CreateSolidBrush(color);
        FillRect(dc, &half, brush);
        DeleteObject(brush);
    }
}

HBITMAP NewFlag() {
    Canvas canvas;
    DrawFlag(canvas.dc);
    const HBITMAP flag = CreateBitmap(48, 24, 1, 32, nullptr);
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, flag);
    BitBlt(dc, 0, 0, 48, 24, canvas.dc, 0, 0, SRCCOPY);
    DeleteDC(dc);
    return flag;
}

Held<IPicture> NewPicture(const PICTDESC& description) {
    Held<IPicture> picture;
    EXPECT_EQ(OleCreatePictureIndirect(&description, IID_IPicture, TRUE, picture.ReceiveAny()),
              S_OK);
    return picture;
}

// The picture as it is, at twice its size, and its right half alone.
void ExpectFlag(IPicture* picture) {
    LONG width, height;
    EXPECT_EQ(picture->get_Width(&width), S_OK);
    EXPECT_EQ(picture->get_Height(&height), S_OK);
    EXPECT_NEAR(width, 1270, 30);
    EXPECT_NEAR(height, 635, 30);
    Canvas canvas;
    EXPECT_EQ(picture->Render(canvas.dc, 0, 0, 96, 48, 0, height, width, -height, nullptr), S_OK);
    EXPECT_EQ(GetPixel(canvas.dc, 40, 40), kRed);
    EXPECT_EQ(GetPixel(canvas.dc, 60, 40), kBlue);
    EXPECT_EQ(GetPixel(canvas.dc, 60, 60), kWhite);
    EXPECT_EQ(
        picture->Render(canvas.dc, 40, 60, 20, 20, width / 2, height, width / 2, -height, nullptr),
        S_OK);
    EXPECT_EQ(GetPixel(canvas.dc, 44, 70), kBlue);
    EXPECT_EQ(GetPixel(canvas.dc, 35, 70), kWhite);
}

TEST(StandardPictures, DrawAndSaveAllKinds) {
    PICTDESC bitmap = {.cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_BITMAP, .bmp = {}};
    bitmap.bmp.hbitmap = NewFlag();
    PICTDESC icon = {.cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_ICON, .icon = {}};
    ICONINFO parts = {TRUE, 0, 0, CreateBitmap(48, 24, 1, 1, nullptr), NewFlag()};
    icon.icon.hicon = CreateIconIndirect(&parts);
    DeleteObject(parts.hbmMask);
    DeleteObject(parts.hbmColor);
    PICTDESC metafile = {
        .cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_ENHMETAFILE, .emf = {}};
    const RECT frame = {0, 0, 1270, 635};
    const HDC dc = CreateEnhMetaFile(nullptr, nullptr, &frame, nullptr);
    DrawFlag(dc);
    metafile.emf.hemf = CloseEnhMetaFile(dc);
    PICTDESC older = {.cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_METAFILE, .wmf = {}};
    const HDC olderDC = CreateMetaFile(nullptr);
    SetWindowExtEx(olderDC, 48, 24, nullptr);
    DrawFlag(olderDC);
    older.wmf = {CloseMetaFile(olderDC), frame.right, frame.bottom};

    for (const PICTDESC& description : {bitmap, icon, metafile, older}) {
        SCOPED_TRACE(description.picType);
        const Held<IPicture> picture = NewPicture(description);
        ASSERT_TRUE(picture);
        ExpectFlag(picture.Get());
        const Held<MemoryStream> stream(new MemoryStream);
        LONG size = 0;
        EXPECT_EQ(picture->SaveAsFile(stream.Get(), TRUE, &size), S_OK);
        EXPECT_EQ(size, stream->bytes.size());
        Held<IPicture> loaded;
        ASSERT_EQ(OleLoadPicture(stream.Get(), 0, FALSE, IID_IPicture, loaded.ReceiveAny()), S_OK);
        SHORT type;
        EXPECT_EQ(loaded->get_Type(&type), S_OK);
        const bool isOlder = description.picType == UINT{PICTYPE_METAFILE};
        EXPECT_EQ(type, isOlder ? UINT{PICTYPE_ENHMETAFILE} : description.picType);
        ExpectFlag(loaded.Get());
        // It saves itself as it came.
        const Held<MemoryStream> again(new MemoryStream);
        EXPECT_EQ(loaded->SaveAsFile(again.Get(), TRUE, &size), S_OK);
        EXPECT_EQ(again->bytes, stream->bytes);
    }
    BITMAP gone;
    EXPECT_EQ(GetObject(bitmap.bmp.hbitmap, sizeof gone, &gone), 0) << "the picture owned it";
}

TEST(StandardPictures, HaveASizeWhateverTheirFileSays) {
    const RECT frame = {INT_MIN, 0, INT_MAX, 5};
    PICTDESC metafile = {
        .cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_ENHMETAFILE, .emf = {}};
    metafile.emf.hemf = CloseEnhMetaFile(CreateEnhMetaFile(nullptr, nullptr, &frame, nullptr));
    const Held<IPicture> picture = NewPicture(metafile);
    LONG width, height;
    EXPECT_EQ(picture->get_Width(&width), S_OK);
    EXPECT_EQ(picture->get_Height(&height), S_OK);
    EXPECT_EQ(width, INT_MAX);
    EXPECT_EQ(height, 5);
}

TEST(StandardPictures, AreCalledByNumber) {
    PICTDESC description = {
        .cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_BITMAP, .bmp = {}};
    description.bmp.hbitmap = NewFlag();
    const auto picture = Held<IDispatch>::From(NewPicture(description).Get());
    ASSERT_TRUE(picture);
    Canvas canvas;
    const LONG places[] = {static_cast<LONG>(reinterpret_cast<uintptr_t>(canvas.dc)),
                           0,
                           0,
                           48,
                           24,
                           0,
                           635,
                           1270,
                           -635};
    VARIANT arguments[10] = {};
    for (int i = 0; i < 9; ++i) {
        arguments[9 - i].vt = VT_I4;
        arguments[9 - i].lVal = places[i];
    }
    DISPPARAMS all = {arguments, nullptr, 10, 0};
    EXPECT_EQ(picture->Invoke(DISPID_PICT_RENDER, IID_NULL, 0, DISPATCH_METHOD, &all, nullptr,
                              nullptr, nullptr),
              S_OK);
    EXPECT_EQ(GetPixel(canvas.dc, 40, 10), kBlue);
    DISPID put = DISPID_PROPERTYPUT;
    DISPPARAMS one = {arguments, &put, 1, 1};
    EXPECT_EQ(picture->Invoke(DISPID_PICT_WIDTH, IID_NULL, 0, DISPATCH_PROPERTYPUT, &one, nullptr,
                              nullptr, nullptr),
              DISP_E_MEMBERNOTFOUND);
}

TEST(StandardPictures, RefuseWhatTheyCantShow) {
    Held<IPicture> picture;
    const Held<MemoryStream> text(new MemoryStream("BM is no picture"));
    EXPECT_EQ(OleLoadPicture(text.Get(), 0, FALSE, IID_IPicture, picture.ReceiveAny()), E_FAIL);
    EXPECT_FALSE(picture);
    PICTDESC description = {
        .cbSizeofstruct = sizeof(PICTDESC), .picType = PICTYPE_ENHMETAFILE + 1, .wmf = {}};
    EXPECT_EQ(OleCreatePictureIndirect(&description, IID_IPicture, TRUE, picture.ReceiveAny()),
              E_INVALIDARG);
    ASSERT_EQ(OleCreatePictureIndirect(nullptr, IID_IPicture, TRUE, picture.ReceiveAny()), S_OK);
    SHORT type;
    EXPECT_EQ(picture->get_Type(&type), S_OK);
    EXPECT_EQ(type, PICTYPE_NONE);
}

// --- The box for a busy program ---

TEST(BusyDialog, AsksWhatToDo) {
    OLEUIBUSY busy = {};
    busy.cbStruct = sizeof busy;
    busy.lpszCaption = "Orders";
    HWND shown = nullptr;
    busy.lphWndDialog = &shown;
    for (const auto& [button, answer] :
         {std::pair(IDRETRY, OLEUI_BZ_RETRYSELECTED), std::pair(IDCANCEL, OLEUI_CANCEL)}) {
        testing_platform::AnswerDialogs(
            [&, button = button](const testing_platform::ModalDialog& dialog) {
                EXPECT_EQ(dialog.caption, "Orders");
                EXPECT_EQ(dialog.window, shown);
                return button;
            });
        EXPECT_EQ(OleUIBusy(&busy), answer);
    }
    busy.hTask = reinterpret_cast<HTASK>(uintptr_t{0x7FFFFFFF});
    EXPECT_EQ(OleUIBusy(&busy), OLEUI_BZERR_HTASKINVALID);
    testing_platform::AnswerDialogs({});
}

}  // namespace
