#include "ole/documents/objectlink.h"

#include <filesystem>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "ole/documents/objectclasses.h"
#include "ole/monikers/monikers.h"
#include "olectl.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr char16_t kStreamName[] = u"\2Link";

bool operator==(const FILETIME& a, const FILETIME& b) {
    return a.dwLowDateTime == b.dwLowDateTime && a.dwHighDateTime == b.dwHighDateTime;
}

class ObjectLink;

// What the source knows of a link. It may keep that for longer than the link lives.
class Follower final : public Implements<IOleClientSite, IAdviseSink> {
public:
    explicit Follower(ObjectLink* link) : fLink(link) {}
    void Forget() { fLink = nullptr; }

    HRESULT SaveObject() override;
    HRESULT OnShowWindow(BOOL show) override;
    HRESULT GetMoniker(DWORD, DWORD, IMoniker** moniker) override {
        return *moniker = nullptr, E_NOTIMPL;
    }
    HRESULT GetContainer(IOleContainer** container) override {
        return *container = nullptr, E_NOINTERFACE;
    }
    HRESULT ShowObject() override { return S_OK; }
    HRESULT RequestNewObjectLayout() override { return E_NOTIMPL; }

    void OnViewChange(DWORD aspect, LONG) override;
    void OnDataChange(FORMATETC*, STGMEDIUM*) override {}
    void OnRename(IMoniker*) override {}
    void OnSave() override {}
    void OnClose() override {}

private:
    ObjectLink* fLink;
};

class ObjectLink final : public KeptObject, public IOleLink, public IRunnableObject {
public:
    ObjectLink() : KeptObject(kLinkClass) {}

    HRESULT QueryInterface(REFIID iid, void** object) override;
    ULONG AddRef() override { return KeptObject::AddRef(); }
    ULONG Release() override { return KeptObject::Release(); }

    // IOleLink
    HRESULT SetUpdateOptions(DWORD options) override;
    HRESULT GetUpdateOptions(DWORD* options) override { return *options = fOptions, S_OK; }
    HRESULT SetSourceMoniker(IMoniker* moniker, REFCLSID clsid) override;
    HRESULT GetSourceMoniker(IMoniker** moniker) override;
    HRESULT SetSourceDisplayName(const OLECHAR* name) override;
    HRESULT GetSourceDisplayName(OLECHAR** name) override;
    HRESULT BindToSource(DWORD flags, IBindCtx* context) override;
    HRESULT BindIfRunning() override;
    HRESULT GetBoundSource(IUnknown** source) override;
    HRESULT UnbindSource() override;
    HRESULT Update(IBindCtx* context) override;

    // IRunnableObject: it runs while it has its source.
    HRESULT GetRunningClass(CLSID* clsid) override { return GetUserClassID(clsid); }
    HRESULT Run(IBindCtx* context) override { return BindToSource(0, context); }
    BOOL IsRunning() override { return static_cast<bool>(fSource); }
    HRESULT LockRunning(BOOL, BOOL) override { return S_OK; }
    HRESULT SetContainedObject(BOOL) override { return S_OK; }

    // IOleObject
    HRESULT Close(DWORD saving) override;
    HRESULT SetMoniker(DWORD which, IMoniker* moniker) override;
    HRESULT DoVerb(LONG verb, MSG* message, IOleClientSite* site, LONG index, HWND parent,
                   const RECT* place) override;
    HRESULT EnumVerbs(IEnumOLEVERB** enumerator) override {
        return OleRegEnumVerbs(fSourceClass, enumerator);
    }
    HRESULT Update() override { return Update(nullptr); }
    HRESULT IsUpToDate() override;
    HRESULT GetUserClassID(CLSID* clsid) override { return *clsid = fSourceClass, S_OK; }
    HRESULT GetUserType(DWORD form, OLECHAR** text) override {
        return OleRegGetUserType(fSourceClass, form, text);
    }
    HRESULT GetMiscStatus(DWORD, DWORD* status) override {
        return *status = OLEMISC_ISLINKOBJECT | OLEMISC_CANTLINKINSIDE, S_OK;
    }

    // IPersistStorage
    HRESULT Load(IStorage* storage) override;
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override;

    // --- What the source tells ---

    HRESULT SaveSource();
    void SourceShown(BOOL isOpen);
    void SourceChanged(DWORD aspect);

private:
    // Nobody can hold it any more, whatever ends with it.
    ~ObjectLink() override {
        if (fFollower)
            fFollower->Forget();
        UnbindSource();
    }

    HRESULT Read(IStream* stream);
    HRESULT Write(IStream* stream) const;
    FILETIME GetSourceTime() const;
    std::u16string GetRelativePath() const;
    void TakePicture();

