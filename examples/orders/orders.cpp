// The program of a small trader. Its database lies beside it.
#include "orderform.h"
#include "sales.h"
#include "testing.h"
#include "tour.h"
#include "vapplication.h"
#include "winuser.h"

using namespace testing_platform;

class Orders : public VExeApplication {
    VCLASS(Orders, VExeApplication)
public:
    Orders() { SetEventHandler(RunEvent, this, &Orders::Start); }

private:
    bool Start(VObject*, VApplicationEventData* data) {
        VTransaction company;
        if (!OpenCompany(company, GetProgramPath() + "orders.db")) {
            data->exitCode = 1;
            return true;
        }
        OrderForm form(company);
        Tour tour({
            {"1-orders", [] {}},
            {"2-menu",
             [] {
                 PressKeys({VK_MENU, 'O'});
                 PressKeys({VK_DOWN});
             }},
            {"3-edit", [] { PressKeys({VK_RETURN}); }},
            {"4-typed", [] { Type("Garden Club\t1998-02-17\t1250.50"); }},
            {"5-saved", [] { PressKeys({VK_RETURN}); }},
            {"6-printed",
             [] {
                 PressKeys({VK_CONTROL, 'P'});
             }},
        });
        data->exitCode = tour.Run();
        return true;
    }
};

int main() {
    Orders program;
    return program.EntryPoint();
}
