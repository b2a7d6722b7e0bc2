// Help, and what windows there are.
#include <string>
#include <vector>

#include "vapplication.h"
#include "vcontrol.h"
#include "vfilepath.h"
#include "vform.h"
#include "vmessagebox.h"
#include "winbase.h"
#include "winuser.h"

// --- Help ---

VFilePath VApplication::GetHelpFile() const {
    return fHelpFile ? *fHelpFile : VFilePath();
}

bool VApplication::SetHelpFile(const VFilePath& file) {
    fHelpFile = std::make_unique<VFilePath>(file);
    return true;
}

// A bare name is searched for in the folders of the path, and then beside the program.
static VString FindHelpFile(const VString& name) {
    VFilePath file(name);
    if (!file.GetDrive().GetEmpty() || !file.GetDirectory().GetEmpty())
        return name;
    char found[MAX_PATH];
    char* end;
    const VString path = VApplication::GetEnvironmentVariable("PATH");
    if (::SearchPath(path.GetAnsiText(), name.GetAnsiText(), nullptr, sizeof found, found, &end))
        return name;
    VFilePath beside(VApplication::GetProgramPath() + name);
    return beside.Exists() ? static_cast<const VString&>(beside) : name;
}

bool VApplication::InvokeHelp(VWindow* window, VHelpType type, unsigned long data, const char* file,
                              HWND handle) {
    if (!window)
        return false;
    const VString name = file            ? VString(file)
                         : _globalObject ? VString(_globalObject->GetHelpFile())
                                         : VString();
    if (name.GetEmpty())
        return false;
    const VString found = FindHelpFile(name);
    auto ask = [&](HWND asker, ULONG_PTR about) {
        return static_cast<bool>(::WinHelp(asker, found.GetAnsiText(), type, about));
    };
    switch (type) {
    case HELP_QUIT:
    case HELP_CONTENTS:
    case HELP_HELPONHELP:
    case HELP_FORCEFILE: return ask(window->GetHandle(), 0);
    case HELP_CONTEXTMENU:
    case HELP_WM_HELP: break;
    default: return ask(window->GetHandle(), data);
    }
    // The topics of all controls, by pairs of their IDs.
    if (!window->IsDerivedFrom(VForm::ClassID()))
        return false;
    const auto& form = static_cast<const VForm&>(*window);
    std::vector<uint32_t> topics;
    for (int i = 0; i < form.GetControlCount(); i++)
        if (const VControl* control = form.GetControl(i)) {
            topics.push_back(control->GetWindowID());
            topics.push_back(static_cast<uint32_t>(control->GetHelpID()));
        }
    topics.insert(topics.end(), 2, 0);
    return ask(handle ? handle : form.GetHandle(), reinterpret_cast<ULONG_PTR>(topics.data()));
}

bool VApplication::InvokeHelp(VWindow* window, VHelpType type, const char* text, const char* file) {
    return InvokeHelp(window, type, reinterpret_cast<unsigned long>(text), file);
}

void VApplication::MultiOSWarning(VOSType type, const char* feature) {
    const char* name = "";
    switch (type) {
    case VOSType::Unknown: name = "16-bit Windows"; break;
    case VOSType::WindowsNT: name = "Windows NT"; break;
    case VOSType::Windows95: name = "Windows 95"; break;
    case VOSType::Win32s: name = "Win32s"; break;
    }
    const std::string message =
        std::string("This functionality not implemented under ") + name + " ... Continue?";
    constexpr DWORD kGivenUp = 0xC000013A;
    if (VMessageBox::Message(nullptr, MB_YESNO | MB_SYSTEMMODAL, feature, message.c_str()) ==
        VMessageBoxReturn::No)
        ::ExitProcess(kGivenUp);
}

// --- Windows ---

namespace {

struct Enumeration {
    VObject* target;
    VApplication::WindowHandler handler;
    void* userData;
    bool descends;

    static BOOL Visit(HWND handle, LPARAM lParam) {
        auto& enumeration = *reinterpret_cast<Enumeration*>(lParam);
        VWindow* window = VGetWindow(handle);
        bool goesOn = enumeration.handler(enumeration.target, window, handle, enumeration.userData);
        if (!goesOn || !enumeration.descends)
            return goesOn;
        Enumeration inside = enumeration;
        inside.descends = false;
        const bool isComplete =
            ::EnumChildWindows(handle, Visit, reinterpret_cast<LPARAM>(&inside));
        return window || isComplete;
    }
};

}  // namespace

bool VApplication::EnumerateTopLevelWindows(VObject* target, WindowHandler handler,
                                            void* userData) {
    Enumeration enumeration{target, handler, userData, false};
    return ::EnumWindows(Enumeration::Visit, reinterpret_cast<LPARAM>(&enumeration));
}

bool VApplication::EnumerateChildWindows(VObject* target, WindowHandler handler, void* userData,
                                         VWindow* parent) {
    Enumeration enumeration{target, handler, userData, false};
    return parent && ::EnumChildWindows(parent->GetHandle(), Enumeration::Visit,
                                        reinterpret_cast<LPARAM>(&enumeration));
}

bool VApplication::EnumerateAllWindows(VObject* target, WindowHandler handler, void* userData) {
    Enumeration enumeration{target, handler, userData, true};
    return ::EnumWindows(Enumeration::Visit, reinterpret_cast<LPARAM>(&enumeration));
}
