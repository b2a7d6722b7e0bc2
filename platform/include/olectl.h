// Controls, the events of objects, and the standard font and picture.
#pragma once

#include "oleauto.h"
#include "oleidl.h"

// Gives the binary contracts by which an object and its host deal with each other: events, control
// and site, fonts and pictures. A listener asks an object for IConnectionPointContainer, finds the
// point for an event interface, passes its sink to Advise and later ends the connection with the
// cookie it got. A control and its container hold one side each, IOleControl and IOleControlSite,
// and the control reads ambient values from the site by number. Fonts and pictures start from a
// description or a stream, and callers then use them through IFont and IPicture or, by member
// number, through IDispatch. The virtual methods' order is the layout of the call table, so they
// can't be reordered.
struct TEXTMETRICOLE;
// Needed early because the enumerator and the container below hand out pointers to connection
// points, while the point itself refers back to the container.
struct IConnectionPoint;

#pragma GCC visibility push(default)

// --- Events ---

struct IProvideClassInfo : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B283, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // The object's class, which tells the interfaces that it implements and calls.
    virtual HRESULT GetClassInfo(ITypeInfo** info) = 0;
};
inline constexpr const IID& IID_IProvideClassInfo = IProvideClassInfo::kIid;

// Extends the table of IProvideClassInfo: GetGUID follows GetClassInfo, so a pointer to this
// interface also serves those who know just the older one.
struct IProvideClassInfo2 : IProvideClassInfo {
    using Base = IProvideClassInfo;
    static constexpr IID kIid{
        0xA6BC3AC0, 0xDBAA, 0x11CE, {0x9D, 0xE3, 0, 0xAA, 0, 0x4B, 0xB8, 0x51}};

    // Spares the caller the search through the class's ITypeInfo for the interface flagged both
    // IMPLTYPEFLAG_FDEFAULT and IMPLTYPEFLAG_FSOURCE: kind 1 asks for the identifier of that
    // default event interface.
    virtual HRESULT GetGUID(DWORD kind, GUID* guid) = 0;
};
inline constexpr const IID& IID_IProvideClassInfo2 = IProvideClassInfo2::kIid;

struct CONNECTDATA {
    // Next hands the sink out with a reference of its own, which the receiver must release.
    IUnknown* pUnk;
    // The number that Advise gave for this sink and that Unadvise takes.
    DWORD dwCookie;
};

struct IEnumConnections : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B287, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // S_FALSE means fewer elements than asked for, and fetched tells how many are valid. By the
    // rules of COM enumerators fetched may be null when count is 1.
    virtual HRESULT Next(ULONG count, CONNECTDATA* elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    // The clone starts at the current position and then moves independently.
    virtual HRESULT Clone(IEnumConnections** clone) = 0;
};
inline constexpr const IID& IID_IEnumConnections = IEnumConnections::kIid;

struct IEnumConnectionPoints : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B285, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // The caller releases the points it receives, also those of a short answer with S_FALSE.
    virtual HRESULT Next(ULONG count, IConnectionPoint** elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnectionPoints** clone) = 0;
};
inline constexpr const IID& IID_IEnumConnectionPoints = IEnumConnectionPoints::kIid;

struct IConnectionPointContainer : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B284, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    virtual HRESULT EnumConnectionPoints(IEnumConnectionPoints** enumerator) = 0;
    // The identifier is that of an interface which the object calls, so asking the object's
    // QueryInterface for it is no substitute.
    virtual HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) = 0;
};
inline constexpr const IID& IID_IConnectionPointContainer = IConnectionPointContainer::kIid;

// Where an object takes those who want to hear its events of one interface.
struct IConnectionPoint : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B286, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    virtual HRESULT GetConnectionInterface(IID* iid) = 0;
    // The way back to the object: a point has an identity of its own, and its QueryInterface
    // doesn't lead to the container.
    virtual HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) = 0;

    // Keeps the sink until Unadvise is called with the cookie, which is never 0.
    virtual HRESULT Advise(IUnknown* sink, DWORD* cookie) = 0;
    // Lets go of the sink. A listener that holds the object while the object holds its sink must
    // call this, or the two references keep both alive.
    virtual HRESULT Unadvise(DWORD cookie) = 0;
    virtual HRESULT EnumConnections(IEnumConnections** enumerator) = 0;
};
inline constexpr const IID& IID_IConnectionPoint = IConnectionPoint::kIid;

