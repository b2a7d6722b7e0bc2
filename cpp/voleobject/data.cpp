// Objects on their way to other documents: copies on the clipboard, and dragging.
#include "vapplication/librarytext.h"
#include "vmodule/blocks.h"
#include "vole/enumerators.h"
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winbase.h"
#include "winuser.h"

using platform::Held;

namespace {

// A copy of an object, made at once.
class ObjectData final : public VIDataObject {
public:
    ~ObjectData() override {
        for (Entry& entry : fEntries)
            ::ReleaseStgMedium(&entry.medium);
    }

    // Takes the data over; null is none.
    void Add(CLIPFORMAT format, DWORD aspect, DWORD type, HGLOBAL data) {
        Entry entry{{format, nullptr, aspect, -1, type}, {}};
        entry.medium.tymed = type;
        entry.medium.hGlobal = data;
        if (data)
            fEntries.push_back(entry);
    }
    void Add(CLIPFORMAT format, const Held<IStorage>& storage) {
        Entry entry{{format, nullptr, DVASPECT_CONTENT, -1, TYMED_ISTORAGE}, {}};
        entry.medium.tymed = TYMED_ISTORAGE;
        entry.medium.pstg = Held(storage).Detach();
        fEntries.push_back(entry);
    }

    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override {
        *medium = {};
        const Entry* entry = Find(*format);
        if (!entry)
            return DV_E_FORMATETC;
        if (entry->format.tymed == TYMED_ISTORAGE) {
            Held<ILockBytes> bytes;
            HRESULT result = ::CreateILockBytesOnHGlobal(nullptr, true, bytes.Receive());
            if (SUCCEEDED(result))
                result = ::StgCreateDocfileOnILockBytes(
                    bytes.Get(), STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0,
                    &medium->pstg);
            if (FAILED(result))
                return result;
            medium->tymed = TYMED_ISTORAGE;
            return GetDataHere(format, medium);
        }
        medium->hGlobal = ::OleDuplicateData(entry->medium.hGlobal, entry->format.cfFormat, GHND);
        medium->tymed = medium->hGlobal ? entry->format.tymed : TYMED_NULL;
        return medium->hGlobal ? S_OK : E_OUTOFMEMORY;
    }

    HRESULT GetDataHere(FORMATETC* format, STGMEDIUM* medium) override {
        const Entry* entry = Find(*format);
        if (!entry || medium->tymed != TYMED_ISTORAGE || format->tymed != TYMED_ISTORAGE)
            return DV_E_FORMATETC;
        const HRESULT result = entry->medium.pstg->CopyTo(0, nullptr, nullptr, medium->pstg);
        return FAILED(result) ? result : medium->pstg->Commit(STGC_DEFAULT);
    }

    HRESULT QueryGetData(FORMATETC* format) override {
        return Find(*format) ? S_OK : DV_E_FORMATETC;
    }

    HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** enumerator) override {
        *enumerator = nullptr;
        if (direction != DATADIR_GET)
            return E_NOTIMPL;
        std::vector<FORMATETC> formats;
        for (const Entry& entry : fEntries)
            formats.push_back(entry.format);
        VOleCreateEnumFORMATETC(formats.size(), formats.data(), enumerator);
        return S_OK;
    }

    HRESULT DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD* connection) override {
        return *connection = 0, OLE_E_ADVISENOTSUPPORTED;
    }

private:
    struct Entry {
        FORMATETC format;
        STGMEDIUM medium;
    };

    const Entry* Find(const FORMATETC& wanted) const {
        for (const Entry& entry : fEntries)
            if (entry.format.cfFormat == wanted.cfFormat &&
                entry.format.dwAspect == wanted.dwAspect && entry.format.tymed == wanted.tymed)
                return &entry;
        return nullptr;
    }

    std::vector<Entry> fEntries;
};

CLIPFORMAT GetFormat(const char* name) {
    return static_cast<CLIPFORMAT>(::RegisterClipboardFormat(name));
}

SIZE ToHimetric(SIZE pixels) {
    RECT rect{0, 0, pixels.cx, pixels.cy};
    VOleConvertRectHimetric(&rect, nullptr, false);
    return {rect.right, -rect.bottom};
}

// What people are told that a copy of the object comes from.
VString GetSourceName(IUnknown* object) {
    const auto link = Held<IOleLink>::From(object);
    OLECHAR* name = nullptr;
    if (link && SUCCEEDED(link->GetSourceDisplayName(&name))) {
        const VString source = name;
        ::CoTaskMemFree(name);
        return source;
    }
    const VString application = VOleContainer::GetApplicationTitle();
    return application.GetEmpty() ? "Vantrel Ole Container" : application;
}

// The texts follow the structure.
HGLOBAL MakeDescriptor(OBJECTDESCRIPTOR descriptor, const VString& type, const VString& source) {
    const std::u16string texts[] = {type.GetUnicodeText(), source.GetUnicodeText()};
    const auto sizeOf = [](const std::u16string& text) { return 2 * (text.size() + 1); };
    descriptor.dwFullUserTypeName = sizeof descriptor;
    descriptor.dwSrcOfCopy = sizeof descriptor + sizeOf(texts[0]);
    descriptor.cbSize = descriptor.dwSrcOfCopy + sizeOf(texts[1]);
    std::string bytes(reinterpret_cast<const char*>(&descriptor), sizeof descriptor);
    for (const std::u16string& text : texts)
        bytes.append(reinterpret_cast<const char*>(text.c_str()), sizeOf(text));
    return MakeBlock(bytes);
}

}  // namespace

