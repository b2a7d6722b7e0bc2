#pragma once

#include "vcanvas.h"
#include "vfont.h"
#include "vstring.h"
#include "wingdi.h"

// What copies of a font share: its description, and what was made from that on demand. Any thread
// may ask; only a font that holds it alone changes it.
class VFontReference final : public VReferenceObject {
public:
    VFontReference(const LOGFONT& font, int pointSize, const VInfoCanvas* device);
    VFontReference(const LOGFONT& font, HFONT handle, bool owns)
        : fFont(font), fHandle(handle, owns) {}

    // The same font without anything made from it.
    VFontReference* Copy() const { return new VFontReference(fFont, fPointSize, &fDevice); }

    const LOGFONT& GetFont() const { return fFont; }
    HFONT GetHandle();

    // The text that describes the font: the one it was made from, until the font is changed.
    VString GetName();
    void SetName(const char* name) { fName = name; }

    // The width of an average character and the height of a line, in pixels.
    SIZE GetSize();

    int GetPointSize() const;

    template <class Value>
    void Change(Value LOGFONT::*property, Value value) {
        fFont.*property = value;
        Forget();
    }
    void SetFaceName(const VString& face);
    void SetPointSize(int points);

private:
    void Forget() {
        fHandle = {};
        fName.Clear();
        fSize = {};
    }

    LOGFONT fFont;
    int fPointSize = 0;  // 0 when the height was given instead
    // Of its own, since the device's canvas may hold the font.
    VInfoCanvas fDevice;

    VGDIHandle fHandle;
    VString fName;
    SIZE fSize{};
};

// The height, as a description has it, of a font of so many points on a device.
int VGetFontHeight(int points, const VInfoCanvas* device);

// Copies as much of a face's name as there is room for.
void VCopyFaceName(const char* face, unsigned long size, LOGFONT& font);

inline constexpr const char* kInheritedFontName = "<Inherited>";

// From VFStockFont::OEMFixed on.
inline constexpr int kFirstStockFont = 10;
inline constexpr const char* kStockFontNames[] = {"OEMFixed",    "AnsiFixed",     "Ansi",
                                                  "System",      "DeviceDefault", "DefaultPalette",
                                                  "SystemFixed", "DefaultGUI"};

struct VFontWeightName {
    const char* name;
    int weight;
};
inline constexpr VFontWeightName kFontWeights[] = {
    {"Thin", FW_THIN},     {"ExtraLight", FW_EXTRALIGHT}, {"Light", FW_LIGHT},
    {"Normal", FW_NORMAL}, {"Medium", FW_MEDIUM},         {"SemiBold", FW_SEMIBOLD},
    {"Bold", FW_BOLD},     {"ExtraBold", FW_EXTRABOLD},   {"Heavy", FW_HEAVY},
};
