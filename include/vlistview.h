// List views: items with a text and an image, as icons or, as a report, in rows with columns.
//
//     VListView orders;
//     const VStyle style = orders.GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL;
//     orders.Create(this, VRect(10, 10, 400, 200), "", style, 0);
//     orders.SetSpecialStyle(LVS_EX_FULLROWSELECT);  // clicks select rows in all columns
//     orders.SetDataColumns("Number Customer Amount");
//     orders.SetDataTrackRow(true);        // the selected order is the source's current row
//     orders.SetDataSource(&source);       // shows all of them, under the columns' names
//
// What people do fires ClickEvent, DoubleClickEvent (Enter, too), ColumnClickEvent and ChangeEvent.
// Items and columns are counted from 0; the first column has the items' own text.
#pragma once

#include <algorithm>
#include <memory>

#include "varray.h"
#include "vcontrol.h"
#include "vstring.h"

class ItemRecords;

#pragma GCC visibility push(default)

enum class VLVViewType : int { Icon, Report, SmallIcon, List };
enum class VLVAlignment : int { Default, Left, Top };
enum class VLVImageListType : int { Normal, Small, State };
enum class VLVColumnAlignment : int { Left, Right, Center };
enum class VLVRectType : int { Label, Icon, Selection, Item };

// ClickEvent, DoubleClickEvent, ColumnClickEvent, InsertItemEvent, and ChangeEvent, which alone has
// the states.
struct VListViewEventData : VEventData {
    int item = -1;  // none
    int subItem = 0;
    unsigned int newState = 0;  // LVIS_ flags
    unsigned int oldState = 0;
    unsigned int changed = 0;  // LVIF_ flags
    VPoint point;
};

// NeedItemTextEvent, which asks for the image of an item that was added without one. It asks for a
// text only where the program has set LPSTR_TEXTCALLBACK by a message of the system: the handler
// fills the buffer, or has the pointer lead to a text that stays there until the next event.
// BeginLabelEditEvent, where a result other than 0 keeps the person from editing, and
// EndLabelEditEvent, whose text is what was typed, or null when that was given up.
struct VListViewItemEventData : VEventData {
    unsigned int mask = 0;  // LVIF_ flags: what is asked for
    int item = -1;
    int subItem = 0;
    unsigned int state = 0;
    unsigned int stateMask = 0;
    char* text = nullptr;
    int textCapacity = 0;
    int image = -1;
    void* userData = nullptr;
};

class VListView : public VControl {
    VCLASS(VListView, VControl)
public:
    // Orders two items by their user data: negative when the first one comes first.
    using Comparison = int (*)(void* first, void* second, VListView* list);

    VListView();
    ~VListView() override;

    // --- How it looks ---

    VLVViewType GetView() const;
    bool SetView(VLVViewType view, bool refresh = true);
    VLVAlignment GetIconAlignment() const;
    bool SetIconAlignment(VLVAlignment alignment);  // to the left or the top
    bool Arrange(VLVAlignment alignment = VLVAlignment::Default);
    bool Redraw(int first, int last, bool update = false);
    bool GetShowHeaders() const;
    bool SetShowHeaders(bool show);

    // The system's further styles of list views, LVS_EX_ flags; all of them are set for a mask of
    // 0. Others than the default ones are set when the window is there.
    VStyle GetSpecialStyle() const;
    bool SetSpecialStyle(VStyle style, VStyle mask = 0);
    static VStyle GetDefaultSpecialStyle();
    static void SetDefaultSpecialStyle(VStyle style);

    // The lists must outlive the view.
    VImageList* GetImageList(VLVImageListType type) const;
    bool SetImageList(VImageList* list, VLVImageListType type);

    // --- Items ---

    int GetCount(bool refresh = false) const;
    bool SetCount(int count);  // makes room for so many

    // Adds an item at an index, or at the end, with the texts of its further columns. An image of
    // -1 is asked for when it is needed. The result is the item's index, or -1.
    template <class... Texts>
    int Add(const VString& text, int image = -1, short stateImage = 0, int index = -1,
            void* userData = nullptr, int subItemCount = 0, const Texts&... subItems) {
        const VString texts[] = {VString(), VString(subItems)...};
        return Insert(text, image, stateImage, index, userData, texts + 1,
                      std::min<int>(subItemCount, sizeof...(subItems)));
    }
    // Up to the second one, if that is behind the first.
    bool Delete(int first, int last = -1);
    bool DeleteAll();

    VString GetText(int index, int subItem = 0) const;
    // With `writeBack` the text counts as typed, and goes to the data source.
    bool SetText(int index, const VString& text, int subItem = 0, bool writeBack = false);
    int GetImageIndex(int index) const;  // -1 for none
    bool SetImageIndex(int index, int image);
    int GetStateImageIndex(int index) const;
    bool SetStateImageIndex(int index, int image);
    unsigned int GetState(int index, unsigned int mask) const;  // LVIS_ flags
    bool SetState(int index, unsigned int state, unsigned int mask);
    void* GetUserData(int index) const;
    bool SetUserData(int index, void* data);

    // The next item behind an index that fits the LVNI_ flags, the item at a point of the client
    // area, or -1; and all that fit.
    int Retrieve(int start, unsigned int flags) const;
    int Retrieve(const VPoint& point) const;
    VArray<unsigned long> RetrieveMultiple(unsigned int flags) const;
    int GetSelectedCount() const;