struct IPropertyNotifySink : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0x9BFBBC02, 0xEFF1, 0x101A, {0x84, 0xED, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // Told after the change, whereas OnRequestEdit asks before it. DISPID_UNKNOWN stands for
    // several properties at once.
    virtual HRESULT OnChanged(DISPID property) = 0;

    // S_FALSE refuses the change.
    virtual HRESULT OnRequestEdit(DISPID property) = 0;
};
inline constexpr const IID& IID_IPropertyNotifySink = IPropertyNotifySink::kIid;

// --- Controls ---

struct IPersistStreamInit : IPersist {
    using Base = IPersist;
    static constexpr IID kIid{
        0x7FD52380, 0x4E07, 0x101B, {0xAE, 0x2D, 8, 0, 0x2B, 0x2E, 0xC7, 0x13}};

    // S_OK means changed and S_FALSE unchanged. Both count as success, so compare with S_OK and
    // don't use SUCCEEDED.
    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(IStream* stream) = 0;
    // With clearDirty false the object still counts as changed afterwards, as is right for a copy
    // saved elsewhere.
    virtual HRESULT Save(IStream* stream, BOOL clearDirty) = 0;
    // An upper bound in bytes for what Save will write, so that room can be set aside first.
    virtual HRESULT GetSizeMax(ULARGE_INTEGER* size) = 0;
    // Starts the object with default state. It takes the place of Load: a new object gets one or
    // the other, not both.
    virtual HRESULT InitNew() = 0;
};
inline constexpr const IID& IID_IPersistStreamInit = IPersistStreamInit::kIid;

struct CONTROLINFO {
    ULONG cb;
    HACCEL hAccel;
    // The number of entries in hAccel.
    WORD cAccel;
    // Bit 1 says that the control uses the Enter key itself, bit 2 the Escape key.
    DWORD dwFlags;
};

struct IOleControl : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B288, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    virtual HRESULT GetControlInfo(CONTROLINFO* info) = 0;
    // The container calls this when a key matches the table that GetControlInfo gave.
    virtual HRESULT OnMnemonic(MSG* message) = 0;
    // The number is one of the DISPID_AMBIENT values, or DISPID_UNKNOWN for several. The new value
    // isn't passed: the control reads it from its site.
    virtual HRESULT OnAmbientPropertyChange(DISPID property) = 0;
    // Calls nest: after two with TRUE, events flow again only after two with FALSE.
    virtual HRESULT FreezeEvents(BOOL freeze) = 0;
};
inline constexpr const IID& IID_IOleControl = IOleControl::kIid;

struct POINTF {
    float x;
    float y;
};

// One of the first two flags is joined with one of the last two. Position and size are told apart
// because a position depends on the container's origin and axes, a size on its scale.
constexpr DWORD XFORMCOORDS_POSITION = 1;
constexpr DWORD XFORMCOORDS_SIZE = 2;
constexpr DWORD XFORMCOORDS_HIMETRICTOCONTAINER = 4;
constexpr DWORD XFORMCOORDS_CONTAINERTOHIMETRIC = 8;

struct IOleControlSite : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0xB196B289, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // Tells the container to call GetControlInfo again, as its copy of the keys is out of date.
    virtual HRESULT OnControlInfoChanged() = 0;
    virtual HRESULT LockInPlaceActive(BOOL lock) = 0;
    virtual HRESULT GetExtendedControl(IDispatch** control) = 0;
    // The direction flag decides which point is read and which is written. For a size with flags 2
    // | 4 = 6, 2540 in himetric, one inch, becomes 1440 in a container that counts in twips.
    virtual HRESULT TransformCoords(POINTL* himetric, POINTF* container, DWORD flags) = 0;
    // S_OK means the site has used the key; S_FALSE leaves it to the control.
    virtual HRESULT TranslateAccelerator(MSG* message, DWORD modifiers) = 0;
    virtual HRESULT OnFocus(BOOL gotFocus) = 0;
    virtual HRESULT ShowPropertyFrame() = 0;
};
inline constexpr const IID& IID_IOleControlSite = IOleControlSite::kIid;

