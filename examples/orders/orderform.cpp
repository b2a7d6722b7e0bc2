#include "orderform.h"

#include <algorithm>

#include "commands.h"
#include "commctrl.h"
#include "orderdialog.h"
#include "page.h"
#include "vapplication.h"
#include "varray.h"
#include "vfont.h"
#include "vicon.h"
#include "vmessagebox.h"
#include "vstatusbar.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

OrderForm::OrderForm(VTransaction& company)
    : fCompany(company), fMenu(VResourceID("Orders"), nullptr, true, true) {
    const struct {
        int Command;
        bool (OrderForm::*Handler)(VObject*, VEventData*);
        const char* Hint;
    } commands[] = {
        {kNewOrder, &OrderForm::New, "Takes down a new order"},
        {kEditOrder, &OrderForm::Edit, "Changes the selected order"},
        {kDeleteOrder, &OrderForm::Delete, "Takes the selected order out of the books"},
        {kPrint, &OrderForm::Print, "Makes a page of the year's sales"},
        {kExit, &OrderForm::Exit, "Ends the program"},
        {kAbout, &OrderForm::About, "Tells what this program is"},
    };
    for (const auto& [command, handler, hint] : commands) {
        VMenuItem* item = fMenu.GetItem(VResourceID(command), true);
        item->SetEventHandler(ClickEvent, this, handler);
        item->SetHintText(hint);
    }
    SetEventHandler(ResizeEvent, this, &OrderForm::Resized);
    SetEventHandler(MenuSelectEvent, this, &OrderForm::PointedAt);
    SetEventHandler(DestroyEvent, this, &OrderForm::Ended);

    Create(nullptr, VRect(100, 80, 560, 420), "Harbour Garden Supplies - Orders");
    SetIcon(VIcon(VResourceID("Program")));
    SetMenu(&fMenu);
    CreateStatusBar();
    MakeToolbar();
    fList.Create(this);
    fList.SetPopup(fMenu.GetPopupMenu(0));
    fList.SetEventHandler(MenuSelectEvent, this, &OrderForm::PointedAt);
    fList.SetEventHandler(SelectEvent, this, &OrderForm::Selected);
    fList.SetEventHandler(LeftButtonDoubleEvent, this, &OrderForm::Edit);
    SetClientWindow(&fList);
    ReadOrders();
    Show(SW_SHOW);
    fList.SetFocus();
}

// --- The toolbar: its buttons have the numbers of the menu's commands ---

void OrderForm::MakeToolbar() {
    constexpr int kSeparator = TBSTYLE_SEP;
    const struct {
        int Command;
        int Picture;  // of the system's
        const char* Text;
    } buttons[] = {{kNewOrder, 6, "New order (Ctrl+N)"},
                   {kEditOrder, 10, "Edit order (Ctrl+E)"},
                   {kDeleteOrder, 5, "Delete order (Del)"},
                   {0, 0, ""},
                   {kPrint, 14, "Print report (Ctrl+P)"}};
    fToolbar.SetEventHandler(ClickEvent, this, &OrderForm::Pressed);
    fToolbar.Create(this, VRect(), nullptr, fToolbar.GetDefaultStyle() | TBSTYLE_TOOLTIPS, 0);
    fToolbar.AddBitmap(true, false);
    for (const auto& [command, picture, text] : buttons) {
        VToolbarItemInfo item;
        item.style = command ? TBSTYLE_BUTTON : kSeparator;
        item.handle = VToolbarItemHandle(command);
        item.imageIndex = picture;
        item.text = item.toolTipText = text;
        fToolbar.Add(item, fToolbar.GetCount());
    }
}

bool OrderForm::Pressed(VWindow*, VToolbarEventData* data) {
    return fMenu.GetItem(VResourceID(data->handle), true)->OnClick();
}

void OrderForm::AdjustClientRectangle(VRect& area, bool move) {
    constexpr int kMargin = 3;
    const VRect bar =
        fToolbar.CalculateSize(VRect(kMargin, 1, area.width - 2 * kMargin, area.height), false);
    if (move && bar != fToolbar.GetRectangle())
        fToolbar.Move(bar);
    area.y += bar.height + 2;
    area.height -= bar.height + 2;
    VForm::AdjustClientRectangle(area, move);
}

