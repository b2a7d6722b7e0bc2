// The application, and the system that it runs on.
//
//     class Orders : public VExeApplication {
//     public:
//         Orders() { SetEventHandler(RunEvent, this, &Orders::Start); }
//         bool Start(VObject*, VEventData*) {
//             OrderForm form;
//             form.SetEventHandler(DestroyEvent, this, &Orders::End);
//             return VCurrentThread::ProcessMessages();  // until Quit is called
//         }
//         bool End(VObject*, VEventData*) {
//             Quit();
//             return false;
//         }
//     };
//
//     int main() {
//         Orders orders;
//         return orders.EntryPoint();
//     }
#pragma once

#include <memory>

#include "vevent.h"
#include "vforward.h"
#include "vmodule.h"

#pragma GCC visibility push(default)

enum class VOSType { Unknown, WindowsNT, Windows95, Win32s };

struct VOSVersionInfo {
    VOSType type = VOSType::Unknown;
    unsigned int majorVersion = 0;
    unsigned int minorVersion = 0;
    unsigned int buildNumber = 0;
    char servicePack[128] = "";
};

enum class VReadingDirection : int { RightToLeft, LeftToRight, System };

enum class VWaitReturn : int { Signalled = 0, Abandoned = 0x80, TimedOut = 0x102, Failed = -1 };

enum class VBeepSound : int {
    Speaker = -1,
    Default = 0,
    Hand = 0x10,
    Question = 0x20,
    Exclamation = 0x30,
    Asterisk = 0x40,
};

enum class VExecutableFileType : int { None, Windows, DOS, Console };

using VHelpType = unsigned int;  // what the help shall do: HELP_CONTEXT and so on

// StartEvent, RunEvent, EndEvent
struct VApplicationEventData : VEventData {
    bool abort = false;  // StartEvent: true ends the program before it runs
    int exitCode = 0;
};

// ProcessAttachEvent, ProcessDetachEvent. The result is 1 to begin with; when a library is
// attached, 0 refuses it.
struct VProcessEventData : VEventData {
    VProcessEventData() { result = 1; }

    bool dynamic = false;  // loaded or freed while the process runs
};

// The program itself, of which there is one object, and services of the system that belong to no
// other class. Functions that need no object are static.
//
// StartEvent, RunEvent and EndEvent are its life. BeforeProcessingEvent and AfterProcessingEvent
// tell it of the messages of all its windows.
class VApplication : public VEventGenerator {
    VCLASS(VApplication, VEventGenerator)
public:
    // The first one becomes the application's object.
    VApplication();
    ~VApplication() override;
    VApplication(const VApplication&) = delete;
    VApplication& operator=(const VApplication&) = delete;

    static VApplication* GetApplicationObject() { return _globalObject; }
    static bool SetApplicationObject(VApplication* application);

    // The kind of system. With a record the system is asked anew and the record filled in.
    static VOSType OSType(VOSVersionInfo* info = nullptr);

    // The program, and this library.
    static const VModule& GetExecutableModule();
    static const VModule& GetLibraryModule();
    // The module that the application's object belongs to.
    const VModule& GetLocalModule();

    // --- Its life ---

    // Fire the three events; an entry point calls them. Initialize answers whether the program may
    // run, and the others the exit code. The thread that calls Run is the application's.
    bool Initialize(HINSTANCE instance = nullptr, HINSTANCE previous = nullptr,
                    char* commandLine = nullptr, int show = 0);
    long Run();
    long Uninitialize();

    // Ends the message loop of the application's thread; any thread may call it.
    void Quit(unsigned long exitCode = 0);

    // --- Objects that can't be deleted yet ---

    // Has an object deleted when its events have been handled: once the thread creates its next
    // window, while a modal dialog is idle, or with ForceDelete. False when it waits already.
    static bool RegisterDeleteObject(VObject* object);

    // Deletes what waits on this thread, except what is still needed by a handler that runs, unless
    // that is forced, and one object that may be kept.
    static void ForceDelete(bool force = false, VObject* keep = nullptr);

    // --- Named objects ---

    // Any thread may use these. Names may occur twice: the first one is found. A class ID of 0
    // takes any class. The objects stay the caller's, who removes them before they end.
    static bool AddObject(VObject* object, const VString& name);
    static VObject* FindObject(const VString& name, unsigned long classID = 0);
    static bool RemoveObject(VObject* object);
    static bool RemoveObject(const VString& name, unsigned long classID = 0);

    // --- Settings ---

    bool GetMultiOSWarnings() const { return fMultiOSWarnings; }
    bool SetMultiOSWarnings(bool on);
    // Whether controls show their help by themselves when it is asked for.
    bool GetAutomaticContextHelpHandling() const { return fAutomaticContextHelp; }
    bool SetAutomaticContextHelpHandling(bool on);
    // Never System: that becomes what the system has.
    VReadingDirection GetReadingDirection() const;
    void SetReadingDirection(VReadingDirection direction) { fReadingDirection = direction; }