// For a control that frames other controls: it offers its messages to the site before and after
// its own handling.
struct ISimpleFrameSite : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x742B0E01, 0x14E6, 0x101B, {0x91, 0x4E, 0, 0xAA, 0, 0x30, 0x0C, 0xAB}};

    // S_FALSE means the site has dealt with the message and the control should leave it. The
    // cookie filled in here goes unchanged to PostMessageFilter.
    virtual HRESULT PreMessageFilter(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                     LRESULT* result, DWORD* cookie) = 0;
    virtual HRESULT PostMessageFilter(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                      LRESULT* result, DWORD cookie) = 0;
};
inline constexpr const IID& IID_ISimpleFrameSite = ISimpleFrameSite::kIid;

// What a control may ask its site for, through IDispatch.
constexpr DISPID DISPID_AMBIENT_BACKCOLOR = -701;
constexpr DISPID DISPID_AMBIENT_DISPLAYNAME = -702;
constexpr DISPID DISPID_AMBIENT_FONT = -703;
constexpr DISPID DISPID_AMBIENT_FORECOLOR = -704;
constexpr DISPID DISPID_AMBIENT_LOCALEID = -705;
constexpr DISPID DISPID_AMBIENT_MESSAGEREFLECT = -706;
constexpr DISPID DISPID_AMBIENT_SCALEUNITS = -707;
constexpr DISPID DISPID_AMBIENT_TEXTALIGN = -708;
// False while the container is being designed, true while it runs.
constexpr DISPID DISPID_AMBIENT_USERMODE = -709;
// When true, the control should not react to the person's input.
constexpr DISPID DISPID_AMBIENT_UIDEAD = -710;
constexpr DISPID DISPID_AMBIENT_SHOWGRABHANDLES = -711;
constexpr DISPID DISPID_AMBIENT_SHOWHATCHING = -712;
constexpr DISPID DISPID_AMBIENT_DISPLAYASDEFAULT = -713;
constexpr DISPID DISPID_AMBIENT_SUPPORTSMNEMONICS = -714;
constexpr DISPID DISPID_AMBIENT_AUTOCLIP = -715;

// --- The standard font ---

// The members of fonts and pictures, for IDispatch.
constexpr DISPID DISPID_FONT_NAME = 0;
// The name has number 0, which is DISPID_VALUE, so a font used as a plain value gives its name.
// The number 1 is not used here.
constexpr DISPID DISPID_FONT_SIZE = 2;
constexpr DISPID DISPID_FONT_BOLD = 3;
constexpr DISPID DISPID_FONT_ITALIC = 4;
constexpr DISPID DISPID_FONT_UNDER = 5;
constexpr DISPID DISPID_FONT_STRIKE = 6;
constexpr DISPID DISPID_FONT_WEIGHT = 7;
constexpr DISPID DISPID_FONT_CHARSET = 8;

// These overlap the numbers of fonts: 2 is the size of a font but the palette of a picture. They
// have meaning just for the object they are sent to.
constexpr DISPID DISPID_PICT_HANDLE = 0;
constexpr DISPID DISPID_PICT_HPAL = 2;
constexpr DISPID DISPID_PICT_TYPE = 3;
constexpr DISPID DISPID_PICT_WIDTH = 4;
constexpr DISPID DISPID_PICT_HEIGHT = 5;
constexpr DISPID DISPID_PICT_RENDER = 6;

inline constexpr CLSID CLSID_StdFont{
    0x0BE35203, 0x8F91, 0x11CE, {0x9D, 0xE3, 0, 0xAA, 0, 0x4B, 0xB8, 0x51}};
inline constexpr CLSID CLSID_StdPicture{
    0x0BE35204, 0x8F91, 0x11CE, {0x9D, 0xE3, 0, 0xAA, 0, 0x4B, 0xB8, 0x51}};

