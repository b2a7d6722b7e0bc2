// Small texts that show where the pointer rests. The windows that have the tools relay their mouse
// messages, and nothing else tells a tool tip of the pointer: while it waits or shows, it looks
// itself whether the pointer is still there.
#include <algorithm>

#include "commctrl.h"
#include "controls/control.h"
#include "user/desktop/monitors.h"

namespace platform {
namespace {

// Shows the text of a tool once the pointer has rested on it. Hear takes the relayed mouse
// messages, finds the tool below the pointer and starts a timer, directly or through PointAt. The
// one timer serves two phases: while the text is hidden, its tick makes Look show it, and
// afterwards Look checks at short intervals whether the pointer has left or the time is up. The
// current tool is kept as fOwner and fId and looked up when needed, since handlers of the
// notifications may change fTools and so invalidate pointers into it.
constexpr UINT_PTR kTimer = 1;
constexpr int kWidest = 400;            // longer texts have several lines
constexpr SIZE kMargin{6, 4};           // from the border to the text
constexpr int kBelow = 20, kAbove = 6;  // the pointer's arrow

struct Tool {
    HWND owner;
    UINT_PTR id;  // or its window
    UINT flags;
    RECT place;
    std::string text;
    bool isOnDemand;

    bool IsAt(HWND window, POINT point) const {
        // A tool that is a whole window ignores its rectangle. For the others, the point must be
        // in client coordinates of the given window.
        return flags & TTF_IDISHWND ? window == reinterpret_cast<HWND>(id)
                                    : window == owner && PtInRect(&place, point);
    }
};

// As in menus: letters to press are marked, and shortcuts stand behind a tab.
std::string WithoutMarks(const std::string& text) {
    std::string result;
    for (size_t i = 0; i < text.size() && text[i] != '\t'; i++) {
        // The character behind the mark is taken as it is, so "&&" gives one "&", and "Save &As"
        // with a tab and a shortcut gives "Save As".
        if (text[i] == '&')
            i++;
        result += text[i];
    }
    // A mark at the very end makes the loop append the terminating null. Going through c_str()
    // cuts it off again.
    return result.c_str();
}

class ToolTip : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    // A tool tip has colours of its own.
    HWND GetListener() const override { return nullptr; }

    // --- Tools ---
    Tool* Find(HWND owner, UINT_PTR id);
    Tool* FindPointed() { return Find(fOwner, fId); }
    Tool* FindAt(HWND window, POINT point);
    bool Add(const TOOLINFO& info);
    void Change(const TOOLINFO& info);
    void Remove(const TOOLINFO& info);
    void SetDelay(WPARAM kind, int time);

    // --- The pointer ---
    void Hear(const MSG& message);
    void PointAt(const Tool* tool);
    bool IsPointedAt();
    void Look();

    // --- The text ---
    void Tell(UINT code, NMHDR& header) const;
    std::string AskForText();
    void Show();
    void Hide();
    void SetSize() const;
    bool IsShown() const { return IsWindowVisible(window); }

    std::vector<Tool> fTools;
    bool fIsActive = true;
    int fInitial = 0, fReshow = 0, fAutoPop = 0;  // milliseconds

