// Objects whose data goes to another class, as the person chooses.
#include "oledlg.h"
#include "vguid.h"
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winreg.h"

using platform::Held;

// Makes stored data one of another class, which converts it when it is loaded.
static bool ConvertStorage(IStorage& root, unsigned int number, REFCLSID newClass) {
    Held<IStorage> storage;
    CLIPFORMAT format = 0;
    OLECHAR* oldType = nullptr;
    if (FAILED(root.OpenStorage(GetObjectStorageName(number).c_str(), nullptr,
                                STGM_READWRITE | STGM_SHARE_EXCLUSIVE, nullptr, 0,
                                storage.Receive())))
        return false;
    ::ReadFmtUserTypeStg(storage.Get(), &format, &oldType);
    ::CoTaskMemFree(oldType);
    OLECHAR* type = nullptr;
    ::OleRegGetUserType(newClass, USERCLASSTYPE_FULL, &type);
    const bool isConverted = SUCCEEDED(::WriteClassStg(storage.Get(), newClass)) &&
                             SUCCEEDED(::WriteFmtUserTypeStg(storage.Get(), format, type)) &&
                             SUCCEEDED(::SetConvertStg(storage.Get(), true));
    ::CoTaskMemFree(type);
    return isConverted && SUCCEEDED(storage->Commit(STGC_DEFAULT));
}

// Has all objects of a class served by another one, also of a class that isn't registered here.
static bool TreatAs(REFCLSID clsid, REFCLSID newClass, const VString& type) {
    if (SUCCEEDED(::CoTreatAsClass(clsid, newClass)))
        return true;
    VString id;
    HKEY key;
    if (!VOleWGUIDManager::GUIDToVString(clsid, id) ||
        ::RegCreateKey(HKEY_CLASSES_ROOT, ("CLSID\\" + id).GetAnsiText(), &key) != ERROR_SUCCESS)
        return false;
    ::RegSetValueEx(key, nullptr, 0, REG_SZ, type.GetAnsiText(), type.GetAnsiSize() + 1);
    ::RegCloseKey(key);
    return SUCCEEDED(::CoTreatAsClass(clsid, newClass));
}

// The object goes through a copy of its data, and comes back from there as it was when the other
// class can't take that. It keeps its place among the others.
bool VOleEmbeddedObject::ConvertTo(REFCLSID newClass, bool forAll) {
    const VEventGenerator::Guard self(fOwner);
    const VLink<VOleIContainer> document = fDocument;
    const Held<IStorage> former = MakeScratchStorage(), converted = MakeScratchStorage();
    if (!SaveObject() || !self || !IsOpen() || !former || !converted ||
        !WriteSingle(*former.Get()) || FAILED(former->CopyTo(0, nullptr, nullptr, converted.Get())))
        return false;
    const ObjectRecord record = GetRecord();
    const CLSID oldClass = fClassID;
    if (!(forAll ? TreatAs(oldClass, newClass, fOwner.GetUserType(VOleUserType::Full))
                 : ConvertStorage(*converted.Get(), fNumber, newClass)))
        return false;
    const size_t place = document->GetPlace(fOwner);
    const bool isSelected = IsSelected();
    Close(false);
    const bool isConverted = self && document && LoadFromRecord(converted.Get(), record, true);
    if (!isConverted && forAll)
        ::CoTreatAsClass(oldClass, CLSID_NULL);
    if (!isConverted && self && document && !IsOpen())
        LoadFromRecord(former.Get(), record, true);
    if (self && document)
        document->MoveTo(fOwner, place);
    if (isSelected && self && document)
        document->SetCurrent(&fOwner);
    return self && isConverted;
}

bool VOleObject::ConvertObject() {
    const Guard self(*this);
    if (!GetOpened())
        return false;
    if (fObject->fKind == ObjectKind::Picture) {
        ::MessageBeep(0);
        return false;
    }
    fObject->SaveObject();  // the data's format tells who can read it
    if (!self || !GetOpened())
        return false;
    OLEUICONVERT convert{};
    convert.cbStruct = sizeof convert;
    convert.hWndOwner = fObject->GetFormWindow();
    convert.clsid = fObject->fClassID;
    convert.dvAspect = fObject->GetAspect();
    convert.fIsLinkedObject = GetLinked();
    ::ReadFmtUserTypeStg(fObject->fStorage.Get(), &convert.wFormat, nullptr);
    std::string type = GetUserType(VOleUserType::Full).GetAnsiText();
    convert.lpszUserType = type.data();
    if (convert.dvAspect == DVASPECT_ICON)
        convert.hMetaPict = fObject->MakeIconPicture();
    const UINT answer = ::OleUIConvert(&convert);
    bool isDone = answer == OLEUI_OK && self && GetOpened();
    const bool isActivated = convert.dwFlags & CF_SELECTACTIVATEAS;
    const bool isOther = convert.clsidNew != convert.clsid;
    if (isDone && convert.dwFlags & CF_SELECTCONVERTTO && isOther)
        isDone = fObject->ConvertTo(convert.clsidNew, false);
    else if (isDone && isActivated)
        isDone = fObject->ConvertTo(convert.clsidNew, true);
    if (isDone && self && (convert.dvAspect != fObject->GetAspect() || convert.fObjectsIconChanged))
        fObject->SetAspect(convert.dvAspect, convert.hMetaPict);
    VOleFreePicture(convert.hMetaPict);
    if (isDone && self && isActivated)
        DoVerb(VOleObjectVerb::Primary);
    return isDone;
}
