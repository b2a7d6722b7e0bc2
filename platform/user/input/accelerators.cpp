#include <algorithm>
#include <cctype>
#include <vector>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "user/menus/menus.h"
#include "user/messages/sending.h"

using namespace platform;

namespace {

class AcceleratorTable final : public Object {
public:
    static constexpr Kind kKind = Kind::Accelerators;
    explicit AcceleratorTable(std::vector<ACCEL> entries)
        : Object(kKind), entries(std::move(entries)) {}

    const std::vector<ACCEL> entries;
    CharacterBytes typed;
};

HACCEL MakeTable(std::vector<ACCEL> entries) {
    return static_cast<HACCEL>(MakeHandle(new AcceleratorTable(std::move(entries))));
}

bool IsDown(int key) {
    return GetKeyState(key) < 0;
}

bool IsCharacter(const MSG& message) {
    return message.message == WM_CHAR || message.message == WM_SYSCHAR;
}

// A character's number in entries: its byte, or its UTF-16 unit if it has several.
WORD CodeOf(const std::string& character) {
    return character.size() > 1 ? WideFromAnsi(character).front()
           : character.empty()  ? 0
                                : static_cast<BYTE>(character[0]);
}

// The key is a virtual one or a character.
bool Matches(const ACCEL& entry, const MSG& message, WPARAM key) {
    const bool isKey = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
    if (entry.fVirt & FVIRTKEY)
        return isKey && entry.key == key &&
               IsDown(VK_SHIFT) == static_cast<bool>(entry.fVirt & FSHIFT) &&
               IsDown(VK_CONTROL) == static_cast<bool>(entry.fVirt & FCONTROL) &&
               IsDown(VK_MENU) == static_cast<bool>(entry.fVirt & FALT);
    return IsCharacter(message) && entry.key == key &&
           (message.message == WM_SYSCHAR) == static_cast<bool>(entry.fVirt & FALT);
}

// Sends the command as a choice from the menu would, unless its entry is disabled. The menu hears
// first, since programs enable their entries then.
void Invoke(Window& window, UINT command) {
    struct {
        Ref<Menu> menu;
        UINT message;
    } const kinds[] = {
        {window.style & WS_SYSMENU ? GetSystemMenuOf(window.handle) : nullptr, WM_SYSCOMMAND},
        {GetMenu(window.handle) ? FindMenu(GetMenu(window.handle)) : nullptr, WM_COMMAND},
    };
    for (auto& [menu, message] : kinds) {
        FoundItem item = menu ? FindOwnItem(window.handle, *menu, command) : FoundItem();
        if (!item)
            continue;
        if (message == WM_COMMAND)
            Send(window, WM_INITMENU, reinterpret_cast<WPARAM>(menu->handle));
        if (item.menu != menu || menu->isPopup)
            Send(window, WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(item.menu->handle),
                 MAKELONG(item.index, message == WM_SYSCOMMAND));
        item = FindOwnItem(window.handle, *menu, command);
        if (item && (item->IsGrayed() || window.style & WS_DISABLED))
            return;
        if (message == WM_SYSCOMMAND) {
            Send(window, message, command, 1 << 16);
            return;
        }
        break;
    }
    Send(window, WM_COMMAND, MAKELONG(command, 1));
}

}  // namespace

HACCEL LoadAccelerators(HINSTANCE module, const char* name) {
    constexpr WORD kLast = 0x80;
    const Bytes data = FindResourceBytes(module, name, RT_ACCELERATOR);
    if (data.empty())
        return nullptr;
    Reader reader(data);
    std::vector<ACCEL> entries;
    for (WORD flags = 0; !(flags & kLast);) {
        flags = reader.ReadWord();
        const WORD key = reader.ReadWord(), command = reader.ReadWord();
        reader.ReadWord();
        if (reader.HasFailed())
            return Fail<HACCEL>(ERROR_INVALID_DATA);
        const char16_t character = key;
        entries.push_back({static_cast<BYTE>(flags & ~kLast),
                           flags & FVIRTKEY ? key : CodeOf(AnsiFromWide({&character, 1})),
                           command});
    }
    return MakeTable(std::move(entries));
}

HACCEL CreateAcceleratorTable(const ACCEL* entries, int count) {
    return count > 0 ? MakeTable({entries, entries + count})
                     : Fail<HACCEL>(ERROR_INVALID_PARAMETER);
}

int CopyAcceleratorTable(HACCEL handle, ACCEL* entries, int count) {
    Ref<AcceleratorTable> table = FromHandle<AcceleratorTable>(handle);
    if (!table)
        return 0;
    const int all = static_cast<int>(table->entries.size());
    if (!entries)
        return all;
    const int copied = std::min(all, std::max(count, 0));
    std::copy_n(table->entries.begin(), copied, entries);
    return copied;
}

BOOL DestroyAcceleratorTable(HACCEL table) {
    if (!FromHandle<AcceleratorTable>(table))
        return FALSE;
    TakeHandle(table);
    return TRUE;
}

int TranslateAccelerator(HWND handle, HACCEL accelerators, const MSG* message) {
    const bool isTyped =
        message->message >= WM_KEYFIRST && message->message <= WM_KEYLAST && !IsMenuOpen();
    Ref<Window> window = isTyped ? FindWindowOf(handle) : nullptr;
    Ref<AcceleratorTable> table = window ? FromHandle<AcceleratorTable>(accelerators) : nullptr;
    if (!table)
        return 0;
    // The window has had the first bytes of a longer character by then, and drops them.
    const WPARAM key = IsCharacter(*message)
                           ? CodeOf(table->typed.Add(static_cast<char>(message->wParam)))
                           : message->wParam;
    const auto found = std::ranges::find_if(
        table->entries, [&](const ACCEL& entry) { return Matches(entry, *message, key); });
    if (!key || found == table->entries.end())
        return 0;
    Invoke(*window, found->cmd);
    return 1;
}
