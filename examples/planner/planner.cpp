// Appointments in a database, and beside them a board with notes. Calendars, notes and the
// timetable are controls in shared objects of their own, such as note.so, which the program chooses
// by name.
#include "appointments.h"
#include "board.h"
#include "commands.h"
#include "testing.h"
#include "tour.h"
#include "vapplication.h"
#include "vdialog.h"
#include "vicon.h"
#include "vmenu.h"
#include "vmessagebox.h"
#include "vmodule.h"
#include "voleapplication.h"
#include "vresourceid.h"
#include "vsemaphore.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

using namespace testing_platform;

// A dialog, so that keys lead everywhere.
class MainForm final : public VModelessDialog {
    VCLASS(MainForm, VModelessDialog)
public:
    explicit MainForm(const VString& files) : fMenu(VResourceID("Planner"), nullptr, true, false) {
        SetEventHandler(ResizeEvent, this, &MainForm::Resized);
        SetEventHandler(CloseEvent, this, &MainForm::Closing);
        SetEventHandler(QueryEndSessionEvent, this, &MainForm::SessionEnding);
        SetEventHandler(EndSessionEvent, this, &MainForm::SessionEnded);
        SetEventHandler(DestroyEvent, this, &MainForm::Ended);
        Create(nullptr, VRect(), "Planner", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 0);
        VRect place(40, 40, 880, 580);
        place.IntersectWith(VApplication::GetWorkArea());
        Move(place);  // dialogs are created by the size inside of their frame
        SetIcon(VIcon(VStockIcon::Application));
        PrepareMenu();
        fFrame.InitializeContainer();
        if (!fAppointments.Create(*this, fFrame, files + ".db"))
            VMessageBox::Message(this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Planner",
                                 "The appointments can't be opened.");
        fTimetable.Create(*this, fFrame, fAppointments.GetRecords());
        fBoard.Create(*this, fFrame, files + ".board");
        LayOut();
        Show(SW_SHOW);
    }
    ~MainForm() override { Destroy(); }

private:
    // The menus stay while an object adds its own.
    void PrepareMenu() {
        fMenu.GetPopupMenu(0)->SetNegotiatePosition(VNegotiatePosition::File);
        fMenu.GetPopupMenu(1)->SetNegotiatePosition(VNegotiatePosition::File);
        fMenu.GetPopupMenu(2)->SetNegotiatePosition(VNegotiatePosition::Container);
        for (int i = 0; i < fMenu.GetCount(); ++i) {
            VPopupMenu& popup = *fMenu.GetPopupMenu(i);
            popup.SetEventHandler(InitPopupMenuEvent, this, &MainForm::Opened);
            for (int j = 0; j < popup.GetCount(); ++j)
                popup.GetItem(j)->SetEventHandler(ClickEvent, this, &MainForm::Chosen);
        }
        SetMenu(&fMenu);
    }

    // The text that is being written; null when there is none.
    static VTextBox* FindText() {
        VWindow* focus = VWindow::GetFocusWindow();
        return focus && focus->IsDerivedFrom(VTextBox::ClassID()) ? static_cast<VTextBox*>(focus)
                                                                  : nullptr;
    }

    bool Can(int command) const {
        const bool isForText = command >= kCut && command <= kDelete && FindText();
        return command == kExit || isForText || fBoard.Can(command);
    }
    void Do(int command) {
        VTextBox* text = FindText();
        if (command == kExit)
            Close();
        else if (text && command == kCut)
            text->Cut();
        else if (text && command == kCopy)
            text->Copy();
        else if (text && command == kPaste)
            text->Paste();
        else if (text && command == kDelete)
            text->Clear();
        else if (Can(command))
            fBoard.Do(command);
    }

    bool Opened(VObject*, VEventData*) {
        for (int command : {kSave, kCut, kCopy, kPaste, kDelete, kConvert, kNext})
            fMenu.GetItem(VResourceID(command), true)->SetGrayed(!Can(command));
        fMenu.GetItem(VResourceID(kArrange), true)->SetChecked(fBoard.IsArranged());
        return false;
    }
    bool Chosen(VMenuItem* item, VEventData*) {
        Do(item->GetID());
        return true;
    }
    bool Resized(VWindow*, VEventData*) {
        const VRect room = GetClientRectangle();
        constexpr int kLeft = Appointments::kWidth;
        if (fBoard.GetHandle()) {
            fAppointments.Move(VRect(0, 0, kLeft, room.height));
            const int top = room.height - Timetable::kHeight;
            fBoard.Move(VRect(kLeft, 0, room.width - kLeft, top));
            fTimetable.Move(VRect(kLeft, top, room.width - kLeft, Timetable::kHeight));
        }
        return false;
    }

