// Combo boxes: a field whose value is typed, or chosen from a list.
//
//     VComboBox customer;
//     customer.Create(this, VRect(80, 10, 150, 200), "", customer.GetDefaultStyle() | CBS_DROPDOWN,
//     0); customer.SetDataColumns("CustomerId");           // shows the customer of the order,
//     customer.SetDataSource(&orders);
//     customer.SetDataLookupColumns("Id Name");        // by his name,
//     customer.SetDataLookupSource(&customers);        // and lets another one be chosen
//
// The height is that with the open list. Choosing fires DropDownSelectEvent on the way, and
// SelectEvent when it is final; typing fires ChangeEvent. Items are counted from 0.
#pragma once

#include <memory>

#include "varray.h"
#include "vcontrol.h"

#pragma GCC visibility push(default)

class ItemList;

class VComboBox : public VControl {
    VCLASS(VComboBox, VControl)
public:
    VComboBox();
    ~VComboBox() override;

    // --- Its items: as those of a VListBox ---

    int GetCount() const;
    int Add(const VString& text, int index = -1, void* userData = nullptr, bool sorted = true);
    int Delete(int index);
    bool DeleteAll();
    void Reset();
    int Find(const VString& text, int start = -1, bool exact = false) const;
    // The text then stands in the field, whether there is such an item or not.
    int Select(const VString& text, int start = -1);

    VString GetText(int index) const;
    int GetTextLength(int index) const;
    int GetHeight(int index) const;  // that of the field for -1
    bool SetHeight(int index, int height);
    void* GetUserData(int index) const;
    bool SetUserData(int index, void* data);

    // -1 for none.
    int GetSelected() const;
    bool SetSelected(int index);

    bool GetSort() const;
    bool SetSort(bool sort, bool recreate = true);
    VLocaleID GetLocale() const;
    bool SetLocale(const VLocaleID& locale);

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

    // --- Data: one column of the current row, with choices as in a VListBox ---

    VDataSource* GetDataSource() const;
    bool SetDataSource(VDataSource* source);
    VString GetDataColumns() const;
    bool SetDataColumns(const VString& columns);

    VDataSource* GetDataLookupSource() const;
    bool SetDataLookupSource(VDataSource* source);
    VString GetDataLookupColumns() const;
    bool SetDataLookupColumns(const VString& columns);
    bool DataFetchLookupItems();
    int DataAddLookupItem(const VDataValue& value, const VString& text, int index = -1,
                          void* userData = nullptr, bool sorted = true);
    void RemoveLookupItems();
    VDataValue GetDataLookupValue(int index) const;
    bool AllocLookup();

    void* GetRealUserData(int index) const;
    bool SetRealUserData(int index, void* data);
    bool IndirectUserData(bool records);

    // The application's variables: the items' texts, and which one is selected.
    bool SetFDXDataSource(VArray<VString>* texts);
    bool SetFDXDataSource(int* selected);

    // --- What derived classes may override ---

    VColor GetBackColor(bool resolve = false) const override;
    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    bool SetFont(const VFont& font, bool redraw = true) override;
    int GetHeight() const override;
    bool SetHeight(int height, bool repaint = true) override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    unsigned int GetTextLength() const override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;
    bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass) override;
    HWND DetachFromWindow() override;
    const char* InitializeClass() override;
    bool Move(const VRect& rectangle, bool repaint = true) override;
    bool Move(const VRect& rectangle, void*& moves) override;
    bool Move(const VPoint& corner, bool repaint = true) override;
    bool Move(const VPoint& corner, void*& moves) override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool DefaultProcess(const VMessage& message, long& result) override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool LoadWindow(VWindow* parent, const VResourceID& id, HINSTANCE module) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    bool FillDragEventData(VDragEventData& data) const override;
    bool IgnoreDeleteItem() const override;
    unsigned long GetItemUserData(unsigned long itemData) const override;
    bool FDXIn() override;
    bool FDXOut() override;

    bool DestroyEventHandler(VComboBox* source, VEventData* data);

private:
    class Binding;

    // A child window of the system's, whose right button belongs to the combo box.
    struct Child {
        HWND window = nullptr;
        VCallbackProc procedure = nullptr;
    };

    static long ChildProcedure(HWND child, UINT message, WPARAM wParam, LPARAM lParam);
    void Subclass(Child& child, HWND window);
    void ReleaseChildren();
    VRect WithDropDownHeight(const VRect& rectangle) const;
    void MoveInputContext();

    Child fField;
    Child fList;
    const std::unique_ptr<ItemList> fItems;
    std::unique_ptr<Binding> fBinding;
    VArray<VString>* fTexts = nullptr;
    int* fSelected = nullptr;
    int fTextLimit = 30000;
    int fDropDownHeight = -1;  // where the system forgets it
};

#pragma GCC visibility pop
