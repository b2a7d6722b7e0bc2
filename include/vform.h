// VForm, a window of the program: with menu, status bar, controls and whatever is docked in it. A
// form that becomes active again has the focus where it was. While the control that has it is
// disabled or hidden, nobody else gets it, so that the person neither writes into another field nor
// presses a button: the control has it back afterwards, or Tab leads on from there, and from a
// button Enter chooses the dialog's OK. Where its whole page is hidden, a field of the next one has
// it. Tab and underlined letters lead from one control to the next in dialogs (vdialog.h), which
// may be the program's main window, too.
//
//     class OrderForm : public VForm {
//     public:
//         OrderForm() : menu(VResourceID(kOrderMenu)) {
//             SetEventHandler(QueryCloseEvent, this, &OrderForm::Closing);
//             Create(nullptr, "Orders");
//             SetMenu(&menu);
//             CreateStatusBar();
//         }
//         bool Closing(VForm*, VEventData*) { return !Save(); }  // true keeps it open
//         VMenu menu;
//     };
#pragma once

#include <vector>

#include "vfilepath.h"
#include "vstring.h"
#include "vvector.h"
#include "vwindow.h"

#pragma GCC visibility push(default)

enum class VWindowState : int { Normal, Minimized, Maximized };

class VForm : public VWindow {
    VCLASS(VForm, VWindow)
public:
    VForm();
    VForm(VWindow* parent, HWND handle);
    ~VForm() override;

    // --- Menus and shortcuts ---

    // Takes the menu off the window, and returns it.
    VMenu* ClearMenu();
    // Shows changes of the menu bar.
    bool UpdateMenu();

    // The menu of the window's caption, made at the first request; it belongs to the form. The
    // items clicked there only get events after that.
    VSystemMenu* GetSystemMenu();
    bool ResetSystemMenu();

    // The keys that work anywhere in the form. Those of its menu are added by themselves.
    VAcceleratorTable GetAcceleratorTable() const;
    bool SetAcceleratorTable(const VAcceleratorTable& table, bool add = false);

    // --- Status bar and help ---

    // The status bar shows the hint text; it belongs to the form. True when there is one.
    bool CreateStatusBar();
    VString GetHintText() const { return fHintText; }

    // Without a file of its own, the form has the application's.
    VFilePath GetHelpFile() const { return fHelpFile; }
    bool SetHelpFile(const VFilePath& file);

    // --- Place and state ---

    VWindowState GetWindowState() const;
    bool SetWindowState(VWindowState state);

    // On its parent, on a window, or on the screen; not while it is minimized or maximized.
    bool Center();
    bool Center(const VWindow* reference);

    // What the person can make of the form; -1 leaves it to the system. Most desktops have a
    // maximized form fill the screen nevertheless.
    VSize GetMaximizedSize() const { return fLimits.maximized; }
    bool SetMaximizedSize(const VSize& size);
    VPoint GetMaximizedPosition() const { return fLimits.corner; }
    bool SetMaximizedPosition(const VPoint& position);
    VSize GetMinimumTrackingSize() const { return fLimits.least; }
    bool SetMinimumTrackingSize(const VSize& size);
    VSize GetMaximumTrackingSize() const { return fLimits.greatest; }
    bool SetMaximumTrackingSize(const VSize& size);

    // The icon that the desktop shows, or the small one in the caption. It stays the caller's; so
    // does the former one, which comes back.
    VIcon SetIcon(const VIcon& icon, bool big = true);
    VIcon GetIcon(bool big = true) const;

    bool RedrawFrame();

    // Whether the form places its contents just now.
    bool IsLayingOut() const { return fInResize; }

    // Shows a part of the virtual client rectangle, which the scroll bars move. They come from the
    // form's style.
    bool GetAutomaticScrolling() const { return fAutomaticScrolling; }
    bool SetAutomaticScrolling(bool on);

    // --- Named objects ---

    // Objects that go with the form, such as queries. They aren't deleted with it; their names are
    // forgotten when the window ends. A class ID of 0 takes any class. With `searchParents` the
    // forms around this one are searched, too.
    bool AddObject(VObject* object, const VString& name);
    VObject* FindObject(const VString& name, bool searchParents = false,
                        unsigned long classID = 0) const;
    bool RemoveObject(VObject* object, bool searchParents = false);
    bool RemoveObject(const VString& name, bool searchParents = false, unsigned long classID = 0);

    // --- What forms do in their own way ---

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    void SetDockedPosition(VDockPosition position, int index = 0, bool shift = false,
                           VWindow* neighbour = nullptr, bool before = true,
                           bool notify = true) override;
    // A form has no ID: 0 is all that it has and takes.
    unsigned int GetWindowID() const override;
    bool SetWindowID(unsigned int id) override;
    bool AdjustFloatingFormStyle(VStyle& style, VStyle& extendedStyle) override;
    VRect CalculateSize(const VRect& proposed, bool apply) override;
    // With automatic scrolling: the positions that there are, without what shows at the last one.
    VRange GetScrollRange(VScrollDir direction) const override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    unsigned int AssignWindowID() override;
    bool FilterMessage(VMessage& message, bool& swallow) override;

    // --- What classes of forms override ---

    virtual bool GetActive() const;

    // What fills the area that docked windows and status bar leave. It isn't deleted with the form.
    virtual VWindow* GetClientWindow() const;
    virtual bool SetClientWindow(VWindow* window);

    virtual int GetControlCount() const;

