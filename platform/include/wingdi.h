// Drawing: device contexts, what is selected into them, and everything that they draw.
#pragma once

#include "windef.h"

constexpr COLORREF RGB(BYTE red, BYTE green, BYTE blue) {
    return red | green << 8 | blue << 16;
}
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;
constexpr DWORD GDI_ERROR = 0xFFFFFFFF;

struct DEVMODE;

#pragma GCC visibility push(default)
extern "C" {

// --- Device contexts ---

// A context that draws on the bitmap selected into it, at first a monochrome one of a single pixel.
// A null context stands for the screen.
HDC CreateCompatibleDC(HDC dc);

// For a device by its driver's name; the screen is "DISPLAY". Information contexts measure and tell
// about the device, but draw nothing.
HDC CreateDC(const char* driver, const char* device, const char* output, const DEVMODE* mode);
HDC CreateIC(const char* driver, const char* device, const char* output, const DEVMODE* mode);
BOOL DeleteDC(HDC dc);

// What the device is and can do.
int GetDeviceCaps(HDC dc, int index);
constexpr int TECHNOLOGY = 2;
constexpr int HORZSIZE = 4;
constexpr int VERTSIZE = 6;
constexpr int HORZRES = 8;
constexpr int VERTRES = 10;
constexpr int BITSPIXEL = 12;
constexpr int PLANES = 14;
constexpr int NUMCOLORS = 24;
constexpr int RASTERCAPS = 38;
constexpr int LOGPIXELSX = 88;
constexpr int LOGPIXELSY = 90;
constexpr int COLORRES = 108;
constexpr int PHYSICALWIDTH = 110;
constexpr int PHYSICALHEIGHT = 111;
constexpr int PHYSICALOFFSETX = 112;
constexpr int PHYSICALOFFSETY = 113;

constexpr int DT_RASDISPLAY = 1;
constexpr int DT_RASPRINTER = 2;
constexpr int DT_METAFILE = 5;

constexpr int RC_BITBLT = 0x0001;
constexpr int RC_BITMAP64 = 0x0008;
constexpr int RC_DI_BITMAP = 0x0080;
constexpr int RC_STRETCHBLT = 0x0800;
constexpr int RC_FLOODFILL = 0x1000;
constexpr int RC_STRETCHDIB = 0x2000;

// Puts the state aside: selected objects, modes, colours, position, mapping and clip region. The
// answer, 1 for the first one, is for RestoreDC, which also takes -1 for the newest and drops all
// that were saved later. It changes nothing when there is no such state.
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int saved);

// Each returns the previous value; 0 on failure, CLR_INVALID for a colour, GDI_ERROR for the
// alignment and 0x80000000 for the spacing.
COLORREF SetBkColor(HDC dc, COLORREF color);
COLORREF SetTextColor(HDC dc, COLORREF color);
int SetBkMode(HDC dc, int mode);
int SetROP2(HDC dc, int mode);
int SetPolyFillMode(HDC dc, int mode);
int SetStretchBltMode(HDC dc, int mode);
int SetArcDirection(HDC dc, int direction);
UINT SetTextAlign(HDC dc, UINT flags);
int SetTextCharacterExtra(HDC dc, int extra);

COLORREF GetBkColor(HDC dc);
COLORREF GetTextColor(HDC dc);
int GetBkMode(HDC dc);
int GetROP2(HDC dc);
int GetPolyFillMode(HDC dc);
int GetStretchBltMode(HDC dc);
int GetArcDirection(HDC dc);
UINT GetTextAlign(HDC dc);

constexpr int TRANSPARENT = 1;
constexpr int OPAQUE = 2;

