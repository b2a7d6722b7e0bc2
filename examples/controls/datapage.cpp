#include "commctrl.h"
#include "page.h"
#include "vapplication.h"
#include "vcheckbox.h"
#include "vcombobox.h"
#include "vdatanavigator.h"
#include "vlabel.h"
#include "vlistview.h"
#include "vmaskedtextbox.h"
#include "vquery.h"
#include "vtextbox.h"
#include "vtransaction.h"

// Shows and edits the rows of a table, which is made anew at every start.
class DataPage : public Page {
    VCLASS(DataPage, Page)
public:
    DataPage() : Page("Data") {
        Place({&fList, &fName, &fPrice, &fColor, &fPerennial, &fSun, &fHalf, &fShade, &fNumber});
        SetEventHandler(CreateEvent, this, &DataPage::ShowPlants);
    }

private:
    bool ShowPlants(VWindow*, VEventData*) {
        const struct {
            VOptionButton* Option;
            const char* Value;
        } places[] = {{&fSun, "sun"}, {&fHalf, "half"}, {&fShade, "shade"}};
        for (const auto& [option, value] : places)
            option->SetDataValueChecked(value);

        fName.SetDataColumns("Name");
        fPrice.SetDataColumns("Price");
        fPrice.SetPromptChar(' ');
        fPrice.SetAcceptLiterals(true);
        fPrice.SetInputMask("####.##");  // with the person's own point
        fColor.SetDataColumns("Color");
        for (const char* color : {"red", "white", "yellow"})
            fColor.Add(color);
        fPerennial.SetDataColumns("Perennial");
        for (VOptionButton* option : {&fSun, &fHalf, &fShade})
            option->SetDataColumns("Place");
        fNumber.SetDataColumns("Number");
        fList.SetDataColumns("Number Name Price");
        fList.SetSpecialStyle(LVS_EX_FULLROWSELECT);
        fList.SetDataTrackRow(true);
        fNavigator.Create(this, VRect(16, 250, 345, 24));
        fNavigator.SetEventHandler(ClickEvent, this, &DataPage::Pressed);

        fName.SetDataSource(&fPlants);
        fPrice.SetDataSource(&fPlants);
        fColor.SetDataSource(&fPlants);
        for (VStateButton* button :
             std::initializer_list<VStateButton*>{&fPerennial, &fSun, &fHalf, &fShade})
            button->SetDataSource(&fPlants);
        fNumber.SetDataSource(&fPlants);
        fList.SetDataSource(&fPlants);
        fNavigator.SetDataSource(&fPlants);
        OpenPlants();
        return false;
    }

    // The person goes on in a new plant, which is the last one once it is stored.
    bool Pressed(VDataNavigator*, VDataNavigatorEventData* data) {
        const bool isNew = fPlants.GetEditMode() == VDSEditMode::Adding;
        if (data->button != VDataNavigator::kUpdate || !isNew)
            return false;
        if (fPlants.Update())
            fPlants.MoveLast();
        return true;
    }

    void OpenPlants() {
        fShop.Create("ODBC");
        fShop.SetConnectParams("DATABASE=" + VApplication::GetProgramPath() + "plants.db");
        fShop.Connect();
        VQuery command(&fShop);
        for (const char* text : {
                 "drop table if exists plants",
                 "create table plants (number integer primary key, name varchar(30), price double, "
                 "color varchar(10), perennial integer, place varchar(10))",
                 "insert into plants values (1, 'Rose', 12.5, 'red', 1, 'sun')",
                 "insert into plants values (2, 'Tulip', 0.8, 'yellow', 1, 'half')",
                 "insert into plants values (3, 'Lily', 4.2, 'white', 1, 'half')",
                 "insert into plants values (4, 'Busy Lizzie', 1.1, 'white', 0, 'shade')",
                 "insert into plants values (5, 'Aster', 2.4, null, 0, null)",
             })
            command.Execute(text);
        fPlants.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        fPlants.SetSQL("select * from plants order by number");
        fPlants.Open();
        fPlants.MoveFirst();
    }

    VTransaction fShop;
    VQuery fPlants{&fShop};
    VListView fList;
    VTextBox fName;
    VMaskedTextBox fPrice;
    VComboBox fColor;
    VCheckBox fPerennial;
    VOptionButton fSun, fHalf, fShade;
    VLabel fNumber;
    VDataNavigator fNavigator;
};

std::unique_ptr<Page> MakeDataPage() {
    return std::make_unique<DataPage>();
}
