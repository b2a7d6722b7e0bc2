// The end of the person's session, which programs may object to.
#include <gtest/gtest.h>

#include <X11/SM/SMlib.h>
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>

#include "child-test.h"
#include "testing.h"
#include "virtual-display.h"

namespace {

using namespace testing_platform;

// A session manager that knows one program.
class SessionManager {
public:
    SessionManager() {
        char error[256] = "";
        const auto admit = [](char*) -> Bool { return true; };
        SmsInitialize("Test", "1", Welcome, this, admit, sizeof error, error);
        EXPECT_TRUE(IceListenForConnections(&fCount, &fPlaces, sizeof error, error)) << error;
        IceSetHostBasedAuthProc(GetPlace(), admit);
        char* name = IceComposeNetworkIdList(1, &GetPlace());
        setenv("SESSION_MANAGER", name, true);
        std::free(name);
    }
    ~SessionManager() {
        SmsCleanUp(fProgram);
        IceSetShutdownNegotiation(fConnection, false);
        IceCloseConnection(fConnection);
        IceFreeListenObjs(fCount, fPlaces);
    }

    void Start(const char* program) {
        const std::string command = "exec " + ChildCommand(program);
        const char* arguments[] = {"sh", "-c", command.c_str(), nullptr};
        ASSERT_EQ(
            posix_spawnp(&fProcess, "sh", nullptr, nullptr, const_cast<char**>(arguments), environ),
            0);
        IceAcceptStatus status;
        fConnection = IceAcceptConnection(GetPlace(), &status);
        while (IceConnectionStatus(fConnection) == IceConnectPending)
            IceProcessMessages(fConnection, nullptr, nullptr);
        Await(fIsSaved);
    }

    // Whether the program agrees.
    bool AskToLogOut() {
        fIsRefused = false;
        SmsSaveYourself(fProgram, SmSaveBoth, true, SmInteractStyleAny, false);
        Await(fIsSaved);
        if (fIsRefused)
            SmsShutdownCancelled(fProgram);
        return !fIsRefused;
    }
    // Some managers let the person log out without an answer.
    void BeginToAsk() {
        SmsSaveYourself(fProgram, SmSaveBoth, true, SmInteractStyleAny, false);
        Await(fIsAsked);
    }
    void GoOn() { SmsShutdownCancelled(fProgram); }
    void LogOut() { SmsDie(fProgram); }
    int AwaitExitCode() {
        int state = 0;
        waitpid(fProcess, &state, 0);
        return state;
    }

private:
    static SessionManager& Get(SmPointer self) { return *static_cast<SessionManager*>(self); }

    // In the file system; the others are for the network.
    IceListenObj& GetPlace() { return fPlaces[fCount - 1]; }

    static Status Welcome(SmsConn program, SmPointer self, unsigned long* mask, SmsCallbacks* calls,
                          char**) {
        Get(self).fProgram = program;
        *mask = SmsRegisterClientProcMask | SmsSetPropertiesProcMask | SmsInteractRequestProcMask |
                SmsInteractDoneProcMask | SmsSaveYourselfDoneProcMask;
        calls->register_client = {[](SmsConn program, SmPointer, char*) -> Status {
                                      static char id[] = "1";
                                      SmsRegisterClientReply(program, id);
                                      SmsSaveYourself(program, SmSaveLocal, false,
                                                      SmInteractStyleNone, false);
                                      return true;
                                  },
                                  self};
        calls->set_properties = {[](SmsConn, SmPointer, int count, SmProp** properties) {
                                     std::for_each_n(properties, count, SmFreeProperty);
                                     std::free(properties);
                                 },
                                 self};
        calls->interact_request = {[](SmsConn program, SmPointer self, int) {
                                       SmsInteract(program);
                                       Get(self).fIsAsked = true;
                                   },
                                   self};
        calls->interact_done = {
            [](SmsConn, SmPointer self, Bool refuses) { Get(self).fIsRefused = refuses; }, self};
        calls->save_yourself_done = {
            [](SmsConn, SmPointer self, Bool) { Get(self).fIsSaved = true; }, self};
        return true;
    }

    void Await(bool& news) {
        while (!news)
            ASSERT_EQ(IceProcessMessages(fConnection, nullptr, nullptr), IceProcessMessagesSuccess);
        news = false;
    }

    int fCount = 0;
    IceListenObj* fPlaces = nullptr;
    IceConn fConnection = nullptr;
    SmsConn fProgram = nullptr;
    pid_t fProcess = 0;
    bool fIsAsked = false;
    bool fIsSaved = false;
    bool fIsRefused = false;
};

// What the program has heard, in the order in which it came.
std::string heard;

HWND ShowWindow() {
    WNDCLASS type = {};
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_QUERYENDSESSION) {
            heard += "asked ";
            return MessageBox(window, "Save the changes?", "", MB_YESNOCANCEL) != IDCANCEL;
        }
        if (message == WM_ENDSESSION)
            heard += wParam ? "ended " : "kept ";
        return DefWindowProc(window, message, wParam, lParam);
    };
    type.lpszClassName = "Session";
    RegisterClass(&type);
    return CreateWindowEx(0, "Session", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 200, 100,
                          nullptr, nullptr, nullptr, nullptr);
}

