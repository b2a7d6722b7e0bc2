// Objects that are shown as icons.
#include "vole/tools.h"
#include "volecontainer/document.h"

using platform::Held;

// The chosen icon with the name of the class, otherwise the class's own.
HGLOBAL VOleEmbeddedObject::MakeIconPicture() const {
    if (!fIcon.GetHandle())
        return ::OleGetIconOfClass(fClassID, nullptr, true);
    OLECHAR* label = nullptr;
    ::OleRegGetUserType(fClassID, USERCLASSTYPE_FULL, &label);
    const HGLOBAL picture = ::OleMetafilePictFromIconAndLabel(fIcon.GetHandle(), label, nullptr, 0);
    ::CoTaskMemFree(label);
    return picture;
}

// Has the object keep an icon for when it is drawn as one.
bool VOleEmbeddedObject::KeepIcon(HGLOBAL icon) {
    const auto cache = Held<IOleCache>::From(fObject.Get());
    if (!cache)
        return false;
    const VEventGenerator::Guard self(fOwner);
    const HGLOBAL own = icon ? nullptr : MakeIconPicture();
    FORMATETC format{CF_METAFILEPICT, nullptr, DVASPECT_ICON, -1, TYMED_MFPICT};
    STGMEDIUM medium{};
    medium.tymed = TYMED_MFPICT;
    medium.hMetaFilePict = icon ? icon : own;
    DWORD connection;
    cache->Cache(&format, ADVF_NODATA, &connection);
    const bool isKept = medium.hMetaFilePict && SUCCEEDED(cache->SetData(&format, &medium, false));
    VOleFreePicture(own);
    return self && isKept;
}

// Another aspect has another picture, of whose changes the object is to tell from now on.
bool VOleEmbeddedObject::SetAspect(DWORD aspect, HGLOBAL icon) {
    const VEventGenerator::Guard self(fOwner);
    const Held<Site> site = fSite;
    if (!IsOpen() || (aspect == DVASPECT_ICON && !KeepIcon(icon)) || !self)
        return false;
    fFormat.dwAspect = aspect;
    SetFlag(kIconic, aspect == DVASPECT_ICON);
    fDocument->SetDirty();
    Invalidate();
    if (const Held<IViewObject> view = fView)
        view->SetAdvise(aspect, 0, site.Get());
    if (!self)
        return false;
    if (aspect == DVASPECT_ICON)
        DeactivateInplace(true);
    else
        ActivateWhenVisible();
    if (self)
        UpdateExtents();
    return static_cast<bool>(self);
}

bool VOleObject::GetUseIconicAspect() const {
    return fObject->HasFlag(kIconic);
}

bool VOleObject::SetUseIconicAspect(bool iconic) {
    if (GetUseIconicAspect() == iconic)
        return true;
    if (GetOpened())
        return fObject->SetAspect(iconic ? DVASPECT_ICON : DVASPECT_CONTENT, nullptr);
    fObject->SetFlag(kIconic, iconic);
    return true;
}

VIcon VOleObject::GetIconicAspect() const {
    return fObject->fIcon;
}

bool VOleObject::SetIconicAspect(const VIcon& icon) {
    const Guard self(*this);
    fObject->fIcon = icon;
    if (!fObject->KeepIcon(nullptr) || !self)
        return false;
    fObject->Invalidate();
    fObject->GetDocument()->SetDirty();
    return true;
}
