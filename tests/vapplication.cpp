#include "vapplication.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <thread>

#include "on-system.h"
#include "vperthread.h"
#include "vstring.h"
#include "vwindow.h"
#include "winuser.h"

namespace {

TEST(VApplication, KnowsItsSystem) {
    VOSVersionInfo info;
    EXPECT_EQ(VApplication::OSType(&info), VOSType::WindowsNT);
    EXPECT_EQ(info.type, VOSType::WindowsNT);
    EXPECT_EQ(info.majorVersion, 4);
    EXPECT_EQ(VApplication::OSType(), VOSType::WindowsNT);
}

TEST(VApplication, KnowsWindows95) {
    ON_SYSTEM({.platform = VER_PLATFORM_WIN32_WINDOWS});
    EXPECT_EQ(VApplication::OSType(), VOSType::Windows95);
}

TEST(VApplication, KnowsWin32s) {
    ON_SYSTEM({.platform = VER_PLATFORM_WIN32s, .majorVersion = 3, .minorVersion = 10});
    VOSVersionInfo info;
    EXPECT_EQ(VApplication::OSType(&info), VOSType::Win32s);
    EXPECT_EQ(info.minorVersion, 10);
}

// Tells when it ends.
struct Mortal : VEventGenerator {
    explicit Mortal(std::string name) : name(std::move(name)) {}
    ~Mortal() override { ended += name + ' '; }
    bool DeleteLater(VObject*, VEventData*) {
        VApplication::RegisterDeleteObject(this);
        ended += "handler-of-" + name + ' ';
        return false;
    }

    std::string name;
    static inline std::string ended;
};

struct DeferredDeletion : testing::Test {
    DeferredDeletion() { Mortal::ended.clear(); }
};

TEST_F(DeferredDeletion, WaitsForOuterEvents) {
    struct Outer : Mortal {
        using Mortal::Mortal;
        bool FireInner(VObject*, VEventData*) {
            auto* inner = new Mortal("inner");
            inner->SetEventHandler(ClickEvent, inner, &Mortal::DeleteLater);
            inner->SetEventHandler(ClickEvent, this, &Outer::Flush);
            inner->CallEventHandler(ClickEvent, inner);
            ended += "then ";
            return false;
        }
        bool Flush(VObject*, VEventData*) {
            VApplication::ForceDelete();
            return false;
        }
    } outer("outer");
    outer.SetEventHandler(ClickEvent, &outer, &Outer::FireInner);
    outer.CallEventHandler(ClickEvent, &outer);
    EXPECT_EQ(Mortal::ended, "handler-of-inner then ");
    VApplication::ForceDelete();
    EXPECT_EQ(Mortal::ended, "handler-of-inner then inner ");
}

TEST_F(DeferredDeletion, SparesWhatIsInUseOrKept) {
    auto* used = new Mortal("used");
    auto* kept = new Mortal("kept");
    EXPECT_TRUE(VApplication::RegisterDeleteObject(used));
    EXPECT_FALSE(VApplication::RegisterDeleteObject(used));
    EXPECT_FALSE(VApplication::RegisterDeleteObject(nullptr));
    VApplication::RegisterDeleteObject(kept);
    {
        VEventGenerator::Guard guard(*used);
        VApplication::ForceDelete(false, kept);
        EXPECT_EQ(Mortal::ended, "");
    }
    VApplication::ForceDelete(false, kept);
    EXPECT_EQ(Mortal::ended, "used ");
    VApplication::ForceDelete();
    EXPECT_EQ(Mortal::ended, "used kept ");
}

TEST_F(DeferredDeletion, ForgetsObjectsThatOthersDelete) {
    struct Owner : Mortal {
        using Mortal::Mortal;
        std::unique_ptr<Mortal> owned = std::make_unique<Mortal>("owned");
    };
    auto* owner = new Owner("owner");
    VApplication::RegisterDeleteObject(owner);
    VApplication::RegisterDeleteObject(owner->owned.get());
    VApplication::ForceDelete();
    EXPECT_EQ(Mortal::ended, "owned owner ");
}

// Writes down the events of its life.
struct Program : VExeApplication {
    Program() {
        for (VEventID id : {StartEvent, RunEvent, EndEvent})
            SetEventHandler(id, this, &Program::Live);
    }
    bool Live(VObject*, VApplicationEventData* data) {
        life += std::string(VEventGeneratorSpy::EventName(data->eventID)) + ' ';
        if (data->eventID == StartEvent)
            data->abort = refuses;
        else
            data->exitCode = data->exitCode * 10 + 4;
        return false;
    }

