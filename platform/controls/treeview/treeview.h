// A tree of items that open and close. Its parent hears of all that happens, and may delete items,
// branches or the whole control whenever it does: code that goes on afterwards looks items up again
// by their handles.
#pragma once

#include <algorithm>
#include <string>
#include <utility>

#include "controls/control.h"
#include "controls/itemtexts.h"
#include "controls/labeledit.h"
#include "items.h"

namespace platform {

class TreeView : public Control {
public:
    using Control::Control;
    ~TreeView() override;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    // --- Items: treeview.cpp ---

    // What an item shows, which its program may have to be asked for.
    struct Contents {
        std::string text;
        int image, selectedImage;
        bool hasChildren;
    };
    Contents GetContents(const TreeItem& item, UINT parts) const;
    bool HasChildren(const TreeItem& item) const {
        return GetContents(item, TVIF_CHILDREN).hasChildren;
    }

    HTREEITEM Insert(const TVINSERTSTRUCT& record);
    void SetContents(TreeItem& item, const TVITEM& record);
    bool Read(TVITEM& record);
    bool Write(const TVITEM& record);
    bool Delete(HTREEITEM item);
    void DeleteBranch(TreeItem& branch);
    bool IsLeaving(const TreeItem& item) const;
    HTREEITEM GetNeighbour(WPARAM relation, HTREEITEM item);

    // Tells of up to two items; the answer is the parent's.
    LRESULT Tell(UINT code, UINT action, HTREEITEM before, HTREEITEM now, POINT place = {});

    // Something else has to be shown. It is arranged when somebody wants to know or see it.
    void Change();

    // --- Selection and branches: treeview.cpp ---
    bool Select(HTREEITEM item, UINT how = TVC_UNKNOWN);
    void SetCaret(HTREEITEM item);
    bool Mark(HTREEITEM item);
    bool Expand(HTREEITEM item, UINT action);
    void OpenAround(HTREEITEM item);
    HWND EditLabel(HTREEITEM item);
    void EndEdit(HTREEITEM item, const char* text);

    // --- Places: places.cpp ---
    void Measure();
    int GetTextWidth(TreeItem& item, HDC dc = nullptr);
    void ForgetWidth(TreeItem& item) {
        if (std::exchange(item.width, -1) >= 0)
            fMeasured = 0;
    }
    SIZE GetSize() const;
    int GetPage() const { return std::max(1, static_cast<int>(GetSize().cy) / fRowHeight); }
    void Arrange();
    void UpdateBars();

    // Before each item there is a cell for its button or its line, at the top only if the style has
    // it.
    bool HasCellsAtTop() const;
    bool HasCell(const TreeItem& item) const {
        return item.level > 0 || (item.level == 0 && HasCellsAtTop());
    }
    bool HasButton(const TreeItem& item) const {
        return GetStyle() & TVS_HASBUTTONS && HasCell(item);
    }
    int GetStart(const TreeItem& item) const;  // behind the cell
    int GetIconStart(const TreeItem& item) const;
    int GetTextStart(const TreeItem& item) const;
    RECT GetRowPlace(const TreeItem& item) const;
    RECT GetTextPlace(TreeItem& item);
    bool GetPlace(RECT& record, bool onlyText);
    HTREEITEM FindItem(POINT place, UINT& flags);

    void ScrollTo(int top, int left);
    void Scroll(int bar, int code);
    bool Show(HTREEITEM item);
    bool ShowFirst(HTREEITEM item);
    void ShowBranch(HTREEITEM item);
    void FollowEdited();

    void Draw(HDC dc, const RECT& area) override;
    void DrawItem(HDC dc, const TreeItem& item, const Contents& contents);
    void DrawContents(HDC dc, const TreeItem& item, const Contents& contents, int x, int y);
    void DrawLines(HDC dc, const TreeItem& item, const RECT& row) const;
    void DrawPicture(HDC dc, HIMAGELIST images, int image, int x, int y, UINT state) const;
    HFONT GetItemFont(const TreeItem& item);
    HIMAGELIST MakeDragImage(HTREEITEM item);
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLORLISTBOX;
    }

    // --- The person: input.cpp ---
    bool HandleInput(UINT message, WPARAM wParam, LPARAM lParam);
    void PressKey(WPARAM key);
    bool ScrollByKey(WPARAM key);
    void GoTo(const TreeItem* item);
    void GoInwards();
    void GoOutwards();
    void OpenByPerson(HTREEITEM item, UINT action);
    void OpenAll(HTREEITEM item);
    void Type(char character);
    void Press(UINT message, POINT place);
    void DragTo(POINT place);
    void Release(POINT place);
    void ReleaseRight(POINT place);
    void OpenMenu(POINT place);
    void LetGo();

    LRESULT HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam);

    TreeItems fItems;
    HTREEITEM fCaret = nullptr;   // the selected item
    HTREEITEM fMarked = nullptr;  // where something would be dropped
    int fDeletions = 0;           // that are going on
    HIMAGELIST fImages = nullptr, fStateImages = nullptr;
    LabelEdit fLabelEdit;
    HTREEITEM fEdited = nullptr;

    bool fIsOld = false;  // what is arranged: see Change
    bool fIsArranging = false;
    int fTextHeight = 13, fRowHeight = 18, fIndent = 16;
    HFONT fBold = nullptr;
    int fTop = 0, fLeft = 0;  // a row, and pixels
    int fExtent = 0;          // of the rows that are measured
    int fMeasured = 0;
    unsigned fRowsVersion = 0;
    HTREEITEM fTopItem = nullptr;

    TypedLetters fTyped;
    UINT fHeld = 0;  // the message of the press that hasn't ended
    HTREEITEM fPressed = nullptr;
    POINT fPressedAt{};
    bool fMayEdit = false;       // a click on the selected label changes it
    HTREEITEM fAsked = nullptr;  // whose menu is open
};

}  // namespace platform
