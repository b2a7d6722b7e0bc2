// Lists of texts or of what their program draws. A combo box has one too, in a window of the
// desktop that never gets the focus.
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
    explicit ListBox(HWND window, bool isOfCombo = false)
        : Control(window), fIsOfCombo(isOfCombo) {}
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Adapt(DWORD formerStyle, Control& replaced) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawItem(HDC dc, int index, const RECT& place);
    void DrawContents(HDC dc, const std::string& text, const RECT& place) const;
    void HaveDrawn(HDC dc, int index, const RECT& place);
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLORLISTBOX;
    }

    // --- What it is ---
    // To programs the items of a combo box are those of the whole.
    HWND GetWhole() const { return fCombo ? fCombo : window; }
    UINT GetKind() const { return fCombo ? ODT_COMBOBOX : ODT_LISTBOX; }
    HWND GetListener() const override { return fCombo ? fCombo : GetParent(window); }
    bool IsPopup() const { return GetStyle() & WS_POPUP; }
    bool IsMultiple() const { return GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL); }
    bool IsExtended() const { return GetStyle() & LBS_EXTENDEDSEL; }
    bool HasColumns() const { return GetStyle() & LBS_MULTICOLUMN; }
    bool IsDrawnByProgram() const {
        return GetStyle() & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE);
    }
    bool HasHeights() const { return GetStyle() & LBS_OWNERDRAWVARIABLE && !HasColumns(); }
    bool HasTexts() const { return !IsDrawnByProgram() || GetStyle() & LBS_HASSTRINGS; }

    // --- Items ---
    bool IsItem(int index) const { return index >= 0 && index < fItems.GetCount(); }
    void Create(const CREATESTRUCT& record);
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
    void Select(int index);  // only this one, or none
    void SelectRange(int first, int last, bool isSelected, bool onlyThese);
    void SetCaret(int index);
    LRESULT CopySelection(int most, int* indexes);
    void Tell(int code) const {
        if (fCombo || GetStyle() & LBS_NOTIFY)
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
    int FindItem(POINT place, bool& isOutside);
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
    bool HandlePopup(UINT message, POINT place);
    void PressBeside(UINT message, POINT place);

    LRESULT HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleSelection(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam);

    const bool fIsOfCombo;
    HWND fCombo = nullptr;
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
    bool fIsScrolling = false;
};

}  // namespace platform
