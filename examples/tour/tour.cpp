#include "tour.h"

#include <cstdio>

#include "testing.h"
#include "vapplication.h"
#include "vthread.h"
#include "windows.h"

bool Tour::IsWanted() {
    return !VApplication::GetMousePresent();
}

int Tour::Run() {
    if (!IsWanted()) {
        VCurrentThread::ProcessMessages();
        return 0;
    }
    VThread guide = VCurrentThread::Create(this, &Tour::Go);
    VCurrentThread::ProcessMessages();
    return guide.Wait() ? static_cast<int>(guide.GetExitCode()) : 1;
}

bool Tour::Save(const VString& name) const {
    ::Sleep(250);  // long enough for all that the last keys have caused
    const VString file = VApplication::GetProgramPath() + name + ".png";
    const char* path = ::GetHostPath(file.GetAnsiText());
    const bool isSaved = testing_platform::SaveDesktop(path);
    std::printf(isSaved ? "%s\n" : "%s can't be written\n", path);
    return isSaved;
}

unsigned long Tour::Go(void*) {
    bool isComplete = true;
    for (const auto& [picture, action] : fSteps) {
        action();
        isComplete &= Save(picture);
    }
    VApplication::GetApplicationObject()->Quit();
    return !isComplete;
}
