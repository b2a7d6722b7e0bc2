#include "ole/exchange/media.h"

#include <algorithm>
#include <cmath>

#include "gdi/bytes.h"
#include "gdi/desktop.h"
#include "kernel/blocks.h"
#include "kernel/text.h"
#include "oleidl.h"
#include "oleobject.h"
#include "user/desktop/clipboardforms.h"
#include "winbase.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr double kHimetricPerInch = 2540;
constexpr DWORD kStorageMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

// The picture that a block tells of; nothing when it is none.
std::optional<METAFILEPICT> ReadPict(HGLOBAL block) {
    METAFILEPICT pict;
    const std::string bytes = ReadBlock(block);
    if (bytes.size() < sizeof pict)
        return {};
    std::memcpy(&pict, bytes.data(), sizeof pict);
    return pict;
}

SIZE SizeOf(const METAFILEPICT& pict) {
    const auto convert = [&](LONG extent) {
        constexpr double kPerUnit[] = {kHimetricPerInch / 96, 10, 1, 25.4, 2.54, 2540. / 1440};
        const bool isFixed = pict.mm >= MM_TEXT && pict.mm < MM_ISOTROPIC;
        const double size =
            std::abs(static_cast<double>(extent)) * (isFixed ? kPerUnit[pict.mm - MM_TEXT] : 1);
        return size ? static_cast<LONG>(std::min<double>(size, INT32_MAX)) : LONG{2540};
    };
    return {convert(pict.xExt), convert(pict.yExt)};
}

std::optional<std::string> BytesOfMetafile(HANDLE handle) {
    const Ref<Metafile> metafile = FromHandle<Metafile>(handle);
    return metafile ? std::optional(metafile->ToBytes()) : std::nullopt;
}

std::optional<std::string> BytesOfPict(HGLOBAL block) {
    const std::optional<METAFILEPICT> pict = ReadPict(block);
    const auto calls = pict ? BytesOfMetafile(pict->hMF) : std::nullopt;
    if (!calls)
        return {};
    ByteWriter writer;
    for (const LONG value : {pict->mm, pict->xExt, pict->yExt})
        writer.Put(value);
    return writer.GetBytes() + *calls;
}

std::optional<std::string> BytesOfStorage(IStorage* storage) {
    Held<ILockBytes> bytes;
    Held<IStorage> copy;
    CreateILockBytesOnHGlobal(nullptr, TRUE, bytes.Receive());
    HRESULT result =
        StgCreateDocfileOnILockBytes(bytes.Get(), STGM_CREATE | kStorageMode, 0, copy.Receive());
    if (SUCCEEDED(result))
        result = storage->CopyTo(0, nullptr, nullptr, copy.Get());
    if (SUCCEEDED(result))
        result = copy->Commit(STGC_DEFAULT);
    STATSTG info;
    if (FAILED(result) || FAILED(bytes->Stat(&info, STATFLAG_NONAME)))
        return {};
    std::string all(info.cbSize.QuadPart, '\0');
    ULONG read = 0;
    return SUCCEEDED(bytes->ReadAt({}, all.data(), all.size(), &read)) && read == all.size()
               ? std::optional(std::move(all))
               : std::nullopt;
}

HGLOBAL MakePict(LONG mode, SIZE extent, HMETAFILE metafile) {
    const METAFILEPICT pict = {mode, extent.cx, extent.cy, metafile};
    const HGLOBAL block = MakeBlock({reinterpret_cast<const char*>(&pict), sizeof pict});
    if (!block)
        DeleteMetaFile(metafile);
    return block;
}

HGLOBAL PictFromBytes(std::string_view bytes) {
    ByteReader reader(bytes);
    METAFILEPICT pict;
    reader.Get(pict.mm);
    reader.Get(pict.xExt);
    reader.Get(pict.yExt);
    const Ref<Metafile> calls =
        reader.HasFailed() ? nullptr : Metafile::FromBytes(bytes.substr(3 * sizeof(LONG)));
    if (!calls || calls->enhanced)
        return nullptr;
    return MakePict(pict.mm, {pict.xExt, pict.yExt}, static_cast<HMETAFILE>(MakeHandle(calls)));
}

