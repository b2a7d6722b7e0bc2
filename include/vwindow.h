// VWindow, the base of everything that has a window: forms, dialogs, controls.
//
//     VWindow window;
//     window.SetEventHandler(PaintEvent, this, &Clock::Paint);
//     window.Create(nullptr, "Clock");
//
// An object may exist without a window, before it is created and after it was closed. What happens
// to the window reaches the application as events, whose records are in vwindowevent.h. A window
// belongs to the thread that creates it.
#pragma once

#include <memory>

#include "vevent.h"
#include "vforward.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

enum class VScrollDir : int { Horizontal, Vertical, Control, Both };

// How a window takes part in dragging.
enum class VDragMode : int {
    Control,  // both of these leave it to DragStartEvent
    Window,
    LeftButton,  // can be dragged by this button, as an outline, and dropped anywhere
    RightButton,
};

// Where a window is docked in a form. Rows at an edge are counted from 0, which is next to it.
enum VDockPosition : int {
    VDockNone,
    VDockFloating,  // in a small frame of its own
    VDockTop,
    VDockBottom,
    VDockLeft,
    VDockRight,
};

struct VHotKeyInfo {
    unsigned int modifiers = 0;  // 1 Shift, 2 Control, 4 Alt
    unsigned int key = 0;        // a VK_ code
};

// How a window is shown, and where it is when it is neither minimized nor maximized. The other two
// places are always -1, and aren't taken: the desktop decides on them.
struct VWindowPlacement {
    VShowStyle showCommand = 0;
    VPoint minimizedPosition;
    VPoint maximizedPosition;
    VRect normalPosition;
};

// What lies at a place of a window, an HT_ code of the system.
using VHitTestCode = int;

// The object of a window of this process; null when it has none.
VWindow* VGetWindow(HWND handle);

// Unless told otherwise, operations that need a window answer false, 0 or an empty value without
// one, and setters that always succeed answer true. Rectangles of child windows are relative to
// their parent's client area, those of all others to the screen.
class VWindow : public VEventGenerator {
    VCLASS(VWindow, VEventGenerator)
public:
    VWindow();
    // For a window that exists already, which ends with the object. The second form takes the
    // parent's child with an ID when there is no handle. The object gets no messages before
    // AttachToWindow. The parent isn't remembered.
    VWindow(VWindow* parent, HWND handle);
    VWindow(VWindow* parent, unsigned int id, HWND handle = nullptr);
    VWindow(const VWindow&) = delete;
    VWindow& operator=(const VWindow&) = delete;

    // Destroys the window too, if the object owns it. Its controls keep their windows.
    ~VWindow() override;

    // --- Creating ---

    // Creates the window; false, with the reason as the thread's error code, when that fails or
    // there is one already. A parent owns windows that aren't its children. What is left out comes
    // from the object: the styles that were set before, or those of its class. Without a rectangle
    // the system decides.
    bool Create(VWindow* parent, const char* text = nullptr, void* data = nullptr);
    bool Create(VWindow* parent, const VRect& rectangle, const char* text = nullptr,
                void* data = nullptr);
    bool Create(VWindow* parent, const VRect& rectangle, const char* text, VStyle style,
                VStyle extendedStyle, void* data = nullptr);
    // From a resource, which dialogs have; a control takes its place in a dialog that exists. Names
    // need their type: Create(parent, VResourceID("ORDER")).
    bool Create(VWindow* parent, const VResourceID& resource, HINSTANCE module = nullptr);

    // --- The window's handle ---

    HWND GetHandle() const { return fHandle; }
    // Changes the handle alone, without telling either window.
    bool SetHandle(HWND handle) {
        fHandle = handle;
        return true;
    }
    bool GetValid() const;
    bool operator==(const VWindow& other) const { return fHandle == other.fHandle; }

    // As VGetWindow.
    static VWindow* FindWindow(HWND handle);

    // Makes UserEvent happen to a window when its thread fetches messages. Any thread may call it.
    static bool PostUserEvent(VWindow* target, unsigned long value);

