// A control for the forms of others: the week of the appointment that a form shows, with all others
// of the week. A person chooses one there, and takes it to another day with the mouse or the arrow
// keys.
#include "embedded.h"
#include "formrows.h"
#include "vbrush.h"
#include "vcontrol.h"
#include "vfont.h"
#include "vwindowevent.h"
#include "windows.h"

using platform::Held;
using std::chrono::days;

namespace {

constexpr int kDays = 7, kHeading = 20, kLine = 18;

// What is to be seen: a column for each day.
struct WeekPage {
    Day first;
    std::vector<Appointment> appointments;
    std::string chosen;  // its row

    void Paint(VCanvas& canvas, const VRect& place) const;
    Day FindDay(const VRect& place, int x) const;
    const Appointment* Find(const VRect& place, const VPoint& point) const;

private:
    VRect GetColumn(const VRect& place, Day day) const;
    // Calls a function with each appointment and its place, until it returns true.
    template <class Function>
    void ForEach(const VRect& place, Function function) const;
};

VRect WeekPage::GetColumn(const VRect& place, Day day) const {
    const int column = (day - first).count();
    const int left = place.width * column / kDays;
    return VRect(place.x + left, place.y, place.width * (column + 1) / kDays - left, place.height);
}

Day WeekPage::FindDay(const VRect& place, int x) const {
    const int column = place.width ? (x - place.x) * kDays / place.width : 0;
    return first + days(std::clamp(column, 0, kDays - 1));
}

template <class Function>
void WeekPage::ForEach(const VRect& place, Function function) const {
    int lines[kDays] = {};
    for (const Appointment& appointment : appointments) {
        const VRect column = GetColumn(place, appointment.day);
        const int top = kHeading + kLine * lines[(appointment.day - first).count()]++;
        if (function(appointment, VRect(column.x, place.y + top, column.width - 1, kLine - 1)))
            return;
    }
}

const Appointment* WeekPage::Find(const VRect& place, const VPoint& point) const {
    const Appointment* found = nullptr;
    ForEach(place, [&](const Appointment& appointment, const VRect& cell) {
        return cell.Contains(point) && (found = &appointment);
    });
    return found;
}

void WeekPage::Paint(VCanvas& canvas, const VRect& place) const {
    constexpr unsigned long kLeft = DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS;
    const VBrush ground(VColorValue::Window), edge(VColorValue::ButtonFace);
    const VBrush chosenBrush(VColorValue::Highlight);
    canvas.FillRectangle(place, &ground);
    canvas.FillRectangle(VRect(place.x, place.y, place.width, 1), &edge);
    canvas.SetBackMode(TRANSPARENT);
    canvas.SetFont(VFont(VFStockFont::DefaultGUI));
    canvas.SetTextColor(VColorValue::GrayText);
    for (int i = 0; i < kDays; ++i) {
        const Day day = first + days(i);
        const VRect column = GetColumn(place, day);
        canvas.FillRectangle(VRect(column.x + column.width - 1, column.y, 1, column.height), &edge);
        canvas.DrawText(VRect(column.x, column.y, column.width - 1, kHeading),
                        WriteDay(day, "ddd d").GetAnsiText(), -1, kLeft | DT_CENTER);
    }
    ForEach(place, [&](const Appointment& appointment, const VRect& cell) {
        const bool isChosen = appointment.row == chosen;
        canvas.FillRectangle(cell, isChosen ? &chosenBrush : &edge);
        canvas.SetTextColor(isChosen ? VColorValue::HighlightText : VColorValue::WindowText);
        canvas.DrawText(VRect(cell.x + 4, cell.y, cell.width - 6, cell.height),
                        appointment.what.GetAnsiText(), -1, kLeft);
        return false;
    });
}

// --- The control ---

struct WeekBox final : VControl {
    unsigned long GetDialogCode(unsigned int, long) override { return DLGC_WANTARROWS; }
};

class Week final : public Embedded, public IBoundObject {
    VCLASS(Week, Embedded)
public:
    static constexpr EmbeddedDescription kDescription{
        {0x0446F839, 0x055F, 0x4540, {0x82, 0x01, 0x04, 0xFC, 0x6A, 0xCF, 0x89, 0x44}},
        {"Planner.Week.1", "Planner.Week", "Week", "Week", false, true, 1, 0},
        OLEMISC_INSIDEOUT | OLEMISC_ACTIVATEWHENVISIBLE,
        {630, 120},
        {"&Edit"},
        nullptr,
    };

    explicit Week(VOleServerObject* object) : Embedded(object, kDescription) {}
    ~Week() override { fRows->Connect(nullptr, {}); }

