// The program of a small trader. Its database lies beside it.
#include "orderform.h"
#include "sales.h"
#include "tour.h"
#include "vapplication.h"
#include "vthread.h"

class Orders : public VExeApplication {
    VCLASS(Orders, VExeApplication)
public:
    Orders() { SetEventHandler(RunEvent, this, &Orders::Start); }

private:
    bool Start(VObject*, VApplicationEventData* data) {
        VTransaction company;
        const VString folder = GetProgramPath();
        if (!OpenCompany(company, folder + "orders.db")) {
            data->exitCode = 1;
            return true;
        }
        const bool isSeen = GetMousePresent();
        OrderForm form(company);
        Tour tour(folder);
        VThread guide;
        if (!isSeen)
            guide = VCurrentThread::Create(&tour, &Tour::Go);
        VCurrentThread::ProcessMessages();
        if (!isSeen && guide.Wait())
            data->exitCode = static_cast<int>(guide.GetExitCode());
        return true;
    }
};

int main() {
    Orders program;
    return program.EntryPoint();
}
