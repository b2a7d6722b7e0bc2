#include "vapplication.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <thread>

#include "on-system.h"
#include "shellapi.h"
#include "vbitmap.h"
#include "vcontrol.h"
#include "vfilepath.h"
#include "vform.h"
#include "vicon.h"
#include "vperthread.h"
#include "vstring.h"
#include "windows.h"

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
    EXPECT_EQ(VApplication::GetCommandLine(),
              "--gtest_filter=VApplication.KnowsWindows95 --gtest_brief=1");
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
    EXPECT_TRUE(VApplication::SetClipboardText("grüß"));
    EXPECT_EQ(VApplication::GetClipboardText(), "grüß");
    EXPECT_TRUE(VApplication::SetClipboardData(const_cast<char*>("123"), 4, "Orders"));
    EXPECT_STREQ(static_cast<char*>(VApplication::GetClipboardData("Orders")), "123");
    EXPECT_TRUE(VApplication::EmptyClipboard());
    EXPECT_EQ(VApplication::GetClipboardText(), "");
    EXPECT_EQ(VApplication::GetClipboardData("Orders"), nullptr);
}

TEST(VApplication, ExchangesPicturesByTheClipboard) {
    constexpr DWORD kPixels[6] = {1, 2, 3, 4, 5, 0xFF8800};
    {
        const VBitmap drawn(CreateBitmap(3, 2, 1, 32, kPixels), true);
        EXPECT_TRUE(VApplication::SetClipboardBitmap(drawn));
    }
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, VApplication::GetClipboardBitmap().GetHandle());
    EXPECT_EQ(GetPixel(dc, 2, 1), RGB(0xFF, 0x88, 0));
    DeleteDC(dc);
    EXPECT_TRUE(VApplication::EmptyClipboard());
    EXPECT_FALSE(VApplication::GetClipboardBitmap().GetHandle());
}

TEST(VApplication, OpensTheClipboardForEveryThread) {
    std::thread([] { VApplication::EmptyClipboard(); }).join();
    EXPECT_TRUE(VApplication::SetClipboardText("later"));
    const auto* text = static_cast<const char16_t*>(
        VApplication::GetClipboardData("VCLASS_CLIPBOARD_UNICODE_TEXT"));
    ASSERT_TRUE(text);
    EXPECT_EQ(std::u16string(text), u"later");
    EXPECT_FALSE(VApplication::GetClipboardData("VCLASS_CLIPBOARD_Unicode_Text"));

    VWindow window;
    ASSERT_TRUE(window.Create(nullptr));
    ASSERT_TRUE(OpenClipboard(window.GetHandle()));
    EXPECT_FALSE(VApplication::SetClipboardText("refused"));
    CloseClipboard();
    EXPECT_EQ(VApplication::GetClipboardText(&window), "later");
}

TEST(VApplication, KnowsWhatIsHeldDown) {
    testing_platform::PressKey(VK_SHIFT);
    testing_platform::PressButton(VK_RBUTTON);
    EXPECT_EQ(VApplication::GetKeyboardState(), 4 | 2);
    testing_platform::ReleaseButton(VK_RBUTTON);
    testing_platform::ReleaseKey(VK_SHIFT);
    EXPECT_EQ(VApplication::GetKeyboardState(), 0);
}

// --- Help ---

TEST(VApplication, AsksForHelp) {
    VApplication application;
    VForm form;
    VControl controls[2];
    ASSERT_TRUE(form.Create(nullptr));
    for (VControl& control : controls) {
        ASSERT_TRUE(control.Create(&form, VRect(0, 0, 9, 9), "", WS_CHILD, 0));
        control.SetHelpID(70 + control.GetWindowID());
    }
    auto ask = [](VWindow* window, VHelpType type, unsigned long data, const char* file = nullptr) {
        VApplication::InvokeHelp(window, type, data, file);
        return testing_platform::GetLastHelpRequest();
    };
    EXPECT_EQ(ask(&form, HELP_CONTEXT, 7).command, 0);
    EXPECT_EQ(ask(nullptr, HELP_CONTEXT, 7, "a.hlp").command, 0);
    application.SetHelpFile("orders.hlp");
    auto request = ask(&form, HELP_CONTEXT, 7);
    EXPECT_EQ(request.file, "orders.hlp");
    EXPECT_EQ(request.data, 7);
    EXPECT_EQ(ask(&form, HELP_QUIT, 7).data, 0);
    request = ask(&form, HELP_WM_HELP, 7, "a.hlp");
    EXPECT_EQ(request.file, "a.hlp");
    EXPECT_EQ(request.window, form.GetHandle());
    ASSERT_EQ(request.topics.size(), 2);
    for (int i = 0; i < 2; i++)
        EXPECT_EQ(request.topics[i],
                  std::pair(DWORD(controls[i].GetWindowID()), DWORD(controls[i].GetHelpID())));
    EXPECT_EQ(ask(&controls[0], HELP_WM_HELP, 7, "b.hlp").file, "a.hlp");  // no form
}

