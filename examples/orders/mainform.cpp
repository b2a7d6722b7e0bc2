#include "mainform.h"

#include <algorithm>

#include "commands.h"
#include "commctrl.h"
#include "document.h"
#include "vapplication.h"
#include "vicon.h"
#include "vstatusbar.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

MainForm::MainForm(VTransaction& company)
    : fCompany(company), fOptions(Options::Read()),
      fMenu(VResourceID("Orders"), nullptr, true, true) {
    SetEventHandler(ResizeEvent, this, &MainForm::Resized);
    SetEventHandler(MenuSelectEvent, this, &MainForm::PointedAt);
    SetEventHandler(UserEvent, this, &MainForm::DocumentEnded);
    SetEventHandler(QueryEndSessionEvent, this, &MainForm::SessionEnding);
    SetEventHandler(EndSessionEvent, this, &MainForm::SessionEnded);
    SetEventHandler(DestroyEvent, this, &MainForm::Ended);
    const VRect screen = VApplication::GetWorkArea();
    Create(nullptr, VRect(0, 0, std::min(1006, screen.width), std::min(700, screen.height)),
           fOptions.Company.GetAnsiText(), WS_OVERLAPPEDWINDOW, 0);
    Center();
    SetMinimumTrackingSize(VSize(520, 360));
    SetIcon(VIcon(VResourceID("Program")));
    PrepareMenu();
    CreateStatusBar();
    MakeToolbars();
    ReturnToPlace(*this);
    Show(SW_SHOW);
    ShowOrders("");
}

MainForm::~MainForm() = default;

// --- Menu and toolbars ---

void MainForm::PrepareMenu() {
    for (int i = 0; i < fMenu.GetCount(); ++i) {
        const VPopupMenu& popup = *fMenu.GetPopupMenu(i);
        for (int j = 0; j < popup.GetCount(); ++j) {
            VMenuItem* item = popup.GetItem(j);
            item->SetEventHandler(ClickEvent, this, &MainForm::Chosen);
            item->SetHintText(VString(VResourceID(item->GetID())));
        }
    }
    SetMenu(&fMenu);
    SetWindowMenu(fMenu.GetPopupMenu("&Window"));
}

// The buttons have the numbers of the commands.
void MainForm::MakeToolbars() {
    constexpr int kSeparator = TBSTYLE_SEP;
    const struct {
        int Command;
        int Picture;  // of the system's
        const char* Text;
    } buttons[] = {{kNew, 6, "New (Ctrl+N)"},
                   {kSave, 8, "Save (Ctrl+S)"},
                   {kUndo, 3, "Undo changes (Esc)"},
                   {kDelete, 5, "Delete"},
                   {0, 0, ""},
                   {kFind, 12, "Find orders (Ctrl+F)"},
                   {kFindInNotes, 13, "Find in notes (Ctrl+H)"},
                   {0, 0, ""},
                   {kPrint, 14, "Print (Ctrl+P)"},
                   {kOptions, 10, "Options"}};
    fToolbar.SetEventHandler(ClickEvent, this, &MainForm::Pressed);
    fToolbar.Create(this, VRect(), "Commands", fToolbar.GetDefaultStyle() | TBSTYLE_TOOLTIPS, 0);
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
    fNavigator.Create(this, VRect(0, 0, 150, 22), "Records");

    fToolbar.SetDockWrappable(true);
    fNavigator.SetDockedOffset(fToolbar.CalculateSize(VRect(0, 0, 1000, 0), false).width + 8);
    for (VControl* bar : std::initializer_list<VControl*>{&fNavigator, &fToolbar}) {
        bar->SetDockedParent(this);
        bar->SetDockedPosition(VDockTop);
        bar->SetEventHandler(CloseEvent, this, &MainForm::FloatingBarClosed);
    }
    LayOut();
}

// Its buttons are still needed.
bool MainForm::FloatingBarClosed(VWindow* bar, VEventData*) {
    bar->SetDockedPosition(VDockTop);
    LayOut();
    return true;
}

bool MainForm::Chosen(VObject* item, VEventData*) {
    Do(static_cast<VMenuItem*>(item)->GetID());
    return true;
}

// A floating toolbar gives the focus back.
bool MainForm::Pressed(VWindow*, VToolbarEventData* data) {
    Activate();
    Do(static_cast<int>(data->handle));
    return true;
}

bool MainForm::Navigated(VObject*, VDataNavigatorEventData* data) {
    switch (data->button) {
    case VDataNavigator::kMoveFirst: Do(kFirst); break;
    case VDataNavigator::kMovePrevious: Do(kPrevious); break;
    case VDataNavigator::kMoveNext: Do(kNext); break;
    case VDataNavigator::kMoveLast: Do(kLast); break;
    default: Do(kRefresh); break;
    }
    return true;
}

// Without an entry the menu has closed.
bool MainForm::PointedAt(VWindow*, VMessageEventData* data) {
    const VMenuObject* entry = fMenu.Find(data->message.GetMenuID(), VMenuItem::ClassID());
    SetHintText(entry ? entry->GetHintText() : VString());
    return false;
}

void MainForm::ShowState() {
    for (int i = 0; i < fMenu.GetCount(); ++i) {
        const VPopupMenu& popup = *fMenu.GetPopupMenu(i);
        for (int j = 0; j < popup.GetCount(); ++j)
            popup.GetItem(j)->SetEnabled(Can(popup.GetItem(j)->GetID()));
    }
    for (int i = 0; i < fToolbar.GetCount(); ++i) {
        const VToolbarItemHandle button = fToolbar.Retrieve(i);
        fToolbar.SetEnabled(button, Can(static_cast<int>(button)));
    }
    Document* document = GetActiveDocument();
    VDataSource* records = document ? &document->GetRecords() : nullptr;
    if (fNavigator.GetDataSource() != records)
        fNavigator.SetDataSource(records);
    if (VStatusBar* bar = GetStatusBar())
        bar->SetText(1, document ? document->GetPlace() : VString());
}

// --- The window itself ---

// The status bar has a hint, and the place in the active document.
bool MainForm::Resized(VWindow*, VResizeEventData* data) {
    constexpr long kPlaceWidth = 170;
    VArray<long> edges;
    edges.SetCount(2);
    edges[0] = std::max(data->newRectangle.width - kPlaceWidth, 0L);
    edges[1] = -1;
    if (VStatusBar* bar = GetStatusBar())
        bar->SetItemEdges(edges);
    return false;
}

bool MainForm::Ended(VWindow*, VEventData*) {
    KeepPlace(*this);
    VCurrentThread::PostQuitMessage(0);
    return false;
}

// Asks what closing asks. What isn't to be saved counts as unchanged, but stays where it is, since
// another program may keep the session open.
bool MainForm::SessionEnding(VWindow*, VEventData* data) {
    data->result = !CallEventHandler(QueryCloseEvent, this);
    if (data->result)
        for (const auto& document : fDocuments)
            document->GetRecords().SetRowChanged(false);
    return true;
}

// Saves what nobody has been asked about: all of it at a shutdown, or what was typed since then.
bool MainForm::SessionEnded(VWindow*, VEndSessionEventData* data) {
    for (const auto& document : fDocuments) {
        VQuery& records = document->GetRecords();
        if (!data->ending && records.GetEditMode() != VDSEditMode::None)
            records.SetRowChanged(true);
        else if (data->ending && document->HasChanges())
            document->SaveUnfinished();
    }
    return true;
}
