// The shapes of windows and controls, for programs that draw their own.
#include "kernel/error.h"
#include "user/look.h"

using namespace platform;

namespace {

// Draws one pixel of an edge on the sides that the flags name, and takes it off the area.
void DrawLines(HDC dc, RECT& area, UINT sides, COLORREF color) {
    const RECT outer = area;
    area.left += sides & BF_LEFT ? 1 : 0;
    area.top += sides & BF_TOP ? 1 : 0;
    area.right -= sides & BF_RIGHT ? 1 : 0;
    area.bottom -= sides & BF_BOTTOM ? 1 : 0;
    look::Fill(dc, {outer.left, outer.top, outer.right, area.top}, color);
    look::Fill(dc, {outer.left, area.bottom, outer.right, outer.bottom}, color);
    look::Fill(dc, {outer.left, area.top, area.left, area.bottom}, color);
    look::Fill(dc, {area.right, area.top, outer.right, area.bottom}, color);
}

look::State StateOf(UINT state) {
    return (state & DFCS_INACTIVE ? look::kDisabled : 0) |
           (state & DFCS_PUSHED ? look::kPressed : 0) | (state & DFCS_CHECKED ? look::kChecked : 0);
}

// A button with nothing but a mark, as captions and scroll bars have them.
void DrawMarkButton(HDC dc, const RECT& area, look::Mark mark, UINT state, int face) {
    const COLORREF under = state & DFCS_PUSHED ? look::kPressedFace : GetSysColor(face);
    look::Fill(dc, area, under);
    look::DrawMark(dc, area, mark, state & DFCS_INACTIVE ? look::kThumb : look::kGlyph, under);
}

bool DrawCaptionButton(HDC dc, const RECT& area, UINT state) {
    constexpr look::Mark kMarks[] = {look::Mark::Close, look::Mark::Minimise, look::Mark::Maximise,
                                     look::Mark::Restore};
    const UINT kind = state & 0xF;
    if (kind > DFCS_CAPTIONHELP)
        return false;
    if (kind < DFCS_CAPTIONHELP) {
        DrawMarkButton(dc, area, kMarks[kind], state, COLOR_BTNHIGHLIGHT);
        return true;
    }
    look::Fill(dc, area,
               state & DFCS_PUSHED ? look::kPressedFace : GetSysColor(COLOR_BTNHIGHLIGHT));
    const HGDIOBJ font = SelectObject(dc, look::GetBoldFont());
    const COLORREF color = SetTextColor(dc, look::kGlyph);
    look::DrawLabel(dc, "?", area, DT_CENTER | DT_VCENTER | DT_SINGLELINE, StateOf(state));
    SetTextColor(dc, color);
    SelectObject(dc, font);
    return true;
}

// Three rows of dots in the lower right corner.
void DrawGrip(HDC dc, const RECT& area) {
    constexpr int kStep = 4, kDots = 3;
    look::Fill(dc, area, GetSysColor(COLOR_BTNFACE));
    for (int row = 0; row < kDots; ++row)
        for (int column = 0; column <= row; ++column) {
            const int x = area.right - kStep * (column + 1),
                      y = area.bottom - kStep * (kDots - row);
            look::Fill(dc, {x, y, x + 2, y + 2}, look::kThumb);
        }
}

bool DrawScrollButton(HDC dc, const RECT& area, UINT state) {
    look::Mark mark;
    switch (state & 0xF) {
    case DFCS_SCROLLUP: mark = look::Mark::Up; break;
    case DFCS_SCROLLCOMBOBOX:
    case DFCS_SCROLLDOWN: mark = look::Mark::Down; break;
    case DFCS_SCROLLLEFT: mark = look::Mark::Left; break;
    case DFCS_SCROLLRIGHT: mark = look::Mark::Right; break;
    case DFCS_SCROLLSIZEGRIP: DrawGrip(dc, area); return true;
    default: return false;
    }
    DrawMarkButton(dc, area, mark, state, COLOR_SCROLLBAR);
    return true;
}

bool DrawMenuMark(HDC dc, const RECT& area, UINT state) {
    const COLORREF face = GetSysColor(COLOR_MENU), color = GetSysColor(COLOR_MENUTEXT);
    look::Fill(dc, area, face);
    switch (state & 0xF) {
    case DFCS_MENUARROW: look::DrawMark(dc, area, look::Mark::Right, color, face); return true;
    case DFCS_MENUCHECK: look::DrawMark(dc, area, look::Mark::Check, color, face); return true;
    case DFCS_MENUBULLET: look::DrawBullet(dc, area, color); return true;
    default: return false;
    }
}

bool DrawButton(HDC dc, const RECT& area, UINT state) {
    const COLORREF under = GetPixel(dc, area.left, area.top);
    const RECT box{(area.left + area.right - look::kBoxSize) / 2, area.top, area.right,
                   area.bottom};
    const look::State shown = StateOf(state);
    switch (state & 0x1F) {
    case DFCS_BUTTONCHECK: look::DrawCheckBox(dc, box, shown, under); return true;
    case DFCS_BUTTON3STATE:
        look::DrawCheckBox(dc, box,
                           shown & look::kChecked ? (shown ^ look::kChecked) | look::kMixed : shown,
                           under);
        return true;
    case DFCS_BUTTONRADIO: look::DrawOption(dc, box, shown, under); return true;
    case DFCS_BUTTONPUSH:
        look::DrawButton(dc, area, shown & look::kChecked ? shown | look::kPressed : shown, under);
        return true;
    default: return false;
    }
}

}  // namespace

// An edge is a single line, whichever way it stands out; the pixel within belongs to the inside.
BOOL DrawEdge(HDC dc, RECT* rectangle, UINT edge, UINT flags) {
    if (!rectangle)
        return Fail(ERROR_INVALID_PARAMETER);
    RECT inside = *rectangle;
    const bool isField = (edge & EDGE_SUNKEN) == EDGE_SUNKEN && !(flags & BF_MIDDLE);
    const COLORREF face = GetSysColor(isField || flags & BF_MONO ? COLOR_WINDOW : COLOR_BTNFACE);
    if (edge & (BDR_RAISEDOUTER | BDR_SUNKENOUTER))
        DrawLines(dc, inside, flags,
                  flags & BF_MONO ? GetSysColor(COLOR_WINDOWFRAME) : look::kFieldLine);
    if (edge & (BDR_RAISEDINNER | BDR_SUNKENINNER))
        DrawLines(dc, inside, flags, face);
    if (flags & BF_MIDDLE)
        look::Fill(dc, inside, face);
    if (flags & BF_ADJUST)
        *rectangle = inside;
    return TRUE;
}

BOOL DrawFrameControl(HDC dc, RECT* rectangle, UINT type, UINT state) {
    if (!rectangle)
        return Fail(ERROR_INVALID_PARAMETER);
    switch (type) {
    case DFC_CAPTION: return DrawCaptionButton(dc, *rectangle, state);
    case DFC_MENU: return DrawMenuMark(dc, *rectangle, state);
    case DFC_SCROLL: return DrawScrollButton(dc, *rectangle, state);
    case DFC_BUTTON: return DrawButton(dc, *rectangle, state);
    default: return Fail(ERROR_INVALID_PARAMETER);
    }
}
