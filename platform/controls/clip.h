// Silent clips: the pictures of an AVI file, either plain or packed as runs of 8-bit pixels.
#pragma once

#include <memory>
#include <vector>

#include "kernel/reader.h"
#include "wingdi.h"

namespace platform {

class Clip {
public:
    // Null for what is no such clip, or has sound.
    static std::unique_ptr<Clip> Read(std::vector<BYTE> file);

    SIZE GetSize() const { return {fInfo.header.biWidth, fInfo.header.biHeight}; }
    int GetCount() const { return static_cast<int>(fFrames.size()); }
    UINT GetInterval() const { return fInterval; }  // in ms

    // A picture as a bitmap of the caller's. Going on to the next one is quick.
    HBITMAP MakePicture(HDC dc, int index);

private:
    void ReadChunks(Bytes bytes, int depth = 0);
    void ReadFormat(Bytes bytes);
    bool CanPlay() const;
    size_t GetRowSize() const {
        return (fInfo.header.biWidth * fInfo.header.biBitCount + 31) / 32 * 4;
    }
    void Unpack(Bytes frame);

    struct {
        BITMAPINFOHEADER header{};
        RGBQUAD colors[256]{};
    } fInfo;
    std::vector<BYTE> fFile;
    std::vector<Bytes> fFrames;
    UINT fInterval = 0;
    bool fIsVideo = false;  // the stream whose format comes next
    bool fHasSound = false;

    std::vector<BYTE> fPixels;  // of the latest picture, which packed ones only change
    int fLatest = -1;
};

}  // namespace platform
