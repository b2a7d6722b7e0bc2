// What the handlers of a window's events are told. The records live as long as the event does, and
// so do the canvases and texts that they point to.
//
//     bool OrderForm::Pressed(VWindow* source, VMouseEventData* mouse) {
//         SelectRow(mouse->y / kRowHeight);
//         return true;
//     }
//
// Events that aren't named here have a plain VEventData.
#pragma once

#include "varray.h"
#include "vevent.h"
#include "vmessage.h"
#include "vstring.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

// --- Every message ---

// BeforeProcessingEvent: first on the application, then on the window. The result is the answer to
// a message that is kept from the window.
struct VBeforeProcessingEventData : VEventData {
    VMessage message;           // handlers may change it
    bool dialogAnswer = false;  // for dialogs: whether a message that is kept counts as processed
    bool process = true;        // false keeps the message from the window
};

// AfterProcessingEvent: first on the window, then on the application. The result is the answer to
// the message, which handlers may change.
struct VAfterProcessingEventData : VEventData {
    VMessage message;
    bool dialogAnswer = false;  // for dialogs: whether the message was processed
};

// CommandEvent, SystemCommandEvent, NotifyEvent, ControlColorEvent, InitMenuEvent,
// InitPopupMenuEvent, MenuSelectEvent, PrivateMessageEvent
struct VMessageEventData : VEventData {
    VMessageEventData() = default;
    explicit VMessageEventData(const VMessage& message) : message(message) {}

    VMessage message;
};

// --- Mouse and keys ---

// MouseMoveEvent and the events of the three buttons
struct VMouseEventData : VEventData {
    int x = 0;  // in the window's client area; negative and beyond it while the mouse is captured
    int y = 0;
    int keyState = 0;  // MK_ flags; negative while Alt is down
    HWND window = nullptr;
};

// For VKeyPressEventData and VCharacterPressEventData
enum VShiftFlags : unsigned int {
    kShiftDown = 0x01,
    kControlDown = 0x02,
    kAltDown = 0x04,
    kLeftButtonDown = 0x08,
    kMiddleButtonDown = 0x10,
    kRightButtonDown = 0x20,
};

// KeyDownEvent, KeyUpEvent, SystemKeyDownEvent
struct VKeyPressEventData : VEventData {
    unsigned int shiftFlags = 0;  // VShiftFlags
    unsigned int key = 0;         // a VK_ code
    bool previousDown = false;    // the key was down before: it repeats
    bool down = false;
    unsigned int scanCode = 0;
    unsigned int repeatCount = 0;
};

// CharacterPressEvent. Letters beyond ASCII have several bytes, and an event for each: a VString to
// which all of them are appended has the letter.
struct VCharacterPressEventData : VEventData {
    unsigned int shiftFlags = 0;
    unsigned char character = 0;  // or one of its bytes
    bool previousDown = false;
    bool down = false;
    unsigned int scanCode = 0;
    unsigned int repeatCount = 0;
};

// SysDeadCharEvent
struct VSysDeadCharEventData : VEventData {
    unsigned short character = 0;
    long keyData = 0;  // the message's lParam
};

// HitTestEvent: the result is what lies at a place of the screen, an HT_ code.
struct VHitTestEventData : VEventData {
    int x = 0;  // the message's unsigned words: places left of the screen are large numbers
    int y = 0;
    int defaultCode = 0;  // what the system makes of it; the result before handlers change it
};

// GetCursorEvent: a handler that sets the cursor returns true.
struct VGetCursorEventData : VEventData {
    int hitTestCode = 0;
    VEventID mouseEvent = NullEvent;  // what the mouse did
};

// --- Painting ---

// PaintEvent, EraseBackgroundEvent, NonClientPaintEvent
struct VPaintEventData : VEventData {
    VCanvas* canvas = nullptr;
};

// PrintEvent, PrintClientEvent: draw the window on another canvas.
struct VPrintEventData : VEventData {
    VCanvas* canvas = nullptr;
    unsigned long options = 0;  // PRF_ flags
};

// PaletteChangedEvent on the window itself; its controls get no record.
struct VPaletteChangedEventData : VEventData {
    VWindow* window = nullptr;  // the one that has changed the palette, if it has an object
    HWND handle = nullptr;
};

// --- Place, size and state ---

