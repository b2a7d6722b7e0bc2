// The standard picture object: a bitmap, an icon or a metafile that containers and the objects in
// them pass each other. A VIPicture has it and its interface; the other classes drive one by name.
// Extents are in hundredths of a millimetre.
#pragma once

#include "voledispatch.h"
#include "volepointer.h"
#include "voleprogrammable.h"

#pragma GCC visibility push(default)

struct IPicture;
struct IStream;

enum class VPictureType : int { None, Bitmap, Metafile, Icon, EnhancedMetafile };

struct VPictDesc {
    VPictureType type = VPictureType::None;
    void* handle = nullptr;  // of the bitmap, the metafile or the icon
    HPALETTE palette = nullptr;
    int width = 0, height = 0;  // of a metafile; an enhanced one knows them itself
};

// The members of a picture object, for what drives one by name. Those that can't be read are 0.
template <class Driver>
class VPictureMembers : public Driver {
public:
    using Driver::Driver;

    int GetHandle() { return VOleCalls::Get<int>(0, VT_INT); }
    int GethPal() { return VOleCalls::Get<int>(2, VT_INT); }
    bool SethPal(int palette) { return this->PropertyPut(2, VT_INT, palette); }
    short GetType() { return VOleCalls::Get<short>(3, VT_I2); }
    long GetWidth() { return VOleCalls::Get<int>(4, VT_I4); }
    long GetHeight() { return VOleCalls::Get<int>(5, VT_I4); }

    // As VIPicture::Render does; the bounds are those of a metafile, a RECT.
    bool Render(int dc, long x, long y, long cx, long cy, long xSrc, long ySrc, long cxSrc,
                long cySrc, void* bounds) {
        constexpr unsigned short kTypes[] = {VT_INT, VT_I4, VT_I4, VT_I4, VT_I4,
                                             VT_I4,  VT_I4, VT_I4, VT_I4, VT_BYREF | VT_VOID};
        return this->Method(6, 10, kTypes, VT_VOID, nullptr, dc, int(x), int(y), int(cx), int(cy),
                            int(xSrc), int(ySrc), int(cxSrc), int(cySrc), bounds);
    }
};

// The picture object of a VIPicture. Copies share it. It refuses to change all but its palette.
class VPictureDisp : public VPictureMembers<VOleDispatchHelper> {
public:
    using VPictureMembers::VPictureMembers;
    VPictureDisp(const VPictureDisp& other) : VPictureMembers(other.GetDispatchInterface(), true) {}
    VPictureDisp& operator=(const VPictureDisp& other);

    bool SetHandle(int handle) { return PropertyPut(0, VT_INT, handle); }
    int GetHPal() { return GethPal(); }
    bool SetHPal(int palette) { return SethPal(palette); }
    bool SetType(short type) { return PropertyPut(3, VT_I2, type); }
    bool SetWidth(long width) { return PropertyPut(4, VT_I4, int(width)); }
    bool SetHeight(long height) { return PropertyPut(5, VT_I4, int(height)); }
    bool Render(HDC dc, long x, long y, long cx, long cy, long xSrc, long ySrc, long cxSrc,
                long cySrc, VRect& bounds);
};

// A picture object that the application has. It takes over the caller's reference; null changes
// nothing.
class _Picture : public VPictureMembers<VOleDispatchHelper> {
public:
    _Picture& operator=(const IDispatch* picture);
    _Picture& operator=(const VVariant& picture);
};

// A picture object that the application creates by the class's name.
class StdPicture : public VPictureMembers<VOleProgrammableObject> {
public:
    const char* GetRegisteredClass() override { return "StdPicture"; }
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

    // That of the bitmap, the icon or the metafile, which stays the picture's. A control can show
    // it as long as the picture is there:
    //
    //     const auto icon = reinterpret_cast<HICON>(uintptr_t{picture.GetHandle()});
    //     box.SetIcon(VIcon(icon, false));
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
    VOlePointer<IPicture> fPicture;
};

#pragma GCC visibility pop
