#include "page.h"
#include "vcolumnheading.h"
#include "vcombobox.h"
#include "vlistbox.h"
#include "vstring.h"

class ListPage : public Page {
    VCLASS(ListPage, Page)
public:
    ListPage() : Page("Lists") {
        Place({&fOne, &fSeveral, &fDisabled, &fTyped, &fChosen, &fGray, &fOpen, &fHeading});
        SetEventHandler(CreateEvent, this, &ListPage::ShowStates);
    }

private:
    bool ShowStates(VWindow*, VEventData*) {
        const char* const flowers[] = {"Roses",   "Tulips",  "Dahlias", "Lilies",  "Asters",
                                       "Peonies", "Poppies", "Irises",  "Violets", "Daisies"};
        for (const char* flower : flowers) {
            for (VListBox* list : {&fOne, &fSeveral, &fDisabled})
                list->Add(flower);
            for (VComboBox* box : {&fTyped, &fChosen, &fGray, &fOpen})
                box->Add(flower);
        }
        for (VListBox* list : {&fOne, &fDisabled})
            list->SetSelected(1);
        for (int index : {1, 2, 4})
            fSeveral.SetSelected(index, true);
        for (VComboBox* box : {&fTyped, &fChosen, &fGray, &fOpen})
            box->SetSelected(2);
        for (const char* title : {"Flower", "Color", "Height"})
            fHeading.Add(-1, title, 100);
        return false;
    }

    VListBox fOne, fSeveral, fDisabled;
    VComboBox fTyped, fChosen, fGray, fOpen;
    VColumnHeading fHeading;
};

std::unique_ptr<Page> MakeListPage() {
    return std::make_unique<ListPage>();
}
