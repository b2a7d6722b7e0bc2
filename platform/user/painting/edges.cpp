// Edges, buttons and marks for those who paint their own parts.
#include <initializer_list>

#include "kernel/error.h"
#include "look.h"

using namespace platform;

namespace {

void DrawSides(HDC dc, const RECT& r, UINT sides, COLORREF color) {
    if (sides & BF_LEFT)
        look::Fill(dc, {r.left, r.top, r.left + 1, r.bottom}, color);
    if (sides & BF_TOP)
        look::Fill(dc, {r.left, r.top, r.right, r.top + 1}, color);
    if (sides & BF_RIGHT)
        look::Fill(dc, {r.right - 1, r.top, r.right, r.bottom}, color);
    if (sides & BF_BOTTOM)
        look::Fill(dc, {r.left, r.bottom - 1, r.right, r.bottom}, color);
}

// What smooth edges fade into. A printer doesn't tell its colours: it has white paper.
COLORREF ColorAround(HDC dc, const RECT& area) {
    const COLORREF color = GetPixel(dc, area.left, area.top);
    return color == CLR_INVALID ? RGB(255, 255, 255) : color;
}

void DrawButtonPart(HDC dc, RECT area, UINT state, look::State how) {
    if (state & DFCS_BUTTONPUSH) {
        // One that stays down looks as if it were held.
        return look::DrawButton(dc, area, how & look::kChecked ? how | look::kPressed : how,
                                ColorAround(dc, area));
    }
    const COLORREF around = ColorAround(dc, area);
    area.left = (area.left + area.right - look::kBoxSize) / 2;
    if (state & DFCS_BUTTONRADIO)
        return look::DrawOption(dc, area, how, around);
    const bool isMixed = state & DFCS_BUTTON3STATE && how & look::kChecked;
    look::DrawCheckBox(dc, area, isMixed ? (how & ~look::kChecked) | look::kMixed : how, around);
}

// A mark on a face of its own.
void DrawMarkPart(HDC dc, const RECT& area, look::Mark mark, COLORREF color, COLORREF face,
                  look::State how) {
    if (how & look::kPressed)
        face = look::kPressedFace;
    look::Fill(dc, area, face);
    look::DrawMark(dc, area, mark, how & look::kDisabled ? look::kThumb : color, face);
}

}  // namespace

BOOL DrawEdge(HDC dc, RECT* rectangle, UINT edge, UINT flags) {
    if (!rectangle)
        return Fail(ERROR_INVALID_PARAMETER);
    // The outermost line shows; the one inside it belongs to what it encloses.
    const bool isField = edge == EDGE_SUNKEN && !(flags & BF_MIDDLE);
    const COLORREF inside = GetSysColor(flags & BF_MONO || isField ? COLOR_WINDOW : COLOR_BTNFACE);
    const COLORREF line = flags & BF_MONO ? GetSysColor(COLOR_WINDOWFRAME) : look::kFieldLine;
    RECT rest = *rectangle;
    COLORREF color = line;
    for (UINT part : {BDR_RAISEDOUTER | BDR_SUNKENOUTER, BDR_RAISEDINNER | BDR_SUNKENINNER}) {
        if (!(edge & part))
            continue;
        DrawSides(dc, rest, flags, color);
        rest = {rest.left + (flags & BF_LEFT ? 1 : 0), rest.top + (flags & BF_TOP ? 1 : 0),
                rest.right - (flags & BF_RIGHT ? 1 : 0), rest.bottom - (flags & BF_BOTTOM ? 1 : 0)};
        color = inside;
    }
    if (flags & BF_MIDDLE)
        look::Fill(dc, rest, inside);
    if (flags & BF_ADJUST)
        *rectangle = rest;
    return TRUE;
}

BOOL DrawFrameControl(HDC dc, RECT* rectangle, UINT type, UINT state) {
    if (!rectangle)
        return Fail(ERROR_INVALID_PARAMETER);
    using look::Mark;
    const RECT& area = *rectangle;
    const look::State how = (state & DFCS_INACTIVE ? look::kDisabled : 0) |
                            (state & DFCS_PUSHED ? look::kPressed : 0) |
                            (state & DFCS_CHECKED ? look::kChecked : 0);
    const UINT kind = state & 0xFF;
    switch (type) {
    case DFC_BUTTON: DrawButtonPart(dc, area, state, how); return TRUE;
    case DFC_CAPTION: {
        constexpr Mark kMarks[] = {Mark::Close, Mark::Minimise, Mark::Maximise, Mark::Restore,
                                   Mark::Help};
        if (kind > DFCS_CAPTIONHELP)
            return Fail(ERROR_INVALID_PARAMETER);
        DrawMarkPart(dc, area, kMarks[kind], look::kGlyph, GetSysColor(COLOR_BTNFACE), how);
        return TRUE;
    }
    case DFC_MENU: {
        constexpr Mark kMarks[] = {Mark::Right, Mark::Check, Mark::Dot};
        if (kind > DFCS_MENUBULLET)
            return Fail(ERROR_INVALID_PARAMETER);
        DrawMarkPart(dc, area, kMarks[kind], kind ? look::kAccent : look::kSecondaryText,
                     GetSysColor(COLOR_MENU), how);
        return TRUE;
    }
    case DFC_SCROLL: {
        constexpr Mark kMarks[] = {Mark::Up, Mark::Down, Mark::Left, Mark::Right};
        if (kind == DFCS_SCROLLSIZEGRIP) {
            look::Fill(dc, area, GetSysColor(COLOR_BTNFACE));
            look::DrawSizeGrip(dc, area);
        } else if (kind == DFCS_SCROLLCOMBOBOX) {
            DrawMarkPart(dc, area, Mark::Down, look::kSecondaryText, GetSysColor(COLOR_WINDOW),
                         how);
        } else if (kind <= DFCS_SCROLLRIGHT) {
            DrawMarkPart(dc, area, kMarks[kind], look::kSecondaryText, GetSysColor(COLOR_SCROLLBAR),
                         how);
        } else {
            return Fail(ERROR_INVALID_PARAMETER);
        }
        return TRUE;
    }
    default: return Fail(ERROR_INVALID_PARAMETER);
    }
}
