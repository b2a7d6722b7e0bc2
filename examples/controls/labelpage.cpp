#include "page.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vlabel.h"
#include "vpicturebox.h"

class LabelPage : public Page {
    VCLASS(LabelPage, Page)
public:
    LabelPage() : Page("Labels") {
        Place({&fPlain, &fFitting, &fWrapped, &fCentered, &fRight, &fDisabled, &fFrame, &fGroup,
               &fIcon, &fBitmap, &fChart});
        SetEventHandler(CreateEvent, this, &LabelPage::ShowStates);
    }

private:
    bool ShowStates(VWindow*, VEventData*) {
        fFitting.SetAutoSize(true);
        fIcon.SetIcon(VIcon(VStockIcon::Question));
        fBitmap.SetBitmap(VBitmap(VStockBitmap::CheckBoxes));
        VMetafile chart;
        VCanvas* canvas = chart.Create(nullptr, nullptr, nullptr, nullptr, nullptr);
        const VRect disc(0, 0, 100, 60);
        canvas->SetPen(VPen(VPStockPen::Invisible));
        canvas->SetBrush(VBrush(VColorValue::QuietHighlight));
        canvas->DrawEllipse(disc, true);
        canvas->SetBrush(VBrush(VColorValue::Highlight));
        canvas->DrawPie(disc, VPoint(100, 30), VPoint(50, 0));
        chart.Close(true);
        fChart.SetMetafile(chart);
        return false;
    }

    VLabel fPlain, fFitting, fWrapped, fCentered, fRight, fDisabled;
    VFrame fFrame;
    VGroupBox fGroup;
    VPictureBox fIcon, fBitmap, fChart;
};

std::unique_ptr<Page> MakeLabelPage() {
    return std::make_unique<LabelPage>();
}