TEST(VApplication, WarnsOfMissingFeatures) {
    std::string shown;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& box) {
        shown = box.caption + "|" + box.text;
        return IDYES;
    });
    VApplication::MultiOSWarning(VOSType::Windows95, "Docking");
    EXPECT_EQ(shown, "Docking|This functionality not implemented under Windows 95 ... Continue?");
    testing_platform::AnswerDialogs(nullptr);
    EXPECT_EQ(testing_platform::RunProgramOn(
                  testing_platform::GetSystem(),
                  {"--gtest_also_run_disabled_tests", "--gtest_filter=*.DISABLED_GivesUp"}),
              0x3A);
}

TEST(VApplication, DISABLED_GivesUp) {
    testing_platform::AnswerDialogs([](const testing_platform::ModalDialog&) { return IDNO; });
    VApplication::MultiOSWarning(VOSType::Windows95, "Docking");
}

// --- Files ---

// Copies, moves, renames and deletes, and tells what is left.
void WorkWithFiles() {
    namespace fs = std::filesystem;
    const fs::path folder = fs::path(std::getenv("HOME")) / "desk";
    fs::create_directories(folder / "into");
    std::ofstream(folder / "a.txt") << "text";
    const VString base = VApplication::GetEnvironmentVariable("HOME") + "/desk/";
    auto path = [&](const char* name) { return VFilePath(base + name); };
    constexpr unsigned long kQuiet = FOF_NOCONFIRMATION | FOF_SILENT | FOF_NOERRORUI;
    bool aborted = true;
    EXPECT_TRUE(
        VApplication::CopyFile(path("a.txt"), path("into\\"), nullptr, kQuiet, nullptr, &aborted));
    EXPECT_TRUE(fs::exists(folder / "into/a.txt"));
    EXPECT_TRUE(VApplication::CopyFile(path("a.txt"), path("b.txt"), nullptr, kQuiet));
    EXPECT_TRUE(VApplication::RenameFile(path("b.txt"), path("c.txt"), nullptr, kQuiet));
    EXPECT_FALSE(fs::exists(folder / "b.txt"));
    EXPECT_TRUE(VApplication::MoveFile(path("c.txt"), path("into\\d.txt"), nullptr, kQuiet));
    EXPECT_EQ(fs::file_size(folder / "into/d.txt"), 4);
    EXPECT_TRUE(VApplication::DeleteFile(path("a.txt"), nullptr, kQuiet));
    EXPECT_FALSE(VApplication::DeleteFile(path("a.txt"), nullptr, kQuiet));
    EXPECT_FALSE(VApplication::CopyFile(path("a.txt"), path("b.txt"), nullptr, kQuiet));
    EXPECT_FALSE(fs::exists(folder / "b.txt"));
    fs::remove_all(folder);
}

TEST(VApplication, WorksWithFilesAsTheDesktop) {
    WorkWithFiles();
}

TEST(VApplication, WorksWithFilesWhereNoDesktopDoes) {
    ON_SYSTEM({.majorVersion = 3, .minorVersion = 51});
    WorkWithFiles();
}

TEST(VApplication, OpensDocuments) {
    const VString home = VApplication::GetEnvironmentVariable("HOME");
    const std::filesystem::path script = std::string(home.GetAnsiText()) + "/greet";
    std::ofstream(script) << "#!/bin/sh\necho \"$PWD $*\" > $HOME/~\nmv $HOME/~ $HOME/greeted\n";
    std::filesystem::permissions(script, std::filesystem::perms::owner_all);
    EXPECT_TRUE(VApplication::Execute(VFilePath(home + "/greet"), "", "a \"b  c\""));
    std::string greeted;
    for (int i = 0; i < 500 && greeted.empty(); i++) {
        Sleep(10);
        std::getline(std::ifstream(std::string(home.GetAnsiText()) + "/greeted"), greeted);
    }
    EXPECT_EQ(greeted, std::string(home.GetAnsiText()) + " a b  c");
    VString program;
    EXPECT_TRUE(VApplication::FindExecutable(VFilePath(home + "/greet"), program));
    EXPECT_EQ(program.Right(6), "\\greet");
    EXPECT_FALSE(VApplication::Execute(VFilePath(home + "/gone"), "", ""));
    EXPECT_FALSE(VApplication::Execute(VFilePath(home + "/greet"), "", "", 5));

    EXPECT_EQ(VApplication::GetExecutableType(VFilePath("C:\\bin\\sh")),
              VExecutableFileType::Console);
    EXPECT_EQ(VApplication::GetFileDisplayName(VFilePath("Z:\\b.zz"), true, FILE_ATTRIBUTE_NORMAL),
              "b.zz");
    EXPECT_EQ(VApplication::GetFileType(VFilePath(home + "/gone")), "");
    EXPECT_TRUE(VApplication::ExtractIcon(VFilePath(home + "/greet"), true).GetHandle());
    EXPECT_FALSE(VApplication::ExtractIcon(VFilePath(home + "/gone"), true).GetHandle());
    EXPECT_EQ(VApplication::GetFileAttributes(VFilePath(home + "/gone")), 0xFFFFFFFF);
}

// --- Windows ---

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
