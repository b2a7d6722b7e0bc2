// The life of a container, its settings, and the process's list of those with a document.
#include <algorithm>
#include <mutex>
#include <utility>

#include "vapplication.h"
#include "vole/creation.h"
#include "voleapplication.h"
#include "volecontainer/document.h"
#include "volecontainer/formwindow.h"
#include "vwindowevent.h"
#include "winbase.h"
#include "winnls.h"
#include "winuser.h"

using platform::Held;

static constexpr char kTitle[] = "Vantrel OLE Container";

// What hidden windows are sent.
enum HiddenMessage : unsigned int { kPaintForm = WM_USER, kUpdateHostNames, kFollowFocus };

// --- The process's containers ---

namespace {

struct Entry {
    VOleContainer* container;
    HWND window;  // the hidden one
    DWORD thread;
};

struct Registry {
    std::mutex mutex;
    std::vector<Entry> entries;
    VString title;
};

Registry& GetRegistry() {
    static auto& registry = *new Registry;
    return registry;
}

}  // namespace

bool VOleContainer::AddContainer(VOleContainer* container) {
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    if (!container || std::ranges::count(registry.entries, container, &Entry::container))
        return false;
    registry.entries.push_back(
        {container, container->fDocument->fHiddenWindow, ::GetCurrentThreadId()});
    return true;
}

bool VOleContainer::RemoveContainer(VOleContainer* container) {
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    return std::erase_if(registry.entries,
                         [&](const Entry& entry) { return entry.container == container; });
}

VString VOleContainer::GetApplicationTitle() {
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    return registry.title;
}

// The documents of other threads hear of it when those handle messages.
bool VOleContainer::SetApplicationTitle(const VString& title) {
    if (VOleApplicationObject* application = VOleApplicationObject::GetOleApplicationObject())
        application->SetApplicationTitle(title);
    Registry& registry = GetRegistry();
    std::unique_lock lock(registry.mutex);
    registry.title = title;
    const std::vector<Entry> entries = registry.entries;
    lock.unlock();
    for (const Entry& entry : entries)
        if (entry.thread == ::GetCurrentThreadId())
            ::SendMessage(entry.window, kUpdateHostNames, 0, 0);
        else
            ::PostMessage(entry.window, kUpdateHostNames, 0, 0);
    return true;
}

static void TellDocumentsOf(const VForm& form, void (VOleIContainer::*news)()) {
    Registry& registry = GetRegistry();
    std::unique_lock lock(registry.mutex);
    std::vector<VLink<VOleIContainer>> documents;
    for (const Entry& entry : registry.entries)
        if (entry.thread == ::GetCurrentThreadId())
            documents.emplace_back(entry.container->IContainer());
    lock.unlock();
    for (const VLink<VOleIContainer>& document : documents)
        if (document && document->GetForm() == &form)
            (document->*news)();
}

void LeaveFormWindow(const VForm& form) {
    TellDocumentsOf(form, &VOleIContainer::LeaveWindow);
}

void EnterFormWindow(const VForm& form) {
    TellDocumentsOf(form, &VOleIContainer::EnterWindow);
}

// --- The document's life ---

VOleIContainer::VOleIContainer(VOleContainer& owner, VForm* form)
    : fOwner(owner), fForm(form), fFrame(new Frame(form)), fLocale(::GetUserDefaultLCID()) {
    if (form)
        form->SetEventHandlerList(GetFormHandlers(), this);
}

VOleIContainer::~VOleIContainer() {
    if (fForm)
        fForm->RemoveEventHandlerList(GetFormHandlers(), this);
    if (fHiddenWindow)
        ::DestroyWindow(fHiddenWindow);
    fFrame->SetActiveObject(nullptr, nullptr);  // an object that keeps the frame would keep itself
}

const VEventHandlerList* VOleIContainer::GetFormHandlers() {
    static const VEventHandlerList handlers[] = {
        {ResizeEvent, &VOleIContainer::HandleResize},
        {PaintEvent, &VOleIContainer::HandlePaint},
        {LeftButtonDoubleEvent, &VOleIContainer::HandleMouse},
        {LeftButtonDownEvent, &VOleIContainer::HandleMouse},
        {LeftButtonUpEvent, &VOleIContainer::HandleMouse},
        {MiddleButtonDoubleEvent, &VOleIContainer::HandleMouse},
        {MiddleButtonDownEvent, &VOleIContainer::HandleMouse},
        {MiddleButtonUpEvent, &VOleIContainer::HandleMouse},
        {RightButtonDoubleEvent, &VOleIContainer::HandleMouse},
        {RightButtonDownEvent, &VOleIContainer::HandleMouse},
        {RightButtonUpEvent, &VOleIContainer::HandleMouse},
        {MouseMoveEvent, &VOleIContainer::HandleMouse},
        {ContextMenuEvent, &VOleIContainer::HandleContextMenu},
        {CharacterPressEvent, &VOleIContainer::HandleCharacter},
        {DestroyEvent, &VOleIContainer::HandleDestroy},
        {},
    };
    return handlers;
}

