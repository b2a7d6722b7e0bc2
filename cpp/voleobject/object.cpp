// What a VOleObject is, and the settings that it keeps itself.
#include <utility>

#include "vguid.h"
#include "vole/objects.h"
#include "voleapplication.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

VOleObject::VOleObject() : fObject(new VOleEmbeddedObject(*this)) {
    VOleInitialize();
    VOleApplicationObject::OleApplicationInitialize();
}

VOleObject::~VOleObject() {
    RemoveOwnEventHandlers();
    fObject->End();
    VOleApplicationObject::OleApplicationUnInitialize();
    VOleUnInitialize();
}

bool VOleObject::Destroy() {
    if (!GetOpened())
        return false;
    fObject->Close(true);
    return true;
}

// --- The object ---

bool VOleObject::GetOpened() const {
    return fObject->IsOpen();
}

VOleContainer* VOleObject::GetOleContainer() const {
    VOleIContainer* document = fObject->GetDocument();
    return document && GetOpened() ? &document->GetOwner() : nullptr;
}

unsigned long VOleObject::GetObjectID() const {
    return fObject->GetNumber();
}

VString VOleObject::GetClass() const {
    return fObject->fClassName.GetEmpty() ? GetObjectClassID() : fObject->fClassName;
}

VString VOleObject::GetObjectClassID() const {
    VString id;
    if (GetOpened())
        VOleWGUIDManager::GUIDToVString(fObject->fClassID, id);
    return id;
}

VString VOleObject::GetUserType(VOleUserType form) const {
    const Held<IOleObject> object = fObject->fOleObject;
    OLECHAR* text = nullptr;
    if (!object || FAILED(object->GetUserType(static_cast<DWORD>(form), &text)))
        return VString();
    const VString type = text;
    ::CoTaskMemFree(text);
    return type;
}

IUnknown* VOleObject::GetObjectInterface() const {
    return Held(fObject->fObject).Detach();
}

VOleObject::operator IDispatch*() const {
    return Held<IDispatch>::From(fObject->GetObject()).Detach();
}

bool VOleObject::GetUsingAutomation() const {
    return static_cast<bool>(fHelper);
}

// --- Links ---

bool VOleObject::GetLinked() const {
    return fObject->IsLinked();
}

bool VOleObject::GetModified() const {
    return VOleIsModified(fObject->GetObject());
}

bool VOleObject::GetHotLink() {
    if (GetLinked())
        fObject->SetFlag(kHotLink, VOleFollowsSource(fObject->GetObject()));
    return fObject->HasFlag(kHotLink);
}

bool VOleObject::SetHotLink(bool hot) {
    fObject->SetFlag(kHotLink, hot);
    if (GetLinked())
        VOleSetFollowsSource(fObject->GetObject(), hot);
    return true;
}

bool VOleObject::UpdateLink() {
    const Held<IOleObject> object = fObject->fOleObject;
    const Guard self(*this);
    if (!object)
        return false;
    if (object->IsUpToDate() == S_OK)
        return true;
    if (FAILED(object->Update()) || !self || !GetOpened())
        return false;
    fObject->TakeMembers();
    return Repaint();
}

bool VOleObject::BreakLink() {
    const auto link = Held<IOleLink>::From(fObject->GetObject());
    const Guard self(*this);
    if (!link)
        return false;
    link->SetSourceMoniker(nullptr, CLSID_NULL);
    if (self && GetOpened()) {
        fObject->fKind = ObjectKind::Picture;
        fObject->GetDocument()->SetDirty();
    }
    return true;
}

// --- What its class says about it ---

bool VOleObject::GetInsideOut() const {
    return GetAllowInplaceActive() && fObject->HasStatus(OLEMISC_INSIDEOUT);
}

bool VOleObject::GetActivateWhenVisible() const {
    return GetAllowInplaceActive() && GetAlignable();
}

bool VOleObject::GetInvisibleAtRuntime() const {
    return fObject->HasStatus(OLEMISC_INVISIBLEATRUNTIME);
}

bool VOleObject::GetActsLikeButton() const {
    return fObject->HasStatus(OLEMISC_ACTSLIKEBUTTON | OLEMISC_SETCLIENTSITEFIRST);
}

bool VOleObject::GetActsLikeLabel() const {
    return fObject->HasStatus(OLEMISC_ACTSLIKELABEL);
}

bool VOleObject::GetNoUIActivate() const {
    return fObject->HasStatus(OLEMISC_NOUIACTIVATE);
}

bool VOleObject::GetAlignable() const {
    return fObject->HasStatus(OLEMISC_ALIGNABLE | OLEMISC_ACTIVATEWHENVISIBLE);
}

bool VOleObject::GetSimpleFrame() const {
    return fObject->HasStatus(OLEMISC_SIMPLEFRAME);
}

bool VOleObject::GetIMEMode() const {
    return fObject->HasStatus(OLEMISC_IMEMODE);
}

// --- Settings ---

void VOleEmbeddedObject::SetFlag(ObjectFlags flag, bool on) {
    if (HasFlag(flag) == on)
        return;
    fFlags ^= flag;
    if (IsOpen())
        fDocument->SetDirty();
}

bool VOleObject::SetRemoteHost(const VString& host) {
    fRemoteHost = host;
    return true;
}

bool VOleObject::SetDisplayName(const VString& name) {
    fDisplayName = name;
    fObject->AmbientChanged(VAmbientID::DisplayName);
    return true;
}

bool VOleObject::SetDisplayAsDefault(bool isDefault) {
    fDisplayAsDefault = isDefault;
    return true;
}

bool VOleObject::GetDraggable() const {
    return GetOpened() && fObject->HasFlag(kDraggable);
}

bool VOleObject::SetDraggable(bool draggable) {
    fObject->SetFlag(kDraggable, draggable);
    return true;
}

bool VOleObject::GetClippable() const {
    return GetOpened() && fObject->HasFlag(kClippable);
}

bool VOleObject::SetClippable(bool clippable) {
    fObject->SetFlag(kClippable, clippable);
    return true;
}

bool VOleObject::GetAutoVerbMenu() const {
    return fObject->HasFlag(kVerbMenu);
}

bool VOleObject::SetAutoVerbMenu(bool show) {
    fObject->SetFlag(kVerbMenu, show);
    return true;
}

// --- Its window ---

static void SetStyleBit(HWND window, VStyle bit, bool on) {
    if (!window)
        return;
    const LONG_PTR style = ::GetWindowLong(window, GWL_STYLE);
    ::SetWindowLong(window, GWL_STYLE, on ? style | bit : style & ~LONG_PTR{bit});
}

bool VOleObject::SetTabStop(bool stop) {
    fTabStop = stop;
    SetStyleBit(GetInplaceWindowHandle(), WS_TABSTOP, stop);
    return true;
}

bool VOleObject::SetTabGroup(bool group) {
    fTabGroup = group;
    SetStyleBit(GetInplaceWindowHandle(), WS_GROUP, group);
    return true;
}

bool VOleObject::SetDefaultDialogCode(unsigned long code) {
    fDefaultDialogCode = code;
    return true;
}

bool VOleObject::GetFocus() const {
    const HWND window = GetInplaceWindowHandle(), focus = ::GetFocus();
    return window && (focus == window || ::IsChild(window, focus));
}

// The object knows which of its windows is for keys.
bool VOleObject::SetFocus(bool focus) {
    if (!focus)
        ::SetFocus(nullptr);
    else if (GetInplaceWindowHandle() && !GetFocus())
        DoVerb(VOleObjectVerb::UIActivate);
    return true;
}