void HandleMessages() {
    MSG message;
    while (GetMessage(&message, nullptr, 0, 0))
        DispatchMessage(&message);
}

TEST(Program, DISABLED_ObjectsOnce) {
    AnswerDialogs([](const ModalDialog&) { return heard == "asked " ? IDCANCEL : IDYES; });
    ShowWindow();
    HandleMessages();
    EXPECT_EQ(heard, "asked kept asked ended ");
}

TEST(Session, EndsWhenTheProgramAgrees) {
    SessionManager manager;
    manager.Start("ObjectsOnce");
    EXPECT_FALSE(manager.AskToLogOut());
    EXPECT_TRUE(manager.AskToLogOut());
    manager.LogOut();
    EXPECT_EQ(manager.AwaitExitCode(), 0);
}

TEST(Program, DISABLED_WaitsForAnAnswer) {
    PressKeys({VK_SHIFT});  // there is a person
    ShowWindow();
    HandleMessages();
    EXPECT_EQ(heard, "asked ended ");
}

TEST(Session, EndsWhileThePersonIsAsked) {
    SessionManager manager;
    manager.Start("WaitsForAnAnswer");
    manager.BeginToAsk();
    manager.LogOut();
    EXPECT_EQ(manager.AwaitExitCode(), 0);
}

// What the window has done for the end is to be undone after its answer, too.
TEST(Program, DISABLED_AnswersLate) {
    PressKeys({VK_SHIFT});
    const HWND window = ShowWindow();
    WatchMessages([window](const MSG& message) {
        if (message.hwnd != window || message.message != WM_ENDSESSION)
            return;
        if (heard == "asked ")
            PressKeys({VK_RETURN});
        else
            PostQuitMessage(0);
    });
    HandleMessages();
    EXPECT_EQ(heard, "asked kept kept ");
}

TEST(Session, GoesOnWhileThePersonIsAsked) {
    SessionManager manager;
    manager.Start("AnswersLate");
    manager.BeginToAsk();
    manager.GoOn();
    EXPECT_EQ(manager.AwaitExitCode(), 0);
}

TEST(Program, DISABLED_StoresAtASignal) {
    ShowWindow();
    kill(getpid(), SIGTERM);
    HandleMessages();
    EXPECT_EQ(heard, "ended ");
}

TEST(Signals, EndProgramsInOrder) {
    EXPECT_EQ(std::system(ChildCommand("StoresAtASignal").c_str()), 0);
}

// Otherwise handlers would store everything twice.
TEST(Program, DISABLED_LosesTheScreenAtASignal) {
    VirtualDisplay display;
    ShowWindow();
    kill(getpid(), SIGTERM);
    display.Stop();
    Sleep(200);  // until both are known
    HandleMessages();
    EXPECT_EQ(heard, "ended ");
}

TEST(Signals, AndTheLostScreenAreOneEnd) {
    EXPECT_EQ(std::system(ChildCommand("LosesTheScreenAtASignal").c_str()), 0);
}

TEST(Program, DISABLED_IsInterrupted) {
    ShowWindow();
    kill(getpid(), SIGINT);
    HandleMessages();
    EXPECT_EQ(heard, "ended ");
}

// Otherwise a shell would go on with its script.
TEST(Signals, InterruptScripts) {
    const int state = std::system(("exec " + ChildCommand("IsInterrupted")).c_str());
    EXPECT_TRUE(WIFSIGNALED(state) && WTERMSIG(state) == SIGINT) << state;
}

// Where there are no windows, or others wait for the signal, nothing is different.
TEST(Signals, EndProgramsWithoutWindowsAtOnce) {
    const auto end = [] {
        // Threads with windows may leave signals to others.
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_BLOCK, &all, nullptr);
        DestroyWindow(ShowWindow());
        pthread_sigmask(SIG_UNBLOCK, &all, nullptr);
        kill(getpid(), SIGTERM);
        Sleep(INFINITE);
    };
    EXPECT_EXIT(end(), testing::KilledBySignal(SIGTERM), "");
}

TEST(Signals, AreLeftToProgramsThatHandleThem) {
    const auto end = [] {
        std::signal(SIGTERM, [](int) { _exit(3); });
        ShowWindow();
        kill(getpid(), SIGTERM);
        Sleep(INFINITE);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(3), "");
}

}  // namespace