// How a pen or brush mixes with the pixels that are there: bit 2 * pen + pixel of the number below
// is the result.
constexpr int R2_BLACK = 1;
constexpr int R2_NOTMERGEPEN = 2;
constexpr int R2_MASKNOTPEN = 3;
constexpr int R2_NOTCOPYPEN = 4;
constexpr int R2_MASKPENNOT = 5;
constexpr int R2_NOT = 6;
constexpr int R2_XORPEN = 7;
constexpr int R2_NOTMASKPEN = 8;
constexpr int R2_MASKPEN = 9;
constexpr int R2_NOTXORPEN = 10;
constexpr int R2_NOP = 11;
constexpr int R2_MERGENOTPEN = 12;
constexpr int R2_COPYPEN = 13;
constexpr int R2_MERGEPENNOT = 14;
constexpr int R2_MERGEPEN = 15;
constexpr int R2_WHITE = 16;

constexpr int ALTERNATE = 1;
constexpr int WINDING = 2;

constexpr int BLACKONWHITE = 1;
constexpr int WHITEONBLACK = 2;
constexpr int COLORONCOLOR = 3;
constexpr int HALFTONE = 4;

constexpr int AD_COUNTERCLOCKWISE = 1;
constexpr int AD_CLOCKWISE = 2;

constexpr UINT TA_NOUPDATECP = 0;
constexpr UINT TA_UPDATECP = 1;
constexpr UINT TA_LEFT = 0;
constexpr UINT TA_RIGHT = 2;
constexpr UINT TA_CENTER = 6;
constexpr UINT TA_TOP = 0;
constexpr UINT TA_BOTTOM = 8;
constexpr UINT TA_BASELINE = 24;

// The units of logical coordinates. All but MM_TEXT count upwards; the last two take their extents
// from SetWindowExtEx and SetViewportExtEx, which do nothing in the others.
int SetMapMode(HDC dc, int mode);
int GetMapMode(HDC dc);
constexpr int MM_TEXT = 1;
constexpr int MM_LOMETRIC = 2;
constexpr int MM_HIMETRIC = 3;
constexpr int MM_LOENGLISH = 4;
constexpr int MM_HIENGLISH = 5;
constexpr int MM_TWIPS = 6;
constexpr int MM_ISOTROPIC = 7;
constexpr int MM_ANISOTROPIC = 8;

BOOL SetWindowOrgEx(HDC dc, int x, int y, POINT* previous);
BOOL SetWindowExtEx(HDC dc, int x, int y, SIZE* previous);
BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* previous);
BOOL SetViewportExtEx(HDC dc, int x, int y, SIZE* previous);
BOOL LPtoDP(HDC dc, POINT* points, int count);
BOOL DPtoLP(HDC dc, POINT* points, int count);

// --- Objects: pens, brushes, palettes ---

// Selects a pen, brush, font, bitmap or region and returns the handle of the one before; null when
// it is none of them, or a bitmap while the context draws on something else. For a region it
// returns what SelectClipRgn does. A selected object can be deleted: it lasts until it is replaced.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);
HGDIOBJ GetCurrentObject(HDC dc, UINT type);
constexpr UINT OBJ_PEN = 1;
constexpr UINT OBJ_BRUSH = 2;
constexpr UINT OBJ_PAL = 5;
constexpr UINT OBJ_FONT = 6;
constexpr UINT OBJ_BITMAP = 7;

// Leaves stock objects and the brushes of system colours as they are.
BOOL DeleteObject(HGDIOBJ object);

// Fills in a BITMAP, LOGBRUSH, LOGPEN or LOGFONT, or the number of a palette's entries as a WORD,
// and returns its size; 0 when the buffer is too small. Without a buffer the size alone.
int GetObject(HGDIOBJ object, int size, void* buffer);

// Lasts for ever.
HGDIOBJ GetStockObject(int index);
constexpr int WHITE_BRUSH = 0;
constexpr int LTGRAY_BRUSH = 1;
constexpr int GRAY_BRUSH = 2;
constexpr int DKGRAY_BRUSH = 3;
constexpr int BLACK_BRUSH = 4;
constexpr int NULL_BRUSH = 5;
constexpr int WHITE_PEN = 6;
constexpr int BLACK_PEN = 7;
constexpr int NULL_PEN = 8;
constexpr int OEM_FIXED_FONT = 10;
constexpr int ANSI_FIXED_FONT = 11;
constexpr int ANSI_VAR_FONT = 12;
constexpr int SYSTEM_FONT = 13;
constexpr int DEVICE_DEFAULT_FONT = 14;
constexpr int DEFAULT_PALETTE = 15;
constexpr int SYSTEM_FIXED_FONT = 16;
constexpr int DEFAULT_GUI_FONT = 17;

