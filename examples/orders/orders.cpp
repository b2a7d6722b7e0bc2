// The program of a small trader. Its database lies beside it.
#include "company.h"
#include "mainform.h"
#include "ordertour.h"
#include "vapplication.h"

class Orders : public VExeApplication {
    VCLASS(Orders, VExeApplication)
public:
    Orders() { SetEventHandler(RunEvent, this, &Orders::Start); }

private:
    bool Start(VObject*, VApplicationEventData* data) {
        VTransaction company;
        if (!OpenCompany(company, GetProgramPath() + "company.db")) {
            data->exitCode = 1;
            return true;
        }
        MainForm form(company);
        data->exitCode = Tour(GetOrderTour()).Run();
        return true;
    }
};

int main() {
    Orders program;
    return program.EntryPoint();
}