HRESULT StorageFromBytes(std::string_view bytes, IStorage** storage) {
    Held<ILockBytes> own;
    const HRESULT result = CreateILockBytesOnHGlobal(MakeBlock(bytes), TRUE, own.Receive());
    return SUCCEEDED(result)
               ? StgOpenStorageOnILockBytes(own.Get(), nullptr, kStorageMode, nullptr, 0, storage)
               : result;
}

HGLOBAL OlderFrom(const Ref<Metafile>& picture) {
    const SIZE size = HimetricOf(*picture);
    const HDC dc = CreateMetaFile(nullptr);
    SetWindowOrgEx(dc, 0, 0, nullptr);
    SetWindowExtEx(dc, size.cx, size.cy, nullptr);
    Do(dc, call::Play{picture.Get(), {0, 0, size.cx, size.cy}});
    return MakePict(MM_ANISOTROPIC, size, CloseMetaFile(dc));
}

HBITMAP BitmapFrom(const Ref<Metafile>& picture) {
    const SIZE size = PixelsOf(HimetricOf(*picture));
    const HDC screen = GetDC(nullptr), dc = CreateCompatibleDC(screen);
    const HBITMAP bitmap = CreateCompatibleBitmap(screen, size.cx, size.cy);
    const HGDIOBJ before = SelectObject(dc, bitmap);
    PatBlt(dc, 0, 0, size.cx, size.cy, WHITENESS);
    Do(dc, call::Play{picture.Get(), {0, 0, size.cx, size.cy}});
    SelectObject(dc, before);
    DeleteDC(dc);
    ReleaseDC(nullptr, screen);
    return bitmap;
}

}  // namespace

SIZE PixelsOf(SIZE himetric) {
    const SIZE scale = GetScreenDevice().pixelsPerInch;
    return {static_cast<LONG>(std::lround(himetric.cx / kHimetricPerInch * scale.cx)),
            static_cast<LONG>(std::lround(himetric.cy / kHimetricPerInch * scale.cy))};
}

SIZE HimetricOf(SIZE pixels) {
    const SIZE scale = GetScreenDevice().pixelsPerInch;
    return {static_cast<LONG>(std::lround(pixels.cx * kHimetricPerInch / scale.cx)),
            static_cast<LONG>(std::lround(pixels.cy * kHimetricPerInch / scale.cy))};
}

SIZE HimetricOf(const Metafile& picture) {
    const auto distance = [](LONG from, LONG to) {
        return static_cast<LONG>(std::clamp<int64_t>(int64_t{to} - from, 0, INT32_MAX));
    };
    const RECT& frame = picture.frame;  // files may hold any numbers
    return {distance(frame.left, frame.right), distance(frame.top, frame.bottom)};
}

std::optional<std::string> ReadStream(IStream* stream, size_t most) {
    std::string bytes;
    char buffer[0x4000];
    for (ULONG read = 1; read && bytes.size() < most;) {
        if (FAILED(stream->Read(buffer, std::min(sizeof buffer, most - bytes.size()), &read)))
            return {};
        bytes.append(buffer, read);
    }
    return bytes;
}

DWORD HandleMediumOf(CLIPFORMAT format) {
    switch (format) {
    case CF_METAFILEPICT: return TYMED_MFPICT;
    case CF_ENHMETAFILE: return TYMED_ENHMF;
    case CF_BITMAP: return TYMED_GDI;
    case CF_PALETTE: return TYMED_NULL;  // nobody needs them
    default: return TYMED_HGLOBAL;
    }
}