struct LOGPEN {
    UINT lopnStyle;
    POINT lopnWidth;  // x
    COLORREF lopnColor;
};

// A width of 0 is one pixel in every mapping mode. Only such narrow pens are dashed or dotted.
HPEN CreatePen(int style, int width, COLORREF color);
constexpr int PS_SOLID = 0;
constexpr int PS_DASH = 1;
constexpr int PS_DOT = 2;
constexpr int PS_DASHDOT = 3;
constexpr int PS_DASHDOTDOT = 4;
constexpr int PS_NULL = 5;
constexpr int PS_INSIDEFRAME = 6;

struct LOGBRUSH {
    UINT lbStyle;
    COLORREF lbColor;
    ULONG_PTR lbHatch;
};
constexpr UINT BS_SOLID = 0;
constexpr UINT BS_NULL = 1;
constexpr UINT BS_HATCHED = 2;
constexpr UINT BS_PATTERN = 3;

HBRUSH CreateSolidBrush(COLORREF color);

// Between the lines is the context's background colour, unless its background mode is TRANSPARENT.
HBRUSH CreateHatchBrush(int hatch, COLORREF color);
constexpr int HS_HORIZONTAL = 0;
constexpr int HS_VERTICAL = 1;
constexpr int HS_FDIAGONAL = 2;
constexpr int HS_BDIAGONAL = 3;
constexpr int HS_CROSS = 4;
constexpr int HS_DIAGCROSS = 5;

// Repeats a copy of the bitmap. Black and white of a monochrome one become the context's text and
// background colour.
HBRUSH CreatePatternBrush(HBITMAP bitmap);

// A colour of a palette. The flags that programs give it are kept, but change nothing, since the
// device shows all colours.
struct PALETTEENTRY {
    BYTE peRed;
    BYTE peGreen;
    BYTE peBlue;
    BYTE peFlags;
};

struct LOGPALETTE {
    WORD palVersion;  // 0x300
    WORD palNumEntries;
    PALETTEENTRY palPalEntry[1];
};

// The device shows all colours, so palettes only serve GetDIBits and those who ask for them:
// realising one changes no entries and answers 0.
HPALETTE CreatePalette(const LOGPALETTE* palette);
UINT GetPaletteEntries(HPALETTE palette, UINT start, UINT count, PALETTEENTRY* entries);
HPALETTE SelectPalette(HDC dc, HPALETTE palette, BOOL forceBackground);
UINT RealizePalette(HDC dc);
BOOL UpdateColors(HDC dc);

// --- Bitmaps ---

struct BITMAP {
    LONG bmType;
    LONG bmWidth;
    LONG bmHeight;
    LONG bmWidthBytes;
    WORD bmPlanes;
    WORD bmBitsPixel;
    void* bmBits;  // null
};

// With 1, 4, 8, 16, 24 or 32 bits per pixel. `bits` holds rows from the top, each an even number of
// bytes long; without it the bitmap is black.
HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits);

// A black bitmap in the format of the one that is selected, or else of the device.
HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);

struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth;
    LONG biHeight;  // rows start at the bottom, or at the top when it is negative
    WORD biPlanes;
    WORD biBitCount;
    DWORD biCompression;
    DWORD biSizeImage;  // of compressed images
    LONG biXPelsPerMeter;
    LONG biYPelsPerMeter;
    DWORD biClrUsed;  // 0 for all that the bit count allows
    DWORD biClrImportant;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);
constexpr DWORD BI_RGB = 0;
constexpr DWORD BI_RLE8 = 1;
constexpr DWORD BI_RLE4 = 2;
constexpr DWORD BI_BITFIELDS = 3;

