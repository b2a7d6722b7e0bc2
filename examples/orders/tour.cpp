#include "tour.h"

#include <cstdio>
#include <functional>

#include "testing.h"
#include "vapplication.h"
#include "windows.h"

using namespace testing_platform;

bool Tour::Save(const char* name) {
    ::Sleep(250);  // long enough for all that the last keys have caused
    const VString file = fFolder + name + ".png";
    const bool isSaved = SaveDesktop(::GetHostPath(file.GetAnsiText()));
    std::printf(isSaved ? "%s\n" : "%s can't be written\n", ::GetHostPath(file.GetAnsiText()));
    return isSaved;
}

unsigned long Tour::Go(void*) {
    const struct {
        const char* Picture;
        std::function<void()> Action;
    } steps[] = {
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
    };
    bool isComplete = true;
    for (const auto& [picture, action] : steps) {
        action();
        isComplete &= Save(picture);
    }
    VApplication::GetApplicationObject()->Quit();
    return !isComplete;
}