struct FONTDESC {
    // The caller sets this to sizeof(FONTDESC).
    UINT cbSizeofstruct;
    OLECHAR* lpstrName;
    // As CY counts ten-thousandths, 8.25 points are int64 = 82500.
    CY cySize;  // points
    // There is no field for bold: 400 is normal and 700 is bold.
    SHORT sWeight;
    SHORT sCharset;
    BOOL fItalic;
    BOOL fUnderline;
    BOOL fStrikethrough;
};

// The measures of a font, as TEXTMETRIC with characters of UTF-16.
struct TEXTMETRICOLE {
    // The sum of ascent and descent. Internal leading lies within it, external leading comes on
    // top as space between lines.
    LONG tmHeight;
    LONG tmAscent;
    LONG tmDescent;
    LONG tmInternalLeading;
    LONG tmExternalLeading;
    LONG tmAveCharWidth;
    LONG tmMaxCharWidth;
    LONG tmWeight;
    LONG tmOverhang;
    LONG tmDigitizedAspectX;
    LONG tmDigitizedAspectY;
    OLECHAR tmFirstChar;
    OLECHAR tmLastChar;
    OLECHAR tmDefaultChar;
    OLECHAR tmBreakChar;
    BYTE tmItalic;
    BYTE tmUnderlined;
    BYTE tmStruckOut;
    BYTE tmPitchAndFamily;
    BYTE tmCharSet;
};

struct IFont : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0xBEF6E002, 0xA874, 0x101A, {0x8B, 0xBA, 0, 0xAA, 0, 0x30, 0x0C, 0xAB}};

    // The text is a new string, which the caller frees with SysFreeString.
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT put_Name(BSTR name) = 0;
    virtual HRESULT get_Size(CY* size) = 0;
    virtual HRESULT put_Size(CY size) = 0;
    // Bold and weight are two views of one property, so setting either affects what the other
    // reads.
    virtual HRESULT get_Bold(BOOL* bold) = 0;
    virtual HRESULT put_Bold(BOOL bold) = 0;
    virtual HRESULT get_Italic(BOOL* italic) = 0;
    virtual HRESULT put_Italic(BOOL italic) = 0;
    virtual HRESULT get_Underline(BOOL* underline) = 0;
    virtual HRESULT put_Underline(BOOL underline) = 0;
    virtual HRESULT get_Strikethrough(BOOL* strikethrough) = 0;
    virtual HRESULT put_Strikethrough(BOOL strikethrough) = 0;
    virtual HRESULT get_Weight(SHORT* weight) = 0;
    virtual HRESULT put_Weight(SHORT weight) = 0;
    virtual HRESULT get_Charset(SHORT* charset) = 0;
    virtual HRESULT put_Charset(SHORT charset) = 0;

    // The font to draw with, which is the object's.
    virtual HRESULT get_hFont(HFONT* font) = 0;
    // Gives a separate font with the same properties, so changing one leaves the other as it was.
    virtual HRESULT Clone(IFont** clone) = 0;

    // S_FALSE for a different font.
    virtual HRESULT IsEqual(IFont* other) = 0;

    // How many logical units are so many hundredths of a millimetre.
    virtual HRESULT SetRatio(LONG logical, LONG himetric) = 0;
    virtual HRESULT QueryTextMetrics(TEXTMETRICOLE* metrics) = 0;
    // Keeps a handle from get_hFont usable while the font's properties change. Balance it with
    // ReleaseHfont rather than deleting the handle.
    virtual HRESULT AddRefHfont(HFONT font) = 0;
    virtual HRESULT ReleaseHfont(HFONT font) = 0;
    virtual HRESULT SetHdc(HDC dc) = 0;
};
inline constexpr const IID& IID_IFont = IFont::kIid;

// Adds no methods: it is an IDispatch whose members are the DISPID_FONT numbers, with an
// identifier of its own to ask for.
struct IFontDisp : IDispatch {
    using Base = IDispatch;
    static constexpr IID kIid{
        0xBEF6E003, 0xA874, 0x101A, {0x8B, 0xBA, 0, 0xAA, 0, 0x30, 0x0C, 0xAB}};
};
inline constexpr const IID& IID_IFontDisp = IFontDisp::kIid;

// --- The standard picture ---

