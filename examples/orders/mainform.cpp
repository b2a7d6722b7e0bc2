#include "mainform.h"

#include <algorithm>

#include "commands.h"
#include "commctrl.h"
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
    fOrders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    fOrders.SetSQL("select *, case paid when 1 then 'yes' end as settled from orders "
                   "order by number");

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
    fList.SetPopup(fMenu.GetPopupMenu("&Order"));
    fList.SetEventHandler(MenuSelectEvent, this, &MainForm::PointedAt);
    fList.SetEventHandler(KeyDownEvent, this, &MainForm::ListKeyPressed);
    fList.SetEventHandler(DoubleClickEvent, this, &MainForm::EditSelected);
    fList.SetEventHandler(SelectEvent, this, &MainForm::ShowPlace);
    fFields.SetEventHandler(ChangeEvent, this, &MainForm::OrderStored);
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

// The customer may be a new one, or none any more.
bool MainForm::OrderStored(VObject*, VEventData*) {
    fCustomers.ReadCustomers();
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
