// An object's data: in its document, and on its own.
#include "vfont.h"
#include "vmodule.h"
#include "vmodule/blocks.h"
#include "vole/creation.h"
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "vresourceid/reader.h"

using platform::Held;

static constexpr DWORD kOwnStorage = STGM_READWRITE | STGM_SHARE_EXCLUSIVE | STGM_TRANSACTED;

static HRESULT CreateStorage(IStorage& document, unsigned int number, IStorage** storage) {
    const std::u16string name = GetObjectStorageName(number);
    document.DestroyElement(name.c_str());  // of an object that was left behind
    return document.CreateStorage(name.c_str(), kOwnStorage, 0, 0, storage);
}

// Nobody can write into parts of a storage that is only read.
static HRESULT CopyObject(IStorage& source, unsigned int number, IStorage& target) {
    Held<IStorage> original;
    HRESULT result =
        source.OpenStorage(GetObjectStorageName(number).c_str(), nullptr,
                           STGM_READ | STGM_SHARE_EXCLUSIVE, nullptr, 0, original.Receive());
    if (SUCCEEDED(result))
        result = original->CopyTo(0, nullptr, nullptr, &target);
    return SUCCEEDED(result) ? target.Commit(STGC_ONLYIFCURRENT) : result;
}

bool VOleEmbeddedObject::OpenStorage(IStorage* source) {
    IStorage* document = fDocument ? fDocument->GetStorage() : nullptr;
    if (!document || IsOpen())
        return false;
    const bool isThere = fNumber && !source;
    const unsigned int number = isThere ? fNumber : fDocument->FindFreeNumber();
    const std::u16string name = GetObjectStorageName(number);
    Held<IStorage> storage;
    HRESULT result = E_FAIL;
    if (isThere)
        result = document->OpenStorage(name.c_str(), nullptr, kOwnStorage, nullptr, 0,
                                       storage.Receive());
    else if (number)
        result = CreateStorage(*document, number, storage.Receive());
    if (SUCCEEDED(result) && source && FAILED(CopyObject(*source, fNumber, *storage.Get()))) {
        storage.Clear();
        document->DestroyElement(name.c_str());
    }
    if (!storage) {
        fNumber = 0;
        return false;
    }
    fStorage = storage;
    fNumber = number;
    fSite = Held<Site>(new Site(fOwner));
    fDocument->Append(fOwner);
    return true;
}

void VOleEmbeddedObject::DiscardStorage() {
    if (!IsOpen())
        return;
    fStorage.Clear();
    if (fSite)
        fSite->Leave();
    fSite.Clear();
    const std::u16string name = GetObjectStorageName(fNumber);
    fNumber = 0;
    fIsStored = false;
    if (!fDocument)
        return;
    fDocument->Remove(fOwner);
    fDocument->SetDirty();
    if (IStorage* document = fDocument->GetStorage())
        document->DestroyElement(name.c_str());
}

bool VOleEmbeddedObject::SaveObject() {
    const VEventGenerator::Guard self(fOwner);
    const Held<IStorage> storage = fStorage;
    const auto persistent = Held<IPersistStorage>::From(fObject.Get());
    if (!storage || !fObject)
        return false;
    // Some have nothing but their class to be known by later.
    CLSID clsid = fClassID;
    HRESULT result = persistent ? persistent->GetClassID(&clsid) : S_OK;
    if (SUCCEEDED(result))
        result = ::WriteClassStg(storage.Get(), clsid);
    if (SUCCEEDED(result) && persistent) {
        result = persistent->Save(storage.Get(), true);
        persistent->SaveCompleted(nullptr);
    }
    if ((FAILED(result) && result != E_NOTIMPL) || FAILED(storage->Commit(STGC_ONLYIFCURRENT)))
        return false;
    if (self)
        fIsStored = IsOpen();
    return true;
}

// --- The record in the document's list ---

// The font that measures dialogs, if the form has one.
static VFont GetFormFont(const VOleIContainer* document) {
    VForm* form = document ? document->GetForm() : nullptr;
    return form ? form->GetFont(true) : VFont();
}

// Places are stored as if the form weren't scrolled.
ObjectRecord VOleEmbeddedObject::GetRecord() const {
    ObjectRecord record;
    record.number = fNumber;
    record.kind = fKind;
    record.flags = fFlags & ~kInDialogUnits;
    record.format = fFormat;
    record.verb = static_cast<int>(fVerb);
    RECT& place = record.rectangle = fRect;
    if (fDocument) {
        fDocument->FollowScrolling();
        place = fRect;
        ::OffsetRect(&place, fDocument->GetScrolled().x, fDocument->GetScrolled().y);
    }
    const VFont font = GetFormFont(fDocument);
    if (font.GetValid()) {
        record.flags |= kInDialogUnits;
        place = {static_cast<LONG>(font.PixelToHorizDU(place.left)),
                 static_cast<LONG>(font.PixelToVertDU(place.top)),
                 static_cast<LONG>(font.PixelToHorizDU(place.right)),
                 static_cast<LONG>(font.PixelToVertDU(place.bottom))};
    } else {
        VOleConvertRectHimetric(&place, nullptr, false);
    }
    return record;
}

