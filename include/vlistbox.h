// List boxes: one column of texts to choose from.
//
//     VListBox customers;
//     customers.Create(this, VRect(10, 10, 150, 200));
//     customers.SetDataColumns("Name");
//     customers.SetDataTrackRow(true);    // choosing a customer takes the source there
//     customers.SetDataSource(&source);   // an item for each row
//
// SelectEvent tells that the person has chosen something, and DoubleClickEvent that it was clicked
// twice.
#pragma once

#include <memory>

#include "vitembox.h"

#pragma GCC visibility push(default)

class VListBox : public VItemBox {
    VCLASS(VListBox, VControl)
public:
    VListBox();
    ~VListBox() override;

    // Finds an item that begins with a text, and selects it.
    int Select(const VString& text, int start = -1);

    // --- What is selected ---

    // In lists where only one item can be: -1 for none.
    using VItemBox::GetSelected;
    bool SetSelected(int index);
    // In the others: one of them, or all for -1.
    bool GetSelected(int index) const;
    bool SetSelected(int index, bool selected);
    int GetSelectedCount() const;
    VArray<int> GetSelectedList() const;  // in both

    // --- How they are shown ---

    int GetTopIndex() const;  // the first item that can be seen
    bool SetTopIndex(int index);
    // How far the list can be scrolled sideways; -1 as far as its texts need.
    int GetHorizontalExtent() const;
    bool SetHorizontalExtent(int extent);
    // In lists of several columns; -1 until it is set.
    int GetColumnWidth() const { return fColumnWidth; }
    bool SetColumnWidth(int width);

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

    using VControl::GetDataSource, VControl::SetDataSource;
    // One column, and of rows perhaps a second one, whose numbers become the items' user data.
    using VControl::GetDataColumns, VControl::SetDataColumns;

    // Whether the selected item and the source's current row are always the same. Only where one
    // item can be selected.
    bool GetDataTrackRow() const;
    bool SetDataTrackRow(bool trackRow);

    bool AllocDTColumn();
    bool AllocLookup() override;

    // The application's variables: the items' texts, the selected ones, the only selected one, and
    // whether there are several columns.
    bool SetFDXDataSource(VArray<VString>* texts);
    bool SetFDXDataSource(VArray<int>* selected);
    bool SetFDXDataSource(int* selected);
    bool SetFDXDataSource(bool* hasColumns);

    // --- What derived classes may override ---

    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    void CopyWindowData(HWND from, HWND to) override;
    bool WantsDragMessage(unsigned long button) const override;
    bool FillDragEventData(VDragEventData& data) const override;
    bool FDXIn() override;
    bool FDXOut() override;

    bool DragEnterHandler(VListBox* source, VDragEventData* data);
    bool DragOverHandler(VListBox* source, VDragEventData* data);
    bool DragLeaveHandler(VListBox* source, VDragEventData* data);
    bool DragDropHandler(VListBox* source, VDragEventData* data);
    bool DragEndHandler(VListBox* source, VDragEventData* data);

private:
    class Rows;
    struct Variables;

    bool MakeBinding() override { return fIsLookup ? AllocLookup() : AllocDTColumn(); }
    bool HasMultipleSelection() const;
    Variables& GetVariables();
    void NoteChoice();
    bool DragItem(const VMessage& message);
    int FindDropIndex(const VPoint& screenPoint) const;

    std::unique_ptr<Rows> fRows;
    std::unique_ptr<Variables> fVariables;
    int fColumnWidth = -1;
    int fDraggedItem = -1;
    bool fIsLookup = false;
    bool fIsDragList = false;
};

#pragma GCC visibility pop
