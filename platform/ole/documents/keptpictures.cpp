#include "ole/documents/keptpictures.h"

#include <algorithm>

#include "gdi/bytes.h"
#include "oleobject.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr const OLECHAR* kStream = u"\2Pictures";
constexpr uint32_t kVersion = 1;

}  // namespace

KeptPictures::Entry& KeptPictures::Find(DWORD aspect) {
    const auto found = std::ranges::find(fEntries, aspect, &Entry::aspect);
    return found == fEntries.end()
               ? fEntries.emplace_back(Entry{.aspect = aspect, .connection = ++fLastConnection})
               : *found;
}

const KeptPictures::Entry* KeptPictures::FindPicture(DWORD aspect) const {
    const auto found = std::ranges::find(fEntries, aspect, &Entry::aspect);
    return found == fEntries.end() || !found->picture ? nullptr : &*found;
}

DWORD KeptPictures::Add(const FORMATETC& format, DWORD flags) {
    Entry& entry = Find(format.dwAspect);
    entry.flags = flags;
    return entry.connection;
}

bool KeptPictures::Remove(DWORD connection) {
    return std::erase_if(fEntries,
                         [&](const Entry& entry) { return entry.connection == connection; });
}

std::vector<STATDATA> KeptPictures::GetAll() const {
    std::vector<STATDATA> all;
    for (const Entry& entry : fEntries) {
        const DWORD tymed = entry.format ? HandleMediumOf(entry.format) : TYMED_NULL;
        all.push_back({{entry.format, nullptr, entry.aspect, -1, tymed},
                       entry.flags,
                       nullptr,
                       entry.connection});
    }
    return all;
}

HRESULT KeptPictures::Set(const FORMATETC& format, const STGMEDIUM& medium) {
    Ref<Metafile> picture = PictureOf(format, medium);
    if (!picture)
        return DV_E_FORMATETC;
    Entry& entry = Find(format.dwAspect);
    entry.format = format.cfFormat;
    entry.picture = std::move(picture);
    return S_OK;
}

HRESULT KeptPictures::Get(const FORMATETC& format, STGMEDIUM& medium) const {
    const Entry* entry = FindPicture(format.dwAspect);
    return entry ? MediumOf(format, entry->picture, medium) : DV_E_FORMATETC;
}

HRESULT KeptPictures::Take(IViewObject2* view, DWORD aspect) {
    SIZE size = {};
    HRESULT result = view->GetExtent(aspect, -1, nullptr, &size);
    if (SUCCEEDED(result) && (size.cx <= 0 || size.cy <= 0))
        result = OLE_E_BLANK;
    if (FAILED(result))
        return result;
    Ref<Metafile> picture = RecordPicture(size, [&](HDC dc, SIZE pixels) {
        const RECT bounds = {0, 0, pixels.cx, pixels.cy};
        result =
            view->Draw(aspect, -1, nullptr, nullptr, nullptr, dc, &bounds, &bounds, nullptr, 0);
    });
    if (SUCCEEDED(result))
        Find(aspect).picture = std::move(picture);
    return result;
}

HRESULT KeptPictures::Draw(DWORD aspect, HDC dc, const RECT& bounds) const {
    const Entry* entry = FindPicture(aspect);
    if (!entry)
        return OLE_E_BLANK;
    return Do(dc, call::Play{entry->picture.Get(), bounds}) ? S_OK : VIEW_E_DRAW;
}

HRESULT KeptPictures::GetExtent(DWORD aspect, SIZE* himetric) const {
    const Entry* entry = FindPicture(aspect);
    if (!entry)
        return *himetric = {}, OLE_E_BLANK;
    return *himetric = HimetricOf(*entry->picture), S_OK;
}

HRESULT KeptPictures::Load(IStorage* storage) {
    Held<IStream> stream;
    const HRESULT result = storage->OpenStream(kStream, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE,
                                               0, stream.Receive());
    if (FAILED(result))
        return result == STG_E_FILENOTFOUND ? S_OK : result;
    const std::string bytes = ReadStream(stream.Get()).value_or("");
    ByteReader reader(bytes);
    uint32_t version;
    reader.Get(version);
    while (version == kVersion && !reader.IsAtEnd()) {
        DWORD aspect, flags;
        CLIPFORMAT format;
        std::string_view picture;
        reader.Get(aspect);
        reader.Get(format);
        reader.Get(flags);
        reader.Get(picture);
        if (reader.HasFailed())
            return STG_E_READFAULT;
        Entry& entry = Find(aspect);
        entry.format = format;
        entry.flags = flags;
        entry.picture = picture.empty() ? nullptr : Metafile::FromBytes(picture);
    }
    return version == kVersion ? S_OK : STG_E_READFAULT;
}

HRESULT KeptPictures::Save(IStorage* storage) const {
    ByteWriter writer;
    writer.Put(kVersion);
    for (const Entry& entry : fEntries) {
        writer.Put(entry.aspect);
        writer.Put(entry.format);
        writer.Put(entry.flags);
        writer.Put(entry.picture ? entry.picture->ToBytes() : "");
    }
    Held<IStream> stream;
    const HRESULT result = storage->CreateStream(
        kStream, STGM_CREATE | STGM_WRITE | STGM_SHARE_EXCLUSIVE, 0, 0, stream.Receive());
    return SUCCEEDED(result)
               ? stream->Write(writer.GetBytes().data(), writer.GetBytes().size(), nullptr)
               : result;
}

}  // namespace platform
