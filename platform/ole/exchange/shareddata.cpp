#include "ole/exchange/shareddata.h"

#include "kernel/blocks.h"
#include "kernel/reader.h"
#include "ole/storage/writer.h"
#include "oleenumerators.h"
#include "user/desktop/clipboardforms.h"
#include "winbase.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr CLIPFORMAT kFirstRegistered = 0xC000;
constexpr CLIPFORMAT kCommonFormats[] = {CF_UNICODETEXT, CF_TEXT, CF_DIB, CF_BITMAP};

// How other programs have it.
FORMATETC MakeCommon(CLIPFORMAT format) {
    return {format, nullptr, DVASPECT_CONTENT, -1, HandleMediumOf(format)};
}

std::string_view TextOf(Bytes bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// The numbers of registered formats differ between programs, their names don't.
std::string NameOf(CLIPFORMAT format) {
    char name[256] = "";
    if (format >= kFirstRegistered)
        GetAtomName(format, name, sizeof name);
    return name;
}

// 0 for a format that this program hasn't registered. Others could fill its table of names, if it
// registered all that they offer.
CLIPFORMAT GetNumber(const DataPiece& piece) {
    return piece.name.empty() ? piece.format.cfFormat : FindAtom(piece.name.c_str());
}

std::vector<DataPiece> UnpackPieces(std::string_view block) {
    Reader reader(AsBytes(block));
    std::vector<DataPiece> pieces;
    while (reader.GetPlace() < block.size()) {
        DataPiece piece = {};
        piece.format.cfFormat = reader.ReadWord();
        piece.name = TextOf(reader.Read(reader.ReadWord()));
        piece.format.dwAspect = reader.ReadDword();
        piece.format.lindex = static_cast<LONG>(reader.ReadDword());
        piece.format.tymed = reader.ReadDword();
        piece.bytes = TextOf(reader.Read(reader.ReadDword()));
        if (reader.HasFailed())
            return {};
        pieces.push_back(std::move(piece));
    }
    return pieces;
}

std::string PackPieces(const std::vector<DataPiece>& pieces) {
    std::string block;
    for (const auto& [format, name, bytes] : pieces) {
        Writer head;
        head.Word(format.cfFormat).Word(static_cast<WORD>(name.size()));
        block.append(head.bytes.begin(), head.bytes.end()).append(name);
        Writer rest;
        rest.Dword(format.dwAspect).Dword(static_cast<DWORD>(format.lindex)).Dword(format.tymed);
        rest.Dword(static_cast<DWORD>(bytes.size()));
        block.append(rest.bytes.begin(), rest.bytes.end()).append(bytes);
    }
    return block;
}

bool IsCommon(const FORMATETC& format) {
    const FORMATETC common = MakeCommon(format.cfFormat);
    return (IsTextFormat(format.cfFormat) || IsPictureFormat(format.cfFormat)) &&
           format.dwAspect == common.dwAspect && format.tymed & common.tymed;
}

}  // namespace

HRESULT ShareData(IDataObject* data, std::vector<SharedItem>& items) {
    Held<IEnumFORMATETC> formats;
    HRESULT result = data->EnumFormatEtc(DATADIR_GET, formats.Receive());
    if (FAILED(result) || !formats)
        return FAILED(result) ? result : E_FAIL;
    std::vector<DataPiece> pieces;
    for (FORMATETC format; formats->Next(1, &format, nullptr) == S_OK;) {
        CoTaskMemFree(std::exchange(format.ptd, nullptr));
        Medium medium;
        result = medium.Get(data, format);
        std::optional<std::string> bytes = BytesOf(format, medium);
        if (bytes && IsCommon(format) && SUCCEEDED(MediumOf(format, *bytes, *medium.Receive())))
            items.push_back({format.cfFormat, std::move(medium)});
        else if (bytes)
            pieces.push_back({format, NameOf(format.cfFormat), std::move(*bytes)});
        else if (format.tymed & TYMED_ISTORAGE)
            return FAILED(result) ? result : DV_E_STGMEDIUM;
    }
    if (!pieces.empty()) {
        SharedItem& block = items.emplace_back();
        block.format = static_cast<CLIPFORMAT>(GetObjectsFormat());
        block.medium.hGlobal = MakeBlock(PackPieces(pieces));
        block.medium.tymed = TYMED_HGLOBAL;
        if (!block.medium.hGlobal)
            return E_OUTOFMEMORY;
    }
    return items.empty() ? DV_E_FORMATETC : S_OK;
}