RECT VOleEmbeddedObject::GetPlaceOf(const ObjectRecord& record) const {
    RECT place = record.rectangle;
    const VFont font = GetFormFont(fDocument);
    if (!(record.flags & kInDialogUnits))
        VOleConvertRectHimetric(&place, nullptr, true);
    else if (font.GetValid())
        place = {static_cast<LONG>(font.HorizDUToPixel(place.left)),
                 static_cast<LONG>(font.VertDUToPixel(place.top)),
                 static_cast<LONG>(font.HorizDUToPixel(place.right)),
                 static_cast<LONG>(font.VertDUToPixel(place.bottom))};
    fDocument->FollowScrolling();
    ::OffsetRect(&place, -fDocument->GetScrolled().x, -fDocument->GetScrolled().y);
    return place;
}

static bool IsThere(REFCLSID clsid) {
    CLSID successor;
    const bool isReplaced = SUCCEEDED(::OleGetAutoConvert(clsid, &successor));
    Held<IClassFactory> factory;
    return SUCCEEDED(::CoGetClassObject(isReplaced ? successor : clsid,
                                        CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER, nullptr,
                                        IID_IClassFactory, factory.ReceiveAny()));
}

// Whether stored data has a class that can be made. That may have got another ID meanwhile.
static bool FindClassOf(IStorage& storage, const VString& progID) {
    CLSID clsid;
    if (SUCCEEDED(::ReadClassStg(&storage, &clsid)) && IsThere(clsid))
        return true;
    return !progID.GetEmpty() && VOleFindClass(progID, clsid) && IsThere(clsid) &&
           SUCCEEDED(::WriteClassStg(&storage, clsid));
}

bool VOleEmbeddedObject::LoadFromRecord(IStorage* source, const ObjectRecord& record,
                                        bool useSettings) {
    if (IsOpen() || !fDocument || !fDocument->IsOpen())
        return false;
    if (useSettings) {
        fFlags = record.flags & ~kInDialogUnits;
        fVerb = static_cast<VOleObjectVerb>(record.verb);
    }
    fRect = GetPlaceOf(record);
    fNumber = record.number;
    if (!OpenStorage(source))
        return false;
    const VEventGenerator::Guard self(fOwner);
    const Held<Site> site = fSite;
    const Held<IStorage> storage = fStorage;
    const VString progID = ReadProgID(source ? *source : *fDocument->GetStorage(), record.number);
    CLSID stored;
    VOleCreateData data;
    data.remoteHost = fOwner.fRemoteHost;
    Held<IUnknown> object;
    HRESULT error = E_FAIL;
    if (FindClassOf(*storage.Get(), progID)) {
        error = VOleCreateStoredControl(nullptr, IID_IUnknown, object.ReceiveAny(), site.Get(),
                                        storage.Get(), &data, progID);
        // The object would save itself as if it were new.
        if (!data.isStorageInitialized && Held<IPersistStorage>::From(object.Get()))
            error = E_FAIL;
    } else if (SUCCEEDED(::ReadClassStg(storage.Get(), &stored)) && stored != CLSID_NULL) {
        // The object's picture and data stay, for machines where the class is registered.
        fDocument->NoteMissingClass();
        error = ::OleLoad(storage.Get(), IID_IUnknown, site.Get(), object.ReceiveAny());
    }
    if (!self || fSite != site)
        return false;
    if (FAILED(error)) {
        DiscardStorage();
        return false;
    }
    fKind = record.kind;
    fIsStored = true;
    fCacheConnection = data.cacheConnection;
    return SetUp(object, record.format, nullptr, nullptr, false);
}

// --- On its own ---

// The layout is that of a document with one object, and the ProgID of its class.

static bool WriteProgID(IStorage& storage, unsigned int number, const VString& progID) {
    const std::u16string name = GetProgIDStreamName(number);
    const std::string text = progID.GetAnsiText();
    const auto size = static_cast<uint32_t>(text.size() + 1);
    std::string bytes(sizeof size, '\0');
    for (size_t i = 0; i < sizeof size; ++i)
        bytes[i] = static_cast<char>(size >> 8 * i);
    storage.DestroyElement(name.c_str());
    return text.empty() || WriteStream(storage, name.c_str(), bytes + text + '\0');
}

VString VOleEmbeddedObject::ReadProgID(IStorage& storage, unsigned int number) {
    const auto bytes = ReadStream(storage, GetProgIDStreamName(number).c_str());
    return bytes && bytes->size() > 4 ? VString(bytes->c_str() + 4) : VString();
}