struct RGBQUAD {
    BYTE rgbBlue;
    BYTE rgbGreen;
    BYTE rgbRed;
    BYTE rgbReserved;
};

// A colour of images in the oldest BMP files.
struct RGBTRIPLE {
    BYTE rgbtBlue;
    BYTE rgbtGreen;
    BYTE rgbtRed;
};

struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1];  // or, with BI_BITFIELDS, the masks of red, green and blue
};

// What BMP files begin with; a BITMAPINFO follows.
struct [[gnu::packed]] BITMAPFILEHEADER {
    WORD bfType;  // the letters "BM"
    DWORD bfSize;
    WORD bfReserved1;
    WORD bfReserved2;
    DWORD bfOffBits;  // from the start of the file to the image
};
static_assert(sizeof(BITMAPFILEHEADER) == 14);

// Makes a bitmap in the context's format, with CBM_INIT from an image. Its rows are multiples of 4
// bytes long; biSizeImage only matters when it is compressed.
HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD options, const void* bits,
                       const BITMAPINFO* info, UINT usage);
constexpr DWORD CBM_INIT = 4;
constexpr UINT DIB_RGB_COLORS = 0;

// Writes rows of a bitmap in the format that the header asks for, counted from the bottom unless
// its height is negative, and returns their number. With 8 bits or fewer it also writes all
// colours: those of the selected palette, or else the usual ones. Without a buffer it only
// completes the header, except for biClrUsed; a bit count of 0 asks for the bitmap's own size and
// format.
int GetDIBits(HDC dc, HBITMAP bitmap, UINT start, UINT lines, void* bits, BITMAPINFO* info,
              UINT usage);

// Combine pixels of another context with those of a rectangle. StretchBlt fits them in, and turns
// them over where only one size is negative. Between monochrome bitmaps and others, black and white
// stand for the text and the background colour; pixels in the source's background colour become
// white and all others black.
BOOL BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation);
BOOL StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, DWORD operation);

// Fills a rectangle with the selected brush, by an operation that needs no source.
BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation);

// Raster operations. Bits 16 to 23 are the result of bit 4 * brush + 2 * source + destination.
constexpr DWORD BLACKNESS = 0x00000042;
constexpr DWORD NOTSRCERASE = 0x001100A6;
constexpr DWORD NOTSRCCOPY = 0x00330008;
constexpr DWORD SRCERASE = 0x00440328;
constexpr DWORD DSTINVERT = 0x00550009;
constexpr DWORD PATINVERT = 0x005A0049;
constexpr DWORD SRCINVERT = 0x00660046;
constexpr DWORD SRCAND = 0x008800C6;
constexpr DWORD MERGEPAINT = 0x00BB0226;
constexpr DWORD MERGECOPY = 0x00C000CA;
constexpr DWORD SRCCOPY = 0x00CC0020;
constexpr DWORD SRCPAINT = 0x00EE0086;
constexpr DWORD PATCOPY = 0x00F00021;
constexpr DWORD PATPAINT = 0x00FB0A09;
constexpr DWORD WHITENESS = 0x00FF0062;

// --- Lines and shapes ---

BOOL MoveToEx(HDC dc, int x, int y, POINT* previous);
BOOL GetCurrentPositionEx(HDC dc, POINT* position);

// Lines are drawn with the selected pen. Narrow ones leave out their last point. The functions that
// end in To start at the current position and move it to the end.
BOOL LineTo(HDC dc, int x, int y);
BOOL Polyline(HDC dc, const POINT* points, int count);
BOOL PolylineTo(HDC dc, const POINT* points, DWORD count);

// Curves with two points each that they only bend towards: the last point of one is the first of
// the next.
BOOL PolyBezier(HDC dc, const POINT* points, DWORD count);
BOOL PolyBezierTo(HDC dc, const POINT* points, DWORD count);

// Parts of an ellipse, from the direction of one point to that of another as seen from its centre,
// in the context's arc direction. The last two are closed and filled.
BOOL Arc(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
         int endY);
BOOL ArcTo(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
           int endY);
BOOL Chord(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
           int endY);