    // --- What it shows, and how it behaves ---

    // The order of virtual operations is fixed, so that some are among these which only derived
    // classes need.

    virtual bool GetAcceptDropFile() const;
    virtual bool SetAcceptDropFile(bool accept);

    // With `resolve` the colours that the window really has, otherwise those that were set.
    virtual VColor GetBackColor(bool resolve = false) const;
    virtual bool SetBackColor(const VColor& color);

    // What the window is created with unless something else is asked for.
    virtual VStyle GetDefaultStyle() const;
    virtual VStyle GetDefaultExtendedStyle() const;

    virtual VSize GetDockedMinimumSize() const;
    virtual VForm* GetDockedParent() const;
    virtual bool SetDockedParent(VForm* form);
    virtual VDockPosition GetDockedPosition() const;
    // Docks the window in a row, before or behind a neighbour. With `shift` it becomes a new row.
    // The form moves it there when it is laid out next: see vdocking.h.
    virtual void SetDockedPosition(VDockPosition position, int index = 0, bool shift = false,
                                   VWindow* neighbour = nullptr, bool before = true,
                                   bool notify = true);

    // Which keys the window wants to have in a dialog: DLGC_ flags.
    virtual unsigned long GetDialogCode(unsigned int key, long message);

    virtual bool SetDragMode(VDragMode mode);

    virtual bool SetEnabled(bool enabled);
    virtual bool GetEnabled() const;

    virtual bool SetFont(const VFont& font, bool redraw = true);
    // With `resolve` the font that the window really has, which may be its parent's.
    virtual VFont GetFont(bool resolve = false);

    virtual VColor GetForeColor(bool resolve = false) const;
    virtual bool SetForeColor(const VColor& color);

    virtual int GetHeight() const;
    virtual bool SetHeight(int height, bool repaint = true);

    // The window's topic, which HelpEvent brings when help is asked for; it needs a window.
    virtual unsigned long GetHelpID() const;
    virtual bool SetHelpID(unsigned long id);

    virtual VInputContext GetInputContext() const;
    virtual unsigned long GetInputMode() const;
    virtual bool SetInputMode(unsigned long mode);

    virtual int GetLeft() const;
    virtual bool SetLeft(int left, bool repaint = true);

    virtual VString GetName() const;
    virtual bool SetName(const VString& name);

    // While painting is off, changes don't show.
    virtual bool GetPainting() const;
    virtual bool SetPainting(bool paint, bool invalidate = true, bool update = false);

    virtual VWindow* GetParent() const;
    virtual bool SetParent(VWindow* parent);

    // The menu that the right button opens. It isn't deleted with the window. Its shortcuts work
    // while the focus is in the window. Fields in that keep those by which text is edited.
    virtual VPopupMenu* GetPopup() const;
    virtual bool SetPopup(VPopupMenu* menu);

    virtual VRect GetRectangle(bool screen = false) const;
    virtual bool SetRectangle(const VRect& rectangle, bool repaint = true);

    // The name of the system's window class for the object.
    virtual const char* GetRegisteredClass();

    virtual bool SetStyle(VStyle style, bool recreate);
    virtual bool SetStyle(VStyle style);

    // Needs a window: text that is set before is lost.
    virtual VString GetText() const;
    virtual bool SetText(const VString& text);
    virtual unsigned int GetTextLength() const;

    virtual VToolTip* GetToolTip() const;
    virtual bool SetToolTip(VToolTip* toolTip);
    virtual bool SetToolTipText(const VString& text);

    virtual int GetTop() const;
    virtual bool SetTop(int top, bool repaint = true);

    // Belongs to the application.
    virtual void* GetUserData() const;
    virtual bool SetUserData(void* data);

    // Whether the window shows when its parents do.
    virtual bool GetVisible() const;
    virtual bool SetVisible(bool visible);

    virtual int GetWidth() const;
    virtual bool SetWidth(int width, bool repaint = true);