Placement VOleEmbeddedObject::GetPlacement(const POINT* grab) const {
    Placement placement;
    placement.position = {fRect.left, fRect.top};
    if (grab)
        placement.grab = *grab;
    placement.size = {fRect.right - fRect.left, fRect.bottom - fRect.top};
    placement.format = fFormat;
    placement.kind = IsLinked() ? ObjectKind::New : fKind;
    placement.flags = fFlags;
    return placement;
}

Held<IStorage> VOleEmbeddedObject::CopyToScratch() {
    const Held<IStorage> own = fStorage;
    const auto persistent = Held<IPersistStorage>::From(fObject.Get());
    const Held<IStorage> scratch = MakeScratchStorage();
    if (!own || !persistent || !scratch)
        return nullptr;
    const HRESULT saved = ::OleSave(persistent.Get(), scratch.Get(), false);
    persistent->SaveCompleted(nullptr);
    if (FAILED(saved) && FAILED(own->CopyTo(0, nullptr, nullptr, scratch.Get())))
        return nullptr;
    return scratch;
}

Held<IDataObject> VOleEmbeddedObject::CreateDataTransfer(const POINT* grab) {
    const VEventGenerator::Guard self(fOwner);
    const Held<IStorage> copy = CopyToScratch();
    if (!self || !copy)
        return nullptr;
    OBJECTDESCRIPTOR descriptor{};
    descriptor.clsid = fClassID;
    descriptor.dwDrawAspect = GetAspect();
    descriptor.sizel = ToHimetric({fRect.right - fRect.left, fRect.bottom - fRect.top});
    const SIZE held = grab ? ToHimetric({grab->x, grab->y}) : SIZE{};
    descriptor.pointl = {held.cx, held.cy};
    descriptor.dwStatus = fStatus;
    const VString type = fOwner.GetUserType(VOleUserType::Full);

    const Held<ObjectData> data(new ObjectData);
    data->Add(GetFormat("Embedded Object"), copy);
    data->Add(GetFormat("Object Descriptor"), DVASPECT_CONTENT, TYMED_HGLOBAL,
              MakeDescriptor(descriptor, IsLinked() ? GetLibraryText(kLinkedText, type) : type,
                             GetSourceName(fObject.Get())));
    data->Add(CF_METAFILEPICT, DVASPECT_ICON, TYMED_MFPICT, MakeIconPicture());
    data->Add(GetPlacementFormat(), DVASPECT_CONTENT, TYMED_HGLOBAL,
              MakeBlock(WritePlacement(GetPlacement(grab))));
    return Held<IDataObject>(data);
}

bool VOleObject::Clip(bool cut) {
    const Guard self(*this);
    const Held<IDataObject> data = GetClippable() ? fObject->CreateDataTransfer(nullptr) : nullptr;
    if (!data || FAILED(::OleSetClipboard(data.Get())))
        return false;
    if (VOleIContainer* document = cut && self ? fObject->GetDocument() : nullptr)
        document->DiscardForPerson(*this);
    return true;
}

// --- Dragging ---

bool VOleObject::StartDrag(unsigned long, VDragInfo* info, bool, bool) {
    VOleIContainer* document = fObject->GetDocument();
    return document && GetOpened() && document->DragObject(this, info);
}

// Handlers decide whether the object may be dragged from there.
static bool AskForDrag(VOleObject& object, VDragInfo& info, const POINT& start) {
    VDragEventData data;
    data.info = &info;
    const VEventGenerator::Guard self(object);
    long isAllowed = ::PtInRect(&object.EObject()->GetRect(), start);
    object.CallEventHandler(DragStartEvent, &object, &data, &isAllowed);
    return self && isAllowed && object.GetOpened();
}

bool VOleEmbeddedObject::DoDragDrop(VDragInfo& info) {
    const VEventGenerator::Guard self(fOwner);
    const VLink<VOleIContainer> document = fDocument;
    POINT start = info.startPoint.GetPOINT();
    ::ScreenToClient(GetFormWindow(), &start);
    if (!fOwner.GetDraggable() || !AskForDrag(fOwner, info, start))
        return false;
    const POINT grab{start.x - fRect.left, start.y - fRect.top};
    const Held<IDataObject> data = CreateDataTransfer(&grab);
    if (!data)
        return false;
    DWORD effect = DROPEFFECT_NONE;
    const Held<IDropSource> source(new VIDropSource);
    const HRESULT result =
        ::DoDragDrop(data.Get(), source.Get(), DROPEFFECT_COPY | DROPEFFECT_MOVE, &effect);
    if (!self)
        return true;
    VDragEventData ended;
    ended.info = &info;
    fOwner.CallEventHandler(DragEndEvent, &fOwner, &ended);
    if (!self || !IsOpen() || !document || result != DRAGDROP_S_DROP || effect != DROPEFFECT_MOVE)
        return true;
    const VOleIContainer::Drag* drag = document->GetDrag();
    if (drag && drag->movedTo)
        fOwner.Move(*drag->movedTo);
    else
        document->DiscardForPerson(fOwner);
    return true;
}
