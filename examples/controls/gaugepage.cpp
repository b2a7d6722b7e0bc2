#include <deque>

#include "page.h"
#include "vgauge.h"
#include "vwell.h"
#include "vwindowevent.h"

class GaugePage : public Page {
    VCLASS(GaugePage, Page)
public:
    GaugePage() : Page("Gauges") { SetEventHandler(CreateEvent, this, &GaugePage::ShowStates); }

private:
    // The library paints these controls itself: they need no places in the resource.
    bool ShowStates(VWindow*, VEventData*) {
        constexpr int kCell = 16;
        fColors.SetTabStop(true);
        fColors.Create(this, VRect(16, 96, fColors.CalculateIdealWidth(kCell),
                                   fColors.CalculateIdealHeight(kCell)));
        fColors.SetEventHandler(ClickEvent, this, &GaugePage::ColorChosen);
        int x = 16;
        for (VGaugeType type :
             {VGaugeType::HorizontalBar, VGaugeType::VerticalBar, VGaugeType::HalfDisc,
              VGaugeType::OutlinedHalfDisc, VGaugeType::FullDisc, VGaugeType::Percent}) {
            VGauge& gauge = fGauges.emplace_back();
            gauge.SetType(type);
            gauge.SetPosition(60);
            gauge.Create(this, VRect(x, 16, 84, 60));
            x += 96;
        }
        return false;
    }

    bool ColorChosen(VColorWell* well, VEventData*) {
        const VPoint cell = well->GetSelected();
        const VColor color = well->GetColor(cell.y * well->GetColumnCount() + cell.x);
        for (VGauge& gauge : fGauges)
            gauge.SetFillColor(color);
        return true;
    }

    std::deque<VGauge> fGauges;
    VColorWell fColors{8, 2};
};

std::unique_ptr<Page> MakeGaugePage() {
    return std::make_unique<GaugePage>();
}
