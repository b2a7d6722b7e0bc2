// Canvases: what is drawn on.
#pragma once

#include "vforward.h"
#include "vgdi.h"
#include "vregion.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

class VCanvasReference;

// These pass the system's own values, which are in wingdi.h.
using VCanvasCapabilities = int;  // an index of GetDeviceCaps
using VCBackgroundMode = int;     // TRANSPARENT or OPAQUE
using VCMappingMode = int;        // MM_TEXT and so on
using VArcDirection = int;        // AD_COUNTERCLOCKWISE or AD_CLOCKWISE
using VForeMixMode = int;         // R2_COPYPEN and so on
using VFloodFillTypes = int;      // FLOODFILLBORDER or FLOODFILLSURFACE

struct VTextMetrics {
    int height = 0;
    int ascent = 0;
    int descent = 0;
    int internalLeading = 0;
    int externalLeading = 0;
    int averageWidth = 0;
    int maximumWidth = 0;
};

// Tells about a device, without drawing on it. Copies share the system's context, which is given
// back with the last of them, if it was theirs. Each Create replaces what the canvas was and
// answers whether it has a context now.
class VInfoCanvas : public VObject {
    VCLASS(VInfoCanvas, VObject)
public:
    VInfoCanvas() = default;
    VInfoCanvas(const VInfoCanvas& other);
    VInfoCanvas(HDC dc, bool owns);
    // For a device by its driver and name; the screen is "DISPLAY". Data is a printer's setting.
    VInfoCanvas(const char* driver, const char* device, const void* data);
    VInfoCanvas& operator=(const VInfoCanvas& other) {
        Create(other);
        return *this;
    }
    ~VInfoCanvas() override;

    HDC GetHandle() const;

    // The device's size in pixels, at (0, 0).
    VRect GetSize() const;
    int QueryCapability(VCanvasCapabilities index) const;

    static bool IsValidHandle(HDC dc, bool nullAllowed);

    virtual void Clear();
    virtual bool Create(const VInfoCanvas& other);
    virtual bool Create(HDC dc, bool owns);
    virtual bool Create(const char* driver, const char* device, const void* data);

protected:
    // Replaces the reference by a new one for a context, or without one when that is null.
    bool Take(HDC dc, bool owns);

    VCanvasReference* fReference = nullptr;
};

// Draws, with a pen around shapes and a brush in them, on whatever its context stands for. Without
// a context nothing is drawn, and the operations answer false or 0 unless told otherwise.
//
// Rectangles leave out their right and bottom edge, and lines their last point. Texts of length -1
// reach to their terminator; other lengths count bytes, as VString::GetAnsiSize does.
class VCanvas : public VInfoCanvas {
    VCLASS(VCanvas, VInfoCanvas)
public:
    VCanvas() = default;
    // Shares the other's context, or makes a memory context that is compatible with it.
    VCanvas(const VCanvas& other, bool duplicate = false);
    VCanvas(HDC dc, bool owns);
    VCanvas(const char* driver, const char* device, const void* data);
    VCanvas& operator=(const VCanvas& other) {
        Create(other, false);
        return *this;
    }

    // What is selected stays alive for as long as it is, whatever becomes of the caller's own.
    // Without a handle, these bring back what the context had at first.
    bool SetBrush(const VBrush& brush);
    bool SetPen(const VPen& pen);
    bool SetPalette(const VPalette& palette, bool forceBackground);
    bool SetFont(const VFont& font);
    // For memory contexts.
    bool SetBitmap(const VBitmap& bitmap);

    VBrush GetBrush() const;
    VPen GetPen() const;
    VPalette GetPalette() const;
    VFont GetFont() const;
    VBitmap GetBitmap() const;

    // Puts aside what is selected, and all modes, colours and the clipping. The result is a level
    // for Restore, which drops it and all later ones; -1 restores the latest.
    int Save();
    bool Restore(int level);

    // Brings back what the context had at first, or before the first Save as well. That happens by
    // itself before the context is given back, unless automatic reset is off.
    bool Reset(bool restoreSaved);
    bool SetAutomaticReset(bool automatic);
    bool GetAutomaticReset() const;

    // The number of colours that changed; -1 without a context.
    int RealizePalette();
    bool UpdateColors();

