#include "ordertour.h"

#include "testing.h"

using namespace testing_platform;

std::vector<Tour::Step> GetOrderTour() {
    const auto press = [](std::vector<int> keys) { return [keys] { PressKeys(keys); }; };
    return {
        {"01-orders", [] {}},
        {"02-menu", press({VK_MENU, 'O'})},
        {"03-search",
         [] {
             PressKeys({VK_ESCAPE});
             PressKeys({VK_ESCAPE});
             PressKeys({VK_CONTROL, 'F'});
             Type("mill");
         }},
        {"04-found", press({VK_RETURN})},
        {"05-edit",
         [] {
             PressKeys({VK_MENU, 'T'});
             Type("2/30/1998");
         }},
        {"06-refused", press({VK_CONTROL, 'S'})},
        {"07-saved",
         [] {
             PressKeys({VK_RETURN});
             Type("2/28/1998");
             PressKeys({VK_CONTROL, 'S'});
         }},
        {"08-new",
         [] {
             PressKeys({VK_CONTROL, 'N'});
             Type("Garden Club\t\t1250.50\tFor the {summer party}");
         }},
        {"09-stored", press({VK_CONTROL, 'S'})},
        {"10-delete",
         [] {
             PressKeys({VK_MENU, 'O'});
             Type("d");
         }},
        {"11-deleted", press({VK_RETURN})},
        {"12-print", press({VK_CONTROL, 'P'})},
        {"12-printed", press({VK_RETURN})},
        {"13-customers",
         [] {
             PressKeys({VK_RETURN});
             PressKeys({VK_MENU, 'F'});
             Type("c");
         }},
        {"14-customer",
         [] {
             PressKeys({VK_DOWN});
             PressKeys({VK_DOWN});
             PressKeys({VK_MENU, 'A'});
             Type("Tom Reed jr.");
         }},
        {"15-itsorders", press({VK_CONTROL, 'O'})},
        {"50-day",
         [] {
             for (const int key : {VK_RIGHT, VK_RIGHT, VK_F2})
                 PressKeys({key});
             Type("2/9/1998");
         }},
        {"51-amount",
         [] {
             PressKeys({VK_TAB});
             Type("320.5");
         }},
        {"52-article",
         [] {
             PressKeys({VK_RETURN});
             PressKeys({VK_MENU, 'R'});
         }},
        {"53-quantity",
         [] {
             for (const int key : {VK_DOWN, VK_DOWN, VK_RETURN})
                 PressKeys({key});
             Type("3");
         }},
        {"54-sum", press({VK_RETURN})},
        {"16-tiled",
         [] {
             PressKeys({VK_MENU, 'W'});
             Type("a");
         }},
        {"17-windows", press({VK_MENU, 'W'})},
        {"18-unsaved",
         [] {
             PressKeys({VK_ESCAPE});
             PressKeys({VK_ESCAPE});
             PressKeys({VK_MENU, 'A'});
             Type("99");
             PressKeys({VK_CONTROL, VK_TAB});
             PressKeys({VK_MENU, 'A'});
             Type("Rose Reed");
             PressKeys({VK_MENU, VK_F4});
         }},
        {"19-next", press({'N'})},
        {"20-kept", press({VK_ESCAPE})},
        {"30-options",
         [] {
             PressKeys({VK_ESCAPE});
             PressKeys({VK_MENU, 'V'});
             Type("p");
         }},
        {"31-texts", press({VK_CONTROL, VK_TAB})},
        {"32-unpaid",
         [] {
             PressKeys({VK_CONTROL, VK_TAB});
             PressKeys({VK_MENU, 'P'});
             PressKeys({VK_RETURN});
         }},
        {"33-customer",
         [] {
             PressKeys({VK_MENU, 'O'});
             Type("w");
         }},
        {"34-address", press({VK_RETURN})},
        {"35-refused",
         [] {
             Type("town library\t\t2 Hill Road\tOld Town");
             PressKeys({VK_RETURN});
         }},
        {"36-last",
         [] {
             PressKeys({VK_RETURN});
             Type("Hill School");
             PressKeys({VK_RETURN});
         }},
        {"37-firstorder", press({VK_RETURN})},
        {"38-notes",
         [] {
             Type("\t\t300\tRoses, white roses and more roses");
             PressKeys({VK_CONTROL, 'H'});
             Type("roses\ttulips");
         }},
        {"39-found", press({VK_RETURN})},
        {"40-replaced", press({VK_MENU, 'A'})},
        {"41-export",
         [] {
             PressKeys({VK_RETURN});
             PressKeys({VK_ESCAPE});
             PressKeys({VK_MENU, 'F'});
             Type("e");
         }},
        {"42-setup",
         [] {
             PressKeys({VK_RETURN});
             PressKeys({VK_MENU, 'F'});
             Type("s");
         }},
    };
}