VOleContainer::VOleContainer(VForm* form) : fDocument(new VOleIContainer(*this, form)) {
    VOleInitialize();
    VOleApplicationObject::OleApplicationInitialize();
}

VOleContainer::~VOleContainer() {
    UninitializeContainer();
    VOleApplicationObject::OleApplicationUnInitialize();
    VOleUnInitialize();
}

bool VOleContainer::UninitializeContainer() {
    VOleIContainer& document = *fDocument;
    const VEventGenerator::Guard self(document);
    RemoveContainer(this);
    document.Close();
    if (self)
        UninstallMsgFilter(true);
    return true;
}

bool VOleIContainer::Open() {
    const Guard self(*this);
    Close();
    if (!self || !CreateHiddenWindow())
        return false;
    const Held<IStorage> storage = MakeScratchStorage();
    if (!storage) {
        VOleShowError(kTitle, "Could not create scratch storage.");
        return false;
    }
    ::WriteClassStg(storage.Get(), kDocumentClass);
    fStorage = storage;
    fIsDirty = fIsLoading = false;
    RegisterDropTarget();
    return true;
}

void VOleIContainer::Close() {
    if (!IsOpen())
        return;
    const Guard self(*this);
    LeaveWindow();
    if (self)
        fOwner.DestroyObjects(false);
    if (!self)
        return;
    fStorage.Clear();
    fFile = VString();
    fIsFileUnread = false;
    if (fForm && fForm->GetValid())
        fForm->Invalidate(true);
}

// The document stays, to be saved afterwards.
bool VOleIContainer::HandleDestroy(VWindow*, VEventData*) {
    LeaveWindow();
    return false;
}

void VOleIContainer::LeaveWindow() {
    const Guard self(*this);
    if (VOleObject* active = fFrame->GetOwner())  // perhaps of another container
        active->DeactivateInplaceObject(true);
    if (!self)
        return;
    RevokeDropTarget();
    ForEachObject([](VOleEmbeddedObject& object) { object.DeactivateInplace(true); });
}

void VOleIContainer::EnterWindow() {
    RegisterDropTarget();
    ForEachObject([](VOleEmbeddedObject& object) { object.ActivateWhenVisible(); });
}

// --- The hidden window ---

bool VOleIContainer::CreateHiddenWindow() {
    if (fHiddenWindow)
        return true;
    const HINSTANCE module = VApplication::GetLibraryModule().GetHandle();
    const VString name = VWindow::GetRegisteredClassName("VOLE");
    static const ATOM once = [&] {
        WNDCLASS window = {};
        window.lpfnWndProc = &ProcessHiddenMessage;
        window.cbWndExtra = sizeof(VOleIContainer*);
        window.hInstance = module;
        window.lpszClassName = name.GetAnsiText();
        return ::RegisterClass(&window);
    }();
    static_cast<void>(once);
    fHiddenWindow = ::CreateWindowEx(WS_EX_NOPARENTNOTIFY, name.GetAnsiText(), nullptr, 0, 0, 0, 0,
                                     0, nullptr, nullptr, module, nullptr);
    if (fHiddenWindow)
        ::SetWindowLong(fHiddenWindow, 0, reinterpret_cast<LONG_PTR>(this));
    return fHiddenWindow;
}

LRESULT VOleIContainer::ProcessHiddenMessage(HWND window, UINT message, WPARAM wParam,
                                             LPARAM lParam) {
    auto* document = reinterpret_cast<VOleIContainer*>(::GetWindowLong(window, 0));
    const HWND form = document ? document->GetFormWindow() : nullptr;
    switch (form ? message : 0) {
    case WM_SETFOCUS: ::SetFocus(form); return 0;
    case kPaintForm:
        document->OrderWindows();
        ::UpdateWindow(form);
        return 0;
    case kUpdateHostNames: document->UpdateHostNames(); return 0;
    case kFollowFocus: document->FollowFocus(); return 0;
    }
    return ::DefWindowProc(window, message, wParam, lParam);
}

void VOleIContainer::PostUpdate() {
    MSG waiting;
    if (fHiddenWindow &&
        !::PeekMessage(&waiting, fHiddenWindow, kPaintForm, kPaintForm, PM_NOREMOVE))
        ::PostMessage(fHiddenWindow, kPaintForm, 0, 0);
}

void VOleIContainer::PostFocusChange() {
    if (fHiddenWindow)
        ::PostMessage(fHiddenWindow, kFollowFocus, 0, 0);
}

