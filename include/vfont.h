// Fonts. They are passed by value, and described by a text when they are stored:
//
//     VFont heading = "12.Arial.Bold";
//     heading.SetItalic(true);
//     heading.GetName();  // "12.Arial.Bold.Italic"
//
// The text starts with the size in points and the face. The options after them are Italic,
// Underline, StrikeOut, a weight (Thin, ExtraLight, Light, Normal, Medium, SemiBold, Bold,
// ExtraBold, Heavy or Weight=550) and CharSet=128. Commas may stand for the points.
#pragma once

#include "vforward.h"
#include "vobject.h"

#pragma GCC visibility push(default)

struct LOGFONT;
class VFontReference;

// Fonts that are always there, and two values that aren't any font.
enum class VFStockFont : int {
    Inherited = -1,  // a window takes its parent's font
    None = 0,
    OEMFixed = 10,
    AnsiFixed,
    Ansi,
    System,
    DeviceDefault,
    DefaultPalette,  // has the number of one, but no handle
    SystemFixed,
    DefaultGUI,
};

// These pass the system's own values, which are in wingdi.h.
using VFBoldType = int;      // FW_NORMAL and so on
using VFCharSetType = int;   // ANSI_CHARSET and so on
using VFOutPrecType = int;   // OUT_DEFAULT_PRECIS
using VFClipPrecType = int;  // CLIP_DEFAULT_PRECIS
using VFQualityType = int;   // DEFAULT_QUALITY
using VFPitchType = int;     // DEFAULT_PITCH, FIXED_PITCH or VARIABLE_PITCH
using VFFamilyType = int;    // FF_SWISS and so on

// Copies share the font until one of them is changed. Sizes in points and the measures hold for a
// device, the screen unless one is given. Each Create replaces what the font was; false leaves
// none.
class VFont : public VObject {
    VCLASS(VFont, VObject)
public:
    VFont() = default;
    VFont(VFStockFont stock) { Create(stock); }
    VFont(const char* name, const VInfoCanvas* device = nullptr) { Create(name, device); }
    VFont(const VString& name, const VInfoCanvas* device = nullptr) { Create(name, device); }
    VFont(const VFont& other) : VObject(other) { Create(other); }
    VFont(HFONT handle, bool owns) { Create(handle, owns); }
    VFont(const LOGFONT* description, int pointSize, const VInfoCanvas* device) {
        Create(description, pointSize, device);
    }
    VFont(const VString& face, int pointSize, const VInfoCanvas* device, int height, int width,
          int escapement, int orientation, VFBoldType weight, bool italic, bool underline,
          bool strikeOut, VFCharSetType charSet, VFOutPrecType outPrecision,
          VFClipPrecType clipPrecision, VFQualityType quality, VFPitchType pitch,
          VFFamilyType family) {
        Create(face, pointSize, device, height, width, escapement, orientation, weight, italic,
               underline, strikeOut, charSet, outPrecision, clipPrecision, quality, pitch, family);
    }
    ~VFont() override { Clear(); }
    VFont& operator=(const VFont& other) {
        Create(other);
        return *this;
    }
    VFont& operator=(VFStockFont stock) {
        Create(stock);
        return *this;
    }

    bool Create(VFStockFont stock);
    // "System" and the names of the other stock fonts, without a size, are those fonts.
    bool Create(const char* name, const VInfoCanvas* device = nullptr);
    bool Create(const VString& name, const VInfoCanvas* device = nullptr);
    bool Create(const VFont& other);
    // An owned handle is deleted with the last copy of the font. A null one makes the null font.
    bool Create(HFONT handle, bool owns);
    bool Create(const LOGFONT* description, int pointSize, const VInfoCanvas* device);
    // The height, as the system takes it, counts when the size in points is 0.
    bool Create(const VString& face, int pointSize, const VInfoCanvas* device, int height,
                int width, int escapement, int orientation, VFBoldType weight, bool italic,
                bool underline, bool strikeOut, VFCharSetType charSet, VFOutPrecType outPrecision,
                VFClipPrecType clipPrecision, VFQualityType quality, VFPitchType pitch,
                VFFamilyType family);
    bool Clear();

    // The system's font, made when it is first needed; it stays until the font is changed. The null
    // and the inherited font have none, or the system font when that may stand in.
    HFONT GetHandle(bool systemForNone = false) const;
    bool GetValid() const { return GetHandle(); }
    // Also true for the inherited font.
    bool GetStock() const { return fStock != VFStockFont::None; }

    // The text that describes the font. One that was made from a stock font, by its height or with
    // all details has the height in pixels there, as in "Arial.Height=-27". To have the same size
    // on other devices, it needs one in points: SetPointSize(GetPointSize()).
    VString GetName(bool = false) const;
    bool SetName(const char* name) { return Create(name); }

    // Getters answer 0, false or the usual value for the null and the inherited font, and setters
    // false. A stock font that is changed becomes a font of its own.
    VString GetFaceName() const;
    bool SetFaceName(const VString& face);
    int GetPointSize() const;  // -1 for those two
    bool SetPointSize(int points);
    bool GetBold() const;
    bool SetBold(bool bold);
    VFBoldType GetWeight() const;
    bool SetWeight(VFBoldType weight);
    bool GetItalic() const;
    bool SetItalic(bool italic);
    bool GetUnderline() const;
    bool SetUnderline(bool underline);
    bool GetStrikeOut() const;
    bool SetStrikeOut(bool strikeOut);
    VFCharSetType GetCharacterSet() const;
    bool SetCharacterSet(VFCharSetType charSet);
    VFOutPrecType GetOutputPrecision() const;
    bool SetOutputPrecision(VFOutPrecType precision);
    VFClipPrecType GetClipPrecision() const;
    bool SetClipPrecision(VFClipPrecType precision);
    VFQualityType GetQuality() const;
    bool SetQuality(VFQualityType quality);
    VFPitchType GetPitch() const;
    bool SetPitch(VFPitchType pitch);
    VFFamilyType GetFamily() const;
    bool SetFamily(VFFamilyType family);

    // False for fonts that have no description of their own, such as stock fonts.
    bool CopyToLogicalFont(LOGFONT* description) const;

    // The width of an average character and the height of a line, in pixels.
    int GetWidth() const;
    int GetHeight() const;

    // Dialogs are measured in quarters of that width and eighths of that height.
    long HorizDUToPixel(long units) const;
    long VertDUToPixel(long units) const;
    long PixelToHorizDU(long pixels) const;
    long PixelToVertDU(long pixels) const;

    // Whether the font's properties can be read, or changed; the latter gives it a description that
    // no other font shares.
    bool PrepareForRead() const;
    bool PrepareForUpdate();

    // Whether two fonts have the same handle; two with equal properties usually haven't.
    bool operator==(const VFont& other) const;

    static bool IsValidHandle(HFONT handle, bool nullAllowed);

    static const VFont& GetNullFont();
    static const VFont& GetInheritedFont();
    static const VFont& GetSystemFont();
    static const VFont& GetDefaultGUIFont();
    // What forms and dialogs are drawn with.
    static const VFont& GetStandardGUIFont();

private:
    // Replaces what the font was; false for none.
    bool Take(VFontReference* reference, VFStockFont stock = VFStockFont::None);
    template <class Value>
    int Read(Value LOGFONT::*property, int usual) const;
    template <class Value>
    bool Write(Value LOGFONT::*property, int value);

    VFStockFont fStock = VFStockFont::None;
    VFontReference* fReference = nullptr;  // what describes the font; null when there is none
};

#pragma GCC visibility pop
