#include <vector>

#include "vapplication/librarytext.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "winuser.h"

// --- Tables ---

bool VAcceleratorTable::Create(const VAcceleratorTable& other) {
    fHandle = other.fHandle;
    return GetHandle();
}

bool VAcceleratorTable::Create(VAcceleratorHandle handle, bool owns) {
    fHandle.reset(handle, [owns](VAcceleratorHandle held) {
        if (held && owns)
            ::DestroyAcceleratorTable(held);
    });
    return handle;
}

bool VAcceleratorTable::Create(const VResourceID& resource, HINSTANCE module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    return Create(::LoadAccelerators(module, resource.GetName()), false);
}

static std::vector<ACCEL> ReadEntries(HACCEL table) {
    std::vector<ACCEL> entries(table ? ::CopyAcceleratorTable(table, nullptr, 0) : 0);
    if (!entries.empty())
        ::CopyAcceleratorTable(table, entries.data(), static_cast<int>(entries.size()));
    return entries;
}

static HACCEL MakeTable(std::vector<ACCEL>& entries) {
    return ::CreateAcceleratorTable(entries.data(), static_cast<int>(entries.size()));
}

bool VAcceleratorTable::Add(unsigned long modifiers, VKeyPressCode key, unsigned short command,
                            bool noInvert) {
    std::vector<ACCEL> entries = ReadEntries(GetHandle());
    ACCEL added = {};
    added.fVirt =
        static_cast<BYTE>(FVIRTKEY | (modifiers & 1 ? FSHIFT : 0) | (modifiers & 2 ? FCONTROL : 0) |
                          (modifiers & 4 ? FALT : 0) | (noInvert ? FNOINVERT : 0));
    added.key = static_cast<WORD>(key);
    added.cmd = TakeMenuID(command);
    entries.push_back(added);
    Create(MakeTable(entries), true);
    return true;
}

bool VAcceleratorTable::Add(const VAcceleratorTable& other) {
    std::vector<ACCEL> entries = ReadEntries(GetHandle());
    const std::vector<ACCEL> added = ReadEntries(other.GetHandle());
    entries.insert(entries.end(), added.begin(), added.end());
    Create(MakeTable(entries), true);
    return true;
}

// --- What they are called ---

namespace {

// The numbers of the texts begin here for each run of keys that have names.
struct KeyNames {
    int firstKey;
    int lastKey;
    int firstText;
};
constexpr KeyNames kKeyNames[] = {
    {VK_CANCEL, VK_CANCEL, 32657},
    {VK_BACK, VK_TAB, 32658},
    {VK_CLEAR, VK_RETURN, 32660},
    {VK_SHIFT, VK_PAUSE, 32662},
    {VK_CAPITAL, VK_CAPITAL, 32667},
    {VK_ESCAPE, VK_ESCAPE, 32668},
    {VK_SPACE, VK_SELECT, 32669},
    {0x2B, VK_HELP, 32679},  // from VK_EXECUTE on
    {'0', '9', 32684},
    {'A', 'Z', 32694},
    {VK_NUMPAD0, VK_F24, 32720},
    {VK_NUMLOCK, VK_SCROLL, 32760},
};

VString GetKeyName(int key) {
    for (const KeyNames& names : kKeyNames)
        if (key >= names.firstKey && key <= names.lastKey)
            return GetLibraryText(names.firstText + key - names.firstKey);
    return "";
}

VString GetShortcutText(const ACCEL& entry) {
    const VString plus = GetKeyName(VK_ADD);
    constexpr struct {
        BYTE flag;
        int key;
    } kModifiers[] = {{FCONTROL, VK_CONTROL}, {FALT, VK_MENU}, {FSHIFT, VK_SHIFT}};
    VString text("");
    for (const auto& modifier : kModifiers)
        if (entry.fVirt & modifier.flag)
            text += GetKeyName(modifier.key) + plus;
    if (entry.fVirt & FVIRTKEY)
        return text + GetKeyName(entry.key);
    // The characters of Ctrl+A to Ctrl+Z.
    if (entry.key >= 1 && entry.key <= 26)
        return text + GetKeyName(VK_CONTROL) + plus + static_cast<char>(entry.key + 0x40);
    return text + static_cast<char>(entry.key);
}

}  // namespace

bool VAcceleratorTable::AppendToMenuItems(VMenu* menu) const {
    if (!GetHandle() || !menu)
        return false;
    for (const ACCEL& entry : ReadEntries(GetHandle())) {
        VMenuItem* item = menu->GetItem(VResourceID(entry.cmd), true);
        if (!item || menu->IndexOf(item) >= 0)
            continue;
        const VString text = item->GetText();
        const unsigned long end = text.Position('\t');
        item->SetText((end == VString::kNotFound ? text : text.Left(end)) + '\t' +
                      GetShortcutText(entry));
    }
    return true;
}
