// List views: items in four views. It is one class, with a source for each topic: listview.cpp for
// its messages, and others for items, columns, places, painting and the person.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "commctrl.h"
#include "controls/blocks.h"
#include "controls/control.h"
#include "controls/header.h"
#include "controls/itemtexts.h"
#include "controls/labeledit.h"

namespace platform {

constexpr int kNoItem = -1;
constexpr int kNoImage = -2;  // I_IMAGECALLBACK asks the program

// The state images of check boxes.
constexpr UINT kUnchecked = 1 << 12;
constexpr UINT kChecked = 2 << 12;

constexpr int kMargin = 5;  // beside a text, as in the headings

// What an item has in one column.
struct ViewCell {
    std::string text;
    int image = kNoImage;
    bool asksForText = false;
};

struct ViewItem {
    ViewCell label;
    std::vector<ViewCell> cells;  // those behind the label, as far as any has been set
    SortKey key;
    LPARAM data = 0;
    UINT state = 0;  // all but the focus
    int indent = 0;
    POINT place{};  // of the picture, in the views of icons
    bool isPlaced = false;
    bool wasSelected = false;  // before the person began to draw a frame
};

class ListView : public Control {
public:
    explicit ListView(HWND window) : Control(window) {}
    ~ListView() override;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    // An item as it is shown now, with what the program was asked for.
    struct Shown {
        std::string text;
        int image;
        UINT state;
    };

    // Where the parts of an item are, counted from the corner of the window's contents. The text
    // is what can be clicked of the label, and shows the selection.
    struct Parts {
        RECT bounds, state, icon, label, text;
    };

    // --- What it is ---
    DWORD GetView() const { return GetStyle() & LVS_TYPEMASK; }
    bool IsReport() const { return GetView() == LVS_REPORT; }
    bool IsPlaced() const { return GetView() == LVS_ICON || GetView() == LVS_SMALLICON; }
    // Whether places follow from the numbers of the items.
    bool IsCounted() const { return !IsPlaced() || (GetStyle() & LVS_AUTOARRANGE && !fIsMoved); }
    bool IsSingle() const { return GetStyle() & LVS_SINGLESEL; }
    bool IsDrawnByProgram() const { return IsReport() && GetStyle() & LVS_OWNERDRAWFIXED; }
    bool HasFullRows() const { return IsReport() && fExtended & LVS_EX_FULLROWSELECT; }
    bool Has(int index) const { return index >= 0 && index < fItems.GetCount(); }
    void Create();
    void Adapt(DWORD formerStyle, Control& replaced) override;
    void ChangeStyle(const STYLESTRUCT& change);
    DWORD SetExtended(DWORD mask, DWORD style);
    LRESULT Tell(UINT code, int index, int column = 0, POINT place = {});

    // --- Items ---
    int Insert(const LVITEM& item);
    bool Delete(int index);
    void DeleteAll();
    bool Get(LVITEM& item);
    bool Set(const LVITEM& item);
    static void SetText(ViewCell& cell, const char* text);
    ViewCell* FindCell(int index, int column);
    ViewCell& MakeCell(int index, int column);
    Shown Show(int index, int column, UINT parts = LVIF_TEXT | LVIF_IMAGE | LVIF_STATE);
    int CopyText(int index, LVITEM& item);
    void Follow(int index, int by);  // items have come or gone there
    int Find(int start, const LVFINDINFO& wanted);
    int FindText(int start, const std::string& text, bool isWhole, bool goesRound);
    int FindNext(int start, UINT flags);
    bool Sort(PFNLVCOMPARE compare, LPARAM value);
    void Reorder(const std::vector<int>& order);
    void Change();  // something will have to be laid out and painted

    // --- Selection ---
    UINT GetState(int index) { return fItems[index].state | (index == fFocus ? LVIS_FOCUSED : 0); }
    bool SetState(int index, UINT state, UINT mask);
    bool SetAllStates(UINT state, UINT mask);
    int FindSelected(int start);
    void SelectOnly(int first, int last, int focus);
    void MoveTo(int index, bool withShift, bool withControl);

    // --- Columns ---
    int InsertColumn(int index, const LVCOLUMN& column);
    bool DeleteColumn(int index);
    bool GetColumn(int index, LVCOLUMN& column) const;
    bool SetColumn(int index, const LVCOLUMN& column);
    bool SetColumnWidth(int index, int width);
    int MeasureColumn(int index);
    HWND NeedHeader();
    void PlaceHeader();
    LRESULT HearHeader(const NMHEADER& record);