    Held<IMoniker> fName;
    CLSID fSourceClass = CLSID_NULL;
    FILETIME fSeen{};  // the time of the file that the picture shows
    DWORD fOptions = OLEUPDATE_ALWAYS;
    Held<IMoniker> fDocument;      // that it stands in
    std::u16string fRelativePath;  // as loaded, until the document's name is known

    Held<IUnknown> fSource;
    FILETIME fRead{};         // the source's time when it was read, or saved from here
    bool fIsChanged = false;  // since then
    Held<Follower> fFollower;
    bool fIsOpen = false;  // in a window of the source's own
};

HRESULT Follower::SaveObject() {
    return fLink ? Held(fLink)->SaveSource() : E_UNEXPECTED;
}

HRESULT Follower::OnShowWindow(BOOL show) {
    if (fLink)
        Held(fLink)->SourceShown(show);
    return S_OK;
}

void Follower::OnViewChange(DWORD aspect, LONG) {
    if (fLink)
        Held(fLink)->SourceChanged(aspect);
}

// The link's members and events are those of the source.
HRESULT ObjectLink::QueryInterface(REFIID iid, void** object) {
    if (!object)
        return E_POINTER;
    *object = iid == IID_IOleLink          ? static_cast<IOleLink*>(this)
              : iid == IID_IRunnableObject ? static_cast<IRunnableObject*>(this)
                                           : static_cast<void*>(nullptr);
    if (*object)
        return AddRef(), S_OK;
    const bool isMember = iid == IID_IDispatch || iid == IID_IConnectionPointContainer ||
                          iid == IID_IProvideClassInfo;
    return isMember && fSource ? fSource->QueryInterface(iid, object)
                               : KeptObject::QueryInterface(iid, object);
}

// --- The source ---

HRESULT ObjectLink::SetUpdateOptions(DWORD options) {
    if (options != OLEUPDATE_ALWAYS && options != OLEUPDATE_ONCALL)
        return E_INVALIDARG;
    fIsDirty |= fOptions != options;
    fOptions = options;
    return S_OK;
}

HRESULT ObjectLink::SetSourceMoniker(IMoniker* moniker, REFCLSID clsid) {
    UnbindSource();
    fName = moniker;
    fSourceClass = clsid;
    fSeen = {};
    fRelativePath.clear();
    fIsDirty = true;
    return S_OK;
}

HRESULT ObjectLink::GetSourceMoniker(IMoniker** moniker) {
    *moniker = Held(fName).Detach();
    return *moniker ? S_OK : MK_E_UNAVAILABLE;
}

HRESULT ObjectLink::SetSourceDisplayName(const OLECHAR* name) {
    Held<IMoniker> moniker;
    ULONG understood;
    const HRESULT result = MkParseDisplayName(nullptr, name, &understood, moniker.Receive());
    return SUCCEEDED(result) ? SetSourceMoniker(moniker.Get(), CLSID_NULL) : result;
}

HRESULT ObjectLink::GetSourceDisplayName(OLECHAR** name) {
    *name = nullptr;
    return fName ? fName->GetDisplayName(nullptr, nullptr, name) : MK_E_UNAVAILABLE;
}

HRESULT ObjectLink::BindToSource(DWORD, IBindCtx* given) {
    // Others may have changed the file; a document that is open knows best itself.
    if (!fIsOpen && fSource && GetSourceTime() != fRead)
        UnbindSource();
    if (fSource)
        return S_OK;
    if (!fName)
        return MK_E_UNAVAILABLE;
    Held<IBindCtx> context = given;
    if (!context)
        CreateBindCtx(0, context.Receive());
    Held<IUnknown> source;
    fRead = GetSourceTime();
    const HRESULT result =
        fName->BindToObject(context.Get(), nullptr, IID_IUnknown, source.ReceiveAny());
    if (FAILED(result))
        return result;
    fSource = source;
    fIsChanged = false;
    fFollower = new Follower(this);
    if (const auto view = Held<IViewObject>::From(source.Get()))
        view->SetAdvise(DVASPECT_CONTENT, 0, fFollower.Get());
    const auto object = Held<IOleObject>::From(source.Get());
    if (!object)
        return S_OK;
    object->GetUserClassID(&fSourceClass);
    // A document that nobody else shows tells the link when it wants to be saved.
    Held<IOleClientSite> site;
    object->GetClientSite(site.Receive());
    if (!site && Held<IPersistFile>::From(source.Get()))
        object->SetClientSite(fFollower.Get());
    return S_OK;
}

HRESULT ObjectLink::BindIfRunning() {
    if (fSource)
        return S_OK;
    return fName && fName->IsRunning(nullptr, nullptr, nullptr) == S_OK ? BindToSource(0, nullptr)
                                                                        : MK_E_UNAVAILABLE;
}

HRESULT ObjectLink::GetBoundSource(IUnknown** source) {
    *source = Held(fSource).Detach();
    return *source ? S_OK : E_FAIL;
}

