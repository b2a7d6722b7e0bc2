// Objects whose data goes to another class, as the person chooses.
#include "oledlg.h"
#include "vole/tools.h"
#include "volecontainer/document.h"

using platform::Held;

static Held<IStorage> MakeScratch() {
    Held<IStorage> scratch;
    ::StgCreateDocfile(nullptr,
                       STGM_DELETEONRELEASE | STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE,
                       0, scratch.Receive());
    return scratch;
}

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

// The object goes through a copy of its data, and comes back from there as it was when the other
// class can't take that. It keeps its place among the others.
bool VOleEmbeddedObject::ConvertTo(REFCLSID newClass, bool isStored) {
    const VEventGenerator::Guard self(fOwner);
    const VLink<VOleIContainer> document = fDocument;
    const Held<IStorage> former = MakeScratch(), converted = MakeScratch();
    if (!SaveObject() || !self || !IsOpen() || !former || !converted ||
        !WriteSingle(*former.Get()) || FAILED(former->CopyTo(0, nullptr, nullptr, converted.Get())))
        return false;
    const ObjectRecord record = GetRecord();
    if (isStored && !ConvertStorage(*converted.Get(), fNumber, newClass))
        return false;
    const size_t place = document->GetPlace(fOwner);
    Close(false);
    const bool isConverted = self && document && LoadFromRecord(converted.Get(), record, true);
    if (!isConverted && self && document && !IsOpen())
        LoadFromRecord(former.Get(), record, true);
    if (self && document)
        document->MoveTo(fOwner, place);
    return isConverted;
}

bool VOleObject::ConvertObject() {
    const Guard self(*this);
    if (!GetOpened())
        return false;
    if (fObject->fKind == ObjectKind::Picture) {
        ::MessageBeep(0);
        return false;
    }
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
        isDone = fObject->ConvertTo(convert.clsidNew, true);
    else if (isDone && isActivated)
        isDone = SUCCEEDED(::CoTreatAsClass(convert.clsid, convert.clsidNew)) &&
                 fObject->ConvertTo(convert.clsidNew, false);
    if (isDone && self && (convert.dvAspect != fObject->GetAspect() || convert.fObjectsIconChanged))
        fObject->SetAspect(convert.dvAspect, convert.hMetaPict);
    VOleFreePicture(convert.hMetaPict);
    if (isDone && self && isActivated)
        DoVerb(VOleObjectVerb::Primary);
    return isDone;
}
