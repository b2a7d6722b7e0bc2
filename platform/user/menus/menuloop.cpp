#include "user/menus/menus.h"

#include <algorithm>

#include "kernel/text.h"
#include "user/desktop/monitors.h"
#include "user/messages/modalloop.h"
#include "user/messages/sending.h"
#include "user/painting/look.h"
#include "user/windows/creating.h"
#include "user/windows/defaults.h"
#include "user/windows/frame.h"

namespace platform {
namespace {

constexpr char kPopupClass[] = "#32768";

LRESULT ShowPopup(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    Ref<Menu> menu = FindMenu(reinterpret_cast<HMENU>(GetWindowLong(handle, GWL_USERDATA)));
    switch (message) {
    case WM_ERASEBKGND: {
        RECT area;
        GetClientRect(handle, &area);
        look::Fill(reinterpret_cast<HDC>(wParam), area, GetSysColor(COLOR_MENU));
        look::Frame(reinterpret_cast<HDC>(wParam), area, GetSysColor(COLOR_WINDOWFRAME));
        return 1;
    }
    case WM_PAINT: {
        PAINTSTRUCT paint;
        const HDC dc = BeginPaint(handle, &paint);
        if (menu)
            DrawPopup(dc, GetParent(handle), *menu);
        EndPaint(handle, &paint);
        return 0;
    }
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    default: return DefWindowProc(handle, message, wParam, lParam);
    }
}

void RegisterPopupClass() {
    static const ATOM registered = [] {
        WNDCLASS type{};
        type.style = CS_GLOBALCLASS | CS_SAVEBITS;
        type.lpfnWndProc = ShowPopup;
        type.hCursor = LoadCursor(nullptr, IDC_ARROW);
        type.lpszClassName = kPopupClass;
        return RegisterClass(&type);
    }();
    (void)registered;
}

// The letter that chooses an entry: that behind a single '&', or the first one.
char16_t LetterOf(const MenuItem& item) {
    const std::u16string text = Folded(item.text);
    for (size_t i = 0; i + 1 < text.size(); i++)
        if (text[i] == u'&') {
            if (text[i + 1] != u'&')
                return text[i + 1];
            i++;
        }
    return text.empty() ? 0 : text.front();
}

// Menus that are open, from the first one to the innermost submenu, and the person's way through
// them.
class Tracker {
public:
    Tracker(Window& owner, UINT flags) : fOwner(&owner), fFlags(flags) { GetCursorPos(&fLast); }

    // A bar of the owner's frame, or a popup at a place of the screen. Returns the chosen command
    // with the flags of its entry.
    struct Choice {
        UINT id = 0;
        HWND listener = nullptr;  // null while nothing is chosen
    };
    Choice TrackBar(Menu& bar, bool isSystem, std::optional<POINT> press, char16_t letter);
    Choice TrackPopup(Menu& menu, POINT place);

private:
    struct Level {
        Ref<Menu> menu;
        HWND window = nullptr;  // null for a bar
        int selected = -1;
        bool isSystem = false;
    };
    static constexpr int kNone = -1;

    Choice Run();
    bool Take(MSG& message);
    void MovePointer(POINT place);
    void Press(const MSG& message);
    void Release(POINT place);
    void PressKey(WPARAM key);
    void PressLetter(char16_t letter);
    void Step(int direction);
    void StepBar(int direction);

    void Select(size_t level, int item, bool byMouse = false);
    void Open(size_t level, bool selectsFirst);
    void OpenPopup(Menu& menu, int position, bool isSystem, RECT beside, bool isBelow);
    void CloseAbove(size_t level);
    void Choose(size_t level);
    void TellSelection(const Level& level, bool byMouse) const;
    void Redraw(const Level& level) const;

    // The owner, or the object to which the chosen part of its bar belongs.
    HWND GetListener() const;

    struct Hit {
        size_t level = 0;
        int item = kNone;
        bool isInside = false;
    };
    Hit Find(POINT place) const;
    RECT PlaceOf(const Level& level, int item) const;

