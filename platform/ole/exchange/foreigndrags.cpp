#include "ole/exchange/foreigndrags.h"

#include <algorithm>

#include "ole/exchange/hovering.h"
#include "shell/droppedfiles.h"
#include "user/desktop/listening.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr uint32_t kPatience = 2000;  // with the other program, in milliseconds

// How a person asks for each effect.
struct Wish {
    DragAction action;
    DWORD effect, keys;
};
constexpr Wish kWishes[] = {{DragAction::Link, DROPEFFECT_LINK, MK_CONTROL | MK_SHIFT},
                            {DragAction::Copy, DROPEFFECT_COPY, MK_CONTROL},
                            {DragAction::Move, DROPEFFECT_MOVE, 0}};

std::string ChooseType(const std::vector<std::string>& wanted) {
    const std::vector<std::string> offered = Screen::Get().GetDraggedTypes();
    const auto found = std::ranges::find_first_of(wanted, offered);
    return found == wanted.end() ? "" : *found;
}

std::string Read(const std::string& type) {
    return type.empty() ? "" : Screen::Get().ReadDragged(type, kPatience).value_or("");
}

class DraggedData final : public SharedData {
public:
    DraggedData() : SharedData(Read(ChooseType(GetTypesOf(GetObjectsFormat())))) {}

protected:
    bool HasOther(UINT format) const override { return !ChooseType(GetTypesOf(format)).empty(); }
    HANDLE GetOther(UINT format) const override {
        const std::string type = ChooseType(GetTypesOf(format));
        return type.empty() ? nullptr : ImportData(format, type, Read(type));
    }
};

thread_local std::shared_ptr<Hovering> dragged;

}  // namespace

DragAction TakeDragged(HWND window, POINT place, DragAction proposed, bool isDropped) {
    constexpr DWORD kAll = DROPEFFECT_COPY | DROPEFFECT_MOVE | DROPEFFECT_LINK;
    if (!dragged)
        dragged = std::make_shared<Hovering>(Held<IDataObject>(new DraggedData).Get(), kAll);
    // Targets may ask the person something, and something else be dragged meanwhile.
    const auto hovering = isDropped ? std::exchange(dragged, nullptr) : dragged;
    const Wish& wish = *std::ranges::find(kWishes, proposed, &Wish::action);
    const DWORD effect = isDropped ? hovering->Drop(place, wish.keys, window)
                                   : hovering->Move(place, wish.keys, window);
    // The other program does only what it has proposed, or lets its data be copied.
    if (effect)
        return effect == wish.effect ? proposed : DragAction::Copy;
    const bool isTaken =
        !ChooseType({kFileList}).empty() &&
        (isDropped ? DropFiles(window, place, Read(kFileList)) : AcceptsFiles(window, place));
    return isTaken ? DragAction::Copy : DragAction::None;
}

void ForgetDragged() {
    dragged.reset();
}

std::vector<std::string> DragSource::GetTypes() {
    if (const Held<IDataObject> data = std::move(fData);
        data && SUCCEEDED(ShareData(data.Get(), fItems)))
        for (const SharedItem& item : fItems)
            fHandles.push_back({item.format, item.medium.hGlobal});
    return GetTypesOf(fHandles);
}

DragAction ActionFor(DWORD keys, DWORD allowed) {
    for (const Wish& wish : kWishes)
        if (allowed & wish.effect && (keys & wish.keys) == wish.keys)
            return wish.action;
    return allowed & DROPEFFECT_COPY ? DragAction::Copy : DragAction::Link;
}

DWORD EffectOf(DragAction action) {
    const auto wish = std::ranges::find(kWishes, action, &Wish::action);
    return wish == std::end(kWishes) ? DROPEFFECT_NONE : wish->effect;
}

}  // namespace platform
