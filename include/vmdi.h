// Documents: windows that share the middle of a frame.
//
//     VMDIParent frame;
//     frame.Create(nullptr, "Orders");
//     frame.SetMenu(&menu);
//     frame.SetWindowMenu(menu.GetPopupMenu("&Window"));  // lists the documents
//
//     VMDIChild* order = new VMDIChild;
//     order->Create(&frame, "Order 1");
//
// What is docked in the frame and its status bar keep their room. The objects of documents stay the
// program's: one that is to go with its window hands itself to VApplication::RegisterDeleteObject
// in a handler of DestroyEvent.
#pragma once

#include "vform.h"

struct MINMAXINFO;

#pragma GCC visibility push(default)

// The frame. Before it closes, its documents are asked as if each of them were closed: if one
// minds, all of them stay. Its own CreateEvent happens when it can take documents already.
class VMDIParent : public VForm {
    VCLASS(VMDIParent, VForm)
public:
    VMDIParent();
    VMDIParent(VWindow* parent, HWND handle);
    ~VMDIParent() override;

    // --- Documents ---

    // Null when there is none.
    VMDIChild* GetActiveChild(bool* maximized = nullptr) const;
    // Go on from a document, by default from the active one.
    bool ActivateNext(VMDIChild* child = nullptr);
    bool ActivatePrevious(VMDIChild* child = nullptr);

    // False when there is nothing to arrange.
    bool Cascade(bool skipDisabled = false);
    bool Tile(bool horizontal, bool skipDisabled = false);
    bool ArrangeMinimized();

    // --- Menus ---

    // The menu behind whose entries the documents are listed. It stays the caller's.
    VMenu* GetWindowMenu() const;
    bool SetWindowMenu(VMenu* menu);
    // Lists the documents anew; false when there is no such menu.
    bool UpdateWindowMenu();

    bool SetMenu(VMenu* menu) override;
    bool Destroy() override;
    bool DefaultProcess(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    bool FilterMessage(VMessage& message, bool& swallow) override;

    bool DefaultEventHandler(VWindow* source, VEventData* data);

private:
    friend class VMDIChild;

    HWND GetClientHandle() const { return fClient ? fClient->GetHandle() : nullptr; }
    long AskClient(unsigned int message, unsigned long wParam = 0, long lParam = 0) const;
    bool MakeClient(const VRect& rectangle);
    bool IsRefused(VEventID question);
    bool DestroyWindows();

    std::unique_ptr<VWindow> fClient;  // the system's window that holds the documents
    VLink<VMenu> fWindowMenu;
    VSize fInitialClientSize;
};

// A document.
class VMDIChild : public VForm {
    VCLASS(VMDIChild, VForm)
public:
    VMDIChild();
    VMDIChild(VMDIParent* frame, HWND handle);

    // Without a window these are false.
    bool Maximize();
    bool Restore();
    bool Activate() const override;
    bool GetActive() const override;

    bool Destroy() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool DefaultProcess(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    // Fails unless the parent is a VMDIParent. A handler of CreateEvent decides whether the
    // document is shown then.
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    // The frame's shortcuts work in its documents.
    bool FilterMessage(VMessage& message, bool& swallow) override;

    bool CreateHandler(VWindow* source, VEventData* data);
    bool PaintHandler(VWindow*, VPaintEventData*) { return false; }  // for derived classes

private:
    HWND GetClientHandle() const { return fFrame ? fFrame->GetClientHandle() : nullptr; }
    bool AskClient(unsigned int message) const;
    HWND MakeDocument(const char* className, const char* text, const VRect& rectangle, VStyle style,
                      VStyle extendedStyle, void* data);
    void RaiseLimits(MINMAXINFO& limits) const;
    void TellActivation(HWND loser, HWND winner);
    bool TakeFocus(const VMessage& message, long& result);

    VLink<VMDIParent> fFrame;
    bool fIsShown = false;  // when it has been made
};

#pragma GCC visibility pop
