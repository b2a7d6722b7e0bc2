#include "shell/droppedfiles.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <optional>
#include <unistd.h>

#include "kernel/blocks.h"
#include "kernel/paths.h"
#include "kernel/text.h"
#include "shellapi.h"
#include "user/messages/sending.h"

namespace platform {
namespace {

int FromHex(char c) {
    return c >= '0' && c <= '9'                     ? c - '0'
           : (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? (c | 0x20) - 'a' + 10
                                                    : -1;
}

// The file's name in the file system; empty when it is none, or one of another machine.
std::string PathFromAddress(std::string_view address) {
    constexpr std::string_view kStart = "file://";
    if (!address.starts_with(kStart))
        return {};
    address.remove_prefix(kStart.size());
    char host[HOST_NAME_MAX + 1] = "";
    gethostname(host, sizeof host);
    const std::string_view machine = address.substr(0, address.find('/'));
    if (!machine.empty() && machine != "localhost" && machine != host)
        return {};
    address.remove_prefix(machine.size());

    std::string path;
    for (size_t i = 0; i < address.size(); i++) {
        const bool isCoded = address[i] == '%' && i + 2 < address.size() &&
                             FromHex(address[i + 1]) >= 0 && FromHex(address[i + 2]) >= 0;
        path += isCoded ? static_cast<char>(FromHex(address[i + 1]) << 4 | FromHex(address[i + 2]))
                        : address[i];
        i += isCoded ? 2 : 0;
    }
    // Programs would take a backslash for the end of a folder's name.
    return path.find_first_of(std::string_view("\\\0", 2)) == path.npos ? path : std::string();
}

std::vector<std::string> PathsFromList(std::string_view list) {
    std::vector<std::string> paths;
    while (!list.empty()) {
        const size_t end = std::min(list.find_first_of("\r\n"), list.size());
        if (std::string path = PathFromAddress(list.substr(0, end)); !path.empty())
            paths.push_back(std::move(path));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return paths;
}

// The innermost window at a place, or the nearest one around it that wants files.
Ref<Window> FindTarget(HWND root, POINT place) {
    const Ref<Window> top = FindWindowOf(root);
    if (!top || top->style & WS_DISABLED)
        return nullptr;
    TreeLock lock;
    auto isHit = [&](const Ref<Window>& window) {
        return window->style & WS_VISIBLE && !(window->style & WS_DISABLED) &&
               PtInRect(&window->frame, place);
    };
    Window* target = top.Get();
    while (PtInRect(&target->client, place)) {
        auto child = std::ranges::find_if(target->children, isHit);
        if (child == target->children.end())
            break;
        target = child->Get();
    }
    while (target && !(target->extendedStyle & WS_EX_ACCEPTFILES))
        target = target->parent;
    return target;
}

// The block that a drop is, checked before each use: programs send them, too.
class Drop {
public:
    explicit Drop(HDROP drop) : fBlock(drop), fData(static_cast<const char*>(GlobalLock(drop))) {
        if (!fData)
            return;
        fSize = GlobalSize(drop);
        if (fSize >= sizeof fHead)
            std::memcpy(&fHead, fData, sizeof fHead);
    }
    Drop(const Drop&) = delete;
    Drop& operator=(const Drop&) = delete;
    ~Drop() {
        if (fData)
            GlobalUnlock(fBlock);
    }

    const DROPFILES& GetHead() const { return fHead; }
    explicit operator bool() const { return fSize >= sizeof fHead; }

    std::vector<std::string> GetNames() const {
        std::vector<std::string> names;
        size_t place = fHead.pFiles;
        if (*this && place >= sizeof fHead)
            while (std::optional<std::string> name = ReadName(place))
                names.push_back(std::move(*name));
        return names;
    }

private:
    // Nothing at the end of the list, and where a name runs out of the block.
    std::optional<std::string> ReadName(size_t& place) const {
        const size_t unit = fHead.fWide ? sizeof(char16_t) : sizeof(char);
        std::u16string wide;
        std::string name;
        while (place + unit <= fSize) {
            char16_t character = 0;
            std::memcpy(&character, fData + place, unit);
            place += unit;
            if (!character) {
                if (fHead.fWide)
                    name = AnsiFromWide(wide);
                return name.empty() ? std::nullopt : std::optional(name);
            }
            fHead.fWide ? wide.push_back(character) : name.push_back(static_cast<char>(character));
        }
        return {};
    }

    const HGLOBAL fBlock;
    const char* const fData;
    size_t fSize = 0;
    DROPFILES fHead{};
};

}  // namespace

bool AcceptsFiles(HWND root, POINT place) {
    return static_cast<bool>(FindTarget(root, place));
}

bool DropFiles(HWND root, POINT place, std::string_view list) {
    const Ref<Window> target = FindTarget(root, place);
    const std::vector<std::string> files = PathsFromList(list);
    if (!target || files.empty())
        return false;
    DROPFILES head{sizeof head, place, false, false};
    {
        TreeLock lock;
        head.fNC = !PtInRect(&target->client, place);
        if (!head.fNC)
            head.pt = {place.x - target->client.left, place.y - target->client.top};
    }
    std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
    for (const std::string& file : files)
        bytes += OutwardPath(file) + '\0';
    bytes += '\0';

    const HGLOBAL block = MakeBlock(bytes);
    const bool isPosted = block && Post(*target, WM_DROPFILES, reinterpret_cast<WPARAM>(block));
    if (!isPosted)
        GlobalFree(block);
    return isPosted;
}

}  // namespace platform

using namespace platform;

void DragAcceptFiles(HWND window, BOOL accept) {
    const auto style = static_cast<DWORD>(GetWindowLong(window, GWL_EXSTYLE));
    SetWindowLong(window, GWL_EXSTYLE,
                  accept ? style | WS_EX_ACCEPTFILES : style & ~WS_EX_ACCEPTFILES);
}

UINT DragQueryFile(HDROP drop, UINT index, char* buffer, UINT size) {
    constexpr UINT kCount = -1;
    const std::vector<std::string> names = Drop(drop).GetNames();
    if (index == kCount)
        return static_cast<UINT>(names.size());
    if (index >= names.size())
        return 0;
    const std::string& name = names[index];
    if (!buffer || !size)
        return static_cast<UINT>(name.size());
    return static_cast<UINT>(CopyWhatFits(name, buffer, size));
}

BOOL DragQueryPoint(HDROP handle, POINT* point) {
    const Drop drop(handle);
    if (!drop)
        return FALSE;
    *point = drop.GetHead().pt;
    return !drop.GetHead().fNC;
}

void DragFinish(HDROP drop) {
    GlobalFree(drop);
}
