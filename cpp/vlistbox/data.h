// How a list box shows the rows of a source.
#pragma once

#include "vcontrol/lookupbinding.h"
#include "vcontrol/rowsbinding.h"
#include "vlistbox.h"

class VListBox::Rows : public RowsBinding {
public:
    explicit Rows(VListBox& box)
        : RowsBinding(box), fBox(box), fItems(*box.fItems), fTarget(&box) {}

    VDataTargetColumn& GetTarget() override { return fTarget; }

private:
    bool Bind(const VDataOpenEventData&) override { return fTarget.BindToSource(); }
    bool TracksRow() const override { return fTarget.GetDataTrackRow(); }

    int GetCount() const override { return fItems.GetCount(); }
    ItemRecord* GetRecord(int item) const override { return fItems.GetRecord(item); }
    int Insert(int item) override;
    void Replace(int item) override;
    void Delete(int item) override { fItems.Delete(item); }
    void DeleteAll() override { fItems.DeleteAll(); }

    int GetSelected() const override { return fItems.GetSelected(); }
    void Select(int item) override { fItems.Select(item); }
    int GetTopItem() const override { return fBox.GetTopIndex(); }
    void SetTopItem(int item) override { fBox.SetTopIndex(item); }

    VListBox& fBox;
    ItemList& fItems;
    VDataTargetColumn fTarget;
};
