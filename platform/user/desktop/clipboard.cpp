// The clipboard of the person's desktop. What this program sets stays here, and other programs get
// it whenever they ask, on the screen's thread; what they offer is read when somebody wants it.
#include "clipboardforms.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <optional>

#include "kernel/threads.h"
#include "listening.h"
#include "screen/clipboard.h"
#include "user/windows/window.h"

namespace platform {
namespace {

constexpr uint32_t kPatience = 2000;  // with other programs, in milliseconds

using Item = ClipboardItem;

struct Clipboard {
    std::mutex mutex;         // never held while the screen is called, which may ask for data
    std::vector<Item> items;  // the latest first
    std::optional<std::vector<std::string>> types;  // that another program offers, once asked
    bool isOurs = false;                            // rather than another program's
    bool isOld = false;                             // since another program has taken its place

    bool isOpen = false;
    DWORD thread = 0;  // that has it open
    HWND window = nullptr;
    bool isChanged = false;  // since then
};

Clipboard& GetClipboard() {
    static Clipboard& clipboard = *new Clipboard;
    [[maybe_unused]] static const bool isListening = (ListenToScreen(), true);
    return clipboard;
}

bool IsOpenHere(const Clipboard& clipboard) {
    return clipboard.isOpen && clipboard.thread == GetCurrentThreadId();
}

void Free(HANDLE data) {
    if (GlobalFlags(data) != GMEM_INVALID_HANDLE)
        GlobalFree(data);
    else if (!DeleteEnhMetaFile(static_cast<HENHMETAFILE>(data)))
        DeleteObject(data);
}

void Clear(Clipboard& clipboard) {
    for (const Item& item : std::exchange(clipboard.items, {}))
        Free(item.data);
    clipboard.types.reset();
    clipboard.isOld = false;
}

// Callers use what they have got until the clipboard is opened again.
void ClearIfOld(Clipboard& clipboard) {
    if (!clipboard.isOld || clipboard.isOpen)
        return;
    Clear(clipboard);
    clipboard.isOurs = false;
}

const Item* Find(const Clipboard& clipboard, auto accepts) {
    auto found = std::ranges::find_if(clipboard.items, accepts);
    return found == clipboard.items.end() ? nullptr : &*found;
}

const Item* Find(const Clipboard& clipboard, UINT format) {
    return Find(clipboard, [&](const Item& item) { return item.format == format; });
}

const Item* FindText(const Clipboard& clipboard) {
    return Find(clipboard, [](const Item& item) { return IsTextFormat(item.format); });
}

const Item* FindPicture(const Clipboard& clipboard) {
    return Find(clipboard, [](const Item& item) { return IsPictureFormat(item.format); });
}

class Offer : public ClipboardSource {
public:
    std::vector<std::string> GetTypes() override {
        Clipboard& clipboard = GetClipboard();
        std::lock_guard lock(clipboard.mutex);
        return GetTypesOf(clipboard.items);
    }

    void Supply(const std::string& type,
                std::function<void(std::optional<std::string>)> answer) override {
        answer(Make(type));
    }

private:
    static std::optional<std::string> Make(const std::string& type) {
        Clipboard& clipboard = GetClipboard();
        std::lock_guard lock(clipboard.mutex);
        return ExportData(clipboard.items, type);
    }
};

// --- What others offer ---

// The first of the types that another program offers; empty when it has none of them.
std::string ChooseType(Clipboard& clipboard, const std::vector<std::string>& wanted) {
    std::unique_lock lock(clipboard.mutex);
    if (clipboard.isOurs)
        return {};
    if (!clipboard.types) {
        lock.unlock();
        std::vector<std::string> types = Screen::Get().GetClipboardTypes();
        lock.lock();
        clipboard.types = std::move(types);
    }
    for (const std::string& type : wanted)
        if (std::ranges::find(*clipboard.types, type) != clipboard.types->end())
            return type;
    return {};
}

Item MakeItem(UINT format, const std::string& type, const std::string& data) {
    const UINT made = IsTextFormat(format)      ? CF_UNICODETEXT
                      : IsPictureFormat(format) ? CF_BITMAP
                                                : format;
    return {made, ImportData(made, type, data)};
}

// Has data of this kind come from the program that offers it.
void Fetch(Clipboard& clipboard, UINT format) {
    const std::string type = ChooseType(clipboard, GetTypesOf(format));
    if (type.empty())
        return;
    const std::optional<std::string> data = Screen::Get().ReadClipboard(type, kPatience);
    const Item item = data ? MakeItem(format, type, *data) : Item();
    std::lock_guard lock(clipboard.mutex);
    // It is asked once only: programs that don't answer would hold up this one again and again.
    if (clipboard.types)
        std::erase(*clipboard.types, type);
    if (!item.data)
        return;
    if (clipboard.isOurs || Find(clipboard, item.format))
        Free(item.data);
    else
        clipboard.items.push_back(item);
}

HANDLE Get(Clipboard& clipboard, UINT format) {
    Fetch(clipboard, format);
    std::lock_guard lock(clipboard.mutex);
    if (const Item* item = Find(clipboard, format))
        return item->data;
    HANDLE made = nullptr;
    if (const Item* text = IsTextFormat(format) ? FindText(clipboard) : nullptr)
        made = MakeText(format, ReadText(text->format, text->data));
    else if (const Item* picture = IsPictureFormat(format) ? FindPicture(clipboard) : nullptr)
        made = MakePicture(format, ReadPicture(picture->format, picture->data));
    if (made)
        clipboard.items.push_back({format, made, true});
    return made;
}

bool IsDataFor(UINT format, HANDLE data) {
    const bool isBlock = GlobalFlags(data) != GMEM_INVALID_HANDLE;
    if (IsTextFormat(format) || format == CF_DIB)
        return isBlock;
    const Ref<Object> object = isBlock ? nullptr : ObjectFromHandle(data);
    return format == CF_BITMAP ? object && object->GetKind() == Kind::Bitmap : isBlock || object;
}

}  // namespace

void ClipboardTaken() {
    Clipboard& clipboard = GetClipboard();
    std::lock_guard lock(clipboard.mutex);
    // What is being set now comes later.
    if (!clipboard.isChanged)
        clipboard.isOld = true;
}

}  // namespace platform