    // The menu bar. Needs a window. When that ends, so does the system's menu; the object stays the
    // caller's. Its shortcuts stay with the form.
    virtual VMenu* GetMenu() const;
    virtual bool SetMenu(VMenu* menu);

    virtual bool SetHintText(const VString& text);

    virtual VStatusBar* GetStatusBar() const;
    // The form deletes it with its window, so that it has to come from new. The former one isn't
    // deleted.
    virtual bool SetStatusBar(VStatusBar* statusBar);

    virtual bool SetVirtualClientRectangle(const VRect& rectangle);
    virtual VRect GetVirtualClientRectangle() const;

    virtual bool Activate() const;

    // The docked windows by position, row and place in it; these keep the list, and don't move
    // anything.
    virtual void AddDockedWindow(VWindow* window, VWindow* neighbour = nullptr, bool before = true);

    // Does what the person does by closing the form, once messages are handled. QueryCloseEvent,
    // and then CloseEvent, keep it open when a handler returns true. The first is where to save
    // what was typed.
    virtual bool Close();

    // Primitives are drawn at each paint, and deleted with the form unless they were removed.
    virtual void AddDrawPrimitive(VDrawPrimitive* primitive);

    // Pinned windows move along with the form.
    virtual bool AddPinnedWindow(VWindow* window);

    // Cuts off the area that docked windows and the status bar take. With `move` they are placed,
    // and the client window gets the rest.
    virtual void AdjustClientRectangle(VRect& area, bool move);

    // Call FDXIn or FDXOut of all controls.
    virtual bool FDXInitializeControls();
    virtual bool FDXUpdateControls();

    virtual bool Initialize() { return true; }

    virtual void RemoveDockedWindow(VWindow* window);
    virtual void RemoveDrawPrimitive(VDrawPrimitive* primitive);
    virtual bool RemovePinnedWindow(VWindow* window);

    // Moves the rows of an edge from one index to another, -1 being the last, by one.
    virtual void ShiftDockedWindows(VDockPosition position, int from, int to, bool up);

    virtual bool Show(VShowStyle style);

    // Null when there are fewer.
    virtual VControl* GetControl(int index) const;
    virtual VWindow* GetDockedWindow(int index, VDockPosition position) const;
    virtual int GetDockedWindowCount(VDockPosition position) const;

    // --- Handlers that every form has, behind those of the application ---

    bool HelpEventHandler(VWindow* source, VHelpEventData* data);
    bool FormCloseEventHandler(VForm* source, VEventData* data);
    bool DestroyEventHandler(VWindow* source, VEventData* data);
    bool EraseBackgroundHandler(VWindow* source, VPaintEventData* data);
    bool MenuSelectEventHandler(VForm* source, VMessageEventData* data);
    bool SystemCommandEventHandler(VForm* source, VMessageEventData* data);
    bool CommandEventHandler(VForm* source, VMessageEventData* data);
    bool InitPopupMenuEventHandler(VForm* source, VMessageEventData* data);
    bool InitMenuEventHandler(VForm* source, VMessageEventData* data);
    bool ResizeEventHandler(VWindow* source, VResizeEventData* data);
    bool ScrollEventHandler(VWindow* source, VScrollBarEventData* data);
    bool PositionChangedEventHandler(VForm* source, VResizeEventData* data);  // with pinned windows

protected:
    friend class VOleContainer;

    // Fires ResizeEvent with the size that the client area has, so that all is laid out again.
    void LayOut();

    // For WM_GETMINMAXINFO.
    bool LimitSize(const VMessage& message, long& result);

    // The client area that the controls were last placed for, and whether that happens just now.
    VRect fPreviousClientRectangle;
    bool fInResize = false;

    HWND fFocusWindow = nullptr;  // that had the focus when the form was last left

private:
    void ReleaseContents();
    void PlaceStatusBars(VRect& area, bool move);
    void PlaceDockedWindows(VRect& area, bool move, void*& moves);
    VDockFixedForm& GetDockBar(int index, VDockPosition position);
    int FindIndex(const VString& name, unsigned long classID) const;
    bool RemoveObjectAt(int index);

    VString fHintText;
    VFilePath fHelpFile;
    VStatusBar* fStatusBar = nullptr;
    VLink<VMenu> fMenu;
    VSystemMenu* fSystemMenu = nullptr;
    VLink<VWindow> fClientWindow;
    std::unique_ptr<VAcceleratorTable> fAccelerators;
    std::unique_ptr<VDrawPrimitiveGroup> fDrawPrimitives;

    VVector<VWindow> fDockedWindows;
    std::vector<std::unique_ptr<VDockFixedForm>> fDockBars;  // one for each row, and spare ones
    std::vector<VLink<VWindow>> fPinnedWindows;
    VVector<VObject> fObjects;
    VVector<VString> fObjectNames{true};  // at the same index

    struct Limits {
        VSize maximized{-1, -1};
        VPoint corner{-1, -1};
        VSize least{-1, -1}, greatest{-1, -1};
    };
    Limits fLimits, fProposed;  // what counts, and what the system has proposed last
    VRect fVirtualClientRectangle;

    // What a form was before it was docked, when it had a frame then.
    VStyle fStyleBeforeDocking = 0;
    VStyle fExtendedStyleBeforeDocking = 0;
    bool fWasFramed = false;

    unsigned int fNextWindowID = 1000;
    bool fAutomaticScrolling = false;
};

#pragma GCC visibility pop