    // --- Places: on a sheet, of which the window shows a part ---
    void Measure();
    void MeasureCells();
    int MeasureText(const std::string& text);
    void Refresh();
    std::vector<int> GetIconOrder();
    void PlaceIcons(int width, int height);
    void Arrange(WPARAM how);
    void Move(int index, POINT place);
    void FitBars();
    void UpdateBars();
    SIZE GetRoom(bool withBars = false) const;  // for items, below the headings
    RECT GetSheet();
    bool FillsColumns() const;
    int GetLine() const;              // the items of a column, or of a row
    int GetPicturesWidth(int index);  // in front of a label
    RECT GetCell(int index);          // on the sheet
    Parts GetParts(int index, bool isWhole = false);
    std::string BreakLabel(const std::string& text, bool isWhole);
    void PlaceLabel(Parts& parts, const std::string& text, bool isWhole);
    bool GetRect(int index, RECT& rect);
    std::pair<int, int> GetRange(const RECT& area);  // the items there can be, on the sheet
    UINT HitItem(int index, POINT place);
    int HitTest(POINT place, UINT& flags);
    int FindBeside(int index, UINT direction);
    int FindNearest(POINT place, UINT direction, int except);
    int GetTop() const;
    int GetPage();
    void ScrollTo(POINT origin);
    void ScrollBy(int bar, int code);
    bool EnsureVisible(int index, bool isPartEnough);
    void RedrawItem(int index);
    RECT ToWindow(RECT sheet) const;
    POINT ToSheet(POINT window) const;

    // --- Painting ---
    HBRUSH AskForColors(HDC dc) const override;
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLORLISTBOX;
    }
    void Draw(HDC dc, const RECT& area) override;
    void DrawItem(HDC dc, int index);
    void DrawCells(HDC dc, int index, const RECT& row);
    void DrawState(HDC dc, const RECT& place, UINT state) const;
    void DrawImage(HDC dc, const RECT& place, const Shown& shown) const;
    void DrawLabel(HDC dc, const std::string& text, RECT place, bool isWhole);
    HIMAGELIST CreateDragImage(int index, POINT* corner);
    HIMAGELIST GetImages() const {
        return fImages[GetView() == LVS_ICON ? LVSIL_NORMAL : LVSIL_SMALL];
    }

    // --- The person ---
    void PressKey(WPARAM key, LPARAM flags);
    void PressSpace();
    void Type(char letter);
    void Press(POINT place, int button, bool isSecond);
    void PressItem(int index, UINT flags);
    void MovePointer(POINT place);
    void Release(POINT place, int button);
    void GiveUp();
    void Toggle(int index);
    void BeginFrame();
    RECT GetFrame() const;
    void DrawFrameTo(POINT place);
    void Track(int index);
    void HandleTimer(UINT_PTR timer);
    void OpenContextMenu(LPARAM place) const;

    // --- Label editing ---
    HWND EditLabel(int index);
    RECT GetEditedPlace();
    void EndEdit(const char* text);

    LRESULT HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleColumns(UINT message, WPARAM wParam, LPARAM lParam);

    Blocks<ViewItem> fItems;
    int fSelected = 0;      // how many
    int fFocus = kNoItem;   // what the keys move
    int fAnchor = kNoItem;  // where a range began
    int fPointedAt = kNoItem;
    int fEdited = kNoItem;
    UINT fAsked = 0;  // states that the program keeps
    DWORD fExtended = 0;

    HWND fHeader = nullptr;
    std::shared_ptr<Headings> fColumns = std::make_shared<Headings>();

    HIMAGELIST fImages[3]{};
    COLORREF fBack = CLR_DEFAULT, fText = CLR_DEFAULT, fTextBack = CLR_DEFAULT;
    HBRUSH fBrush = nullptr;

    HDC fRuler = nullptr;  // measures texts
    int fTextHeight = 13, fRowHeight = 18;
    SIZE fImage{}, fCell{};
    int fWidest = 0;            // of all labels; 0 while unknown
    int fCellWidth = 0;         // as the program wants it; 0 for what the texts need
    POINT fOrigin{};            // of the sheet, the pixel in the corner
    RECT fSheet{};              // of icons
    int fAcross = 1;            // icons in a row, or in a column
    bool fIsMoved = false;      // any icon, by the program or the person
    bool fIsArranging = false;  // all of them, at the next layout
    int fHeaderHeight = 0;
    bool fIsOld = false;  // the layout
    bool fIsFitting = false;

    struct {
        int button = 0;  // VK_; 0 while none is held
        POINT place{};
        int item = kNoItem;
        bool isSecond = false;
        bool selectsAtEnd = false;  // only the item, unless it is dragged,
        bool togglesAtEnd = false;  // or not any more
        bool mayEdit = false;
    } fPress;
    bool fHasFrame = false;
    RECT fFrame{};  // on the sheet, from where the person began
    TypedLetters fLetters;
    LabelEdit fLabel;
};

}  // namespace platform
