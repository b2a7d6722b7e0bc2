#include "controls/labeledit.h"

#include <algorithm>
#include <string>
#include <utility>

#include "user/windows/window.h"

namespace platform {
namespace {

constexpr char kProperty[] = "LabelEdit";
constexpr int kMargin = 4;  // from the frame's outside to the text

std::string GetText(HWND field) {
    std::string text(GetWindowTextLength(field), 0);
    GetWindowText(field, text.data(), static_cast<int>(text.size() + 1));
    return text;
}

bool EndsIt(WPARAM key) {
    return key == VK_RETURN || key == VK_ESCAPE;
}

}  // namespace

void LabelEdit::Open(HWND view, const char* text, Listener ended) {
    Drop();
    fField = CreateWindowEx(0, "EDIT", text, WS_CHILD | WS_BORDER | ES_AUTOHSCROLL, 0, 0, 0, 0,
                            view, nullptr, nullptr, nullptr);
    if (!fField)
        return;
    fEnded = std::move(ended);
    SendMessage(fField, WM_SETFONT, SendMessage(view, WM_GETFONT, 0, 0), false);
    SetProp(fField, kProperty, this);
    fProcedure = reinterpret_cast<WNDPROC>(
        SetWindowLong(fField, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(Handle)));
}

HWND LabelEdit::Show(const RECT& label, bool isCentred) {
    if (!fField)
        return nullptr;
    fLabel = label;
    fIsCentred = isCentred;
    if (isCentred)
        SetWindowLong(fField, GWL_STYLE, GetWindowLong(fField, GWL_STYLE) | ES_CENTER);
    Fit();
    SendMessage(fField, EM_SETSEL, 0, -1);
    ShowWindow(fField, SW_SHOWNA);
    SetFocus(fField);
    return fField;
}

void LabelEdit::Move(const RECT& label) {
    fLabel = label;
    if (IsWindowVisible(fField))
        Fit();
}

// As wide as the label at least, and never beyond the view's edges.
void LabelEdit::Fit() const {
    constexpr int kRoomToType = 12;
    const std::string text = GetText(fField);
    const HWND view = GetParent(fField);
    const auto font = reinterpret_cast<HFONT>(SendMessage(fField, WM_GETFONT, 0, 0));
    const HDC dc = GetDC(fField);
    const HGDIOBJ before = SelectObject(dc, font ? font : GetStockObject(DEFAULT_GUI_FONT));
    SIZE size{};
    GetTextExtentPoint32(dc, text.c_str(), static_cast<int>(text.size()), &size);
    TEXTMETRIC metrics{};
    GetTextMetrics(dc, &metrics);
    SelectObject(dc, before);
    ReleaseDC(fField, dc);

    RECT area;
    GetClientRect(view, &area);
    const int width =
        std::max<int>(fLabel.right - fLabel.left, size.cx + kRoomToType) + 2 * kMargin;
    const int height = metrics.tmHeight + 4;
    const int middle = (fLabel.left + fLabel.right) / 2;
    const int left = std::max<int>(fIsCentred ? middle - width / 2 : fLabel.left - kMargin, 0);
    const int right = std::max<int>(std::min<int>(left + width, area.right), left + 2 * kMargin);
    const int y = (fLabel.top + fLabel.bottom - height) / 2;
    MoveWindow(fField, left, y, right - left, height, true);
}

void LabelEdit::Close(bool keepsText) {
    // What hears of the end may take the focus away.
    const Listener ended = std::exchange(fEnded, nullptr);
    if (!ended)
        return;
    const HWND field = fField;
    ended(keepsText ? GetText(field).c_str() : nullptr);
    Remove(field);
}

void LabelEdit::Drop() {
    fEnded = nullptr;
    Remove(fField);
}

void LabelEdit::Remove(HWND field) {
    if (!IsWindow(field))
        return;
    const HWND view = GetParent(field);
    if (GetFocus() == field)
        SetFocus(view);
    DestroyWindow(field);
    // The view's frame tells who has the focus.
    RedrawWindow(view, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
}

LRESULT LabelEdit::Handle(HWND field, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* edit = static_cast<LabelEdit*>(GetProp(field, kProperty));
    const Ref<Window> view = FindWindowOf(GetParent(field));
    if (!edit || !view)
        return DefWindowProc(field, message, wParam, lParam);
    // The view's control has to last as long as its part is at work.
    const std::shared_ptr<WindowPart> control = view->control;
    const WNDPROC procedure = edit->fProcedure;
    if (message == WM_KEYDOWN && EndsIt(wParam))
        return edit->Close(wParam == VK_RETURN), 0;
    const LRESULT result = CallWindowProc(procedure, field, message, wParam, lParam);
    switch (message) {
    // Dialogs would take these keys.
    case WM_GETDLGCODE: {
        auto* key = reinterpret_cast<const MSG*>(lParam);
        return key && EndsIt(key->wParam) ? result | DLGC_WANTALLKEYS : result;
    }
    case WM_KILLFOCUS: edit->Close(true); break;
    case WM_CHAR:
    case WM_KEYDOWN:
    case WM_SETTEXT:
    case WM_PASTE:
    case WM_CUT:
    case WM_CLEAR:
    case WM_UNDO:
    case EM_UNDO:
    case EM_REPLACESEL:
        if (IsWindowVisible(field))
            edit->Fit();
        break;
    case WM_NCDESTROY:
        if (edit->fField == field) {
            edit->fField = nullptr;
            edit->fEnded = nullptr;
        }
        break;
    default: break;
    }
    return result;
}

}  // namespace platform
