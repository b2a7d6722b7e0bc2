// A control for the forms of others: a month, of which a person chooses a day. Its members and
// events are those of calendar.tlb.
#include <map>

#include "embedded.h"
#include "month.h"
#include "vapplication.h"
#include "vbstring.h"
#include "vmenu.h"
#include "voleautomation.h"
#include "windows.h"

using platform::Held;

namespace {

constexpr VGUID kLibrary{
    0xF4180939, 0xE4C8, 0x4A60, {0x96, 0x0D, 0x0A, 0x8B, 0x8C, 0xD6, 0x27, 0x0C}};
constexpr VGUID kMembers{
    0x3DC63355, 0xA733, 0x4964, {0x93, 0x52, 0xE5, 0x48, 0xF1, 0x4E, 0xFA, 0xE3}};
constexpr VGUID kEvents{
    0xA9D43211, 0x2C5F, 0x47D3, {0xB9, 0x83, 0x6C, 0xD0, 0xBE, 0xEF, 0x74, 0x5C}};
constexpr VGUID kCalendar{
    0xC347B862, 0x2246, 0x426C, {0xAD, 0xB1, 0x8C, 0x16, 0xC6, 0x51, 0x8B, 0xB8}};

constexpr DISPID kDay = 1, kFirstWeekday = 2, kChooseToday = 3, kChosen = 1;
constexpr int kToday = 1;  // the verb

// A text such as "1998-03-10", and an empty one for no day.
VString Write(const std::optional<Day>& day) {
    VString text;
    if (!day)
        return text;
    const std::chrono::year_month_day date(*day);
    text.Sprintf("%04d-%02u-%02u", int(date.year()), unsigned(date.month()), unsigned(date.day()));
    return text;
}

// False for what is neither empty nor a day.
bool Read(const VString& text, std::optional<Day>& day) {
    int year;
    unsigned month, dayOfMonth;
    day.reset();
    if (text.GetEmpty())
        return true;
    if (std::sscanf(text.GetAnsiText(), "%d-%u-%u", &year, &month, &dayOfMonth) != 3)
        return false;
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month),
                                           std::chrono::day(dayOfMonth)};
    if (date.ok())
        day = date;
    return date.ok();
}

// Where those connect who want to hear one kind of news.
template <class Listener>
class News final : public platform::Implements<IConnectionPoint> {
public:
    explicit News(REFIID iid) : fInterface(iid) {}

    HRESULT GetConnectionInterface(IID* iid) override { return *iid = fInterface, S_OK; }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer**) override { return E_NOTIMPL; }
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override {
        Held<Listener> listener;
        if (FAILED(sink->QueryInterface(fInterface, listener.ReceiveAny())))
            return CONNECT_E_CANNOTCONNECT;
        fListeners[*cookie = ++fLastCookie] = listener;
        return S_OK;
    }
    HRESULT Unadvise(DWORD cookie) override {
        return fListeners.erase(cookie) ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT EnumConnections(IEnumConnections**) override { return E_NOTIMPL; }

    // A copy, since listeners may come and go meanwhile.
    std::map<DWORD, Held<Listener>> GetListeners() const { return fListeners; }

private:
    const IID fInterface;
    std::map<DWORD, Held<Listener>> fListeners;
    DWORD fLastCookie = 0;
};