void OrderForm::ReadOrders() {
    VQuery query(&fCompany);
    query.SetSQL("select number, day, customer, amount from orders order by number");
    query.Open();
    std::vector<Order> orders;
    while (query.MoveNext())
        orders.push_back({query["Number"].GetValue().GetSLONG(), query["Day"].GetValue().GetCHAR(),
                          query["Customer"].GetValue().GetCHAR(),
                          query["Amount"].GetValue().GetDOUBLE()});
    fList.SetOrders(std::move(orders));
}

// Somebody else may have deleted it.
bool OrderForm::FindSelected(VQuery& order) {
    const Order* selected = fList.GetSelected();
    if (!selected)
        return false;
    order.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    order.SetSQL("select * from orders where number = ?");
    order.SetParameter(1, selected->Number);
    if (order.Open() && order.MoveFirst())
        return true;
    VMessageBox::Info(this, "Orders", "Order %ld isn't there any more.", selected->Number);
    ReadOrders();
    return false;
}

bool OrderForm::New(VObject*, VEventData*) {
    VQuery order(&fCompany);
    order.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    order.SetSQL("select * from orders");
    if (order.Open() && order.Add() && OrderDialog(this, order).Ask()) {
        ReadOrders();
        order.MoveLast();
        fList.SelectNumber(order["Number"].GetValue().GetSLONG());
    }
    return true;
}

bool OrderForm::Edit(VObject*, VEventData*) {
    VQuery order(&fCompany);
    if (FindSelected(order) && OrderDialog(this, order).Ask())
        ReadOrders();
    return true;
}

bool OrderForm::Delete(VObject*, VEventData*) {
    VQuery order(&fCompany);
    if (!FindSelected(order))
        return true;
    const Order& selected = *fList.GetSelected();
    if (VMessageBox::Messagef(this, VMessageBoxLevel::Question, VMessageBoxButton::YesNo, "Orders",
                              "Delete order %ld of %s?", selected.Number,
                              selected.Customer.GetAnsiText()) == VMessageBoxReturn::Yes) {
        order.Delete();
        ReadOrders();
    }
    return true;
}

bool OrderForm::Print(VObject*, VEventData*) {
    constexpr int kMargin = 57;
    const VString file = VApplication::GetProgramPath() + "sales.pdf";
    VPrinterCanvas printer("WINSPOOL", "PDF", nullptr);
    bool isPrinted = printer.StartDocument("Sales", file.GetAnsiText()) && printer.StartPage();
    if (isPrinted) {
        Page(printer, kMargin).Draw(ReadSales(fCompany), "Harbour Garden Supplies");
        isPrinted = printer.EndPage() && printer.EndDocument();
    }
    VMessageBox::Messagef(this, isPrinted ? VMessageBoxLevel::Information : VMessageBoxLevel::Error,
                          VMessageBoxButton::OK, "Orders",
                          isPrinted ? "The report is in\n%s" : "The report can't be written to\n%s",
                          ::GetHostPath(file.GetAnsiText()));
    return true;
}

bool OrderForm::Exit(VObject*, VEventData*) {
    return Close();
}

bool OrderForm::About(VObject*, VEventData*) {
    VMessageBox::Info(this, "About Orders",
                      "The orders of a small trader.\nAn example for the Vantrel library.");
    return true;
}

// Without an entry the menu has closed.
bool OrderForm::PointedAt(VWindow*, VMessageEventData* data) {
    const VMenuObject* entry = fMenu.Find(data->message.GetMenuID(), VMenuItem::ClassID());
    SetHintText(entry ? entry->GetHintText() : VString());
    return false;
}

// --- The status bar: a hint, and the place in the list ---

bool OrderForm::Resized(VWindow*, VResizeEventData* data) {
    constexpr long kPlaceWidth = 140;
    VArray<long> edges;
    edges.SetCount(2);
    edges[0] = std::max(data->newRectangle.width - kPlaceWidth, 0L);
    edges[1] = -1;
    if (VStatusBar* bar = GetStatusBar())
        bar->SetItemEdges(edges);
    return false;
}

bool OrderForm::Selected(VObject*, VEventData*) {
    GetStatusBar()->SetText(1, fList.GetPlace());
    return false;
}

bool OrderForm::Ended(VWindow*, VEventData*) {
    VCurrentThread::PostQuitMessage(0);
    return false;
}
