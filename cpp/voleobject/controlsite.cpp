// What controls tell and ask their site, their ambient properties included.
#include "vcolor.h"
#include "vfont.h"
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "volefont.h"
#include "vvariant.h"

using platform::Held;

// --- As the site of a control ---

HRESULT Site::OnControlInfoChanged() {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    object->UpdateControlInfo();
    return S_OK;
}

HRESULT Site::LockInPlaceActive(BOOL lock) {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    auto& inplace = object->fInplace;
    if (!inplace || !inplace->object)
        return S_FALSE;
    if (lock)
        ++inplace->locks;
    else if (inplace->locks && !--inplace->locks && inplace->isEndDue)
        object->DeactivateInplace(true);
    return S_OK;
}

// Both values are distances from the object's corner.
HRESULT Site::TransformCoords(POINTL* himetric, POINTF* container, DWORD flags) {
    if (!himetric || !container)
        return E_POINTER;
    const bool toPixels = flags & XFORMCOORDS_HIMETRICTOCONTAINER;
    RECT rect{};
    rect.right = toPixels ? himetric->x : static_cast<LONG>(container->x);
    rect.bottom = toPixels ? himetric->y : static_cast<LONG>(container->y);
    VOleConvertRectHimetric(&rect, nullptr, toPixels);
    if (toPixels)
        *container = {static_cast<float>(rect.right), static_cast<float>(-rect.bottom)};
    else
        *himetric = {rect.right, -rect.bottom};
    return S_OK;
}

HRESULT Site::OnFocus(BOOL gotFocus) {
    if (!fOwner)
        return E_UNEXPECTED;
    if (!gotFocus && GetObject())
        GetObject()->GetDocument()->PostFocusChange();
    VFocusEventData data;
    fOwner->CallEventHandler(gotFocus ? GotFocusEvent : LostFocusEvent, fOwner, &data);
    return S_OK;
}

// --- Properties ---

HRESULT Site::OnChanged(DISPID property) {
    if (!fOwner)
        return E_UNEXPECTED;
    VPropertyEventData data;
    data.dispid = property;
    fOwner->CallEventHandler(PropertyChangedEvent, fOwner, &data);
    return S_OK;
}

HRESULT Site::OnRequestEdit(DISPID property) {
    if (!fOwner)
        return E_UNEXPECTED;
    VPropertyEventData data;
    data.dispid = property;
    long isAllowed = 1;
    fOwner->CallEventHandler(PropertyRequestEditEvent, fOwner, &data, &isAllowed);
    return isAllowed ? S_OK : S_FALSE;
}

// --- Messages of controls with others in them ---

static VSimpleFrameSiteEventData GetFrameData(HWND window, UINT message, WPARAM wParam,
                                              LPARAM lParam, LRESULT result, DWORD cookie) {
    VSimpleFrameSiteEventData data;
    data.message.window = window;
    data.message.message = message;
    data.message.wParam = wParam;
    data.message.lParam = lParam;
    data.result = result;
    data.cookie = cookie;
    return data;
}

HRESULT Site::PreMessageFilter(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                               LRESULT* result, DWORD* cookie) {
    if (!result || !cookie)
        return E_POINTER;
    if (!fOwner)
        return E_UNEXPECTED;
    auto data = GetFrameData(window, message, wParam, lParam, *result, 0);
    const bool isHandled =
        fOwner->CallEventHandler(SimpleFramePreMessageFilterEvent, fOwner, &data);
    *result = data.result;
    *cookie = data.cookie;
    return isHandled ? S_FALSE : S_OK;
}

HRESULT Site::PostMessageFilter(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                LRESULT* result, DWORD cookie) {
    if (!result)
        return E_POINTER;
    if (!fOwner)
        return E_UNEXPECTED;
    auto data = GetFrameData(window, message, wParam, lParam, *result, cookie);
    fOwner->CallEventHandler(SimpleFramePostMessageFilterEvent, fOwner, &data);
    *result = data.result;
    return S_OK;
}

// --- Ambient properties ---

static void Answer(VARIANT& result, bool value) {
    result.vt = VT_BOOL;
    result.boolVal = value;  // 1 here, not -1
}

static void Answer(VARIANT& result, const VColor& color) {
    result.vt = VT_I4;
    result.lVal = color.GetRGB();
}

static IDispatch* GetFormFont(VForm& form) {
    VFont font = form.GetFont(true);
    if (!font.GetValid())
        font = VFont(VFStockFont::System);
    return const_cast<IDispatch*>(VIFont(font).GetIDispatch());
}

HRESULT Site::Invoke(DISPID id, REFIID reserved, LCID, WORD flags, DISPPARAMS*, VARIANT* result,
                     EXCEPINFO*, UINT*) {
    const VOleEmbeddedObject* object = GetObject();
    const VOleIContainer* document = object ? object->GetDocument() : nullptr;
    VForm* form = document ? document->GetForm() : nullptr;
    if (!form)
        return DISP_E_MEMBERNOTFOUND;
    if (!(reserved == IID_NULL))
        return E_INVALIDARG;
    if (!(flags & DISPATCH_PROPERTYGET))
        return DISP_E_MEMBERNOTFOUND;
    VVariant unused;
    VARIANT& answer = result ? *result : unused;
    ::VariantInit(&answer);
    const VOleContainer& container = document->GetOwner();
    const bool isSelectable = container.GetDesignMode() && fOwner->GetDrawSelectHandles();
    switch (static_cast<VAmbientID>(id)) {
    case VAmbientID::BackColor: Answer(answer, form->GetBackColor(true)); break;
    case VAmbientID::ForeColor: Answer(answer, form->GetForeColor(true)); break;
    case VAmbientID::DisplayName:
        answer.vt = VT_BSTR;
        answer.bstrVal = ::SysAllocString(fOwner->GetDisplayName().GetUnicodeText());
        break;
    case VAmbientID::Font:
        answer.pdispVal = GetFormFont(*form);
        if (!answer.pdispVal)
            return DISP_E_MEMBERNOTFOUND;
        answer.vt = VT_DISPATCH;
        break;
    case VAmbientID::LocaleID:
        answer.vt = VT_I4;
        answer.lVal = static_cast<LONG>(container.GetLocaleID());
        break;
    case VAmbientID::MessageReflect: Answer(answer, false); break;
    case VAmbientID::UserMode: Answer(answer, container.GetUserMode()); break;
    case VAmbientID::UIDead: Answer(answer, container.GetUIDead()); break;
    case VAmbientID::ShowGrabHandles:
    case VAmbientID::ShowHatching: Answer(answer, isSelectable); break;
    case VAmbientID::DisplayAsDefault: Answer(answer, fOwner->GetDisplayAsDefault()); break;
    case VAmbientID::SupportsMnemonics:
    case VAmbientID::AutoClip: Answer(answer, true); break;
    default: return DISP_E_MEMBERNOTFOUND;
    }
    return S_OK;
}
