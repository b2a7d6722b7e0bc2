#include "vmenu/entries.h"

#include "vapplication.h"
#include "vresourceid/reader.h"
#include "winuser.h"

VMenuTemplate::VMenuTemplate(const VResourceID& resource, HINSTANCE module) {
    constexpr int kExtendedVersion = 1;
    constexpr int kOpensSubmenu = 0x01, kIsLast = 0x80;

    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    ResourceReader reader(FindResourceBytes(module, resource, RT_MENU));
    if (reader.ReadWord() != kExtendedVersion)
        return;
    if (reader.ReadWord() == 4)
        reader.Skip(4);  // the menu's help ID

    // For each level that is open, the place of the entry that is read next, and whether the level
    // above ends with this one.
    struct Level {
        int position;
        bool endsOuter;
    };
    std::vector<Level> levels = {{0, true}};
    while (!levels.empty()) {
        reader.Skip(8);  // type and state
        const uint32_t id = reader.ReadDword();
        const int flags = reader.ReadWord();
        reader.ReadText();
        reader.Align();
        if (flags & kOpensSubmenu)
            reader.Skip(4);  // its help ID
        if (reader.HasFailed())
            return;
        fItems.push_back({static_cast<int>(levels.size()), levels.back().position++, LOWORD(id)});
        if (flags & kOpensSubmenu) {
            levels.push_back({0, (flags & kIsLast) != 0});
            continue;
        }
        for (bool ends = flags & kIsLast; ends && !levels.empty(); levels.pop_back())
            ends = levels.back().endsOuter;
    }
}

unsigned short VMenuTemplate::FindID(int depth, int position) const {
    for (const Item& item : fItems)
        if (item.depth == depth && item.position == position)
            return item.id;
    return 0;
}
