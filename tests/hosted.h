// A control of the tests, as applications take in those of others: a text that a person edits in a
// window of its own, with a menu, a shortcut, a property and an event. It keeps to the orders that
// containers rely on, unless a test has it do otherwise.
//
//     HostedClass offer;
//     object.Create(&container, "Test.Hosted");
//     EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus InitNew SetClientSite ...");
//     Hosted::all.back()->behaviour.saving = E_FAIL;
//
// Programs that hear its event add hosted.tlb, by vantrel_types().
#pragma once

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "databind.h"
#include "ole2.h"
#include "oleobject.h"
#include "vguid.h"
#include "vstring.h"
#include "windows.h"

// Where those connect who want to hear one kind of news.
template <class Listener>
class HostedNews final : public platform::Implements<IConnectionPoint> {
public:
    explicit HostedNews(REFIID iid) : fInterface(iid) {}

    HRESULT GetConnectionInterface(IID* iid) override { return *iid = fInterface, S_OK; }
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override {
        platform::Held<Listener> listener;
        if (FAILED(sink->QueryInterface(fInterface, listener.ReceiveAny())))
            return CONNECT_E_CANNOTCONNECT;
        listeners[*cookie = ++fLastCookie] = listener;
        return S_OK;
    }
    HRESULT Unadvise(DWORD cookie) override {
        return listeners.erase(cookie) ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer**) override { return E_NOTIMPL; }
    HRESULT EnumConnections(IEnumConnections**) override { return E_NOTIMPL; }

    std::map<DWORD, platform::Held<Listener>> listeners;

private:
    const IID fInterface;
    DWORD fLastCookie = 0;
};

// What an object is like, and what it does to those who rely on it.
struct HostedBehaviour {
    std::string name;  // stands before its calls, as "first."
    DWORD status = 0;  // OLEMISC_ values
    char mnemonic = 0;
    HRESULT loading = S_OK, saving = S_OK;  // also of new storages
    bool keepsSite = false;                 // until it ends, in spite of SetClientSite(null)
    bool tellsTwice = false;                // of its activation
    bool tellsFocus = false;                // when it loses that
    bool isCareless = false;                // goes on when whoever was told has deactivated it
    VARTYPE type = VT_BSTR;                 // of its text, which it has as the person writes it
    bool canBeNull = false;                 // in place of an empty text
    std::function<void(const std::string& call)> during;  // runs in each call, after its record
};

