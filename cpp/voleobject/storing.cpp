// An object's data in its document.
#include "volecontainer/document.h"

using platform::Held;

static constexpr DWORD kOwnStorage = STGM_READWRITE | STGM_SHARE_EXCLUSIVE | STGM_TRANSACTED;

static HRESULT CreateStorage(IStorage& document, unsigned int number, IStorage** storage) {
    const std::u16string name = GetObjectStorageName(number);
    document.DestroyElement(name.c_str());  // of an object that was left behind
    return document.CreateStorage(name.c_str(), kOwnStorage, 0, 0, storage);
}

bool VOleEmbeddedObject::OpenStorage(IStorage* source) {
    IStorage* document = fDocument ? fDocument->GetStorage() : nullptr;
    if (!document || IsOpen())
        return false;
    const unsigned int number = fNumber && !source ? fNumber : fDocument->FindFreeNumber();
    Held<IStorage> storage, original;
    HRESULT result = E_FAIL;
    if (source) {
        // Nobody can write into parts of a storage that is only read.
        result =
            source->OpenStorage(GetObjectStorageName(fNumber).c_str(), nullptr,
                                STGM_READ | STGM_SHARE_EXCLUSIVE, nullptr, 0, original.Receive());
        if (SUCCEEDED(result) && number)
            result = CreateStorage(*document, number, storage.Receive());
        if (SUCCEEDED(result) && storage)
            result = original->CopyTo(0, nullptr, nullptr, storage.Get());
        if (SUCCEEDED(result) && storage)
            result = storage->Commit(STGC_ONLYIFCURRENT);
    } else if (fNumber) {
        result = document->OpenStorage(GetObjectStorageName(number).c_str(), nullptr, kOwnStorage,
                                       nullptr, 0, storage.Receive());
    } else if (number) {
        result = CreateStorage(*document, number, storage.Receive());
    }
    if (FAILED(result) || !storage) {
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
    if (!storage || !persistent)
        return static_cast<bool>(storage);
    CLSID clsid;
    HRESULT result = persistent->GetClassID(&clsid);
    if (SUCCEEDED(result))
        result = ::WriteClassStg(storage.Get(), clsid);
    if (SUCCEEDED(result))
        result = persistent->Save(storage.Get(), true);
    if (result == E_NOTIMPL)
        return true;  // it has nothing to save
    persistent->SaveCompleted(nullptr);
    return SUCCEEDED(result) && SUCCEEDED(storage->Commit(STGC_ONLYIFCURRENT));
}
