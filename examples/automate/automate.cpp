// Drives the program of examples/orders: takes an order there, and hears that it has arrived. The
// program is started if nobody has done so. It has to be registered once: orders -RegServer
#include <algorithm>
#include <cstdio>
#include <vector>

#include "vapplication.h"
#include "vbstring.h"
#include "voleprogrammable.h"
#include "vthread.h"
#include "vtimer.h"

class Customer : public VObject {
public:
    bool Order(const char* name, double amount) {
        fShop.SetOleEventHandler(this, 0, kAdded, &Customer::OrderAdded);
        long count, add;
        if (!fShop.Create("Orders.Shop") || !fShop.IDofName("Count", count) ||
            !fShop.IDofName("Add", add))
            return false;

        VBString customer(name);
        const unsigned short types[] = {VT_BSTR, VT_R8};
        int number = 0, orders = 0;
        if (!fShop.Method(add, 2, types, VT_I4, &number, &customer, amount) ||
            !fShop.PropertyGet(count, VT_I4, &orders))
            return false;
        std::printf("%s has order %d, one of %d.\n", name, number, orders);
        return HasHeard(number);
    }

private:
    static constexpr long kAdded = 1;

    // The news of an order may come after the answer, while messages are fetched.
    bool HasHeard(int number) {
        constexpr unsigned long kPatience = 30'000;
        fAwaited = number;
        VTimer patience;
        patience.SetEventHandler(TimerEvent, this, &Customer::LosePatience);
        patience.Start(kPatience);
        if (!IsKnown(number))
            VCurrentThread::ProcessMessages();
        return IsKnown(number);
    }
    bool IsKnown(int number) const { return std::ranges::find(fHeard, number) != fHeard.end(); }

    bool LosePatience(VObject*, VTimerEventData*) { return VCurrentThread::PostQuitMessage(1); }

    void OrderAdded(unsigned int, long, VVariant* arguments, int) {
        fHeard.push_back(arguments[0]);
        std::printf("There is a new order: %d\n", fHeard.back());
        if (fHeard.back() == fAwaited)
            VCurrentThread::PostQuitMessage(0);
    }

    VOleProgrammableObject fShop;
    std::vector<int> fHeard;  // the orders of other customers as well
    int fAwaited = 0;
};

class Automate : public VExeApplication {
    VCLASS(Automate, VExeApplication)
public:
    Automate() { SetEventHandler(RunEvent, this, &Automate::Start); }

private:
    bool Start(VObject*, VApplicationEventData* data) {
        if (!Customer().Order("Town Library", 120)) {
            std::puts("There is no order. Is the program registered? Try: orders -RegServer");
            data->exitCode = 1;
        }
        return true;
    }
};

int main() {
    Automate program;
    return program.EntryPoint();
}
