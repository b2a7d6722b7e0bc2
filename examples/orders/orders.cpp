// The program of a small trader. Its database lies beside it. Other programs can drive it: it is
// registered for that with "orders -RegServer".
//
// What a person wants arrives at the frame (mainform.h) as one of the numbers in commands.h. The
// frame does it, or has the active document do it (document.h). That has a list of records
// (recordlist.h) and the fields of the selected one (recordfields.h), both bound to one query,
// which reads and writes the database.
#include "company.h"
#include "mainform.h"
#include "ordertour.h"
#include "shellapi.h"
#include "shop.h"
#include "vmessagebox.h"
#include "voleapplication.h"
#include "vthread.h"
#include "winbase.h"

class Orders : public VOleExeApplication {
    VCLASS(Orders, VOleExeApplication)
public:
    Orders() { SetEventHandler(RunEvent, this, &Orders::Start); }

private:
    bool Start(VObject*, VApplicationEventData* data) {
        const bool isForProgram = GetCommandLine() == "-Embedding";
        const bool isForTour = !isForProgram && Tour::IsWanted();
        const VString file = GetProgramPath() + (isForTour ? "tour.db" : "company.db");
        if (isForTour)  // which begins with the same orders each time
            DeleteFile(file, nullptr, FOF_SILENT | FOF_NOCONFIRMATION | FOF_NOERRORUI);
        VTransaction company;
        VString reason;
        if (!OpenCompany(company, file, reason))
            data->exitCode = Fail(file, reason);
        else if (isForProgram)
            data->exitCode = Serve(company);
        else
            data->exitCode = Show(company);
        return true;
    }

    // Without a reason, who was asked for another file has cancelled that.
    static int Fail(const VString& file, const VString& reason) {
        if (!reason.GetEmpty())
            VMessageBox::Messagef(nullptr, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
                                  "The books in %s can't be opened.\n%s",
                                  ::GetHostPath(file.GetAnsiText()), reason.GetAnsiText());
        return 1;
    }

    // For another program, until that has enough of it.
    int Serve(VTransaction& company) {
        Shop::Open(company, [] {});
        ExeRegisterClassObjects();
        return VCurrentThread::ProcessMessages() ? 0 : 1;
    }

    // For a person, who ends it. Other programs find it meanwhile.
    int Show(VTransaction& company) {
        MainForm form(company);
        VOleApplicationObject calls;  // tells of clients that don't respond
        calls.Initialize();
        calls.SetApplicationWindow(&form);
        Shop::Open(company, [&form] { form.TellOthers(nullptr); });
        SetUserMode(true);
        ExeRegisterClassObjects();
        const int exitCode = Tour(GetOrderTour()).Run();
        ExeRevokeClassObjects();
        return exitCode;
    }
};

int main() {
    Orders program;
    return program.EntryPoint();
}
