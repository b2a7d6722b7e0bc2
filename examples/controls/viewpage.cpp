#include "commctrl.h"
#include "page.h"
#include "vicon.h"
#include "vimagelist.h"
#include "vlistview.h"
#include "vtreeview.h"

class ViewPage : public Page {
    VCLASS(ViewPage, Page)
public:
    ViewPage() : Page("Views") {
        Place({&fTree, &fReport, &fIcons});
        SetEventHandler(CreateEvent, this, &ViewPage::ShowStates);
    }

private:
    bool ShowStates(VWindow*, VEventData*) {
        const VTreeViewItemHandle customers = fTree.Add("Customers");
        for (const char* name :
             {"Baker & Sons", "Harbour Inn", "Miller's Garden Centre", "O'Neill"})
            fTree.Add(name, customers);
        fTree.Add("Roses", fTree.Add("Articles"));
        fTree.Add("Nursery", fTree.Add("Suppliers"));
        fTree.Expand(customers);
        fTree.SetSelectedItem(customers);

        fReport.SetSpecialStyle(LVS_EX_FULLROWSELECT | LVS_EX_GRIDLINES);
        fReport.AddColumn("Customer", -1, 130);
        fReport.AddColumn("Date", -1, 76);
        fReport.AddColumn("Amount", -1, 70, VLVColumnAlignment::Right);
        const char* const orders[][3] = {
            {"Baker & Sons", "03/04/1998", "120.00"}, {"Harbour Inn", "03/06/1998", "207.07"},
            {"O'Neill", "03/08/1998", "294.14"},      {"Town Library", "03/10/1998", "381.21"},
            {"Harbour Inn", "04/12/1998", "468.28"},  {"O'Neill", "04/14/1998", "555.35"},
        };
        for (const auto& [customer, date, amount] : orders)
            fReport.Add(customer, -1, 0, -1, nullptr, 2, date, amount);
        fReport.SetState(1, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);

        fIcons.SetImageList(&fImages, VLVImageListType::Normal);
        for (const VStockIcon icon : {VStockIcon::Application, VStockIcon::Asterisk,
                                      VStockIcon::Exclamation, VStockIcon::Question})
            fImages.Add(VIcon(icon));
        int image = 0;
        for (const char* text : {"Program", "Information", "Warning", "Question"})
            fIcons.Add(text, image++);
        return false;
    }

    VImageList fImages{32, 32, ILC_MASK | ILC_COLOR32, 4, 4};
    VTreeView fTree;
    VListView fReport, fIcons;
};

std::unique_ptr<Page> MakeViewPage() {
    return std::make_unique<ViewPage>();
}