class Hosted final
    : public platform::Implements<IOleObject, IViewObject2, IPersistStorage, IPersistFile,
                                  IOleInPlaceObject, IOleInPlaceActiveObject, IOleControl,
                                  IDispatch, IConnectionPointContainer, IProvideClassInfo, IVBDSC> {
public:
    // New objects take theirs from here.
    static inline HostedBehaviour next;
    HostedBehaviour behaviour = next;

    static constexpr IID kEvents{0x5A0B6C62, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
    static constexpr DISPID kText = 1, kFail = 2, kRows = 3, kTyped = 1;
    static constexpr char kFormat[] = "Text of the tests";  // of its data
    static constexpr UINT kUpper = 100;  // of the menu; forms have such numbers, too

    static inline std::vector<Hosted*> all;  // in their order of creation

    // The calls to all of them since the last time, and theirs to containers, as "site.SaveObject".
    static std::string TakeCalls() { return std::exchange(calls, {}); }
    static inline std::string calls;

    std::string text = "text";
    bool isDirty = false, isActive = false, isUIActive = false;
    HWND window = nullptr, field = nullptr;  // while it is active
    SIZE extent{3000, 800};
    platform::Held<IOleClientSite> site;
    platform::Held<IUnknown> rows;  // the cursor that it was given

    explicit Hosted(REFCLSID clsid) : fClass(clsid) { all.push_back(this); }

    // As a person's edit: false when a listener refuses it.
    bool Change(const std::string& changed) {
        const platform::Held<Hosted> self(this);
        for (const auto& [cookie, listener] : std::map(fProperties->listeners))
            if (listener->OnRequestEdit(kText) != S_OK)
                return ShowText(), false;
        text = changed;
        isDirty = true;
        ShowText();
        for (const auto& [cookie, listener] : std::map(fProperties->listeners))
            listener->OnChanged(kText);
        if (const platform::Held<IAdviseSink> view = fView)
            view->OnViewChange(DVASPECT_CONTENT, -1);
        return true;
    }

    void FireTyped() {
        const platform::Held<Hosted> self(this);
        VARIANT argument{.vt = VT_BSTR, .bstrVal = ::SysAllocString(Wide(text).GetUnicodeText())};
        DISPPARAMS arguments{&argument, nullptr, 1, 0};
        for (const auto& [cookie, listener] : std::map(fEvents->listeners))
            listener->Invoke(kTyped, IID_NULL, 0, DISPATCH_METHOD, &arguments, nullptr, nullptr,
                             nullptr);
        ::VariantClear(&argument);
    }

    // --- As an object ---

    HRESULT SetClientSite(IOleClientSite* given) override {
        const auto self = Called(given ? "SetClientSite" : "SetClientSite(null)");
        if (given || !behaviour.keepsSite)
            site = given;
        return S_OK;
    }
    HRESULT GetClientSite(IOleClientSite** given) override {
        return *given = platform::Held(site).Detach(), S_OK;
    }
    HRESULT SetHostNames(const OLECHAR*, const OLECHAR*) override {
        return Called("SetHostNames"), S_OK;
    }
    HRESULT Close(DWORD saving) override {
        const auto self = Called("Close");
        InPlaceDeactivate();
        const platform::Held<IOleClientSite> told = site;
        if (isDirty && told && saving != OLECLOSE_NOSAVE)
            Note("site.SaveObject"), told->SaveObject();
        if (told)
            Note("site.OnShowWindow"), told->OnShowWindow(FALSE);
        if (const platform::Held<IAdviseSink> sink = fSink)
            Note("sink.OnClose"), sink->OnClose();
        return S_OK;
    }
    HRESULT DoVerb(LONG verb, MSG*, IOleClientSite* given, LONG, HWND, const RECT*) override {
        const auto self = Called("DoVerb(" + std::to_string(verb) + ")");
        switch (verb) {
        case OLEIVERB_INPLACEACTIVATE: return Activate(given, false);
        case OLEIVERB_UIACTIVATE:
        case OLEIVERB_SHOW:
        case OLEIVERB_PRIMARY: return Activate(given, true);
        case OLEIVERB_HIDE: return InPlaceDeactivate();
        case 1: return MakeUpper() ? S_OK : S_FALSE;
        default: return E_NOTIMPL;
        }
    }
    HRESULT GetUserClassID(CLSID* clsid) override { return *clsid = fClass, S_OK; }
    HRESULT GetUserType(DWORD, OLECHAR** type) override {
        constexpr char16_t kType[] = u"Text";
        *type = static_cast<OLECHAR*>(::CoTaskMemAlloc(sizeof kType));
        return std::copy_n(kType, std::size(kType), *type), S_OK;
    }
    HRESULT SetExtent(DWORD, SIZE* himetric) override {
        const auto self = Called("SetExtent");
        return extent = *himetric, S_OK;
    }
    HRESULT GetExtent(DWORD, SIZE* himetric) override { return *himetric = extent, S_OK; }
    HRESULT Advise(IAdviseSink* sink, DWORD* connection) override {
        const auto self = Called("Advise");
        return fSink = sink, *connection = 1, S_OK;
    }
    HRESULT Unadvise(DWORD) override {
        const auto self = Called("Unadvise");
        return fSink.Clear(), S_OK;
    }
    HRESULT GetMiscStatus(DWORD, DWORD* status) override {
        const auto self = Called("GetMiscStatus");
        return *status = behaviour.status, S_OK;
    }
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT SetMoniker(DWORD, IMoniker*) override { return E_NOTIMPL; }
    HRESULT GetMoniker(DWORD, DWORD, IMoniker**) override { return E_NOTIMPL; }
    HRESULT InitFromData(IDataObject*, BOOL, DWORD) override { return E_NOTIMPL; }
    HRESULT GetClipboardData(DWORD, IDataObject**) override { return E_NOTIMPL; }
    HRESULT EnumVerbs(IEnumOLEVERB**) override { return E_NOTIMPL; }
    HRESULT EnumAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }
    HRESULT SetColorScheme(LOGPALETTE*) override { return E_NOTIMPL; }

    // --- Its picture: the text in a black frame ---

    HRESULT Draw(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, HDC dc, const RECT* bounds, const RECT*,
                 BOOL (*)(ULONG_PTR), ULONG_PTR) override {
        ::FillRect(dc, bounds, static_cast<HBRUSH>(::GetStockObject(WHITE_BRUSH)));
        ::FrameRect(dc, bounds, static_cast<HBRUSH>(::GetStockObject(BLACK_BRUSH)));
        RECT inner{bounds->left + 4, bounds->top + 3, bounds->right, bounds->bottom};
        return ::DrawText(dc, text.c_str(), -1, &inner, 0), S_OK;
    }
    HRESULT SetAdvise(DWORD, DWORD, IAdviseSink* sink) override {
        const auto self = Called(sink ? "SetAdvise" : "SetAdvise(null)");
        return fView = sink, S_OK;
    }
    HRESULT GetExtent(DWORD, LONG, DVTARGETDEVICE*, SIZE* himetric) override {
        return *himetric = extent, S_OK;
    }
    HRESULT GetAdvise(DWORD*, DWORD*, IAdviseSink**) override { return E_NOTIMPL; }
    HRESULT GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE**) override {
        return E_NOTIMPL;
    }
    HRESULT Freeze(DWORD, LONG, void*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unfreeze(DWORD) override { return E_NOTIMPL; }

    // --- Its data: a stream "Text" ---

    HRESULT GetClassID(CLSID* clsid) override { return *clsid = fClass, S_OK; }
    HRESULT IsDirty() override { return isDirty ? S_OK : S_FALSE; }
    HRESULT InitNew(IStorage* storage) override {
        const auto self = Called("InitNew");
        return fStorage = storage, behaviour.loading;
    }
    HRESULT Load(IStorage* storage) override {
        const auto self = Called("Load");
        fStorage = storage;
        platform::Held<IStream> stream;
        if (FAILED(behaviour.loading))
            return behaviour.loading;
        const HRESULT result = storage->OpenStream(
            u"Text", nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0, stream.Receive());
        char bytes[200];
        ULONG size = 0;
        if (SUCCEEDED(result) && SUCCEEDED(stream->Read(bytes, sizeof bytes, &size)))
            text.assign(bytes, size);
        return result;
    }
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override {
        const auto self = Called(sameAsLoad ? "Save" : "Save(copy)");
        platform::Held<IStream> stream;
        HRESULT result = behaviour.saving;
        if (SUCCEEDED(result))
            result =
                storage->CreateStream(u"Text", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE,
                                      0, 0, stream.Receive());
        if (SUCCEEDED(result))
            result = stream->Write(text.data(), text.size(), nullptr);
        const UINT format = ::RegisterClipboardFormat(kFormat);
        ::WriteFmtUserTypeStg(storage, static_cast<CLIPFORMAT>(format), u"Text");
        if (SUCCEEDED(result) && sameAsLoad)
            isDirty = false;
        return result;
    }
    HRESULT SaveCompleted(IStorage* storage) override {
        const auto self = Called("SaveCompleted");
        if (storage)
            fStorage = storage;
        return S_OK;
    }
    HRESULT HandsOffStorage() override { return fStorage.Clear(), S_OK; }

    // --- Files with the text alone, as "a.hosted" ---

    HRESULT Load(const OLECHAR* path, DWORD) override {
        const auto self = Called("Load(file)");
        std::getline(std::ifstream(::GetHostPath(VString(path).GetAnsiText())), text);
        return S_OK;
    }
    HRESULT Save(const OLECHAR*, BOOL) override { return E_NOTIMPL; }
    HRESULT SaveCompleted(const OLECHAR*) override { return E_NOTIMPL; }
    HRESULT GetCurFile(OLECHAR**) override { return E_NOTIMPL; }

    // --- In place ---

    HRESULT GetWindow(HWND* answer) override { return *answer = window, window ? S_OK : E_FAIL; }
    HRESULT ContextSensitiveHelp(BOOL) override { return S_OK; }
    HRESULT UIDeactivate() override {
        const auto self = Called("UIDeactivate");
        if (!std::exchange(isUIActive, false))
            return S_OK;
        if (const platform::Held<IOleInPlaceFrame> frame = fFrame) {
            Note("frame.SetMenu(null)"), frame->SetMenu(nullptr, nullptr, nullptr);
            Note("frame.SetActiveObject(null)"), frame->SetActiveObject(nullptr, nullptr);
            if (fBar)
                Note("frame.RemoveMenus"), frame->RemoveMenus(fBar);
            ::OleDestroyMenuDescriptor(std::exchange(fDescriptor, nullptr));
            ::DestroyMenu(std::exchange(fBar, nullptr));
            ::DestroyMenu(std::exchange(fMenu, nullptr));
        }
        if (const platform::Held<IOleInPlaceUIWindow> document = fDocument)
            document->SetActiveObject(nullptr, nullptr);
        if (const platform::Held<IOleInPlaceSite> place = fPlace)
            Note("site.OnUIDeactivate"), place->OnUIDeactivate(FALSE);
        return S_OK;
    }
    HRESULT InPlaceDeactivate() override {
        const auto self = Called("InPlaceDeactivate");
        if (!isActive)
            return S_OK;
        UIDeactivate();
        if (!std::exchange(isActive, false))
            return S_OK;
        if (window)
            ::DestroyWindow(window);
        const platform::Held<IOleInPlaceSite> place = fPlace;
        if (!behaviour.isCareless)
            fPlace.Clear(), fFrame.Clear(), fDocument.Clear();
        Note("site.OnInPlaceDeactivate"), place->OnInPlaceDeactivate();
        return S_OK;
    }
    HRESULT SetObjectRects(const RECT* place, const RECT*) override {
        const auto self = Called("SetObjectRects");
        if (window)
            ::MoveWindow(window, place->left, place->top, place->right - place->left,
                         place->bottom - place->top, TRUE);
        return S_OK;
    }
    HRESULT ReactivateAndUndo() override { return E_NOTIMPL; }

    // Ctrl+D is its shortcut.
    HRESULT TranslateAccelerator(MSG* message) override {
        if (message->message != WM_KEYDOWN || message->wParam != 'D' ||
            ::GetKeyState(VK_CONTROL) >= 0)
            return S_FALSE;
        return Called("Ctrl+D"), S_OK;
    }
    HRESULT OnFrameWindowActivate(BOOL) override { return S_OK; }
    HRESULT OnDocWindowActivate(BOOL) override { return S_OK; }
    HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, BOOL) override { return S_OK; }
    HRESULT EnableModeless(BOOL) override { return S_OK; }

    // --- As a control ---

    HRESULT GetControlInfo(CONTROLINFO* info) override {
        const auto self = Called("GetControlInfo");
        if (behaviour.mnemonic && !fMnemonics) {
            ACCEL key{FVIRTKEY | FALT, static_cast<WORD>(behaviour.mnemonic), 1};
            fMnemonics = ::CreateAcceleratorTable(&key, 1);
        }
        info->hAccel = fMnemonics;
        info->cAccel = fMnemonics ? 1 : 0;
        return info->dwFlags = 0, S_OK;
    }
    HRESULT OnMnemonic(MSG*) override { return Called("OnMnemonic"), S_OK; }
    HRESULT OnAmbientPropertyChange(DISPID property) override {
        return Called("OnAmbientPropertyChange(" + std::to_string(property) + ")"), S_OK;
    }
    HRESULT FreezeEvents(BOOL freeze) override {
        return Called(freeze ? "FreezeEvents" : "FreezeEvents(false)"), S_OK;
    }
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override {
        platform::Held<IConnectionPoint> found;
        if (iid == IID_IPropertyNotifySink)
            found = fProperties;
        if (iid == kEvents)
            found = fEvents;
        return *point = found.Detach(), *point ? S_OK : CONNECT_E_NOCONNECTION;
    }
    HRESULT EnumConnectionPoints(IEnumConnectionPoints**) override { return E_NOTIMPL; }
    HRESULT GetClassInfo(ITypeInfo** info) override {
        const VString program(std::filesystem::read_symlink("/proc/self/exe").c_str());
        platform::Held<ITypeLib> library;
        *info = nullptr;
        const HRESULT result = ::LoadTypeLib(program.GetUnicodeText(), library.Receive());
        return FAILED(result) ? result : library->GetTypeInfo(2, info);
    }

    // Has the rows for others that it was given.
    HRESULT CreateCursor(ICursor** cursor) override {
        *cursor = platform::Held<ICursor>::From(rows.Get()).Detach();
        return *cursor ? S_OK : E_FAIL;
    }

    // --- Its members: the properties "Text" and "Rows", and "Fail", which does ---

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, S_OK; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        return *info = nullptr, E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT, LCID, DISPID* ids) override {
        const VString name(names[0]);
        *ids = name == "Text" ? kText : name == "Fail" ? kFail : -1;
        return *ids == -1 ? DISP_E_UNKNOWNNAME : S_OK;
    }
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO*, UINT*) override {
        if (member == kRows && flags & DISPATCH_PROPERTYPUT && arguments->rgvarg->vt == VT_UNKNOWN)
            return rows = arguments->rgvarg->punkVal, S_OK;
        if (member != kText)
            return member == kFail ? E_FAIL : DISP_E_MEMBERNOTFOUND;
        const bool isGiven = flags & DISPATCH_PROPERTYPUT;
        if (behaviour.canBeNull && isGiven && arguments->rgvarg->vt == VT_EMPTY)
            return Change("") ? S_OK : E_FAIL;
        if (behaviour.canBeNull && !isGiven && text.empty())
            return *result = {.vt = VT_NULL}, S_OK;
        if (!isGiven) {
            *result = {.vt = VT_BSTR, .bstrVal = ::SysAllocString(Wide(text).GetUnicodeText())};
            return ::VariantChangeType(result, result, 0, behaviour.type);
        }
        VARIANT value{};
        const HRESULT converted = ::VariantChangeType(&value, arguments->rgvarg, 0, behaviour.type);
        if (FAILED(converted))
            return converted;
        ::VariantChangeType(&value, &value, 0, VT_BSTR);
        const std::string given = VString(value.bstrVal).GetAnsiText();
        ::VariantClear(&value);
        return Change(given) ? S_OK : E_FAIL;
    }