BOOL Pie(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
         int endY);

// Shapes are outlined with the selected pen and filled with the selected brush. They leave out the
// right and bottom edges of their rectangle, and one pixel more when there is no pen.
BOOL Rectangle(HDC dc, int left, int top, int right, int bottom);
BOOL Ellipse(HDC dc, int left, int top, int right, int bottom);
BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height);
BOOL Polygon(HDC dc, const POINT* points, int count);
BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons);

// Fills with the selected brush around a place: as far as pixels have the colour, or up to a border
// of it. False when the place isn't visible or none of those.
BOOL ExtFloodFill(HDC dc, int x, int y, COLORREF color, UINT type);
constexpr UINT FLOODFILLBORDER = 0;
constexpr UINT FLOODFILLSURFACE = 1;

// The colour that a pixel has now, the nearest one on a monochrome bitmap; CLR_INVALID when it
// isn't visible.
COLORREF SetPixel(HDC dc, int x, int y, COLORREF color);
BOOL SetPixelV(HDC dc, int x, int y, COLORREF color);
COLORREF GetPixel(HDC dc, int x, int y);

// --- Regions and clipping ---

// What functions answer about the region that results.
constexpr int ERROR = 0;
constexpr int NULLREGION = 1;     // empty
constexpr int SIMPLEREGION = 2;   // a rectangle
constexpr int COMPLEXREGION = 3;  // more than that

// Regions leave out the right and bottom edges of the rectangles that they are made from.
HRGN CreateRectRgn(int left, int top, int right, int bottom);
HRGN CreateEllipticRgn(int left, int top, int right, int bottom);
HRGN CreateRoundRectRgn(int left, int top, int right, int bottom, int width, int height);
HRGN CreatePolygonRgn(const POINT* points, int count, int mode);
HRGN CreatePolyPolygonRgn(const POINT* points, const int* counts, int polygons, int mode);

// Sets a region that exists to a combination of others, which it may be one of. RGN_COPY takes the
// first alone.
int CombineRgn(HRGN region, HRGN first, HRGN second, int mode);
constexpr int RGN_AND = 1;
constexpr int RGN_OR = 2;
constexpr int RGN_XOR = 3;
constexpr int RGN_DIFF = 4;
constexpr int RGN_COPY = 5;

int OffsetRgn(HRGN region, int x, int y);
int GetRgnBox(HRGN region, RECT* box);
BOOL EqualRgn(HRGN first, HRGN second);
BOOL PtInRegion(HRGN region, int x, int y);
BOOL RectInRegion(HRGN region, const RECT* rectangle);  // whether a part of it is

// These draw in the mix mode: with a brush, or with the selected one.
BOOL FillRgn(HDC dc, HRGN region, HBRUSH brush);
BOOL PaintRgn(HDC dc, HRGN region);
// Fills a border of that size along the inside of the region's edges.
BOOL FrameRgn(HDC dc, HRGN region, HBRUSH brush, int width, int height);
BOOL InvertRgn(HDC dc, HRGN region);

// Draws only within a copy of the region, in device coordinates; null lifts that.
int SelectClipRgn(HDC dc, HRGN region);

// The rectangle around all that can be drawn on, in logical coordinates.
int GetClipBox(HDC dc, RECT* box);

// --- Fonts and text ---

constexpr int LF_FACESIZE = 32;

struct LOGFONT {
    LONG lfHeight;      // of the em square when negative, of the line when positive, 0 for any
    LONG lfWidth;       // of the average character; 0 for the font's own
    LONG lfEscapement;  // of the base line, in tenths of a degree, counter-clockwise
    LONG lfOrientation;
    LONG lfWeight;
    BYTE lfItalic;
    BYTE lfUnderline;
    BYTE lfStrikeOut;
    BYTE lfCharSet;
    BYTE lfOutPrecision;
    BYTE lfClipPrecision;
    BYTE lfQuality;
    BYTE lfPitchAndFamily;
    char lfFaceName[LF_FACESIZE];
};

