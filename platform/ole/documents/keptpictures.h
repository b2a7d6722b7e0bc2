// What an object looked like, kept by aspect for when it isn't running.
#pragma once

#include <vector>

#include "ole/exchange/media.h"
#include "oleidl.h"

namespace platform {

class KeptPictures {
public:
    // Makes room for the picture of an aspect, and answers its connection, which is never 0. An
    // aspect that has its room keeps that.
    DWORD Add(const FORMATETC& format, DWORD flags);
    bool Remove(DWORD connection);
    std::vector<STATDATA> GetAll() const;

    // Keeps a copy, also of what nobody has made room for. DV_E_FORMATETC for what is no picture.
    HRESULT Set(const FORMATETC& format, const STGMEDIUM& medium);

    // The picture of the format's aspect, in any format that pictures have.
    HRESULT Get(const FORMATETC& format, STGMEDIUM& medium) const;

    // Has the view draw the aspect, and keeps that.
    HRESULT Take(IViewObject2* view, DWORD aspect);

    // OLE_E_BLANK without a picture.
    HRESULT Draw(DWORD aspect, HDC dc, const RECT& bounds) const;
    HRESULT GetExtent(DWORD aspect, SIZE* himetric) const;

    // All of them are in one stream of the object's storage. A storage without it has none.
    HRESULT Load(IStorage* storage);
    HRESULT Save(IStorage* storage) const;

private:
    struct Entry {
        DWORD aspect;
        CLIPFORMAT format;  // in which it came; 0 means any
        DWORD flags;
        DWORD connection;
        Ref<Metafile> picture;  // null until there is one
    };

    Entry& Find(DWORD aspect);  // made when it is missing
    const Entry* FindPicture(DWORD aspect) const;

    std::vector<Entry> fEntries;
    DWORD fLastConnection = 0;
};

}  // namespace platform
