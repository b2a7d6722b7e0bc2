// What the system's controls have in common. A control's state hangs on its window, so that the
// window may get another procedure at any time.
//
// Controls are written on the platform's public calls and this header. Of the layer's inside they
// may also use the texts, languages and resources of kernel/, what user/painting/ draws for all,
// user/desktop/monitors.h to place what pops up, and user/messages/queue.h and user/input/input.h
// for what was typed. Pictures also need gdi/ and the screen's fineness.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "user/painting/look.h"
#include "user/windows/window.h"
#include "winuser.h"

namespace platform {

class Control : public WindowPart {
public:
    explicit Control(HWND window) : window(window) {}

    // Handles a message, or leaves it to this base, which knows fonts, painting and the focus.
    virtual LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);

    // Whether MoveControl can give it to another window: not where the style decides of which
    // windows it consists.
    virtual bool CanMove() const { return true; }

    // The control is in another window now, in place of the control that was made there.
    virtual void Adapt(DWORD formerStyle, Control& replaced);

    HWND window;

protected:
    // Draws all of the contents, with the control's font selected and a transparent background.
    virtual void Draw(HDC dc, const RECT& area) = 0;

    // Which of the WM_CTLCOLOR messages asks the parent for colours.
    virtual UINT GetColorMessage() const { return WM_CTLCOLORSTATIC; }

    // The window that hears of the control and is asked for its colours.
    virtual HWND GetListener() const { return GetParent(window); }

    DWORD GetStyle() const { return static_cast<DWORD>(GetWindowLong(window, GWL_STYLE)); }
    bool HasFocus() const { return GetFocus() == window; }
    bool IsDisabled() const { return GetStyle() & WS_DISABLED; }
    void Redraw() const { InvalidateRect(window, nullptr, false); }

    // Has the listener's brush and colours; the brush fills the background.
    virtual HBRUSH AskForColors(HDC dc) const;

    // Sends the listener WM_COMMAND. Its handlers may destroy the control: the functions of this
    // class go on to work, and do nothing then.
    LRESULT Notify(int code) const;

    // The same by WM_NOTIFY. Records of more begin with the header, which is filled in here.
    LRESULT Report(UINT code) const;
    LRESULT Report(UINT code, NMHDR& header) const;

    // Has the listener draw an item, and leaves the context as it was.
    void HaveDrawn(HDC dc, UINT kind, int index, UINT state, const RECT& place,
                   ULONG_PTR data) const;

    // A list with one picture, for drags: what the function draws in the control's font.
    HIMAGELIST MakePicture(SIZE size, const std::function<void(HDC)>& draw) const;

    // Has the control told by WM_MOUSELEAVE when the pointer leaves it.
    void WatchPointer() const;

    // Where a bar's code leads to from a position, a line or a page on; nowhere for those that only
    // end something.
    std::optional<int> FindScrolled(int bar, int code, int position, int line, int page = 0) const;

    std::string GetText() const;
    int MeasureLine() const;  // the height of a line in its font

    HFONT font = nullptr;  // null for the system's own

private:
    HBRUSH Paint(HDC dc);  // returns that of the background

    // All of the frame but its outermost line has the colour of what it encloses. Without a brush
    // the parent is asked for it.
    void PaintRim(HBRUSH background) const;
};

// The control of a window, as long as the window is one of this kind.
Control* FindControl(Window& window);
void AttachControl(Window& window, std::unique_ptr<Control> control);

// The procedure of a class of controls.
template <class Kind>
LRESULT HandleControl(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    if (message == WM_NCCREATE)
        AttachControl(*window, std::make_unique<Kind>(handle));
    // A handler may give it to another window, and end that.
    const std::shared_ptr<WindowPart> part = window->control;
    auto* control = static_cast<Control*>(part.get());
    return control ? control->Handle(message, wParam, lParam)
                   : DefWindowProc(handle, message, wParam, lParam);
}

// A class that every module finds.
void RegisterControl(const char* name, WNDPROC procedure, const char* cursor = IDC_ARROW,
                     UINT style = CS_DBLCLKS);

// Each source of a control registers its classes.
void RegisterControls();
void RegisterStatic();
void RegisterButton();
void RegisterEdit();
void RegisterRichEdit();
void RegisterListBox();
void RegisterComboBox();
void RegisterComboList();
void RegisterScrollBar();
void RegisterHeader();
void RegisterListView();
void RegisterTabControl();
void RegisterProgressBar();
void RegisterTrackbar();
void RegisterUpDown();
void RegisterAnimation();
void RegisterHotKeyField();
void RegisterTreeView();
void RegisterStatusBar();
void RegisterToolbar();
void RegisterToolTip();

}  // namespace platform