constexpr SHORT PICTYPE_NONE = 0;
constexpr SHORT PICTYPE_BITMAP = 1;
constexpr SHORT PICTYPE_METAFILE = 2;
constexpr SHORT PICTYPE_ICON = 3;
constexpr SHORT PICTYPE_ENHMETAFILE = 4;

// picType, one of the PICTYPE values, says which member of the union is valid; reading another
// would take one kind of handle for a different one.
struct PICTDESC {
    UINT cbSizeofstruct;
    UINT picType;
    union {
        struct {
            HBITMAP hbitmap;
            HPALETTE hpal;
        } bmp;
        struct {
            HMETAFILE hmeta;
            // The extents, in hundredths of a millimetre, must be given because a handle of this
            // older kind doesn't carry the picture's size.
            int xExt;
            int yExt;
        } wmf;
        struct {
            HICON hicon;
        } icon;
        struct {
            HENHMETAFILE hemf;
        } emf;
    };
};

// Extents are in hundredths of a millimetre.
struct IPicture : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x7BF80980, 0xBF32, 0x101A, {0x8B, 0xBB, 0, 0xAA, 0, 0x30, 0x0C, 0xAB}};

    // What the number is a handle of depends on get_Type. It remains the picture's, so the caller
    // must not destroy it.
    virtual HRESULT get_Handle(UINT* handle) = 0;
    virtual HRESULT get_hPal(UINT* palette) = 0;
    virtual HRESULT get_Type(SHORT* type) = 0;
    // Not pixels: a bitmap 96 pixels wide at 96 per inch measures 2540.
    virtual HRESULT get_Width(LONG* width) = 0;
    virtual HRESULT get_Height(LONG* height) = 0;

    // Draws a part, whose y axis points up, into a rectangle of the device.
    virtual HRESULT Render(HDC dc, LONG x, LONG y, LONG cx, LONG cy, LONG xSource, LONG ySource,
                           LONG cxSource, LONG cySource, const RECT* metafileBounds) = 0;
    virtual HRESULT set_hPal(UINT palette) = 0;
    virtual HRESULT get_CurDC(HDC* dc) = 0;
    // A bitmap can be selected into one device context at a time, so the picture gives back the
    // previous context and the bitmap's handle for the caller to restore afterwards.
    virtual HRESULT SelectPicture(HDC in, HDC* previous, UINT* bitmap) = 0;
    virtual HRESULT get_KeepOriginalFormat(BOOL* keep) = 0;
    virtual HRESULT put_KeepOriginalFormat(BOOL keep) = 0;
    // To be called after drawing on the picture through its handle, since the object can't notice
    // that by itself.
    virtual HRESULT PictureChanged() = 0;
    virtual HRESULT SaveAsFile(IStream* stream, BOOL saveMemoryCopy, LONG* size) = 0;
    virtual HRESULT get_Attributes(DWORD* attributes) = 0;
};
inline constexpr const IID& IID_IPicture = IPicture::kIid;

// Like IFontDisp, it adds just an identifier; the members are reached through Invoke with the
// DISPID_PICT numbers.
struct IPictureDisp : IDispatch {
    using Base = IDispatch;
    static constexpr IID kIid{
        0x7BF80981, 0xBF32, 0x101A, {0x8B, 0xBB, 0, 0xAA, 0, 0x30, 0x0C, 0xAB}};
};
inline constexpr const IID& IID_IPictureDisp = IPictureDisp::kIid;

extern "C" {

// A font object; without a description, one of the default font.
HRESULT OleCreateFontIndirect(const FONTDESC* description, REFIID iid, void** font);

// A picture object, empty without a description. One that owns its handles destroys them. Metafiles
// of the older kind are saved as enhanced ones.
HRESULT OleCreatePictureIndirect(const PICTDESC* description, REFIID iid, BOOL own, void** picture);

// The picture in so many bytes of a stream, in all of the rest for 0: a BMP or ICO file, or an
// enhanced metafile. E_FAIL for anything else.
HRESULT OleLoadPicture(IStream* stream, LONG size, BOOL runMode, REFIID iid, void** picture);
}
#pragma GCC visibility pop
