#include "user/menus/menus.h"

#include <algorithm>

#include "user/messages/sending.h"
#include "user/painting/look.h"
#include "user/windows/frame.h"

namespace platform {
namespace {

constexpr int kBarHeight = 20, kBarPadding = 11;
constexpr int kRow = 24, kSeparator = 8, kMargin = 3;
constexpr int kTextLeft = 29, kTextRight = 11;  // room for the mark, and behind the shortcut
constexpr int kShortcutGap = 24;
constexpr int kSubmenuMark = 20;

// What stands before the tabulator, and the shortcut behind it.
std::pair<std::string, std::string> SplitText(const std::string& text) {
    const size_t tab = text.find_first_of("\t\b");
    return tab == std::string::npos ? std::pair(text, std::string())
                                    : std::pair(text.substr(0, tab), text.substr(tab + 1));
}

SIZE Measure(HDC dc, const std::string& text) {
    RECT area{};
    DrawText(dc, text.c_str(), -1, &area, DT_SINGLELINE | DT_CALCRECT);
    return {area.right, area.bottom};
}

SIZE SizeOf(HBITMAP bitmap) {
    BITMAP description{};
    GetObject(bitmap, sizeof description, &description);
    return {description.bmWidth, description.bmHeight};
}

// A context to measure with, that has the font of menus.
class Ruler {
public:
    Ruler() : fContext(CreateCompatibleDC(nullptr)) { SelectObject(fContext, look::GetFont()); }
    ~Ruler() { DeleteDC(fContext); }
    operator HDC() const { return fContext; }

private:
    const HDC fContext;
};

SIZE AskOwner(HWND owner, const MenuItem& item) {
    MEASUREITEMSTRUCT measure{ODT_MENU, 0, item.id, 0, 0, item.data};
    SendMessage(owner, WM_MEASUREITEM, 0, reinterpret_cast<LPARAM>(&measure));
    return {static_cast<LONG>(measure.itemWidth), static_cast<LONG>(measure.itemHeight)};
}

void LetOwnerDraw(HDC dc, HWND owner, const Menu& menu, const MenuItem& item) {
    const UINT state = (item.state & MFS_HILITE ? ODS_SELECTED : 0) |
                       (item.IsGrayed() ? ODS_GRAYED | ODS_DISABLED : 0) |
                       (item.state & MFS_CHECKED ? ODS_CHECKED : 0) |
                       (item.state & MFS_DEFAULT ? ODS_DEFAULT : 0);
    DRAWITEMSTRUCT draw{
        ODT_MENU, 0,          item.id,  ODA_DRAWENTIRE, state, reinterpret_cast<HWND>(menu.handle),
        dc,       item.place, item.data};
    SendMessage(owner, WM_DRAWITEM, 0, reinterpret_cast<LPARAM>(&draw));
}

void DrawPicture(HDC dc, HBITMAP bitmap, int x, int y) {
    const SIZE size = SizeOf(bitmap);
    const HDC memory = CreateCompatibleDC(dc);
    const HGDIOBJ before = SelectObject(memory, bitmap);
    BitBlt(dc, x, y, size.cx, size.cy, memory, 0, 0, SRCCOPY);
    SelectObject(memory, before);
    DeleteDC(memory);
}

// A row of a popup: mark, text, shortcut or the arrow of a submenu.
void DrawRow(HDC dc, const MenuItem& item) {
    const RECT& row = item.place;
    const bool isSelected = item.state & MFS_HILITE;
    const COLORREF face = isSelected ? look::kPointed : GetSysColor(COLOR_MENU);
    const look::State state = item.IsGrayed() ? look::kDisabled : 0;
    look::Fill(dc, row, GetSysColor(COLOR_MENU));
    if (isSelected)
        look::Fill(dc, {row.left + 2, row.top, row.right - 2, row.bottom}, face);

    const RECT mark{row.left + 2, row.top, row.left + kTextLeft - 4, row.bottom};
    const bool isChecked = item.state & MFS_CHECKED;
    if (const HBITMAP own = isChecked ? item.checkedMark : item.uncheckedMark) {
        const SIZE size = SizeOf(own);
        DrawPicture(dc, own, (mark.left + mark.right - size.cx) / 2,
                    (mark.top + mark.bottom - size.cy) / 2);
    } else if (isChecked) {
        look::DrawMark(dc, mark, item.type & MFT_RADIOCHECK ? look::Mark::Dot : look::Mark::Check,
                       state ? GetSysColor(COLOR_GRAYTEXT) : look::kAccent, face);
    }

    RECT text = row;
    text.left += kTextLeft - 1;
    text.right -= kTextRight;
    if (item.type & MFT_BITMAP) {
        DrawPicture(dc, item.bitmap, text.left, row.top + 2);
    } else {
        const auto [label, shortcut] = SplitText(item.text);
        if (item.state & MFS_DEFAULT)
            SelectObject(dc, look::GetBoldFont());
        SetTextColor(dc, GetSysColor(COLOR_MENUTEXT));
        look::DrawLabel(dc, label.c_str(), text, DT_SINGLELINE | DT_VCENTER, state);
        SelectObject(dc, look::GetFont());
        SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
        look::DrawLabel(dc, shortcut.c_str(), text,
                        DT_SINGLELINE | DT_VCENTER | DT_RIGHT | DT_NOPREFIX, state);
    }
    if (item.submenu)
        look::DrawMark(dc, {row.right - kSubmenuMark, row.top, row.right, row.bottom},
                       look::Mark::Right,
                       state ? GetSysColor(COLOR_GRAYTEXT) : look::kSecondaryText, face);
}

// Where the entries of a bar go, in as many rows as they need.
std::vector<RECT> PlaceEntries(HWND window, const Menu& menu, RECT area) {
    LeaveRoomForDocument(window, area);
    const Ruler ruler;
    constexpr int kIndent = 4;
    LONG x = area.left + kIndent, y = area.top;
    std::vector<RECT> places;
    for (const MenuItem& item : menu.items) {
        const SIZE size = item.type & MFT_OWNERDRAW ? AskOwner(window, item)
                          : item.type & MFT_BITMAP  ? SizeOf(item.bitmap)
                                                    : Measure(ruler, SplitText(item.text).first);
        const LONG width = size.cx + 2 * kBarPadding;
        const bool isBroken = item.type & (MFT_MENUBREAK | MFT_MENUBARBREAK);
        if (x > area.left + kIndent && (x + width > area.right || isBroken)) {
            x = area.left + kIndent;
            y += kBarHeight;
        }
        places.push_back({x, y, x + width, y + kBarHeight});
        x += width;
    }
    return places;
}

}  // namespace

void LayOutMenuBar(Window& window, Menu& menu, const RECT& area) {
    const std::vector<RECT> places = PlaceEntries(window.handle, menu, area);
    for (size_t i = 0; i < places.size(); i++)
        menu.items[i].place = places[i];
}

int HeightOfMenuBar(Window& window, int width) {
    Ref<Menu> menu = FindMenu(GetMenu(window.handle));
    return menu && !menu->items.empty()
               ? PlaceEntries(window.handle, *menu, {0, 0, width, 0}).back().bottom
               : 0;
}

void DrawMenuBarOf(HDC dc, Window& window, const RECT& area) {
    Ref<Menu> menu = FindMenu(GetMenu(window.handle));
    if (!menu)
        return;
    look::Fill(dc, area, GetSysColor(COLOR_BTNFACE));
    look::Fill(dc, {area.left, area.bottom - 1, area.right, area.bottom}, look::kSeparator);
    LayOutMenuBar(window, *menu, area);
    const HGDIOBJ font = SelectObject(dc, look::GetFont());
    for (const MenuItem& item : menu->items) {
        RECT place = item.place;
        if (item.type & MFT_OWNERDRAW) {
            LetOwnerDraw(dc, window.handle, *menu, item);
            continue;
        }
        place.bottom -= 1;
        if (item.state & MFS_HILITE)
            look::Fill(dc, place, look::kPointed);
        if (item.type & MFT_BITMAP) {
            DrawPicture(dc, item.bitmap, place.left + kBarPadding, place.top);
            continue;
        }
        SetTextColor(dc, GetSysColor(COLOR_MENUTEXT));
        look::DrawLabel(dc, SplitText(item.text).first.c_str(), place,
                        DT_SINGLELINE | DT_VCENTER | DT_CENTER,
                        item.IsGrayed() ? look::kDisabled : 0);
    }
    SelectObject(dc, font);
}

SIZE LayOutPopup(HWND owner, Menu& menu) {
    const Ruler ruler;
    LONG x = 1, y = kMargin, width = 0, height = 0;
    size_t first = 0;  // of the column
    auto endColumn = [&](size_t end) {
        for (; first < end; first++)
            menu.items[first].place.right = x + width;
        x += width;
        height = std::max(height, y);
    };
    LONG widest = 0, widestShortcut = 0;
    const LONG most = GetSystemMetrics(SM_CYSCREEN) - kMargin;
    for (size_t i = 0; i < menu.items.size(); i++) {
        MenuItem& item = menu.items[i];
        SIZE size{0, item.IsSeparator() ? kSeparator : kRow};
        LONG shortcutWidth = 0;
        if (item.type & MFT_OWNERDRAW) {
            size = AskOwner(owner, item);
        } else if (item.type & MFT_BITMAP) {
            size = SizeOf(item.bitmap);
            size.cy += 4;
        } else if (!item.IsSeparator()) {
            const auto [label, shortcut] = SplitText(item.text);
            size.cx = Measure(ruler, label).cx;
            if (!shortcut.empty())
                shortcutWidth = Measure(ruler, shortcut).cx + kShortcutGap;
            if (item.submenu)
                shortcutWidth = std::max<LONG>(shortcutWidth, kSubmenuMark);
        }
        // Long menus go on beside themselves.
        const bool isBroken = item.type & (MFT_MENUBREAK | MFT_MENUBARBREAK);
        if (i > first && (isBroken || y + size.cy > most)) {
            endColumn(i);
            y = kMargin;
            widest = widestShortcut = 0;
        }
        widest = std::max(widest, size.cx);
        widestShortcut = std::max(widestShortcut, shortcutWidth);
        item.place = {x, y, x, y + size.cy};
        y += size.cy;
        width = kTextLeft + widest + widestShortcut + kTextRight;
    }
    endColumn(menu.items.size());
    return {x + 1, height + kMargin};
}

void DrawPopup(HDC dc, HWND owner, const Menu& menu) {
    const HGDIOBJ font = SelectObject(dc, look::GetFont());
    for (const MenuItem& item : menu.items) {
        if (item.type & MFT_OWNERDRAW) {
            LetOwnerDraw(dc, owner, menu, item);
        } else if (item.IsSeparator()) {
            const LONG y = (item.place.top + item.place.bottom) / 2;
            look::Fill(dc, {item.place.left + kTextLeft - 1, y, item.place.right - 7, y + 1},
                       look::kSeparator);
        } else {
            DrawRow(dc, item);
        }
    }
    SelectObject(dc, font);
}

}  // namespace platform
