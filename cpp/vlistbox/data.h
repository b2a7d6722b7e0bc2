// How a list box shows the rows of a source.
#pragma once

#include "vcontrol/lookupbinding.h"
#include "vcontrol/rowsbinding.h"
#include "vlistbox.h"

class VListBox::Rows : public RowsBinding {
public:
    explicit Rows(VListBox& box) : RowsBinding(box), fBox(box), fTarget(&box) {}

    VDataTargetColumn& GetTarget() override { return fTarget; }

private:
    bool Bind(const VDataOpenEventData&) override { return fTarget.BindToSource(); }
    bool TracksRow() const override { return fTarget.GetDataTrackRow(); }

    int GetCount() const override { return fBox.GetCount(); }
    ItemRecord* GetRecord(int item) const override { return fBox.GetRecord(item); }
    int Insert(int item) override;
    void Replace(int item) override;
    void Delete(int item) override { fBox.Delete(item); }
    void DeleteAll() override { fBox.DeleteAll(); }

    int GetSelected() const override { return fBox.GetSelected(); }
    void Select(int item) override { fBox.SelectItem(item); }
    int GetTopItem() const override { return fBox.GetTopIndex(); }
    void SetTopItem(int item) override { fBox.SetTopIndex(item); }

    VListBox& fBox;
    VDataTargetColumn fTarget;
};
