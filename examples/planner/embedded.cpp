#include "embedded.h"

#include <cstring>
#include <string>

#include "vapplication.h"
#include "vmenu.h"
#include "vmessagebox.h"
#include "vregistry.h"
#include "vwindowevent.h"
#include "windows.h"

using platform::Held;

static constexpr char16_t kContents[] = u"Contents";

// Forms measure objects in hundredths of a millimetre.
static SIZE Measure(const VSize& pixels) {
    constexpr int kUnitsPerInch = 2540, kPixelsPerInch = 96;
    return {pixels.width * kUnitsPerInch / kPixelsPerInch,
            pixels.height * kUnitsPerInch / kPixelsPerInch};
}

Embedded::Embedded(VOleServerObject* object, const EmbeddedDescription& description)
    : VOleInterfaceFamily(object), fDescription(description), fSize(Measure(description.size)) {}

template <class... Interfaces>
static bool Find(Embedded* object, const VGUID& id, void** interface) {
    *interface = nullptr;
    ((id == Interfaces::kIid && (*interface = static_cast<Interfaces*>(object))) || ...);
    return *interface;
}

bool Embedded::QueryInterface(const VGUID& id, void** interface) {
    if (id == IID_IOleCache)
        *interface = AskPictures<IOleCache>().Get();
    else if (id == IID_IDataObject)
        *interface = AskPictures<IDataObject>().Get();
    else
        return Find<IOleObject, IViewObject, IViewObject2, IPersist, IPersistStorage,
                    IOleInPlaceObject, IOleInPlaceActiveObject>(this, id, interface);
    return *interface;
}

template <class Interface>
Held<Interface> Embedded::AskPictures() {
    CLSID clsid;
    GetClassID(&clsid);
    if (!fPictures)
        ::CreateDataCache(GetDelegateUnknown(), clsid, IID_IUnknown, fPictures.ReceiveAny());
    return Held<Interface>::From(fPictures.Get());
}

HRESULT CopyText(const VString& text, OLECHAR** copy) {
    const std::u16string wide = text.GetUnicodeText();
    const size_t size = (wide.size() + 1) * sizeof *wide.data();
    *copy = static_cast<OLECHAR*>(::CoTaskMemAlloc(size));
    if (!*copy)
        return E_OUTOFMEMORY;
    std::memcpy(*copy, wide.c_str(), size);
    return S_OK;
}

// --- Its place ---

HRESULT Embedded::SetClientSite(IOleClientSite* site) {
    fSite = site;
    return S_OK;
}

HRESULT Embedded::GetClientSite(IOleClientSite** site) {
    *site = Held(fSite).Detach();
    return S_OK;
}

HRESULT Embedded::SetHostNames(const OLECHAR*, const OLECHAR* document) {
    fDocument = document;
    return S_OK;
}

HRESULT Embedded::GetMoniker(DWORD, DWORD, IMoniker** moniker) {
    *moniker = nullptr;
    return E_NOTIMPL;
}

HRESULT Embedded::GetClipboardData(DWORD, IDataObject** data) {
    *data = nullptr;
    return E_NOTIMPL;
}

HRESULT Embedded::EnumAdvise(IEnumSTATDATA** advices) {
    *advices = nullptr;
    return E_NOTIMPL;
}

HRESULT Embedded::Advise(IAdviseSink* sink, DWORD* connection) {
    fSink = sink;
    *connection = 1;
    return S_OK;
}

HRESULT Embedded::Unadvise(DWORD) {
    fSink.Clear();
    return S_OK;
}

HRESULT Embedded::GetMiscStatus(DWORD, DWORD* status) {
    *status = fDescription.status;
    return S_OK;
}

HRESULT Embedded::GetClassID(CLSID* clsid) {
    VOleWGUIDManager::VGUIDToGUID(fDescription.clsid, *clsid);
    return S_OK;
}

HRESULT Embedded::GetUserType(DWORD form, OLECHAR** text) {
    return CopyText(form == USERCLASSTYPE_SHORT ? fDescription.names.applicationShortName
                                                : fDescription.names.applicationFullName,
                    text);
}

