// Buttons with pictures, in as many rows as they need. The listener hears of everything, and may
// delete buttons or the whole control whenever it does: whoever goes on afterwards looks whether
// its button is still there.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "commctrl.h"
#include "controls/control.h"

namespace platform {

class Toolbar : public Control {
public:
    using Control::Control;
    using Control::window;
    ~Toolbar() override;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    // --- Buttons: toolbar.cpp. All of them are known by their index ---
    static constexpr int kNone = -1;
    int GetCount() const { return static_cast<int>(fButtons.size()); }
    bool Has(int index) const { return index >= 0 && index < GetCount(); }
    const TBBUTTON& Get(int index) const { return fButtons[index].data; }
    int Find(int command) const;
    bool Insert(int index, const TBBUTTON& button);
    bool Delete(int index);
    void Move(int from, int to);

    // Tells of a button, or of the place where one could be inserted.
    LRESULT Tell(UINT code, int index);
    LRESULT Tell(UINT code, int index, NMTOOLBAR& record);

    HWND dialog = nullptr;  // in which the person chooses them; it ends with the toolbar

    // --- Looks: toolbarplaces.cpp ---
    SIZE GetImageSize() const { return fImageSize; }
    void DrawPicture(HDC dc, const TBBUTTON& button, int x, int y, bool isDisabled) const;

private:
    struct Button {
        TBBUTTON data;
        bool endsRow;  // the program wants it, however much room there is
        RECT place{};
    };

    static bool IsGap(const Button& button) { return button.data.fsStyle & TBSTYLE_SEP; }
    static bool IsShown(const Button& button) { return !(button.data.fsState & TBSTATE_HIDDEN); }
    bool IsUsable(int index) const {
        return Has(index) && !IsGap(fButtons[index]) && Get(index).fsState & TBSTATE_ENABLED;
    }

    bool SetState(int index, BYTE state);
    bool SetState(int index, BYTE bit, bool on);
    bool Check(int index, bool on);
    int AddTexts(const char* texts);
    int AddStrip(UINT_PTR id);
    int AddPictures(const TBADDBITMAP& source, int count);
    int AddPictures(HBITMAP bitmap, int count);
    std::optional<LRESULT> HandleState(UINT message, int command, LPARAM lParam);
    LRESULT HandleButtons(UINT message, WPARAM wParam, LPARAM lParam);

    // --- Places and painting: toolbarplaces.cpp ---
    void Change();
    void LayOut() { LayOut(GetClientWidth()); }
    void LayOut(int width);
    int GetClientWidth() const;
    SIZE GetButtonSize() const;
    int GetHeight() const;
    void FitParent();
    int FindAt(POINT place);
    void UpdateTips();
    void Draw(HDC dc, const RECT& area) override;
    void DrawButton(HDC dc, int index) const;
    HWND GetListener() const override;

    // --- The pointer: toolbarinput.cpp ---
    LRESULT HandlePointer(UINT message, WPARAM wParam, LPARAM lParam);
    void Press(POINT place, bool isDouble);
    void Follow(POINT place);
    void Release(POINT place);
    void GiveUp();
    void PointAt(int index);
    void BeginDrag(int index, POINT place);
    int FindTarget(POINT place);
    void Drop();
    int LetGo();

    std::vector<Button> fButtons;
    std::vector<std::string> fTexts;
    HIMAGELIST fImages = nullptr;
    SIZE fImageSize{16, 15};
    SIZE fButtonSize{};  // 0: as the pictures want it
    bool fIsLaidOut = false;
    HWND fListener = nullptr;  // the parent, unless it is told otherwise
    HWND fTips = nullptr;
    std::vector<int> fTools;  // the commands that the tool tip knows

    int fPointedAt = kNone;
    int fPressed = kNone;
    int fDragged = kNone;
    int fTarget = kNone;  // where it would go; kNone takes it off
    HIMAGELIST fDragImage = nullptr;
};

// Lets the person choose the buttons of a toolbar, in a dialog.
void CustomizeToolbar(Toolbar& toolbar);

}  // namespace platform
