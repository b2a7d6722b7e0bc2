// What the system makes a dialog from: a resource, or the same in memory.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vdialog.h"

class VModelessDialog::Template {
public:
    // From a resource. Its controls may have window classes of the library, whose names differ from
    // process to process: they become those of this one. Old systems get a form that they know.
    Template(const VResourceID& resource, HINSTANCE module);

    // An empty dialog, in dialog units.
    Template(const VRect& rectangle, const char* text, VStyle style, VStyle extendedStyle);

    bool Exists() const { return fExists; }

    // Both give the procedure the dialog's object. Create answers the window, and Run what the
    // dialog was ended with, or -1.
    HWND Create(VModelessDialog* dialog) const;
    long Run(VModelessDialog* dialog) const;

    // As it is given to others who make the dialog, for as long as this object lives.
    const void* GetData() const;

    struct HelpID {
        unsigned int controlID;
        unsigned int helpID;
    };
    const std::vector<HelpID>& GetHelpIDs() const { return fHelpIDs; }

private:
    const VResourceID fResource;
    const HINSTANCE fModule;
    bool fExists = false;
    std::vector<uint8_t> fOwn;  // in place of the resource, unless empty
    std::vector<HelpID> fHelpIDs;
};