    bool SetBackMode(VCBackgroundMode mode);
    VCBackgroundMode GetBackMode() const;  // OPAQUE without a context
    bool SetBackColor(const VColor& color);
    VColor GetBackColor() const;
    bool SetTextColor(const VColor& color);
    VColor GetTextColor() const;
    bool SetTextAlignment(unsigned long alignment);  // TA_ flags
    unsigned long GetTextAlignment() const;          // all ones without a context
    bool SetMappingMode(VCMappingMode mode);
    VCMappingMode GetMappingMode() const;
    bool SetForeMixMode(VForeMixMode mode);
    VForeMixMode GetForeMixMode() const;
    bool SetArcDirection(VArcDirection direction);
    VArcDirection GetArcDirection() const;
    bool SetPolygonFillMode(VPolygonFillMode mode);
    VPolygonFillMode GetPolygonFillMode() const;  // -1 for a canvas that was never created

    // Where the next line starts.
    bool SetDrawPosition(const VPoint& point);
    VPoint GetDrawPosition() const;

    // With a result, nothing is drawn: the text is measured, and the result tells where it would
    // be. Extra spacing comes after each character.
    bool DrawText(const VPoint& point, const char* text, int length = -1, VRect* result = nullptr,
                  int extraSpacing = 0);
    // The same at the draw position: with a result, it only measures.
    bool DrawText(const char* text, int length = -1, VRect* result = nullptr, int extraSpacing = 0);
    // Lays the text out in a rectangle, by the DT_ flags of winuser.h. With a result, it only
    // measures, and the result is the rectangle as large as the text needs it.
    bool DrawText(const VRect& rect, const char* text, int length, unsigned long flags,
                  VRect* result = nullptr);
    // With the ETO_ options of wingdi.h. The spacing holds how far each character reaches; where it
    // is too short, the font decides. With a result, it only measures, and the spacing receives
    // where each character ends.
    bool DrawText(const VPoint& point, const char* text, int length, unsigned int options,
                  VRect clip, VArray<int>* spacing, VRect* result = nullptr);

    bool CalculateTextRectangle(VRect& result, const char* text, int length = -1) const;
    // How many bytes of the text fit. Extents, unless null, receive where each of them ends.
    int CalculateWrapLength(int maxExtent, const char* text, int length, int* extents) const;
    VTextMetrics GetTextMetrics() const;

    // Lines from one point to the next, or curves of two control points and an end each.
    bool DrawLine(const VPoint& to);
    bool DrawLine(const VPoint& from, const VPoint& to);
    bool DrawLines(const VPoint* points, int count, bool fromCurrent);
    bool DrawBezierCurves(const VPoint* points, int count, bool fromCurrent);

    // Parts of the ellipse in a rectangle, between the rays through two points.
    bool DrawArc(const VRect& rect, const VPoint& start, const VPoint& end, bool updatePosition);
    bool DrawPie(const VRect& rect, const VPoint& start, const VPoint& end);
    bool DrawChord(const VRect& rect, const VPoint& start, const VPoint& end);

    bool DrawRectangle(const VRect& rect, bool fill);
    bool DrawEllipse(const VRect& rect, bool fill);
    bool DrawRoundRectangle(const VRect& rect, int ellipseWidth, int ellipseHeight, bool fill);
    bool DrawPolygon(const VPoint* points, int count);
    bool DrawPolygons(const VPoint* points, const int* counts, int polygons);
    // Drawn twice, it is gone.
    bool DrawFocusRectangle(const VRect& rect);

    // Without a brush, these take the canvas's own.
    bool FillRectangle(const VRect& rect, const VBrush* brush = nullptr);
    bool FrameRectangle(const VRect& rect, const VBrush* brush = nullptr);
    bool InvertRectangle(const VRect& rect);
    bool FillRegion(const VRegion& region, const VBrush* brush = nullptr);
    bool FrameRegion(const VRegion& region, const VBrush* brush, int width, int height);
    bool PaintRegion(const VRegion& region);
    bool InvertRegion(const VRegion& region);
    bool FloodFill(const VPoint& point, const VColor& color, VFloodFillTypes type);

    VRect GetClippingRectangle() const;
    bool SetClippingRectangle(const VRect& rect);

    // Unless it has to be fast, the colour becomes the one that the pixel really has then.
    bool SetPixel(VPoint point, VColor& color, bool fast = false);
    VColor GetPixel(VPoint point) const;

    // Copies pixels by a raster operation, such as SRCCOPY.
    bool DrawFromCanvas(const VRect& dest, const VRect& source, const VCanvas& from,
                        unsigned long rop, bool stretch);
    bool DrawFromCanvas(const VRect& dest, const VPoint& sourceCorner, const VCanvas& from,
                        unsigned long rop);
    bool DrawFromCanvas(const VRect& dest, const VCanvas& from, unsigned long rop);

