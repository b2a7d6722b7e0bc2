// What the main window's menu and toolbars do.
#include "commands.h"
#include "commctrl.h"
#include "mainform.h"
#include "page.h"
#include "sales.h"
#include "vapplication.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "windows.h"

void MainForm::MakeCommands() {
    const struct {
        int Command;
        bool (MainForm::*Handler)(VObject*, VEventData*);
        const char* Hint;
    } commands[] = {
        {kNewOrder, &MainForm::New, "Takes down a new order"},
        {kCopyOrder, &MainForm::Copy, "Takes down a new order like the selected one"},
        {kSaveOrder, &MainForm::Save, "Saves what was changed in the order"},
        {kUndoOrder, &MainForm::Undo, "Gives up what was changed in the order"},
        {kDeleteOrder, &MainForm::Delete, "Takes the selected order out of the books"},
        {kFindOrders, &MainForm::Find, "Finds orders by customer, date and amount"},
        {kShowAll, &MainForm::ShowAll, "Shows the orders of all customers"},
        {kRefresh, &MainForm::Refresh, "Shows what others have changed meanwhile"},
        {kPrint, &MainForm::Print, "Makes a page of the year's sales"},
        {kExit, &MainForm::Exit, "Ends the program"},
        {kAbout, &MainForm::About, "Tells what this program is"},
    };
    for (const auto& [command, handler, hint] : commands) {
        VMenuItem* item = fMenu.GetItem(VResourceID(command), true);
        item->SetEventHandler(ClickEvent, this, handler);
        item->SetHintText(hint);
    }
}

// The buttons have the numbers of the commands.
void MainForm::MakeToolbar() {
    constexpr int kSeparator = TBSTYLE_SEP;
    const struct {
        int Command;
        int Picture;  // of the system's
        const char* Text;
    } buttons[] = {{kNewOrder, 6, "New order (Ctrl+N)"},
                   {kSaveOrder, 8, "Save (Ctrl+S)"},
                   {kUndoOrder, 3, "Undo changes (Esc)"},
                   {kDeleteOrder, 5, "Delete order"},
                   {0, 0, ""},
                   {kFindOrders, 12, "Find orders (Ctrl+F)"},
                   {kPrint, 14, "Print report (Ctrl+P)"}};
    fToolbar.SetEventHandler(ClickEvent, this, &MainForm::Pressed);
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
    // The toolbar has the other commands.
    for (int button : {VDataNavigator::kAdd, VDataNavigator::kDelete, VDataNavigator::kEdit,
                       VDataNavigator::kUpdate, VDataNavigator::kCancel})
        fNavigator.SetShowState(button, false);
    fNavigator.SetEventHandler(ClickEvent, this, &MainForm::Navigated);
    fNavigator.Create(this, VRect(0, 0, 150, 22));
    fNavigator.SetDataSource(&fOrders);

    fToolbar.SetDockWrappable(true);
    for (VControl* bar : std::initializer_list<VControl*>{&fNavigator, &fToolbar}) {
        bar->SetDockedParent(this);
        bar->SetDockedPosition(VDockTop);
        bar->SetEventHandler(CloseEvent, this, &MainForm::FloatingBarClosed);
    }
}

// Its buttons are still needed.
bool MainForm::FloatingBarClosed(VWindow* bar, VEventData*) {
    bar->SetDockedPosition(VDockTop);
    LayOut();
    return true;
}

bool MainForm::Pressed(VWindow*, VToolbarEventData* data) {
    return fMenu.GetItem(VResourceID(data->handle), true)->OnClick();
}

// The next order is the next one in the list, however that is sorted.
bool MainForm::Navigated(VObject*, VDataNavigatorEventData* data) {
    switch (data->button) {
    case VDataNavigator::kMoveFirst: fList.SelectFirst(); return true;
    case VDataNavigator::kMovePrevious: fList.SelectNext(-1); return true;
    case VDataNavigator::kMoveNext: fList.SelectNext(1); return true;
    case VDataNavigator::kMoveLast: fList.SelectLast(); return true;
    default: return Refresh(nullptr, nullptr);
    }
}

// Without an entry the menu has closed.
bool MainForm::PointedAt(VWindow*, VMessageEventData* data) {
    const VMenuObject* entry = fMenu.Find(data->message.GetMenuID(), VMenuItem::ClassID());
    SetHintText(entry ? entry->GetHintText() : VString());
    return false;
}

// --- The commands ---

bool MainForm::New(VObject*, VEventData*) {
    fFields.New();
    return true;
}

bool MainForm::Copy(VObject*, VEventData*) {
    fFields.Copy();
    return true;
}

bool MainForm::Save(VObject*, VEventData*) {
    fFields.Save();
    return true;
}

bool MainForm::Undo(VObject*, VEventData*) {
    fFields.Undo();
    return true;
}

bool MainForm::Delete(VObject*, VEventData*) {
    fFields.Delete();
    return true;
}

bool MainForm::Find(VObject*, VEventData*) {
    if (!fFields.Save())
        return true;
    fCustomers.SelectNone();
    if (!fSearch || !fSearch->GetHandle()) {
        fSearch = std::make_unique<SearchForm>(fOrders);
        fSearch->SetEventHandler(CancelEvent, this, &MainForm::SearchGivenUp);
        fSearch->SetEventHandler(CloseEvent, this, &MainForm::SearchGivenUp);
        fSearch->Create(this, VResourceID("Search"));
        fSearch->Center(&fFields);  // where it leaves the list in sight
    }
    return fSearch->Activate();
}

bool MainForm::SearchGivenUp(VObject*, VEventData*) {
    fCustomers.SelectAll();
    return false;
}

bool MainForm::ShowAll(VObject*, VEventData*) {
    fCustomers.SelectAll();
    return true;
}

bool MainForm::Refresh(VObject*, VEventData*) {
    if (!fFields.Save())
        return true;
    const long number = fOrders["Number"].GetValue().GetSLONG();
    fCustomers.Refresh();
    fList.SelectNumber(number);
    fLines.Read();
    return true;
}

bool MainForm::Print(VObject*, VEventData*) {
    constexpr int kMargin = 57;
    const VString file = VApplication::GetProgramPath() + "sales.pdf";
    VPrinterCanvas printer("WINSPOOL", "PDF", nullptr);
    bool isPrinted =
        fFields.Save() && printer.StartDocument("Sales", file.GetAnsiText()) && printer.StartPage();
    if (isPrinted) {
        Page(printer, kMargin)
            .Draw(ReadSales(*fOrders.GetTransactionObject()), "Harbour Garden Supplies");
        isPrinted = printer.EndPage() && printer.EndDocument();
    }
    VMessageBox::Messagef(this, isPrinted ? VMessageBoxLevel::Information : VMessageBoxLevel::Error,
                          VMessageBoxButton::OK, "Orders",
                          isPrinted ? "The report is in\n%s" : "The report can't be written to\n%s",
                          ::GetHostPath(file.GetAnsiText()));
    return true;
}

bool MainForm::Exit(VObject*, VEventData*) {
    return Close();
}

bool MainForm::About(VObject*, VEventData*) {
    VMessageBox::Info(this, "About Orders",
                      "The orders of a small trader.\nAn example for the Vantrel library.");
    return true;
}
