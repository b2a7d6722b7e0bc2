#include <algorithm>
#include <cmath>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

#include "gdi/dib.h"
#include "gdi/format.h"
#include "kernel/wholefile.h"
#include "ole/automation/standarddispatch.h"
#include "ole/exchange/media.h"
#include "olectl.h"
#include "oleobject.h"
#include "user/desktop/clipboardforms.h"
#include "winbase.h"
#include "wingdi.h"
#include "winuser.h"

using namespace platform;

namespace {

constexpr StandardMember kMembers[] = {
    {"Handle", DISPID_PICT_HANDLE}, {"hPal", DISPID_PICT_HPAL},     {"Type", DISPID_PICT_TYPE},
    {"Width", DISPID_PICT_WIDTH},   {"Height", DISPID_PICT_HEIGHT}, {"Render", DISPID_PICT_RENDER},
};

// A file without a name, for what can only be loaded from files.
class ScratchFile {
public:
    ScratchFile() : fFile(memfd_create("picture", MFD_CLOEXEC)) {}
    ~ScratchFile() { close(fFile); }
    ScratchFile(const ScratchFile&) = delete;
    ScratchFile& operator=(const ScratchFile&) = delete;

    std::string GetPath() const { return "/proc/self/fd/" + std::to_string(fFile); }

private:
    const int fFile;
};

template <class T>
void Append(std::string& bytes, const T& value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

SIZE SizeOf(HBITMAP bitmap) {
    BITMAP info = {};
    GetObject(bitmap, sizeof info, &info);
    return {info.bmWidth, info.bmHeight};
}

// An image as files hold it, with as many bits for each pixel.
struct Image {
    Image(HBITMAP bitmap, WORD bits) {
        info.header.biSize = sizeof info.header;
        info.header.biWidth = SizeOf(bitmap).cx;
        info.header.biHeight = SizeOf(bitmap).cy;
        info.header.biPlanes = 1;
        info.header.biBitCount = bits;
        rows.resize((info.header.biWidth * bits + 31) / 32 * 4 * size_t(info.header.biHeight));
        const HDC dc = GetDC(nullptr);
        GetDIBits(dc, bitmap, 0, info.header.biHeight, rows.data(),
                  reinterpret_cast<BITMAPINFO*>(&info), DIB_RGB_COLORS);
        ReleaseDC(nullptr, dc);
    }

    struct {
        BITMAPINFOHEADER header = {};
        RGBQUAD colors[2] = {};
    } info;
    std::string rows;
};

std::string IconFile(HICON icon) {
    ICONINFO parts = {};
    if (!GetIconInfo(icon, &parts))
        return {};
    std::string bytes;
    if (parts.hbmColor) {
        const Image picture(parts.hbmColor, 24), mask(parts.hbmMask, 1);
        BITMAPINFOHEADER header = picture.info.header;
        header.biHeight *= 2;  // the mask follows
        for (const WORD word : {0, 1, 1})
            Append(bytes, word);
        Append(bytes, static_cast<BYTE>(header.biWidth));
        Append(bytes, static_cast<BYTE>(header.biHeight / 2));
        for (const WORD word : {0, 1, 24})
            Append(bytes, word);
        Append(bytes, static_cast<DWORD>(sizeof header + picture.rows.size() + mask.rows.size()));
        Append(bytes, static_cast<DWORD>(bytes.size() + sizeof(DWORD)));
        Append(bytes, header);
        bytes += picture.rows + mask.rows;
        DeleteObject(parts.hbmColor);
    }
    DeleteObject(parts.hbmMask);
    return bytes;
}

class Picture final : public Implements<IPicture, StandardDispatch<IPictureDisp>> {
public:
    Picture(const PICTDESC& description, bool ownsHandles, std::string original)
        : fDescription(description), fOwnsHandles(ownsHandles), fOriginal(std::move(original)) {}

    HRESULT get_Handle(UINT* handle) override { return *handle = Number(GetHandle()), S_OK; }
    HRESULT get_hPal(UINT* palette) override {
        *palette = fDescription.picType == UINT{PICTYPE_BITMAP} ? Number(fDescription.bmp.hpal) : 0;
        return S_OK;
    }
    HRESULT get_Type(SHORT* type) override { return *type = fDescription.picType, S_OK; }
    HRESULT get_Width(LONG* width) override { return *width = GetSize().cx, S_OK; }
    HRESULT get_Height(LONG* height) override { return *height = GetSize().cy, S_OK; }
    HRESULT Render(HDC dc, LONG x, LONG y, LONG cx, LONG cy, LONG xSource, LONG ySource,
                   LONG cxSource, LONG cySource, const RECT* metafileBounds) override;
    HRESULT set_hPal(UINT palette) override {
        if (fDescription.picType != UINT{PICTYPE_BITMAP})
            return E_FAIL;
        fDescription.bmp.hpal = reinterpret_cast<HPALETTE>(uintptr_t{palette});
        return S_OK;
    }
    HRESULT get_CurDC(HDC* dc) override { return *dc = fSelectedIn, S_OK; }
    HRESULT SelectPicture(HDC in, HDC* previous, UINT* bitmap) override;
    HRESULT get_KeepOriginalFormat(BOOL* keep) override { return *keep = fKeepsOriginal, S_OK; }
    HRESULT put_KeepOriginalFormat(BOOL keep) override { return fKeepsOriginal = keep, S_OK; }
    HRESULT PictureChanged() override {
        fOriginal.clear();
        return S_OK;
    }
    HRESULT SaveAsFile(IStream* stream, BOOL saveMemoryCopy, LONG* size) override;
    HRESULT get_Attributes(DWORD* attributes) override { return *attributes = 0, S_OK; }

protected:
    std::span<const StandardMember> GetMembers() const override { return kMembers; }
    HRESULT Get(DISPID member, VARIANT& value) override;
    HRESULT Put(DISPID member, const VARIANT& value) override;
    HRESULT CallMethod(DISPID member, const DISPPARAMS& arguments) override;

private:
    ~Picture() override;

    static UINT Number(const void* handle) {
        return static_cast<UINT>(reinterpret_cast<uintptr_t>(handle));
    }
    void* GetHandle() const;
    Ref<Metafile> GetMetafile() const;  // an enhanced one, null for other pictures
    SIZE GetSize() const;               // in hundredths of a millimetre
    void Draw(HDC dc, const RECT& place) const;

    PICTDESC fDescription;
    const bool fOwnsHandles;
    std::string fOriginal;  // the file that it was loaded from
    bool fKeepsOriginal = true;
    HDC fSelectedIn = nullptr;
};

Picture::~Picture() {
    if (!fOwnsHandles)
        return;
    switch (fDescription.picType) {
    case PICTYPE_BITMAP:
        DeleteObject(fDescription.bmp.hbitmap);
        if (fDescription.bmp.hpal)
            DeleteObject(fDescription.bmp.hpal);
        break;
    case PICTYPE_ICON: DestroyIcon(fDescription.icon.hicon); break;
    case PICTYPE_METAFILE: DeleteMetaFile(fDescription.wmf.hmeta); break;
    case PICTYPE_ENHMETAFILE: DeleteEnhMetaFile(fDescription.emf.hemf); break;
    default: break;
    }
}

void* Picture::GetHandle() const {
    switch (fDescription.picType) {
    case PICTYPE_BITMAP: return fDescription.bmp.hbitmap;
    case PICTYPE_ICON: return fDescription.icon.hicon;
    case PICTYPE_METAFILE: return fDescription.wmf.hmeta;
    case PICTYPE_ENHMETAFILE: return fDescription.emf.hemf;
    default: return nullptr;
    }
}

Ref<Metafile> Picture::GetMetafile() const {
    if (fDescription.picType == UINT{PICTYPE_ENHMETAFILE})
        return FromHandle<Metafile>(fDescription.emf.hemf);
    const auto& [older, width, height] = fDescription.wmf;
    return fDescription.picType == UINT{PICTYPE_METAFILE}
               ? PictureOf({MM_ANISOTROPIC, width, height, older})
               : nullptr;
}

SIZE Picture::GetSize() const {
    SIZE pixels = {};
    if (fDescription.picType == UINT{PICTYPE_BITMAP}) {
        pixels = SizeOf(fDescription.bmp.hbitmap);
    } else if (fDescription.picType == UINT{PICTYPE_ICON}) {
        ICONINFO parts = {};
        GetIconInfo(fDescription.icon.hicon, &parts);
        pixels = SizeOf(parts.hbmMask);
        if (parts.hbmColor)
            DeleteObject(parts.hbmColor);
        else
            pixels.cy /= 2;
        DeleteObject(parts.hbmMask);
    } else if (const Ref<Metafile> metafile = GetMetafile()) {
        return HimetricOf(*metafile);
    }
    return HimetricOf(pixels);
}

void Picture::Draw(HDC dc, const RECT& place) const {
    const int width = place.right - place.left, height = place.bottom - place.top;
    if (fDescription.picType == UINT{PICTYPE_BITMAP}) {
        const HDC source = CreateCompatibleDC(dc);
        const HGDIOBJ before = SelectObject(source, fDescription.bmp.hbitmap);
        const SIZE size = SizeOf(fDescription.bmp.hbitmap);
        StretchBlt(dc, place.left, place.top, width, height, source, 0, 0, size.cx, size.cy,
                   SRCCOPY);
        SelectObject(source, before);
        DeleteDC(source);
    } else if (fDescription.picType == UINT{PICTYPE_ICON}) {
        DrawIconEx(dc, place.left, place.top, fDescription.icon.hicon, width, height, 0, nullptr,
                   DI_NORMAL);
    } else if (const Ref<Metafile> metafile = GetMetafile()) {
        Do(dc, call::Play{metafile.Get(), place});
    }
}

// The whole picture is drawn so large that the wanted part fills the rectangle, and nothing else of
// it shows.
HRESULT Picture::Render(HDC dc, LONG x, LONG y, LONG cx, LONG cy, LONG xSource, LONG ySource,
                        LONG cxSource, LONG cySource, const RECT*) {
    if (!GetHandle())
        return S_OK;
    if (!cxSource || !cySource)
        return E_INVALIDARG;
    const SIZE size = GetSize();
    const double xScale = double(cx) / cxSource, yScale = -double(cy) / cySource;
    const double left = x - xSource * xScale, top = y - (size.cy - ySource) * yScale;
    const RECT whole = {static_cast<LONG>(std::lround(left)), static_cast<LONG>(std::lround(top)),
                        static_cast<LONG>(std::lround(left + size.cx * xScale)),
                        static_cast<LONG>(std::lround(top + size.cy * yScale))};
    const RECT target = {std::min(x, x + cx), std::min(y, y + cy), std::max(x, x + cx),
                         std::max(y, y + cy)};
    if (EqualRect(&whole, &target)) {
        Draw(dc, whole);
        return S_OK;
    }
    const int state = SaveDC(dc);
    if (!state)
        return E_FAIL;
    RECT seen;
    GetClipBox(dc, &seen);
    IntersectRect(&seen, &seen, &target);
    LPtoDP(dc, reinterpret_cast<POINT*>(&seen), 2);
    const HRGN region = CreateRectRgn(seen.left, seen.top, seen.right, seen.bottom);
    SelectClipRgn(dc, region);
    DeleteObject(region);
    Draw(dc, whole);
    RestoreDC(dc, state);
    return S_OK;
}

HRESULT Picture::SelectPicture(HDC in, HDC* previous, UINT* bitmap) {
    if (fDescription.picType != UINT{PICTYPE_BITMAP})
        return E_FAIL;
    const HGDIOBJ before = SelectObject(in, fDescription.bmp.hbitmap);
    if (!before)
        return E_FAIL;
    if (previous)
        *previous = fSelectedIn;
    if (bitmap)
        *bitmap = Number(before);
    fSelectedIn = in;
    return S_OK;
}

HRESULT Picture::SaveAsFile(IStream* stream, BOOL, LONG* size) {
    std::string bytes = fKeepsOriginal ? fOriginal : "";
    if (bytes.empty() && fDescription.picType == UINT{PICTYPE_BITMAP}) {
        bytes = ExportPicture(kBmp, ReadPicture(CF_BITMAP, fDescription.bmp.hbitmap));
    } else if (bytes.empty() && fDescription.picType == UINT{PICTYPE_ICON}) {
        bytes = IconFile(fDescription.icon.hicon);
    } else if (const Ref<Metafile> metafile = bytes.empty() ? GetMetafile() : nullptr) {
        bytes = metafile->ToBytes();
    }
    if (bytes.empty() && GetHandle())
        return E_FAIL;
    ULONG written = 0;
    const HRESULT result = stream->Write(bytes.data(), bytes.size(), &written);
    if (SUCCEEDED(result) && written != bytes.size())
        return STG_E_MEDIUMFULL;
    if (SUCCEEDED(result) && size)
        *size = written;
    return result;
}

HRESULT Picture::Get(DISPID member, VARIANT& value) {
    switch (member) {
    case DISPID_PICT_HANDLE: value.vt = VT_INT; return get_Handle(&value.uintVal);
    case DISPID_PICT_HPAL: value.vt = VT_INT; return get_hPal(&value.uintVal);
    case DISPID_PICT_TYPE: value.vt = VT_I2; return get_Type(&value.iVal);
    case DISPID_PICT_WIDTH: value.vt = VT_I4; return get_Width(&value.lVal);
    case DISPID_PICT_HEIGHT: value.vt = VT_I4; return get_Height(&value.lVal);
    default: return DISP_E_MEMBERNOTFOUND;
    }
}

HRESULT Picture::Put(DISPID member, const VARIANT& value) {
    Variant palette;
    if (member != DISPID_PICT_HPAL)
        return DISP_E_MEMBERNOTFOUND;
    const HRESULT result = VariantChangeType(&palette, &value, 0, VT_INT);
    return FAILED(result) ? result : set_hPal(palette.uintVal);
}

HRESULT Picture::CallMethod(DISPID member, const DISPPARAMS& arguments) {
    if (member != DISPID_PICT_RENDER)
        return DISP_E_MEMBERNOTFOUND;
    if (arguments.cArgs != 10)
        return DISP_E_BADPARAMCOUNT;
    LONG numbers[9];  // the context and eight places; the first comes last
    for (int i = 0; i < 9; ++i) {
        Variant number;
        const HRESULT result = VariantChangeType(&number, &arguments.rgvarg[9 - i], 0, VT_I4);
        if (FAILED(result))
            return result;
        numbers[i] = number.lVal;
    }
    return Render(reinterpret_cast<HDC>(uintptr_t(numbers[0])), numbers[1], numbers[2], numbers[3],
                  numbers[4], numbers[5], numbers[6], numbers[7], numbers[8], nullptr);
}

// Null for what is no BMP file, isn't all there or is compressed.
HBITMAP ReadBitmap(const std::string& file) {
    Reader reader(AsBytes(file));
    reader.Read(10);
    const DWORD start = reader.ReadDword();
    const std::optional<ImageInfo> info = ReadImageInfo(reader);
    if (!info)
        return nullptr;
    const size_t size = GetRowSize(info->header.biWidth, info->header.biBitCount, 4) *
                        std::abs(info->header.biHeight);
    if (start > file.size() || size > file.size() - start)
        return nullptr;
    const HDC dc = GetDC(nullptr);
    const HBITMAP bitmap = CreateDIBitmap(dc, &info->header, CBM_INIT, file.data() + start,
                                          &info->Get(), DIB_RGB_COLORS);
    ReleaseDC(nullptr, dc);
    return bitmap;
}

}  // namespace

HRESULT OleCreatePictureIndirect(const PICTDESC* description, REFIID iid, BOOL own,
                                 void** picture) {
    if (!picture)
        return E_POINTER;
    *picture = nullptr;
    PICTDESC made = {};
    if (description)
        made = *description;
    if (made.picType > UINT{PICTYPE_ENHMETAFILE})
        return E_INVALIDARG;
    return Held<IPicture>(new Picture(made, own, {}))->QueryInterface(iid, picture);
}

HRESULT OleLoadPicture(IStream* stream, LONG size, BOOL, REFIID iid, void** picture) {
    if (!picture || !stream || size < 0)
        return E_INVALIDARG;
    *picture = nullptr;
    std::string bytes = ReadStream(stream, size ? size : SIZE_MAX).value_or("");
    const ScratchFile file;
    const std::string path = file.GetPath();
    if (!WriteWholeFile(path, bytes))
        return E_OUTOFMEMORY;

    PICTDESC made = {};
    using namespace std::string_view_literals;
    if (bytes.starts_with("BM")) {
        made.picType = PICTYPE_BITMAP;
        made.bmp.hbitmap = ReadBitmap(bytes);
    } else if (bytes.starts_with("\0\0\1\0"sv) || bytes.starts_with("\0\0\2\0"sv)) {
        made.picType = PICTYPE_ICON;
        made.icon.hicon = static_cast<HICON>(static_cast<void*>(
            LoadImage(nullptr, path.c_str(), IMAGE_ICON, 0, 0, LR_LOADFROMFILE)));
    } else {
        made.picType = PICTYPE_ENHMETAFILE;
        made.emf.hemf = GetEnhMetaFile(path.c_str());
    }
    if (!made.emf.hemf)
        return E_FAIL;
    return Held<IPicture>(new Picture(made, true, std::move(bytes)))->QueryInterface(iid, picture);
}