HRESULT ObjectLink::UnbindSource() {
    const auto object = Held<IOleObject>::From(fSource.Get());
    if (object && std::exchange(fIsOpen, false))
        object->Close(OLECLOSE_SAVEIFDIRTY);  // which still saves by the follower
    const Held<IUnknown> source = std::exchange(fSource, nullptr);
    const Held<Follower> follower = std::exchange(fFollower, nullptr);
    if (!source)
        return S_OK;
    follower->Forget();
    Held<IOleClientSite> site;
    if (object)
        object->GetClientSite(site.Receive());
    if (site == Held<IOleClientSite>(follower))
        object->SetClientSite(nullptr);
    if (const auto view = Held<IViewObject>::From(source.Get()))
        view->SetAdvise(DVASPECT_CONTENT, 0, nullptr);
    return S_OK;
}

HRESULT ObjectLink::IsUpToDate() {
    FILETIME time;
    const HRESULT result =
        fName ? fName->GetTimeOfLastChange(nullptr, nullptr, &time) : MK_E_UNAVAILABLE;
    return FAILED(result) ? result : time == fSeen ? S_OK : S_FALSE;
}

FILETIME ObjectLink::GetSourceTime() const {
    FILETIME time{};
    fName->GetTimeOfLastChange(nullptr, nullptr, &time);
    return time;
}

HRESULT ObjectLink::Update(IBindCtx* context) {
    const HRESULT result = BindToSource(0, context);
    if (SUCCEEDED(result))
        TakePicture();
    return result;
}

void ObjectLink::TakePicture() {
    if (const auto view = Held<IViewObject2>::From(fSource.Get()))
        fPictures.Take(view.Get(), DVASPECT_CONTENT);
    fSeen = fIsChanged ? FILETIME{} : fRead;
    Changed(DVASPECT_CONTENT);
}

HRESULT ObjectLink::SaveSource() {
    const auto file = Held<IPersistFile>::From(fSource.Get());
    const HRESULT result = file ? file->Save(nullptr, TRUE) : E_UNEXPECTED;
    if (FAILED(result))
        return result;
    fRead = GetSourceTime();
    fIsChanged = false;
    if (fOptions == OLEUPDATE_ALWAYS)
        TakePicture();
    return result;
}

void ObjectLink::SourceShown(BOOL isOpen) {
    const bool isClosed = std::exchange(fIsOpen, isOpen) && !isOpen;
    // Others may have written something else than the person has seen, or given up.
    if (isClosed && fOptions == OLEUPDATE_ALWAYS && IsUpToDate() == S_FALSE)
        Update(nullptr);
    if (const Held<IOleClientSite> site = fSite)
        site->OnShowWindow(isOpen);
}

void ObjectLink::SourceChanged(DWORD aspect) {
    fIsChanged |= aspect == DVASPECT_CONTENT;
    if (aspect == DVASPECT_CONTENT && fOptions == OLEUPDATE_ALWAYS)
        TakePicture();
}

// --- In its document ---

HRESULT ObjectLink::Close(DWORD saving) {
    const Held<IOleObject> self(this);
    UnbindSource();
    return KeptObject::Close(saving);
}

// The source opens in a window of its own.
HRESULT ObjectLink::DoVerb(LONG verb, MSG* message, IOleClientSite*, LONG index, HWND parent,
                           const RECT* place) {
    if (verb == OLEIVERB_UIACTIVATE || verb == OLEIVERB_INPLACEACTIVATE)
        return OLEOBJ_S_CANNOT_DOVERB_NOW;
    if (verb == OLEIVERB_HIDE && !fIsOpen)
        return S_OK;
    const Held<IOleObject> self(this);
    const HRESULT result = BindToSource(0, nullptr);
    if (FAILED(result))
        return result;
    const auto object = Held<IOleObject>::From(fSource.Get());
    return object ? object->DoVerb(verb, message, fFollower.Get(), index, parent, place)
                  : E_NOINTERFACE;
}

std::u16string ObjectLink::GetRelativePath() const {
    const std::filesystem::path source = HostPath(GetFileOf(fName.Get()));
    const std::filesystem::path document = fDocument ? HostPath(NameOf(fDocument.Get())) : "";
    return source.empty() || document.empty()
               ? u""
               : WideFromUtf8(source.lexically_relative(document.parent_path()).native());
}

