// Combo boxes: a field whose value is typed, or chosen from a list.
//
//     VComboBox customer;
//     const VStyle style = customer.GetDefaultStyle() | CBS_DROPDOWNLIST;
//     customer.Create(this, VRect(80, 10, 150, 200), "", style, 0);
//     customer.SetDataColumns("CustomerId");       // shows the customer of the order,
//     customer.SetDataSource(&orders);
//     customer.SetDataLookupColumns("Id Name");    // by his name,
//     customer.SetDataLookupSource(&customers);    // and lets another one be chosen
//
// Choices that the program adds itself come after these calls, since the first one deletes all
// items.
//
// By default the list is always open, below a field for any text. For such a field with a list that
// opens:
//
//     const VStyle style = (town.GetDefaultStyle() & ~CBS_SIMPLE) | CBS_DROPDOWN;
//
// The height is that with the open list. Choosing fires DropDownSelectEvent on the way, and
// SelectEvent when it is final; typing fires ChangeEvent.
//
// Where text can be typed, the field keeps it when items are deleted, one or all, and when choices
// are read again: a handler of ChangeEvent may fill the list anew. SetSelected(-1) empties the
// field.
#pragma once

#include "vitembox.h"

#pragma GCC visibility push(default)

class VComboBox : public VItemBox {
    VCLASS(VComboBox, VControl)
public:
    VComboBox();
    ~VComboBox() override;

    // Finds an item that begins with a text, and selects it. The text then stands in the field,
    // whether there is such an item or not.
    int Select(const VString& text, int start = -1);
    bool SetSelected(int index);  // -1 for none

    // --- Its field and its list ---

    VRange GetEditSelection() const;
    bool SetEditSelection(const VRange& selection);
    int GetTextLimit() const { return fTextLimit; }
    bool SetTextLimit(int limit);  // 0 for none
    void Clear();                  // deletes what is selected in the field
    bool Copy();
    void Cut();
    void Paste();
    bool Undo();

    bool GetDroppedDown() const;
    bool SetDroppedDown(bool open);
    // Whether the Down key opens the list.
    bool GetExtendedUI() const;
    bool SetExtendedUI(bool extended);

    // --- Data: one column of the current row ---

    using VControl::GetDataColumns, VControl::SetDataColumns;
    using VControl::GetDataSource, VControl::SetDataSource;
    bool AllocLookup() override;

    // The application's variables: the items' texts, and which one is selected.
    bool SetFDXDataSource(VArray<VString>* texts);
    bool SetFDXDataSource(int* selected);

    // --- What derived classes may override ---

    VStyle GetDefaultStyle() const override;
    bool SetFont(const VFont& font, bool redraw = true) override;
    bool SetText(const VString& text) override;
    bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass) override;
    HWND DetachFromWindow() override;
    const char* InitializeClass() override;
    bool Move(const VRect& rectangle, bool repaint = true) override;
    bool Move(const VRect& rectangle, void*& moves) override;
    bool Move(const VPoint& corner, bool repaint = true) override;
    bool Move(const VPoint& corner, void*& moves) override;
    bool DefaultProcess(const VMessage& message, long& result) override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool LocalProcessFocus(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    void BeginWindow() override;
    bool FillDragEventData(VDragEventData& data) const override;
    bool FDXIn() override;
    bool FDXOut() override;

private:
    class Binding;

    // A child window of the system's, whose right button belongs to the combo box.
    struct Child {
        HWND window = nullptr;
        VCallbackProc procedure = nullptr;
    };

    bool MakeBinding() override { return AllocLookup(); }
    static long ChildProcedure(HWND child, UINT message, WPARAM wParam, LPARAM lParam);
    void Subclass(Child& child, HWND window);
    void ReleaseChildren();
    VRect WithDropDownHeight(const VRect& rectangle) const;

    Child fField;
    Child fList;
    VArray<VString>* fTexts = nullptr;
    int* fSelected = nullptr;
    HWND fFormerFocus = nullptr;  // until the combo box tells that it has the focus
    int fTextLimit = 30000;
    int fDropDownHeight = -1;  // where the system forgets it
};

#pragma GCC visibility pop