// SizeChangingEvent: the window's next rectangle, which counts as handlers leave it when they
// return true. PositionChangedEvent: the rectangle that it has now; a handler that returns true
// keeps ResizeEvent and MoveEvent from happening. ResizeEvent, MinimizeEvent, MaximizeEvent: the
// size of the client area. RestoreEvent never happens: ResizeEvent tells of that, too.
struct VResizeEventData : VEventData {
    VRect newRectangle;
    VRect oldRectangle;  // of the window for SizeChangingEvent, otherwise of the client area
    bool minimized = false;
    bool maximized = false;
};

// PositionChangingEvent: where the window is about to move, which handlers may change and return
// true. MoveEvent: where its client area begins now.
struct VMoveEventData : VEventData {
    VPoint point;
};

// GotFocusEvent, LostFocusEvent
struct VFocusEventData : VEventData {
    VWindow* otherWindow =
        nullptr;  // that loses or gets the focus in exchange, if it has an object
    HWND otherHandle = nullptr;
};

// ActivateEvent, DeactivateEvent
struct VActivateEventData : VEventData {
    VWindow* otherWindow = nullptr;
    HWND otherHandle = nullptr;
    bool clicked = false;
};

// CreateEvent. For a dialog the result is 1 to begin with; 0 keeps the focus where it is.
struct VCreateEventData : VEventData {
    long creationValue = 0;  // always 0
    bool dialog = false;
    HWND focusWindow =
        nullptr;  // standard dialogs: the control to begin with, which may be changed
};

// EnterIdleEvent: a dialog or menu that belongs to the window waits for the person.
struct VEnterIdleEventData : VEventData {
    bool dialog = false;
    VWindow* window = nullptr;
    HWND handle = nullptr;
};

// QueryEndSessionEvent: the person wants to log out. A handler that sets the result to 0 and
// returns true refuses the end. That of a form may ask whatever closing asks:
//
//     data->result = !CallEventHandler(QueryCloseEvent, this);
struct VQueryEndSessionEventData : VEventData {
    VQueryEndSessionEventData() { result = 1; }

    unsigned long reason = 0;  // the message's wParam
    bool loggingOff = false;
};

// EndSessionEvent: what has become of that. When the session ends, this is the last chance to store
// data, as the program ends right afterwards. Nobody can be asked any more, and nobody may have
// been: at a shutdown or a signal this comes alone.
struct VEndSessionEventData : VEventData {
    bool ending = false;  // false when this program or another one has refused
    bool loggingOff = false;
};

// --- Requests ---

// ScrollEvent. Unless a handler returns true, the scroll bar then moves to the position.
struct VScrollBarEventData : VEventData {
    VScrollDir direction{};
    int code = 0;              // an SB_ code
    int scrollPosition = 0;    // where the bar stands or was dragged to
    HWND scrollBar = nullptr;  // null for the window's own bars
    bool setPosition = true;   // false leaves the bar alone
};

// ContextMenuEvent
struct VContextMenuEventData : VEventData {
    VWindow* window = nullptr;  // the one that was asked first
    HWND clickedWindow = nullptr;
    int x = 0;  // on the screen; 0xFFFF in both when the keyboard was used
    int y = 0;
};

// HelpEvent, ContextHelpEvent
struct VHelpEventData : VEventData {
    unsigned long helpID = 0;
    int controlID = 0;
    HWND window = nullptr;  // or item that the person asks about
    bool flag = false;
};

// NeedToolTipTextEvent: a handler sets the text and returns true.
struct VToolTipTextEventData : VEventData {
    VWindow* window = nullptr;  // the tool tip, if it has an object
    unsigned long toolID = 0;   // the number of the tool, or its window
    VString text;
};

// DropFileEvent
struct VDropFileEventData : VEventData {
    VPoint point;  // in the window's client area
    VArray<VString> files;
    int count = 0;
    const char* const* names = nullptr;  // the same as plain texts
};

// UserEvent: what VWindow::PostUserEvent was given.
struct VUserEventData : VEventData {
    unsigned long value = 0;
};

// --- Items that their owner draws ---

// DeleteItemEvent, and the beginning of the others. The result is 1 to begin with.
struct VDeleteItemEventData : VEventData {
    VDeleteItemEventData() { result = 1; }

