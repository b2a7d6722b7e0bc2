#pragma once

#include "screen/xcb_screen.h"

namespace platform {

class XcbWindow : public HostWindow {
public:
    XcbWindow(XcbScreen& screen, const HostWindowOptions& options);
    ~XcbWindow() override;

    void SetTitle(const std::string& title) override;
    void SetIcon(const PixelRows& icon) override;
    void SetBounds(RECT bounds) override;
    RECT GetBounds() const override;
    void SetLimits(SIZE least, SIZE greatest) override;
    void SetState(HostWindowState state) override;
    HostWindowState GetState() const override;
    void SetOwner(HostWindow* owner) override;
    void SetAboveAll(bool isAbove) override;
    void PlaceBelow(HostWindow* other) override;
    void TakeFocus() override;
    bool BeginMove(POINT pointer) override;
    void Present(const PixelRows& rows, RECT changed) override;
    Picture GetPicture() const override;

    xcb_window_t GetID() const { return fID; }
    HWND GetWindow() const { return fOptions.window; }

    // Called by the thread that reads the display's events.
    void ShowAgain(const xcb_expose_event_t& event);
    // Read anew from the display; nothing when they are as they were.
    std::optional<RECT> UpdateBounds(const xcb_configure_notify_event_t* event = nullptr);
    std::optional<HostWindowState> UpdateState();

private:
    void SetProperties();
    void TellProgram();
    void SetShape(const PixelRows& rows);
    void SetAtoms(const char* property, std::vector<const char*> names);
    void SetHints(RECT bounds);
    void SetStates();
    bool IsManaged() const;
    void Configure(RECT bounds);
    void Hide();

    // Without a window manager the program does itself what one would do.
    void ChangeStateAlone(HostWindowState state);
    void ShowAlone(bool isOwnerShown);
    void RaiseAlone();
    template <class Use>
    void ForEachOwned(Use use);

    XcbScreen& fScreen;
    XcbConnection& fConnection;
    const HostWindowOptions fOptions;
    const xcb_window_t fID;

    mutable std::mutex fMutex;  // guards the fields below
    RECT fBounds;
    RECT fNormalBounds;  // to return to where no window manager does it
    SIZE fLeast{}, fGreatest{};
    HostWindowState fState = HostWindowState::Hidden;
    XcbWindow* fOwner = nullptr;
    bool fIsAboveAll = false;
    std::unique_ptr<XcbPixels> fPixels;  // what was presented last, at the upper left
    SIZE fShown{};                       // and its size
};

}  // namespace platform
