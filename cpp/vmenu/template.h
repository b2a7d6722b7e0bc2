#pragma once

#include <vector>

#include "vresourceid.h"

// What a menu resource tells of its entries that old systems don't: the IDs of those that open a
// submenu. Only extended resources have them.
class VMenuTemplate {
public:
    // From the program's resources when there is no module.
    VMenuTemplate(const VResourceID& resource, HINSTANCE module);

    // The ID of the first entry at a place among its siblings, the menu bar having the depth 1; 0
    // when there is none.
    unsigned short FindID(int depth, int position) const;

private:
    struct Item {
        int depth;
        int position;
        unsigned short id;
    };

    std::vector<Item> fItems;
};