private:
    ~Hosted() override {
        if (behaviour.isCareless && window) {
            ::SetWindowLong(window, GWL_USERDATA, 0);  // nobody holds it any more
            ::DestroyWindow(std::exchange(window, nullptr));
        }
        EXPECT_FALSE(window) << "It was let go while it was active.";
        ::DestroyAcceleratorTable(fMnemonics);
        std::erase(all, this);
    }

    void Note(const std::string& call) {
        calls += (calls.empty() ? "" : " ") + behaviour.name + call;
        if (const auto during = behaviour.during)
            during(call);
    }

    // Keeps the object for as long as the call goes on.
    platform::Held<Hosted> Called(const std::string& call) {
        const platform::Held<Hosted> self(this);
        return Note(call), self;
    }

    static VString Wide(const std::string& text) { return text.c_str(); }

    bool GoesOn(bool isStillSo) const { return isStillSo || behaviour.isCareless; }

    HRESULT Activate(IOleClientSite* given, bool withUI) {
        if (!isActive && !ActivateInPlace(given))
            return S_FALSE;
        return withUI && !isUIActive && !ActivateUI() ? S_FALSE : S_OK;
    }

    bool ActivateInPlace(IOleClientSite* given) {
        const auto place = platform::Held<IOleInPlaceSite>::From(given);
        if (!place || (Note("site.CanInPlaceActivate"), place->CanInPlaceActivate() != S_OK))
            return false;
        fPlace = place;
        isActive = true;
        for (int i = 0; i <= behaviour.tellsTwice; ++i)
            Note("site.OnInPlaceActivate"), place->OnInPlaceActivate();
        if (!GoesOn(isActive))
            return false;
        RECT bounds{}, clip{};
        OLEINPLACEFRAMEINFO info{.cb = sizeof info};
        HWND parent = nullptr;
        Note("site.GetWindowContext");
        place->GetWindowContext(fFrame.Receive(), fDocument.Receive(), &bounds, &clip, &info);
        place->GetWindow(&parent);
        if (!GoesOn(isActive))
            return false;
        if (!window)  // otherwise it was activated once more by whoever was told
            MakeWindow(parent, bounds);
        return true;
    }

    void MakeWindow(HWND parent, const RECT& bounds) {
        [[maybe_unused]] static const ATOM registered = [] {
            WNDCLASS windowClass{};
            windowClass.lpszClassName = "Hosted";
            windowClass.lpfnWndProc = HandleMessage;
            return ::RegisterClass(&windowClass);
        }();
        const int width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
        window = ::CreateWindowEx(WS_EX_CONTROLPARENT, "Hosted", "",
                                  WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, bounds.left, bounds.top,
                                  width, height, parent, nullptr, nullptr, nullptr);
        field = ::CreateWindowEx(0, "EDIT", text.c_str(),
                                 WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_BORDER | ES_AUTOHSCROLL, 0,
                                 0, width, height, window, nullptr, nullptr, nullptr);
        ::SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }

    bool ActivateUI() {
        isUIActive = true;
        const platform::Held<IOleInPlaceSite> place = fPlace;
        const platform::Held<IOleInPlaceFrame> frame = fFrame;
        for (int i = 0; i <= behaviour.tellsTwice; ++i)
            Note("site.OnUIActivate"), place->OnUIActivate();
        if (!GoesOn(isUIActive))
            return false;
        if (frame) {
            Note("frame.SetActiveObject"), frame->SetActiveObject(this, u"Text");
            if (const platform::Held<IOleInPlaceUIWindow> document = fDocument)
                document->SetActiveObject(this, u"Text");
            ShowMenu(*frame.Get());
            Note("frame.SetBorderSpace"), frame->SetBorderSpace(nullptr);
        }
        ::SetFocus(field);
        return true;
    }

    void ShowMenu(IOleInPlaceFrame& frame) {
        OLEMENUGROUPWIDTHS widths{};
        fBar = ::CreateMenu();
        Note("frame.InsertMenus"), frame.InsertMenus(fBar, &widths);
        fMenu = ::CreatePopupMenu();
        ::AppendMenu(fMenu, 0, kUpper, "&Upper");
        ::InsertMenu(fBar, widths.width[0], MF_BYPOSITION | MF_POPUP,
                     reinterpret_cast<UINT_PTR>(fMenu), "&Text");
        widths.width[1] = 1;
        fDescriptor = ::OleCreateMenuDescriptor(fBar, &widths);
        Note("frame.SetMenu"), frame.SetMenu(fBar, fDescriptor, window);
    }

    void ShowText() {
        char shown[200] = "";
        if (field)
            ::GetWindowText(field, shown, sizeof shown);
        if (field && text != shown)
            ::SetWindowText(field, text.c_str());
    }

    bool MakeUpper() {
        Note("Upper");
        std::string upper = text;
        std::ranges::transform(upper, upper.begin(), ::toupper);
        return Change(upper);
    }

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) {
        const platform::Held<Hosted> self(this);
        if (message == WM_NCDESTROY)
            window = field = nullptr;
        if (message == WM_COMMAND && !lParam && wParam == kUpper)
            MakeUpper();
        if (message == WM_COMMAND && lParam && HIWORD(wParam) == EN_SETFOCUS && !isUIActive)
            ActivateUI();
        if (message == WM_COMMAND && HIWORD(wParam) == EN_KILLFOCUS && behaviour.tellsFocus)
            platform::Held<IOleControlSite>::From(site.Get())->OnFocus(false);
        if (message == WM_COMMAND && lParam && HIWORD(wParam) == EN_CHANGE) {
            char typed[200];
            ::GetWindowText(field, typed, sizeof typed);
            if (text != typed)
                Change(typed);
        }
        return 0;
    }
    static LRESULT HandleMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (auto* self = reinterpret_cast<Hosted*>(::GetWindowLong(window, GWL_USERDATA)))
            self->Handle(message, wParam, lParam);
        return ::DefWindowProc(window, message, wParam, lParam);
    }

    const CLSID fClass;
    const platform::Held<HostedNews<IPropertyNotifySink>> fProperties{
        new HostedNews<IPropertyNotifySink>(IID_IPropertyNotifySink)};
    const platform::Held<HostedNews<IDispatch>> fEvents{new HostedNews<IDispatch>(kEvents)};
    platform::Held<IAdviseSink> fSink, fView;
    platform::Held<IStorage> fStorage;
    platform::Held<IOleInPlaceSite> fPlace;
    platform::Held<IOleInPlaceFrame> fFrame;
    platform::Held<IOleInPlaceUIWindow> fDocument;
    HACCEL fMnemonics = nullptr;
    HMENU fBar = nullptr, fMenu = nullptr;
    HOLEMENU fDescriptor = nullptr;
};

