/*
 * Reads a silent AVI file from memory and turns its frames into bitmaps. Read takes over the
 * bytes, ReadChunks collects the interval, the format and the frames, and CanPlay decides whether
 * the caller gets a clip or null. The frames are views into fFile, so its bytes must stay in place
 * as long as the clip lives. MakePicture builds on fPixels, the picture of frame fLatest, because
 * a packed frame may change just a part of the one before.
 */
#include "controls/clip.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace platform {
namespace {

// Packs four letters the way a little-endian DWORD from the file holds them: "RIFF" gives
// 0x46464952.
constexpr DWORD Name(const char (&name)[5]) {
    return name[0] | name[1] << 8 | name[2] << 16 | DWORD(name[3]) << 24;
}

constexpr int kLargest = 4096;  // of what any side of a picture may have
constexpr int kDeepest = 5;

}  // namespace

std::unique_ptr<Clip> Clip::Read(std::vector<BYTE> file) {
    auto clip = std::make_unique<Clip>();
    clip->fFile = std::move(file);
    Reader reader(clip->fFile);
    const bool isFile = reader.ReadDword() == Name("RIFF");
    const DWORD size = reader.ReadDword();
    if (!isFile || reader.ReadDword() != Name("AVI ") || size < sizeof(DWORD))
        return nullptr;
    // The size in the file counts the four bytes of "AVI ", which are read already. If it claims
    // more than there is, the rest of the file is taken.
    clip->ReadChunks(
        reader.Read(std::min(size - sizeof(DWORD), clip->fFile.size() - reader.GetPlace())));
    return clip->CanPlay() ? std::move(clip) : nullptr;
}

// Lists hold further chunks, behind the name of their kind.
void Clip::ReadChunks(Bytes bytes, int depth) {
    Reader reader(bytes);
    while (!reader.HasFailed()) {
        const DWORD name = reader.ReadDword(), size = reader.ReadDword();
        const Bytes data = reader.Read(size);
        if (reader.HasFailed())
            return;
        if (size % 2)
            reader.Read(1);
        // For a list this is its kind, for avih the microseconds per frame (100000 become 100 ms),
        // and for strh the kind of stream.
        const DWORD first = Reader(data).ReadDword();
        if (name == Name("LIST") && size > sizeof first && depth < kDeepest)
            ReadChunks(data.subspan(sizeof first), depth + 1);
        else if (name == Name("avih"))
            fInterval = first / 1000;
        else if (name == Name("strh"))
            (first == Name("vids") ? fIsVideo : fHasSound) = true;
        else if (name == Name("strf") && std::exchange(fIsVideo, false))
            ReadFormat(data);
        else if (name >> 16 == Name("00db") >> 16 || name >> 16 == Name("00dc") >> 16)
            fFrames.push_back(data);
    }
}

void Clip::ReadFormat(Bytes bytes) {
    std::memcpy(&fInfo, bytes.data(), std::min(bytes.size(), sizeof fInfo));
    BITMAPINFOHEADER& header = fInfo.header;
    if (header.biCompression == Name("mrle"))
        header.biCompression = BI_RLE8;
}

bool Clip::CanPlay() const {
    const BITMAPINFOHEADER& header = fInfo.header;
    const int bits = header.biBitCount;
    const bool isKnown = header.biCompression == BI_RLE8
                             ? bits == 8
                             : header.biCompression == BI_RGB &&
                                   (bits == 8 || bits == 16 || bits == 24 || bits == 32);
    return isKnown && !fFrames.empty() && !fHasSound && header.biWidth > 0 && header.biHeight > 0 &&
           header.biWidth <= kLargest && header.biHeight <= kLargest;
}

// Runs of one pixel, or pixels one by one; what is stepped over stays as it was.
void Clip::Unpack(Bytes frame) {
    const size_t width = fInfo.header.biWidth, height = fInfo.header.biHeight;
    size_t x = 0, y = 0;
    auto put = [&](BYTE pixel) {
        if (x < width && y < height)
            fPixels[y * GetRowSize() + x++] = pixel;
    };
    Reader reader(frame);
    auto readByte = [&] {
        const Bytes bytes = reader.Read(1);
        return bytes.empty() ? BYTE{0} : bytes[0];
    };
    // The bytes 3 7 put three pixels of 7, while 0 3 1 2 3 0 put 1, 2 and 3 one by one and skip
    // the last 0, which only makes the count even.
    while (!reader.HasFailed()) {
        const BYTE count = readByte(), value = readByte();
        if (count) {
            for (int i = 0; i < count; i++)
                put(value);
        } else if (value == 0) {  // the end of a row
            x = 0;
            y++;
        } else if (value == 1) {  // the end of the picture
            return;
        } else if (value == 2) {  // a step to the right and up
            x += readByte();
            y += readByte();
        } else {
            for (BYTE pixel : reader.Read(value))
                put(pixel);
            reader.Read(value % 2);
        }
    }
}

HBITMAP Clip::MakePicture(HDC dc, int index) {
    BITMAPINFOHEADER& header = fInfo.header;
    // Frames can only be built forwards: going back from 5 to 2 starts with zeroed pixels and goes
    // through 0, 1 and 2 again.
    if (index < fLatest)
        fLatest = -1;
    if (fLatest < 0)
        fPixels.assign(GetRowSize() * header.biHeight, 0);
    while (fLatest < index) {
        const Bytes frame = fFrames[++fLatest];
        if (header.biCompression == BI_RLE8)
            Unpack(frame);
        else
            std::copy_n(frame.begin(), std::min(frame.size(), fPixels.size()), fPixels.begin());
    }
    // The pixels are unpacked by now, so a copy of the header says so; fInfo must keep BI_RLE8 for
    // the frames to come.
    auto plain = fInfo;
    plain.header.biCompression = BI_RGB;
    const auto& info = reinterpret_cast<const BITMAPINFO&>(plain);
    return CreateDIBitmap(dc, &plain.header, CBM_INIT, fPixels.data(), &info, DIB_RGB_COLORS);
}

}  // namespace platform