    bool SetEventHandler(VEventID id, VObject* target, VEventHandler handler,
                         void* userData = nullptr, const int* position = nullptr) override;

    // --- Messages and windows ---

    // To a window, or to all of the program when there is none. Windows of other programs aren't
    // reached, neither here nor below.
    static long SendMessage(VWindow* window, const VMessage& message);
    static long SendMessage(const VMessage& message);
    static long PostMessage(VWindow* window, const VMessage& message);
    static long PostMessage(const VMessage& message);

    static VWindow* GetForegroundWindow();
    static bool SetForegroundWindow(VWindow* window);
    static VWindow* GetActiveWindow();
    static bool SetActiveWindow(VWindow* window);
    static VWindow* GetFocusWindow();
    static HWND GetDesktopWindowHandle();
    static HWND GetForegroundWindowHandle();

    // Calls a member function for the program's windows, until it returns false; the result then is
    // false as well. Children are all windows inside another one.
    using WindowHandler = VMemberFunction<bool(VWindow*, HWND, void*)>;
    static bool EnumerateTopLevelWindows(VObject* target, WindowHandler handler,
                                         void* userData = nullptr);
    static bool EnumerateChildWindows(VObject* target, WindowHandler handler, void* userData,
                                      VWindow* parent);
    static bool EnumerateAllWindows(VObject* target, WindowHandler handler,
                                    void* userData = nullptr);

    // How many pixels a dialog unit has with a font: a quarter of its characters' average width,
    // and an eighth of their height.
    static float GetDialogBaseWidth(const VFont& font);
    static float GetDialogBaseHeight(const VFont& font);

    // --- The clipboard ---

    // Formats are the system's CF_ numbers, or names: "VCLASS_CLIPBOARD_TEXT", the others of that
    // kind, and those that the application makes up. A window of the caller's may own the
    // clipboard.
    static bool EmptyClipboard(VWindow* window = nullptr);

    // Puts data there beside those in other formats: a copy of so many bytes, or a handle, which is
    // the clipboard's from then on. Call EmptyClipboard before this, and before the functions for
    // texts and bitmaps: what is left in another format may be what the person pastes.
    static bool SetClipboardData(void* data, int size, int format, VWindow* window = nullptr,
                                 bool copy = true);
    static bool SetClipboardData(void* data, int size, const char* format,
                                 VWindow* window = nullptr, bool copy = true);
    // The data, or with `lock` false their handle. Both stay the clipboard's, until it gets others.
    static void* GetClipboardData(int format, VWindow* window = nullptr, bool lock = true);
    static void* GetClipboardData(const char* format, VWindow* window = nullptr, bool lock = true);

    static bool SetClipboardText(const VString& text, VWindow* window = nullptr);
    static VString GetClipboardText(VWindow* window = nullptr);
    static bool SetClipboardBitmap(const VBitmap& bitmap, VWindow* window = nullptr);
    static VBitmap GetClipboardBitmap(VWindow* window = nullptr);

    // --- Help ---

    // Nothing on these desktops shows help files: InvokeHelp finds the file and answers false.
    // Programs show their help themselves, in handlers of HelpEvent.

    VFilePath GetHelpFile() const;
    bool SetHelpFile(const VFilePath& file);

    // Without a file, the application's is taken. The forms with a control's window ask for its
    // topic.
    static bool InvokeHelp(VWindow* window, VHelpType type, unsigned long data = 0,
                           const char* file = nullptr, HWND handle = nullptr);
    static bool InvokeHelp(VWindow* window, VHelpType type, const char* text,
                           const char* file = nullptr);

    // Tells that a feature is missing on a kind of system, and ends the program if the person wants
    // that.
    static void MultiOSWarning(VOSType type, const char* feature);

    // --- The process and its surroundings ---

    // Without the program's name.
    static VString GetCommandLine();
    // Ends with a backslash.
    static VString GetProgramPath();
    static VString GetSystemDirectory();
    static VString GetWindowsDirectory();
    static VString GetWorkingDirectory();

    // Null when there is no such variable.
    static VString GetEnvironmentVariable(const VString& name);
    static bool SetEnvironmentVariable(const VString& name, const VString& value);

    static VString GetUserName();
    static VString GetComputerName();

    static VWaitReturn Wait(HANDLE handle, unsigned long timeout, bool infinite = false);

    static bool InitiateSystemShutdown(const char* message, long timeout, bool force, bool reboot,
                                       const char* machine = nullptr);
    static bool AbortSystemShutdown(const char* machine = nullptr);

    // In universal time; the person has that of ::GetLocalTime.
    static VTime GetSystemTime();