    unsigned int controlType = 0;  // an ODT_ code
    HWND control = nullptr;        // null for menus
    unsigned int controlID = 0;
    unsigned long itemID = 0;
    unsigned long itemData = 0;
};

// MeasureItemEvent: handlers set the size, which counts even if they return false.
struct VMeasureItemEventData : VDeleteItemEventData {
    unsigned int itemWidth = 0;
    unsigned int itemHeight = 0;
};

// DrawItemEvent
struct VDrawItemEventData : VDeleteItemEventData {
    unsigned int action = 0;  // ODA_ flags
    unsigned int state = 0;   // ODS_ flags
    VRect rectangle;
    VCanvas* canvas = nullptr;
};

// CompareItemEvent: the result is -1 when the first item comes first, 1 when the second does.
struct VCompareItemEventData : VEventData {
    unsigned int controlType = 0;
    HWND control = nullptr;
    unsigned int controlID = 0;
    unsigned long firstItemID = 0;
    unsigned long firstItemData = 0;
    unsigned long secondItemID = 0;
    unsigned long secondItemData = 0;
};

// --- Docking ---

// DockingChangeEvent
struct VDockingChangeEventData : VEventData {
    VDockPosition previousPosition{};
    VDockPosition newPosition{};
};

// CalculateSizeEvent: a handler puts the size that the window wants into the rectangle and returns
// true.
struct VCalculateSizeEventData : VEventData {
    VRect rectangle;
    bool apply = false;  // whether the window takes that size at once
};

// --- News from the system ---

// DisplayChangeEvent
struct VDisplayChangeEventData : VEventData {
    unsigned short bitsPerPixel = 0;
    unsigned short width = 0;
    unsigned short height = 0;
};

// PowerBroadcastEvent, which only programs can send on these desktops
struct VPowerEventData : VEventData {
    unsigned long event = 0;
    long data = 0;
};

// SettingChangeEvent
struct VSettingChangeEventData : VEventData {
    unsigned long flag = 0;
    VString section;
};

// InputLangChangeEvent
struct VInputLangChangeEventData : VEventData {
    unsigned long characterSet = 0;
    unsigned long layout = 0;  // the keyboard layout's handle
};

// InputLangChangeRequestEvent: a handler that sets the result to 0 refuses the new language.
struct VInputLangChangeRequestEventData : VEventData {
    VInputLangChangeRequestEventData() { result = 1; }

    bool systemCharacterSet = false;
    unsigned long layout = 0;
};

// What happens to a device, a DBT_ code. That of one volume lock, 0x8045, is 0x45 here.
using VDeviceChangeKind = unsigned int;

enum class VDeviceType : int { None = -1, OEM, DeviceNode, Volume, Port, Network };

// DeviceChangeEvent. By the kind and the type of the device the record is one of those below.
struct VDeviceChangeEventData : VEventData {
    VDeviceChangeKind kind = 0;
    VDeviceType deviceType = VDeviceType::None;
};

struct VOEMDeviceChangeEventData : VDeviceChangeEventData {
    unsigned int identifier = 0;
    unsigned int supportedFunctions = 0;
};

struct VDevNodeDeviceChangeEventData : VDeviceChangeEventData {
    unsigned int deviceNode = 0;
};

struct VVolumeDeviceChangeEventData : VDeviceChangeEventData {
    unsigned int unitMask = 0;  // a bit for each drive, from A up
    unsigned short flags = 0;
};

struct VPortDeviceChangeEventData : VDeviceChangeEventData {
    VString portName;
};

struct VNetDeviceChangeEventData : VDeviceChangeEventData {
    unsigned int resource = 0;
    unsigned int flags = 0;
};

// 0x8041 to 0x8046
struct VVolumeLockDeviceChangeEventData : VDeviceChangeEventData {
    unsigned int owner = 0;
    unsigned char permissions = 0;
    unsigned char lockType = 0;
    unsigned char drive = 0;
    unsigned char flags = 0;
};

// DBT_USERDEFINED
struct VUserDefinedDeviceChangeEventData : VDeviceChangeEventData {
    VString name;
};

// DBT_CONFIGMGAPI32, DBT_NO_DISK_SPACE, DBT_VPOWERDAPI
struct VDataDeviceChangeEventData : VDeviceChangeEventData {
    long data = 0;
};

#pragma GCC visibility pop