    std::string life;
    bool refuses = false;
};

TEST(VApplication, LivesFromStartToEnd) {
    Program program;
    EXPECT_EQ(VApplication::GetApplicationObject(), &program);
    auto* waiting = new Mortal("waiting");
    Mortal::ended.clear();
    VApplication::RegisterDeleteObject(waiting);
    EXPECT_EQ(program.EntryPoint(), 44);
    EXPECT_EQ(program.life, "StartEvent RunEvent EndEvent ");
    EXPECT_EQ(Mortal::ended, "waiting ");
    EXPECT_EQ(program.GetLocalModule().GetHandle(),
              VApplication::GetExecutableModule().GetHandle());

    program.life.clear();
    program.refuses = true;
    EXPECT_EQ(program.EntryPoint(), 4);
    EXPECT_EQ(program.life, "StartEvent EndEvent ");
}

TEST(VApplication, FindsObjectsByNames) {
    Mortal first("first"), second("second");
    VObject plain;
    EXPECT_FALSE(VApplication::AddObject(nullptr, "nothing"));
    EXPECT_TRUE(VApplication::AddObject(&plain, "orders"));
    EXPECT_TRUE(VApplication::AddObject(&first, "orders"));
    EXPECT_TRUE(VApplication::AddObject(&second, "orders"));
    EXPECT_EQ(VApplication::FindObject("orders"), &plain);
    EXPECT_EQ(VApplication::FindObject("orders", VEventGenerator::ClassID()), &first);
    EXPECT_EQ(VApplication::FindObject("Orders"), nullptr);

    // A new name replaces the object's old one.
    VApplication::AddObject(&first, "customers");
    EXPECT_EQ(VApplication::FindObject("customers"), &first);
    EXPECT_EQ(VApplication::FindObject("orders", VEventGenerator::ClassID()), &second);

    EXPECT_TRUE(VApplication::RemoveObject("orders", VEventGenerator::ClassID()));
    EXPECT_FALSE(VApplication::RemoveObject("orders", VEventGenerator::ClassID()));
    EXPECT_TRUE(VApplication::RemoveObject(&first));
    EXPECT_FALSE(VApplication::RemoveObject(&first));
    EXPECT_TRUE(VApplication::RemoveObject("orders"));
    EXPECT_EQ(VApplication::FindObject("orders"), nullptr);
}

TEST(VDLLApplication, HearsOfProcessesAndThreads) {
    struct Library : VDLLApplication {
        bool Notice(VObject*, VProcessEventData* data) {
            heard += std::string(VEventGeneratorSpy::EventName(data->eventID)) +
                     (data->dynamic ? "+ " : " ");
            data->result = !refuses;
            return false;
        }
        bool NoticeThread(VObject*, VEventData* data) {
            heard += std::string(VEventGeneratorSpy::EventName(data->eventID)) + ' ';
            return false;
        }
        std::string heard;
        bool refuses = false;
    } library;
    library.SetEventHandler(ProcessAttachEvent, &library, &Library::Notice);
    library.SetEventHandler(ProcessDetachEvent, &library, &Library::Notice);
    library.SetEventHandler(ThreadAttachEvent, &library, &Library::NoticeThread);
    library.SetEventHandler(ThreadDetachEvent, &library, &Library::NoticeThread);
    HINSTANCE module = VApplication::GetExecutableModule().GetHandle();
    EXPECT_TRUE(library.EntryPoint(module, DLL_PROCESS_ATTACH, nullptr));
    EXPECT_EQ(library.GetLocalModule().GetHandle(), module);
    for (DWORD reason : {DLL_THREAD_ATTACH, DLL_THREAD_DETACH, DLL_PROCESS_DETACH})
        EXPECT_TRUE(library.EntryPoint(module, reason, &library));
    EXPECT_EQ(library.heard,
              "ProcessAttachEvent+ ThreadAttachEvent ThreadDetachEvent ProcessDetachEvent ");
    library.refuses = true;
    EXPECT_FALSE(library.EntryPoint(module, DLL_PROCESS_ATTACH, nullptr));
}

// --- Its surroundings ---

TEST(VApplication, ReadsAndWritesSettings) {
    EXPECT_TRUE(VApplication::SetEnvironmentVariable("VANTREL_TEST", "7"));
    EXPECT_EQ(VApplication::GetEnvironmentVariable("VANTREL_TEST"), "7");
    EXPECT_TRUE(VApplication::GetEnvironmentVariable("VANTREL_MISSING").GetNull());

    for (const char* file : {"WIN.INI", "orders.ini"}) {
        EXPECT_TRUE(VApplication::SetProfileString("Window", "Left", "10", file));
        EXPECT_EQ(VApplication::GetProfileString("Window", "Left", "", file), "10");
        EXPECT_EQ(VApplication::GetProfileString("Window", "Top", "5", file), "5");
        EXPECT_EQ(VApplication::GetProfileString("Window", "Left", VString(), file), "");
    }
    EXPECT_EQ(VApplication::GetCommandLine(), "");
}

TEST(VApplication, ExchangesTextsByTheClipboard) {
    EXPECT_TRUE(VApplication::SetClipboardText("gr\xFC\xDF"));
    EXPECT_EQ(VApplication::GetClipboardText(), "gr\xFC\xDF");
    EXPECT_TRUE(VApplication::SetClipboardData(const_cast<char*>("123"), 4, "Orders"));
    EXPECT_STREQ(static_cast<char*>(VApplication::GetClipboardData("Orders")), "123");
    EXPECT_TRUE(VApplication::EmptyClipboard());
    EXPECT_EQ(VApplication::GetClipboardText(), "");
    EXPECT_EQ(VApplication::GetClipboardData("Orders"), nullptr);
}

TEST(VApplication, ListsWindows) {
    VWindow form, child;
    ASSERT_TRUE(form.Create(nullptr, "form"));
    ASSERT_TRUE(child.Create(&form, VRect(0, 0, 9, 9), "child", WS_CHILD, 0));
    struct List : VObject {
        bool Add(VWindow* window, HWND, void*) {
            if (window)
                names += window->GetText() + " ";
            return goesOn;
        }
        VString names;
        bool goesOn = true;
    } list;
    EXPECT_TRUE(VApplication::EnumerateTopLevelWindows(&list, &List::Add));
    EXPECT_EQ(list.names, "form ");
    EXPECT_TRUE(VApplication::EnumerateChildWindows(&list, &List::Add, nullptr, &form));
    EXPECT_EQ(list.names, "form child ");
    list.goesOn = false;
    EXPECT_FALSE(VApplication::EnumerateTopLevelWindows(&list, &List::Add));
}

}  // namespace