    // A size of 0 means the bitmap's. The source context, when there is one, is used in place of a
    // new one, and keeps its own bitmap.
    bool DrawBitmap(const VBitmap& bitmap, const VRect& dest, const VRect& source, bool stretch,
                    unsigned long rop, HDC sourceDC = nullptr);
    bool DrawBitmap(const VBitmap& bitmap, const VRect& dest, bool stretch, unsigned long rop,
                    HDC sourceDC = nullptr);

    bool DrawIcon(const VIcon& icon, const VPoint& point);
    // With DI_ flags. A brush paints the background first, without a flicker.
    bool DrawIcon(const VIcon& icon, const VPoint& point, const VSize& size, unsigned long flags,
                  const VBrush* flickerBrush = nullptr, unsigned long step = 0);
    bool DrawCursor(const VCursor& cursor, const VPoint& point);
    bool DrawCursor(const VCursor& cursor, const VPoint& point, const VSize& size,
                    unsigned long flags, const VBrush* flickerBrush = nullptr,
                    unsigned long step = 0);

    bool Create(const VInfoCanvas& other) override;
    bool Create(HDC dc, bool owns) override;
    bool Create(const char* driver, const char* device, const void* data) override;
    virtual bool Create(const VCanvas& other, bool duplicate);
};

// Draws on a window, or on whatever else a context is for. It knows the window that it was made
// for, which has to outlive it. To paint what is invalid, which counts as valid from then on, is
// what handlers of PaintEvent are called for.
class VDisplayCanvas : public VCanvas {
    VCLASS(VDisplayCanvas, VCanvas)
public:
    VDisplayCanvas() = default;
    VDisplayCanvas(const VDisplayCanvas& other);
    VDisplayCanvas(HDC dc, bool owns, const VWindow* window);
    // The client area, or with `wholeWindow` the frame as well.
    explicit VDisplayCanvas(const VWindow* window, bool paint = false, bool wholeWindow = false);
    VDisplayCanvas(const char* driver, const char* device, const void* data);
    VDisplayCanvas& operator=(const VDisplayCanvas& other) {
        Create(other);
        return *this;
    }

    const VWindow* GetWindow() const { return fWindow; }

    void Clear() override;
    using VCanvas::Create;
    virtual bool Create(const VDisplayCanvas& other);
    virtual bool Create(HDC dc, bool owns, const VWindow* window);
    virtual bool Create(const VWindow* window, bool paint, bool wholeWindow);

private:
    const VWindow* fWindow = nullptr;
};

// Prints documents, page by page. The printer's driver is "WINSPOOL", and its device "PDF": each
// document becomes a PDF file, in the folder PDF of the person's own unless it tells another.
//
//     VPrinterCanvas printer("WINSPOOL", "PDF", nullptr);
//     if (printer.StartDocument("Invoice 17") && printer.StartPage()) {
//         printer.DrawText(VPoint(600, 600), "Invoice 17");  // an inch from the corner
//         printer.EndDocument();
//     }
//
// Copies share the document; it ends with the last of them, or when that is used for something
// else.
class VPrinterCanvas : public VCanvas {
    VCLASS(VPrinterCanvas, VCanvas)
public:
    VPrinterCanvas() = default;
    VPrinterCanvas(const VPrinterCanvas& other);
    VPrinterCanvas(HDC dc, bool owns);
    VPrinterCanvas(const char* driver, const char* device, const void* data);
    explicit VPrinterCanvas(const VPrinterData& data);
    VPrinterCanvas& operator=(const VPrinterCanvas& other) {
        Create(other);
        return *this;
    }

    // Ends an open document first. Without an output file the printer decides where it goes. When
    // it fails, the thread's error code tells why.
    bool StartDocument(const char* name = nullptr, const char* output = nullptr);
    // Ends an open page first. A new page has the context's first objects and modes, or with
    // keepState those that are in force now.
    bool StartPage(bool keepState = false);
    bool EndPage();
    // False when the document has no pages; nothing is printed then.
    bool EndDocument();
    // Prints nothing more of the document.
    bool AbortDocument();

    int GetJobID() const;       // 0 when no document is open
    int GetPageNumber() const;  // how many pages were started

    using VCanvas::Create;
    virtual bool Create(const VPrinterCanvas& other);
    // The printer that a person chose, with its settings.
    virtual bool Create(const VPrinterData& data);
};

#pragma GCC visibility pop
