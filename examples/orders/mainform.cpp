#include "mainform.h"

#include <algorithm>
#include <utility>

#include "commands.h"
#include "commctrl.h"
#include "page.h"
#include "sales.h"
#include "vapplication.h"
#include "vicon.h"
#include "vmessagebox.h"
#include "vstatusbar.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

MainForm::MainForm(VTransaction& company)
    : fOrders(&company), fMenu(VResourceID("Orders"), nullptr, true, true) {
    SetEventHandler(ResizeEvent, this, &MainForm::Resized);
    SetEventHandler(MenuSelectEvent, this, &MainForm::PointedAt);
    SetEventHandler(DataAvailableEvent, this, &MainForm::StateChanged);
    SetEventHandler(OKEvent, this, &MainForm::EditSelected);
    SetEventHandler(CancelEvent, this, &MainForm::Undo);
    SetEventHandler(CloseEvent, this, &MainForm::Closing);
    SetEventHandler(DestroyEvent, this, &MainForm::Ended);
    MakeCommands();
    SetUpQuery();

    Create(nullptr, VRect(), "Harbour Garden Supplies - Orders", WS_OVERLAPPEDWINDOW, 0);
    SetIcon(VIcon(VResourceID("Program")));
    SetMenu(&fMenu);
    CreateStatusBar();
    MakeToolbar();
    fSplitter.SetTrackingMode(VSplitMoveBarOnly);
    fSplitter.SetEventHandler(MoveEvent, this, &MainForm::SplitterMoved);
    fSplitter.Create(this, VRect(180, 0, 4, 100));
    fCustomers.Create(this);
    fList.Create(this);
    fList.SetPopup(fMenu.GetPopupMenu(1));
    fList.SetEventHandler(MenuSelectEvent, this, &MainForm::PointedAt);
    fList.SetEventHandler(KeyDownEvent, this, &MainForm::ListKeyPressed);
    fList.SetEventHandler(DoubleClickEvent, this, &MainForm::EditSelected);
    fList.SetEventHandler(SelectEvent, this, &MainForm::ShowPlace);
    fFields.Create(this, VResourceID("OrderFields"));
    fLines.Create(this, VResourceID("OrderLines"));
    fState.SetDataSource(&fOrders);
    const VRect screen = VApplication::GetWorkArea();
    SetMinimumTrackingSize(VSize(950, 440));  // all fields show
    SetRectangle(VRect(0, 0, std::min(1006, screen.width), std::min(668, screen.height)));
    Center();
    fCustomers.SelectAll();
    Show(SW_SHOW);
    fList.SetFocus();
}

void MainForm::SetUpQuery() {
    fOrders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    fOrders.SetSQL("select *, case paid when 1 then 'yes' end as settled from orders "
                   "order by number");
}

// --- The menu, and the toolbar, whose buttons have the numbers of its commands ---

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
    }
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
        fSearch->Create(this, VResourceID("Search"));
        fSearch->Center(&fFields);  // where it leaves the list in sight
    }
    return fSearch->Activate();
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

// --- The list ---

bool MainForm::EditSelected(VObject*, VEventData*) {
    fFields.FocusFirst();
    return true;
}

bool MainForm::ListKeyPressed(VObject*, VKeyPressEventData* data) {
    return data->key == VK_DELETE && Delete(nullptr, nullptr);
}

// --- What the query tells ---

bool MainForm::StateChanged(VObject*, VDataAvailableEventData*) {
    const bool isEditing = fOrders.GetEditMode() != VDSEditMode::None;
    if (std::exchange(fWasEditing, isEditing) && !isEditing)
        fCustomers.ReadCustomers();
    const bool isOnOrder = fOrders.GetCurrentRow() > 0;
    const struct {
        int Command;
        bool IsEnabled;
    } commands[] = {{kCopyOrder, isOnOrder},
                    {kSaveOrder, isEditing},
                    {kUndoOrder, isEditing},
                    {kDeleteOrder, isOnOrder && !isEditing}};
    for (const auto& [command, isEnabled] : commands) {
        fMenu.EnableItem(isEnabled, VResourceID(command), true);
        fToolbar.SetEnabled(VToolbarItemHandle(command), isEnabled);
    }
    ShowPlace(nullptr, nullptr);
    return true;
}

bool MainForm::ShowPlace(VObject*, VEventData*) {
    return GetStatusBar()->SetText(1, fList.GetPlace());
}

// --- The window itself ---

// The docked toolbars and the status bar come first. The customers are as wide as the person wants.
void MainForm::AdjustClientRectangle(VRect& area, bool move) {
    VModelessDialog::AdjustClientRectangle(area, move);
    if (!move || !fLines.GetHandle())
        return;
    constexpr int kSplitter = 4;
    const int width = std::clamp(fSplitter.GetLeft() - area.x, 0, area.width - kSplitter);
    const int left = area.x + width + kSplitter, right = area.x + area.width;
    const VRect fields = fFields.GetRectangle();
    const int bottom = area.y + area.height - fields.height;

    void* moves = BeginDeferMove(5);
    fCustomers.Move(VRect(area.x, area.y, width, area.height), moves);
    fSplitter.Move(VRect(area.x + width, area.y, kSplitter, area.height), moves);
    fList.Move(VRect(left, area.y, right - left, bottom - area.y), moves);
    fFields.Move(VRect(left, bottom, fields.width, fields.height), moves);
    fLines.Move(VRect(left + fields.width, bottom, right - left - fields.width, fields.height),
                moves);
    EndDeferMove(moves);
}

bool MainForm::SplitterMoved(VWindow*, VEventData*) {
    LayOut();
    return false;
}

// The status bar has a hint, and the place in the list.
bool MainForm::Resized(VWindow*, VResizeEventData* data) {
    constexpr long kPlaceWidth = 140;
    VArray<long> edges;
    edges.SetCount(2);
    edges[0] = std::max(data->newRectangle.width - kPlaceWidth, 0L);
    edges[1] = -1;
    if (VStatusBar* bar = GetStatusBar())
        bar->SetItemEdges(edges);
    return false;
}

bool MainForm::Closing(VObject*, VEventData*) {
    if (!fFields.GetChanged())
        return false;
    const VMessageBoxReturn answer =
        VMessageBox::Message(this, VMessageBoxLevel::Question, VMessageBoxButton::YesNoCancel,
                             "Orders", "Save the changes to the order?");
    if (answer == VMessageBoxReturn::No)
        fFields.Undo();
    return answer == VMessageBoxReturn::Cancel ||
           (answer == VMessageBoxReturn::Yes && !fFields.Save());
}

bool MainForm::Ended(VWindow*, VEventData*) {
    VCurrentThread::PostQuitMessage(0);
    return false;
}
