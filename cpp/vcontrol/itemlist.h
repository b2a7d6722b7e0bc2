// The items of list and combo boxes, which the system knows by different messages, and what is kept
// beside each item in lists that show data.
#pragma once

#include <vector>

#include "varray.h"
#include "vcontrol.h"
#include "vdatavalue.h"
#include "vlist.h"
#include "vstring.h"

// Stands in the place of the value that the program gives an item, and holds it.
struct ItemRecord : vllist_node {
    int32_t row = 0;   // of the source; 0 for one that is being added
    VDataValue value;  // what choosing the item stores, if it isn't the text
    bool hasValue = false;
    bool isLookup = false;  // it came from a source of choices
    void* userData = nullptr;
};

class ItemRecords {
public:
    ItemRecords() = default;
    ItemRecords(const ItemRecords&) = delete;
    ~ItemRecords();

    ItemRecord* Add();
    void Delete(ItemRecord* record);

private:
    vllist_header fRecords;
};

class ItemList {
public:
    struct Messages {
        UINT controlType;  // an ODT_ code
        VStyle sorted, drawnByOwner;
        UINT count, add, insert, remove, reset;
        UINT find, findExact;
        UINT text, textLength, data, setData, height, setHeight;
        UINT selection, select;
        UINT locale, setLocale;
    };
    static const Messages kListBox;
    static const Messages kComboBox;

    ItemList(VControl& control, const Messages& messages)
        : fControl(control), fMessages(messages) {}

    VStyle GetSortStyle() const { return fMessages.sorted; }
    bool IsDrawnByOwner() const { return fControl.GetStyle() & fMessages.drawnByOwner; }

    int GetCount() const { return Send(fMessages.count); }

    // At an index, or else in its order or at the end. A negative result is an error.
    int Add(const VString& text, int index, bool sorted);
    int Delete(int index);
    void DeleteAll();
    // Gives an item another text, or another place, without anybody noticing. It stays selected.
    void Replace(int index, const VString& text) { Move(index, index, text); }
    void Move(int index, int place) { Move(index, place, GetText(index)); }

    // Both for all items at once.
    bool Fill(const VArray<VString>& texts);
    VArray<VString> GetTexts() const;

    // Null for none.
    VString GetText(int index) const;
    int GetTextLength(int index) const { return Send(fMessages.textLength, index); }
    int Find(const VString& text, int start, bool exact) const;

    int GetHeight(int index) const { return Send(fMessages.height, index); }
    bool SetHeight(int index, int height) { return Send(fMessages.setHeight, index, height) >= 0; }

    int GetSelected() const { return Send(fMessages.selection); }
    bool Select(int index);  // -1 for none

    unsigned long GetLocale() const { return Send(fMessages.locale); }
    bool SetLocale(unsigned long locale) { return Send(fMessages.setLocale, locale) >= 0; }

    // The program's value, which is in the record if there are any, and what the system keeps.
    void* GetUserData(int index) const;
    bool SetUserData(int index, void* data);
    void* GetRealUserData(int index) const;
    bool SetRealUserData(int index, void* data);

    // From now on each item has a record, or none has. Those without one are deleted.
    void KeepRecords(bool keep);
    bool HasRecords() const { return fHasRecords; }
    ItemRecord* GetRecord(int index) const;
    // The program's value, by what the system keeps for an item.
    unsigned long GetItemUserData(unsigned long itemData) const;

    // Whether the system's own report of a deleted item is to be passed over, since the list has
    // told of it.
    bool IsDeleting() const { return fIsDeleting; }

    // Take the items out without anybody noticing, and put them back, perhaps into a new window.
    struct Item {
        VString text;
        void* data;
        int height;
    };
    std::vector<Item> Take();
    void PutBack(const std::vector<Item>& items);

    long Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const;

private:
    void Move(int index, int place, const VString& text);
    bool TellOfDeletion(int index);  // false when the control is gone after that

    VControl& fControl;
    const Messages& fMessages;
    ItemRecords fRecords;
    bool fHasRecords = false;
    bool fHasUserData = false;
    bool fIsDeleting = false;
};