    // True keeps it open.
    bool Closing(VWindow*, VEventData*) {
        if (!fBoard.CloseLinked())
            return true;
        const bool isKept = fAppointments.Save(), isBoardKept = fBoard.Save();
        return !(isKept && isBoardKept) &&
               VMessageBox::Message(this, VMessageBoxLevel::Question, VMessageBoxButton::YesNo,
                                    "Planner",
                                    "Not everything can be saved. Close the planner anyway?",
                                    VMessageBoxDefaultButton::Second) != VMessageBoxReturn::Yes;
    }
    bool SessionEnding(VWindow*, VEventData* data) {
        data->result = !Closing(nullptr, nullptr);
        return true;
    }
    // At a shutdown nobody may have been asked.
    bool SessionEnded(VWindow*, VEventData*) {
        fAppointments.Save();
        fBoard.Save();
        return false;
    }
    bool Ended(VWindow*, VEventData*) {
        VCurrentThread::PostQuitMessage(0);
        return false;
    }

    VMenu fMenu;
    VOleContainer fFrame{this};
    Appointments fAppointments;
    Timetable fTimetable;
    Board fBoard;
};

class Planner : public VExeApplication {
    VCLASS(Planner, VExeApplication)
public:
    Planner() { SetEventHandler(RunEvent, this, &Planner::Start); }

private:
    // What vantrel-register does, so that nobody has to know of it.
    static bool Register(const char* name) {
        const VString file = GetProgramPath() + name;
        const HMODULE module = ::LoadLibrary(file.GetAnsiText());
        const auto enter =
            reinterpret_cast<HRESULT (*)()>(::GetProcAddress(module, "DllRegisterServer"));
        const bool isEntered = enter && SUCCEEDED(enter());
        ::FreeLibrary(module);
        return isEntered;
    }

    static void DragSlowly(POINT from, POINT to) {
        MovePointer(from.x, from.y);
        PressButton(VK_LBUTTON);
        ::Sleep(250);
        for (int i = 1; i <= 4; ++i) {
            MovePointer(from.x + (to.x - from.x) * i / 4, from.y + (to.y - from.y) * i / 4);
            ::Sleep(20);
        }
        ReleaseButton(VK_LBUTTON);
    }

    static std::vector<Tour::Step> GetSteps() {
        constexpr POINT kStore{221, 368}, kNext{111, 368}, kAdd{155, 368};
        constexpr POINT kNote{400, 180}, kBoard{820, 480};
        const auto putOff = [] {
            PressKeys({VK_MENU, 'D'});
            PressKeys({VK_RIGHT});
        };
        return {
            {"1-appointments", [] {}},
            {"2-a-day-later",
             [=] {
                 putOff();
                 Click(kStore);
             }},
            {"3-fixed",
             [=] {
                 Click(kNext);
                 putOff();
             }},
            {"4-note",
             [=] {
                 Click(kNext);
                 putOff();
                 Click(kStore);
                 PressKeys({VK_CONTROL, 'N'});
                 Type("Ask Jörg for the key of the back door");
             }},
            {"5-menus",
             [] {
                 PressKeys({VK_MENU, 'N'});
             }},
            {"6-green", [] { PressKeys({'G'}); }},
            {"7-calendar",
             [] {
                 PressKeys({VK_MENU, 'I'});
                 PressKeys({'C'});
             }},
            {"8-copied",
             [=] {
                 Click(kBoard);
                 Click(kNote);
                 PressKeys({VK_CONTROL, 'C'});
                 PressKeys({VK_CONTROL, 'V'});
             }},
            {"9-dragged",
             [=] {
                 DragSlowly({420, 220}, {480, 420});
             }},
            {"10-by-keys",
             [] {
                 PressKeys({VK_F6});  // the calendar, and behind it the first note
                 PressKeys({VK_F6});
                 PressKeys({VK_RETURN});
                 Type("!");
                 PressKeys({VK_ESCAPE});
                 PressKeys({VK_RIGHT});
                 PressKeys({VK_CONTROL, 'S'});
             }},
            {"11-new",
             [=] {
                 Click(kAdd);
                 Type("Water the roses");
                 Click(kStore);
             }},
            {"12-next",
             [=] {
                 Click(kNext);
                 putOff();
                 Click(kStore);
             }},
        };
    }

    bool Start(VObject*, VApplicationEventData* data) {
        VOleApplicationObject objects;
        objects.Initialize();
        if (!Register("calendar.so") || !Register("note.so") || !Register("week.so")) {
            VMessageBox::Message(
                nullptr, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Planner",
                "The calendar, the week and the notes have to lie beside the program.");
            data->exitCode = 1;
            return true;
        }
        const bool isForTour = Tour::IsWanted();
        const VString files = GetProgramPath() + (isForTour ? "tour" : "planner");
        if (isForTour)  // which begins with the same things each time
            for (const char* ending : {".db", ".board"})
                ::DeleteFile((files + ending).GetAnsiText());
        // Two of them would overwrite each other's board.
        VMutexSemaphore lock(("Planner " + files).GetAnsiText(), false);
        if (!lock.Lock(0)) {
            VMessageBox::Message(nullptr, VMessageBoxLevel::Information, VMessageBoxButton::OK,
                                 "Planner", "The planner is open already.");
            return true;
        }
        MainForm form(files);
        Tour tour(GetSteps());
        data->exitCode = tour.Run();
        return true;
    }
};

int main() {
    Planner program;
    return program.EntryPoint();
}
