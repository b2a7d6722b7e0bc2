// Documents in their files.
#include "vapplication/librarytext.h"
#include "vole/creation.h"
#include "volecontainer/document.h"

using platform::Held;

static constexpr char kTitle[] = "Vantrel OLE Container";

bool VOleContainer::InitializeContainer(const VString* file) {
    VOleIContainer& document = *fDocument;
    const VEventGenerator::Guard self(document);
    const VString name = file ? *file : VString();
    if (file && document.fForm)
        document.fForm->SetText(name);
    if (!self || !document.Open())
        return false;
    AddContainer(this);
    if (file)
        document.Load(name);
    return static_cast<bool>(self);
}

bool VOleContainer::LoadContainer(const VString& file) {
    VOleIContainer& document = *fDocument;
    const VEventGenerator::Guard self(document);
    const VString name = file;
    if (!document.IsOpen() || !document.Open())
        return false;
    document.Load(name);
    return static_cast<bool>(self);
}

// --- Loading ---

static void Complain(int text, const VString& file) {
    VOleShowError(kTitle, GetLibraryText(text, file));
}

// The whole file or nothing of it, with what the person is told then. There may be none yet.
int VOleIContainer::CopyFromFile(const VString& file) {
    Held<IStorage> from;
    CLSID clsid;
    const HRESULT opened =
        ::StgOpenStorage(file.GetUnicodeText(), nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, nullptr,
                         0, from.Receive());
    fIsFileUnread = opened != STG_E_FILENOTFOUND;
    if (FAILED(opened))
        return kNoDocumentText;
    if (FAILED(::ReadClassStg(from.Get(), &clsid)) || clsid != kDocumentClass)
        return kOtherFileText;
    if (SUCCEEDED(from->CopyTo(0, nullptr, nullptr, fStorage.Get())))
        return 0;
    fStorage->Revert();
    return kDamagedText;
}

bool VOleIContainer::Load(const VString& file) {
    const Guard self(*this);
    SetFile(file);
    if (const int problem = CopyFromFile(file)) {
        Complain(problem, file);
        return false;
    }
    std::vector<ObjectRecord> records;
    const auto list = ReadStream(*fStorage.Get(), kObjectList);
    bool isWhole = list && ReadObjectList(*list, records);
    fIsLoading = true;
    fMissingClasses = 0;
    const Held<IStorage> storage = fStorage;
    for (const ObjectRecord& record : records) {
        const VLink<VOleObject> object = NewObject();
        const bool isLoaded = object->EObject()->LoadFromRecord(nullptr, record, true);
        if (!isLoaded && object)
            delete static_cast<VOleObject*>(object);
        if (!self || fStorage != storage)
            return false;
        isWhole &= isLoaded;
    }
    fIsLoading = false;
    fIsFileUnread = !isWhole;
    // Handlers may add objects, which get numbers that are free now, or open another document.
    ForEachObject([&](VOleEmbeddedObject& object) { Announce(object.GetOwner()); });
    if (!self || fStorage != storage)
        return false;
    if (!isWhole)
        Complain(kDamagedText, file);
    else if (fMissingClasses)
        Complain(kNoClassesText, file);
    if (!self)
        return false;
    if (!fObjects.empty())
        SetCurrent(fObjects.front());
    return self && fOwner.UpdateLinks() && isWhole;
}

Held<IMoniker> VOleIContainer::GetMoniker() const {
    Held<IMoniker> moniker;
    if (!fFile.GetEmpty())
        ::CreateFileMoniker(fFile.GetUnicodeText(), moniker.Receive());
    return moniker;
}

void VOleIContainer::SetFile(const VString& file) {
    fFile = file;
    if (const Held<IMoniker> moniker = GetMoniker())
        ForEachObject(
            [&](VOleEmbeddedObject& object) { object.SetContainerMoniker(moniker.Get()); });
}

// --- Saving ---

bool VOleContainer::SaveContainer(const VString* file) {
    VOleIContainer& document = *fDocument;
    if (!document.IsOpen())
        return false;
    return document.Save(file ? *file : document.fIsFileUnread ? VString() : document.fFile);
}

// False when one of them keeps the state that it was last saved in.
bool VOleIContainer::SaveObjects() {
    bool isWhole = true;
    ForEachObject([&](VOleEmbeddedObject& object) { isWhole &= object.SaveObject(); });
    return isWhole;
}

bool VOleIContainer::SaveList() {
    std::vector<ObjectRecord> records;
    for (const VLink<VOleObject>& object : fObjects)
        if (object->EObject()->IsStored())
            records.push_back(object->EObject()->GetRecord());
    return SUCCEEDED(::WriteFmtUserTypeStg(fStorage.Get(), GetPlacementFormat(), kDocumentType)) &&
           WriteStream(*fStorage.Get(), kObjectList, WriteObjectList(records)) &&
           SUCCEEDED(fStorage->Commit(STGC_ONLYIFCURRENT));
}

// Only the commit replaces the file.
static bool CopyToFile(IStorage& document, const VString& file) {
    constexpr DWORD kWhole = STGM_TRANSACTED | STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
    Held<IStorage> to;
    return SUCCEEDED(::StgCreateDocfile(file.GetUnicodeText(), kWhole, 0, to.Receive())) &&
           SUCCEEDED(document.CopyTo(0, nullptr, nullptr, to.Get())) &&
           SUCCEEDED(::WriteClassStg(to.Get(), kDocumentClass)) &&
           SUCCEEDED(to->Commit(STGC_ONLYIFCURRENT));
}

bool VOleIContainer::Save(const VString& file) {
    const Guard self(*this);
    const Held<IStorage> document = fStorage;
    const VString name = file, former = fFile;
    // Links remember their sources by the way from the file to them.
    if (!name.GetEmpty())
        SetFile(name);
    const bool isWhole = self && SaveObjects();
    if (!self || fStorage != document)
        return false;
    if (!SaveList() || name.GetEmpty() || !CopyToFile(*document.Get(), name)) {
        SetFile(former);
        return false;
    }
    fIsFileUnread = false;
    fIsDirty = !isWhole;
    return isWhole;
}
