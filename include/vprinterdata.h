// The choice of a printer and its settings.
#pragma once

#include "vforward.h"
#include "vobject.h"
#include "windef.h"

#pragma GCC visibility push(default)

// Carries a printer and its settings, such as paper and orientation, from one dialog to the next
// and to the canvas that prints. It holds the two blocks of memory in which the system's dialogs
// keep them; assigning shares the blocks, so that a change shows in all that have them.
//
//     VPageSetupDialog setup;
//     if (setup.Prompt(this, "Page Setup"))
//         fPrinter = setup.GetPrinterData();
//     VPrinterCanvas printer(fPrinter);
//
// Each Create replaces what the object held and answers whether it has both blocks now.
class VPrinterData : public VObject {
    VCLASS(VPrinterData, VObject)
public:
    VPrinterData() = default;
    VPrinterData(HGLOBAL mode, HGLOBAL names, bool owns) { Create(mode, names, owns); }
    VPrinterData(VGlobalMemory* mode, VGlobalMemory* names) { Create(mode, names); }
    VPrinterData(const VPrinterData& other, bool copy = false) : VObject() { Create(other, copy); }
    ~VPrinterData() override { Clear(); }
    VPrinterData& operator=(const VPrinterData& other) {
        Create(other);
        return *this;
    }

    void Clear();

    // A DEVMODE and a DEVNAMES of commdlg.h, which are freed at the end if the object owns them.
    // Blocks that it has already stay as they are.
    bool Create(HGLOBAL mode, HGLOBAL names, bool owns);
    // Takes over the caller's references.
    bool Create(VGlobalMemory* mode, VGlobalMemory* names);
    // Shares the blocks, or makes copies of them.
    bool Create(const VPrinterData& other, bool copy = false);

    // Whether there is any of the blocks.
    bool GetValid() const { return fMode || fNames; }

    // Empty without a printer.
    VString GetDeviceName() const;
    VString GetDriverName() const;
    VString GetOutputName() const;

    // The blocks themselves, which stay the object's; null for none.
    VGlobalMemory* GetRawDeviceData() const { return fMode; }
    VGlobalMemory* GetRawDeviceName() const { return fNames; }

private:
    VString ReadName(unsigned long field) const;

    VGlobalMemory* fMode = nullptr;
    VGlobalMemory* fNames = nullptr;
};

#pragma GCC visibility pop