    // By which its parent knows a child window.
    virtual unsigned int GetWindowID() const;
    virtual bool SetWindowID(unsigned int id);

    // Its place among its siblings, of which the uppermost is 0.
    virtual unsigned int GetZOrder() const;
    virtual bool SetZOrder(unsigned int position);

    // --- Moving, painting and scrolling ---

    // May change the styles of the frame that the window is about to float in.
    virtual bool AdjustFloatingFormStyle(VStyle& style, VStyle& extendedStyle);

    // Makes the object receive the window's messages, and destroy the window in the end if it owns
    // it. The window of another class passes them on to that class afterwards.
    virtual bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass);

    virtual bool BringToTop();

    // The size that the window wants to have in a rectangle, and takes at once with `apply`.
    virtual VRect CalculateSize(const VRect& proposed, bool apply);

    virtual bool Destroy();

    // Leaves the window to itself, which is the result.
    virtual HWND DetachFromWindow();

    // Whether a place is so near to the window's border that dragging there scrolls it.
    virtual bool InDragScrollInset(const VPoint& point, bool screen) const;

    // Registers the system's window class when that is needed, and returns its name.
    virtual const char* InitializeClass();

    virtual bool Move(const VRect& rectangle, bool repaint = true);
    virtual bool Move(const VRect& rectangle, void*& moves);
    virtual bool Move(const VPoint& corner, bool repaint = true);
    virtual bool Move(const VPoint& corner, void*& moves);

    // Moves what the client area shows, its child windows as well; null is all of it.
    virtual bool Scroll(const VPoint& distance, const VRect* area = nullptr,
                        const VRect* clip = nullptr);

    // Paints what is invalid at once, or the whole window with `erase`.
    virtual bool Update(bool erase = false);

    // The window's own scroll bars: how far a line and a page move them.
    virtual long GetScrollIncrement(VScrollDir direction) const;
    virtual bool SetScrollIncrement(VScrollDir direction, long increment);
    virtual bool SetScrollPosition(VScrollDir direction, int position, bool redraw = true);
    virtual int GetScrollPosition(VScrollDir direction) const;
    virtual bool SetScrollRange(VScrollDir direction, const VRange& range, bool redraw = true);
    virtual VRange GetScrollRange(VScrollDir direction) const;
    virtual long GetScrollStep(VScrollDir direction) const;
    virtual bool SetScrollStep(VScrollDir direction, long step);
    virtual bool SetScrollPageSize(VScrollDir direction, int size);
    virtual int GetScrollPageSize(VScrollDir direction) const;

    bool EnableScrollBar(VScrollDir direction, bool enable);

    // --- Place and state ---

    VRect GetClientRectangle(bool screen = false) const;
    // From one window's client area to another's; null is the screen.
    static bool MapWindowPoint(const VWindow* from, const VWindow* to, VPoint& point);

    // Moves of several windows at once: give the result to each Move, and then to EndDeferMove.
    static void* BeginDeferMove(int count);
    static bool EndDeferMove(void* moves);

    // All fields are -1 without a window.
    VWindowPlacement GetWindowPlacement() const;
    bool SetWindowPlacement(const VWindowPlacement& placement, bool restoreMaximized = false,
                            bool setMinimizedPosition = false);

    // Whether the window can be seen and used, its parents included.
    bool IsVisible() const;
    bool IsEnabled() const;

    // Stays above its visible siblings from its next move on. A form that is clicked covers it
    // nevertheless where the desktop doesn't let programs order their windows.
    bool GetAlwaysOnTop() const;
    bool SetAlwaysOnTop(bool on);
    // Stays above the windows of all programs.
    bool GetTopmost() const;
    bool SetTopmost(bool on);

    // The object of the window that it belongs to.
    VWindow* GetOwner() const;

    // --- Styles ---

    // Those of the window, or those that the object's windows are created with. What is set without
    // a window counts for each one that the object gets.
    VStyle GetStyle() const;
    VStyle GetExtendedStyle() const;
    // Set or clear some bits. Many only count when a window is created: with `recreate` it gets a
    // new one, which keeps all else.
    bool ChangeStyle(VStyle bits, bool on, bool recreate = false);
    bool ChangeExtendedStyle(VStyle bits, bool on, bool recreate = false);
    bool SetExtendedStyle(VStyle style, bool recreate = false);
    // Forgets what was set for further windows.
    void ResetWindowStyles();

    // --- Painting ---

    // What is invalid is painted when there is nothing else to do.
    bool Invalidate(bool erase = true);
    bool Invalidate(const VRect& area, bool erase = true);
    bool Invalidate(const VRegion& area, bool erase = true);
    bool Validate();
    bool Validate(const VRect& area);
    bool Validate(const VRegion& area);

    // --- Focus, mouse and keys ---

    bool GetFocus() const;
    // Always answers true: GetFocus tells whether the window could have it. With false it is taken
    // from every window.
    bool SetFocus(bool focus = true);
    bool GetCapture() const;
    bool SetCapture(bool capture = true);

    static VWindow* GetFocusWindow();
    static VWindow* GetActiveWindow();

    // Keeps the pointer in an area of the window or of the screen.
    bool ClipMouse(const VRect& area, bool screen = false) const;
    static bool UnClipMouse();

    // Shows a cursor now, and whenever the pointer is over the window if it shall remember it. The
    // result is the one that was shown before.
    VCursor SetCursor(const VCursor& cursor, bool remember = true);

    // Keeps the key that is to bring the window to the front; null for none. Desktops here know
    // only keys of their own settings, so that nothing happens when it is pressed.
    bool SetHotKey(const VHotKeyInfo& hotKey);
    bool SetHotKey(const VHotKey* control);
    VHotKeyInfo GetHotKey() const;

    // --- Menus, tool tips and help ---

    // The menu that is open for the window, whose commands it passes on.
    VPopupMenu* GetCurrentPopupMenu() const;
    bool SetCurrentPopupMenu(VPopupMenu* menu);

    VString GetToolTipText() const;
    // Makes a tool tip for the client area, or for the whole window, whose text
    // NeedToolTipTextEvent gives. True when there is one.
    bool CreateToolTip(bool clientArea = true, long toolID = 0);
    // Whether the tool tip is deleted with the window.
    bool GetToolTipDelete() const;
    bool SetToolTipDelete(bool owned);

    // Does what the person does by pressing F1 in the window.
    bool InvokeHelp() const;

    // --- Dragging, see vdragdrop.h ---

    VDragMode GetDragMode() const { return fDragMode; }
    VString GetDragSourceTag() const;
    bool SetDragSourceTag(const VString& tag);
    // "*" accepts every tag, and several are separated by semicolons.
    VString GetDragTargetTag() const;
    bool SetDragTargetTag(const VString& tag);

    // Lets the person drag from this window, and returns when that has ended. Those who shall be
    // notified get the events that tell how it goes. Buttons are 1 left, 2 right, 16 middle.
    bool StartDrag(VDragEventData& data, unsigned long button, VDragInfo* info = nullptr,
                   bool notifySource = false, bool notifyTarget = true);
    bool StartDrag(unsigned long button, VDragInfo* info = nullptr, bool notifySource = false,
                   bool notifyTarget = true);
    // Drops on a window without the person. The error code tells what failed.
    bool StartFakeDrag(VWindow* target, VDragEventData& data, unsigned long button = 1,
                       VDragInfo* info = nullptr, bool notifySource = false,
                       bool notifyTarget = true);
    bool StartFakeDrag(VWindow* target, unsigned long button = 1, VDragInfo* info = nullptr,
                       bool notifySource = false, bool notifyTarget = true);

    // --- Docking ---

    // Whether the person may move the window around in its form, and where to.
    bool GetDockable() const;
    bool SetDockable(bool dockable);
    bool GetDockableAtPosition(VDockPosition position) const;
    bool SetDockableAtPosition(bool allowed, VDockPosition position);
    // Whether it arranges its contents anew for the edge that it is docked at.
    bool GetDockWrappable() const;
    bool SetDockWrappable(bool wrappable);

    // Its row, and the place in it. The form's next layout moves the window.
    int GetDockedIndex() const;
    bool SetDockedIndex(int index);
    int GetDockedOffset() const;
    bool SetDockedOffset(int offset);

    // The frame that it floats in, made when it is first needed. It ends with the window.
    VDockFloatingForm* GetDockedFrame() const;
    bool SetDockedFrame(VDockFloatingForm* frame);

    // === What follows is for classes of windows and for windows without an object ===

    // --- Messages ---

    // The answer to a sent message; 0 when posting fails.
    long SendMessage(const VMessage& message) const;
    long PostMessage(const VMessage& message) const;
    // Sends a message to the control that lies beneath the object, without any events.
    long FastSendMessage(unsigned int message, unsigned long wParam, long lParam) const;
    bool GetFastSend() const { return fFastSend; }
    void SetFastSend(bool fast) { fFastSend = fast; }

    bool SetEventHandler(VEventID id, VObject* target, VEventHandler handler,
                         void* userData = nullptr, const int* position = nullptr) override;
    void EventNotice(VEventID id, VEventNotice notice) override;

    // Every message of the window comes here and becomes an event. True when the message has been
    // processed; the result is what the system is answered.
    virtual bool ProcessMessage(const VMessage& message, long& result);
    // What happens to messages that nobody takes.
    virtual bool DefaultProcess(const VMessage& message, long& result);
    virtual bool CallNextWindowProcedure(const VMessage& message, long& result);

    // What a control does with its own reports, which its parent gets: they become its events.
    virtual bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result);
    virtual bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result);

    // The procedure that AttachToWindow installs, and which of the window's words it replaces.
    virtual VCallbackProc GetTargetWindowProc() const;
    virtual int GetTargetOffset() const;

    // Gives the object a new window with other styles, which keeps all else, and destroys the old
    // one. When that fails, the old one stays.
    virtual bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr);
    // Lets a class bring what only its old window knows to the new one.
    virtual void CopyWindowData(HWND from, HWND to);

    // What the Create functions end in.
    virtual bool LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module);
    virtual bool MakeWindow(VWindow* parent, unsigned int id, const char* className,
                            const char* text, const VRect& rectangle, VStyle style,
                            VStyle extendedStyle, void* data);
    // Called when the object has a window, however it came by it: gives it what was set before.
    virtual void BeginWindow();

    virtual bool DoStartDrag(VDragEventData& data, unsigned long button, VDragInfo* info,
                             bool notifySource, bool notifyTarget);
    virtual bool DoStartFakeDrag(VWindow* target, VDragEventData& data, unsigned long button,
                                 VDragInfo* info, bool notifySource, bool notifyTarget);
    // Whether moving the mouse with a button held may begin a drag.
    virtual bool WantsDragMessage(unsigned long button) const;
    // Puts what is dragged into the record.
    virtual bool FillDragEventData(VDragEventData& data) const;

    // The icon of all windows of the same class.
    virtual void SetClassIcon(const VResourceID& resource);

    // Finds the colours that the window has and, unless only asked to resolve them, selects them
    // into a context. Outputs may be null. Without `useDefaults` the system's own colours are not
    // given out; the result tells whether there is a background colour.
    virtual bool SelectControlColors(HDC dc, HBRUSH* brush, bool backgroundOnly, bool useDefaults,
                                     VColor* background, VColor* foreground,
                                     bool resolveOnly) const;

    // Fires the event of a mouse message; whether a handler returned true.
    virtual bool OnMouseMessage(const VMessage& message);
    virtual bool RelayToTooltip(const VMessage& message);

    // An ID that no other child of the form has.
    virtual unsigned int AssignWindowID();

    // Sees the messages of the window and of its children before they are dispatched. True ends the
    // search for others who want them; with `swallow` the message isn't dispatched either.
    virtual bool FilterMessage(VMessage& message, bool& swallow);

    // The list of the window's controls, which keep it up to date themselves.
    virtual void AddControl(VControl* control);
    virtual void RemoveControl(VControl* control);

    // Whether the control wants to hear nothing of the items that it deletes.
    virtual bool IgnoreDeleteItem() const;
    // What the application has given an item, by what the system keeps for it.
    virtual unsigned long GetItemUserData(unsigned long itemData) const;

    // --- Windows without an object ---

    static HWND FindWindowByName(const char* className, const char* windowName,
                                 HWND parent = nullptr, HWND childAfter = nullptr);

    static bool IsMinimized(HWND handle);
    static bool IsMaximized(HWND handle);
    static bool ShowWindow(HWND handle, VShowStyle style);
    static bool BringWindowToTop(HWND handle);
    static HWND GetLastActivePopupWindow(HWND handle);

    // Shows a window of this program, and the dialog that it waits for. Those of another instance
    // have no handles here: as an automation server it can show itself (voleautomation.h).
    static bool ActivatePreviousInstance(HWND handle, bool foreground);

    // Setters return the window that had it before.
    static HWND GetFocusWindowHandle();
    static HWND SetFocusWindowHandle(HWND handle);
    static HWND GetActiveWindowHandle();
    static HWND SetActiveWindowHandle(HWND handle);
    static HWND GetForegroundWindowHandle();
    static bool SetForegroundWindowHandle(HWND handle);

    // The window that files dropped on another one go to, that one or one of its parents.
    static HWND AcceptsDropFile(HWND handle);
    static VHitTestCode HitTest(HWND handle, const VPoint& screenPoint);
    // Drops files on a window of any program: where the pointer is, or at a place of its client
    // area or, with `nonClient`, of the screen.
    static bool DropFile(HWND handle, const VArray<VString>& files);
    static bool DropFile(HWND handle, const VArray<VString>& files, const VPoint& point,
                         bool nonClient, bool wide);

    // Values that anyone may attach to a window, by name.
    static bool AddWindowProperty(HWND handle, const char* name, long value);
    static long FindWindowProperty(HWND handle, const char* name);  // 0 when there is none
    static long DeleteWindowProperty(HWND handle, const char* name);

    // --- Window classes, dragging and docking ---

    // The system's name for a window class of the library, different in every process, and for the
    // class that plain windows and forms have; the latter can be changed for windows to come.
    static VString GetRegisteredClassName(const VString& logicalName);
    static VString GetDefaultWindowClassName();
    static bool SetDefaultWindowClassName(const VString& name);

    // The window that wants to be dragged, this one or one of its parents.
    VWindow* FindDragSource(VDragEventData& data, VDragInfo* info = nullptr);

    bool GetDockDragging() const;
    bool SetDockDragging(bool dragging);
    bool GetDockDragStarting() const;
    bool SetDockDragStarting(bool starting);

    // --- Handlers that every window has, behind those of the application ---

    bool ContextMenuHandler(VWindow* source, VContextMenuEventData* data);
    bool ContextHelpHandler(VWindow* source, VHelpEventData* data);  // of controls
    bool MenuSelectEventHandler(VWindow* source, VMessageEventData* data);
    bool InitPopupMenuEventHandler(VWindow* source, VMessageEventData* data);
    bool PrivateMessageEventHandler(VWindow* source, VMessageEventData* data);
    bool ControlColorEventHandler(VWindow* source, VMessageEventData* data);
    bool CommandEventHandler(VWindow* source, VMessageEventData* data);
    bool NotifyEventHandler(VWindow* source, VMessageEventData* data);
    bool NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data);
    bool DragStartHandler(VWindow* source, VDragEventData* data);
    bool DragContinueHandler(VWindow* source, VDragEventData* data);
    bool DragFeedbackHandler(VWindow* source, VDragEventData* data);
    bool DragEndHandler(VWindow* source, VDragEventData* data);
    bool DragEnterHandler(VWindow* source, VDragEventData* data);
    bool DragOverHandler(VWindow* source, VDragEventData* data);
    bool DragLeaveHandler(VWindow* source, VDragEventData* data);
    bool DragDropHandler(VWindow* source, VDragEventData* data);
    bool DragFillHandler(VWindow* source, VDragEventData* data);
    bool DestroyEventHandler(VWindow* source, VEventData* data);
    bool ScrollEventHandler(VWindow* source, VScrollBarEventData* data);

    // Of windows that can be docked.
    bool DockLeftButtonDownHandler(VWindow* source, VMouseEventData* data);
    bool DockMouseMoveHandler(VWindow* source, VMouseEventData* data);
    bool DockLeftButtonUpHandler(VWindow* source, VMouseEventData* data);
    bool DockKeyDownEventHandler(VWindow* source, VKeyPressEventData* data);

    // These do nothing, and let the event go on or end it.
    bool LeftButtonDownHandler(VWindow* source, VMouseEventData* data);
    bool RightButtonDownHandler(VWindow* source, VMouseEventData* data);
    bool RightButtonUpHandler(VWindow* source, VMouseEventData* data);
    bool DummyEventHandler(VWindow* source, VEventData* data);

    // --- What ProcessMessage calls: each makes an event of a message ---

    bool LocalProcessActivate(const VMessage& message, long& result);
    bool LocalProcessButton(const VMessage& message, long& result);
    bool LocalProcessCaptureChanged(const VMessage& message, long& result);
    bool LocalProcessChar(const VMessage& message, long& result);
    bool LocalProcessCommand(const VMessage& message, long& result);
    bool LocalProcessCompareItem(const VMessage& message, long& result);
    bool LocalProcessContextMenu(const VMessage& message, long& result);
    bool LocalProcessCreate(const VMessage& message, long& result);
    bool LocalProcessCtlColor(const VMessage& message, long& result);
    bool LocalProcessDeleteItem(const VMessage& message, long& result);
    bool LocalProcessDestroy(const VMessage& message, long& result);
    bool LocalProcessDeviceChange(const VMessage& message, long& result);
    bool LocalProcessDisplayChange(const VMessage& message, long& result);
    bool LocalProcessDrawItem(const VMessage& message, long& result);
    bool LocalProcessDropFiles(const VMessage& message, long& result);
    bool LocalProcessEndSession(const VMessage& message, long& result);
    bool LocalProcessEnterIdle(const VMessage& message, long& result);
    bool LocalProcessEraseBackground(const VMessage& message, long& result);
    virtual bool LocalProcessFocus(const VMessage& message, long& result);
    bool LocalProcessGetDialogCode(const VMessage& message, long& result);
    bool LocalProcessHelp(const VMessage& message, long& result);
    bool LocalProcessInitMenuPopup(const VMessage& message, long& result);
    bool LocalProcessInputLangChange(const VMessage& message, long& result);
    bool LocalProcessInputLangChangeRequest(const VMessage& message, long& result);
    bool LocalProcessKeyDown(const VMessage& message, long& result);
    bool LocalProcessKeyUp(const VMessage& message, long& result);
    bool LocalProcessMeasureItem(const VMessage& message, long& result);
    bool LocalProcessMenuSelect(const VMessage& message, long& result);
    bool LocalProcessMove(const VMessage& message, long& result);
    bool LocalProcessNCButton(const VMessage& message, long& result);
    bool LocalProcessNCHitTest(const VMessage& message, long& result);
    bool LocalProcessNCPaint(const VMessage& message, long& result);
    bool LocalProcessNotify(const VMessage& message, long& result);
    bool LocalProcessPaint(const VMessage& message, long& result);
    bool LocalProcessPaletteChanged(const VMessage& message, long& result);
    bool LocalProcessPower(const VMessage& message, long& result);
    bool LocalProcessPrint(const VMessage& message, long& result);
    bool LocalProcessQueryEndSession(const VMessage& message, long& result);
    bool LocalProcessQueryNewPalette(const VMessage& message, long& result);
    bool LocalProcessScroll(const VMessage& message, long& result);
    bool LocalProcessSetCursor(const VMessage& message, long& result);
    bool LocalProcessSettingChange(const VMessage& message, long& result);
    bool LocalProcessShowWindow(const VMessage& message, long& result);
    bool LocalProcessSize(const VMessage& message, long& result);
    bool LocalProcessSysColorChange(const VMessage& message, long& result);
    bool LocalProcessSysCommand(const VMessage& message, long& result);
    bool LocalProcessSysDeadChar(const VMessage& message, long& result);
    bool LocalProcessSysKeyDown(const VMessage& message, long& result);
    bool LocalProcessUserChanged(const VMessage& message, long& result);
    bool LocalProcessWindowPosChanged(const VMessage& message, long& result);
    bool LocalProcessWindowPosChanging(const VMessage& message, long& result);
    // Not called by ProcessMessage: hands a report of a media device on to the window that it is
    // for.
    bool LocalProcessMultiMedia(const VMessage& message, long& result);

    // The procedure of all window classes of the library.
    static long WindowProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

