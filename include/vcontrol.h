// VControl, the base of all controls.
#pragma once

#include "vwindow.h"

class DataBinding;

#pragma GCC visibility push(default)

// A child window that reports to its parent. It takes its parent's colours and font unless it has
// its own, which may be set before it has a window, and can show a variable of the application:
//
//     form.FDXInitializeControls();  // from the variables to the controls
//     form.FDXUpdateControls();      // and back
class VControl : public VWindow {
    VCLASS(VControl, VWindow)
public:
    VControl();
    ~VControl() override;

    // Whether both have the same ID, even in different forms.
    bool operator==(const VControl& other) const { return GetWindowID() == other.GetWindowID(); }

    // A variable of the application that becomes true when FDXOut finds a value that the person has
    // changed. It isn't cleared again.
    bool SetFDXModifiedPointer(bool* modified);
    bool SetFDXModified(bool modified);  // false without such a variable
    bool GetFDXModified() const;

    // How the control follows when its form gets another size: by so many percent of the change,
    // for its place and its size; -1 keeps it in proportion, 0 as it is.
    const VRect& GetResizePercentages() const { return fResizePercentages; }
    bool SetResizePercentages(const VRect& percentages);
    // What integers have left over of the last change, which counts in the next one.
    const VRect& GetPendingResizePercentages() const { return fPendingResizePercentages; }
    bool SetPendingResizePercentages(const VRect& pending);
    // Whether it moves together with the other controls.
    bool GetDeferResizePercentages() const { return fDeferResizePercentages; }
    bool SetDeferResizePercentages(bool defer);

    // Whether it begins a group, among which the arrow keys move, and whether Tab stops at it.
    bool GetTabGroup() const;
    bool SetTabGroup(bool group);
    bool GetTabStop() const;
    bool SetTabStop(bool stop);

    // Sends the control a message, with a number or an address; 0 while it has no window.
    using VWindow::SendMessage;
    long SendMessage(unsigned int message, unsigned long wParam = 0, long lParam = 0) const;
    template <class Record>
    long SendMessage(unsigned int message, unsigned long wParam, Record* record) const {
        return SendMessage(message, wParam, reinterpret_cast<long>(record));
    }

    // Another control of the group; following it leads to all of them. Null when there is no other.
    VControl* GetNextControlInGroup() const;

    // Makes the system's common controls ready; always true. The version is theirs.
    static bool InitializeCommonControls();
    static unsigned long GetCommonControlMajorVersion();
    static unsigned long GetCommonControlMinorVersion();

    bool SetParent(VWindow* parent) override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    // Takes the place of the control with this ID in a dialog that exists.
    bool LoadWindow(VWindow* parent, const VResourceID& id, HINSTANCE module) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    void BeginWindow() override;

    // Bring the application's variable into the control, and back.
    virtual bool FDXIn() { return true; }
    virtual bool FDXOut() { return true; }

    // Sends mouse and keys of the control's child windows to the control, for good, and lets the
    // mouse reach what lies beneath them all.
    virtual bool RedirectChildInput();

    bool ControlColorEventHandler(VControl* source, VMessageEventData* data);
    bool DestroyEventHandler(VControl* source, VEventData* data);

protected:
    // For controls that show data, which make these public. Without a source null, and without
    // columns the null string.
    VDataSource* GetDataSource() const;
    bool SetDataSource(VDataSource* source);
    VString GetDataColumns() const;
    bool SetDataColumns(const VString& columns);

    // For controls whose context menus are asked of the parent: their handler for its event.
    void SetParentMenuHandler(VEventHandler handler) { fParentMenuHandler = handler; }

    // For the destructors of controls in which data are edited: their source keeps what was typed.
    void EndEdit();

    // For controls whose items their owner draws: tells when that begins and ends.
    bool ProcessDrawnByOwner(const VMessage& message, long& result, bool isDrawnByOwner);

private:
    friend class ::DataBinding;
    friend class VModelessDialog;

    // Makes what binds the control to data when there is none yet.
    virtual bool MakeBinding() { return false; }

    void LeaveParent();
    bool TakeWindow(HWND handle, bool ownsWindow);

    DataBinding* fDataBinding = nullptr;
    VEventHandler fParentMenuHandler;
    bool* fModified = nullptr;
    VRect fResizePercentages;
    VRect fPendingResizePercentages;
    bool fDeferResizePercentages = true;
};

#pragma GCC visibility pop
