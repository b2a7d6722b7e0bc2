// All controls in their states, to look at and to try.
#include <vector>

#include "page.h"
#include "testing.h"
#include "tour.h"
#include "vapplication.h"
#include "vform.h"
#include "vicon.h"
#include "vmenu.h"
#include "vtabcontrol.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

class ControlsDialog : public VModelessDialog {
    VCLASS(ControlsDialog, VModelessDialog)
public:
    ControlsDialog() {
        SetEventHandler(CommandEvent, this, &ControlsDialog::GoToNextPage);
        SetEventHandler(DestroyEvent, this, &ControlsDialog::Ended);
        Create(nullptr, VRect(0, 0, 840, 460), "Controls", WS_OVERLAPPEDWINDOW, 0);
        SetIcon(VIcon(VStockIcon::Application));
        CreateStatusBar();
        SetAcceleratorTable(VAcceleratorTable(VResourceID("Controls")));
        fTabs.Create(this);
        fTabs.SetBackColor(VColorValue::Window);
        fTabs.SetEventHandler(SelectEvent, this, &ControlsDialog::TellPage);
        SetClientWindow(&fTabs);
        for (auto make : {MakeButtonPage, MakeLabelPage, MakeFieldPage, MakeLetterPage,
                          MakeListPage, MakeViewPage, MakeGridPage, MakeToolbarPage, MakeSliderPage,
                          MakeGaugePage, MakeDataPage, MakeGeneratedPage, MakeDialogPage})
            Add(make());
        TellPage(&fTabs, nullptr);
        Center();
        Show(SW_SHOW);
        FocusPage();
    }

    const std::vector<std::unique_ptr<Page>>& GetPages() const { return fPages; }

    void AdjustClientRectangle(VRect& area, bool move) override {
        constexpr int kMargin = 8;
        area = VRect(area.x + kMargin, area.y + kMargin, area.width - 2 * kMargin,
                     area.height - 2 * kMargin);
        VForm::AdjustClientRectangle(area, move);
    }

private:
    void Add(std::unique_ptr<Page> page) {
        page->Create(this, VResourceID(page->GetName().GetAnsiText()));
        const long tab = fTabs.Add(fTabs.GetCount(), page->GetName().GetAnsiText());
        fTabs.SetWindow(tab, page.get(), true, true, false);
        fPages.push_back(std::move(page));
    }

    // The only command there is.
    bool GoToNextPage(VWindow*, VMessageEventData* data) {
        if (data->message.GetControlHandle())
            return false;
        fTabs.SetSelected((fTabs.GetSelected() + 1) % fTabs.GetCount());
        FocusPage();
        return true;
    }

    void FocusPage() const {
        const HWND page = fPages[fTabs.GetSelected()]->GetHandle();
        const HWND first = ::GetNextDlgTabItem(page, nullptr, false);
        ::SendMessage(page, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(first), true);
    }

    bool TellPage(VTabControl*, VEventData*) {
        VString hint;
        hint.Sprintf("Page %ld of %d - Ctrl+Tab shows the next one", fTabs.GetSelected() + 1,
                     fTabs.GetCount());
        SetHintText(hint);
        return false;
    }

    bool Ended(VWindow*, VEventData*) {
        VCurrentThread::PostQuitMessage(0);
        return false;
    }

    VTabControl fTabs;
    std::vector<std::unique_ptr<Page>> fPages;
};

class Controls : public VExeApplication {
    VCLASS(Controls, VExeApplication)
public:
    Controls() { SetEventHandler(RunEvent, this, &Controls::Start); }

private:
    bool Start(VObject*, VApplicationEventData* data) {
        ControlsDialog dialog;
        std::vector<Tour::Step> steps;
        for (const std::unique_ptr<Page>& page : dialog.GetPages())
            steps.push_back({page->GetName(), [isFirst = steps.empty()] {
                                 if (!isFirst)
                                     testing_platform::PressKeys({VK_CONTROL, VK_TAB});
                             }});
        data->exitCode = Tour(std::move(steps)).Run();
        return true;
    }
};

int main() {
    Controls program;
    return program.EntryPoint();
}
