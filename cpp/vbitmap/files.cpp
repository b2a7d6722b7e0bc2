// Bitmaps from files and resources, and back.
#include "vapplication.h"
#include "vbitmap.h"
#include "vbitmap/dib.h"
#include "vbitmap/reference.h"
#include "vbuffer/file.h"
#include "vfilepath.h"
#include "vmodule.h"
#include "vresourceid/reader.h"
#include "winbase.h"
#include "winerror.h"
#include "winuser.h"

// Nothing, and the reason, when the bytes are no image that can be read.
static std::optional<VDIB> ReadImage(VDIB::Bytes bytes) {
    auto image = VDIB::Read(bytes);
    if (!image && !bytes.empty())
        ::SetLastError(ERROR_INVALID_DATA);
    return image;
}

bool VBitmap::Take(const VDIB* image, HDC dc, bool monochrome) {
    VBitmapReference* reference = Renew(image ? image->MakeBitmap(dc, monochrome) : nullptr, true);
    if (!reference || !image)
        return false;
    reference->originalBitCount = image->GetBitCount();
    reference->palette = image->MakePalette();
    return GetValid();
}

bool VBitmap::Create(const VResourceID& id, HINSTANCE module, HDC dc) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    const auto image = ReadImage(FindResourceBytes(module, id, RT_BITMAP));
    return Take(image ? &*image : nullptr, dc, image && image->IsBlackAndWhite());
}

bool VBitmap::Create(const char* moduleFile, const VResourceID& id, bool asDataFile, HDC dc) {
    VModule module;
    return module.Load(moduleFile, asDataFile) ? Create(id, module.GetHandle(), dc)
                                               : Take(nullptr, nullptr, false);
}

bool VBitmap::Create(const char* path, bool monochrome, HDC) {
    return Read(ReadFile(path), monochrome);
}

bool VBitmap::Create(const VBuffer& image) {
    return Read(image, false);
}

bool VBitmap::Read(const VBuffer& file, bool monochrome) {
    const auto image = ReadImage({file.GetBuffer(), file.GetSize()});
    return Take(image ? &*image : nullptr, nullptr,
                monochrome || (image && image->GetBitCount() == 1));
}

bool VBitmap::Save(const VFilePath& path, unsigned int bitCount, HDC dc) const {
    VBuffer image;
    return !path.GetEmpty() && Save(image, bitCount, dc) && WriteFile(path.GetAnsiText(), image);
}

bool VBitmap::Save(VBuffer& image, unsigned int bitCount, HDC dc) const {
    const auto dib = VDIB::ReadExactly(GetHandle(), bitCount ? bitCount : GetOriginalBitCount(),
                                       !bitCount, GetPalette(), dc);
    VBuffer bytes;
    unsigned char* file = dib ? bytes.Lock(dib->GetFileSize()) : nullptr;
    if (!file)
        return false;
    dib->Write(file);
    image = bytes;
    return true;
}

bool VBitmap::MakePalette(HDC dc) {
    if (!fReference)
        return false;
    if (fReference->palette.GetHandle())
        return true;
    if (const auto dib = VDIB::Read(GetHandle(), GetOriginalBitCount(), {}, dc))
        fReference->palette = dib->MakePalette();
    return fReference->palette.GetHandle();
}
