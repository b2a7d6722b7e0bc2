#include "vwindow/classes.h"

#include <algorithm>
#include <list>
#include <mutex>

#include "vapplication.h"
#include "vwindow.h"
#include "winbase.h"
#include "winuser.h"

namespace {

struct WindowClass {
    VString logicalName;
    VString registeredName;
    bool isRegistered = false;
};

// A list, since the texts of its names are given out. It lasts for ever, as the classes do.
struct WindowClasses {
    std::mutex mutex;
    std::list<WindowClass> classes;
    std::list<VString> formerNames;
};

WindowClasses& GetClasses() {
    static WindowClasses& classes = *new WindowClasses;
    return classes;
}

VString MakeName(const VString& logicalName) {
    VString name;
    name.Sprintf("%s%08x%08x", logicalName.GetAnsiText(), ::GetCurrentProcessId(),
                 static_cast<uint32_t>(
                     reinterpret_cast<uintptr_t>(VApplication::GetLibraryModule().GetHandle())));
    return name;
}

WindowClass& GetClass(WindowClasses& known, const VString& logicalName) {
    auto found = std::ranges::find(known.classes, logicalName, &WindowClass::logicalName);
    if (found != known.classes.end())
        return *found;
    return known.classes.emplace_back(WindowClass{logicalName, MakeName(logicalName)});
}

constexpr char kPlainWindows[] = "VWindow";

}  // namespace

const char* RegisterWindowClass(const char* logicalName) {
    WindowClasses& known = GetClasses();
    std::lock_guard lock(known.mutex);
    WindowClass& entry = GetClass(known, logicalName);
    const char* name = entry.registeredName.GetAnsiText();
    if (!entry.isRegistered) {
        WNDCLASS window = {};
        window.style = CS_GLOBALCLASS | CS_DBLCLKS |
                       (entry.logicalName == kPlainWindows ? 0 : CS_VREDRAW | CS_HREDRAW);
        window.lpfnWndProc = VWindow::WindowProcedure;
        window.hInstance = VApplication::GetLibraryModule().GetHandle();
        window.hIcon = ::LoadIcon(nullptr, IDI_APPLICATION);
        window.hCursor = ::LoadCursor(nullptr, IDC_ARROW);
        window.lpszClassName = name;
        entry.isRegistered = ::RegisterClass(&window);
    }
    return name;
}

bool IsLibraryClass(const char* registeredName) {
    WindowClasses& known = GetClasses();
    std::lock_guard lock(known.mutex);
    auto isIt = [&](const VString& name) { return !VString::Compare(name, registeredName); };
    return std::ranges::any_of(known.classes, isIt, &WindowClass::registeredName) ||
           std::ranges::any_of(known.formerNames, isIt);
}

VString VWindow::GetRegisteredClassName(const VString& logicalName) {
    if (logicalName.GetNull())
        return "";
    WindowClasses& known = GetClasses();
    std::lock_guard lock(known.mutex);
    return GetClass(known, logicalName).registeredName;
}

VString VWindow::GetDefaultWindowClassName() {
    return GetRegisteredClassName(kPlainWindows);
}

bool VWindow::SetDefaultWindowClassName(const VString& name) {
    WindowClasses& known = GetClasses();
    std::lock_guard lock(known.mutex);
    WindowClass& entry = GetClass(known, kPlainWindows);
    known.formerNames.push_back(entry.registeredName);
    entry.registeredName = name.GetEmpty() ? MakeName(kPlainWindows) : name;
    entry.isRegistered = false;
    return true;
}

const char* VWindow::InitializeClass() {
    return RegisterWindowClass(kPlainWindows);
}

const char* VWindow::GetRegisteredClass() {
    return InitializeClass();
}

VStyle VWindow::GetDefaultStyle() const {
    return WS_OVERLAPPEDWINDOW | WS_VISIBLE | WS_CLIPCHILDREN;
}

VStyle VWindow::GetDefaultExtendedStyle() const {
    const VApplication* application = VApplication::GetApplicationObject();
    if (application && application->GetReadingDirection() == VReadingDirection::RightToLeft)
        return WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR;
    return 0;
}
