#include "vprocess.h"

#include <gtest/gtest.h>

#include "child-test.h"
#include "vvalues.h"
#include "winbase.h"

namespace {

TEST(VProcess, RunsAProgram) {
    VProcess process;
    EXPECT_FALSE(process.Wait());
    EXPECT_FALSE(process.Create("no-such-program"));
    EXPECT_FALSE(process.GetValid());
    EXPECT_FALSE(process.Create(nullptr));

    VThread thread;
    EXPECT_TRUE(process.Create("sleep 100", &thread));
    EXPECT_TRUE(process.GetActive());
    EXPECT_TRUE(thread.GetActive());
    EXPECT_FALSE(process.Wait(10, false));
    VProcess copy = process;
    EXPECT_TRUE(process.Create("sh -c \"exit 3\""));
    EXPECT_TRUE(process.Wait(kForever, false));
    EXPECT_EQ(process.GetExitCode(), 3);

    EXPECT_TRUE(copy.Terminate(0x12345));
    EXPECT_TRUE(copy.Wait());
    EXPECT_EQ(copy.GetExitCode(), 0x12345);
    EXPECT_FALSE(copy.GetActive());
    EXPECT_FALSE(thread.GetActive());
}

TEST(VProcess, TellsAProgramHowToShowItself) {
    VPoint position(-5, 6);
    VSize size(70, 80);
    VShowStyle show = 3;
    VProcess process =
        VCurrentProcess::Create(ChildCommand("Placed").c_str(), nullptr, &position, &size, &show);
    EXPECT_TRUE(process.Wait());
    EXPECT_EQ(process.GetExitCode(), 1);
    process = VCurrentProcess::Create(ChildCommand("Plain").c_str());
    EXPECT_TRUE(process.Wait());
    EXPECT_EQ(process.GetExitCode(), 1);
}

TEST(VProcess, DISABLED_Placed) {
    STARTUPINFO startup;
    ::GetStartupInfo(&startup);
    ::ExitProcess(startup.dwFlags == 0x47 && startup.dwX == DWORD(-5) && startup.dwY == 6 &&
                  startup.dwXSize == 70 && startup.dwYSize == 80 && startup.wShowWindow == 3);
}

TEST(VProcess, DISABLED_Plain) {
    STARTUPINFO startup;
    ::GetStartupInfo(&startup);
    ::ExitProcess(startup.dwFlags == 0x40);
}

TEST(VCurrentProcess, IsNamedByAHandleOfItsOwn) {
    VProcess own = VCurrentProcess();
    EXPECT_EQ(own.GetID(), VCurrentProcess().GetID());
    EXPECT_NE(own.GetHandle(), VCurrentProcess().GetHandle());
    EXPECT_TRUE(own.GetActive());
}

}  // namespace
