#include "vicon/handle.h"

#include <cstring>
#include <set>
#include <utility>
#include <vector>

#include "varray.h"
#include "vbitmap/dib.h"
#include "vbuffer/file.h"
#include "vcolor.h"
#include "vfilepath.h"
#include "vicon.h"
#include "winbase.h"
#include "winerror.h"

namespace {

using Bytes = std::vector<unsigned char>;

// The colours of a picture; a palette without a handle when it has more than so many.
VPalette FindColors(HBITMAP picture, size_t most) {
    const auto image = VDIB::Read(picture, 32, {}, nullptr);
    if (!image)
        return {};
    std::set<COLORREF> found;
    const VDIB::Bytes rows = image->GetRows();
    for (size_t i = 0; i < rows.size() && found.size() <= most; i += 4)
        found.insert(RGB(rows[i + 2], rows[i + 1], rows[i]));
    if (found.size() > most)
        return {};
    VArray<VColor> colors;
    if (VColor* color = colors.Lock(static_cast<int>(found.size())))
        for (COLORREF each : found)
            color++->SetRGB(each);
    return VPalette(colors);
}

// As ICO files hold it: the mask's rows follow those of the picture, and count in its height. Empty
// on failure.
Bytes MakeImage(const VIconInfo& icon, unsigned int bitCount) {
    const auto mask = VDIB::Read(icon.hbmMask, 1, {}, nullptr);
    if (!mask)
        return {};
    // A black and white icon has both in its mask, and just in this order.
    if (!icon.hbmColor)
        return {mask->GetBytes().begin(), mask->GetBytes().end()};
    if (!bitCount)
        bitCount = icon.GetBitCount();
    const VPalette colors =
        bitCount <= 8 ? FindColors(icon.hbmColor, size_t{1} << bitCount) : VPalette();
    const auto picture = VDIB::Read(icon.hbmColor, bitCount, colors, nullptr);
    if (!picture)
        return {};
    Bytes image(picture->GetBytes().begin(), picture->GetBytes().end());
    image.insert(image.end(), mask->GetRows().begin(), mask->GetRows().end());
    BITMAPINFOHEADER header;
    std::memcpy(&header, image.data(), sizeof header);
    header.biHeight *= 2;
    header.biSizeImage += static_cast<DWORD>(mask->GetRows().size());
    std::memcpy(image.data(), &header, sizeof header);
    return image;
}

template <class Number>
void Put(Bytes& file, std::type_identity_t<Number> value) {
    for (size_t i = 0; i < sizeof value; ++i)
        file.push_back(static_cast<unsigned char>(value >> 8 * i));
}

}  // namespace

bool VIcon::Save(const VFilePath& path, unsigned int bitCount) const {
    return Save(VArray<VIcon>(*this), path, bitCount);
}

bool VIcon::Save(const VArray<VIcon>& icons, const VFilePath& path, unsigned int bitCount) {
    struct Image {
        VSize size;
        Bytes bytes;
    };
    std::vector<Image> images;
    WORD type = 0;
    for (const VIcon& icon : icons) {
        if (!icon.GetValid())
            continue;
        const VIconInfo info(icon.GetHandle());
        Bytes bytes = info ? MakeImage(info, bitCount) : Bytes();
        if (bytes.empty())
            return false;
        if (images.empty())
            type = info.fIcon ? 1 : 2;
        images.push_back({info.GetSize(), std::move(bytes)});
    }
    if (images.empty()) {
        ::SetLastError(ERROR_INVALID_HANDLE);
        return false;
    }

    Bytes file;
    Put<WORD>(file, 0);
    Put<WORD>(file, type);
    Put<WORD>(file, images.size());
    size_t offset = 6 + 16 * images.size();
    for (const Image& image : images) {
        const unsigned char bits = image.bytes[offsetof(BITMAPINFOHEADER, biBitCount)];
        Put<BYTE>(file, image.size.width);
        Put<BYTE>(file, image.size.height);
        Put<BYTE>(file, bits < 8 ? 1 << bits : 0);
        Put<BYTE>(file, 0);
        Put<DWORD>(file, 0);
        Put<DWORD>(file, image.bytes.size());
        Put<DWORD>(file, offset);
        offset += image.bytes.size();
    }
    for (const Image& image : images)
        file.insert(file.end(), image.bytes.begin(), image.bytes.end());
    return WriteFile(path.GetAnsiText(), VBuffer(file.size(), file.data()));
}

HICON ReadIconFile(const char* path) {
    constexpr unsigned int kWanted = 4;
    auto isBetter = [](unsigned int bitCount, unsigned int than) {
        return bitCount <= kWanted ? than > kWanted || bitCount > than : bitCount < than;
    };
    HICON best = nullptr;
    unsigned int bestCount = 0;
    const unsigned int count = VIcon::GetIconCount(path);
    for (unsigned int i = 0; i < count; ++i) {
        HICON icon = ::ExtractIcon(nullptr, path, i);
        if (!icon) {
            ::DestroyIcon(best);
            return nullptr;
        }
        const unsigned int bitCount = VIconInfo(icon).GetBitCount();
        if (!best || isBetter(bitCount, bestCount)) {
            std::swap(best, icon);
            bestCount = bitCount;
        }
        ::DestroyIcon(icon);
    }
    return best;
}
