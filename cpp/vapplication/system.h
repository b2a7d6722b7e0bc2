// What the system can do that not every one can. The library asks for these abilities, never for
// the kind of a system or its version.
#pragma once

#include "vapplication.h"

// As it was when the library started.
extern VOSVersionInfo recordedSystem;

class System {
public:
    // Since Windows 95, and Windows NT 4.0.
    static bool Draws3D() { return HasVersion4(); }             // edges of fields
    static bool LoadsImages() { return HasVersion4(); }         // from files, and in any size
    static bool ShowsPictures() { return HasVersion4(); }       // in buttons and statics
    static bool GivesStaticsMouse() { return HasVersion4(); }   // with SS_NOTIFY
    static bool DescribesMenuItems() { return HasVersion4(); }  // by MENUITEMINFO
    static bool KeepsHelpIDs() { return HasVersion4(); }        // of windows
    static bool HasExplorer() { return HasVersion4(); }  // its file dialogs and work on files

    // All but Win32s.
    static bool DescribesObjects() { return !Is(VOSType::Win32s); }  // what a handle stands for
    static bool StretchesIcons() { return !Is(VOSType::Win32s); }
    static bool HasPictureStatics() { return !Is(VOSType::Win32s); }  // their styles, at least
    static bool HasForegroundWindow() { return !Is(VOSType::Win32s); }
    static bool FindsChildWindows() { return !Is(VOSType::Win32s); }
    static bool ReadsExtendedTemplates() { return !Is(VOSType::Win32s); }
    static bool PlaysVideo() { return !Is(VOSType::Win32s); }

    // Windows 95 alone.
    static bool HasFontForAll() { return Is(VOSType::Windows95); }  // DEFAULT_GUI_FONT
    static bool MeasuresCheckMarks() { return Is(VOSType::Windows95); }
    static bool HoldsProfilesBack() { return Is(VOSType::Windows95); }   // until they are flushed
    static bool KeepsMenuItemTypes() { return Is(VOSType::Windows95); }  // when texts change
    static bool ReturnsMenuCommands() { return Is(VOSType::Windows95); }
    static bool LeadsKeysIntoTabs() { return Is(VOSType::Windows95); }
    static bool MakesDocuments() { return Is(VOSType::Windows95); }  // with an extended style

    // All but Windows 95.
    static bool HasArcDirection() { return !Is(VOSType::Windows95); }

    // Windows NT alone; the last only before 4.0.
    static bool SavesUnicodePaths() { return Is(VOSType::WindowsNT); }  // of videos
    static bool OwnsTopStyleBit() { return Is(VOSType::WindowsNT); }    // of extended styles
    static bool TakesDropDownHeights() { return Is(VOSType::WindowsNT) && !HasVersion4(); }

    // All but Windows NT.
    static bool ShowsSoughtText() { return !Is(VOSType::WindowsNT); }  // in combo boxes

private:
    static bool Is(VOSType type) { return recordedSystem.type == type; }
    static bool HasVersion4() {
        return Is(VOSType::Windows95) ||
               (Is(VOSType::WindowsNT) && recordedSystem.majorVersion >= 4);
    }
};
