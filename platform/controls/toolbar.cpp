#include "controls/toolbar.h"

#include <algorithm>
#include <utility>

namespace platform {

Toolbar::~Toolbar() {
    ImageList_Destroy(fImages);
    ImageList_Destroy(fDragImage);
}

int Toolbar::Find(int command) const {
    const auto found = std::ranges::find(
        fButtons, command, [](const Button& button) { return button.data.idCommand; });
    return found == fButtons.end() ? kNone : static_cast<int>(found - fButtons.begin());
}

bool Toolbar::Insert(int index, const TBBUTTON& button) {
    GiveUp();
    const auto place = Has(index) ? fButtons.begin() + index : fButtons.end();
    fButtons.insert(place, {button, static_cast<bool>(button.fsState & TBSTATE_WRAP)});
    Change();
    return true;
}

bool Toolbar::Delete(int index) {
    GiveUp();
    if (!Has(index))
        return false;
    fButtons.erase(fButtons.begin() + index);
    Change();
    return true;
}

void Toolbar::Move(int from, int to) {
    const auto begin = fButtons.begin();
    if (from < to)
        std::rotate(begin + from, begin + from + 1, begin + to + 1);
    else
        std::rotate(begin + to, begin + from, begin + from + 1);
    Change();
}

LRESULT Toolbar::Tell(UINT code, int index, NMTOOLBAR& record) {
    record.iItem = index;
    if (Has(index))
        record.tbButton = Get(index);
    return Report(code, record.hdr);
}

LRESULT Toolbar::Tell(UINT code, int index) {
    NMTOOLBAR record{};
    return Tell(code, index, record);
}

// --- Their states ---

bool Toolbar::SetState(int index, BYTE state) {
    if (!Has(index))
        return false;
    fButtons[index].data.fsState = state;
    fButtons[index].endsRow = state & TBSTATE_WRAP;
    Change();
    return true;
}

bool Toolbar::SetState(int index, BYTE bit, bool on) {
    if (!Has(index))
        return false;
    BYTE& state = fButtons[index].data.fsState;
    const BYTE before = std::exchange(state, on ? state | bit : state & ~bit);
    if (state == before)
        return true;
    if (bit == TBSTATE_HIDDEN)
        Change();
    Redraw();
    return true;
}

// Of the buttons that stand together in a group, only one is checked.
bool Toolbar::Check(int index, bool on) {
    auto isInGroup = [&](int which) { return Has(which) && Get(which).fsStyle & TBSTYLE_GROUP; };
    if (on && isInGroup(index))
        for (int step : {-1, 1})
            for (int other = index + step; isInGroup(other); other += step)
                SetState(other, TBSTATE_CHECKED, false);
    return SetState(index, TBSTATE_CHECKED, on);
}

// --- What they show ---

// One text after the other, up to an empty one.
int Toolbar::AddTexts(const char* texts) {
    const auto first = static_cast<int>(fTexts.size());
    for (; texts && *texts; texts += fTexts.back().size() + 1)
        fTexts.emplace_back(texts);
    if (first == static_cast<int>(fTexts.size()))
        return kNone;
    Change();
    return first;
}

// Those that the system has. The first ones of a toolbar decide on the size of all.
int Toolbar::AddStrip(UINT_PTR id) {
    static constexpr struct {
        UINT_PTR id;
        const char* name;
        int count;
        SIZE size;
    } kStrips[] = {{IDB_STD_SMALL_COLOR, "StandardTools", 15, {16, 15}},
                   {IDB_STD_LARGE_COLOR, "StandardToolsLarge", 15, {24, 24}},
                   {IDB_VIEW_SMALL_COLOR, "ViewTools", 12, {16, 15}},
                   {IDB_VIEW_LARGE_COLOR, "ViewToolsLarge", 12, {24, 24}}};
    for (const auto& strip : kStrips) {
        if (strip.id != id)
            continue;
        if (!fImages)
            fImageSize = strip.size;
        const HANDLE bitmap = LoadImage(nullptr, strip.name, IMAGE_BITMAP,
                                        strip.count * fImageSize.cx, fImageSize.cy, 0);
        const int first = AddPictures(static_cast<HBITMAP>(bitmap), strip.count);
        DeleteObject(bitmap);
        return first;
    }
    return kNone;
}

int Toolbar::AddPictures(const TBADDBITMAP& source, int count) {
    if (source.hInst == HINST_COMMCTRL)
        return AddStrip(source.nID);
    if (!source.hInst)
        return AddPictures(reinterpret_cast<HBITMAP>(source.nID), count);
    const HANDLE bitmap =
        LoadImage(source.hInst, reinterpret_cast<const char*>(source.nID), IMAGE_BITMAP, 0, 0, 0);
    const int first = AddPictures(static_cast<HBITMAP>(bitmap), count);
    DeleteObject(bitmap);
    return first;
}

// As many as are asked for, whatever size the bitmap has. They are transparent where they have the
// gray that faces have in bitmaps, or the colour that faces have now.
int Toolbar::AddPictures(HBITMAP bitmap, int count) {
    constexpr COLORREF kGray = RGB(0xC0, 0xC0, 0xC0);
    constexpr int kMost = 1000;
    BITMAP info;
    if (count < 1 || count > kMost || !GetObject(bitmap, sizeof info, &info))
        return kNone;
    const HDC own = GetDC(window), from = CreateCompatibleDC(own), to = CreateCompatibleDC(own);
    const HBITMAP strip = CreateCompatibleBitmap(own, count * fImageSize.cx, fImageSize.cy);
    ReleaseDC(window, own);
    const HGDIOBJ oldFrom = SelectObject(from, bitmap), oldTo = SelectObject(to, strip);
    const COLORREF face = GetSysColor(COLOR_BTNFACE);
    const COLORREF transparent = GetPixel(from, 0, 0) == face ? face : kGray;
    look::Fill(to, {0, 0, count * fImageSize.cx, fImageSize.cy}, transparent);
    BitBlt(to, 0, 0, info.bmWidth, info.bmHeight, from, 0, 0, SRCCOPY);
    SelectObject(from, oldFrom);
    SelectObject(to, oldTo);
    DeleteDC(from);
    DeleteDC(to);
    if (!fImages)
        fImages = ImageList_Create(fImageSize.cx, fImageSize.cy, ILC_COLOR32 | ILC_MASK, count, 1);
    const int first = ImageList_AddMasked(fImages, strip, transparent);
    DeleteObject(strip);
    Change();
    return first;
}

// --- Messages ---

// These are about a button with a command.
std::optional<LRESULT> Toolbar::HandleState(UINT message, int command, LPARAM lParam) {
    const int index = Find(command);
    auto set = [&](BYTE bit) { return SetState(index, bit, LOWORD(lParam)); };
    auto is = [&](BYTE bit) { return Has(index) && Get(index).fsState & bit; };
    switch (message) {
    case TB_ENABLEBUTTON: return set(TBSTATE_ENABLED);
    case TB_CHECKBUTTON: return Check(index, LOWORD(lParam));
    case TB_PRESSBUTTON: return set(TBSTATE_PRESSED);
    case TB_HIDEBUTTON: return set(TBSTATE_HIDDEN);
    case TB_INDETERMINATE: return set(TBSTATE_INDETERMINATE);
    case TB_ISBUTTONENABLED: return is(TBSTATE_ENABLED);
    case TB_ISBUTTONCHECKED: return is(TBSTATE_CHECKED);
    case TB_ISBUTTONPRESSED: return is(TBSTATE_PRESSED);
    case TB_ISBUTTONHIDDEN: return is(TBSTATE_HIDDEN);
    case TB_ISBUTTONINDETERMINATE: return is(TBSTATE_INDETERMINATE);
    case TB_SETSTATE: return SetState(index, LOBYTE(lParam));
    case TB_GETSTATE: return Has(index) ? Get(index).fsState : kNone;
    case TB_COMMANDTOINDEX: return index;
    case TB_CHANGEBITMAP:
        if (!Has(index))
            return FALSE;
        fButtons[index].data.iBitmap = LOWORD(lParam);
        Redraw();
        return TRUE;
    default: return {};
    }
}

LRESULT Toolbar::HandleButtons(UINT message, WPARAM wParam, LPARAM lParam) {
    const int number = static_cast<int>(wParam);
    // Whoever asks for a state or a place wants that of the present width.
    if (message == TB_GETSTATE || message == TB_GETBUTTON || message == TB_GETITEMRECT)
        LayOut();
    if (const auto result = HandleState(message, number, lParam))
        return *result;
    switch (message) {
    case TB_ADDBUTTONS:
        for (int i = 0; i < number; i++)
            Insert(GetCount(), reinterpret_cast<const TBBUTTON*>(lParam)[i]);
        return TRUE;
    case TB_INSERTBUTTON: return Insert(number, *reinterpret_cast<const TBBUTTON*>(lParam));
    case TB_DELETEBUTTON: return Delete(number);
    case TB_GETBUTTON:
        if (!Has(number))
            return FALSE;
        *reinterpret_cast<TBBUTTON*>(lParam) = Get(number);
        return TRUE;
    case TB_BUTTONCOUNT: return GetCount();
    case TB_GETITEMRECT:
        if (!Has(number) || !IsShown(fButtons[number]))
            return FALSE;
        *reinterpret_cast<RECT*>(lParam) = fButtons[number].place;
        return TRUE;
    case TB_ADDSTRING: return AddTexts(reinterpret_cast<const char*>(lParam));
    case TB_ADDBITMAP: return AddPictures(*reinterpret_cast<const TBADDBITMAP*>(lParam), number);
    case TB_SETBITMAPSIZE: {
        const SIZE size{LOWORD(lParam), HIWORD(lParam)};
        // Pictures that are there already can't change.
        if (size.cx < 1 || size.cy < 1 || fImages)
            return size.cx == fImageSize.cx && size.cy == fImageSize.cy;
        fImageSize = size;
        Change();
        return TRUE;
    }
    case TB_SETBUTTONSIZE:
        fButtonSize = {LOWORD(lParam), HIWORD(lParam)};
        Change();
        return TRUE;
    case TB_BUTTONSTRUCTSIZE: return 0;  // there is only one
    case TB_AUTOSIZE: return FitParent(), 0;
    case TB_CUSTOMIZE: return CustomizeToolbar(*this), 0;
    case TB_GETTOOLTIPS: return reinterpret_cast<LRESULT>(fTips);
    case TB_SETTOOLTIPS:
        fTips = reinterpret_cast<HWND>(wParam);
        UpdateTips();
        return 0;
    case TB_SETPARENT: {
        const HWND before = GetListener();
        fListener = reinterpret_cast<HWND>(wParam);
        return reinterpret_cast<LRESULT>(before);
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT Toolbar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message >= WM_MOUSEFIRST && message <= WM_MOUSELAST) {
        Relay(fTips, message, wParam, lParam);
        return HandlePointer(message, wParam, lParam);
    }
    switch (message) {
    case WM_CREATE:
        if (GetStyle() & TBSTYLE_TOOLTIPS)
            fTips = CreateWindowEx(0, "tooltips_class32", nullptr, TTS_ALWAYSTIP, 0, 0, 0, 0,
                                   window, nullptr, nullptr, nullptr);
        return 0;
    case WM_SIZE:
    case WM_STYLECHANGED: Change(); return 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        Change();
        return 0;
    case WM_CAPTURECHANGED: GiveUp(); return 0;
    case WM_DESTROY: EndDialog(dialog, 0); return 0;
    case WM_MOUSELEAVE: PointAt(kNone); return 0;
    case WM_NOTIFY:  // the tool tip wants a text
        return SendMessage(GetListener(), message, wParam, lParam);
    default: return HandleButtons(message, wParam, lParam);
    }
}

void RegisterToolbar() {
    RegisterControl("ToolbarWindow32", HandleControl<Toolbar>);
}

}  // namespace platform
