// Input methods, by which characters are composed that have no key of their own.
#pragma once

#include "vobject.h"

#pragma GCC visibility push(default)

// How text is composed in one window. Where no input methods are installed, the mode is 0x100, and
// nothing can be changed.
class VInputContext : public VObject {
    VCLASS(VInputContext, VObject)
public:
    VInputContext() = default;
    // Copies stand for the same context of the system, but keep a mode of their own.
    VInputContext(const VInputContext& other);
    VInputContext& operator=(const VInputContext& other);

    // Makes a context in the system; false when that has no input methods.
    bool Create();

    // The bits of the system's input method; 0x100 is for none, with the method closed.
    unsigned long GetInputMode() const;
    bool SetInputMode(unsigned long mode);

    // The mode that a window gets back with the focus.
    unsigned long GetStoredInputMode() const { return fStoredMode; }
    void SetStoredInputMode(unsigned long mode) { fStoredMode = mode; }

    // The system's context; 0 when there is none.
    unsigned long GetHandle() const { return fHandle; }

private:
    unsigned long fHandle = 0;
    unsigned long fStoredMode = 0;
};

#pragma GCC visibility pop
