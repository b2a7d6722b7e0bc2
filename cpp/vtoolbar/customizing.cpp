// What the toolbar reports, and how people arrange its buttons. The system knows only those that
// are on the toolbar, and asks for the others one by one.
#include <algorithm>
#include <cstring>

#include "vstring/characters.h"
#include "vtoolbar/backing.h"

static bool IsBlank(const VToolbarItemInfo& item) {
    return item.style == TBSTYLE_SEP && !item.handle;
}

static VToolbarItemInfo MakeBlank() {
    VToolbarItemInfo item;
    item.style = TBSTYLE_SEP;
    item.handle = VToolbarItemHandle(0);
    return item;
}

// --- Reports ---

bool VToolbar::TellClick(VEventID event, int index, long& result) {
    VToolbarEventData data;
    if (index >= 0)
        data.handle = Retrieve(index);
    if (!CallEventHandler(event, this, &data))
        return false;
    result = 0;
    return true;
}

bool VToolbar::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const Guard self(*this);
    return TellClick(ClickEvent, FindIndex(VToolbarItemHandle(id)), result) ||
           (self && VControl::ProcessCommand(id, code, lParam, result));
}

void VToolbar::TellDrag(VEventID event, int index) {
    POINT place;
    ::GetCursorPos(&place);
    VToolbarEventData data;
    data.handle = Retrieve(index);
    data.window = FindWindow(::WindowFromPoint(place));
    CallEventHandler(event, this, &data);
}

bool VToolbar::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const Guard self(*this);
    const bool usesMouse = code == BN_CLICKED || code == BN_DOUBLECLICKED ||
                           code == TBN_QUERYDELETE || code == TBN_QUERYINSERT ||
                           code == TBN_GETBUTTONINFO;
    if (usesMouse && GetDockedParent() && GetDockedFrame())
        SetDockDragging(false);
    if (code == TBN_QUERYDELETE || code == TBN_QUERYINSERT) {
        result = true;
        return true;
    }
    auto* record = reinterpret_cast<NMTOOLBAR*>(lParam);
    switch (code) {
    case BN_CLICKED:
    case BN_DOUBLECLICKED:
        if (TellClick(code == BN_CLICKED ? ClickEvent : DoubleClickEvent, record->iItem, result))
            return true;
        break;
    case TBN_GETBUTTONINFO:
        result = DescribeButton(record->iItem, record->tbButton, record->pszText, record->cchText);
        return true;
    case TBN_BEGINDRAG: TellDrag(ToolbarDragBeginEvent, record->iItem); break;
    case TBN_ENDDRAG: TellDrag(ToolbarDragEndEvent, record->iItem); break;
    case TBN_RESET: Reset(); break;
    case TBN_ENDADJUST: EndCustomization(); break;
    case TBN_TOOLBARCHANGE: FitButtons(GetButtonSize(true)); break;
    default: break;
    }
    return self && VControl::ProcessNotify(id, code, lParam, result);
}

// --- The buttons to choose from ---

void VToolbar::Customize() {
    PrepareForCustomization();
    const Guard self(*this);
    SendMessage(TB_CUSTOMIZE);
    if (self)
        ForgetLayout();
}

// Puts the descriptions in the order of the buttons, and those without a button behind them. Places
// without a description hold a separator.
void VToolbar::PrepareForCustomization() {
    const int count = GetCount(), saved = static_cast<int>(fItems.size());
    int offered = 0, missing = 0;
    for (int i = 0; i < saved; i++) {
        offered += i < count && !fItems[i].onToolbar;
        missing += !IsBlank(fItems[i]) && FindIndex(fItems[i].handle) < 0;
    }
    if (!saved)
        return;
    std::vector<VToolbarItemInfo> items(std::max(saved + offered, count + missing), MakeBlank());
    int next = count;
    for (const VToolbarItemInfo& item : fItems) {
        if (IsBlank(item))
            continue;
        const int index = FindIndex(item.handle);
        if (index < 0) {
            items[next++] = item;
            continue;
        }
        TBBUTTON button;
        SendMessage(TB_GETBUTTON, index, &button);
        items[index] = item;
        FromSystem(button, items[index]);
        // A row that is just full is no wish of the application.
        items[index].lineBreak = item.lineBreak;
    }
    fItems = std::move(items);
    fPrepared = static_cast<int>(fItems.size());
}

void VToolbar::EndCustomization() {
    std::erase_if(fItems, IsBlank);
    fPrepared = -1;
    ForgetLayout();
}

bool VToolbar::DescribeButton(int index, TBBUTTON& button, char* text, int size) {
    if (index >= 0 && fPrepared < 0)
        PrepareForCustomization();
    if (index < 0 || index >= fPrepared)
        return false;
    const VToolbarItemInfo& item = fItems[index];
    button = ToSystem(item);
    button.idCommand = item.handle;
    if (text && size > 0) {
        const char* const shown = item.text.GetAnsiText();
        const unsigned long length =
            MeasureWholeCharacters(shown, item.text.GetAnsiSize(), size - 1);
        std::memcpy(text, shown, length);
        text[length] = 0;
    }
    return true;
}

void VToolbar::FitButtons(const VSize& room) {
    VRect place = GetRectangle(false);
    place.width += room.width;
    place.height += room.height;
    ForgetLayout();
    CalculateSize(place, true);
}

// The separators that only fill the end of the list would be new ones on the toolbar.
void VToolbar::Reset() {
    const VSize room = GetButtonSize(true);
    for (int i = GetCount(); i-- > 0;)
        SendMessage(TB_DELETEBUTTON, i);
    while (!fItems.empty() && IsBlank(fItems.back()))
        fItems.pop_back();
    if (fPrepared > 0)
        for (size_t i = 0; i < fItems.size(); i++) {
            if (!fItems[i].onToolbar)
                continue;
            TBBUTTON button = ToSystem(fItems[i]);
            button.idCommand = fItems[i].handle;
            SendMessage(TB_INSERTBUTTON, i, &button);
        }
    fPrepared = -1;
    FitButtons(room);
}