// Documents are copied together with the files beside them, so those are looked for first.
HRESULT ObjectLink::SetMoniker(DWORD which, IMoniker* moniker) {
    if (which != OLEWHICHMK_CONTAINER)
        return S_OK;
    fDocument = moniker;
    const std::u16string path = std::exchange(fRelativePath, u"");
    if (path.empty() || !moniker)
        return S_OK;
    const std::filesystem::path folder =
        std::filesystem::path(HostPath(NameOf(moniker))).parent_path();
    const std::filesystem::path file = (folder / Utf8FromWide(path)).lexically_normal();
    std::error_code error;
    const std::u16string former = GetFileOf(fName.Get());
    if (std::filesystem::is_regular_file(file, error) && file != HostPath(former)) {
        const std::u16string item = NameOf(fName.Get()).substr(former.size());
        SetSourceDisplayName((WideFromAnsi(OutwardPath(file.native())) + item).c_str());
    }
    return S_OK;
}

HRESULT ObjectLink::Read(IStream* stream) {
    HRESULT result = S_OK;
    const auto read = [&](auto& value) {
        if (SUCCEEDED(result))
            result = ReadAll(stream, &value, sizeof value);
    };
    read(fOptions);
    read(fSourceClass);
    read(fSeen);
    if (SUCCEEDED(result))
        result = LoadText(stream, fRelativePath);
    return SUCCEEDED(result) ? LoadMoniker(stream, fName) : result;
}

HRESULT ObjectLink::Write(IStream* stream) const {
    HRESULT result = S_OK;
    const auto write = [&](const auto& value) {
        if (SUCCEEDED(result))
            result = stream->Write(&value, sizeof value, nullptr);
    };
    write(fOptions);
    write(fSourceClass);
    write(fSeen);
    if (SUCCEEDED(result))
        result = SaveText(stream, GetRelativePath());
    if (SUCCEEDED(result) && fName)
        return OleSaveToStream(fName.Get(), stream);
    write(CLSID_NULL);
    return result;
}

HRESULT ObjectLink::Load(IStorage* storage) {
    Held<IStream> stream;
    HRESULT result = storage->OpenStream(kStreamName, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0,
                                         stream.Receive());
    if (SUCCEEDED(result))
        result = Read(stream.Get());
    return SUCCEEDED(result) ? KeptObject::Load(storage) : result;
}

HRESULT ObjectLink::Save(IStorage* storage, BOOL sameAsLoad) {
    Held<IStream> stream;
    HRESULT result = storage->CreateStream(
        kStreamName, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, 0, stream.Receive());
    if (SUCCEEDED(result))
        result = Write(stream.Get());
    return SUCCEEDED(result) ? KeptObject::Save(storage, sameAsLoad) : result;
}

FORMATETC SourceFormat() {
    static const auto format = static_cast<CLIPFORMAT>(RegisterClipboardFormat("Link Source"));
    return {format, nullptr, DVASPECT_CONTENT, -1, TYMED_ISTREAM};
}

}  // namespace

Held<KeptObject> MakeObjectLink() {
    return new ObjectLink;
}

}  // namespace platform

using namespace platform;

// A source that can't be opened now has neither a class nor a picture.
HRESULT OleCreateLink(IMoniker* source, REFIID iid, DWORD, FORMATETC*, IOleClientSite* site,
                      IStorage* storage, void** object) {
    *object = nullptr;
    const Held<ObjectLink> link = new ObjectLink;
    link->SetSourceMoniker(source, CLSID_NULL);
    HRESULT result = link->Update();
    if (SUCCEEDED(result) && storage)
        result = OleSave(link.Get(), storage, TRUE);
    if (FAILED(result))
        return result;
    link->SetClientSite(site);
    return link->QueryInterface(iid, object);
}

HRESULT OleCreateLinkToFile(const OLECHAR* path, REFIID iid, DWORD render, FORMATETC* format,
                            IOleClientSite* site, IStorage* storage, void** object) {
    *object = nullptr;
    Held<IMoniker> source;
    ULONG understood;
    const HRESULT result = MkParseDisplayName(nullptr, path, &understood, source.Receive());
    return SUCCEEDED(result)
               ? OleCreateLink(source.Get(), iid, render, format, site, storage, object)
               : result;
}

HRESULT OleQueryLinkFromData(IDataObject* data) {
    FORMATETC format = SourceFormat();
    return data->QueryGetData(&format) == S_OK ? S_OK : S_FALSE;
}

HRESULT OleCreateLinkFromData(IDataObject* data, REFIID iid, DWORD render, FORMATETC* format,
                              IOleClientSite* site, IStorage* storage, void** object) {
    *object = nullptr;
    Medium medium;
    HRESULT result = medium.Get(data, SourceFormat());
    if (FAILED(result) || medium.tymed != TYMED_ISTREAM)
        return FAILED(result) ? result : DV_E_TYMED;
    Held<IMoniker> source;
    medium.pstm->Seek({}, STREAM_SEEK_SET, nullptr);
    result = LoadMoniker(medium.pstm, source);
    return SUCCEEDED(result)
               ? OleCreateLink(source.Get(), iid, render, format, site, storage, object)
               : result;
}
