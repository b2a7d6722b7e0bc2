// Dialogs: VModelessDialog, which stays open beside other windows, and VDialog, which keeps the
// person from them until it is closed.
//
//     class AddressDialog : public VDialog {
//     public:
//         explicit AddressDialog(VWindow* owner) : VDialog(owner) {
//             name.SetWindowID(kName);
//             AddControl(&name);  // takes the place of the control with this ID
//             SetEventHandler(OKEvent, this, &AddressDialog::Accept);
//             SetEventHandler(CancelEvent, this, &AddressDialog::CancelButtonCallback);  // closes
//         }
//         bool Accept(VObject*, VEventData*) {
//             Dismiss(IDOK);
//             return true;
//         }
//         VTextBox name;
//     };
//
//     AddressDialog dialog(this);
//     dialog.Create(this, VResourceID(kAddressDialog));  // returns when the dialog has ended
//     if (dialog.GetReturnValue() == IDOK)
//         SaveAddress();
//
// Controls of the resource that have no object stay where they are when the dialog is sized. Fields
// and lists that the program creates itself are reached by Tab and underlined letters after
// SetTabStop(true).
//
// Controls may show a row of a query. What was typed into them is stored while the dialog is open,
// so that the person can correct it, and given up behind it:
//
//     bool AddressDialog::Accept(VObject*, VEventData*) {
//         if (query.GetEditMode() == VDSEditMode::None || query.Update())
//             Dismiss(IDOK);  // nothing was changed, or it is stored
//         return true;
//     }
//
//     dialog.Create(this, VResourceID(kAddressDialog));
//     query.CancelUpdate();  // does nothing to what is stored
#pragma once

#include "vform.h"
#include "vresourceid.h"

#pragma GCC visibility push(default)

// Each dialog belongs to the thread that constructs it. One from a resource stays hidden until
// SetVisible(true), unless the resource has a STYLE with WS_VISIBLE.
//
// Enter and Escape click the OK and the Cancel button: those set here, or else the ones with the
// IDs IDOK and IDCANCEL. Without such a button OKEvent or CancelEvent happens. None of this closes
// the dialog by itself. If nobody takes OK, the application's variables get the controls' values: a
// handler of CreateEvent has to show them before, by FDXInitializeControls.
//
// Closing the window by its frame brings QueryCloseEvent and CloseEvent alone. A handler of
// CloseEvent that returns true keeps it open, as while a thread works for the dialog. It hears of
// Cancel, too, where CancelButtonCallback handles that.
class VModelessDialog : public VForm {
    VCLASS(VModelessDialog, VForm)
public:
    explicit VModelessDialog(VWindow* parent = nullptr);
    ~VModelessDialog() override;

    // Both return the former button.
    VCommandButton* SetOKButton(VCommandButton* button);
    VCommandButton* SetCancelButton(VCommandButton* button);

    VResourceID GetResourceID() const { return fResourceID; }
    VCallbackProc GetDialogProcedure() const { return DialogProcedure; }

    // Gives the controls the help IDs of the dialog's resource, where the system doesn't.
    bool PrepareChildHelpIDs();

    // Handlers for buttons: they fire the dialog's CloseEvent.
    bool OKButtonCallback(VWindow* source, VEventData* data);
    bool CancelButtonCallback(VWindow* source, VEventData* data);

    // Lets Tab, the arrows, Enter and Escape work in the dialog.
    bool DialogFilter(VMessageFilterData* message);

    VStyle GetDefaultStyle() const override;
    bool Destroy() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool DefaultProcess(const VMessage& message, long& result) override;
    bool CallNextWindowProcedure(const VMessage& message, long& result) override;
    VCallbackProc GetTargetWindowProc() const override;
    int GetTargetOffset() const override;
    bool LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) override;
    // The size is that of the client area, in pixels, and the place is in dialog units.
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    // Before the dialog is created: the control takes the place of the one with its ID.
    void AddControl(VControl* control) override;

    // Ends the dialog. The value only counts for a VDialog.
    virtual void Dismiss(unsigned long value);

    // What closing does unless a handler returns true.
    virtual bool DialogCloseEventHandler(VModelessDialog* source, VEventData* data);

    // For controls that want all keys, of one that neither they nor their handlers take: does what
    // it does elsewhere in the dialog around them. False where there is none.
    static bool HandleKey(const VWindow& control, unsigned int key);

    // The procedure of all dialogs of the library.
    static long DialogProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

protected:
    // What the system makes the dialog from.
    class Template;

    // Is there while the system makes one, whose first messages come before it knows its object.
    class Creation;

    void EventInit();

    // The dialog's resource, after its parent has been set; reports one that is missing.
    Template FindTemplate(VWindow* parent, const VResourceID& resource, HINSTANCE module,
                          const char* function, unsigned long line);

    // Whether the dialog has been ended, though its window is still there.
    bool fHasEnded = false;

private:
    struct HelpIDs;

    void FindControls();
    bool CreateFrom(const Template& found);
    bool LeavesKey(const VMessage& message) const;
    static VModelessDialog* FindDialog(HWND window);
    static VModelessDialog* FindDialogFor(const VMessage& message);
    bool ProcessInitDialog();
    bool ProcessDialogCommand(const VMessage& message, long& result);
    bool Choose(VCommandButton* button, VEventID event, const VMessage& message, long& result);

    VResourceID fResourceID{0};
    VLink<VCommandButton> fOKButton;
    VLink<VCommandButton> fCancelButton;
    std::vector<VLink<VControl>> fTemplateControls;  // as they were added, for the next time, too
    std::unique_ptr<HelpIDs> fHelpIDs;
    bool fExpectsTrailByte = false;
};

// Create returns when the dialog has ended, and true unless it couldn't be shown. Meanwhile all
// other windows of the thread are disabled. Tab, Enter and Escape only work while its own loop
// runs: where a handler fetches messages itself, a VModelessDialog is the right one.
class VDialog : public VModelessDialog {
    VCLASS(VDialog, VModelessDialog)
public:
    explicit VDialog(VWindow* parent = nullptr);
    ~VDialog() override;

    // What the dialog was ended with; all ones when it couldn't be shown.
    unsigned long GetReturnValue() const { return fReturnValue; }

    bool Destroy() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) override;
    // The rectangle is in dialog units here.
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    void Dismiss(unsigned long value) override;

private:
    friend class VMessageBox;  // whose boxes are dialogs, too
    class DisabledWindows;

    bool Run(const Template& found);

    unsigned long fReturnValue = 0;
    DisabledWindows* fDisabledWindows = nullptr;  // while the dialog runs
};

#pragma GCC visibility pop