protected:
    // Gives the window an input context of its own, or another one the same, and takes it away
    // again.
    bool CreateInputContext(HWND handle);
    bool AssociateInputContext(HWND handle);
    bool DestroyInputContext(HWND handle);

    // The rectangles that the window had when it was last told of a change.
    const VRect& GetLastRectangle() const { return fLastRectangle; }
    const VRect& GetLastClientRectangle() const { return fLastClientRectangle; }

    // What CloneWindow does for windows that the object can't make again: changes the styles of the
    // one that there is, as far as they can be.
    bool ChangeStylesInPlace(VStyle style, VStyle extendedStyle);

    // Solid, in the colour that was set; null when none was.
    const VBrush* GetBackBrush() const;

    // The window's controls, in the order in which they were added.
    const VVector<VControl>& GetControls() const;

    // Whether the window had a procedure of its own, which the object's replaces.
    bool IsSubclassed() const { return fReplacedProcedure; }

private:
    // What few windows have, so that the many others don't pay for it.
    struct Details;
    struct Docking;
    Details& GetDetails();
    Docking& GetDocking();

    // Whether the person may drag it away from the edge that it is docked at.
    bool IsDockedAtEdge() const;
    void KeepInputMode(const VMessage& message);
    bool ReleaseToolTip();

    HWND fHandle = nullptr;
    VLink<VWindow> fParent;
    VCallbackProc fReplacedProcedure = nullptr;
    VCallbackProc fInstalledProcedure = nullptr;
    VLink<VPopupMenu> fCurrentPopup;
    VLink<VPopupMenu> fPopup;
    void* fUserData = nullptr;
    std::unique_ptr<Details> fDetails;
    std::unique_ptr<Docking> fDocking;

    VRect fLastRectangle;
    VRect fLastClientRectangle;
    mutable VStyle fStyle = 0;
    mutable VStyle fExtendedStyle = 0;
    unsigned int fWindowID = 0;
    unsigned int fCreatingThread = 0;
    VDragMode fDragMode = VDragMode::Window;
    int fInstalledOffset = 0;

    // Which of the events that need much for their records have handlers.
    enum WatchedEvent : unsigned char {
        kWatchesPaint = 0x01,
        kWatchesHitTest = 0x02,
        kWatchesNonClientPaint = 0x04,
        kWatchesEraseBackground = 0x08,
    };
    unsigned char fWatchedEvents = 0;

    mutable bool fStylesKnown = false;
    bool fOwnsWindow = true;
    bool fOwnsProperty = false;
    bool fPaintingOff = false;
    bool fAlwaysOnTop = false;
    bool fTopmost = false;
    bool fFastSend = true;
};

#pragma GCC visibility pop