// The class for as long as this lives. Others beside it need a number and a name of their own.
class HostedClass {
public:
    explicit HostedClass(unsigned int number = 0, const std::string& progID = "Test.Hosted")
        : clsid{0x5A0B6C70 + number, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}},
          progID(progID) {
        VString id;
        VOleWGUIDManager::GUIDToVString(clsid, id);
        text = id.GetAnsiText();
        const std::string key = "CLSID\\" + text;
        Register(key, "Text of the tests");
        Register(key + "\\ProgID", progID);
        Register(key + "\\Insertable", "");
        Register(key + "\\InprocServer32", "hosted");
        Register(key + "\\Conversion\\Readable\\Main", Hosted::kFormat);
        Register(key + "\\Conversion\\ReadWritable\\Main", Hosted::kFormat);
        Register(key + "\\Verb\\0", "&Edit,0,2");
        Register(key + "\\Verb\\1", "&Upper,0,2");
        Register(".hosted", progID);
        Register(progID, "Text of the tests");
        Register(progID + "\\CLSID", text);
        ::CoRegisterClassObject(clsid, platform::Held<IUnknown>(new Factory(clsid)).Get(),
                                CLSCTX_INPROC_SERVER, REGCLS_MULTIPLEUSE, &fCookie);
    }
    ~HostedClass() {
        ::CoRevokeClassObject(fCookie);
        Hosted::next = {};
        Hosted::calls.clear();
    }
    HostedClass(const HostedClass&) = delete;
    HostedClass& operator=(const HostedClass&) = delete;

    const CLSID clsid;
    const std::string progID;
    std::string text;  // of the class ID

private:
    class Factory final : public platform::Implements<IClassFactory> {
    public:
        explicit Factory(REFCLSID clsid) : fClass(clsid) {}
        HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
            return platform::Held<Hosted>(new Hosted(fClass))->QueryInterface(iid, object);
        }
        HRESULT LockServer(BOOL) override { return S_OK; }

    private:
        const CLSID fClass;
    };

    static void Register(const std::string& key, const std::string& value) {
        HKEY opened;
        ::RegCreateKey(HKEY_CLASSES_ROOT, key.c_str(), &opened);
        ::RegSetValueEx(opened, nullptr, 0, REG_SZ, value.c_str(), value.size() + 1);
        ::RegCloseKey(opened);
    }

    DWORD fCookie = 0;
};
