#include "mdi.h"

#include <algorithm>
#include <cmath>

#include "frame.h"
#include "geometry.h"
#include "user/messages/sending.h"

namespace platform {
namespace {

constexpr const char* kClass = "MDICLIENT";

LRESULT HandleClient(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    if (message == WM_NCCREATE) {
        auto* record = reinterpret_cast<const CREATESTRUCT*>(lParam);
        window->control = std::make_unique<DocumentClient>(
            handle, static_cast<const CLIENTCREATESTRUCT*>(record->lpCreateParams));
    }
    auto* client = static_cast<DocumentClient*>(window->control.get());
    return client ? client->Handle(message, wParam, lParam)
                  : DefWindowProc(handle, message, wParam, lParam);
}

SIZE SizeOf(HWND window) {
    RECT area{};
    GetClientRect(window, &area);
    return {area.right, area.bottom};
}

// Where a window lies in the client.
RECT PlaceOf(HWND client, HWND window) {
    RECT area{};
    GetWindowRect(window, &area);
    POINT corner{};
    ClientToScreen(client, &corner);
    OffsetRect(&area, -corner.x, -corner.y);
    return area;
}

std::string TitleOf(HWND window) {
    std::string title(GetWindowTextLength(window), '\0');
    GetWindowText(window, title.data(), static_cast<int>(title.size() + 1));
    return title;
}

// Also in a frame that isn't shown yet.
bool IsShown(HWND document) {
    return GetWindowLong(document, GWL_STYLE) & WS_VISIBLE;
}

bool CanBeChosen(HWND document) {
    return IsShown(document) && IsWindowEnabled(document);
}

bool IsActiveFrame(HWND frame) {
    const Ref<Window> window = FindWindowOf(frame);
    const Ref<Window> root = window ? GetRoot(*window) : nullptr;
    return root && root->handle == GetActiveWindow();
}

}  // namespace

void RegisterDocumentClient() {
    WNDCLASS type{};
    type.style = CS_GLOBALCLASS;
    type.lpfnWndProc = HandleClient;
    type.hCursor = LoadCursor(nullptr, IDC_ARROW);
    type.hbrBackground = reinterpret_cast<HBRUSH>(COLOR_APPWORKSPACE + 1);
    type.lpszClassName = kClass;
    RegisterClass(&type);
}

HeldClient::HeldClient(const Ref<Window>& window)
    : fWindow(window),
      fClient(window ? dynamic_cast<DocumentClient*>(window->control.get()) : nullptr) {}

HeldClient FindDocumentClient(HWND handle) {
    return HeldClient(handle ? FindWindowOf(handle) : nullptr);
}

DocumentClient::DocumentClient(HWND window, const CLIENTCREATESTRUCT* record)
    : fWindow(window), fFrame(GetParent(window)), fFirstId(record ? record->idFirstChild : 1),
      fScrolls(GetWindowLong(window, GWL_STYLE) & (WS_HSCROLL | WS_VSCROLL)),
      fList(record ? static_cast<HMENU>(record->hWindowMenu) : nullptr) {}

LRESULT DocumentClient::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND document = reinterpret_cast<HWND>(wParam);
    switch (message) {
    case WM_CREATE: ShowScrollBars(); break;
    case WM_MDICREATE: {
        const auto& wanted = *reinterpret_cast<const MDICREATESTRUCT*>(lParam);
        return reinterpret_cast<LRESULT>(CreateWindowEx(
            WS_EX_MDICHILD, wanted.szClass, wanted.szTitle, wanted.style, wanted.x, wanted.y,
            wanted.cx, wanted.cy, fWindow, nullptr, static_cast<HINSTANCE>(wanted.hOwner),
            reinterpret_cast<void*>(wanted.lParam)));
    }
    case WM_MDIDESTROY: return DestroyWindow(document), 0;
    case WM_MDIACTIVATE: return Activate(document), 0;
    case WM_MDIGETACTIVE:
        if (lParam)
            *reinterpret_cast<BOOL*>(lParam) = fActive && IsZoomed(fActive);
        return reinterpret_cast<LRESULT>(fActive);
    case WM_MDINEXT: return reinterpret_cast<LRESULT>(GoOn(document, lParam));
    case WM_MDIMAXIMIZE: return ShowWindow(document, SW_SHOWMAXIMIZED), 0;
    case WM_MDIRESTORE: return ShowWindow(document, SW_SHOWNORMAL), 0;
    case WM_MDICASCADE: return Cascade(wParam & MDITILE_SKIPDISABLED);
    case WM_MDITILE: return Tile(static_cast<UINT>(wParam));
    case WM_MDIICONARRANGE: return PlaceIcons(), 0;
    case WM_MDISETMENU:
        return SetMenus(reinterpret_cast<HMENU>(wParam), reinterpret_cast<HMENU>(lParam));
    case WM_MDIREFRESHMENU: return ShowList(), reinterpret_cast<LRESULT>(GetMenu(fFrame));
    case WM_PARENTNOTIFY:
        if (LOWORD(wParam) == WM_DESTROY)
            Remove(reinterpret_cast<HWND>(lParam));
        break;
    case WM_SETFOCUS:
        if (fActive && !IsIconic(fActive))
            SetFocus(fActive);
        return 0;
    case WM_SIZE:
        if (fActive && IsZoomed(fActive))
            MoveWindow(fActive, 0, 0, LOWORD(lParam), HIWORD(lParam), true);
        PlaceIcons();
        ShowScrollBars();
        break;
    case WM_HSCROLL:
    case WM_VSCROLL: return Scroll(message == WM_HSCROLL ? SB_HORZ : SB_VERT, wParam), 0;
    default: break;
    }
    return DefWindowProc(fWindow, message, wParam, lParam);
}

