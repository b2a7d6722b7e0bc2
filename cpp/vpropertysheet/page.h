#pragma once

#include <memory>

#include "prsht.h"
#include "vdialog/creation.h"
#include "vdialog/template.h"
#include "vpropertysheet.h"

// What the system keeps of a page for as long as it may need it.
struct VPropertySheetItem::Description {
    VLink<VPropertySheetItem> page;
    Template pattern;
    std::unique_ptr<Creation> creation;  // while its window is being made

    // Gives the page to the system, which deletes the description with it.
    static HPROPSHEETPAGE Create(const VPropertySheetInfo& info);
    // The same for all pages of a sheet; none when one of them fails.
    static bool Create(const std::vector<VPropertySheetInfo>& infos,
                       std::vector<HPROPSHEETPAGE>& pages);

private:
    static UINT Follow(HWND, UINT message, PROPSHEETPAGE* page);
};
