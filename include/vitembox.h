// What list boxes and combo boxes have in common: their items. See vlistbox.h and vcombobox.h.
#pragma once

#include <memory>

#include "varray.h"
#include "vcontrol.h"

class ItemRecords;
class LookupBinding;
struct ItemRecord;

#pragma GCC visibility push(default)

// Items are counted from 0. SelectEvent tells that the person has chosen one.
class VItemBox : public VControl {
public:
    ~VItemBox() override;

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

    VString GetText(int index) const;  // null when it is empty or isn't there
    int GetTextLength(int index) const;
    int GetHeight(int index) const;  // in a combo box that of the field for -1
    bool SetHeight(int index, int height);
    virtual void* GetUserData(int index) const;
    virtual bool SetUserData(int index, void* data);

    // The selected one, where only one can be: -1 for none.
    int GetSelected() const;

    bool GetSort() const;
    bool SetSort(bool sort, bool recreate = true);
    // By whose order the list is sorted.
    VLocaleID GetLocale() const;
    bool SetLocale(const VLocaleID& locale);

    // --- Choices for a column of a data source ---

    // Where they come from: a column with the values to be stored, and perhaps another one with
    // their texts. They are read whenever either source opens. Other choices may be added, but only
    // afterwards: the control's first call for data, such as SetDataColumns, deletes all items.
    VDataSource* GetDataLookupSource() const;
    bool SetDataLookupSource(VDataSource* source);
    VString GetDataLookupColumns() const;
    bool SetDataLookupColumns(const VString& columns);
    bool DataFetchLookupItems();
    int DataAddLookupItem(const VDataValue& value, const VString& text, int index = -1,
                          void* userData = nullptr, bool sorted = true);
    void RemoveLookupItems();
    VDataValue GetDataLookupValue(int index) const;
    // Makes the control's data targets for them when there are none yet.
    virtual bool AllocLookup() = 0;

    // What the system keeps for an item: the user data, or the control's own record of it. Lists
    // that show data have records. Changing that deletes all items.
    void* GetRealUserData(int index) const;
    bool SetRealUserData(int index, void* data);
    bool IndirectUserData(bool records);

    // --- The window's own, which share their names with those of items ---

    int GetHeight() const override;
    bool SetHeight(int height, bool repaint = true) override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    unsigned int GetTextLength() const override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;

    VColor GetBackColor(bool resolve = false) const override;
    VStyle GetDefaultExtendedStyle() const override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool IgnoreDeleteItem() const override;
    unsigned long GetItemUserData(unsigned long itemData) const override;

    bool DestroyEventHandler(VItemBox* source, VEventData* data);

protected:
    // The system knows the items of both by different messages.
    struct Messages;
    static const Messages kListBox, kComboBox;

    explicit VItemBox(const Messages& messages);

    long Send(unsigned int message, unsigned long wParam = 0, long lParam = 0) const {
        return FastSendMessage(message, wParam, lParam);
    }

    // -1 for none. A data source doesn't hear of it.
    bool SelectItem(int index);
    // Puts an item at another place, or gives it another text, without anybody noticing. It stays
    // selected.
    void MoveItem(int index, int place, const VString& text);

    // All items at once.
    bool SetTexts(const VArray<VString>& texts);
    VArray<VString> GetTexts() const;

    // Takes all items out, and what stands in the field of a combo box, and tells nobody. False
    // when the control is gone after that.
    bool RemoveItems();

    // Null while there are no records.
    ItemRecord* GetRecord(int index) const;

    std::unique_ptr<LookupBinding> fLookup;

private:
    friend class LookupBinding;

    int AddItem(const VString& text, int index, bool sorted);
    bool TellOfDeletion(int index);

    const Messages& fMessages;
    const std::unique_ptr<ItemRecords> fRecords;
    bool fHasUserData = false;
    bool fIsDeleting = false;  // what the list has told of, or what nobody is to hear of
};

#pragma GCC visibility pop