std::optional<std::string> BytesOf(const FORMATETC& format, const STGMEDIUM& medium) {
    switch (medium.tymed) {
    case TYMED_HGLOBAL:
        return GlobalFlags(medium.hGlobal) == GMEM_INVALID_HANDLE
                   ? std::nullopt
                   : std::optional(ReadBlock(medium.hGlobal));
    case TYMED_ISTREAM: {
        Held<IStream> all;  // the holder's own position stays
        return SUCCEEDED(medium.pstm->Clone(all.Receive())) &&
                       SUCCEEDED(all->Seek({}, STREAM_SEEK_SET, nullptr))
                   ? ReadStream(all.Get())
                   : std::nullopt;
    }
    case TYMED_ISTORAGE: return BytesOfStorage(medium.pstg);
    case TYMED_MFPICT: return BytesOfPict(medium.hMetaFilePict);
    case TYMED_ENHMF: return BytesOfMetafile(medium.hEnhMetaFile);
    case TYMED_GDI: {
        Medium image;
        image.hGlobal = format.cfFormat == CF_BITMAP
                            ? MakePicture(CF_DIB, ReadPicture(CF_BITMAP, medium.hBitmap))
                            : nullptr;
        image.tymed = image.hGlobal ? TYMED_HGLOBAL : TYMED_NULL;
        return image.hGlobal ? std::optional(ReadBlock(image.hGlobal)) : std::nullopt;
    }
    default: return {};
    }
}

HRESULT MediumOf(const FORMATETC& format, std::string_view bytes, STGMEDIUM& medium) {
    medium = {};
    const DWORD possible = HandleMediumOf(format.cfFormat);
    const DWORD others = possible == TYMED_HGLOBAL ? TYMED_ISTREAM | TYMED_ISTORAGE : 0;
    const DWORD wanted = format.tymed & (possible | others);
    if (!wanted)
        return DV_E_TYMED;
    medium.tymed = wanted & -wanted;
    HRESULT result = S_OK;
    switch (medium.tymed) {
    case TYMED_HGLOBAL: medium.hGlobal = MakeBlock(bytes); break;
    case TYMED_ISTREAM: result = CreateStreamOnHGlobal(MakeBlock(bytes), TRUE, &medium.pstm); break;
    case TYMED_ISTORAGE: result = StorageFromBytes(bytes, &medium.pstg); break;
    case TYMED_MFPICT: medium.hMetaFilePict = PictFromBytes(bytes); break;
    case TYMED_ENHMF:
        if (const Ref<Metafile> metafile = Metafile::FromBytes(bytes); metafile)
            medium.hEnhMetaFile = static_cast<HENHMETAFILE>(MakeHandle(metafile));
        break;
    default: {
        Medium image;
        image.tymed = TYMED_HGLOBAL;
        image.hGlobal = MakeBlock(bytes);
        medium.hBitmap =
            static_cast<HBITMAP>(MakePicture(CF_BITMAP, ReadPicture(CF_DIB, image.hGlobal)));
    }
    }
    if (SUCCEEDED(result) && medium.hGlobal)
        return S_OK;
    medium = {};
    return FAILED(result) ? result : DV_E_FORMATETC;
}

constexpr CLIPFORMAT kPictureFormats[] = {CF_METAFILEPICT, CF_ENHMETAFILE, CF_DIB, CF_BITMAP};

std::span<const CLIPFORMAT> GetPictureFormats() {
    return kPictureFormats;
}

bool IsPicture(CLIPFORMAT format) {
    return std::ranges::find(kPictureFormats, format) != std::end(kPictureFormats);
}

Ref<Metafile> RecordPicture(SIZE himetric, const std::function<void(HDC, SIZE)>& draw) {
    const RECT frame = {0, 0, himetric.cx, himetric.cy};
    const HDC dc = CreateEnhMetaFile(nullptr, nullptr, &frame, nullptr);
    draw(dc, PixelsOf(himetric));
    return TakeHandle(CloseEnhMetaFile(dc)).As<Metafile>();
}

Ref<Metafile> PictureOf(const METAFILEPICT& older) {
    const Ref<Metafile> calls = FromHandle<Metafile>(older.hMF);
    if (!calls || calls->enhanced)
        return {};
    const SIZE size = SizeOf(older);
    return RecordPicture(size, [&](HDC dc, SIZE pixels) {
        SetMapMode(dc, older.mm);
        SetWindowExtEx(dc, size.cx, size.cy, nullptr);
        SetViewportExtEx(dc, pixels.cx, pixels.cy, nullptr);
        PlayMetaFile(dc, older.hMF);
    });
}

