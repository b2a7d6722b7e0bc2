// What a thread needs to use objects of other programs and libraries.
#pragma once

#include "vobject.h"
#include "vstring.h"

#pragma GCC visibility push(default)

class VIMessageFilter;

// Every thread that uses objects begins and ends with these, which count. All classes that do so
// call them by themselves. The first one tells the person why it fails.
bool VOleInitialize();
void VOleUnInitialize();

// Keep the program or library behind a class running, which is named by its ProgID or its ID in
// braces, until the thread has unlocked it as often or has ended its use of objects.
bool VOleLockServer(const VString& name);
bool VOleUnlockServer(const VString& name);
bool VOleUnlockAllServers();

// How a thread deals with objects: whether failed calls show a box by themselves, and what happens
// while another program is busy. The thread has one such object as long as it uses any; further
// ones that are initialised share its settings.
class VOleApplicationObject : public VObject {
    VCLASS(VOleApplicationObject, VObject)
public:
    VOleApplicationObject() = default;
    VOleApplicationObject(const VOleApplicationObject&) = delete;
    VOleApplicationObject& operator=(const VOleApplicationObject&) = delete;
    ~VOleApplicationObject() override { Uninitialize(); }

    // The calling thread's; null when it has none.
    static VOleApplicationObject* GetOleApplicationObject();

    // Make the thread's object and end it; they count, too.
    static bool OleApplicationInitialize();
    static bool OleApplicationUnInitialize();

    bool Initialize() { return InitMessageFilter(); }
    bool Uninitialize();
    bool InitMessageFilter();
    void FiniMessageFilter();

    // Off to begin with.
    bool SetShowAutomationErrors(bool show);
    bool GetShowAutomationErrors() const;

    // Without initialisation setters answer false, and getters false, null or 0xFFFFFFFF.

    // Whether a box asks what to do when a call is refused for too long, or when the person clicks
    // and types while one takes too long. Both are on, and begin after 5,000 ms; 100 is the least.
    bool SetUseServerBusyDialog(bool use);
    bool GetUseServerBusyDialog() const;
    bool SetUseNotRespondingDialog(bool use);
    bool GetUseNotRespondingDialog() const;
    bool SetServerBusyTimeout(unsigned int milliseconds);
    unsigned int GetServerBusyTimeout() const;
    bool SetNotRespondingTimeout(unsigned int milliseconds);
    unsigned int GetNotRespondingTimeout() const;

    // The owner of these boxes and of those that tell errors. Without one the person can go on with
    // the program's windows under them, also while a call waits.
    bool SetApplicationWindow(VWindow* window);
    VWindow* GetApplicationWindow() const;

    // The caption of the first two.
    bool SetApplicationTitle(const VString& title);

    // The second one's window while it is shown.
    HWND GetBusyDialogHandle() const;

private:
    bool fShowsErrors = false;
    VIMessageFilter* fFilter = nullptr;
};

#pragma GCC visibility pop
