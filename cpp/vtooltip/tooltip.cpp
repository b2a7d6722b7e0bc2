#include "vtooltip.h"

#include <string>
#include <vector>

#include "commctrl.h"
#include "vfont.h"
#include "vresourceid.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "winuser.h"

namespace {

// A text that stands for one that is asked for when it is needed.
char* const kOnDemand = LPSTR_TEXTCALLBACK;

HWND HandleOf(const VWindow* window) {
    return window ? window->GetHandle() : nullptr;
}

TOOLINFO MakeTool() {
    TOOLINFO tool = {};
    tool.cbSize = sizeof tool;
    return tool;
}

// A tool by its index; false when there is none.
bool Read(const VToolTip& toolTip, int index, TOOLINFO& tool) {
    tool = MakeTool();
    return toolTip.SendMessage(TTM_ENUMTOOLS, index, &tool);
}

// Changes a tool; false when there is none.
template <class Change>
bool Edit(const VToolTip& toolTip, int index, const Change& change) {
    TOOLINFO tool;
    if (!Read(toolTip, index, tool))
        return false;
    change(tool);
    toolTip.SendMessage(TTM_SETTOOLINFO, 0, &tool);
    return true;
}

bool AddTool(const VToolTip& toolTip, TOOLINFO& tool) {
    return toolTip.SendMessage(TTM_ADDTOOL, 0, &tool);
}

// The tools from an index on, to be added again when the system has forgotten them.
class SavedTools {
public:
    explicit SavedTools(const VToolTip& toolTip, int first = 0) {
        TOOLINFO tool;
        for (int i = first; Read(toolTip, i, tool); i++)
            fTools.push_back({tool, tool.lpszText == kOnDemand ? "" : tool.lpszText});
    }

    bool IsEmpty() const { return fTools.empty(); }
    TOOLINFO& GetFirst() { return fTools.front().tool; }

    bool AddTo(const VToolTip& toolTip) {
        bool isComplete = true;
        for (auto& [tool, text] : fTools) {
            if (tool.lpszText != kOnDemand)
                tool.lpszText = text.data();
            isComplete &= AddTool(toolTip, tool);
        }
        return isComplete;
    }

private:
    struct Saved {
        TOOLINFO tool;
        std::string text;
    };
    std::vector<Saved> fTools;
};

// Changes what the system knows a tool by. It keeps its index.
template <class Change>
bool Exchange(VToolTip& toolTip, int index, const Change& change) {
    SavedTools tools(toolTip, index);
    if (tools.IsEmpty())
        return false;
    for (int i = toolTip.GetCount(); i-- > index;)
        toolTip.Delete(i);
    change(tools.GetFirst());
    return tools.AddTo(toolTip);
}

}  // namespace

VToolTip::VToolTip() = default;

const char* VToolTip::InitializeClass() {
    InitializeCommonControls();
    return "tooltips_class32";
}

VStyle VToolTip::GetDefaultStyle() const {
    return TTS_ALWAYSTIP;
}

bool VToolTip::SetParent(VWindow* parent) {
    return VWindow::SetParent(parent);
}

// A tool tip has the font that the desktop uses for tool tips unless it gets another one later.
bool VToolTip::SetFont(const VFont& font, bool redraw) {
    return fCreating || VControl::SetFont(font, redraw);
}

bool VToolTip::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                          const VRect&, VStyle style, VStyle extendedStyle, void* data) {
    fCreating = true;
    // Each text gives it its size.
    const bool isMade =
        VControl::MakeWindow(parent, id, className, text, VRect(), style, extendedStyle, data);
    fCreating = false;
    return isMade;
}

bool VToolTip::LoadWindow(VWindow* parent, const VResourceID& id, HINSTANCE module) {
    fCreating = true;
    const bool isLoaded = VControl::LoadWindow(parent, id, module);
    fCreating = false;
    return isLoaded;
}

// One that hasn't been made has nothing to lose.
bool VToolTip::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    return !GetHandle() || VControl::CloneWindow(style, extendedStyle, data);
}

void VToolTip::Activate() {
    SendMessage(TTM_ACTIVATE, true);
}

void VToolTip::Deactivate() {
    SendMessage(TTM_ACTIVATE, false);
}

bool VToolTip::SetDelayTime(int milliseconds, VToolTipDuration kind) {
    SendMessage(TTM_SETDELAYTIME, static_cast<WPARAM>(kind), milliseconds);
    return true;
}

// --- The tools ---

int VToolTip::GetCount() const {
    return static_cast<int>(SendMessage(TTM_GETTOOLCOUNT));
}

