// Vantrel, and what only it is asked: how soon a handler has a message, and a form its new size.
#include "windows/windows.h"

#include <memory>
#include <vector>

#include "testing.h"
#include "vbutton.h"
#include "vform.h"
#include "vmessage.h"
#include "vwindowevent.h"
#include "winuser.h"

struct Label : VControl {
    const char* InitializeClass() override { return "STATIC"; }
    VStyle GetDefaultStyle() const override { return WS_CHILD | WS_VISIBLE; }
};

struct Field : VControl {
    const char* InitializeClass() override { return "EDIT"; }
    VStyle GetDefaultStyle() const override { return WS_CHILD | WS_VISIBLE | WS_TABSTOP; }
    VStyle GetDefaultExtendedStyle() const override { return WS_EX_CLIENTEDGE; }
};

struct Form : VForm {
    std::vector<std::unique_ptr<VControl>> controls;
    long received = 0;

    template <class Control>
    void place(int x, int y, const char* text) {
        // The form's vector owns the control before Create makes its window. As a member of Form
        // it is destroyed before the VForm part, so the controls go before their parent.
        controls.push_back(std::make_unique<Control>());
        controls.back()->Create(this, VRect(x, y, 100, 30), text);
    }
    void label(int x, int y, const char* text) { place<Label>(x, y, text); }
    void field(int x, int y, const char* text) { place<Field>(x, y, text); }
    void button(int x, int y, const char* text) { place<VCommandButton>(x, y, text); }
    void paint() {
        Invalidate();
        Update();
        testing_platform::Settle();  // returns when the display has the picture
    }
    // The new count is never zero here, so as a bool it reports the event as handled;
    // measureMessages hands the count to expect afterwards.
    bool receive(VObject*, VEventData*) { return ++received; }
};

static void measureMessages(Form& form) {
    form.SetEventHandler(MouseMoveEvent, &form, &Form::receive);
    // SendMessage returns only when the window procedure is done, so each measured call includes
    // the run of the handler.
    report("Vantrel", "sent message to its handler", "ns",
           nanoseconds([&] { ::SendMessage(form.GetHandle(), WM_MOUSEMOVE, 0, 0); }));
    expect(form.received, "messages");
}

static void measureResizing() {
    Form form;
    form.Create(nullptr, VRect(0, 0, 800, 600), "Resizing");
    for (int i = 0; i < 200; i++) {
        // Ten fields make a row: field 57 is in column 7 of row 5, at x = 546 and y = 140.
        form.field(i % 10 * 78, i / 10 * 28, "Customer");
        form.controls.back()->SetResizePercentages(VRect(-1, -1, -1, -1));
    }
    // The first picture is finished before the clock starts, so only the drawing after a resize
    // counts.
    form.paint();
    const int rounds = 40;
    const double start = seconds();
    for (int i = 0; i < rounds; i++) {
        // The size alternates between 790 by 590 and 690 by 490, so that no round asks for the
        // size that the form already has.
        form.Move(VRect(0, 0, 790 - i % 2 * 100, 590 - i % 2 * 100));
        form.paint();
    }
    report("Vantrel", "resize a form of 200 fields", "ms", (seconds() - start) / rounds * 1000);
}

int main() {
    Form form;
    form.Create(nullptr, VRect(0, 0, 800, 600), "Vantrel");
    measure("Vantrel", form);
    measureMessages(form);
    measureResizing();
}