    // Entries of an INI file; "WIN.INI" is the user's own. A null default gives an empty text.
    static VString GetProfileString(const VString& section, const VString& key,
                                    const VString& defaultText, const VString& file);
    static bool SetProfileString(const VString& section, const VString& key, const VString& value,
                                 const VString& file, bool flush = false);
    static bool BroadcastProfileChange();

    // --- Screen, keys and sounds ---

    // What the desktop leaves to windows, and all of the screen.
    static VRect GetWorkArea();
    static VRect GetScreenSize();

    static bool GetMousePresent();
    static int GetCaptionSize();
    static int GetFrameWidth();
    static int GetFrameHeight();
    static int GetDialogFrameWidth();
    static int GetDialogFrameHeight();
    static int GetVScrollBarWidth();
    static int GetHScrollBarHeight();
    static int GetMenuCheckMarkWidth();
    static int GetMenuCheckMarkHeight();

    // What is held down: 1 the left and 2 the right button, 4 Shift, 8 Control, 16 the middle
    // button, 32 Alt.
    static unsigned long GetKeyboardState();

    static bool Beep(VBeepSound sound = VBeepSound::Default);
    // By SND_ flags; false without a device for it.
    static bool PlaySound(const VString& name, unsigned long flags, HINSTANCE module = nullptr);

    // --- Files ---

    // As the desktop does it, by FOF_ flags, with questions and the progress in a window. `aborted`
    // tells whether the person stopped it.
    static bool CopyFile(const VFilePath& source, const VFilePath& destination,
                         VWindow* owner = nullptr, unsigned long flags = 0,
                         const char* title = nullptr, bool* aborted = nullptr);
    static bool MoveFile(const VFilePath& source, const VFilePath& destination,
                         VWindow* owner = nullptr, unsigned long flags = 0,
                         const char* title = nullptr, bool* aborted = nullptr);
    static bool RenameFile(const VFilePath& source, const VFilePath& destination,
                           VWindow* owner = nullptr, unsigned long flags = 0,
                           const char* title = nullptr, bool* aborted = nullptr);
    static bool DeleteFile(const VFilePath& file, VWindow* owner = nullptr, unsigned long flags = 0,
                           const char* title = nullptr, bool* aborted = nullptr);

    // The program that opens a document.
    static bool FindExecutable(const VFilePath& document, VString& program);

    // Opens a document or starts a program. The operation is "open" or "print"; empty is the usual
    // one. Shown: 0 not at all, 1 as it is, 2 normally, 3 minimized, 4 maximized.
    static bool Execute(const VFilePath& file, const VString& operation, const VString& parameters,
                        int show = 2, VWindow* owner = nullptr);

    // An icon of the file, or the one that the desktop shows for it.
    static VIcon ExtractIcon(const VFilePath& file, bool associated, unsigned int index = 0);

    static VExecutableFileType GetExecutableType(const VFilePath& file);
    // What the desktop calls them. With attributes given, the file needn't exist.
    static VString GetFileType(const VFilePath& file, bool useAttributes = false,
                               unsigned long attributes = 0);
    static VString GetFileDisplayName(const VFilePath& file, bool useAttributes = false,
                                      unsigned long attributes = 0);

    // FILE_ATTRIBUTE_ flags; 0xFFFFFFFF when there is no such file.
    static unsigned long GetFileAttributes(const VFilePath& file);
    static bool SetFileAttributes(const VFilePath& file, unsigned long attributes);

    static void AddToRecentDocumentList(const VFilePath& file);
    static void ClearRecentDocumentList();

protected:
    // Notes where the object runs.
    void Enter(HINSTANCE instance);

private:
    long Fire(VEventID id);

    static VApplication* _globalObject;

    VApplicationEventData fRecord;
    VModule fLocalModule;
    std::unique_ptr<VFilePath> fHelpFile;
    unsigned int fThread = 0;
    bool fMultiOSWarnings = true;
    bool fAutomaticContextHelp = true;
    VReadingDirection fReadingDirection = VReadingDirection::System;
};

// The application's object of a program.
class VExeApplication : public VApplication {
    VCLASS(VExeApplication, VApplication)
public:
    VExeApplication();

    // Runs the program from StartEvent to EndEvent; the result is its exit code.
    int EntryPoint(HINSTANCE instance = nullptr, HINSTANCE previous = nullptr,
                   char* commandLine = nullptr, int show = 0);
};

// The application's object of a shared object, which calls this from its own DllMain.
class VDLLApplication : public VApplication {
    VCLASS(VDLLApplication, VApplication)
public:
    // Makes an event of what the loader tells; false refuses it.
    bool EntryPoint(HINSTANCE instance, DWORD reason, void* reserved);
};

#pragma GCC visibility pop
