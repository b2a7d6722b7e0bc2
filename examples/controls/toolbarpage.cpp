#include "commctrl.h"
#include "page.h"
#include "vbutton.h"
#include "vtoolbar.h"
#include "vwindowevent.h"

class ToolbarPage : public Page {
    VCLASS(ToolbarPage, Page)
public:
    ToolbarPage() : Page("Toolbars") {
        Place({&fArrange});
        fArrange.SetEventHandler(ClickEvent, this, &ToolbarPage::Arrange);
        SetEventHandler(CreateEvent, this, &ToolbarPage::ShowStates);
    }

private:
    struct Tool {
        int image;  // of the system's pictures; -1 for a separator
        const char* name;
        VToolbarItemStyle style = TBSTYLE_BUTTON;
    };

    static constexpr int kLeft = 100;
    static constexpr VSize kLargePictures{24, 24};

    // People can put the tools behind the first `shown` ones on the toolbar.
    void Fill(VToolbar& toolbar, const VRect& place, const std::vector<Tool>& tools, bool large,
              bool texts, size_t shown = 100) {
        toolbar.Create(this, place, nullptr, toolbar.GetDefaultStyle() | TBSTYLE_TOOLTIPS, 0);
        if (large)
            toolbar.SetBitmapSize(kLargePictures);
        toolbar.AddBitmap(true, large);
        toolbar.AddBitmap(false, large);
        VArray<VToolbarItemInfo> items;
        items.SetCount(static_cast<int>(tools.size()));
        for (int i = 0; i < items.GetCount(); i++) {
            VToolbarItemInfo& item = items[i];
            item.style = tools[i].image < 0 ? TBSTYLE_SEP : tools[i].style;
            item.imageIndex = std::max(tools[i].image, 0);
            item.text = item.toolTipText = tools[i].name;
            item.onToolbar = i < static_cast<int>(shown);
            item.stringIndex = -1;
            if (texts && tools[i].image >= 0)
                toolbar.AddString(item.text, &item.stringIndex);
        }
        toolbar.Add(items);
        toolbar.Move(place);
    }

    bool ShowStates(VWindow*, VEventData*) {
        const std::vector<Tool> tools = {{6, "New"},    {7, "Open"},   {8, "Save"},  {-1, ""},
                                         {0, "Cut"},    {1, "Copy"},   {2, "Paste"}, {-1, ""},
                                         {3, "Undo"},   {14, "Print"}, {12, "Find"}, {11, "Help"},
                                         {5, "Delete"}, {4, "Redo"}};
        constexpr VToolbarItemStyle kCheck = TBSTYLE_CHECK, kGroup = TBSTYLE_CHECKGROUP;
        std::vector<Tool> states = {{6, "Plain"},
                                    {7, "Disabled"},
                                    {8, "Pressed"},
                                    {-1, ""},
                                    {10, "On", kCheck},
                                    {10, "On and disabled", kCheck},
                                    {10, "Off", kCheck},
                                    {10, "Some", kCheck},
                                    {-1, ""},
                                    {15, "Large icons", kGroup},
                                    {17, "List", kGroup},
                                    {18, "Details", kGroup}};
        Fill(fStates, VRect(kLeft, 14, 460, 30), states, false, false);
        fStates.SetEnabled(VToolbarItemHandle(2), false);
        fStates.SetPressed(VToolbarItemHandle(3), true);
        fStates.SetChecked(VToolbarItemHandle(5), true);
        fStates.SetChecked(VToolbarItemHandle(6), true);
        fStates.SetEnabled(VToolbarItemHandle(6), false);
        fStates.SetIndeterminate(VToolbarItemHandle(8), true);
        fStates.SetChecked(VToolbarItemHandle(12), true);
        constexpr size_t kShown = 10;
        Fill(fTexts, VRect(kLeft, 50, 460, 45), tools, false, true, kShown);
        Fill(fLarge, VRect(kLeft, 100, 460, 40), tools, true, false, kShown);
        Fill(fDisabled, VRect(kLeft, 146, 460, 30), tools, false, false, kShown);
        fDisabled.SetEnabled(false);
        Fill(fNarrow, VRect(kLeft, 182, 110, 100), tools, false, false, kShown);
        return false;
    }

    bool Arrange(VWindow*, VEventData*) {
        fNarrow.Customize();
        return true;
    }

    VToolbar fStates, fTexts, fLarge, fDisabled, fNarrow;
    VCommandButton fArrange;
};

std::unique_ptr<Page> MakeToolbarPage() {
    return std::make_unique<ToolbarPage>();
}