using namespace platform;

BOOL OpenClipboard(HWND window) {
    if (window && !FindWindowOf(window))
        return FALSE;
    Clipboard& clipboard = GetClipboard();
    std::lock_guard lock(clipboard.mutex);
    // A thread that has ended doesn't close it any more.
    if (clipboard.isOpen && !(IsOpenHere(clipboard) && clipboard.window == window) &&
        FindThread(clipboard.thread))
        return Fail(ERROR_ACCESS_DENIED);
    clipboard.isOpen = false;
    ClearIfOld(clipboard);
    clipboard.isOpen = true;
    clipboard.thread = GetCurrentThreadId();
    clipboard.window = window;
    return TRUE;
}

BOOL CloseClipboard() {
    Clipboard& clipboard = GetClipboard();
    std::unique_lock lock(clipboard.mutex);
    if (!IsOpenHere(clipboard))
        return Fail(ERROR_CLIPBOARD_NOT_OPEN);
    if (clipboard.isChanged) {
        lock.unlock();
        [[maybe_unused]] static const int isLeft =
            std::atexit([] { Screen::Get().LeaveClipboard(); });
        Screen::Get().OfferClipboard(std::make_shared<Offer>());
        lock.lock();
    }
    clipboard.isChanged = clipboard.isOpen = false;
    return TRUE;
}

BOOL EmptyClipboard() {
    Clipboard& clipboard = GetClipboard();
    std::lock_guard lock(clipboard.mutex);
    if (!IsOpenHere(clipboard))
        return Fail(ERROR_CLIPBOARD_NOT_OPEN);
    Clear(clipboard);
    clipboard.isOurs = clipboard.isChanged = true;
    return TRUE;
}

HANDLE SetClipboardData(UINT format, HANDLE data) {
    Clipboard& clipboard = GetClipboard();
    std::lock_guard lock(clipboard.mutex);
    if (!IsOpenHere(clipboard))
        return Fail<HANDLE>(ERROR_CLIPBOARD_NOT_OPEN);
    if (!format || !IsDataFor(format, data))
        return Fail<HANDLE>(ERROR_INVALID_HANDLE);
    // Other programs' data can't be joined with this program's.
    if (!clipboard.isOurs || clipboard.isOld)
        Clear(clipboard);
    std::erase_if(clipboard.items, [&](const Item& item) {
        const bool isReplaced =
            item.format == format || (item.isMade && GetTypesOf(item.format) == GetTypesOf(format));
        if (isReplaced && item.data != data)
            Free(item.data);
        return isReplaced;
    });
    clipboard.items.insert(clipboard.items.begin(), {format, data});
    clipboard.isOurs = clipboard.isChanged = true;
    return data;
}

HANDLE GetClipboardData(UINT format) {
    Clipboard& clipboard = GetClipboard();
    {
        std::lock_guard lock(clipboard.mutex);
        if (!IsOpenHere(clipboard))
            return Fail<HANDLE>(ERROR_CLIPBOARD_NOT_OPEN);
    }
    return Get(clipboard, format);
}

BOOL IsClipboardFormatAvailable(UINT format) {
    Clipboard& clipboard = GetClipboard();
    {
        std::lock_guard lock(clipboard.mutex);
        ClearIfOld(clipboard);
        if (IsPictureFormat(format) && FindPicture(clipboard))
            return TRUE;
    }
    // Whether a text suits a code page shows in the text; pictures are large and come when wanted.
    if (IsPictureFormat(format))
        return !ChooseType(clipboard, GetTypesOf(format)).empty();
    return Get(clipboard, format) != nullptr;
}

UINT RegisterClipboardFormat(const char* name) {
    return AddAtom(name);
}