constexpr int FW_DONTCARE = 0;
constexpr int FW_THIN = 100;
constexpr int FW_EXTRALIGHT = 200;
constexpr int FW_LIGHT = 300;
constexpr int FW_NORMAL = 400;
constexpr int FW_MEDIUM = 500;
constexpr int FW_SEMIBOLD = 600;
constexpr int FW_BOLD = 700;
constexpr int FW_EXTRABOLD = 800;
constexpr int FW_HEAVY = 900;

// The letters that a font was made for. It shows all others, too.
constexpr BYTE ANSI_CHARSET = 0;
constexpr BYTE DEFAULT_CHARSET = 1;
constexpr BYTE SYMBOL_CHARSET = 2;
constexpr BYTE SHIFTJIS_CHARSET = 128;
constexpr BYTE GREEK_CHARSET = 161;
constexpr BYTE TURKISH_CHARSET = 162;
constexpr BYTE VIETNAMESE_CHARSET = 163;
constexpr BYTE HEBREW_CHARSET = 177;
constexpr BYTE ARABIC_CHARSET = 178;
constexpr BYTE BALTIC_CHARSET = 186;
constexpr BYTE RUSSIAN_CHARSET = 204;
constexpr BYTE THAI_CHARSET = 222;
constexpr BYTE EASTEUROPE_CHARSET = 238;
constexpr BYTE OEM_CHARSET = 255;

constexpr BYTE OUT_DEFAULT_PRECIS = 0;
constexpr BYTE CLIP_DEFAULT_PRECIS = 0;
constexpr BYTE DEFAULT_QUALITY = 0;
constexpr BYTE NONANTIALIASED_QUALITY = 3;

constexpr BYTE DEFAULT_PITCH = 0;
constexpr BYTE FIXED_PITCH = 1;
constexpr BYTE VARIABLE_PITCH = 2;

constexpr BYTE FF_DONTCARE = 0x00;
constexpr BYTE FF_ROMAN = 0x10;
constexpr BYTE FF_SWISS = 0x20;
constexpr BYTE FF_MODERN = 0x30;
constexpr BYTE FF_SCRIPT = 0x40;
constexpr BYTE FF_DECORATIVE = 0x50;

struct TEXTMETRIC {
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
    BYTE tmFirstChar;
    BYTE tmLastChar;
    BYTE tmDefaultChar;
    BYTE tmBreakChar;
    BYTE tmItalic;
    BYTE tmUnderlined;
    BYTE tmStruckOut;
    BYTE tmPitchAndFamily;
    BYTE tmCharSet;
};

constexpr BYTE TMPF_FIXED_PITCH = 1;  // set when the pitch is variable, against its name
constexpr BYTE TMPF_VECTOR = 2;
constexpr BYTE TMPF_TRUETYPE = 4;

// Any description leads to an installed font: by its face name, or else by character set, pitch and
// family. Bold and italic are made where the font has none. GetObject returns the description as
// given.
HFONT CreateFontIndirect(const LOGFONT* description);
HFONT CreateFont(int height, int width, int escapement, int orientation, int weight, DWORD italic,
                 DWORD underline, DWORD strikeOut, DWORD charSet, DWORD outPrecision,
                 DWORD clipPrecision, DWORD quality, DWORD pitchAndFamily, const char* face);

// The name of the font that was found, and its length with the terminator; without a buffer the
// length alone.
int GetTextFace(HDC dc, int size, char* face);
BOOL GetTextMetrics(HDC dc, TEXTMETRIC* metrics);

// The width and height of a line of text. Both are the same call.
BOOL GetTextExtentPoint(HDC dc, const char* text, int length, SIZE* size);
BOOL GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size);

// Also tells how many characters fit into a width, and where each ends. Without `fit` the width is
// ignored and all ends are written.
BOOL GetTextExtentExPoint(HDC dc, const char* text, int length, int width, int* fit, int* ends,
                          SIZE* size);

constexpr UINT ETO_OPAQUE = 2;
constexpr UINT ETO_CLIPPED = 4;

BOOL TextOut(HDC dc, int x, int y, const char* text, int length);