    int GetTopIndex() const;
    // How many fit into the window, and one more with `partial` if it shows in part.
    int GetVisibleCount(bool partial = false) const;
    bool EnsureIsVisible(int index, bool entirely = true);
    // Lets the person change an item's text; the field, or null. Once a data source has read its
    // rows again, a new field takes its place. Where others have changed the text meanwhile, theirs
    // stays, and the person hears a beep.
    HWND EditLabel(int index);

    bool GetPosition(int index, VPoint& point) const;
    bool GetPosition(int index, int& x, int& y) const;
    bool SetPosition(int index, const VPoint& point);
    bool SetPosition(int index, int x, int y);
    VRect GetRectangle(int index, VLVRectType type) const;

    // Calls a member function for each item until it returns false; what it returned last.
    template <class Object, class Data>
    bool Enumerate(Object* object, bool (Object::*function)(VListView*, int, Data), Data data) {
        bool goesOn = true;
        for (int i = 0; goesOn && i < GetCount(true); ++i)
            goesOn = (object->*function)(this, i, data);
        return goesOn;
    }

    bool Sort(Comparison comparison);
    template <class Object>
    bool Sort(Object* object, int (Object::*comparison)(void*, void*, VListView*)) {
        struct Order {
            Object* object;
            int (Object::*comparison)(void*, void*, VListView*);
        } order{object, comparison};
        return SortBy(
            [](void* first, void* second, VListView* list, void* context) {
                const auto& by = *static_cast<Order*>(context);
                return (by.object->*by.comparison)(first, second, list);
            },
            &order);
    }

    // --- Columns ---

    // At an index or at the end. A width of -1 is left to the system, and -2 is that of the title.
    // The result is its index, or -1. Columns show the items' texts of the same number; the last
    // argument is only noted.
    int AddColumn(const VString& text, int index = -1, int width = -2,
                  VLVColumnAlignment alignment = VLVColumnAlignment::Left, int subItem = -1);
    bool DeleteColumn(int index);
    bool DeleteAllColumns();
    int GetColumnCount() const;
    VLVColumnAlignment GetColumnAlignment(int index) const;
    bool SetColumnAlignment(int index, VLVColumnAlignment alignment);
    int GetColumnWidth(int index) const;
    bool SetColumnWidth(int index, int width);  // -1 for that of its texts, -2 with the title
    VString GetColumnText(int index) const;
    bool SetColumnText(int index, const VString& text);

    // --- Data: rows of a source, in a report ---

    using VControl::GetDataColumns, VControl::SetDataColumns;
    using VControl::GetDataSource, VControl::SetDataSource;
    // Whether the selected item and the source's current row are always the same. Only where one
    // item can be selected.
    bool GetDataTrackRow() const;
    bool SetDataTrackRow(bool trackRow);
    // Of long results so many rows are kept, and so many more fetched when the person comes near to
    // an end of them: a quarter, unless the program sets another number, and at most a third. 0
    // keeps all.
    int32_t GetDataKeptRows() const;
    bool SetDataKeptRows(int32_t rows);
    int32_t GetDataGuardRows() const;
    bool SetDataGuardRows(int32_t rows);
    // Whether the view makes its columns from those of the source. What the person or the program
    // then does to them lasts until the source opens with others.
    bool GetDataAutoHeaders() const { return fHasAutoHeaders; }
    bool SetDataAutoHeaders(bool on);
    bool AllocDTTable();

    // What the system keeps for an item: the user data, or the view's own record of it. Views that
    // show data have records. Changing that deletes all items.
    void* GetRealUserData(int index) const;
    bool SetRealUserData(int index, void* data);
    bool IndirectUserData(bool records);

    // --- What derived classes may override ---

    VColor GetBackColor(bool resolve = false) const override;
    bool SetBackColor(const VColor& color) override;
    bool SetForeColor(const VColor& color) override;
    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    VRect GetRectangle(bool screen = false) const override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;
    bool Destroy() override;
    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool WantsDragMessage(unsigned long button) const override;
    bool FillDragEventData(VDragEventData& data) const override;

    VImageList CreateDragImage(int index, VPoint* origin = nullptr) const;

    bool CreateEventHandler(VListView* source, VEventData* data);
    bool DestroyEventHandler(VListView* source, VEventData* data);
    bool ScrollbarEventHandler(VListView* source, VScrollBarEventData* data);
    bool ContextMenuEventHandler(VWindow* source, VContextMenuEventData* data);  // of the parent
    bool DragEnterHandler(VListView* source, VDragEventData* data);
    bool DragOverHandler(VListView* source, VDragEventData* data);
    bool DragLeaveHandler(VListView* source, VDragEventData* data);

private:
    class Rows;
    using OrderedBy = int (*)(void* first, void* second, VListView* list, void* context);

    bool MakeBinding() override { return AllocDTTable(); }
    long Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const;
    int Insert(const VString& text, int image, short stateImage, int index, void* userData,
               const VString* subItems, int subItemCount);
    bool SortBy(OrderedBy comparison, void* context);
    void SendColors();
    int FindRow(int y) const;
    void FindClickedItem(VEventID event, VListViewEventData& data) const;
    bool BeginLabelEdit(unsigned long lParam, long& result);
    bool EndLabelEdit(unsigned long lParam, long& result);
    bool AskForItem(unsigned long lParam);
    void HighlightDrop(int item, VDragEventData& data);

    const std::unique_ptr<ItemRecords> fRecords;  // in the place of user data, where rows are shown
    std::unique_ptr<Rows> fRows;
    VImageList* fImageLists[3] = {};
    int fDropItem = -1;
    bool fHasAutoHeaders = true;
    bool fIsEmptied = false;  // it has told of all its items
};

#pragma GCC visibility pop