HRESULT Embedded::EnumVerbs(IEnumOLEVERB** verbs) {
    CLSID clsid;
    GetClassID(&clsid);
    return ::OleRegEnumVerbs(clsid, verbs);
}

VVariant Embedded::GetAmbient(DISPID ambient) const {
    VVariant value;
    const auto answers = Held<IDispatch>::From(fSite.Get());
    DISPPARAMS none{};
    if (answers)
        answers->Invoke(ambient, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, &value, nullptr,
                        nullptr);
    return value;
}

// --- What it looks like ---

// Icons have a size of their own.
HRESULT Embedded::SetExtent(DWORD aspect, SIZE* himetric) {
    if (aspect != DVASPECT_CONTENT)
        return E_FAIL;
    fSize = *himetric;
    return S_OK;
}

HRESULT Embedded::GetExtent(DWORD aspect, SIZE* himetric) {
    return GetExtent(aspect, -1, nullptr, himetric);
}

HRESULT Embedded::GetExtent(DWORD aspect, LONG index, DVTARGETDEVICE* target, SIZE* himetric) {
    if (aspect != DVASPECT_CONTENT)
        return AskPictures<IViewObject2>()->GetExtent(aspect, index, target, himetric);
    *himetric = fSize;
    return S_OK;
}

HRESULT Embedded::Draw(DWORD aspect, LONG index, void* aspectInfo, DVTARGETDEVICE* target,
                       HDC targetDevice, HDC dc, const RECT* bounds, const RECT* metafileBounds,
                       BOOL (*goesOn)(ULONG_PTR), ULONG_PTR parameter) {
    if (aspect != DVASPECT_CONTENT)
        return AskPictures<IViewObject>()->Draw(aspect, index, aspectInfo, target, targetDevice, dc,
                                                bounds, metafileBounds, goesOn, parameter);
    VCanvas canvas(dc, false);
    const int level = canvas.Save();
    Paint(canvas, *bounds);
    canvas.Restore(level);
    return S_OK;
}

HRESULT Embedded::GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE** colors) {
    *colors = nullptr;
    return E_NOTIMPL;
}

HRESULT Embedded::SetAdvise(DWORD, DWORD, IAdviseSink* sink) {
    fViewSink = sink;
    return S_OK;
}

HRESULT Embedded::GetAdvise(DWORD*, DWORD*, IAdviseSink** sink) {
    *sink = Held(fViewSink).Detach();
    return S_OK;
}

void Embedded::Changed() {
    fIsChanged = true;
    if (const Held<IAdviseSink> sink = fViewSink)
        sink->OnViewChange(DVASPECT_CONTENT, -1);
}

// --- What is saved of it ---

HRESULT Embedded::InitNew(IStorage* storage) {
    return AskPictures<IPersistStorage>()->InitNew(storage);
}

HRESULT Embedded::Load(IStorage* storage) {
    AskPictures<IPersistStorage>()->Load(storage);
    Held<IStream> stream;
    STATSTG info;
    HRESULT result = storage->OpenStream(kContents, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0,
                                         stream.Receive());
    if (FAILED(result) || FAILED(result = stream->Stat(&info, STATFLAG_NONAME)))
        return result;
    std::string contents(info.cbSize.QuadPart, '\0');
    result = stream->Read(contents.data(), static_cast<ULONG>(contents.size()), nullptr);
    if (SUCCEEDED(result))
        SetContents(contents.c_str());
    fIsChanged = false;
    return result;
}

HRESULT Embedded::Save(IStorage* storage, BOOL sameAsLoad) {
    Held<IStream> stream;
    const VString contents = GetContents();
    HRESULT result = storage->CreateStream(
        kContents, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, 0, stream.Receive());
    if (SUCCEEDED(result))
        result = stream->Write(contents.GetAnsiText(), static_cast<ULONG>(contents.GetAnsiSize()),
                               nullptr);
    if (SUCCEEDED(result))
        result = AskPictures<IPersistStorage>()->Save(storage, sameAsLoad);
    if (SUCCEEDED(result) && sameAsLoad)
        fIsChanged = false;
    return result;
}

