// The one seam between the layer and the person in front of it. Windows, menus and dialogs live in
// user/; this shows their pixels on a desktop and brings back what the person does. There are two
// implementations: an offscreen desktop in memory, and X11 (see choose.cpp).
//
// All coordinates are the desktop's pixels, all text is UTF-8, and every function may be called on
// any thread. The tests drive these classes directly, so they are exported.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "windef.h"

#pragma GCC visibility push(default)
namespace platform {

// Rows of pixels, 0xRRGGBB from the top left; shapes and icons have their opacity in the top byte.
struct PixelRows {
    const uint32_t* pixels = nullptr;
    int width = 0;
    int height = 0;
    int stride = 0;  // in pixels
    int scale = 1;   // how many there are, in each direction, for one that sizes and places count
};

struct Picture {
    Picture() = default;
    Picture(int width, int height, uint32_t color = 0)
        : width(width), height(height), pixels(size_t(width) * height, color) {}

    uint32_t& At(int x, int y) { return pixels[size_t(y) * width + x]; }
    PixelRows Rows() const { return {pixels.data(), width, height, width}; }

    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
};

// Writes the colours as a PNG file; false when that fails.
bool SavePicture(const PixelRows& rows, const std::string& path);

enum class PointerButton : uint8_t { Left, Middle, Right };

// Stands for no key, but for text.
constexpr uint8_t kTextKey = 0xE7;

struct KeyInput {
    uint8_t virtualKey = 0;
    uint8_t scanCode = 0;
    bool extended = false;  // the right one of a pair, or a key beside the number pad
    bool pressed = false;   // a held key is pressed again and again
    bool used = false;      // while it was held, the desktop took other keys for itself
    std::u16string text;    // what the key types with Shift, AltGr and the dead keys before it
    uint32_t raw = 0;       // the key as an input method knows it; 0 when none is to have it
};

enum class HostWindowState : uint8_t { Hidden, Normal, Minimised, Maximised };

// A window's place and state, which only make sense together.
struct HostPlacement {
    HostWindowState state = HostWindowState::Hidden;
    RECT bounds = {};  // of its pixels
};

// What becomes of data that a person drags from one program to another.
enum class DragAction : uint8_t { None, Copy, Move, Link };

// Told what the person does. The calls come in their order, on a thread of the screen's or on the
// one whose call caused them, and must return soon: they append to queues. Windows are named by the
// handle given at their creation, which may be stale by then. `time` is in milliseconds, as
// GetTickCount counts.
class ScreenListener {
public:
    virtual ~ScreenListener() = default;

    virtual void KeyChanged(const KeyInput& key, uint32_t time) = 0;

    // The window is the one that the desktop shows at the position; while a button is held, or the
    // pointer captured, the one in which that began. Null for none of the program's.
    virtual void PointerMoved(HWND window, POINT position, uint32_t time) = 0;
    virtual void ButtonChanged(HWND window, PointerButton button, bool pressed, POINT position,
                               uint32_t time) = 0;
    // Steps of a wheel, away from the person and to the right above 0.
    virtual void WheelTurned(HWND window, int steps, bool sideways, POINT position,
                             uint32_t time) = 0;

    // Null when none of the program's windows has the focus any more.
    virtual void FocusChanged(HWND window) = 0;
    // The desktop has given the window another placement than was asked for; GetPlacement knows it.
    virtual void Arranged(HWND window) = 0;
    virtual void CloseRequested(HWND window) = 0;

    // Data of another program is dragged over a window, or dropped there, with the proposal what to
    // do with it. `answer` takes what would be done, or was, at any later time and on any thread;
    // until then the screen has the data.
    virtual void Dragged(HWND window, POINT position, DragAction proposed, bool isDropped,
                         std::function<void(DragAction)> answer) = 0;
    virtual void DragLeft(HWND window) = 0;

    virtual void ScreenResized(SIZE size) = 0;
    virtual void ClipboardTaken() = 0;  // by another program, from whomever
    virtual void ScreenLost() = 0;      // nothing is shown any more
};

struct HostWindowOptions {
    HWND window = nullptr;              // names the window in the calls above
    RECT bounds = {};                   // of the pixels, without what the desktop adds
    class HostWindow* owner = nullptr;  // stays above it, and is minimised with it
    bool popup = false;   // menus, lists, tool tips: no frame, and no focus of its own
    bool passed = false;  // the pointer reaches what lies beneath
    bool framed = false;  // whether the desktop adds its own frame and caption
    bool dialog = false;  // a hint that the owner waits for it
    bool tool = false;    // a floating toolbar: appears without taking the focus
    bool shaped = false;  // is there only where its pixels are opaque
};

// A top-level window on the person's desktop. It starts hidden and is gone when it is destroyed.
// Sizes and places are those of its pixels.
class HostWindow {
public:
    virtual ~HostWindow() = default;

    virtual void SetTitle(const std::string& title) = 0;
    virtual void SetIcon(const PixelRows& icon) = 0;

    // Asks the desktop for a placement, and tells it where the window goes when it is restored.
    virtual void SetPlacement(const HostPlacement& wanted, const RECT& restored) = 0;
    // What was asked for last, until the desktop has made something else of it.
    virtual HostPlacement GetPlacement() const = 0;

    // Between which sizes the person may choose. A greatest width or height of 0 has no end.
    virtual void SetLimits(SIZE least, SIZE greatest) = 0;

