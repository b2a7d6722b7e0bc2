// A tool that a program loads when it is asked to.
#include "vspydll.h"
#include "vwindow.h"

extern "C" [[gnu::visibility("default")]] long VSpyDLLEntryPoint(VSpyDLLParameters* parameters) {
    return parameters->window->GetHandle() == parameters->message.window ? 42 : -1;
}
