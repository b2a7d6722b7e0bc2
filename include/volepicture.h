// The standard picture object: a bitmap, an icon or a metafile that containers and the objects in
// them pass each other. A VIPicture has it and its interface; the other classes drive one by name.
// Extents are in hundredths of a millimetre.
#pragma once

#include "voledispatch.h"
#include "voleprogrammable.h"

struct IPicture;
struct IStream;

#pragma GCC visibility push(default)

enum class VPictureType : int { None, Bitmap, Metafile, Icon, EnhancedMetafile };

struct VPictDesc {
    VPictureType type = VPictureType::None;
    void* handle = nullptr;  // of the bitmap, the metafile or the icon
    HPALETTE palette = nullptr;
};

// A picture object driven by name. Getters answer 0 for what can't be read.
class VPictureDisp : public VOleDispatchHelper {
public:
    VPictureDisp(const IDispatch* object, bool takeOver, bool loadTypeInfo);
    VPictureDisp(const VPictureDisp& other);  // shares the object
    VPictureDisp& operator=(const VPictureDisp& other);

    int GetHandle();
    bool SetHandle(int handle);
    int GetHPal();
    bool SetHPal(int palette);
    short GetType();
    bool SetType(short type);
    long GetWidth();
    bool SetWidth(long width);
    long GetHeight();
    bool SetHeight(long height);
    bool Render(HDC dc, long x, long y, long cx, long cy, long xSrc, long ySrc, long cxSrc,
                long cySrc, VRect& bounds);
};

// Copies and assignment share the picture object. Without one, and when a call fails, the answer is
// false, 0 or null, and results stay as they are.
class VIPicture : public VObject {
    VCLASS(VIPicture, VObject)
public:
    // An empty picture.
    VIPicture();
    explicit VIPicture(const IPicture* picture);

    // A picture that owns its handles destroys them.
    VIPicture(const VPictDesc& description, bool own);

    // These show copies, so that the source may end first.
    VIPicture(const VBitmap& bitmap);
    VIPicture(const VIcon& icon);
    VIPicture(const VMetafile& metafile, int width, int height);
    VIPicture(const VIPicture& other);
    ~VIPicture() override;
    VIPicture& operator=(const VIPicture& other);

    // New ones for the caller; null when they can't be made. So many bytes of the stream are read,
    // all of the rest for 0.
    static VIPicture* CreatePicture();
    static VIPicture* CreatePictureIndirect(const VPictDesc& description, bool own);
    static VIPicture* LoadPicture(const IStream* stream, long size, bool runMode);

    unsigned int GetHandle() const;
    unsigned int GetHPal() const;
    bool SetHPal(unsigned int palette);
    short GetType() const;
    long GetWidth() const;
    long GetHeight() const;
    unsigned long GetAttributes() const;

    // Draws a part, whose y axis points up, into a rectangle of the device.
    bool Render(HDC dc, long x, long y, long cx, long cy, long xSrc, long ySrc, long cxSrc,
                long cySrc, VRect& bounds);
    HDC GetCurDC() const;
    bool SelectPicture(HDC in, HDC& previous, unsigned int& bitmap);

    bool GetKeepOriginalFormat() const;
    bool SetKeepOriginalFormat(bool keep);
    bool PictureChanged();
    bool SaveAsFile(const IStream* stream, bool saveMemoryCopy, long& size);

    // With a reference for the caller.
    const IPicture* GetIPicture() const;
    const IDispatch* GetIDispatch() const;
    VPictureDisp GetPictureDisp() const;

private:
    IPicture* fPicture = nullptr;
};

#pragma GCC visibility pop