class Calendar final : public Embedded,
                       public IDispatch,
                       public IOleControl,
                       public IConnectionPointContainer {
    VCLASS(Calendar, Embedded)
public:
    static constexpr EmbeddedDescription kDescription{
        kCalendar,
        {"Planner.Calendar.1", "Planner.Calendar", "Calendar", "Calendar", true, true, 1, 0},
        OLEMISC_INSIDEOUT | OLEMISC_ACTIVATEWHENVISIBLE,
        {196, 176},
        {"&Edit", "&Today"},
        nullptr,
    };

    explicit Calendar(VOleServerObject* object) : Embedded(object, kDescription), fMembers(object) {
        fMembers.SetDispatchInterface(this);
        fMembers.SetIsIDispatch(true);
        fMembers.SetIID(kMembers);
        fKeys.Add(4, 'D', 1);  // Alt+D
        fPage.firstWeekday = GetFirstWeekday();
    }

    using Embedded::QueryInterface;
    bool QueryInterface(const VGUID& id, void** interface) override {
        if (id == IID_IOleControl)
            return (*interface = static_cast<IOleControl*>(this));
        if (id == IID_IConnectionPointContainer)
            return (*interface = static_cast<IConnectionPointContainer*>(this));
        return Embedded::QueryInterface(id, interface);
    }
    HRESULT QueryInterface(REFIID iid, void** interface) override {
        return Embedded::QueryInterface(iid, interface);
    }
    ULONG AddRef() override { return Embedded::AddRef(); }
    ULONG Release() override { return Embedded::Release(); }

    // --- Its members ---

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 1, S_OK; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override;
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID, DISPID* ids) override;
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO*, UINT*) override;

    // --- As a control ---

    HRESULT GetControlInfo(CONTROLINFO* info) override;
    HRESULT OnMnemonic(MSG*) override;
    HRESULT OnAmbientPropertyChange(DISPID) override;
    HRESULT FreezeEvents(BOOL freeze) override { return fIsSilent = freeze, S_OK; }
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override;
    HRESULT EnumConnectionPoints(IEnumConnectionPoints**) override { return E_NOTIMPL; }

protected:
    void Paint(VCanvas& canvas, const VRect& place) override;
    std::unique_ptr<VWindow> MakeEditor(VWindow& parent) override;
    VString GetContents() const override;
    void SetContents(const VString& contents) override;
    bool Perform(int verb) override;

private:
    bool DayWanted(MonthBox* box, VEventData*);
    void SetDay(const std::optional<Day>& day);
    bool Choose(Day day);
    void TellChosen();
    void TakeLook();
    void Show();

    Held<IFont> fFont;  // whose handle the page has
    MonthPage fPage;
    VOleAutomationObject fMembers;
    VAcceleratorTable fKeys;
    bool fIsSilent = false;
    const Held<News<IPropertyNotifySink>> fProperties{
        new News<IPropertyNotifySink>(IID_IPropertyNotifySink)};
    const Held<News<IDispatch>> fEvents{new News<IDispatch>(kEvents)};
};

const EmbeddedClass<Calendar> calendars;
VOleAutomationObjectRegistryDataBlock typesBlock{&kLibrary, 0};
VOleAutomationObjectRegistryData types(kCalendar, &typesBlock);

// --- What it looks like ---

// The calendar has the font and the colors of its form.
void Calendar::TakeLook() {
    VVariant font = GetAmbient(DISPID_AMBIENT_FONT);
    HFONT handle = nullptr;
    fFont = font.vt == VT_DISPATCH ? Held<IFont>::From(font.pdispVal) : nullptr;
    font.Clear();
    if (fFont)
        fFont->get_hFont(&handle);
    fPage.font = handle ? VFont(handle, false) : VFont(VFStockFont::DefaultGUI);
    const std::pair<DISPID, VColor&> colors[] = {{DISPID_AMBIENT_FORECOLOR, fPage.text},
                                                 {DISPID_AMBIENT_BACKCOLOR, fPage.ground}};
    for (const auto& [ambient, color] : colors)
        if (const VVariant told = GetAmbient(ambient); told.vt == VT_I4)
            color.SetRGB(told.lVal);
}

void Calendar::Paint(VCanvas& canvas, const VRect& place) {
    TakeLook();
    fPage.Paint(canvas, place, false);
}

std::unique_ptr<VWindow> Calendar::MakeEditor(VWindow& parent) {
    TakeLook();
    auto box = std::make_unique<MonthBox>(fPage);
    box->SetEventHandler(ClickEvent, this, &Calendar::DayWanted);
    box->Create(&parent, VRect(), "", WS_CHILD | WS_VISIBLE, 0);
    return box;
}

void Calendar::Show() {
    if (VWindow* box = GetEditor())
        box->Invalidate(false);
}

// --- Its day ---

void Calendar::SetDay(const std::optional<Day>& day) {
    const Held<IDispatch> self(this);
    if (day == fPage.chosen)
        return;
    fPage.chosen = day;
    fPage.shown = day.value_or(GetToday());
    Show();
    for (const auto& [cookie, listener] : fProperties->GetListeners())
        listener->OnChanged(kDay);
    Changed();
}

// For a person: false when somebody refuses it.
bool Calendar::Choose(Day day) {
    const Held<IDispatch> self(this);
    for (const auto& [cookie, listener] : fProperties->GetListeners())
        if (listener->OnRequestEdit(kDay) != S_OK)
            return false;
    SetDay(day);
    return true;
}