bool VOleEmbeddedObject::WriteSingle(IStorage& root) {
    const Held<IStorage> own = fStorage;
    Held<IStorage> storage;
    return own && SUCCEEDED(::WriteClassStg(&root, kDocumentClass)) &&
           SUCCEEDED(::WriteFmtUserTypeStg(&root, GetPlacementFormat(), kDocumentType)) &&
           SUCCEEDED(CreateStorage(root, fNumber, storage.Receive())) &&
           SUCCEEDED(own->CopyTo(0, nullptr, nullptr, storage.Get())) &&
           SUCCEEDED(storage->Commit(STGC_DEFAULT)) && WriteProgID(root, fNumber, fClassName) &&
           WriteStream(root, kObjectList, WriteObjectList({GetRecord()})) &&
           SUCCEEDED(root.Commit(STGC_DEFAULT));
}

bool VOleObject::Save(const VString* file) {
    constexpr DWORD kWhole = STGM_TRANSACTED | STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
    const Guard self(*this);
    const VString name = file ? *file : fObject->fFile;
    if (!GetOpened() || name.GetEmpty())
        return false;
    // Links remember their sources by the way from the file to them.
    Held<IMoniker> moniker;
    if (GetLinked() && SUCCEEDED(::CreateFileMoniker(name.GetUnicodeText(), moniker.Receive())))
        fObject->SetContainerMoniker(moniker.Get());
    Held<IStorage> root;
    if (!self || !fObject->SaveObject() || !self ||
        FAILED(::StgCreateDocfile(name.GetUnicodeText(), kWhole, 0, root.Receive())) ||
        !fObject->WriteSingle(*root.Get()))
        return false;
    fObject->fFile = name;
    return true;
}

// What has the name already stays until the object has been written.
bool VOleObject::Save(IStorage* storage, VString& name) {
    const Guard self(*this);
    if (!storage || !GetOpened() || !fObject->SaveObject() || !self)
        return false;
    const std::u16string ownName = GetObjectStorageName(fObject->fNumber);
    Held<IStorage> own;
    if ((FAILED(storage->OpenStorage(ownName.c_str(), nullptr, kOwnStorage, nullptr, 0,
                                     own.Receive())) &&
         FAILED(storage->CreateStorage(ownName.c_str(), kOwnStorage, 0, 0, own.Receive()))) ||
        !fObject->WriteSingle(*own.Get()))
        return false;
    name = ownName.c_str();
    return true;
}

bool VOleEmbeddedObject::LoadSingle(VOleContainer* container, IStorage* root, const VString& name,
                                    bool useSettings) {
    std::vector<ObjectRecord> records;
    const auto list = root ? ReadStream(*root, kObjectList) : std::nullopt;
    if (!list || !Attach(container))
        return false;
    ReadObjectList(*list, records);
    for (const ObjectRecord& record : records)
        if (name.GetEmpty() || name == VString(GetObjectStorageName(record.number).c_str()))
            return LoadFromRecord(root, record, useSettings) && fDocument->SetCurrent(&fOwner);
    return false;
}

bool VOleObject::Load(VOleContainer* container, const VString& file, bool useStoredSettings) {
    const Guard self(*this);
    const VString name = file;
    Held<IStorage> root;
    if (FAILED(::StgOpenStorage(name.GetUnicodeText(), nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE,
                                nullptr, 0, root.Receive())) ||
        !fObject->LoadSingle(container, root.Get(), VString(), useStoredSettings) || !self)
        return false;
    fObject->fFile = name;
    return true;
}

bool VOleObject::Load(VOleContainer* container, const VResourceID& resource, const VModule* module,
                      bool useStoredSettings) {
    const auto data =
        FindResourceBytes(module ? module->GetHandle() : nullptr, resource, RT_RCDATA);
    const HGLOBAL block = MakeBlock({reinterpret_cast<const char*>(data.data()), data.size()});
    Held<ILockBytes> bytes;
    Held<IStorage> root;
    return block && SUCCEEDED(::CreateILockBytesOnHGlobal(block, true, bytes.Receive())) &&
           SUCCEEDED(::StgOpenStorageOnILockBytes(bytes.Get(), nullptr,
                                                  STGM_READWRITE | STGM_SHARE_EXCLUSIVE, nullptr, 0,
                                                  root.Receive())) &&
           fObject->LoadSingle(container, root.Get(), VString(), useStoredSettings);
}

// Other versions have left the list beside the object.
bool VOleObject::Load(VOleContainer* container, IStorage* storage, const VString& name) {
    Held<IStorage> own;
    if (!storage ||
        FAILED(storage->OpenStorage(name.GetUnicodeText(), nullptr,
                                    STGM_READ | STGM_SHARE_EXCLUSIVE, nullptr, 0, own.Receive())))
        return false;
    if (ReadStream(*own.Get(), kObjectList))
        return fObject->LoadSingle(container, own.Get(), VString(), true);
    own.Clear();
    return fObject->LoadSingle(container, storage, name, true);
}
