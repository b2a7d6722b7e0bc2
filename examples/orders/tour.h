// Shows the program where there is nobody to see it: works with it by itself, and leaves a picture
// of each step.
#pragma once

#include "vobject.h"
#include "vstring.h"

class Tour : public VObject {
    VCLASS(Tour, VObject)
public:
    // The pictures' folder.
    explicit Tour(const VString& folder) : fFolder(folder) {}

    // For a thread beside that of the windows.
    unsigned long Go(void*);

private:
    bool Save(const char* name);

    const VString fFolder;
};
