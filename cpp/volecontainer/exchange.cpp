// Objects from data that others offer: on the clipboard, or dropped onto the form.
#include <cstring>

#include "oledlg.h"
#include "vmodule/blocks.h"
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

// What is looked for, the best first.
static FORMATETC GetFormat(const char* name, DWORD type) {
    return {static_cast<CLIPFORMAT>(::RegisterClipboardFormat(name)), nullptr, DVASPECT_CONTENT, -1,
            type};
}

static const FORMATETC kPictures[] = {
    {CF_METAFILEPICT, nullptr, DVASPECT_CONTENT, -1, TYMED_MFPICT},
    {CF_DIB, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL},
    {CF_BITMAP, nullptr, DVASPECT_CONTENT, -1, TYMED_GDI},
};

static FORMATETC GetPlacementFormatEtc() {
    return {GetPlacementFormat(), nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
}

std::optional<VOleIContainer::Offer> VOleIContainer::FindObjectIn(IDataObject* data) const {
    FORMATETC own = GetPlacementFormatEtc();
    const bool isOwn = data->QueryGetData(&own) == S_OK;
    switch (::OleQueryCreateFromData(data)) {
    case S_OK:
        return Offer{isOwn ? own : GetFormat("Embedded Object", TYMED_ISTORAGE),
                     ObjectKind::FromData};
    case OLE_S_STATIC:
        for (FORMATETC picture : kPictures)
            if (data->QueryGetData(&picture) == S_OK)
                return Offer{picture, ObjectKind::Picture};
    }
    return std::nullopt;
}

std::optional<VOleIContainer::Offer> VOleIContainer::FindLinkIn(IDataObject* data) const {
    if (::OleQueryLinkFromData(data) != S_OK)
        return std::nullopt;
    return Offer{GetFormat("Link Source", TYMED_ISTREAM), ObjectKind::LinkFromData};
}

// --- The placement and the icon that come along ---

// The bytes of a block; none when there is no such data.
static std::string ReadFormat(IDataObject* data, FORMATETC format) {
    STGMEDIUM medium{};
    if (FAILED(data->GetData(&format, &medium)))
        return {};
    const std::string bytes =
        medium.tymed == TYMED_HGLOBAL ? ReadBlock(medium.hGlobal) : std::string();
    ::ReleaseStgMedium(&medium);
    return bytes;
}

std::optional<Placement> VOleIContainer::ReadPlacementOf(IDataObject* data) const {
    return ReadPlacement(ReadFormat(data, GetPlacementFormatEtc()));
}

std::optional<OBJECTDESCRIPTOR> VOleIContainer::ReadDescriptorOf(IDataObject* data) const {
    for (const char* name : {"Object Descriptor", "Link Source Descriptor"}) {
        OBJECTDESCRIPTOR descriptor;
        const std::string bytes = ReadFormat(data, GetFormat(name, TYMED_HGLOBAL));
        if (bytes.size() < sizeof descriptor)
            continue;
        std::memcpy(&descriptor, bytes.data(), sizeof descriptor);
        return descriptor;
    }
    return std::nullopt;
}

// --- Making it ---

bool VOleIContainer::CreateFromData(IDataObject* data, const Offer& offer, const Placement* place,
                                    HGLOBAL icon) {
    if (!IsOpen())
        return false;
    const Guard self(*this);
    std::optional<Placement> own;
    if (offer.format.cfFormat == GetPlacementFormat())
        own = ReadPlacementOf(data);
    FORMATETC format = offer.format;
    STGMEDIUM picture{};
    if (offer.keepsAspect) {
        const auto descriptor = ReadDescriptorOf(data);
        FORMATETC wanted{CF_METAFILEPICT, nullptr, DVASPECT_ICON, -1, TYMED_MFPICT};
        if (descriptor && descriptor->dwDrawAspect == DVASPECT_ICON &&
            SUCCEEDED(data->GetData(&wanted, &picture)))
            format.dwAspect = DVASPECT_ICON;
    }
    if (!icon && picture.tymed == TYMED_MFPICT)
        icon = picture.hMetaFilePict;
    const ObjectKind kind = !own || offer.kind != ObjectKind::FromData ? offer.kind
                            : own->kind == ObjectKind::Picture         ? ObjectKind::Picture
                                                                       : ObjectKind::FromData;
    if (!self) {
        ::ReleaseStgMedium(&picture);
        return false;
    }
    VOleObject* object = NewObject();
    const VLink<VOleObject> made(object);
    object->SetUseObjectExtents(true);
    const bool isMade = object->EObject()->CreateFromData(kind, data, format,
                                                          place ? place
                                                          : own ? &*own
                                                                : nullptr,
                                                          icon);
    ::ReleaseStgMedium(&picture);
    if (!isMade) {
        if (made)
            delete object;
        return false;
    }
    return self && Announce(*object) && SetCurrent(object);
}

// --- The clipboard ---

static Held<IDataObject> GetClipboard() {
    Held<IDataObject> data;
    ::OleGetClipboard(data.Receive());
    return data;
}

bool VOleContainer::GetPasteValid() const {
    const Held<IDataObject> data = fDocument->IsOpen() ? GetClipboard() : nullptr;
    return data && (fDocument->FindObjectIn(data.Get()) || fDocument->FindLinkIn(data.Get()));
}

bool VOleContainer::GetPasteLinkValid() const {
    const Held<IDataObject> data = fDocument->IsOpen() ? GetClipboard() : nullptr;
    return data && fDocument->FindLinkIn(data.Get());
}

bool VOleContainer::Paste() {
    const Held<IDataObject> data = fDocument->IsOpen() ? GetClipboard() : nullptr;
    auto offer = data ? fDocument->FindObjectIn(data.Get()) : std::nullopt;
    if (data && !offer)
        offer = fDocument->FindLinkIn(data.Get());
    return offer && fDocument->CreateFromData(data.Get(), *offer, nullptr, nullptr);
}

bool VOleContainer::PasteLink() {
    const Held<IDataObject> data = fDocument->IsOpen() ? GetClipboard() : nullptr;
    const auto offer = data ? fDocument->FindLinkIn(data.Get()) : std::nullopt;
    return offer && fDocument->CreateFromData(data.Get(), *offer, nullptr, nullptr);
}

bool VOleContainer::PasteSpecial(bool allowLink) {
    if (!(GetPasteValid() && (allowLink || fDocument->FindObjectIn(GetClipboard().Get()))))
        return false;
    OLEUIPASTEENTRY entries[] = {
        {GetPlacementFormatEtc(), "Vantrel Ole Objects", "a Vantrel Ole Object",
         OLEUIPASTE_PASTEONLY, 0},
        {GetFormat("Embedded Object", TYMED_ISTORAGE), "%s Object", "%s Object",
         OLEUIPASTE_PASTE | OLEUIPASTE_ENABLEICON, 0},
        {kPictures[0], "Metafile", "a Metafile", OLEUIPASTE_PASTEONLY, 0},
        {kPictures[1], "Device-Independent Bitmap", "a Device-Independent Bitmap",
         OLEUIPASTE_PASTEONLY, 0},
        {kPictures[2], "Bitmap", "a Bitmap", OLEUIPASTE_PASTEONLY, 0},
        {GetFormat("Link Source", TYMED_ISTREAM), "%s", "%s",
         OLEUIPASTE_LINKTYPE1 | OLEUIPASTE_ENABLEICON, 0},
    };
    constexpr int kEmbedded = 1;
    UINT linkTypes[] = {entries[5].fmtetc.cfFormat};
    OLEUIPASTESPECIAL paste{};
    paste.cbStruct = sizeof paste;
    paste.dwFlags = PSF_SELECTPASTE;
    paste.hWndOwner = fDocument->GetFormWindow();
    paste.arrPasteEntries = entries;
    paste.cPasteEntries = allowLink ? 6 : 5;
    paste.arrLinkTypes = linkTypes;
    paste.cLinkTypes = allowLink;
    const VEventGenerator::Guard self(*fDocument);
    const UINT answer = ::OleUIPasteSpecial(&paste);
    Held<IDataObject> data;
    *data.Receive() = paste.lpSrcDataObj;
    bool isDone = false;
    if (self && answer == OLEUI_OK && data) {
        const int index = paste.nSelectedIndex;
        VOleIContainer::Offer offer{entries[index].fmtetc, ObjectKind::Picture, false};
        if (paste.fLink)
            offer.kind = ObjectKind::LinkFromData;
        else if (index <= kEmbedded)
            offer.kind = ObjectKind::FromData;
        if (paste.dwFlags & PSF_CHECKDISPLAYASICON && paste.hMetaPict)
            offer.format.dwAspect = DVASPECT_ICON;
        isDone = fDocument->CreateFromData(data.Get(), offer, nullptr, paste.hMetaPict);
    }
    VOleFreePicture(paste.hMetaPict);
    return isDone;
}