bool VToolTip::Add(VWindow* owner, VToolTipIdentifierType type, const VRect& rectangle,
                   const char* text, VWindow* tool, long id, bool onDemand) {
    TOOLINFO added = MakeTool();
    added.hwnd = HandleOf(owner);
    added.lpszText = onDemand ? kOnDemand : const_cast<char*>(text);
    if (type == VToolTipIdentifierType::Window) {
        added.uFlags = TTF_IDISHWND;
        added.uId = reinterpret_cast<UINT_PTR>(HandleOf(tool));
        if (tool)
            added.rect = tool->GetRectangle(true).GetRECT();
    } else {
        added.uId = id ? id : GetCount() + 1;
        added.rect = rectangle.GetRECT();
    }
    if (owner)
        owner->SetToolTip(this);
    if (type == VToolTipIdentifierType::Window && tool && tool != owner)
        tool->SetToolTip(this);
    bool isAdded = AddTool(*this, added);
    // After others were deleted, a tool may have the number that was chosen.
    const bool choosesNumber = type == VToolTipIdentifierType::Rectangle && !id;
    for (int tries = choosesNumber ? GetCount() : 0; !isAdded && tries > 0; tries--) {
        added.uId++;
        isAdded = AddTool(*this, added);
    }
    return isAdded;
}

bool VToolTip::Delete(int index) {
    TOOLINFO tool;
    if (!GetHandle())
        return true;
    if (!Read(*this, index, tool))
        return false;
    SendMessage(TTM_DELTOOL, 0, &tool);
    return true;
}

bool VToolTip::DeleteAll() {
    for (int i = GetCount() - 1; i >= 0; i--)
        Delete(i);
    return GetCount() == 0;
}

int VToolTip::Retrieve(const VPoint& point, const VWindow* window) const {
    TTHITTESTINFO hit = {};
    hit.hwnd = HandleOf(window);
    hit.pt = point.GetPOINT();
    hit.ti = MakeTool();
    if (!SendMessage(TTM_HITTEST, 0, &hit))
        return -1;
    TOOLINFO tool;
    for (int i = 0; Read(*this, i, tool); i++)
        if (tool.uId == hit.ti.uId && tool.hwnd == hit.ti.hwnd && tool.uFlags == hit.ti.uFlags)
            return i;
    return -1;
}

long VToolTip::GetID(int index) const {
    TOOLINFO tool;
    return Read(*this, index, tool) ? static_cast<long>(tool.uId) : -1;
}

void VToolTip::SetID(int index, long id) {
    if (GetType(index) == VToolTipIdentifierType::Rectangle)
        Exchange(*this, index, [id](TOOLINFO& tool) { tool.uId = id; });
}

VWindow* VToolTip::GetParent(int index) const {
    TOOLINFO tool;
    return Read(*this, index, tool) ? FindWindow(tool.hwnd) : nullptr;
}

bool VToolTip::SetParent(int index, VWindow* owner) {
    const bool isChanged =
        Exchange(*this, index, [&](TOOLINFO& tool) { tool.hwnd = HandleOf(owner); });
    if (isChanged && owner)
        owner->SetToolTip(this);
    return true;
}

VString VToolTip::GetText(int index) {
    TOOLINFO tool;
    if (!Read(*this, index, tool))
        return "";
    if (tool.lpszText != kOnDemand)
        return tool.lpszText ? tool.lpszText : "";
    VToolTipTextEventData data;
    data.window = this;
    data.toolID = tool.uId;
    VWindow* owner = FindWindow(tool.hwnd);
    if (!CallEventHandler(NeedToolTipTextEvent, this, &data) && owner)
        owner->CallEventHandler(NeedToolTipTextEvent, owner, &data);
    return data.text;
}

bool VToolTip::SetText(int index, const VString& text) {
    TOOLINFO tool;
    if (Read(*this, index, tool)) {
        tool.lpszText = const_cast<char*>(text.GetAnsiText());
        SendMessage(TTM_UPDATETIPTEXT, 0, &tool);
    }
    return true;
}

VToolTipIdentifierType VToolTip::GetType(int index) const {
    TOOLINFO tool;
    return Read(*this, index, tool) && tool.uFlags == TTF_IDISHWND
               ? VToolTipIdentifierType::Window
               : VToolTipIdentifierType::Rectangle;
}

void VToolTip::SetType(int index, VToolTipIdentifierType type) {
    Edit(*this, index, [type](TOOLINFO& tool) {
        tool.uFlags = type == VToolTipIdentifierType::Window ? tool.uFlags | TTF_IDISHWND
                                                             : tool.uFlags & ~TTF_IDISHWND;
    });
}

VWindow* VToolTip::GetWindow(int index) const {
    TOOLINFO tool;
    return Read(*this, index, tool) && tool.uFlags == TTF_IDISHWND
               ? FindWindow(reinterpret_cast<HWND>(tool.uId))
               : nullptr;
}

void VToolTip::SetWindow(int index, VWindow* window) {
    auto change = [&](TOOLINFO& tool) { tool.uId = reinterpret_cast<UINT_PTR>(HandleOf(window)); };
    if (GetType(index) == VToolTipIdentifierType::Window && Exchange(*this, index, change) &&
        window)
        window->SetToolTip(this);
}

VRect VToolTip::GetRectangle(int index) const {
    TOOLINFO tool;
    return Read(*this, index, tool) ? VRect(tool.rect) : VRect();
}

bool VToolTip::SetRectangle(int index, const VRect& rectangle) {
    return Edit(*this, index, [&](TOOLINFO& tool) { tool.rect = rectangle.GetRECT(); });
}