UINT GetObjectsFormat() {
    static const UINT format = RegisterClipboardFormat("Object Data");
    return format;
}

SharedData::SharedData(std::string_view block) : fPieces(UnpackPieces(block)) {}

const DataPiece* SharedData::Find(const FORMATETC& format) const {
    const auto found = std::ranges::find_if(fPieces, [&](const DataPiece& piece) {
        return GetNumber(piece) == format.cfFormat && piece.format.dwAspect == format.dwAspect &&
               piece.format.tymed & format.tymed;
    });
    return found == fPieces.end() ? nullptr : &*found;
}

HRESULT SharedData::GetData(FORMATETC* format, STGMEDIUM* medium) {
    *medium = {};
    if (const DataPiece* piece = Find(*format)) {
        FORMATETC own = piece->format;
        own.cfFormat = format->cfFormat;
        return MediumOf(own, piece->bytes, *medium);
    }
    const FORMATETC other = MakeCommon(format->cfFormat);
    if (format->dwAspect != other.dwAspect || !(format->tymed & other.tymed))
        return DV_E_FORMATETC;
    medium->hGlobal = GetOther(format->cfFormat);
    if (!medium->hGlobal)
        return DV_E_FORMATETC;
    medium->tymed = other.tymed;
    return S_OK;
}

HRESULT SharedData::QueryGetData(FORMATETC* format) {
    const FORMATETC other = MakeCommon(format->cfFormat);
    const bool isThere = Find(*format) || (format->dwAspect == other.dwAspect &&
                                           format->tymed & other.tymed && HasOther(other.cfFormat));
    return isThere ? S_OK : DV_E_FORMATETC;
}

HRESULT SharedData::EnumFormatEtc(DWORD direction, IEnumFORMATETC** enumerator) {
    *enumerator = nullptr;
    if (direction != DATADIR_GET)
        return E_NOTIMPL;
    std::vector<FORMATETC> formats;
    for (const DataPiece& piece : fPieces)
        if (const CLIPFORMAT number = GetNumber(piece))
            formats.emplace_back(piece.format).cfFormat = number;
    for (const CLIPFORMAT format : kCommonFormats)
        if (HasOther(format))
            formats.push_back(MakeCommon(format));
    return Enumerate(formats, enumerator);
}

HRESULT SharedData::GetCanonicalFormatEtc(FORMATETC* in, FORMATETC* out) {
    *out = *in;
    out->ptd = nullptr;
    return in->ptd ? S_OK : DATA_S_SAMEFORMATETC;
}

HRESULT SharedData::GetDataHere(FORMATETC*, STGMEDIUM*) {
    return E_NOTIMPL;
}

HRESULT SharedData::SetData(FORMATETC*, STGMEDIUM*, BOOL) {
    return E_NOTIMPL;
}

HRESULT SharedData::DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD* connection) {
    *connection = 0;
    return OLE_E_ADVISENOTSUPPORTED;
}

HRESULT SharedData::DUnadvise(DWORD) {
    return OLE_E_ADVISENOTSUPPORTED;
}

HRESULT SharedData::EnumDAdvise(IEnumSTATDATA** enumerator) {
    *enumerator = nullptr;
    return OLE_E_ADVISENOTSUPPORTED;
}

}  // namespace platform