HRESULT Embedded::Close(DWORD saving) {
    const Held<IOleObject> self(this);
    InPlaceDeactivate();
    const Held<IOleClientSite> site = fSite;
    if (site && fIsChanged && saving != OLECLOSE_NOSAVE)
        site->SaveObject();
    if (fState == State::Open)
        EndWindow();
    if (site)
        site->OnShowWindow(FALSE);
    if (const Held<IAdviseSink> sink = fSink)
        sink->OnClose();
    return S_OK;
}

// --- What it is edited in ---
//
// Whatever the form is told may make it close the object. So each step is noted before it is told,
// and the next one only follows if it still holds.

HRESULT Embedded::DoVerb(LONG verb, MSG*, IOleClientSite* site, LONG, HWND, const RECT*) {
    const Held<IOleObject> self(this);
    switch (verb) {
    case OLEIVERB_INPLACEACTIVATE: return Activate(site) ? S_OK : S_FALSE;
    case OLEIVERB_UIACTIVATE: return Activate(site) && Edit() ? S_OK : S_FALSE;
    case OLEIVERB_PRIMARY:
    case OLEIVERB_SHOW: return (Activate(site) && Edit()) || Open() ? S_OK : S_FALSE;
    case OLEIVERB_OPEN: return Open() ? S_OK : S_FALSE;
    case OLEIVERB_HIDE:
        if (fState == State::Open)
            fWindow->SendMessage(VMessage(WM_CLOSE));  // as the person does
        return InPlaceDeactivate();
    default: return verb > 0 && Perform(verb) ? S_OK : E_NOTIMPL;
    }
}

bool Embedded::Activate(IOleClientSite* site) {
    if (fState != State::Closed)
        return fState != State::Open;
    const auto place = Held<IOleInPlaceSite>::From(site);
    if (!place || place->CanInPlaceActivate() != S_OK)
        return false;
    fPlace = place;
    fState = State::InPlace;
    place->OnInPlaceActivate();
    if (fState != State::InPlace)
        return false;

    RECT bounds, clip;
    OLEINPLACEFRAMEINFO info{.cb = sizeof info};
    HWND parent = nullptr;
    place->GetWindowContext(fFrame.Receive(), fDocumentWindow.Receive(), &bounds, &clip, &info);
    place->GetWindow(&parent);
    auto window = std::make_unique<VWindow>();
    // Tab goes on into the window with these styles.
    if (window->Create(VGetWindow(parent), bounds, "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN,
                       WS_EX_CONTROLPARENT)) {
        MakeEditorIn(std::move(window));
        return true;
    }
    InPlaceDeactivate();
    return false;
}

bool Embedded::Edit() {
    // The focus may be elsewhere in the form meanwhile.
    if (fState == State::Edited && fEditor)
        fEditor->SetFocus();
    if (fState != State::InPlace)
        return fState == State::Edited;
    fState = State::Edited;
    Held(fPlace)->OnUIActivate();
    if (fState != State::Edited)
        return false;
    if (const Held<IOleInPlaceFrame> frame = fFrame) {
        const std::u16string name =
            VString(fDescription.names.applicationShortName).GetUnicodeText();
        frame->SetActiveObject(this, name.c_str());
        if (const Held<IOleInPlaceUIWindow> document = fDocumentWindow)
            document->SetActiveObject(this, name.c_str());
        if (VPopupMenu* menu = GetMenu())
            ShowMenu(*frame.Get(), *menu);
        frame->SetBorderSpace(nullptr);
    }
    if (fEditor)
        fEditor->SetFocus();
    return fState == State::Edited;
}

void Embedded::ShowMenu(IOleInPlaceFrame& frame, VPopupMenu& menu) {
    OLEMENUGROUPWIDTHS widths{};
    fBar = ::CreateMenu();
    if (FAILED(frame.InsertMenus(fBar, &widths)))
        return;
    // The groups are the form's and the object's in turn: files, edit, containers, object, windows,
    // help.
    const int position = widths.width[0] + widths.width[2];
    ::InsertMenu(fBar, position, MF_BYPOSITION | MF_POPUP,
                 reinterpret_cast<UINT_PTR>(menu.GetHandle()), menu.GetText().GetAnsiText());
    widths.width[3] = 1;
    fBarDescription = ::OleCreateMenuDescriptor(fBar, &widths);
    fWindow->SetCurrentPopupMenu(&menu);
    frame.SetMenu(fBar, fBarDescription, fWindow->GetHandle());
}

