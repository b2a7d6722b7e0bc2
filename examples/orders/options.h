// What the person has chosen once for all times. It is kept in the registry.
#pragma once

#include "vcolor.h"
#include "vfont.h"
#include "vstring.h"
#include "vwindow.h"

// The key below HKEY_CURRENT_USER.
constexpr char kSettings[] = "Software\\Vantrel\\Orders";

struct Options {
    enum Orders : int { kAll, kNotDelivered, kNotPaid };

    // What was never chosen has its usual value.
    static Options Read();
    bool Write() const;

    int FirstShown = kAll;
    bool ShowsPaid = true;
    VColor UnpaidColor{208, 72, 48};
    VFont NotesFont{"8.Arial"};
    VString Company = "Harbour Garden Supplies";
};

// Where the program's window was when it ended last.
void KeepPlace(const VWindow& window);
void ReturnToPlace(VWindow& window);
