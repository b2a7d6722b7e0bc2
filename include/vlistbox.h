// List boxes: one column of texts to choose from.
//
//     VListBox customers;
//     customers.Create(this, VRect(10, 10, 150, 200));
//     customers.SetDataColumns("Name");
//     customers.SetDataTrackRow(true);    // choosing a customer takes the source there
//     customers.SetDataSource(&source);   // an item for each row
//
// SelectEvent tells that the person has chosen something, and DoubleClickEvent the obvious. Items
// are counted from 0.
#pragma once

#include <memory>

#include "varray.h"
#include "vcontrol.h"

#pragma GCC visibility push(default)

class ItemList;
class LookupBinding;
class RowsBinding;

class VListBox : public VControl {
    VCLASS(VListBox, VControl)
public:
    VListBox();
    ~VListBox() override;

    // --- Its items ---

    int GetCount() const;

    // Inserts an item at an index. Without one it goes where it belongs in a sorted list, or to the
    // end. The result is its index, or negative when it isn't there.
    int Add(const VString& text, int index = -1, void* userData = nullptr, bool sorted = true);
    // How many are left; negative when there is no such item. DeleteItemEvent tells of items that
    // have user data.
    int Delete(int index);
    bool DeleteAll();
    void Reset();  // the same

    // The first item behind a place that is the text, or begins with it, in any letter case; the
    // search goes on from the start. Negative for none.
    int Find(const VString& text, int start = -1, bool exact = false) const;
    // Finds an item that begins with the text, and selects it.
    int Select(const VString& text, int start = -1);

    VString GetText(int index) const;  // null when it is empty or isn't there
    int GetTextLength(int index) const;
    int GetHeight(int index) const;
    bool SetHeight(int index, int height);

    // --- What is selected ---

    // In lists where only one item can be: -1 for none.
    int GetSelected() const;
    bool SetSelected(int index);
    // In the others: one of them, or all for -1.
    bool GetSelected(int index) const;
    bool SetSelected(int index, bool selected);
    int GetSelectedCount() const;
    VArray<int> GetSelectedList() const;  // in both

    // --- How they are shown ---

    bool GetSort() const;
    bool SetSort(bool sort, bool recreate = true);
    int GetTopIndex() const;  // the first item that can be seen
    bool SetTopIndex(int index);
    // How far the list can be scrolled sideways; -1 as far as its texts need.
    int GetHorizontalExtent() const;
    bool SetHorizontalExtent(int extent);
    // In lists of several columns; -1 until it is set.
    int GetColumnWidth() const { return fColumnWidth; }
    bool SetColumnWidth(int width);
    // By whose order the list is sorted.
    VLocaleID GetLocale() const;
    bool SetLocale(const VLocaleID& locale);

    // The item at or next to a point of the client area; -1 outside of that.
    int Retrieve(const VPoint& point) const;

    // Lets the person bring the items into another order by dragging them.
    bool MakeDraggable();

    // --- Data ---
    //
    // The list shows either the rows of a source or, bound as a lookup, choices for one column of
    // the current row. That is decided before anything else of this is set.

    bool GetDataBindAsLookup() const { return fIsLookup; }
    bool SetDataBindAsLookup(bool lookup);

    VDataSource* GetDataSource() const;
    bool SetDataSource(VDataSource* source);
    // One column, and of rows perhaps a second one, whose numbers become the items' user data.
    VString GetDataColumns() const;
    bool SetDataColumns(const VString& columns);

    // Whether the selected item and the source's current row are always the same. Only where one
    // item can be selected.
    bool GetDataTrackRow() const;
    bool SetDataTrackRow(bool trackRow);

    // Where the choices come from: a column with the values to be stored, and perhaps another one
    // with their texts. They are read whenever either source opens. Other choices may be added.
    VDataSource* GetDataLookupSource() const;
    bool SetDataLookupSource(VDataSource* source);
    VString GetDataLookupColumns() const;
    bool SetDataLookupColumns(const VString& columns);
    bool DataFetchLookupItems();
    int DataAddLookupItem(const VDataValue& value, const VString& text, int index = -1,
                          void* userData = nullptr, bool sorted = true);
    void RemoveLookupItems();
    VDataValue GetDataLookupValue(int index) const;

    bool AllocDTColumn();
    bool AllocLookup();

    // What the system keeps for an item: the user data, or the list's own record of it. Lists that
    // show data have records. Changing that deletes all items.
    void* GetRealUserData(int index) const;
    bool SetRealUserData(int index, void* data);
    bool IndirectUserData(bool records);

    // The application's variables: the items' texts, the selected ones, the only selected one, and
    // whether there are several columns.
    bool SetFDXDataSource(VArray<VString>* texts);
    bool SetFDXDataSource(VArray<int>* selected);
    bool SetFDXDataSource(int* selected);
    bool SetFDXDataSource(bool* hasColumns);

    // --- What derived classes may override ---

    VColor GetBackColor(bool resolve = false) const override;
    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    int GetHeight() const override;
    bool SetHeight(int height, bool repaint = true) override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    unsigned int GetTextLength() const override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;
    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool WantsDragMessage(unsigned long button) const override;
    bool FillDragEventData(VDragEventData& data) const override;
    bool IgnoreDeleteItem() const override;
    unsigned long GetItemUserData(unsigned long itemData) const override;
    bool FDXIn() override;
    bool FDXOut() override;

    // Of an item.
    virtual bool SetUserData(int index, void* data);
    virtual void* GetUserData(int index) const;

    bool DestroyEventHandler(VListBox* source, VEventData* data);
    bool DragEnterHandler(VListBox* source, VDragEventData* data);
    bool DragOverHandler(VListBox* source, VDragEventData* data);
    bool DragLeaveHandler(VListBox* source, VDragEventData* data);
    bool DragDropHandler(VListBox* source, VDragEventData* data);
    bool DragEndHandler(VListBox* source, VDragEventData* data);

private:
    class Rows;
    struct Variables;

    bool HasMultipleSelection() const;
    Variables& GetVariables();
    void NoteChoice();
    bool DragItem(const VMessage& message);
    int FindDropIndex(const VPoint& screenPoint) const;

    const std::unique_ptr<ItemList> fItems;
    std::unique_ptr<Rows> fRows;
    std::unique_ptr<LookupBinding> fLookup;
    std::unique_ptr<Variables> fVariables;
    int fColumnWidth = -1;
    int fDraggedItem = -1;
    bool fIsLookup = false;
    bool fIsDragList = false;
};

#pragma GCC visibility pop