    using Embedded::QueryInterface;
    bool QueryInterface(const VGUID& id, void** interface) override {
        if (id == IID_IBoundObject)
            return (*interface = static_cast<IBoundObject*>(this));
        return Embedded::QueryInterface(id, interface);
    }
    HRESULT QueryInterface(REFIID iid, void** interface) override {
        return Embedded::QueryInterface(iid, interface);
    }
    ULONG AddRef() override { return Embedded::AddRef(); }
    ULONG Release() override { return Embedded::Release(); }

    HRESULT SetClientSite(IOleClientSite* site) override;
    HRESULT OnSourceChanged(DISPID property, BOOL hasCursor, BOOL* taken) override;
    HRESULT IsDirty(DISPID) override { return S_FALSE; }
    using Embedded::IsDirty;

protected:
    void Paint(VCanvas& canvas, const VRect& place) override { fPage.Paint(canvas, place); }
    std::unique_ptr<VWindow> MakeEditor(VWindow& parent) override;
    VString GetContents() const override { return ""; }
    void SetContents(const VString&) override {}

private:
    void Read();
    void PutTo(Day day);

    bool Painting(VWindow* box, VPaintEventData* data);
    bool Pressed(VWindow* box, VMouseEventData* data);
    bool Released(VWindow* box, VMouseEventData* data);
    bool KeyPressed(VWindow*, VKeyPressEventData* data);

    const Held<FormRows> fRows{new FormRows};
    WeekPage fPage;
};

const EmbeddedClass<Week> weeks;

// The form has the rows until it lets the control go.
HRESULT Week::SetClientSite(IOleClientSite* site) {
    if (!site)
        fRows->Connect(nullptr, {});
    return Embedded::SetClientSite(site);
}

HRESULT Week::OnSourceChanged(DISPID property, BOOL, BOOL* taken) {
    Held<ICursor> cursor;
    if (const auto site = Held<IBoundObjectSite>::From(GetSite()))
        site->GetCursor(property, cursor.Receive(), nullptr);
    fRows->Connect(cursor.Get(), [this] { Read(); });
    Read();
    return *taken = true, S_OK;
}

// The week is that of the form's appointment.
void Week::Read() {
    const Held<IBoundObject> self(this);
    const std::optional<Appointment> current = fRows->ReadCurrent();
    const Day shown = current ? current->day : GetToday();
    fPage.first = shown - (std::chrono::weekday(shown) - GetFirstWeekday());
    fPage.appointments = fRows->Read(fPage.first, fPage.first + days(kDays));
    fPage.chosen = current ? current->row : "";
    if (VWindow* box = GetEditor())
        box->Invalidate(false);
    Changed();
}

std::unique_ptr<VWindow> Week::MakeEditor(VWindow& parent) {
    auto box = std::make_unique<WeekBox>();
    box->SetEventHandler(PaintEvent, this, &Week::Painting);
    box->SetEventHandler(LeftButtonDownEvent, this, &Week::Pressed);
    box->SetEventHandler(LeftButtonUpEvent, this, &Week::Released);
    box->SetEventHandler(KeyDownEvent, this, &Week::KeyPressed);
    box->Create(&parent, VRect(), "", WS_CHILD | WS_VISIBLE, 0);
    return box;
}

bool Week::Painting(VWindow* box, VPaintEventData* data) {
    fPage.Paint(*data->canvas, box->GetClientRectangle());
    return true;
}

bool Week::Pressed(VWindow* box, VMouseEventData* data) {
    const Held<IBoundObject> self(this);
    const Appointment* hit = fPage.Find(box->GetClientRectangle(), VPoint(data->x, data->y));
    const VEventGenerator::Guard guard(*box);
    const bool isChosen = hit && fRows->Select(Appointment(*hit));
    if (guard)
        box->SetFocus();
    if (guard && isChosen)
        box->SetCapture();
    return true;
}

bool Week::Released(VWindow* box, VMouseEventData* data) {
    if (::GetCapture() != box->GetHandle())
        return false;
    box->SetCapture(false);
    PutTo(fPage.FindDay(box->GetClientRectangle(), data->x));
    return true;
}

bool Week::KeyPressed(VWindow*, VKeyPressEventData* data) {
    const auto current = fRows->ReadCurrent();
    if (!current || (data->key != VK_LEFT && data->key != VK_RIGHT))
        return false;
    PutTo(current->day + days(data->key == VK_LEFT ? -1 : 1));
    return true;
}

void Week::PutTo(Day day) {
    const Held<IBoundObject> self(this);
    const auto current = fRows->ReadCurrent();
    if (current && current->day != day && !fRows->PutTo(day))
        ::MessageBeep(0);
}

}  // namespace
