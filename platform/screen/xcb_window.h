#pragma once

#include "screen/xcb_screen.h"

namespace platform {

class XcbWindow : public HostWindow {
public:
    XcbWindow(XcbScreen& screen, const HostWindowOptions& options);
    ~XcbWindow() override;

    void SetTitle(const std::string& title) override;
    void SetIcon(const PixelRows& icon) override;
    void SetPlacement(const HostPlacement& wanted, const RECT& restored) override;
    HostPlacement GetPlacement() const override;
    void SetLimits(SIZE least, SIZE greatest) override;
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
    void Appeared();
    void ShowAgain(const xcb_expose_event_t& event);
    // Whether the upper left corner was there when the placement was last read.
    bool IsAt(POINT corner) const;
    // True when the window manager has refused what was asked for last. The placement is then what
    // the display has.
    bool AcceptRefusal();
    // Reads the placement from the display; false when it is the one that was known.
    bool UpdatePlacement();
    // To be called when the window manager won't do what it was asked for.
    void StayWhereItIs();

private:
    void SetProperties();
    void TellProgram();
    void SetShape(const PixelRows& rows);
    void SetAtoms(const char* property, std::vector<const char*> names);
    void SetHints();
    void SetStates();
    bool IsManaged() const;
    void Move(const RECT& bounds);
    void AskForState(HostWindowState state);
    std::optional<HostWindowState> ReadState() const;
    std::optional<RECT> ReadBounds() const;
    void Hide();

    // Without a window manager the program does itself what one would do.
    void ShowAlone(bool isOwnerShown);
    void RaiseAlone();
    template <class Use>
    void ForEachOwned(Use use);

    XcbScreen& fScreen;
    XcbConnection& fConnection;
    const HostWindowOptions fOptions;
    const xcb_window_t fID;

    mutable std::mutex fMutex;  // guards the fields below
    HostPlacement fPlacement;
    HostPlacement fRead;       // from the display
    std::vector<RECT> fMoves;  // that haven't been answered yet
    RECT fNormal;              // where the window goes when it is restored
    SIZE fLeast{}, fGreatest{};
    XcbWindow* fOwner = nullptr;
    bool fIsAboveAll = false;
    std::unique_ptr<XcbPixels> fPixels;  // what was presented last, at the upper left
    SIZE fShown{};                       // and its size
};

}  // namespace platform