Ref<Metafile> PictureOf(const FORMATETC& format, const STGMEDIUM& medium) {
    if (medium.tymed == TYMED_MFPICT) {
        const std::optional<METAFILEPICT> pict = ReadPict(medium.hMetaFilePict);
        return pict ? PictureOf(*pict) : nullptr;
    }
    if (medium.tymed == TYMED_ENHMF) {
        Ref<Metafile> metafile = FromHandle<Metafile>(medium.hEnhMetaFile);
        return metafile && metafile->enhanced ? metafile : nullptr;
    }
    const Surface pixels =
        IsPictureFormat(format.cfFormat) && medium.tymed == HandleMediumOf(format.cfFormat)
            ? ReadPicture(format.cfFormat, medium.hGlobal)
            : Surface();
    if (!pixels)
        return {};
    const RECT all = {0, 0, pixels.GetWidth(), pixels.GetHeight()};
    return RecordPicture(HimetricOf({all.right, all.bottom}), [&](HDC dc, SIZE) {
        Do(dc, call::Blit{all, &pixels, all, RGB(255, 255, 255), kCopySource});
    });
}

HRESULT MediumOf(const FORMATETC& format, const Ref<Metafile>& picture, STGMEDIUM& medium) {
    medium = {};
    const DWORD tymed = HandleMediumOf(format.cfFormat);
    if (!IsPicture(format.cfFormat))
        return DV_E_FORMATETC;
    if (!(format.tymed & tymed))
        return DV_E_TYMED;
    switch (format.cfFormat) {
    case CF_METAFILEPICT: medium.hMetaFilePict = OlderFrom(picture); break;
    case CF_ENHMETAFILE:
        medium.hEnhMetaFile = static_cast<HENHMETAFILE>(MakeHandle(picture));
        break;
    case CF_BITMAP: medium.hBitmap = BitmapFrom(picture); break;
    default: {
        const HBITMAP bitmap = BitmapFrom(picture);
        medium.hGlobal = MakePicture(CF_DIB, ReadPicture(CF_BITMAP, bitmap));
        DeleteObject(bitmap);
    }
    }
    medium.tymed = medium.hGlobal ? tymed : TYMED_NULL;
    return medium.hGlobal ? S_OK : E_OUTOFMEMORY;
}

}  // namespace platform

using namespace platform;

void ReleaseStgMedium(STGMEDIUM* medium) {
    if (!medium)
        return;
    const STGMEDIUM held = std::exchange(*medium, {});
    const bool isOurs = !held.pUnkForRelease;
    switch (held.tymed) {
    case TYMED_ISTREAM: held.pstm->Release(); break;
    case TYMED_ISTORAGE: held.pstg->Release(); break;
    case TYMED_FILE:
        if (isOurs)
            DeleteFile(AnsiFromWide(held.lpszFileName).c_str());
        CoTaskMemFree(held.lpszFileName);
        break;
    case TYMED_GDI:
        if (isOurs)
            DeleteObject(held.hBitmap);
        break;
    case TYMED_ENHMF:
        if (isOurs)
            DeleteEnhMetaFile(held.hEnhMetaFile);
        break;
    case TYMED_MFPICT:
        if (const auto pict = isOurs ? ReadPict(held.hMetaFilePict) : std::nullopt)
            DeleteMetaFile(pict->hMF);
        [[fallthrough]];
    case TYMED_HGLOBAL:
        if (isOurs)
            GlobalFree(held.hGlobal);
        break;
    default: break;
    }
    if (held.pUnkForRelease)
        held.pUnkForRelease->Release();
}

HANDLE OleDuplicateData(HANDLE source, CLIPFORMAT format, UINT) {
    const DWORD tymed = HandleMediumOf(format);
    const FORMATETC wanted = {format, nullptr, DVASPECT_CONTENT, -1, tymed};
    STGMEDIUM medium = {};
    medium.tymed = tymed;
    medium.hGlobal = source;
    const std::optional<std::string> bytes = BytesOf(wanted, medium);
    return bytes && SUCCEEDED(MediumOf(wanted, *bytes, medium)) ? medium.hGlobal : nullptr;
}
