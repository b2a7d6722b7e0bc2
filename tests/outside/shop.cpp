#include <cstdio>

#include "tariff.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "vstring.h"

int main() {
    VModule tariff;
    if (!tariff.Load("tariff"))
        return 1;
    auto getPrice = reinterpret_cast<int (*)(unsigned int)>(tariff.FindProcedure("GetPrice"));
    VString text;
    text.Sprintf("%d %d %d %s", getPrice(1), getPrice(2), getPrice(3),
                 VString(VResourceID(kUnit), tariff.GetHandle()).GetAnsiText());
    std::puts(text.GetAnsiText());
    return !(text == "20 1024 0 per month");
}
