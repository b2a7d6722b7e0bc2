// Documents in a frame, with toolbars that can be dragged to other edges or made to float, to look
// at and to try.
#include "commands.h"
#include "commctrl.h"
#include "customerform.h"
#include "testing.h"
#include "tour.h"
#include "vapplication.h"
#include "vicon.h"
#include "vmenu.h"
#include "vresourceid.h"
#include "vthread.h"
#include "vtoolbar.h"
#include "windows.h"

using namespace testing_platform;

class Frame : public VMDIParent {
    VCLASS(Frame, VMDIParent)
public:
    Frame() : fMenu(VResourceID("Documents"), nullptr, true, true) {
        const std::pair<int, bool (Frame::*)(VObject*, VEventData*)> commands[] = {
            {kNewDocument, &Frame::New},    {kExit, &Frame::Exit},
            {kCascade, &Frame::CascadeAll}, {kTileAcross, &Frame::TileAcross},
            {kTileDown, &Frame::TileDown},  {kArrange, &Frame::Arrange},
        };
        for (const auto& [command, handler] : commands)
            fMenu.GetItem(VResourceID(command), true)->SetEventHandler(ClickEvent, this, handler);
        SetEventHandler(DestroyEvent, this, &Frame::Ended);
        VRect place(60, 40, 760, 520);
        place.IntersectWith(VApplication::GetWorkArea());
        Create(nullptr, place, "Documents", WS_OVERLAPPEDWINDOW, 0);
        SetIcon(VIcon(VStockIcon::Application));
        SetMenu(&fMenu);
        SetWindowMenu(fMenu.GetPopupMenu(1));
        CreateStatusBar();
        SetHintText("The toolbars can be dragged to other edges");
        AddToolbar(fFileBar, {{kNewDocument, 6}, {0, 0}, {kExit, 5}}, 0);
        AddToolbar(fWindowBar, {{0, 0}, {kCascade, 15}, {kTileAcross, 16}, {kTileDown, 17}}, 60);
        LayOut();
        for (const char* town : {"Harbour", "Old Town", "Station"})
            new CustomerForm(*this, town);
        Show(SW_SHOW);
    }

    VRect GetWindowBarPlace() const { return fWindowBar.GetRectangle(true); }

private:
    struct Button {
        int Command;  // 0 is a separator
        int Picture;  // of the system's 15, and then of the program's
    };
    void AddToolbar(VToolbar& toolbar, std::initializer_list<Button> buttons, int offset) {
        toolbar.Create(this, VRect(0, 0, 200, 30));
        toolbar.AddBitmap(true, false);
        toolbar.AddBitmap(VResourceID("Windows"), 3);
        for (const auto& [command, picture] : buttons) {
            VToolbarItemInfo item;
            item.style = command ? TBSTYLE_BUTTON : TBSTYLE_SEP;
            item.handle = VToolbarItemHandle(command);
            item.imageIndex = picture;
            toolbar.Add(item, toolbar.GetCount());
        }
        toolbar.SetEventHandler(ClickEvent, this, &Frame::Pressed);
        toolbar.SetEventHandler(CloseEvent, this, &Frame::FloatingBarClosed);
        toolbar.SetDockWrappable(true);
        toolbar.SetDockedParent(this);
        toolbar.SetDockedOffset(offset);
        toolbar.SetDockedPosition(VDockTop);
    }
    bool Pressed(VWindow*, VToolbarEventData* data) {
        return fMenu.GetItem(VResourceID(data->handle), true)->OnClick();
    }

    // Its buttons are still needed.
    bool FloatingBarClosed(VWindow* bar, VEventData*) {
        bar->SetDockedPosition(VDockTop);
        LayOut();
        return true;
    }

    bool New(VObject*, VEventData*) { return new CustomerForm(*this, "New town"); }
    bool Exit(VObject*, VEventData*) { return Close(); }
    bool CascadeAll(VObject*, VEventData*) { return Cascade(), true; }
    bool TileAcross(VObject*, VEventData*) { return Tile(true), true; }
    bool TileDown(VObject*, VEventData*) { return Tile(false), true; }
    bool Arrange(VObject*, VEventData*) { return ArrangeMinimized(); }
    bool Ended(VWindow*, VEventData*) {
        VCurrentThread::PostQuitMessage(0);
        return false;
    }

    VToolbar fFileBar, fWindowBar;
    VMenu fMenu;
};

class Documents : public VExeApplication {
    VCLASS(Documents, VExeApplication)
public:
    Documents() { SetEventHandler(RunEvent, this, &Documents::Start); }

private:
    // The outline of a toolbar that is being dragged shows before it is dropped.
    static void DragTo(int x, int y) {
        MovePointer(x / 2, y / 2);
        MovePointer(x, y);
    }

    bool Start(VObject*, VApplicationEventData* data) {
        Frame frame;
        const VRect bar = frame.GetWindowBarPlace();
        Tour tour({
            {"1-documents", [] {}},
            {"2-tiled",
             [] {
                 PressKeys({VK_MENU, 'W'}), PressKeys({'D'});
             }},
            {"3-maximized",
             [] {
                 PressKeys({VK_MENU, VK_SUBTRACT}), PressKeys({'X'});
             }},
            {"4-dragged",
             [&] {
                 MovePointer(bar.x + 3, bar.y + 8);
                 PressButton(VK_LBUTTON);
                 DragTo(500, 300);
             }},
            {"5-floating", [] { ReleaseButton(VK_LBUTTON); }},
            {"6-closed",
             [] {
                 Click({566, 304});
             }},
        });
        data->exitCode = tour.Run();
        return true;
    }
};

int main() {
    Documents program;
    return program.EntryPoint();
}