// --- Which document is active ---

void DocumentClient::Add(HWND document) {
    if (std::ranges::count(fDocuments, document))
        return;
    fDocuments.push_back(document);
    TellFrame();
}

void DocumentClient::Remove(HWND document) {
    if (!std::erase(fDocuments, document))
        return;
    if (document == fActive)
        ActivateAnother();
    TellFrame();
    ShowScrollBars();
}

// Handlers may do anything when they hear of it, so all is looked at again afterwards.
void DocumentClient::Activate(HWND document) {
    const HWND before = fActive;
    if (document == before ||
        (document && !(std::ranges::count(fDocuments, document) && IsShown(document))))
        return;
    const bool wasMaximised = before && IsZoomed(before);
    fActive = document;
    if (const Ref<Window> loser = before ? FindWindowOf(before) : nullptr) {
        Send(*loser, WM_NCACTIVATE, false);
        Send(*loser, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(before),
             reinterpret_cast<LPARAM>(document));
        if (wasMaximised && document && IsWindow(before))
            Arrange(*loser, SW_SHOWNORMAL);
    }
    const Ref<Window> winner = document ? FindWindowOf(document) : nullptr;
    if (winner && fActive == document) {
        SetWindowPos(document, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        if (wasMaximised && winner->style & WS_MAXIMIZEBOX)
            Arrange(*winner, SW_SHOWMAXIMIZED);
        Send(*winner, WM_NCACTIVATE, IsActiveFrame(fFrame));
        Send(*winner, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(before),
             reinterpret_cast<LPARAM>(document));
        if (fActive == document && IsActiveFrame(fFrame) && IsShown(document))
            SetFocus(IsIconic(document) ? fWindow : document);
        else if (const Ref<Window> root = GetRoot(*winner); root && fActive == document)
            root->wantedFocus = root->leftFocus = nullptr;  // which were in the former document
    }
    TellFrame();
}

void DocumentClient::ActivateAnother(bool keepsOnly) {
    std::vector<HWND> others = GetArranged(true);
    if (!keepsOnly)  // minimised ones are better than none
        std::ranges::copy_if(fDocuments, std::back_inserter(others), CanBeChosen);
    auto next = std::ranges::find_if(others, [&](HWND each) { return each != fActive; });
    if (next != others.end())
        Activate(*next);
    else if (!keepsOnly)
        Activate(nullptr);
}

// The next one in the order in which they lie, round and round; the same where there is no other.
HWND DocumentClient::GetNeighbour(HWND document, bool isBefore) const {
    std::vector<HWND> all;
    for (HWND each = GetWindow(fWindow, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
        if (each == document || CanBeChosen(each))
            all.push_back(each);
    auto place = std::ranges::find(all, document);
    if (place == all.end())
        return all.empty() ? nullptr : all.front();
    const size_t step = isBefore ? all.size() - 1 : 1;
    return all[(place - all.begin() + step) % all.size()];
}

// The answer is the document reached, so that callers can visit all of them.
HWND DocumentClient::GoOn(HWND document, bool isBefore) {
    if (!std::ranges::count(fDocuments, document))
        document = fActive;
    const HWND next = GetNeighbour(document, isBefore);
    if (next && next != document && !isBefore && document == fActive)
        SetWindowPos(document, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    Activate(next);
    return fActive;
}

// --- The frame ---

HWND DocumentClient::FindDocument(UINT id) const {
    return id >= fFirstId && id < GetNextId() ? fDocuments[id - fFirstId] : nullptr;
}

void DocumentClient::SetTitle(std::string title) {
    fTitle = std::move(title);
    TellFrame();
}

void DocumentClient::TellFrame() {
    const Ref<Window> frame = FindWindowOf(fFrame);
    if (!frame || frame->isDestroyed)
        return;
    ShowList();
    const bool hasMarks = fActive && IsZoomed(fActive) && IsShown(fActive);
    if (hasMarks || fHasMarks) {
        if (!fTitle)
            fTitle = TitleOf(fFrame);
        const std::string document = hasMarks ? TitleOf(fActive) : "";
        const std::string title = document.empty() ? *fTitle : *fTitle + " - [" + document + "]";
        if (title != TitleOf(fFrame))
            DefWindowProc(fFrame, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(title.c_str()));
    }
    if (std::exchange(fHasMarks, hasMarks) != hasMarks)
        SetWindowPos(fFrame, nullptr, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    if (hasMarks)
        RedrawFrame(*frame);
}

LRESULT DocumentClient::SetMenus(HMENU bar, HMENU list) {
    const HMENU before = GetMenu(fFrame);
    if (list && list != fList) {
        const std::vector<HWND> documents = std::exchange(fDocuments, {});
        ShowList();
        fDocuments = documents;
        fList = list;
    }
    if (bar)
        SetMenu(fFrame, bar);
    ShowList();
    return reinterpret_cast<LRESULT>(before);
}

// Writes the documents behind all other entries of the menu, whatever the program has changed there
// since.
void DocumentClient::ShowList() {
    constexpr UINT kMost = 0x1000;
    if (!fList)
        return;
    int first = 0;
    for (int i = GetMenuItemCount(fList) - 1; i >= 0; --i)
        if (const UINT id = GetMenuItemID(fList, i); id >= fFirstId && id < fFirstId + kMost)
            RemoveMenu(fList, first = i, MF_BYPOSITION);
    if (first && GetMenuState(fList, first - 1, MF_BYPOSITION) & MF_SEPARATOR)
        RemoveMenu(fList, first - 1, MF_BYPOSITION);
    const int count = GetMenuItemCount(fList);
    int shown = 0;
    for (size_t i = 0; i < fDocuments.size(); ++i) {
        if (!IsShown(fDocuments[i]))
            continue;
        if (++shown == 1 && count > 0)
            AppendMenu(fList, MF_SEPARATOR, 0, nullptr);
        std::string text = shown <= 9 ? "&" + std::to_string(shown) + " " : "";
        for (char c : TitleOf(fDocuments[i]))
            text.append(c == '&' ? 2 : 1, c);
        const UINT id = fFirstId + static_cast<UINT>(i);
        SetWindowLong(fDocuments[i], GWL_ID, id);
        AppendMenu(fList, fDocuments[i] == fActive ? MF_CHECKED : 0, id, text.c_str());
    }
}

// --- Places ---

// The documents that take part in an arrangement, the topmost first.
std::vector<HWND> DocumentClient::GetArranged(bool skipsDisabled) const {
    std::vector<HWND> documents;
    for (HWND each = GetWindow(fWindow, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
        if (std::ranges::count(fDocuments, each) && IsShown(each) && !IsIconic(each) &&
            !(skipsDisabled && !IsWindowEnabled(each)))
            documents.push_back(each);
    return documents;
}

// What is left above the minimised documents, without the scroll bars that aren't needed then.
static SIZE GetRoom(HWND client, const std::vector<HWND>& documents) {
    SIZE room = SizeOf(client);
    const auto style = static_cast<DWORD>(GetWindowLong(client, GWL_STYLE));
    room.cx += style & WS_VSCROLL ? GetSystemMetrics(SM_CXVSCROLL) : 0;
    room.cy += style & WS_HSCROLL ? GetSystemMetrics(SM_CYHSCROLL) : 0;
    for (HWND each : documents)
        if (IsIconic(each) && IsShown(each))
            room.cy = std::min(room.cy, PlaceOf(client, each).top);
    return room;
}

static void MoveDocument(HWND document, int x, int y, int width, int height) {
    if (const Ref<Window> window = FindWindowOf(document))
        Arrange(*window, SW_SHOWNORMAL);
    const bool isFixed = !(GetWindowLong(document, GWL_STYLE) & WS_THICKFRAME);
    SetWindowPos(document, nullptr, x, y, width, height,
                 SWP_NOZORDER | SWP_NOACTIVATE | (isFixed ? SWP_NOSIZE : 0));
}

bool DocumentClient::Cascade(bool skipsDisabled) {
    constexpr int kStep = 26, kMostSteps = 8;
    const std::vector<HWND> documents = GetArranged(skipsDisabled);
    const SIZE room = GetRoom(fWindow, fDocuments);
    int step = 0;
    for (auto document = documents.rbegin(); document != documents.rend(); ++document) {
        MoveDocument(*document, step * kStep, step * kStep, room.cx * 3 / 4, room.cy * 3 / 4);
        step = (step + 1) % kMostSteps;
    }
    TellFrame();
    return !documents.empty();
}

// In rows of equal height, or columns of equal width. The last of them may hold more.
bool DocumentClient::Tile(UINT how) {
    const std::vector<HWND> documents = GetArranged(how & MDITILE_SKIPDISABLED);
    if (documents.empty())
        return false;
    const SIZE room = GetRoom(fWindow, fDocuments);
    const int count = static_cast<int>(documents.size());
    const int across = static_cast<int>(std::sqrt(count));
    const bool isLevel = how & MDITILE_HORIZONTAL;
    int next = 0;
    for (int line = 0; line < across; ++line) {
        const int inLine = (count - next) / (across - line);
        for (int i = 0; i < inLine; ++i) {
            auto part = [](int size, int index, int parts) { return size * index / parts; };
            // Lines go down the client for wide windows, and across it for high ones.
            const int left = isLevel ? part(room.cx, line, across) : part(room.cx, i, inLine);
            const int right =
                isLevel ? part(room.cx, line + 1, across) : part(room.cx, i + 1, inLine);
            const int top = isLevel ? part(room.cy, i, inLine) : part(room.cy, line, across);
            const int bottom =
                isLevel ? part(room.cy, i + 1, inLine) : part(room.cy, line + 1, across);
            MoveDocument(documents[next++], left, top, right - left, bottom - top);
        }
    }
    TellFrame();
    return true;
}

void DocumentClient::PlaceIcons() {
    const SIZE room = SizeOf(fWindow);
    const int width = GetSystemMetrics(SM_CXMINIMIZED), height = GetSystemMetrics(SM_CYMINIMIZED);
    const int inRow = std::max<int>(room.cx / width, 1);
    int place = 0;
    for (HWND document : std::vector(fDocuments))  // handlers may change them
        if (IsIconic(document) && IsShown(document)) {
            SetWindowPos(document, nullptr, place % inRow * width,
                         room.cy - (place / inRow + 1) * height, 0, 0,
                         SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
            ++place;
        }
}

void DocumentClient::ShowScrollBars() {
    if (!fScrolls || std::exchange(fIsScrolling, true))
        return;
    RECT frame{};
    GetWindowRect(fWindow, &frame);
    const int width = frame.right - frame.left, height = frame.bottom - frame.top;
    RECT all{0, 0, width, height};
    const bool isFilled = fActive && IsZoomed(fActive);
    for (HWND document : fDocuments)
        if (!isFilled && IsShown(document) && !IsIconic(document)) {
            const RECT place = PlaceOf(fWindow, document);
            UnionRect(&all, &all, &place);
        }
    auto show = [&](int bar, int start, int end, int page) {
        const bool isNeeded = start < 0 || end > page;
        const SCROLLINFO info{sizeof info,
                              SIF_RANGE | SIF_PAGE | SIF_POS,
                              isNeeded ? start : 0,
                              isNeeded ? end - 1 : 0,
                              isNeeded ? static_cast<UINT>(page) : 0,
                              0,
                              0};
        SetScrollInfo(fWindow, bar, &info, true);
    };
    show(SB_HORZ, all.left, all.right, width);
    show(SB_VERT, all.top, all.bottom, height);
    fIsScrolling = false;
}

void DocumentClient::Scroll(int bar, WPARAM code) {
    constexpr int kLine = 20;
    SCROLLINFO info{sizeof info, SIF_ALL};
    GetScrollInfo(fWindow, bar, &info);
    const int page = static_cast<int>(info.nPage), last = info.nMax + 1 - page;
    int position = 0;
    switch (LOWORD(code)) {
    case SB_LINEUP: position = -kLine; break;
    case SB_LINEDOWN: position = kLine; break;
    case SB_PAGEUP: position = -page; break;
    case SB_PAGEDOWN: position = page; break;
    case SB_THUMBPOSITION: position = info.nTrackPos; break;
    case SB_TOP: position = info.nMin; break;
    case SB_BOTTOM: position = last; break;
    default: return;
    }
    position = std::clamp(position, info.nMin, std::max(info.nMin, last));
    ScrollWindow(fWindow, bar == SB_HORZ ? -position : 0, bar == SB_VERT ? -position : 0, nullptr,
                 nullptr);
    ShowScrollBars();
}

// --- Documents ---

static HeldClient FindClientOf(const Window& document) {
    return document.extendedStyle & WS_EX_MDICHILD ? FindDocumentClient(GetParent(document.handle))
                                                   : HeldClient();
}

Ref<Window> CreateDocument(Creation creation) {
    CREATESTRUCT& record = creation.record;
    const HWND parent = record.hwndParent;
    HeldClient client = FindDocumentClient(parent);
    if (!client)
        return Fail<Ref<Window>>(ERROR_INVALID_PARAMETER);

    constexpr DWORD kKept = WS_MINIMIZE | WS_MAXIMIZE | WS_HSCROLL | WS_VSCROLL;
    constexpr DWORD kUsual = WS_VISIBLE | WS_OVERLAPPEDWINDOW;
    const bool isFree = GetWindowLong(parent, GWL_STYLE) & MDIS_ALLCHILDSTYLES;
    auto style = static_cast<DWORD>(record.style);
    style = (isFree ? style : (style & kKept) | kUsual) & ~WS_POPUP;
    record.style = static_cast<LONG>((style & ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE)) |
                                     WS_CHILD | WS_CLIPSIBLINGS);

    constexpr int kStep = 26, kMostSteps = 8;
    const SIZE room = SizeOf(parent);
    const int offset = static_cast<int>(client->GetNextId()) % kMostSteps * kStep;
    if (record.x == CW_USEDEFAULT)
        record.x = record.y = offset;
    if (record.cx == CW_USEDEFAULT)
        record.cx = room.cx * 3 / 4, record.cy = room.cy * 3 / 4;
    if (record.cy == CW_USEDEFAULT)
        record.cy = room.cy * 3 / 4;
    record.hMenu = reinterpret_cast<HMENU>(uintptr_t{client->GetNextId()});
    const MDICREATESTRUCT wanted{
        record.lpszClass, record.lpszName, record.hInstance,
        record.x,         record.y,        record.cx,
        record.cy,        style,           reinterpret_cast<LPARAM>(record.lpCreateParams)};
    record.lpCreateParams = const_cast<MDICREATESTRUCT*>(&wanted);

    Ref<Window> document = CreateWindowFrom(std::move(creation));
    client = document ? FindClientOf(*document) : HeldClient();  // handlers may have moved it
    if (!client)
        return document;
    client->Add(document->handle);
    if (style & WS_VISIBLE)
        Show(*document, style & WS_MAXIMIZE   ? SW_SHOWMAXIMIZED
                        : style & WS_MINIMIZE ? SW_SHOWMINIMIZED
                                              : SW_SHOW);
    return FindWindowOf(document->handle);
}

void ActivateDocumentAround(Window& pressed) {
    std::vector<Ref<Window>> around;
    {
        TreeLock lock;
        for (Window* each = &pressed; each && !each->IsDesktop(); each = each->parent)
            if (each->extendedStyle & WS_EX_MDICHILD)
                around.push_back(each);
    }
    for (const Ref<Window>& document : around)
        if (const HeldClient client = FindClientOf(*document))
            client->Activate(document->handle);
}

void DocumentChanged(Window& document) {
    const HeldClient client = FindClientOf(document);
    if (!client)
        return;
    const bool isVisible = document.style & WS_VISIBLE;
    if (isVisible && !(document.style & WS_MINIMIZE)) {
        client->Activate(document.handle);
        if (GetFocus() == GetParent(document.handle))
            SetFocus(document.handle);
    } else if (client->GetActive() == document.handle) {
        client->ActivateAnother(isVisible);
    } else if (isVisible && !client->GetActive()) {
        client->Activate(document.handle);
    }
    client->PlaceIcons();
    client->TellFrame();
    client->ShowScrollBars();
}

void DocumentMoved(Window& document, HWND before) {
    if (!(document.extendedStyle & WS_EX_MDICHILD))
        return;
    if (const HeldClient client = FindDocumentClient(before))
        client->Remove(document.handle);
    if (const HeldClient client = FindClientOf(document)) {
        client->Add(document.handle);
        DocumentChanged(document);
    }
}

bool IsMaximisedDocument(const Window& window) {
    return window.extendedStyle & WS_EX_MDICHILD && window.style & WS_MAXIMIZE;
}

Ref<Window> FindMaximisedDocument(Window& frame) {
    for (HWND handle : GetChildren(frame))
        if (const HeldClient client = FindDocumentClient(handle))
            if (Ref<Window> document =
                    client->GetActive() ? FindWindowOf(client->GetActive()) : nullptr;
                document && IsMaximisedDocument(*document) && document->style & WS_VISIBLE)
                return document;
    return {};
}

}  // namespace platform
