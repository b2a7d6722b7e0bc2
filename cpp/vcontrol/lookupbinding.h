// How a list of choices shows a column: by the choice that stands for its value. The choices may
// come from another source.
#pragma once

#include <string>
#include <unordered_map>

#include "vcontrol/databinding.h"
#include "vcontrol/itemrecords.h"
#include "vitembox.h"

class LookupBinding : public ValueBinding {
public:
    explicit LookupBinding(VItemBox& box);

    VDataLookup& GetLookup() { return fLookup; }
    bool SetLookupSource(VDataSource* source);
    bool SetLookupColumns(const VString& columns);

    // Deletes the choices that came from the other source.
    void RemoveLookupItems();

    // To be told when the program has added one, which may be that of the row.
    void NoteAdded(int item);
    // To be told when the person has chosen one.
    virtual void NoteChoice() { NoteEdit(fBox.GetSelected() != fShown); }

    // What choosing an item stores.
    VDataValue GetValue(int index) const;
    bool SetValue(int index, const VDataValue& value);
    int Find(const VDataValue& value);  // -1 for none

protected:
    void ShowSource() override;
    void Prepare() override;
    bool Show(const VDataValue* value) override;
    bool Write() override;

private:
    bool HandleItem(VObject*, VDataLookupItemEventData* data);

    VItemBox& fBox;
    VDataLookup fLookup;
    int fShown = -1;                               // the choice that stands for the row's value
    std::unordered_map<std::string, int> fPlaces;  // where values were found
    VDataValue fChosen;                            // while the choices are read again
};