// `distances`, one for each character, tell how far the next one starts.
BOOL ExtTextOut(HDC dc, int x, int y, UINT options, const RECT* rectangle, const char* text,
                UINT length, const int* distances);

// --- Metafiles ---

// What is drawn on the context that comes back is kept instead of shown: in memory, or in a file
// when one is named. The frame, in hundredths of a millimetre on the reference device (null: the
// screen), is what fills the rectangle that the metafile is played into; null: all that was drawn.
// The description has two texts, of the application and the picture, and a zero after them.
HDC CreateEnhMetaFile(HDC reference, const char* file, const RECT* frame, const char* description);
HENHMETAFILE CloseEnhMetaFile(HDC dc);
HENHMETAFILE GetEnhMetaFile(const char* file);
// Into a file, or in memory when that is null.
HENHMETAFILE CopyEnhMetaFile(HENHMETAFILE metafile, const char* file);
BOOL PlayEnhMetaFile(HDC dc, HENHMETAFILE metafile, const RECT* destination);
// Files stay.
BOOL DeleteEnhMetaFile(HENHMETAFILE metafile);

// The older kind has no frame: set up the context's viewport before it is played.
HDC CreateMetaFile(const char* file);
HMETAFILE CloseMetaFile(HDC dc);
BOOL PlayMetaFile(HDC dc, HMETAFILE metafile);
BOOL DeleteMetaFile(HMETAFILE metafile);

// How programs exchange one, in global memory.
struct METAFILEPICT {
    LONG mm;    // its mapping mode
    LONG xExt;  // its size in the units of that mode
    LONG yExt;
    HMETAFILE hMF;
};

// --- Printing ---

// Printers belong to the driver "WINSPOOL". Its device "PDF" writes files, without an output's name
// into the folder PDF in the user's home folder; its others are the printers of the system.

constexpr DWORD DM_ORIENTATION = 0x0001;
constexpr DWORD DM_PAPERSIZE = 0x0002;
constexpr DWORD DM_PAPERLENGTH = 0x0004;
constexpr DWORD DM_PAPERWIDTH = 0x0008;
constexpr DWORD DM_COPIES = 0x0100;
constexpr DWORD DM_COLLATE = 0x8000;

constexpr SHORT DMORIENT_PORTRAIT = 1;
constexpr SHORT DMORIENT_LANDSCAPE = 2;

constexpr SHORT DMPAPER_LETTER = 1;
constexpr SHORT DMPAPER_LEGAL = 5;
constexpr SHORT DMPAPER_A3 = 8;
constexpr SHORT DMPAPER_A4 = 9;
constexpr SHORT DMPAPER_A5 = 11;

// How to print. Paper is A4 when it isn't given. Only the system's own printers make copies.
struct DEVMODE {
    BYTE dmDeviceName[32];
    WORD dmSpecVersion;
    WORD dmDriverVersion;
    WORD dmSize;
    WORD dmDriverExtra;
    DWORD dmFields;  // which of those below count
    SHORT dmOrientation;
    SHORT dmPaperSize;
    SHORT dmPaperLength;  // in tenths of a millimetre
    SHORT dmPaperWidth;
    SHORT dmScale;
    SHORT dmCopies;
    SHORT dmDefaultSource;
    SHORT dmPrintQuality;
    SHORT dmColor;
    SHORT dmDuplex;
    SHORT dmYResolution;
    SHORT dmTTOption;
    SHORT dmCollate;
};

struct DOCINFO {
    int cbSize;
    const char* lpszDocName;
    const char* lpszOutput;
    const char* lpszDatatype;
    DWORD fwType;
};

// The number of the print job; 0 or less when it can't start. What is drawn shows between
// StartPage, which selects the default objects and modes, and EndPage. The others are above 0 on
// success.
int StartDoc(HDC dc, const DOCINFO* document);
int StartPage(HDC dc);
int EndPage(HDC dc);
int EndDoc(HDC dc);
int AbortDoc(HDC dc);  // leaves no file
}
#pragma GCC visibility pop
