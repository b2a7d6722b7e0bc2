// Lists of texts or of what their program draws. Those of combo boxes are in combolist.cpp.
#pragma once

#include <string>
#include <vector>

#include "controls/blocks.h"
#include "controls/control.h"
#include "controls/itemtexts.h"

namespace platform {

constexpr int kNone = -1;

struct ListItem {
    std::string text;
    SortKey key;
    ULONG_PTR data = 0;
    int height = 0;  // of its own, in lists of different heights
    bool isSelected = false;
};

class ListBox : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Adapt(DWORD formerStyle, Control& replaced) override;

protected:
    // What programs take it for, and whose items they are.
    virtual HWND GetWhole() const { return window; }
    virtual UINT GetKind() const { return ODT_LISTBOX; }
    // Whether the keys are for it, which its selection shows.
    virtual bool IsUsed() const { return HasFocus(); }

    bool IsItem(int index) const { return index >= 0 && index < fItems.GetCount(); }
    int FindItem(POINT place, bool& isOutside);  // the nearest one
    void Select(int index);                      // only this one, or none

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawItem(HDC dc, int index, const RECT& place);
    void DrawContents(HDC dc, const std::string& text, const RECT& place) const;
    void HaveDrawn(HDC dc, int index, const RECT& place);
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLORLISTBOX;
    }

    // --- What it is ---
    bool IsMultiple() const { return GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL); }
    bool IsExtended() const { return GetStyle() & LBS_EXTENDEDSEL; }
    bool HasColumns() const { return GetStyle() & LBS_MULTICOLUMN; }
    bool IsDrawnByProgram() const {
        return GetStyle() & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE);
    }
    bool HasHeights() const { return GetStyle() & LBS_OWNERDRAWVARIABLE && !HasColumns(); }
    bool HasTexts() const { return !IsDrawnByProgram() || GetStyle() & LBS_HASSTRINGS; }

    // --- Items ---
    void Create();
    int AskForHeight(int index, ULONG_PTR data) const;
    LRESULT Add(LPARAM content);
    LRESULT Insert(int index, LPARAM content, SortKey key = {});
    bool ComesAfter(const ListItem& item, int index, ULONG_PTR data) const;
    LRESULT Delete(int index);
    void TellDeletion(int index);
    void Reset();
    LRESULT CopyText(int index, char* buffer);
    int Find(int after, LPARAM content, bool isExact);
    void Change();

    // --- Selection ---
    bool IsSelected(int index) {
        return IsMultiple() ? fItems[index].isSelected : index == fSelected;
    }
    void SelectRange(int first, int last, bool isSelected, bool onlyThese);
    void SetCaret(int index);
    LRESULT CopySelection(int most, int* indexes);
    void Tell(int code) const {
        if (GetStyle() & LBS_NOTIFY)
            Notify(code);
    }

    // --- Place ---
    void Measure();
    int GetHeight(int index) { return HasHeights() ? fItems[index].height : fItemHeight; }
    SIZE GetSize() const;
    int GetRows() const { return std::max(1, static_cast<int>(GetSize().cy) / fItemHeight); }
    int GetColumnWidth() const { return fColumnWidth ? fColumnWidth : 90; }
    int GetPage();  // the items that are seen whole
    int GetLastTop();
    int GetTopFor(int last);  // where a page begins that ends with an item
    RECT GetPlace(int index);
    void ScrollTo(int top, int left);
    void Show(int index);
    void UpdateBars();
    void FitHeight();
    void Scroll(int bar, int code);

    // --- The person ---
    void PressKey(WPARAM key);
    void MoveTo(int index, bool withShift = false, bool withControl = false);
    void PressSpace();
    void Type(char character);
    bool AskForItem(UINT message, WPARAM key);
    void Press(POINT place, bool isSecond);
    void DragTo(POINT place);
    void Release(POINT place);

    LRESULT HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleSelection(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam);

    Blocks<ListItem> fItems;
    int fSelected = kNone;  // where only one can be
    int fCaret = kNone;     // what the keys move
    int fAnchor = kNone;    // where a range began
    LCID fOrder = GetSystemDefaultLCID();

    int fTextHeight = 13, fItemHeight = 18;
    int fTop = 0, fLeft = 0;  // the first visible item, and pixels
    int fExtent = 0, fColumnWidth = 0;
    std::vector<int> fTabs;  // in pixels
    DWORD fBars = 0;         // those that hide while there is nothing to scroll, too
    bool fAreBarsOld = false;
    bool fIsFitting = false;

    TypedLetters fTyped;
    bool fIsHeld = false;    // by the pointer
    bool fIsSecond = false;  // the second press of a double click
    bool fSelects = true;    // what dragging does to the items on its way
};

}  // namespace platform