    // Changes whom it stays above; null: nobody.
    virtual void SetOwner(HostWindow* owner) = 0;
    // Keeps it above the windows of all programs.
    virtual void SetAboveAll(bool isAbove) = 0;
    // Places the window right below another of the program's; null: above all.
    virtual void PlaceBelow(HostWindow* other) = 0;
    virtual void TakeFocus() = 0;

    // Has the desktop move the window with the pointer, as it moves those of all programs, until
    // the left button is released, which the listener hears as always. False when the desktop
    // doesn't do that.
    virtual bool BeginMove(POINT pointer) = 0;

    // Shows the pixels of a part of the window. `rows` holds the whole window.
    virtual void Present(const PixelRows& rows, RECT changed) = 0;
    // What was presented last.
    virtual Picture GetPicture() const = 0;
};

// An arrow, a hand, an hourglass. No pixels: nothing is shown.
struct PointerShape {
    Picture picture;
    POINT hotSpot = {};
};

// Data that the program offers to others, supplied when somebody asks.
class ClipboardSource {
public:
    virtual ~ClipboardSource() = default;

    // MIME types, as "text/plain;charset=utf-8" or "image/png".
    virtual std::vector<std::string> GetTypes() = 0;

    // Calls `answer`, on any thread and at any later time; with nothing when there is no such data.
    virtual void Supply(const std::string& type,
                        std::function<void(std::optional<std::string>)> answer) = 0;
};

struct Monitor {
    RECT bounds = {};
    RECT workArea = {};  // what bars and docks of the desktop leave for windows
};

class Screen {
public:
    virtual ~Screen() = default;

    // The screen of this process, opened at the first call and never closed. A program whose
    // display can't be opened ends, with a word.
    static Screen& Get();
    // For those who can do without: null then.
    static Screen* Find();

    // The X display that the environment names, null when there is none; a desktop in memory, where
    // windows change as they are told and the pointer moves when it is moved.
    static std::unique_ptr<Screen> OpenDisplay();
    static std::unique_ptr<Screen> MakeOffscreen(SIZE size);

    // The same screen for programs that know only 96 pixels per inch: everything is shown larger by
    // a factor above 1.
    static std::unique_ptr<Screen> Enlarge(std::unique_ptr<Screen> screen, double factor);

    // By how much the person wants programs to be larger than at 96 pixels per inch.
    virtual double GetWantedFactor() const { return 1; }

    // The listener stays for ever; null for none.
    virtual void SetListener(ScreenListener* listener) = 0;

    // The scale of the pixels that show best.
    virtual int GetFineness() const { return 1; }

    virtual SIZE GetSize() const = 0;
    // What bars and docks of the desktop leave for windows.
    virtual RECT GetWorkArea() const = 0;
    // The primary one first.
    virtual std::vector<Monitor> GetMonitors() const {
        const SIZE size = GetSize();
        return {{{0, 0, size.cx, size.cy}, GetWorkArea()}};
    }
    virtual std::unique_ptr<HostWindow> MakeWindow(const HostWindowOptions& options) = 0;

    virtual POINT GetPointer() const = 0;
    virtual void MovePointer(POINT position) = 0;
    virtual void SetPointerShape(const PointerShape& shape) = 0;
    // Keeps the pointer inside a rectangle; null lets it go.
    virtual void ConfinePointer(const RECT* bounds) = 0;
    // Sends all pointer input to the program, wherever the pointer is; false when another program
    // holds it.
    virtual bool CapturePointer(HostWindow& window) = 0;
    virtual void ReleasePointer() = 0;

    // What the person's input method makes of a key: nothing while it composes, in a window of its
    // own below the place, then text; or the key itself.
    virtual std::vector<KeyInput> Compose(const KeyInput& key, POINT) { return {key}; }
    // Has it end, since the person goes on elsewhere, and returns what it has composed so far.
    virtual std::u16string EndComposing() { return {}; }

    // Offers data in place of what anybody offered before; null takes the program's offer back.
    virtual void OfferClipboard(std::shared_ptr<ClipboardSource> source) = 0;
    virtual std::vector<std::string> GetClipboardTypes() = 0;
    // Nothing when there is no such data or its owner doesn't answer in time.
    virtual std::optional<std::string> ReadClipboard(const std::string& type,
                                                     uint32_t milliseconds) = 0;
    // Hands what the program offers to whoever keeps it on this desktop, if anybody does, since the
    // program ends.
    virtual void LeaveClipboard() {}

    // What another program drags over one of the windows.
    virtual std::vector<std::string> GetDraggedTypes() = 0;
    virtual std::optional<std::string> ReadDragged(const std::string& type,
                                                   uint32_t milliseconds) = 0;

    // Drags data of this program to a position. The result is what the program there would do, as
    // far as it has answered, which the listener hears of as of a move; nothing over the program's
    // own windows.
    virtual std::optional<DragAction> DragTo(POINT position, DragAction proposed,
                                             const std::shared_ptr<ClipboardSource>& source) = 0;
    // Drops it there, and waits for what has become of it; or takes it away.
    virtual DragAction EndDrag(bool drops) = 0;

    // The short sound that tells a person of a slip.
    virtual void Ring() {}

    // Whether there is a person who sees it.
    virtual bool IsSeen() const { return true; }

    // The whole desktop as the person sees it, without the pointer.
    virtual Picture GetPicture() = 0;
};

}  // namespace platform
#pragma GCC visibility pop
