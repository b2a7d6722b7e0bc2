#include <string>

#include "page.h"
#include "vapplication.h"
#include "vcanvas.h"
#include "vgrid.h"
#include "vquery.h"
#include "vtransaction.h"
#include "vwindowevent.h"
#include "winuser.h"

// A sheet to write on, and the orders of a table, which is made anew at every start. Amounts stand
// at the right, and what is paid has a mark: the program draws these cells itself.
class GridPage : public Page {
    VCLASS(GridPage, Page)
public:
    GridPage() : Page("Grids") { SetEventHandler(CreateEvent, this, &GridPage::ShowGrids); }

private:
    enum Column { kNumber, kCustomer, kAmount, kPaid };

    bool ShowGrids(VWindow*, VEventData*) {
        fSheet.SetColumnCount(5);
        fSheet.SetRowCount(12);
        fSheet.SetShowVerticalHeader(true);
        fSheet.SetVerticalHeaderWidth(60);
        fSheet.SetDefaultColumnWidth(90);
        const char* const days[] = {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday"};
        for (uint32_t i = 0; i < std::size(days); ++i)
            fSheet.SetColumnTitle(i, days[i]);
        const char* const plants[] = {"Roses", "Tulips", "Lilies", "Asters"};
        for (uint32_t i = 0; i < std::size(plants); ++i)
            fSheet.SetRowTitle(i, plants[i]);
        for (uint32_t row = 0; row < std::size(plants); ++row)
            for (uint32_t column = 0; column < std::size(days); ++column)
                fSheet.SetText(row, column, std::to_string(7 * row + 5 * column + 3).c_str());
        fSheet.Create(this, VRect(16, 16, 560, 150));
        fSheet.SetSelected(1, 1);
        fSheet.SetSelectedEndRowNumber(2);
        fSheet.SetSelectedEndColumnNumber(3);

        fList.Create(this, VRect(16, 182, 560, 170));
        fList.SetEventHandler(DrawItemEvent, this, &GridPage::DrawCell);
        fList.SetMultipleSelection(false);
        fList.SetFullRowSelection(true);
        fList.SetDataColumns("Number Customer Amount Paid");
        fList.SetDataKeptRows(100);
        fList.SetDataGuardRows(20);
        fList.SetDataTrackRow(true);
        fList.SetColumnWidth(kCustomer, 200);
        fList.SetDataSource(&fOrders);
        OpenOrders();
        return false;
    }

    void OpenOrders() {
        fShop.Create("ODBC");
        fShop.SetConnectParams("DATABASE=" + VApplication::GetProgramPath() + "orders.db");
        fShop.Connect();
        VQuery command(&fShop);
        for (const char* text : {
                 "drop table if exists orders",
                 "create table orders (number integer primary key, customer varchar(30), "
                 "amount decimal(8, 2), paid integer)",
                 "with n(i) as (values (1040) union all select i + 1 from n where i < 9000) "
                 "insert into orders select i, 'Customer ' || (i * 37 % 100), round(i * 87.07 - "
                 "1000 * (i * 87 / 1000), 2), "
                 "i % 3 = 0 from n",
             })
            command.Execute(text);
        fOrders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        fOrders.SetSQL("select * from orders order by number");
        fOrders.Open();
        fOrders.MoveFirst();
    }

    bool DrawCell(VGrid*, VDrawItemEventData* data) {
        const auto row = static_cast<uint32_t>(data->itemID);
        if (row + 1 == fList.GetTopRowNumber() ||
            (data->itemData != kAmount && data->itemData != kPaid))
            return false;
        VRect cell = data->rectangle;
        cell.Inflate({-1, -1});
        data->canvas->FillRectangle(cell);
        const VString text = fList.GetText(row, static_cast<uint32_t>(data->itemData));
        if (data->itemData == kPaid) {
            RECT box = VRect(cell.x + cell.width / 2 - 7, cell.y + 5, 13, 13).GetRECT();
            ::DrawFrameControl(data->canvas->GetHandle(), &box, DFC_BUTTON,
                               DFCS_BUTTONCHECK | (text == "1" ? DFCS_CHECKED : 0));
            return true;
        }
        data->canvas->DrawText(VRect(cell.x, cell.y, cell.width - 5, cell.height - 1),
                               text.GetAnsiText(), -1, DT_SINGLELINE | DT_VCENTER | DT_RIGHT);
        return true;
    }

    VTransaction fShop;
    VQuery fOrders{&fShop};
    VGrid fSheet, fList;
};

std::unique_ptr<Page> MakeGridPage() {
    return std::make_unique<GridPage>();
}
