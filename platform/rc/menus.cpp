#include "rc/resources.h"

namespace rc {
namespace {

// What the flags of an item say in either format: that it is the last one of its menu.
constexpr uint16_t kLast = 0x80;

uint16_t TakeOptions(Source& source) {
    constexpr std::pair<const char*, int> kOptions[] = {
        {"GRAYED", 0x0001},       {"INACTIVE", 0x0002},  {"CHECKED", 0x0008},
        {"MENUBARBREAK", 0x0020}, {"MENUBREAK", 0x0040}, {"HELP", 0x4000},
    };
    uint16_t flags = 0;
    while (source.TakeIf(","))
        flags |= source.TakeWord(kOptions, "an option of menu items");
    return flags;
}

void AppendItems(Source& source, Bytes& menu) {
    constexpr uint16_t kPopup = 0x10;
    source.Expect("BEGIN");
    do {
        size_t place = menu.GetSize();
        uint16_t flags = 0;
        if (source.TakeIf("POPUP")) {
            std::u16string text = source.TakeText();
            flags = kPopup | TakeOptions(source);
            menu.Put<uint16_t>(flags);
            menu.AppendTerminated(text);
            AppendItems(source, menu);
        } else {
            source.Expect("MENUITEM");
            bool isSeparator = source.TakeIf("SEPARATOR");
            std::u16string text = isSeparator ? u"" : source.TakeText();
            uint16_t id = isSeparator ? 0 : source.TakeNextShort();
            flags = TakeOptions(source);
            menu.Put<uint16_t>(flags);
            menu.Put<uint16_t>(id);
            menu.AppendTerminated(text);
        }
        if (source.Is("END"))
            menu.PutAt<uint16_t>(place, flags | kLast);
    } while (!source.TakeIf("END"));
}

void AppendExtendedItems(Source& source, Bytes& menu) {
    constexpr uint16_t kPopup = 0x01;
    constexpr uint32_t kSeparator = 0x0800;
    source.Expect("BEGIN");
    do {
        bool isPopup = source.TakeIf("POPUP");
        if (!isPopup)
            source.Expect("MENUITEM");
        bool isSeparator = !isPopup && source.TakeIf("SEPARATOR");
        std::u16string text = isSeparator ? u"" : source.TakeText();
        uint32_t id = source.TakeNextNumber(0);
        uint32_t type = source.TakeNextNumber(isSeparator ? kSeparator : 0);
        uint32_t state = source.TakeNextNumber(0);
        uint32_t helpID = source.TakeNextNumber(0);

        menu.Align(4);
        menu.Put<uint32_t>(type);
        menu.Put<uint32_t>(state);
        menu.Put<uint32_t>(id);
        size_t place = menu.GetSize();
        menu.Put<uint16_t>(isPopup ? kPopup : 0);
        menu.AppendTerminated(text);
        if (isPopup) {
            menu.Align(4);
            menu.Put<uint32_t>(helpID);
            AppendExtendedItems(source, menu);
        }
        if (source.Is("END"))
            menu.PutAt<uint16_t>(place, (isPopup ? kPopup : 0) | kLast);
    } while (!source.TakeIf("END"));
}

}  // namespace

Bytes CompileMenu(Source& source, bool isExtended) {
    Bytes menu;
    menu.Put<uint16_t>(isExtended);
    if (isExtended) {
        menu.Put<uint16_t>(4);  // to the first item
        menu.Put<uint32_t>(source.Is("BEGIN") ? 0 : source.TakeNumber());
        AppendExtendedItems(source, menu);
    } else {
        menu.Put<uint16_t>(0);
        AppendItems(source, menu);
    }
    return menu;
}

}  // namespace rc
