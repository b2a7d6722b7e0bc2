#include "page.h"
#include "vapplication.h"
#include "vcheckbox.h"
#include "vdatanavigator.h"
#include "vquery.h"
#include "vselkan.h"
#include "vstatic.h"
#include "vtextbox.h"
#include "vtransaction.h"

// A form as a program writes it that lays out forms: to be copied by whoever makes such a program.
// It edits the plants of the page "Data".
class GeneratedPage : public Page {
    VCLASS(GeneratedPage, Page)
public:
    GeneratedPage() : Page("Generated") {
        SetEventHandler(CreateEvent, this, &GeneratedPage::MakeContents);
    }
    ~GeneratedPage() override {
        VSelkan::RemoveObject(this, &fPlants);
        VSelkan::RemoveObject(this, &fShop);
    }

private:
    bool MakeContents(VWindow*, VEventData*) {
        fShop.Create("ODBC");
        fShop.SetConnectParams("DATABASE=" + VApplication::GetProgramPath() + "plants.db");
        VSelkan::ConnectTransaction(this, &fShop, "Shop", true);
        VSelkan::CreateQuery(this, &fPlants, "Shop", "Plants");
        fPlants.SetSQL("select * from plants order by number");
        fPlants.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);

        fToolbar.SetWindowID(100);
        VSelkan::CreateControl(this, "PLANTFORM", &fToolbar, 100);
        const VSelkanToolbarEventList clicks[] = {
            {ClickEvent, &GeneratedPage::New, VToolbarItemHandle(100)},
            {ClickEvent, &GeneratedPage::Save, VToolbarItemHandle(101)},
            {ClickEvent, &GeneratedPage::Undo, VToolbarItemHandle(102)},
            {ClickEvent, &GeneratedPage::Delete, VToolbarItemHandle(104)},
            {}};
        fTools = std::make_unique<VSelkanToolbarData>(clicks, this, &fToolbar);
        fTools->BuildToolbar("PLANTTOOLS");
        fNameLabel.SetWindowID(101);
        VSelkan::CreateControl(this, "PLANTFORM", &fNameLabel, 101);
        fName.SetWindowID(102);
        fName.SetDataColumns("Name");
        VSelkan::CreateControl(this, "PLANTFORM", &fName, 102);
        fName.SetDataSource(VSelkan::GetDataSource(this, "Plants"));
        fPriceLabel.SetWindowID(103);
        VSelkan::CreateControl(this, "PLANTFORM", &fPriceLabel, 103);
        fPrice.SetWindowID(104);
        fPrice.SetDataColumns("Price");
        VSelkan::CreateControl(this, "PLANTFORM", &fPrice, 104);
        fPrice.SetDataSource(VSelkan::GetDataSource(this, "Plants"));
        fPerennial.SetWindowID(105);
        fPerennial.SetDataColumns("Perennial");
        VSelkan::CreateControl(this, "PLANTFORM", &fPerennial, 105);
        fPerennial.SetDataSource(VSelkan::GetDataSource(this, "Plants"));
        fNavigator.SetWindowID(106);
        VSelkan::CreateControl(this, "PLANTFORM", &fNavigator, 106);
        fNavigator.SetDataSource(VSelkan::GetDataSource(this, "Plants"));

        const HWND order[] = {fToolbar.GetHandle(),  fNameLabel.GetHandle(),
                              fName.GetHandle(),     fPriceLabel.GetHandle(),
                              fPrice.GetHandle(),    fPerennial.GetHandle(),
                              fNavigator.GetHandle()};
        VSelkan::SetInitialControlZOrder(this, 7, order);
        VSelkan::AutoOpenQuery(this, &fPlants);
        return false;
    }

    // --- What the person who laid out the form has written ---

    bool New(VToolbar*, VToolbarEventData*) { return fPlants.Add(); }
    bool Save(VToolbar*, VToolbarEventData*) { return fPlants.Update(); }
    bool Undo(VToolbar*, VToolbarEventData*) { return fPlants.CancelUpdate(); }
    bool Delete(VToolbar*, VToolbarEventData*) { return fPlants.Delete(); }

    VTransaction fShop;
    VQuery fPlants;
    VToolbar fToolbar;
    std::unique_ptr<VSelkanToolbarData> fTools;
    VStatic fNameLabel, fPriceLabel;
    VTextBox fName, fPrice;
    VCheckBox fPerennial;
    VDataNavigator fNavigator;
};

std::unique_ptr<Page> MakeGeneratedPage() {
    return std::make_unique<GeneratedPage>();
}
