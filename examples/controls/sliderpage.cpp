#include "page.h"
#include "vprogressbar.h"
#include "vscrollbar.h"
#include "vslider.h"

class SliderPage : public Page {
    VCLASS(SliderPage, Page)
public:
    SliderPage() : Page("Sliders") {
        Place({&fPlain, &fTicks, &fUpright, &fDisabled, &fAcross, &fDown, &fProgress, &fPercent});
        SetEventHandler(CreateEvent, this, &SliderPage::ShowStates);
    }

private:
    bool ShowStates(VWindow*, VEventData*) {
        for (VSlider* slider : {&fPlain, &fTicks, &fUpright, &fDisabled}) {
            slider->SetRange(VRange(0, 10));
            slider->SetPosition(6);
            slider->SetEventHandler(ScrollEvent, this, &SliderPage::ShowProgress);
        }
        for (VScrollBar* bar :
             {static_cast<VScrollBar*>(&fAcross), static_cast<VScrollBar*>(&fDown)}) {
            bar->SetScrollRange(VRange(0, 99));
            bar->SetPageSize(20);
            bar->SetIncrement(1);
            bar->SetStep(20);
            bar->SetScrollPosition(30);
        }
        fPercent.SetBarStyle(VProgressBarStyle::Percent);
        ShowProgress(&fPlain, nullptr);
        return false;
    }

    bool ShowProgress(VSlider* slider, VEventData*) {
        for (VProgressBar* bar : {&fProgress, &fPercent})
            bar->SetPosition(static_cast<unsigned short>(10 * slider->GetPosition()));
        return false;
    }

    VSlider fPlain, fTicks, fUpright, fDisabled;
    VHScrollBar fAcross;
    VVScrollBar fDown;
    VProgressBar fProgress, fPercent;
};

std::unique_ptr<Page> MakeSliderPage() {
    return std::make_unique<SliderPage>();
}