    HWND fOwner = nullptr;  // of the tool under the pointer,
    UINT_PTR fId = 0;       // and that tool
    // May differ from fOwner: a tool with TTF_IDISHWND is a window of its own, while its owner
    // gets the notifications.
    HWND fOver = nullptr;   // the window under the pointer
    POINT fPlace{-1, -1};   // of the pointer
    DWORD fLastMove = 0, fShownAt = 0, fHiddenAt = 0;
    bool fIsDone = false;  // it has been shown or pressed, and waits for the pointer to come again
};

// --- Tools ---

Tool* ToolTip::Find(HWND owner, UINT_PTR id) {
    // Owner and id together are the key. The pointer returned holds until a tool is added or
    // removed.
    auto found = std::ranges::find_if(
        fTools, [&](const Tool& tool) { return tool.owner == owner && tool.id == id; });
    return found == fTools.end() ? nullptr : &*found;
}

Tool* ToolTip::FindAt(HWND over, POINT point) {
    auto found =
        std::ranges::find_if(fTools, [&](const Tool& tool) { return tool.IsAt(over, point); });
    return found == fTools.end() ? nullptr : &*found;
}

bool ToolTip::Add(const TOOLINFO& info) {
    // A second tool with the same key is refused, which keeps Find unambiguous.
    if (Find(info.hwnd, info.uId))
        return false;
    fTools.push_back({info.hwnd, info.uId, 0, {}, {}, false});
    Change(info);
    return true;
}

static void SetText(Tool& tool, const char* text) {
    // LPSTR_TEXTCALLBACK is a special pointer value and must not be read as a string. A null text
    // becomes an empty one, which Show does not display.
    tool.isOnDemand = text == LPSTR_TEXTCALLBACK;
    tool.text = text && !tool.isOnDemand ? text : "";
}

void ToolTip::Change(const TOOLINFO& info) {
    Tool* tool = Find(info.hwnd, info.uId);
    if (!tool)
        return;
    tool->flags = info.uFlags;
    tool->place = info.rect;
    SetText(*tool, info.lpszText);
}

void ToolTip::Remove(const TOOLINFO& info) {
    // Hide needs just fOwner and fId for its notification, so it works after the tool is gone.
    // Both stay set: if a tool with the same key is added again, it counts as the one under the
    // pointer.
    const bool isPointedAt = info.hwnd == fOwner && info.uId == fId;
    std::erase_if(fTools,
                  [&](const Tool& tool) { return tool.owner == info.hwnd && tool.id == info.uId; });
    if (isPointedAt)
        Hide();
}

void ToolTip::SetDelay(WPARAM kind, int time) {
    constexpr int kReshows = 5, kAutoPops = 10;
    switch (kind) {
    case TTDT_AUTOMATIC:
        // A negative time stands for the system's double click time. With 500 ms, the first text
        // waits 500, the following ones 100, and a text stays for 5000.
        fInitial = time < 0 ? static_cast<int>(GetDoubleClickTime()) : time;
        fReshow = fInitial / kReshows;
        fAutoPop = fInitial * kAutoPops;
        return;
    case TTDT_RESHOW: fReshow = time; return;
    case TTDT_AUTOPOP: fAutoPop = time; return;
    case TTDT_INITIAL: fInitial = time; return;
    default: return;
    }
}

// --- The pointer ---

void ToolTip::Hear(const MSG& message) {
    constexpr WPARAM kButtons = MK_LBUTTON | MK_MBUTTON | MK_RBUTTON;
    if (!fIsActive)
        return;
    const DWORD now = GetTickCount();
    // Unsigned subtraction gives the right distance even when the tick count has wrapped around.
    const bool hasRested = now - std::exchange(fLastMove, now) > static_cast<DWORD>(fInitial);
    if (message.message != WM_MOUSEMOVE || message.wParam & kButtons) {
        fIsDone = true;
        return Hide();
    }
    // The message's own place: the pointer may be elsewhere by now, of which the next one tells.
    POINT place = PlaceFrom(message.lParam);
    ClientToScreen(message.hwnd, &place);
    const POINT before = std::exchange(fPlace, place);
    // Windows also sends WM_MOUSEMOVE when nothing has moved, for example after a window was shown
    // or hidden. Such messages must not start the wait again.
    if (before.x == place.x && before.y == place.y)
        return;
    fOver = message.hwnd;
    const Tool* tool = FindAt(fOver, PlaceFrom(message.lParam));
    if (tool != FindPointed() || !tool)
        return PointAt(tool);
    // After a rest, the tool's text may be wanted once more.
    fIsDone &= !hasRested;
    // Setting a timer with the same number replaces the running one. Moves within the tool thus
    // keep putting the text off until the pointer rests.
    if (!IsShown() && !fIsDone)
        SetTimer(window, kTimer, fInitial, nullptr);
}

void ToolTip::PointAt(const Tool* tool) {
    // While texts are read one after the other, the next one comes without the wait.
    const bool isReading =
        IsShown() || (fShownAt && GetTickCount() - fHiddenAt <= static_cast<DWORD>(fInitial));
    // Hide sends a notification whose handlers may change fTools, so the key is copied out of the
    // tool before. Hide also has to run while fOwner and fId still name the old tool, because it
    // tells that one's owner. Whether texts are being read is likewise settled above, before Hide
    // changes what that depends on.
    const HWND owner = tool ? tool->owner : nullptr;
    const UINT_PTR id = tool ? tool->id : 0;
    Hide();
    fOwner = owner;
    fId = id;
    fIsDone = false;
    if (owner || id)
        SetTimer(window, kTimer, isReading ? fReshow : fInitial, nullptr);
}

// Forms take no input while a dialog is open.
static bool IsFormEnabled(HWND window) {
    while (GetWindowLong(window, GWL_STYLE) & WS_CHILD)
        window = GetParent(window);
    return IsWindowEnabled(window);
}

bool ToolTip::IsPointedAt() {
    POINT place;
    GetCursorPos(&place);
    if (WindowFromPoint(place) != fOver || !IsFormEnabled(fOver))
        return false;
    const HWND active = GetActiveWindow();
    // Without TTS_ALWAYSTIP, texts appear just in the active window and its children.
    if (!(GetStyle() & TTS_ALWAYSTIP) && active != fOver && !IsChild(active, fOver))
        return false;
    ScreenToClient(fOver, &place);
    const Tool* tool = FindAt(fOver, place);
    return tool && tool == FindPointed();
}

void ToolTip::Look() {
    if (!IsPointedAt()) {
        // No real place, so that the next move counts even if the pointer comes back to exactly
        // where it was.
        fPlace = {-1, -1};
        return PointAt(nullptr);
    }
    if (!IsShown())
        return Show();
    if (GetTickCount() - fShownAt < static_cast<DWORD>(fAutoPop))
        return;
    // Keeps small moves within the tool from bringing the text straight back. Hear clears it after
    // a rest, and PointAt when the tool changes.
    fIsDone = true;
    Hide();
}

// --- The text ---

void ToolTip::Tell(UINT code, NMHDR& header) const {
    // The header is the first member of larger structures such as NMTTDISPINFO, so its address is
    // theirs as well, and the owner can write its answer behind it.
    header = {window, fId, code};
    SendMessage(fOwner, WM_NOTIFY, fId, reinterpret_cast<LPARAM>(&header));
}

std::string ToolTip::AskForText() {
    const Tool* tool = FindPointed();
    if (!tool)
        return {};
    if (!tool->isOnDemand)
        return tool->text;
    NMTTDISPINFO info{};
    // The owner may fill the buffer in place or point lpszText at a string of its own. Either way
    // the text is copied on return.
    info.lpszText = info.szText;
    info.uFlags = tool->flags;
    Tell(TTN_NEEDTEXT, info.hdr);
    return info.lpszText && info.lpszText != LPSTR_TEXTCALLBACK ? info.lpszText : "";
}

// The window's own text tells others what is shown.
void ToolTip::SetSize() const {
    const HDC dc = GetDC(window);
    const HGDIOBJ before = SelectObject(dc, font ? font : look::GetFont());
    const std::string text = GetText();
    RECT area{};
    DrawText(dc, text.c_str(), -1, &area, DT_NOPREFIX | DT_CALCRECT);
    if (area.right > kWidest) {
        // The width is fixed first, and the second measurement then finds the height that the
        // wrapped lines need.
        area.right = kWidest;
        DrawText(dc, text.c_str(), -1, &area, DT_NOPREFIX | DT_WORDBREAK | DT_CALCRECT);
    }
    SelectObject(dc, before);
    ReleaseDC(window, dc);

    const int width = area.right + 2 * kMargin.cx, height = area.bottom + 2 * kMargin.cy;
    const RECT screen = GetWorkAreaAt({fPlace.x, fPlace.y, fPlace.x + 1, fPlace.y + 1});
    // Shifted left where the text would cross the right edge: at 1900, with a width of 120 and an
    // edge at 1920, it starts at 1800. The left edge wins if the text is wider than the screen.
    const int x = std::max<int>(std::min<int>(fPlace.x, screen.right - width), screen.left);
    // At a height of 30 and a lower edge of 1040, a pointer at 1000 would need 1050, so the text
    // goes above it and starts at 964.
    const bool isAbove = fPlace.y + kBelow + height > screen.bottom;
    const int y = isAbove ? fPlace.y - kAbove - height : fPlace.y + kBelow;
    SetWindowPos(window, HWND_TOPMOST, x, y, width, height, SWP_NOACTIVATE);
    Redraw();
}

void ToolTip::Show() {
    // Stopped before the owner is asked. If there is no text, no further tick follows until the
    // pointer moves.
    KillTimer(window, kTimer);
    const std::string text = AskForText();
    if (text.empty())
        return;
    SetWindowText(window, GetStyle() & TTS_NOPREFIX ? text.c_str() : WithoutMarks(text).c_str());
    SetSize();
    NMHDR header;
    Tell(TTN_SHOW, header);
    // Handlers may have taken the tool away.
    if (!FindPointed())
        return;
    fShownAt = GetTickCount();
    // Place and size are left alone, so a handler of TTN_SHOW can have moved the window.
    SetWindowPos(window, HWND_TOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    constexpr int kWatch = 100;
    SetTimer(window, kTimer, kWatch, nullptr);
}

void ToolTip::Hide() {
    KillTimer(window, kTimer);
    // TTN_POP goes out just for a text that was visible, so callers may hide without checking
    // first.
    if (!IsShown())
        return;
    fHiddenAt = GetTickCount();
    // As when it is shown, only the tool's owner hears of it.
    SetWindowPos(window, nullptr, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_HIDEWINDOW);
    NMHDR header;
    Tell(TTN_POP, header);
}

void ToolTip::Draw(HDC dc, const RECT& area) {
    look::Fill(dc, area, GetSysColor(COLOR_INFOBK));
    look::Frame(dc, area, GetSysColor(COLOR_WINDOWFRAME));
    SetTextColor(dc, GetSysColor(COLOR_INFOTEXT));
    RECT text = area;
    InflateRect(&text, -kMargin.cx, -kMargin.cy);
    // Margins and flags match those of SetSize, or lines would break elsewhere than measured.
    DrawText(dc, GetText().c_str(), -1, &text, DT_NOPREFIX | DT_WORDBREAK);
}

// --- Messages ---

static void Describe(const Tool& tool, TOOLINFO& info) {
    info.uFlags = tool.flags;
    info.hwnd = tool.owner;
    info.uId = tool.id;
    info.rect = tool.place;
    // Points into the tool's own string, so it holds just until that tool changes or goes.
    info.lpszText = tool.isOnDemand ? LPSTR_TEXTCALLBACK : const_cast<char*>(tool.text.c_str());
}

LRESULT ToolTip::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    auto* info = reinterpret_cast<TOOLINFO*>(lParam);
    switch (message) {
    // Whatever it was created as.
    case WM_NCCREATE:
        // The lower 16 bits hold the styles that belong to tool tips, such as TTS_ALWAYSTIP, and
        // are kept.
        SetWindowLong(window, GWL_STYLE, (GetStyle() & 0xFFFF) | WS_POPUP | WS_CLIPSIBLINGS);
        SetWindowLong(window, GWL_EXSTYLE, WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_TRANSPARENT);
        SetDelay(TTDT_AUTOMATIC, -1);
        break;
    case WM_TIMER: return Look(), 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        if (IsShown())
            SetSize();
        return 0;
    case TTM_ACTIVATE:
        fIsActive = wParam;
        Hide();
        return 0;
    case TTM_SETDELAYTIME: return SetDelay(wParam, static_cast<int>(lParam)), 0;
    case TTM_ADDTOOL: return Add(*info);
    case TTM_DELTOOL: return Remove(*info), 0;
    case TTM_NEWTOOLRECT:
        if (Tool* tool = Find(info->hwnd, info->uId))
            tool->place = info->rect;
        return 0;
    case TTM_SETTOOLINFO: return Change(*info), 0;
    case TTM_UPDATETIPTEXT:
        if (Tool* tool = Find(info->hwnd, info->uId))
            SetText(*tool, info->lpszText);
        // A text on display is replaced at once. For other tools, the new one is used when they
        // are next shown.
        if (IsShown() && info->hwnd == fOwner && info->uId == fId)
            Show();
        return 0;
    case TTM_GETTOOLCOUNT: return static_cast<LRESULT>(fTools.size());
    case TTM_ENUMTOOLS:
        if (wParam >= fTools.size())
            return FALSE;
        Describe(fTools[wParam], *info);
        return TRUE;
    case TTM_HITTEST: {
        auto& test = *reinterpret_cast<TTHITTESTINFO*>(lParam);
        const Tool* tool = FindAt(test.hwnd, test.pt);
        if (tool)
            Describe(*tool, test.ti);
        return tool != nullptr;
    }
    case TTM_RELAYEVENT: return Hear(*reinterpret_cast<const MSG*>(lParam)), 0;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterToolTip() {
    RegisterControl("tooltips_class32", HandleControl<ToolTip>);
}

}  // namespace platform
