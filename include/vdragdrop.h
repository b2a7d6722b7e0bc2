// Dragging things from one window to another.
//
// Windows with a source tag can be dragged, and give their text to those whose target tag names it:
//
//     customers.SetDragSourceTag("customer");
//     address.SetDragTargetTag("customer;supplier");
//
// List views and trees give the text of the item that is dragged. So do list boxes, but only after
// MakeDraggable.
//
// What else shall be dragged, where it may be dropped and what happens then is decided by handlers
// of the events whose names begin with Drag.
#pragma once

#include "varray.h"
#include "vevent.h"
#include "vimagelist.h"
#include "vstring.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

struct IDataObject;
struct IUnknown;

// What dropping does.
enum VDragEffects : unsigned int {
    kDragNone = 0,
    kDragCopy = 1,
    kDragMove = 2,
    kDragLink = 4,
};

// Results of drag events.
constexpr long kDragStart = 1;                       // DragStartEvent: this window is the source,
constexpr long kDragAskParent = 4;                   // or its parent may be
constexpr long kDragDropped = 0x00040100;            // DragContinueEvent: drop it,
constexpr long kDragCancelled = 0x00040101;          // or stop; 0 goes on
constexpr long kDragUseDefaultCursors = 0x00040102;  // DragFeedbackEvent: show the usual cursor

// The state of one drag. Places are on the screen; key states are those of
// VApplication::GetKeyboardState.
struct VDragInfo {
    VDragInfo() = default;
    VDragInfo(const VDragInfo&) = delete;
    VDragInfo& operator=(const VDragInfo&) = delete;
    ~VDragInfo();

    // Begins a drag from a window, where the pointer is now.
    void Initialize(VWindow* window);
    // Notes the pointer's place and the keys that are held.
    void Update();
    // Called before the pointer is followed.
    bool PrepareImageList() { return true; }

    unsigned int effect = kDragNone;
    bool cancelled = false;
    unsigned int startKeyState = 0;
    unsigned int keyState = 0;
    VPoint startPoint;
    VPoint point;

    VWindow* target = nullptr;  // the object, if there is one, and the window under the pointer
    HWND targetHandle = nullptr;
    VWindow* source = nullptr;
    HWND sourceHandle = nullptr;
    long item = 0;      // what the source drags: an index or a handle
    long userData = 0;  // for the source

    VImageList* dragImage = nullptr;  // its first image follows the pointer
    bool ownsDragImage = false;       // it is deleted when the drag ends
    VPoint hotSpot;                   // the pointer's place in it

    // For objects of other programs
    bool isObject = false;
    IUnknown* sourceObject = nullptr;
    IDataObject* dataObject = nullptr;
    bool showOutline = false;
    VPoint grabOffset;
    VSize objectSize;
};

// What handlers of drag events are told.
struct VDragEventData : VEventData {
    VDragEventData() = default;
    VDragEventData(const VDragEventData&) = delete;
    VDragEventData& operator=(const VDragEventData&) = delete;
    ~VDragEventData();

    VDragInfo* info = nullptr;
    bool ownsInfo = false;

    VString tag;            // of the source
    VArray<VString> texts;  // what is dragged; the first one is the source's text
    VArray<unsigned long> values;
    VImageList image;  // shows it, unless the source leaves it empty

    VPoint startPoint;  // on the screen
    VPoint point;
    VWindow* dragSource = nullptr;
    unsigned int sourceEffects = kDragCopy | kDragMove | kDragLink;  // what each side allows,
    unsigned int targetEffects = kDragCopy | kDragMove | kDragLink;
    unsigned int effect = kDragMove;  // and what the person has chosen
    unsigned int buttons = 1;         // that began the drag
    bool cancelled = false;           // by Escape, or because the mouse went to another window
};

#pragma GCC visibility pop