void Embedded::HideMenu(IOleInPlaceFrame& frame) {
    frame.SetMenu(nullptr, nullptr, nullptr);
    if (!fBar)
        return;
    frame.RemoveMenus(fBar);
    ::OleDestroyMenuDescriptor(std::exchange(fBarDescription, nullptr));
    while (::RemoveMenu(fBar, 0, MF_BYPOSITION)) {
    }
    ::DestroyMenu(std::exchange(fBar, nullptr));
}

HRESULT Embedded::UIDeactivate() {
    if (fState != State::Edited)
        return S_OK;
    const Held<IOleObject> self(this);
    fState = State::InPlace;
    if (const Held<IOleInPlaceFrame> frame = fFrame) {
        HideMenu(*frame.Get());
        frame->SetActiveObject(nullptr, nullptr);
        if (const Held<IOleInPlaceUIWindow> document = fDocumentWindow)
            document->SetActiveObject(nullptr, nullptr);
    }
    Held(fPlace)->OnUIDeactivate(FALSE);
    return S_OK;
}

HRESULT Embedded::InPlaceDeactivate() {
    const Held<IOleObject> self(this);
    UIDeactivate();
    if (fState != State::InPlace)
        return S_OK;
    EndWindow();
    fFrame.Clear();
    fDocumentWindow.Clear();
    if (const Held<IOleInPlaceSite> place = std::move(fPlace))
        place->OnInPlaceDeactivate();
    return S_OK;
}

bool Embedded::Open() {
    const Held<IOleObject> self(this);
    if (fState == State::Open)
        return fWindow->BringToTop();
    InPlaceDeactivate();
    VString title;
    title.Sprintf(fDocument.GetEmpty() ? "%s" : "%s in %s", fDescription.names.applicationShortName,
                  fDocument.GetAnsiText());
    auto window = std::make_unique<VForm>();
    if (fState != State::Closed ||
        !window->Create(nullptr, VRect(200, 160, 360, 280), title.GetAnsiText()))
        return false;
    fState = State::Open;
    window->SetEventHandler(CloseEvent, this, &Embedded::OwnWindowClosing);
    window->SetEventHandler(DestroyEvent, this, &Embedded::OwnWindowClosed);
    MakeEditorIn(std::move(window));
    if (const Held<IOleClientSite> site = fSite)
        site->OnShowWindow(TRUE);
    return fState == State::Open && fEditor->SetFocus();
}

// True keeps it open.
bool Embedded::OwnWindowClosing(VWindow* window, VEventData*) {
    const Held<IOleObject> self(this);
    const Held<IOleClientSite> site = fSite;
    const HRESULT result = fIsChanged && site ? site->SaveObject() : S_OK;
    if (SUCCEEDED(result))
        return false;
    const char* question = result == STG_E_SHAREVIOLATION
                               ? "It was changed elsewhere meanwhile. Close this without saving?"
                               : "This can't be saved. Close it anyway?";
    window->BringToTop();  // its form may lie above it
    return VMessageBox::Message(window, VMessageBoxLevel::Question, VMessageBoxButton::YesNo,
                                fDescription.names.applicationShortName, question,
                                VMessageBoxDefaultButton::Second) != VMessageBoxReturn::Yes;
}

bool Embedded::OwnWindowClosed(VWindow*, VEventData*) {
    const Held<IOleObject> self(this);
    if (fState != State::Open)
        return false;
    fState = State::Closed;
    if (const Held<IOleClientSite> site = fSite) {
        if (fIsChanged)
            site->SaveObject();
        site->OnShowWindow(FALSE);
    }
    return false;
}

void Embedded::MakeEditorIn(std::unique_ptr<VWindow> window) {
    fWindow = std::move(window);
    fEditor = MakeEditor(*fWindow);
    fEditor->ChangeStyle(WS_TABSTOP, true);
    fEditor->SetEventHandler(GotFocusEvent, this, &Embedded::FocusChanged);
    fEditor->SetEventHandler(LostFocusEvent, this, &Embedded::FocusChanged);
    fWindow->SetEventHandler(ResizeEvent, this, &Embedded::Resized);
    fWindow->SetEventHandler(PaintEvent, this, &Embedded::Painting);
    Resized(nullptr, nullptr);
}

