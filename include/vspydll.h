// Lets a tool watch the events of a program that is already running, by a library of its own:
//
//     extern "C" long VSpyDLLEntryPoint(VSpyDLLParameters* parameters) {
//         VEventGeneratorSpy::GetSpy()->SetEventHandler(NotifyEvent, &log, &Log::Write);
//         return 1;
//     }
#pragma once

#include "vmessage.h"

#pragma GCC visibility push(default)

class VString;

// The window that the request came to, and its message.
struct VSpyDLLParameters {
    VWindow* window;
    VMessage message;
};

class VSpyDLL {
public:
    // Whether this program loads such libraries; at first it doesn't. Only those are loaded that it
    // asks for itself.
    static bool GetAllowSpyDLLLoad();
    static bool SetAllowSpyDLLLoad(bool allow);

    // Ask a window of the library, or all of them, to load one by its name. The answer is that of
    // its entry point; 0 when there is none.
    static long SendSpyLoadDLLMessage(HWND window, const VString& name);
    static long BroadcastSpyLoadDLLMessage(const VString& name);

    // What a window does when it is asked.
    static long ExecuteSpyMessage(VWindow* window, const VMessage& message);
};

#pragma GCC visibility pop