    // Null when there is none, or a handler has taken it out of the menu since.
    static MenuItem* GetSelected(const Level& level);

    const Ref<Window> fOwner;
    const UINT fFlags;
    CharacterBytes fTyped;
    std::vector<Level> fLevels;
    Choice fChoice;
    bool fIsOver = false;
    bool fIsHeld = false;     // since the press that has opened the menu
    bool fWasOpened = false;  // by the press that is held now
    UINT_PTR fTimer = 0;      // opens or closes a submenu
    POINT fLast{};            // displays also tell of a pointer that rests
};

HWND Tracker::GetListener() const {
    const bool isBar = !fLevels.empty() && !fLevels.front().window;
    const MenuItem* entry = isBar ? GetSelected(fLevels.front()) : nullptr;
    return entry ? GetMenuListener(fOwner->handle, *entry) : fOwner->handle;
}

RECT Tracker::PlaceOf(const Level& level, int item) const {
    RECT place = level.menu->items[item].place;
    if (level.window)
        MapWindowPoints(level.window, nullptr, reinterpret_cast<POINT*>(&place), 2);
    return place;
}

MenuItem* Tracker::GetSelected(const Level& level) {
    std::vector<MenuItem>& items = level.menu->items;
    return level.selected >= 0 && level.selected < static_cast<int>(items.size())
               ? &items[level.selected]
               : nullptr;
}

Tracker::Hit Tracker::Find(POINT place) const {
    for (size_t i = fLevels.size(); i-- > 0;) {
        const Level& level = fLevels[i];
        for (int item = 0; item < static_cast<int>(level.menu->items.size()); item++) {
            const RECT area = PlaceOf(level, item);
            if (PtInRect(&area, place))
                return {i, item, true};
        }
        RECT area{};
        if (level.window && GetWindowRect(level.window, &area) && PtInRect(&area, place))
            return {i, kNone, true};
    }
    return {};
}

void Tracker::Redraw(const Level& level) const {
    if (level.window)
        InvalidateRect(level.window, nullptr, false);
    else if (!level.isSystem)
        RedrawFrame(*fOwner);
}

void Tracker::TellSelection(const Level& level, bool byMouse) const {
    UINT flags = MF_HILITE | (byMouse ? MF_MOUSESELECT : 0) | (level.isSystem ? MF_SYSMENU : 0);
    UINT number = 0;
    if (const MenuItem* item = GetSelected(level)) {
        flags |= item->type | item->state | (item->submenu ? MF_POPUP : 0);
        number = item->submenu ? static_cast<UINT>(level.selected) : item->id;
    }
    SendMessage(GetListener(), WM_MENUSELECT, static_cast<DWORD>(MAKELONG(number, flags)),
                reinterpret_cast<LPARAM>(level.menu->handle));
}

void Tracker::Select(size_t index, int item, bool byMouse) {
    Level& level = fLevels[index];
    if (level.selected == item)
        return;
    auto mark = [&](bool isOn) {
        if (MenuItem* marked = GetSelected(level))
            marked->state = isOn ? marked->state | MFS_HILITE : marked->state & ~MFS_HILITE;
    };
    mark(false);
    level.selected = item;
    mark(true);
    Redraw(level);
    TellSelection(level, byMouse);
}

void Tracker::CloseAbove(size_t index) {
    while (fLevels.size() > index + 1) {
        Select(fLevels.size() - 1, kNone);
        const HWND window = fLevels.back().window;
        fLevels.pop_back();
        if (window)
            DestroyWindow(window);
    }
}

void Tracker::OpenPopup(Menu& menu, int position, bool isSystem, RECT beside, bool isBelow) {
    const Ref<Menu> kept = &menu;
    SendMessage(GetListener(), WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(menu.handle),
                MAKELONG(position, isSystem));
    RegisterPopupClass();
    const SIZE size = LayOutPopup(fOwner->handle, menu);
    const RECT screen = GetWorkAreaAt(beside);
    // Below or to the right; on the other side where there is no room.
    LONG x = isBelow ? beside.left : beside.right;
    LONG y = isBelow ? beside.bottom : beside.top - 3;
    if (fLevels.empty() && fFlags & TPM_RIGHTALIGN)
        x -= size.cx;
    else if (fLevels.empty() && fFlags & TPM_CENTERALIGN)
        x -= size.cx / 2;
    if (x + size.cx > screen.right)
        x = isBelow ? screen.right - size.cx : beside.left - size.cx;
    if (y + size.cy > screen.bottom)
        y = isBelow && beside.top - size.cy >= screen.top ? beside.top - size.cy
                                                          : screen.bottom - size.cy;
    x = std::max(x, screen.left);
    y = std::max(y, screen.top);

    const HWND window =
        CreateWindowEx(WS_EX_TOPMOST | WS_EX_TOOLWINDOW, kPopupClass, "", WS_POPUP, x, y, size.cx,
                       size.cy, fOwner->handle, nullptr, nullptr, nullptr);
    SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LONG_PTR>(menu.handle));
    fLevels.push_back({&menu, window, kNone, isSystem});
    SetWindowPos(window, HWND_TOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
}

void Tracker::Open(size_t index, bool selectsFirst) {
    const Level level = fLevels[index];
    const MenuItem* item = GetSelected(level);
    if (!item)
        return;
    const bool isOpen = fLevels.size() > index + 1 && fLevels[index + 1].menu == item->submenu;
    if (!isOpen)
        CloseAbove(index);
    item = GetSelected(level);
    if (!item || !item->submenu || item->IsGrayed())
        return;
    if (!isOpen)
        OpenPopup(*item->submenu, level.selected, level.isSystem, PlaceOf(level, level.selected),
                  !level.window);
    if (selectsFirst && fLevels.back().selected == kNone)
        Step(1);
}

void Tracker::Choose(size_t index) {
    const MenuItem* item = GetSelected(fLevels[index]);
    if (!item)
        return;
    if (item->submenu) {
        Open(index, true);
        return;
    }
    if (item->IsGrayed() || item->IsSeparator())
        return;
    fChoice = {item->id, GetListener()};
    fIsOver = true;
}

void Tracker::MovePointer(POINT place) {
    if (place.x == fLast.x && place.y == fLast.y)
        return;
    fLast = place;
    const Hit hit = Find(place);
    if (!hit.isInside) {
        // What the pointer has left stays selected while its submenu is open.
        if (fLevels.back().window)
            Select(fLevels.size() - 1, kNone, true);
        return;
    }
    if (hit.item == fLevels[hit.level].selected)
        return;
    const bool isOpen = fLevels.size() > hit.level + 1;
    // On the way to an open submenu the pointer may cross other entries: they wait.
    constexpr UINT kPatience = 250;
    if (fTimer)
        KillTimer(nullptr, std::exchange(fTimer, 0));
    const bool isBar = !fLevels[hit.level].window;
    Select(hit.level, hit.item, true);
    if (isBar) {
        if (isOpen || fIsHeld)
            Open(hit.level, false);
    } else {
        fTimer = SetTimer(nullptr, 0, kPatience, nullptr);
    }
}

void Tracker::Press(const MSG& message) {
    const Hit hit = Find(message.pt);
    if (!hit.isInside) {
        // The press closes the menu, and is for whatever lies there.
        fIsOver = true;
        const PointerButton button = message.message == WM_LBUTTONDOWN   ? PointerButton::Left
                                     : message.message == WM_RBUTTONDOWN ? PointerButton::Right
                                                                         : PointerButton::Middle;
        CurrentQueue().GetInput()->PutBack({ButtonChange{button, true}, message.pt, message.time});
        return;
    }
    fIsHeld = true;
    fWasOpened = hit.item != kNone && fLevels.size() == hit.level + 1;
    if (hit.item == kNone)
        return;
    Select(hit.level, hit.item, true);
    Open(hit.level, false);
}

void Tracker::Release(POINT place) {
    const bool wasHeld = std::exchange(fIsHeld, false);
    const Hit hit = Find(place);
    if (!wasHeld || hit.item == kNone)
        return;
    const Level& level = fLevels[hit.level];
    const bool isPopup = level.menu->items[hit.item].submenu.Get();
    // A second click on an open entry of a bar closes it.
    if (isPopup && !level.window && !fWasOpened)
        fIsOver = true;
    else if (!isPopup)
        Choose(hit.level);
}

void Tracker::Step(int direction) {
    const size_t index = fLevels.size() - 1;
    const auto& items = fLevels[index].menu->items;
    const int count = static_cast<int>(items.size());
    int item = fLevels[index].selected;
    if (item == kNone && direction < 0)
        item = count;
    for (int tries = 0; tries < count; tries++) {
        item = (item + direction + count) % count;
        if (!items[item].IsSeparator())
            return Select(index, item);
    }
}

void Tracker::StepBar(int direction) {
    if (fLevels.front().window)
        return;
    const bool wasOpen = fLevels.size() > 1;
    CloseAbove(0);
    Step(direction);
    if (wasOpen)
        Open(0, true);
}

void Tracker::PressKey(WPARAM key) {
    const size_t last = fLevels.size() - 1;
    const bool isBar = !fLevels[last].window;
    const MenuItem* item = GetSelected(fLevels[last]);
    const bool hasSubmenu = item && item->submenu;
    switch (key) {
    case VK_DOWN: isBar ? Open(last, true) : Step(1); break;
    case VK_UP: isBar ? Open(last, true) : Step(-1); break;
    case VK_RIGHT:
        if (!isBar && hasSubmenu)
            Open(last, true);
        else
            StepBar(1);
        break;
    case VK_LEFT:
        if (last > 1 || (last == 1 && fLevels.front().window))
            CloseAbove(last - 1);
        else
            StepBar(-1);
        break;
    case VK_HOME:
    case VK_END:
        Select(last, kNone);
        Step(key == VK_HOME ? 1 : -1);
        break;
    case VK_RETURN: Choose(last); break;
    case VK_ESCAPE:
        if (last)
            CloseAbove(last - 1);
        else
            fIsOver = true;
        break;
    case VK_MENU:
        if (GetKeyState(VK_CONTROL) < 0)
            break;  // AltGr, for the third letter of a key
        [[fallthrough]];
    case VK_F10:
        fIsOver = true;
        CurrentQueue().GetInput()->isMenuKeyAlone = false;  // its release opens none
        break;
    default: break;
    }
}

void Tracker::PressLetter(char16_t letter) {
    const size_t last = fLevels.size() - 1;
    const auto& items = fLevels[last].menu->items;
    const int count = static_cast<int>(items.size());
    int found = kNone, matches = 0;
    for (int i = count; i-- > 0;) {
        const int item = (fLevels[last].selected + 1 + i + count) % count;
        if (LetterOf(items[item]) == letter && !items[item].IsSeparator()) {
            found = item;
            matches++;
        }
    }
    if (found == kNone) {
        if (const char16_t latin = GetLatinLetter(letter))
            PressLetter(latin);
        else
            MessageBeep(0);
        return;
    }
    Select(last, found);
    if (matches == 1)
        Choose(last);
}

bool Tracker::Take(MSG& message) {
    switch (message.message) {
    case WM_MOUSEMOVE: MovePointer(message.pt); return true;
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDBLCLK: Press(message); return true;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
        if (message.message == WM_LBUTTONUP || fFlags & TPM_RIGHTBUTTON)
            Release(message.pt);
        return true;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        PressKey(message.wParam);
        // Letters come as characters.
        if (!fIsOver)
            TranslateMessage(&message);
        return true;
    case WM_CHAR:
    case WM_SYSCHAR: {
        const std::u16string typed = Folded(fTyped.Add(static_cast<char>(message.wParam)));
        if (message.wParam > ' ' && !typed.empty())
            PressLetter(typed.front());
        return true;
    }
    case WM_KEYUP:
    case WM_SYSKEYUP: return true;
    case WM_TIMER:
        if (message.hwnd || message.wParam != fTimer || !fTimer)
            return false;
        KillTimer(nullptr, std::exchange(fTimer, 0));
        if (const Hit hit = Find(fLast); hit.item != kNone)
            Open(hit.level, false);
        return true;
    default: return false;
    }
}

thread_local int openMenus = 0;

Tracker::Choice Tracker::Run() {
    SetCapture(fOwner->handle);
    ModalLoop loop;
    loop.idle = fOwner->handle;
    loop.reason = MSGF_MENU;
    loop.shown = fLevels.back().window;
    loop.goesOn = [this] {
        return !fIsOver && IsWindow(fOwner->handle) && GetCapture() == fOwner->handle &&
               FindMenu(fLevels.front().menu->handle);
    };
    loop.takes = [this](MSG& message) { return Take(message); };
    openMenus++;
    loop.Run();
    openMenus--;
    if (fTimer)
        KillTimer(nullptr, fTimer);
    while (!fLevels.empty()) {
        Select(fLevels.size() - 1, kNone);
        const HWND window = fLevels.back().window;
        fLevels.pop_back();
        if (window)
            DestroyWindow(window);
    }
    if (GetCapture() == fOwner->handle)
        ReleaseCapture();
    return fChoice;
}

Tracker::Choice Tracker::TrackBar(Menu& bar, bool isSystem, std::optional<POINT> press,
                                  char16_t letter) {
    Send(*fOwner, WM_INITMENU, reinterpret_cast<WPARAM>(bar.handle));
    if (!IsWindow(fOwner->handle))
        return {};
    if (isSystem) {
        const FrameLayout layout = LayOutFrame(*fOwner);
        const RECT& caption = layout.caption;
        RECT icon = IsEmpty(layout.icon)
                        ? RECT{caption.left, caption.top, caption.left, caption.bottom}
                        : layout.icon;
        icon.bottom = std::max(icon.bottom, caption.bottom);
        OpenPopup(bar, 0, true, icon, true);
        if (!press)
            Step(1);
        fIsHeld = press.has_value();
        return Run();
    }
    LayOutMenuBar(*fOwner, bar, LayOutFrame(*fOwner).menuBar);
    fLevels.push_back({&bar});
    if (press) {
        const Hit hit = Find(*press);
        fIsHeld = fWasOpened = true;
        if (hit.item == kNone)
            return {};
        Select(0, hit.item, true);
        Open(0, false);
    } else if (letter) {
        PressLetter(letter);
        if (fLevels.front().selected == kNone)
            return {};
    } else {
        Step(1);
    }
    return Run();
}

Tracker::Choice Tracker::TrackPopup(Menu& menu, POINT place) {
    Send(*fOwner, WM_INITMENU, reinterpret_cast<WPARAM>(menu.handle));
    if (!IsWindow(fOwner->handle))
        return {};
    OpenPopup(menu, 0, false, {place.x, place.y, place.x, place.y}, true);
    return Run();
}

// Everything that a program hears around the choice.
template <class Track>
Tracker::Choice TellAround(Window& owner, bool isPopup, Track track) {
    const Ref<Window> kept = &owner;
    Send(owner, WM_ENTERMENULOOP, isPopup);
    const Tracker::Choice choice = track();
    if (!IsWindow(owner.handle))
        return choice;
    Send(owner, WM_MENUSELECT, static_cast<DWORD>(MAKELONG(0, 0xFFFF)));
    Send(owner, WM_EXITMENULOOP, isPopup);
    return choice;
}

bool IsMenuKey(WPARAM key) {
    return key == VK_MENU || key == VK_F10;
}

// What can be done to the window in its present state.
void EnableSystemCommands(const Window& window, Menu& menu) {
    const DWORD style = window.style;
    const bool isNormal = !(style & (WS_MINIMIZE | WS_MAXIMIZE));
    const std::pair<UINT, bool> commands[] = {
        {SC_RESTORE, !isNormal},
        {SC_MOVE, isNormal},
        {SC_SIZE, isNormal && style & WS_THICKFRAME},
        {SC_MINIMIZE, !(style & WS_MINIMIZE) && style & WS_MINIMIZEBOX},
        {SC_MAXIMIZE, !(style & WS_MAXIMIZE) && style & WS_MAXIMIZEBOX},
    };
    for (auto [command, isPossible] : commands)
        EnableMenuItem(menu.handle, command, isPossible ? MF_ENABLED : MF_GRAYED);
}

}  // namespace

void OpenMenu(Window& window, WPARAM command, LPARAM where) {
    const bool byMouse = (command & 0xFFF0) == SC_MOUSEMENU;
    const int part = static_cast<int>(command & 0xF);
    const char16_t letter = byMouse ? 0 : static_cast<char16_t>(where);
    const bool isSystem = byMouse ? part != HTMENU : letter == u' ';
    std::optional<POINT> press;
    if (byMouse)
        press = PlaceFrom(where);
    const bool hasSystemMenu = window.style & WS_SYSMENU;
    Ref<Menu> menu = isSystem ? hasSystemMenu ? GetSystemMenuOf(window.handle) : nullptr
                     : GetMenu(window.handle) ? FindMenu(GetMenu(window.handle))
                                              : nullptr;
    if (!menu || menu->items.empty())
        return;
    if (isSystem)
        EnableSystemCommands(window, *menu);
    const std::string typed = AnsiFromWide({&letter, 1});
    const Tracker::Choice choice = TellAround(window, false, [&] {
        return Tracker(window, 0).TrackBar(*menu, isSystem, press,
                                           letter && !isSystem ? Folded(typed).front() : 0);
    });
    if (choice.listener)
        PostMessage(choice.listener, isSystem ? WM_SYSCOMMAND : WM_COMMAND, choice.id, 0);
}

bool IsMenuOpen() {
    return openMenus > 0;
}

Answer AnswerForMenus(Window& window, UINT message, WPARAM wParam, LPARAM) {
    InputState& input = *CurrentQueue().GetInput();
    const Ref<Window> root = GetRoot(window);
    switch (message) {
    case WM_SYSKEYUP:
    case WM_KEYUP:
        if (IsMenuKey(wParam) && input.isMenuKeyAlone.exchange(false) && root)
            Send(*root, WM_SYSCOMMAND, SC_KEYMENU);
        return 0;
    case WM_SYSCHAR: {
        // The menu is told the letter as a whole.
        thread_local CharacterBytes bytes;
        const std::u16string letter = WideFromAnsi(bytes.Add(static_cast<char>(wParam)));
        // Without Alt it only means that no window has the focus.
        if (root && wParam >= ' ' && !letter.empty() && GetKeyState(VK_MENU) < 0)
            Send(*root, WM_SYSCOMMAND, SC_KEYMENU, letter.front());
        return 0;
    }
    default: return {};
    }
}

}  // namespace platform

using namespace platform;

int TrackPopupMenu(HMENU handle, UINT flags, int x, int y, int, HWND owner, const RECT*) {
    Ref<Menu> menu = FindMenu(handle);
    Ref<Window> window = FindWindowOf(owner);
    if (!menu || !window || !window->IsOwn())
        return FALSE;
    const Tracker::Choice choice = TellAround(*window, true, [&] {
        return Tracker(*window, flags).TrackPopup(*menu, {x, y});
    });
    if (flags & TPM_RETURNCMD)
        return static_cast<int>(choice.id);
    if (choice.listener)
        Post(*window, WM_COMMAND, choice.id);
    return TRUE;
}
