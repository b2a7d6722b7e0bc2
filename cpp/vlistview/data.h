// How a list view shows the rows of a source.
#pragma once

#include <optional>
#include <vector>

#include "vcontrol/tablebinding.h"
#include "vlistview.h"

class VListView::Rows : public TableBinding {
public:
    explicit Rows(VListView& view) : TableBinding(view), fView(view) {}

    // The person has chosen an item.
    void NoteChoice(int item);
    // A click beside all items leaves the chosen one chosen.
    void KeepChoice();
    // A label has closed. True when that is only since all rows come again, as in a refresh: it
    // opens again then.
    bool KeepLabel(int item, const VString& typed);
    // Whether rows come from the source, and not from the person.
    bool IsShowing() const { return fIsLoading; }

private:
    bool Bind(const VDataOpenEventData& data) override;
    void EndLoading() override;
    bool ShowData(VDataAvailableEventData& data) override;

    int GetCount() const override { return fView.GetCount(); }
    ItemRecord* GetRecord(int item) const override;
    int Insert(int item) override;
    void Replace(int item) override;
    void Delete(int item) override { fView.Delete(item); }
    void DeleteAll() override;
    VString GetText(int item, short column) const override { return fView.GetText(item, column); }

    int GetSelected() const override;
    void Select(int item) override;
    int GetTopItem() const override { return fView.GetTopIndex(); }
    void SetTopItem(int item) override;
    int GetVisibleCount() const override { return fView.GetVisibleCount(); }

    struct Label {
        SourceRow row;
        VString before;
        VString typed;
        VRange selection;
    };
    void OpenLabelAgain();

    VListView& fView;
    std::optional<Label> fLabel;  // that waits for its row
    std::vector<VString> fNames;  // of the source's columns, for which the view has made its own
    std::vector<int> fNewWidths;  // of these, until the first rows come
};