bool Calendar::DayWanted(MonthBox* box, VEventData*) {
    const Held<IDispatch> self(this);
    if (Choose(box->GetWanted()))
        TellChosen();
    return true;
}

void Calendar::TellChosen() {
    VVariant day(VBString(Write(fPage.chosen)));
    DISPPARAMS arguments{&day, nullptr, 1, 0};
    if (!fIsSilent)
        for (const auto& [cookie, listener] : fEvents->GetListeners())
            listener->Invoke(kChosen, IID_NULL, 0, DISPATCH_METHOD, &arguments, nullptr, nullptr,
                             nullptr);
}

bool Calendar::Perform(int verb) {
    return verb == kToday && Choose(GetToday());
}

VString Calendar::GetContents() const {
    VString contents;
    contents.Sprintf("%u %s", fPage.firstWeekday.c_encoding(), Write(fPage.chosen).GetAnsiText());
    return contents;
}

void Calendar::SetContents(const VString& contents) {
    if (contents[0] >= '0' && contents[0] <= '6')
        fPage.firstWeekday = std::chrono::weekday(contents[0] - '0');
    Read(contents.Substring(2), fPage.chosen);
    fPage.shown = fPage.chosen.value_or(GetToday());
}

// --- Its members ---

HRESULT Calendar::GetTypeInfo(UINT, LCID, ITypeInfo** info) {
    const VString file = GetModuleApplication().GetLocalModule().GetName();
    Held<ITypeLib> library;
    const HRESULT result = ::LoadTypeLib(file.GetUnicodeText(), library.Receive());
    return FAILED(result) ? result : library->GetTypeInfoOfGuid(kMembers, info);
}

HRESULT Calendar::GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID locale, DISPID* ids) {
    Held<ITypeInfo> info;
    const HRESULT result = GetTypeInfo(0, locale, info.Receive());
    return FAILED(result) ? result : ::DispGetIDsOfNames(info.Get(), names, count, ids);
}

HRESULT Calendar::Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments,
                         VARIANT* result, EXCEPINFO*, UINT*) {
    if (member == kChooseToday && flags & DISPATCH_METHOD)
        return Choose(GetToday()) ? S_OK : E_ACCESSDENIED;
    if (member != kDay && member != kFirstWeekday)
        return DISP_E_MEMBERNOTFOUND;
    if (flags & DISPATCH_PROPERTYGET) {
        VVariant value = member == kDay ? VVariant(VBString(Write(fPage.chosen)))
                                        : VVariant(int(fPage.firstWeekday.c_encoding()));
        return result ? ::VariantCopy(result, &value) : S_OK;
    }
    VVariant value;
    if (arguments->cArgs != 1 ||
        !VVariant(arguments->rgvarg[0]).ChangeType(value, member == kDay ? VT_BSTR : VT_I4))
        return DISP_E_TYPEMISMATCH;
    if (member == kDay) {
        std::optional<Day> day;
        if (!Read(VString(value), day))
            return DISP_E_TYPEMISMATCH;
        SetDay(day);
        return S_OK;
    }
    if (value.lVal < 0 || value.lVal > 6)
        return DISP_E_OVERFLOW;
    fPage.firstWeekday = std::chrono::weekday(value.lVal);
    Show();
    Changed();
    return S_OK;
}

// --- As a control ---

HRESULT Calendar::GetControlInfo(CONTROLINFO* info) {
    info->hAccel = fKeys.GetHandle();
    info->cAccel = 1;
    info->dwFlags = 0;
    return S_OK;
}

HRESULT Calendar::OnMnemonic(MSG*) {
    return DoVerb(OLEIVERB_UIACTIVATE, nullptr, GetSite(), 0, nullptr, nullptr);
}

HRESULT Calendar::OnAmbientPropertyChange(DISPID) {
    TakeLook();
    Show();
    return S_OK;
}

HRESULT Calendar::FindConnectionPoint(REFIID iid, IConnectionPoint** point) {
    Held<IConnectionPoint> found;
    if (iid == IID_IPropertyNotifySink)
        found = fProperties;
    else if (kEvents == iid)
        found = fEvents;
    *point = found.Detach();
    return *point ? S_OK : CONNECT_E_NOCONNECTION;
}

}  // namespace
