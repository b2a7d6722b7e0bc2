// The standard font object, which containers and the objects in them pass each other. A VIFont has
// it and its interface; the other classes drive one by name.
#pragma once

#include "vbstring.h"
#include "voledispatch.h"
#include "volepointer.h"
#include "voleprogrammable.h"

#pragma GCC visibility push(default)

struct IFont;

struct VOleFontDesc {
    VString name;
    VCurrency size;  // in points
    short weight = 400;
    short charset = 0;
    bool italic = false;
    bool underline = false;
    bool strikethrough = false;
};

// The measures of a font, with characters of UTF-16.
struct VTextMetricOLE {
    int32_t height, ascent, descent, internalLeading, externalLeading;
    int32_t averageCharWidth, maxCharWidth, weight, overhang;
    int32_t digitizedAspectX, digitizedAspectY;
    char16_t firstChar, lastChar, defaultChar, breakChar;
    uint8_t italic, underlined, struckOut, pitchAndFamily, charset;
};

// The members of a font object, for what drives one by name. Those that can't be read are 0 or
// empty.
template <class Driver>
class VFontMembers : public Driver {
public:
    using Driver::Driver;

    VBString GetName() { return VOleCalls::Get<VBString>(0, VT_BSTR); }
    bool SetName(VBString name) { return this->PropertyPut(0, VT_BSTR, &name); }
    VCurrency GetSize() { return VOleCalls::Get<VCurrency>(2, VT_CY); }
    bool SetSize(VCurrency size) { return this->PropertyPut(2, VT_CY, size); }
    short GetBold() { return VOleCalls::Get<short>(3, VT_BOOL); }
    bool SetBold(short bold) { return this->PropertyPut(3, VT_BOOL, bold); }
    short GetItalic() { return VOleCalls::Get<short>(4, VT_BOOL); }
    bool SetItalic(short italic) { return this->PropertyPut(4, VT_BOOL, italic); }
    short GetUnderline() { return VOleCalls::Get<short>(5, VT_BOOL); }
    bool SetUnderline(short underline) { return this->PropertyPut(5, VT_BOOL, underline); }
    short GetStrikethrough() { return VOleCalls::Get<short>(6, VT_BOOL); }
    bool SetStrikethrough(short strike) { return this->PropertyPut(6, VT_BOOL, strike); }
    short GetWeight() { return VOleCalls::Get<short>(7, VT_I2); }
    bool SetWeight(short weight) { return this->PropertyPut(7, VT_I2, weight); }
    short GetCharset() { return VOleCalls::Get<short>(8, VT_I2); }
    bool SetCharset(short charset) { return this->PropertyPut(8, VT_I2, charset); }
};

// The font object of a VIFont. Copies share it.
class VFontDisp : public VFontMembers<VOleDispatchHelper> {
public:
    using VFontMembers::VFontMembers;
    VFontDisp(const VFontDisp& other) : VFontMembers(other.GetDispatchInterface(), true) {}
    VFontDisp& operator=(const VFontDisp& other);

    VString GetName() { return VFontMembers::GetName(); }
};

// A font object that the application has. It takes over the caller's reference; null changes
// nothing.
class _Font : public VFontMembers<VOleDispatchHelper> {
public:
    _Font& operator=(const IDispatch* font);
    _Font& operator=(const VVariant& font);
};

// A font object that the application creates by the class's name.
class StdFont : public VFontMembers<VOleProgrammableObject> {
public:
    const char* GetRegisteredClass() override { return "StdFont"; }
};

// A copy is a font object of its own, while assignment shares one. Without an object, setters
// answer false, and getters false, 0, null or an empty text.
class VIFont : public VObject {
    VCLASS(VIFont, VObject)
public:
    // The default font.
    VIFont();
    explicit VIFont(const IFont* font);
    VIFont(const VOleFontDesc& description);
    VIFont(const VFont& font);
    VIFont(const VIFont& other);
    ~VIFont() override;
    VIFont& operator=(const VIFont& other);

    // New ones for the caller; null when they can't be made.
    static VIFont* CreateFont();
    static VIFont* CreateFontIndirect(const VOleFontDesc& description);

    VString GetName() const;
    bool SetName(const VString& name);
    VCurrency GetSize() const;
    bool SetSize(const VCurrency& size);
    bool GetBold() const;
    bool SetBold(bool bold);
    bool GetItalic() const;
    bool SetItalic(bool italic);
    bool GetUnderline() const;
    bool SetUnderline(bool underline);
    bool GetStrikethrough() const;
    bool SetStrikethrough(bool strikethrough);
    short GetWeight() const;
    bool SetWeight(short weight);
    short GetCharset() const;
    bool SetCharset(short charset);

    // The font to draw with, which is the object's and ends when that changes. It lives longer for
    // who references it, as for a control that shows it:
    //
    //     HFONT handle;
    //     if (font.GethFont(handle) && font.AddRefHfont(handle))
    //         name.SetFont(VFont(handle, false));
    bool GethFont(HFONT& font);
    bool AddRefHfont(HFONT font);
    bool ReleaseHfont(HFONT font);

    // How many logical units are so many hundredths of a millimetre, and the device to fit it to.
    bool SetRatio(long logical, long himetric);
    bool SetHdc(HDC dc);

    // True with any object; the record is filled in when the font can be measured.
    bool QueryTextMetrics(VTextMetricOLE& metrics);

    // Gives the target a copy of the font object.
    bool Clone(VIFont& target);
    bool IsEqual(const VIFont& other);

    // With a reference for the caller.
    const IFont* GetIFont() const;
    const IDispatch* GetIDispatch() const;
    VFontDisp GetFontDisp() const;

private:
    VOlePointer<IFont> fFont;
};

#pragma GCC visibility pop