// An object has its menus until the person goes on elsewhere in the same window.
void VOleIContainer::FollowFocus() {
    VOleObject* active = GetFrame().GetOwner();
    if (active && Contains(active) && ::GetFocus() && !active->GetFocus() &&
        ::IsChild(::GetActiveWindow(), active->GetInplaceWindowHandle()))
        active->DeactivateInplaceObject(false);
}

// --- Settings ---

VString VOleContainer::GetDocFile() const {
    return fDocument->fFile;
}

bool VOleContainer::GetDirty() const {
    return fDocument->fIsDirty;
}

VString VOleContainer::GetDocumentTitle() const {
    return fDocument->fTitle;
}

bool VOleContainer::SetDocumentTitle(const VString& title) {
    fDocument->fTitle = title;
    fDocument->UpdateHostNames();
    return true;
}

void VOleIContainer::UpdateHostNames() {
    ForEachObject([](VOleEmbeddedObject& object) { object.SetHostNames(); });
}

bool VOleContainer::GetAllowInplaceActive() const {
    return fDocument->fIsInplaceAllowed;
}

bool VOleContainer::SetAllowInplaceActive(bool allow) {
    const bool isOpen = fDocument->IsOpen();
    if (std::exchange(fDocument->fIsInplaceAllowed, allow) != allow)
        fDocument->ForEachObject([&](VOleEmbeddedObject& object) {
            if (allow)
                object.ActivateWhenVisible();
            else
                object.DeactivateInplace(true);
        });
    return isOpen;
}

bool VOleContainer::GetNegotiateMenus() const {
    return fDocument->fFrame->NegotiatesMenus();
}

bool VOleContainer::SetNegotiateMenus(bool negotiate) {
    fDocument->fFrame->SetNegotiatesMenus(negotiate);
    return true;
}

bool VOleContainer::GetShowObjectType() const {
    return fDocument->fShowsTypes;
}

bool VOleContainer::SetShowObjectType(bool show) {
    if (std::exchange(fDocument->fShowsTypes, show) != show)
        fDocument->ForEachObject([&](VOleEmbeddedObject& object) { object.Invalidate(); });
    return true;
}

bool VOleContainer::GetDisableOleDragDrop() const {
    return fDocument->fIsDragDropDisabled;
}

bool VOleContainer::SetDisableOleDragDrop(bool disable) {
    fDocument->fIsDragDropDisabled = disable;
    return true;
}

// --- What controls ask about ---

bool VOleContainer::GetDesignMode() const {
    return fDocument->fIsDesigned;
}

bool VOleContainer::SetDesignMode(bool design) {
    if (std::exchange(fDocument->fIsDesigned, design) == design)
        return true;
    VOleIContainer& document = *fDocument;
    const VEventGenerator::Guard self(document);
    const VAmbientID changed[] = {VAmbientID::ShowGrabHandles, VAmbientID::ShowHatching,
                                  VAmbientID::UserMode};
    AmbientsChanged(changed, std::size(changed));
    if (self)
        document.ForEachObject([](VOleEmbeddedObject& object) { object.OnDesignModeChanged(); });
    return true;
}

unsigned long VOleContainer::GetLocaleID() const {
    return fDocument->fLocale;
}

bool VOleContainer::SetLocaleID(unsigned long locale) {
    fDocument->fLocale = locale;
    AmbientChanged(VAmbientID::LocaleID);
    return true;
}

bool VOleContainer::GetUIDead() const {
    return fDocument->fIsUIDead;
}

bool VOleContainer::SetUIDead(bool dead) {
    fDocument->fIsUIDead = dead;
    AmbientChanged(VAmbientID::UIDead);
    return true;
}

bool VOleContainer::GetShowGrabHandles() const {
    return fDocument->fShowsGrabHandles;
}

bool VOleContainer::SetShowGrabHandles(bool show) {
    fDocument->fShowsGrabHandles = show;
    AmbientChanged(VAmbientID::ShowGrabHandles);
    return true;
}

bool VOleContainer::GetShowHatching() const {
    return fDocument->fShowsHatching;
}

bool VOleContainer::SetShowHatching(bool show) {
    fDocument->fShowsHatching = show;
    AmbientChanged(VAmbientID::ShowHatching);
    return true;
}

void VOleContainer::AmbientChanged(VAmbientID ambient) {
    AmbientsChanged(&ambient, 1);
}

void VOleContainer::AmbientsChanged(const VAmbientID* ambients, int count) {
    if (!ambients)
        return;
    fDocument->ForEachObject([&](VOleEmbeddedObject& object) {
        const VEventGenerator::Guard lives(object.GetOwner());
        for (int i = 0; i < count && lives; ++i)
            object.AmbientChanged(ambients[i]);
    });
}