void Embedded::EndWindow() {
    fState = State::Closed;
    const auto editor = std::move(fEditor), window = std::move(fWindow);
}

bool Embedded::Resized(VWindow*, VEventData*) {
    if (!fEditor)
        return false;
    fEditor->Move(GetEditorPlace(fWindow->GetClientRectangle()));
    // What they show depends on their size.
    fWindow->Invalidate(false);
    fEditor->Invalidate(false);
    return false;
}

bool Embedded::Painting(VWindow*, VPaintEventData* data) {
    Paint(*data->canvas, fWindow->GetClientRectangle());
    return true;
}

// By a click or by Tab, of which nobody else knows.
bool Embedded::FocusChanged(VWindow*, VEventData* data) {
    const Held<IOleObject> self(this);
    const bool isGot = data->eventID == GotFocusEvent;
    if (isGot)
        Edit();
    if (const auto site = Held<IOleControlSite>::From(fSite.Get()))
        site->OnFocus(isGot);
    return false;
}

HRESULT Embedded::GetWindow(HWND* window) {
    *window = fWindow && fState != State::Open ? fWindow->GetHandle() : nullptr;
    return *window ? S_OK : E_FAIL;
}

HRESULT Embedded::SetObjectRects(const RECT* place, const RECT*) {
    if (fWindow && fState != State::Open)
        fWindow->Move(*place);
    return S_OK;
}

// Escape ends the editing of those that aren't always active.
HRESULT Embedded::TranslateAccelerator(MSG* message) {
    if (message->message == WM_KEYDOWN && message->wParam == VK_ESCAPE &&
        !(fDescription.status & OLEMISC_ACTIVATEWHENVISIBLE))
        return UIDeactivate();
    VPopupMenu* menu = GetMenu();
    const HACCEL keys = menu ? menu->GetAcceleratorTable().GetHandle() : nullptr;
    return keys && fWindow && ::TranslateAccelerator(fWindow->GetHandle(), keys, message) ? S_OK
                                                                                          : S_FALSE;
}

// --- The registry ---

static void Register(const VString& key, const char* value) {
    VRegistryKey opened;
    if (opened.Create(HKEY_CLASSES_ROOT, key))
        opened.SetStringValue("", value);
}

bool EmbeddedRegistryData::Register(VApplication*) {
    VString id, key, value;
    if (!VOleWGUIDManager::VGUIDToVString(iid, id))
        return false;
    for (int verb = 0; verb < 4 && fDescription.verbs[verb]; ++verb) {
        key.Sprintf("CLSID\\%s\\Verb\\%d", id.GetAnsiText(), verb);
        value.Sprintf("%s,0,2", fDescription.verbs[verb]);
        ::Register(key, value.GetAnsiText());
    }
    value.Sprintf("%u", fDescription.status);
    ::Register("CLSID\\" + id + "\\MiscStatus", value.GetAnsiText());
    if (fDescription.fileType)
        ::Register(fDescription.fileType, fDescription.names.progID);
    return true;
}

// The rest goes with the class.
bool EmbeddedRegistryData::Unregister(VApplication*) {
    VRegistryKey classes;
    if (fDescription.fileType && classes.Open(HKEY_CLASSES_ROOT, "", KEY_ALL_ACCESS))
        classes.Delete(fDescription.fileType);
    return true;
}

// --- The shared object ---

static VOleDLLApplication application;

VApplication& GetModuleApplication() {
    return application;
}

BOOL DllMain(HINSTANCE instance, DWORD reason, void* reserved) {
    return application.EntryPoint(instance, reason, reserved);
}

extern "C" {

HRESULT DllRegisterServer() {
    return application.DllRegisterServer();
}

HRESULT DllUnregisterServer() {
    return application.DllUnregisterServer();
}

HRESULT DllGetClassObject(REFCLSID clsid, REFIID iid, void** object) {
    return application.DllGetClassObject(clsid, iid, object);
}

HRESULT DllCanUnloadNow() {
    return application.DllCanUnloadNow();
}
}
