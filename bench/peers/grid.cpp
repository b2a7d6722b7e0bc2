// Vantrel: the table that the others show, and one of a query, of which the grid keeps some rows.
#include "grid/grid.h"

#include "testing.h"
#include "vcanvas.h"
#include "vform.h"
#include "vgrid.h"
#include "vquery.h"
#include "vtransaction.h"
#include "vwindowevent.h"
#include "winuser.h"

struct View : VForm {
    VGrid grid;
    int paints = 0;

    View() {
        grid.SetDefaultRowHeight(20);
        // Ten columns of 78 pixels take 780 of the form's 800, and at most 30 rows of 20 pixels
        // fit its height of 600.
        grid.SetDefaultColumnWidth(78);
        // Set before the window exists, so that the first painting is counted as well.
        grid.SetEventHandler(PaintEvent, this, &View::count);
        Create(nullptr, VRect(0, 0, 800, 600), "Table");
        grid.Create(this, GetClientRectangle());
    }
    bool count(VGrid*, VPaintEventData*) {
        paints++;
        return false;
    }
    void paint() {
        testing_platform::Settle();  // returns when the display has the picture
    }
    void page() {
        ::SendMessage(grid.GetHandle(), WM_VSCROLL, SB_PAGEDOWN, 0);
        testing_platform::Settle();
    }
};

// Makes its numbers when they are painted.
struct NumberView : View {
    NumberView() {
        grid.SetColumnCount(columns);
        grid.SetRowCount(rows);
        grid.SetEventHandler(DrawItemEvent, this, &NumberView::draw);
    }
    bool draw(VGrid*, VDrawItemEventData* cell) {
        // In 32 bits an id of 0xFFFFFFFF plus 1 wraps to 0, so the comparison below also holds for
        // the row above row 0.
        const auto row = static_cast<uint32_t>(cell->itemID);
        if (row + 1 == grid.GetTopRowNumber())
            return false;
        char text[16];
        // Numbers run on from row to row: row 2, column 3 shows 2 * columns + 3. The product is
        // computed as long.
        std::snprintf(text, sizeof text, "%ld", long(row) * columns + long(cell->itemData));
        cell->canvas->DrawText(cell->rectangle, text, -1, DT_SINGLELINE | DT_VCENTER);
        return true;
    }
};

static void makeTable(VTransaction& database) {
    database.Create("ODBC");
    database.SetConnectParams("DATABASE=" + VString(std::getenv("DATABASE")) + "-grid");
    database.Connect();
    VQuery command(&database);
    // A table left by an earlier run would make the next command fail.
    command.Execute("drop table if exists numbers");
    command.Execute("create table numbers (a integer primary key, b integer, c integer, d integer, "
                    "e integer, f integer, g integer, h integer, i integer, j integer)");
    // All ten columns hold the row's number, so the text of a cell tells which row is shown;
    // measureQuery relies on that at its end.
    expect(
        command.Execute("with n(x) as (values (1) union all select x + 1 from n where x < 1000000) "
                        "insert into numbers select x, x, x, x, x, x, x, x, x, x from n"),
        "a table");
}

static void measureQuery() {
    VTransaction database;
    makeTable(database);
    View view;
    // Brings the empty window to the display first, so that its creation is not part of the first
    // page's time.
    view.paint();
    VQuery query(&database);
    query.SetSQL("select * from numbers");
    view.grid.SetDataColumns("a b c d e f g h i j");
    // The grid is asked to keep 200 rows of a million, several times what a page shows. The memory
    // measured below tells whether scrolling adds to that.
    view.grid.SetDataKeptRows(200);
    view.grid.SetDataGuardRows(50);
    view.grid.SetDataSource(&query);
    // From here the time covers running the query, moving to its first row and painting the page.
    double start = seconds();
    query.Open();
    query.MoveFirst();
    testing_platform::Settle();
    report("Vantrel", "first page of a query", "ms", (seconds() - start) * 1000);

    const int pages = 1000;
    // Taken after the first page, so the difference at the end is what the further 1,000 pages
    // have added.
    const double before = megabytes("VmRSS");
    view.paints = 0;
    start = seconds();
    for (int i = 0; i < pages; i++)
        view.page();
    report("Vantrel", "scroll a query by one page", "ms", (seconds() - start) * 1000 / pages);
    report("Vantrel", "memory for 1,000 pages more", "MB", megabytes("VmRSS") - before);
    // Fewer paintings than pages would mean that the time above covers scrolling that was not
    // displayed.
    expect(view.paints >= pages, "painting every page");
    const VString top = view.grid.GetText(view.grid.GetTopRowNumber(), 0);
    // Column a holds the row's number, so after 1,000 pages the top row must be beyond 20,000,
    // which takes over 20 rows per page on average. At most 30 rows fit, so the end of the million
    // is not reached.
    expect(std::atoi(top.GetAnsiText()) > pages * 20, "scrolling");
}

int main() {
    {
        // Lives in a block of its own, so that its window is gone before the query is measured.
        NumberView view;
        measure("Vantrel", view);
    }
    measureQuery();
}
