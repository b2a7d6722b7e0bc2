// A page of controls, laid out by a resource of its name.
#pragma once

#include <memory>

#include "vcolor.h"
#include "vcontrol.h"
#include "vdialog.h"

class Page : public VModelessDialog {
    VCLASS(Page, VModelessDialog)
public:
    explicit Page(const char* name) {
        SetName(name);
        SetBackColor(VColorValue::Window);
    }

protected:
    // The resource numbers its controls from 101 on. These objects take their places in that order.
    void Place(std::initializer_list<VControl*> controls) {
        for (VControl* control : controls) {
            control->SetWindowID(++fLastID);
            AddControl(control);
        }
    }

private:
    unsigned int fLastID = 100;
};

// Each family of controls has one.
std::unique_ptr<Page> MakeButtonPage();
std::unique_ptr<Page> MakeDataPage();
std::unique_ptr<Page> MakeDialogPage();
std::unique_ptr<Page> MakeFieldPage();
std::unique_ptr<Page> MakeGaugePage();
std::unique_ptr<Page> MakeGeneratedPage();
std::unique_ptr<Page> MakeGridPage();
std::unique_ptr<Page> MakeLabelPage();
std::unique_ptr<Page> MakeLetterPage();
std::unique_ptr<Page> MakeListPage();
std::unique_ptr<Page> MakeSliderPage();
std::unique_ptr<Page> MakeToolbarPage();
std::unique_ptr<Page> MakeViewPage();
