// Icons and cursors: small pictures with transparent parts. They are passed by value.
#pragma once

#include "vforward.h"
#include "vgdi.h"
#include "vresourceid.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

// The system's own icons.
enum class VStockIcon : int { Application, Asterisk, Exclamation, Hand, Question };

// Copies share the system's icon. Each Create replaces what the icon was and answers whether there
// is one now.
class VIcon : public VObject {
    VCLASS(VIcon, VObject)
public:
    VIcon() = default;
    VIcon(HICON handle, bool owns) { Create(handle, owns); }
    explicit VIcon(const VResourceID& id, HINSTANCE module = nullptr) { Create(id, module); }
    VIcon(const char* file, const VResourceID& index) { Create(file, index); }
    VIcon(const char* file, int index) { Create(file, index); }
    VIcon(const char* file, bool monochrome, const VSize& size) { Create(file, monochrome, size); }
    explicit VIcon(VStockIcon stock) { Create(stock); }
    VIcon(const VBitmap& bitmap, VPoint hotSpot, bool color) { Create(bitmap, hotSpot, color); }

    bool Create(const VIcon& other);

    // An owned handle is destroyed with the last copy of the icon.
    bool Create(HICON handle, bool owns);

    // From the program's resources when there is no module. The system keeps it for good.
    bool Create(const VResourceID& id, HINSTANCE module);

    // From a program, a library or an ICO file, by a number that starts at 0. It is never
    // destroyed. In ICO files, each image counts, and those stored as PNG are left out.
    bool Create(const char* file, const VResourceID& index);
    bool Create(const char* file, int index) { return Create(file, VResourceID(index)); }

    // From an ICO file. Without a width or height the icon has the size of the system's icons.
    bool Create(const char* file, bool monochrome, const VSize& size);

    bool Create(VStockIcon stock);

    // A bitmap, stretched to the size of the system's icons. Without colour it is black, and
    // transparent where the bitmap is white. A hot spot outside becomes 0.
    bool Create(const VBitmap& bitmap, VPoint hotSpot, bool color);

    void Clear() { fHandle = {}; }

    HICON GetHandle() const { return static_cast<HICON>(fHandle.Get()); }
    bool GetValid() const { return GetHandle(); }

    // Write an ICO file with so many bits for each pixel; 0 stands for the icon's own. Icons
    // without a handle are left out; false when none is left.
    bool Save(const VFilePath& path, unsigned int bitCount) const;
    static bool Save(const VArray<VIcon>& icons, const VFilePath& path, unsigned int bitCount);

    // In a program, a library or an ICO file.
    static unsigned int GetIconCount(const char* file);

    static bool IsValidHandle(HICON handle, bool nullAllowed);
    static const VIcon& GetNullIcon();

private:
    VGDIHandle fHandle;
};

// The system's own cursors.
enum class VStockCursor : int {
    Arrow,
    Cross,
    IBeam,
    SizeAll,
    SizeNESW,
    SizeNS,
    SizeNWSE,
    SizeWE,
    Wait,
    No,
    AppStarting,
    Help,
};

// What a cursor shows of a bitmap.
enum class VCursorColor : int {
    White,  // its white pixels
    Black,  // all others, in black
    Full,   // the bitmap as it is, with nothing transparent
};

// The shape of the mouse's pointer. Copies share the system's cursor. Each Create replaces what the
// cursor was and answers whether there is one now.
class VCursor : public VObject {
    VCLASS(VCursor, VObject)
public:
    VCursor() = default;
    explicit VCursor(const VResourceID& id, HINSTANCE module = nullptr) { Create(id, module); }
    VCursor(HICON handle, bool owns) { Create(handle, owns); }
    explicit VCursor(VStockCursor stock) { Create(stock); }
    VCursor(const char* file, bool monochrome) { Create(file, monochrome); }
    VCursor(const VBitmap& bitmap, VPoint hotSpot, VCursorColor color) {
        Create(bitmap, hotSpot, color);
    }

    bool Create(const VCursor& other);

    // From the program's resources when there is no module. The system keeps it for good.
    bool Create(const VResourceID& id, HINSTANCE module);

    // An owned handle is destroyed with the last copy of the cursor.
    bool Create(HICON handle, bool owns);

    bool Create(VStockCursor stock);

    // From a CUR file. It is never destroyed.
    bool Create(const char* file, bool monochrome);

    // A bitmap, stretched to the size of the system's cursors. A hot spot outside becomes 0.
    bool Create(const VBitmap& bitmap, VPoint hotSpot, VCursorColor color);

    void Clear() { fHandle = {}; }

    HCURSOR GetHandle() const { return static_cast<HCURSOR>(fHandle.Get()); }
    bool GetValid() const { return GetHandle(); }

    // The pointer's place on the screen.
    static VPoint GetPosition();
    static bool SetPosition(const VPoint& position);

    // Keeps the pointer inside a rectangle; one without a width or height lets it go.
    static VRect GetClipArea();
    static bool SetClipArea(const VRect& area);

    // The pointer shows while it was hidden no more often than it was shown; the result is the
    // difference.
    static int Hide();
    static int Show();

private:
    VGDIHandle fHandle;
};

#pragma GCC visibility pop
